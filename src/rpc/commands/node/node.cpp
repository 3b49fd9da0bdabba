// Settings of the node that change while it runs.
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "consensus/chainparams.h"
#include "governance/spork.h"
#include "masternode/sync.h"
#include "rpc/commands/node/connman.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/log.h"
#include "util/time.h"

#include <stdexcept>

static UniValue debug(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "debug ( 0|1|" + JoinLogCategories("|") + "|" + JoinServiceCategories("|") +
            " )\n"
            "Change debug category on the fly. Specify single category or use comma to specify "
            "many.");
    }
    const std::string& mode = params[0].get_str();
    std::vector<std::string> categories;
    size_t begin = 0;
    size_t end;
    do {
        end = mode.find(',', begin);
        categories.push_back(mode.substr(begin, end - begin));
        begin = end + 1;
    } while (end != std::string::npos);
    SetDebugCategories(categories);
    return "Debug mode: " + (fDebug ? mode : "off");
}

static UniValue mnsync(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "mnsync [status|next|reset]\n"
            "Returns the sync status, updates to the next step or resets it entirely.\n");
    }
    const std::string& mode = params[0].get_str();
    if (mode == "next") {
        masternodeSync.SwitchToNextStage(g_connman.get());
        return "sync updated to " + masternodeSync.GetStageName();
    }
    if (mode == "reset") {
        masternodeSync.Reset();
        masternodeSync.SwitchToNextStage(g_connman.get());
        return "success";
    }
    if (mode != "status") return "failure";

    UniValue result(UniValue::VOBJ);
    PushKey(result, "AssetID", masternodeSync.GetStage());
    PushKey(result, "AssetName", masternodeSync.GetStageName());
    PushKey(result, "AssetStartTime", masternodeSync.GetStageStartTime());
    PushKey(result, "Attempt", masternodeSync.GetAttempt());
    PushKey(result, "IsBlockchainSynced", IsBlockchainSynced());
    PushKey(result, "IsMasternodeListSynced", IsMasternodeListSynced());
    PushKey(result, "IsWinnersListSynced", IsWinnersListSynced());
    PushKey(result, "IsSynced", IsFullySynced());
    PushKey(result, "IsFailed", masternodeSync.IsFailed());
    return result;
}

// Every named spork with its value, or with whether it is on.
static UniValue ListSporks(bool showActive)
{
    UniValue result(UniValue::VOBJ);
    for (int id = SPORK_2_QUICKLOCK_ENABLED; id <= SPORK_104_APP_TX_TYPE_MAX_VALUE; ++id) {
        const std::string name = sporkManager.GetSporkNameByID(id);
        if (name == "Unknown") continue;
        if (showActive) {
            PushKey(result, name, sporkManager.IsSporkActive(id));
        } else {
            PushKey(result, name, sporkManager.GetSporkValue(id));
        }
    }
    return result;
}

static UniValue SetSpork(const std::string& name, const UniValue& newValue)
{
    const int id = sporkManager.GetSporkIDByName(name);
    if (id == -1) return "Invalid spork name";
    CConnman& connman = EnsureConnman();
    const int64_t value = newValue.get_int64();
    std::string error;
    if (!sporkManager.CheckSPORK_6_JPOSValue(id, value, error)) return error;
    if (!sporkManager.UpdateSpork(id, value, connman)) return "failure";
    sporkManager.ExecuteSpork(id, static_cast<int>(value));
    return "success";
}

static UniValue spork(const UniValue& params, bool fHelp)
{
    if (params.size() == 1 && params[0].get_str() == "show") return ListSporks(false);
    if (params.size() == 1 && params[0].get_str() == "active") return ListSporks(true);
    if (params.size() == 2) return SetSpork(params[0].get_str(), params[1]);
    throw std::runtime_error(
        "spork <name> [<value>]\n"
        "<name> is the corresponding spork name, or 'show' to show all current spork settings, "
        "active to show which sporks are active"
        "<value> is a epoch datetime to enable or disable spork" +
        HelpRequiringPassphrase());
}

static UniValue setmocktime(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "setmocktime timestamp\n"
            "\nStops this node's clock at a time (only on the regression-test network).\n"
            "\nArguments:\n"
            "1. timestamp    (numeric, required) The time in seconds since 1970; 0 for the "
            "system's "
            "clock\n");
    }
    if (!Params().MineOnDemand()) {
        throw std::runtime_error("setmocktime for regression testing (-regtest mode) only");
    }
    LOCK(cs_main);
    RPCTypeCheck(params, {UniValue::VNUM});
    SetMockTime(params[0].get_int64());
    return NullUniValue;
}

static const CRPCCommand commands[] = {
    {"control", "debug", debug, true},
    {"kova", "mnsync", mnsync, true},
    {"kova", "spork", spork, true, {.json = At(1)}},
    {"hidden", "setmocktime", setmocktime, true, {.json = At(0)}},
};
static const RPCCommandRegistration registration(commands);
