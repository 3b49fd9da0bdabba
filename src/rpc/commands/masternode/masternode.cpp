// The operator's command: this node's masternode, those of masternode.conf, and who is paid.
#include "wallet/masternode.h"
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "keys/address.h"
#include "masternode/config.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "masternode/remote.h"
#include "masternode/votes.h"
#include "rpc/commands/masternode/masternode_common.h"
#include "rpc/commands/node/connman.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"
#include "util/version.h"
#include "wallet/wallet.h"

#include <map>
#include <stdexcept>

namespace
{
UniValue List(const UniValue& params)
{
    UniValue rest(UniValue::VARR);
    for (size_t i = 1; i < params.size(); ++i) rest.push_back(params[i]);
    return masternodelist(rest, false);
}

UniValue Connect(const UniValue& params)
{
    if (params.size() < 2) throw JSONRPCError(RPC_INVALID_PARAMETER, "Masternode address required");
    const std::string& text = params[1].get_str();
    CService address;
    if (!Lookup(text.c_str(), address, 0, false)) {
        throw JSONRPCError(RPC_INTERNAL_ERROR, "Incorrect masternode address " + text);
    }
    if (!EnsureConnman().ConnectNode(CAddress(address, NODE_NETWORK))) {
        throw JSONRPCError(RPC_INTERNAL_ERROR, "Couldn't connect to masternode " + text);
    }
    return "successfully connected";
}

int CountQualified()
{
    int count = 0;
    masternode_info_t next;
    mnodeman.GetNextMasternodeInQueueForPayment(true, count, next);
    return count;
}

UniValue Count(const UniValue& params)
{
    constexpr int MIXING_PROTOCOL = 70210;
    if (params.size() > 2) throw JSONRPCError(RPC_INVALID_PARAMETER, "Too many parameters");
    if (params.size() == 1) return mnodeman.size();
    const std::string& mode = params[1].get_str();
    if (mode == "mw") return mnodeman.CountEnabled(MIXING_PROTOCOL);
    if (mode == "enabled") return mnodeman.CountEnabled();
    if (mode == "qualify") return CountQualified();
    if (mode != "all") return NullUniValue;
    return tinyformat::format("Total: %d (MW Compatible: %d / Enabled: %d / Qualify: %d)",
                              mnodeman.size(), mnodeman.CountEnabled(MIXING_PROTOCOL),
                              mnodeman.CountEnabled(), CountQualified());
}

template <int BLOCKS_AHEAD>
UniValue NextPayee(const UniValue&)
{
    const int height = UpdateLastPayments() + BLOCKS_AHEAD;
    int count = 0;
    masternode_info_t next;
    if (!mnodeman.GetNextMasternodeInQueueForPayment(height, true, count, next)) return "unknown";

    UniValue result(UniValue::VOBJ);
    PushKey(result, "height", height);
    PushKey(result, "IP:port", next.addr.ToString());
    PushKey(result, "protocol", next.nProtocolVersion);
    PushKey(result, "outpoint", next.vin.prevout.ToStringShort());
    PushKey(result, "payee", KeyToAddress(next.pubKeyCollateralAddress));
    PushKey(result, "lastseen", next.nLastPingTime);
    PushKey(result, "activeseconds", SecondsBetween(next.sigTime, next.nLastPingTime));
    return result;
}

UniValue Debug(const UniValue&)
{
    if (activeMasternode.GetSnapshot().nLocalState == CActiveMasternode::INITIAL &&
        IsBlockchainSynced()) {
        COutPoint collateral;
        CPubKey pubkey;
        CKey key;
        if (!pwalletMain || !GetMasternodeOutpointAndKeys(*pwalletMain, collateral, pubkey, key)) {
            throw JSONRPCError(RPC_INVALID_PARAMETER,
                               "Missing masternode input, please look at the documentation for "
                               "instructions on masternode creation");
        }
    }
    return activeMasternode.GetStatus();
}

UniValue Start(const UniValue&)
{
    if (!fMasterNode) {
        throw JSONRPCError(RPC_INTERNAL_ERROR, "You must set masternode=1 in the configuration");
    }
    // A masternode whose collateral lies elsewhere needs no wallet.
    if (pwalletMain) EnsureWalletCanSign();
    activeMasternode.Restart(EnsureConnman());
    return activeMasternode.GetStatus();
}

// Whether the parameter at a position asks for a start that costs its owner something.
bool IsForced(const UniValue& params, size_t position)
{
    return params.size() > position && params[position].get_str() == "force";
}

UniValue StartAlias(const UniValue& params)
{
    const std::string& alias = AliasFromParams(params);
    EnsureWalletCanSign();
    const auto* entry = masternodeConfig.find(alias);
    if (!entry) return UnknownAliasToJSON(alias, "failed");
    return AliasResultToJSON(StartMasternode(*entry, IsForced(params, 2), EnsureConnman()));
}

template <StartMode MODE>
UniValue StartMany(const UniValue& params)
{
    EnsureWalletCanSign();
    if (MODE != StartMode::ALL && !IsMasternodeListSynced()) {
        throw JSONRPCError(RPC_CLIENT_IN_INITIAL_DOWNLOAD,
                           "You can't use this command until masternode list is synced");
    }
    return AliasResultsToJSON(StartMasternodes(MODE, IsForced(params, 1), EnsureConnman()),
                              "Successfully started %d masternodes, failed to start %d, total %d");
}

UniValue GenerateKey(const UniValue&)
{
    CKey key;
    key.MakeNewKey(false);
    return CQuenarySecret(key).ToString();
}

UniValue ListConfiguration(const UniValue&)
{
    UniValue result(UniValue::VOBJ);
    for (const auto& entry : masternodeConfig.entryList()) {
        masternode_info_t listed;
        const bool found = mnodeman.GetMasternodeInfo(entry.GetOutPoint(), listed);
        UniValue object(UniValue::VOBJ);
        PushKey(object, "alias", entry.strAlias);
        PushKey(object, "address", entry.strAddress);
        PushKey(object, "privateKey", entry.strPrivKey);
        PushKey(object, "txHash", entry.strTxHash);
        PushKey(object, "outputIndex", entry.strOutputIndex);
        PushKey(object, "status", found ? CMasternode::StateToString(listed.nState) : "MISSING");
        PushKey(result, "masternode", object);
    }
    return result;
}

UniValue Outputs(const UniValue&)
{
    EnsureWalletIsAvailable(false);
    LOCK2(cs_main, pwalletMain->cs_wallet);
    std::vector<COutput> coins;
    pwalletMain->AvailableCoins(coins, {.type = ONLY_1000});
    UniValue result(UniValue::VOBJ);
    for (const COutput& coin : coins) {
        PushKey(result, coin.tx->GetHash().ToString(), std::to_string(coin.i));
    }
    return result;
}

UniValue Status(const UniValue&)
{
    if (!fMasterNode) throw JSONRPCError(RPC_INTERNAL_ERROR, "This is not a masternode");
    const CActiveMasternode::Snapshot own = activeMasternode.GetSnapshot();
    UniValue result(UniValue::VOBJ);
    PushKey(result, "outpoint", own.collateralOutpoint.ToStringShort());
    PushKey(result, "service", own.serviceAddress.ToString());
    masternode_info_t listed;
    if (mnodeman.GetMasternodeInfo(own.collateralOutpoint, listed)) {
        PushKey(result, "payee", KeyToAddress(listed.pubKeyCollateralAddress));
    }
    PushKey(result, "status", activeMasternode.GetStatus());
    return result;
}

UniValue Winners(const UniValue& params)
{
    constexpr int64_t MAX_COUNT = 10000;
    constexpr int64_t BLOCKS_AHEAD = 20;
    int tip;
    {
        LOCK(cs_main);
        tip = chainActive.Height();
    }
    if (tip < 0) return NullUniValue;
    const int64_t count = params.size() >= 2 ? atoi64(params[1].get_str()) : 10;
    const std::string filter = params.size() == 3 ? params[2].get_str() : "";
    if (params.size() > 3) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "Correct usage is 'masternode winners ( \"count\" \"filter\" )'");
    }
    if (count > MAX_COUNT) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           tinyformat::format("Count must not be above %d", MAX_COUNT));
    }

    UniValue result(UniValue::VOBJ);
    for (int height = tip - std::max(count, -BLOCKS_AHEAD); height < tip + BLOCKS_AHEAD; ++height) {
        const std::string payees = GetRequiredPaymentsString(height);
        if (payees.find(filter) != std::string::npos) {
            PushKey(result, std::to_string(height), payees);
        }
    }
    return result;
}

const std::map<std::string_view, UniValue (*)(const UniValue&)> SUBCOMMANDS = {
    {"connect", Connect},
    {"count", Count},
    {"current", NextPayee<1>},
    {"debug", Debug},
    {"genkey", GenerateKey},
    {"list", List},
    {"list-conf", ListConfiguration},
    {"outputs", Outputs},
    {"start", Start},
    {"start-alias", StartAlias},
    {"start-all", StartMany<StartMode::ALL>},
    {"start-disabled", StartMany<StartMode::DISABLED>},
    {"start-missing", StartMany<StartMode::MISSING>},
    {"status", Status},
    {"winner", NextPayee<10>},
    {"winners", Winners},
};

UniValue masternode(const UniValue& params, bool fHelp)
{
    const std::string name = params.size() >= 1 ? params[0].get_str() : "";
    if (name == "start-many") {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "DEPRECATED, please use start-all instead");
    }
    const auto subcommand = SUBCOMMANDS.find(name);
    if (fHelp || subcommand == SUBCOMMANDS.end()) {
        throw std::runtime_error(
            "masternode \"command\"...\n"
            "Set of commands to execute masternode related actions\n"
            "\nArguments:\n"
            "1. \"command\"        (string or set of strings, required) The command to execute\n"
            "\nAvailable commands:\n"
            "  count        - Print number of all known masternodes (optional: 'mw', 'enabled', "
            "'all', 'qualify')\n"
            "  current      - Print the masternode that this node would pay in the next block\n"
            "  debug        - Print the status text of this masternode\n"
            "  genkey       - Make a new masternodeprivkey\n"
            "  outputs      - Print the outputs of the wallet that can be a collateral\n"
            "  start        - Start local Hot masternode configured in kova.conf\n"
            "  start-alias  - Start one remote masternode by its alias in masternode.conf\n"
            "  start-<mode> - Start remote masternodes configured in masternode.conf (<mode>: "
            "'all', 'missing', 'disabled')\n"
            "                 Both leave alone what would lose payments by it, unless 'force' "
            "follows\n"
            "  status       - Print collateral, address and status of this masternode\n"
            "  list         - Print list of all known masternodes (see masternodelist for more "
            "info)\n"
            "  list-conf    - Print masternode.conf in JSON format\n"
            "  winner       - Print the masternode that this node would vote for next\n"
            "  winners      - Print the voted payees of recent and coming blocks (optional: "
            "count, filter)\n");
    }
    return subcommand->second(params);
}

UniValue sentinelping(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "sentinelping version\n"
            "\nTells this masternode that its sentinel is running.\n"
            "\nArguments:\n"
            "1. version           (string, required) Sentinel version in the form \"x.x.x\"\n"
            "\nResult:\n"
            "true                 (boolean) The report was taken\n"
            "\nExamples:\n" +
            HelpExampleCli("sentinelping", "1.0.2") + HelpExampleRpc("sentinelping", "1.0.2"));
    }
    return activeMasternode.UpdateSentinelPing(StringVersionToInt(params[0].get_str()));
}

const CRPCCommand commands[] = {
    {"kova", "masternode", masternode, true, {}, {"genkey", "list-conf"}},
    {"kova", "sentinelping", sentinelping, true},
};
const RPCCommandRegistration registration(commands);
}  // namespace
