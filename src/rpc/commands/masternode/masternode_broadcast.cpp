// Announcements as hex text: made by a wallet that stays off the network, and sent by another node.
#include "masternode/broadcast.h"
#include "masternode/list.h"
#include "masternode/remote.h"
#include "rpc/commands/masternode/masternode_common.h"
#include "rpc/commands/node/connman.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "serialize/streams.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"
#include "validation/globals.h"

#include <stdexcept>

namespace
{
using Broadcasts = std::vector<CMasternodeBroadcast>;

std::string EncodeHexVecMnb(const Broadcasts& broadcasts)
{
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << broadcasts;
    return HexStr(stream);
}

bool DecodeHexVecMnb(const std::string& hex, Broadcasts& broadcasts)
{
    if (!IsHex(hex)) return false;
    try {
        const std::vector<unsigned char> bytes = ParseHex(hex);
        CDataStream(bytes.begin(), bytes.end(), SER_NETWORK, PROTOCOL_VERSION) >> broadcasts;
    } catch (const std::exception&) {
        return false;
    }
    return true;
}

void EnsureNotImporting()
{
    if (fImporting || fReindex) {
        throw JSONRPCError(RPC_INTERNAL_ERROR, "Wait for reindex and/or import to finish");
    }
}

UniValue CreateAlias(const UniValue& params)
{
    EnsureNotImporting();
    const std::string& alias = AliasFromParams(params);
    EnsureWalletCanSign();
    const auto* entry = masternodeConfig.find(alias);
    if (!entry) return UnknownAliasToJSON(alias, "not found");

    Broadcasts broadcasts;
    UniValue result = AliasResultToJSON(PrepareBroadcast(*entry, broadcasts));
    if (!broadcasts.empty()) PushKey(result, "hex", EncodeHexVecMnb(broadcasts));
    return result;
}

UniValue CreateAll()
{
    EnsureNotImporting();
    EnsureWalletCanSign();
    Broadcasts broadcasts;
    std::vector<AliasResult> results;
    for (const auto& entry : masternodeConfig.entryList()) {
        results.push_back(PrepareBroadcast(entry, broadcasts));
    }
    UniValue result = AliasResultsToJSON(results,
                                         "Successfully created broadcast messages for %d "
                                         "masternodes, failed to create %d, total %d");
    PushKey(result, "hex", EncodeHexVecMnb(broadcasts));
    return result;
}

constexpr const char* UNSIGNED = "Masternode broadcast signature verification failed";

// Gives a member for each announcement of the text, filled by `handle`, and a summary. `handle`
// answers with what went wrong.
template <typename Handler>
UniValue HandleEach(const UniValue& hex, const char* summary, Handler handle)
{
    Broadcasts broadcasts;
    if (!DecodeHexVecMnb(hex.get_str(), broadcasts)) {
        throw JSONRPCError(RPC_DESERIALIZATION_ERROR, "Masternode broadcast message decode failed");
    }
    UniValue result(UniValue::VOBJ);
    size_t successes = 0;
    for (const CMasternodeBroadcast& broadcast : broadcasts) {
        UniValue member(UniValue::VOBJ);
        const std::string error = handle(broadcast, member);
        if (error.empty()) {
            ++successes;
        } else {
            PushKey(member, "errorMessage", error);
        }
        PushKey(result, broadcast.GetHash().ToString(), member);
    }
    PushKey(
        result, "overall",
        tinyformat::format(summary, successes, broadcasts.size() - successes, broadcasts.size()));
    return result;
}

bool IsSigned(const CMasternodeBroadcast& broadcast)
{
    int points = 0;
    return broadcast.CheckSignature(points);
}

std::string ToBase64(const std::vector<unsigned char>& bytes)
{
    return EncodeBase64(bytes.data(), bytes.size());
}

std::string Describe(const CMasternodeBroadcast& broadcast, UniValue& member)
{
    if (!IsSigned(broadcast)) return UNSIGNED;
    PushKey(member, "outpoint", broadcast.vin.prevout.ToStringShort());
    PushKey(member, "addr", broadcast.addr.ToString());
    PushKey(member, "pubKeyCollateralAddress", KeyToAddress(broadcast.pubKeyCollateralAddress));
    PushKey(member, "pubKeyMasternode", KeyToAddress(broadcast.pubKeyMasternode));
    PushKey(member, "vchSig", ToBase64(broadcast.vchSig));
    PushKey(member, "sigTime", broadcast.sigTime);
    PushKey(member, "protocolVersion", broadcast.nProtocolVersion);
    PushKey(member, "nLastUbq", broadcast.nLastUbq);

    UniValue ping(UniValue::VOBJ);
    PushKey(ping, "outpoint", broadcast.lastPing.vin.prevout.ToStringShort());
    PushKey(ping, "blockHash", broadcast.lastPing.blockHash.ToString());
    PushKey(ping, "sigTime", broadcast.lastPing.sigTime);
    PushKey(ping, "vchSig", ToBase64(broadcast.lastPing.vchSig));
    PushKey(member, "lastPing", ping);
    return "";
}

UniValue Decode(const UniValue& params)
{
    if (params.size() != 2) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "Correct usage is 'masternodebroadcast decode \"hexstring\"'");
    }
    return HandleEach(
        params[1],
        "Successfully decoded broadcast messages for %d masternodes, failed to decode %d, total %d",
        Describe);
}

// Like a peer's announcement, unless its owner would lose by it.
std::string EnterSafely(const CMasternodeBroadcast& broadcast, CConnman& connman)
{
    if (std::string obstacle = mnodeman.FindObstacle(broadcast); !obstacle.empty()) return obstacle;
    if (const std::string loss = FindLoss(broadcast); !loss.empty()) {
        return loss + ". With the parameter \"fast\" it is relayed all the same";
    }
    int points = 0;
    return mnodeman.CheckMnbAndUpdateMasternodeList(nullptr, broadcast, points, connman)
               ? ""
               : "Masternode broadcast was refused";
}

// The fast way trusts an announcement like one of our own. Gives the reason when it was not sent.
std::string Enter(const CMasternodeBroadcast& broadcast, bool fast, CConnman& connman)
{
    std::string error;
    if (!fast) {
        error = EnterSafely(broadcast, connman);
    } else if (error = mnodeman.UpdateMasternodeList(broadcast, connman); error.empty()) {
        broadcast.Relay(connman);
    }
    mnodeman.NotifyMasternodeUpdates(connman);
    return error;
}

UniValue Relay(const UniValue& params)
{
    if (params.size() < 2 || params.size() > 3) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "masternodebroadcast relay \"hexstring\" ( fast )\n"
                           "\nArguments:\n"
                           "1. \"hex\"      (string, required) Broadcast messages hex string\n"
                           "2. fast       (string, optional) If none, using safe method\n");
    }
    const bool fast = params.size() == 3;
    return HandleEach(
        params[1],
        "Successfully relayed broadcast messages for %d masternodes, failed to relay %d, total %d",
        [fast](const CMasternodeBroadcast& broadcast, UniValue& member) {
            PushKey(member, "outpoint", broadcast.vin.prevout.ToStringShort());
            PushKey(member, "addr", broadcast.addr.ToString());
            if (!IsSigned(broadcast)) return std::string(UNSIGNED);
            const std::string error = Enter(broadcast, fast, EnsureConnman());
            if (error.empty()) PushKey(member, broadcast.GetHash().ToString(), "successful");
            return error;
        });
}

UniValue masternodebroadcast(const UniValue& params, bool fHelp)
{
    const std::string name = !fHelp && params.size() >= 1 ? params[0].get_str() : "";
    if (name == "create-alias") return CreateAlias(params);
    if (name == "create-all") return CreateAll();
    if (name == "decode") return Decode(params);
    if (name == "relay") return Relay(params);
    throw std::runtime_error(
        "masternodebroadcast \"command\"...\n"
        "Set of commands to create and relay masternode broadcast messages\n"
        "\nArguments:\n"
        "1. \"command\"        (string or set of strings, required) The command to execute\n"
        "\nAvailable commands:\n"
        "  create-alias  - Create single remote masternode broadcast message by assigned alias "
        "configured in masternode.conf\n"
        "  create-all    - Create remote masternode broadcast messages for all masternodes "
        "configured in masternode.conf\n"
        "  decode        - Decode masternode broadcast message\n"
        "  relay         - Relay masternode broadcast message to the network\n");
}

const CRPCCommand commands[] = {
    {"kova", "masternodebroadcast", masternodebroadcast, true},
};
const RPCCommandRegistration registration(commands);
}  // namespace
