// The commands that switch mixing and show its session.
#include "connections/connman.h"
#include "connections/role.h"
#include "mixwell/client.h"
#include "mixwell/server.h"
#include "rpc/commands/node/connman.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "wallet/wallet.h"

#include <stdexcept>
#include <string>

static std::string StartMixing()
{
    EnsureWalletIsAvailable(false);
    {
        LOCK(pwalletMain->cs_wallet);
        EnsureWalletIsUnlocked();
    }
    if (fMasterNode) return "Mixing is not supported from masternodes";

    CConnman& connman = EnsureConnman();
    mixwellClient.fEnableMixwell = true;
    if (mixwellClient.DoAutomaticDenominating(connman)) return "Mixing started successfully";
    return "Mixing start failed: " + mixwellClient.GetStatus() + ", will retry";
}

static UniValue mixwell(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "mixwell \"command\"\n"
            "\nArguments:\n"
            "1. \"command\"        (string or set of strings, required) The command to execute\n"
            "\nAvailable commands:\n"
            "  start       - Start mixing\n"
            "  stop        - Stop mixing\n"
            "  reset       - Reset mixing\n");
    }
    const std::string& command = params[0].get_str();
    if (command == "start") return StartMixing();
    if (command == "stop") {
        mixwellClient.fEnableMixwell = false;
        return "Mixing was stopped";
    }
    if (command == "reset") {
        mixwellClient.ResetPool();
        return "Mixing was reset";
    }
    return "Unknown command, please see \"help mixwell\"";
}

static UniValue getpoolinfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getpoolinfo\n"
            "Returns an object containing mixing pool related information.\n");
    }
    const CMixwellBase& side =
        fMasterNode ? static_cast<CMixwellBase&>(mixwellServer) : mixwellClient;
    const MixingSnapshot session = side.GetSnapshot();
    const bool fMultiSession = !fMasterNode && mixwellClient.fMixwellMultiSession;

    UniValue result(UniValue::VOBJ);
    PushKey(result, "state", session.GetStateString());
    PushKey(result, "mixing_mode", fMultiSession ? "multi-session" : "normal");
    PushKey(result, "queue", side.queues.Count());
    PushKey(result, "entries", session.nEntries);
    PushKey(result, "status", mixwellClient.GetStatus());
    if (session.masternode) {
        PushKey(result, "outpoint", session.masternode->outpoint.ToStringShort());
        PushKey(result, "addr", session.masternode->addr.ToString());
    }
    if (pwalletMain) {
        const int64_t nKeys = pwalletMain->keyPool.nKeysLeftSinceAutoBackup;
        PushKey(result, "keys_left", nKeys);
        PushKey(result, "warnings",
                nKeys < MIXING_KEYS_WARNING ? "WARNING: keypool is almost depleted!" : "");
    }
    return result;
}

static const CRPCCommand commands[] = {
    {"kova", "getpoolinfo", getpoolinfo, true},
    {"kova", "mixwell", mixwell, false},
};
static const RPCCommandRegistration registration(commands);
