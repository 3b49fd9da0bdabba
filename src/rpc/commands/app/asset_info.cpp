// What is known about assets: their records, transactions and holders.
#include "assets/candyqueries.h"
#include "assets/chainhooks.h"
#include "assets/queries.h"
#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "payload/decimals.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "rpc/commands/app/app_common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "storage/outputs.h"
#include "validation/lookups.h"

#include <map>
#include <stdexcept>
#include <string>
#include <vector>

namespace
{
CAmount GetDestroyedAmount(const uint256& assetId)
{
    std::vector<COutPoint> outpoints;
    GetTxInfoByAssetIdTxClass(assetId, ASSETTX_DESTROY, outpoints, true);
    CAmount destroyed = 0;
    for (const uint256& txid : GetTxIds(outpoints)) {
        CTransaction tx;
        if (!FindTransaction(txid, tx)) continue;
        for (const CTxOut& out : tx.vout) {
            if (GetPayloadClass(out) != PAYLOAD_DESTROY_ASSET) continue;
            const std::optional<Payload> payload = ReadPayload(out.vReserve);
            if (payload && payload->GetAssetId() == assetId) destroyed += out.nValue;
        }
    }
    return destroyed;
}

// What was put aside so far; for an asset that waits in the pool, what its issue puts aside.
CAmount GetCandyAmount(const uint256& assetId, const CAssetData& asset)
{
    std::map<COutPoint, CCandyInfo> puts;
    GetAssetIdCandyInfo(assetId, puts);
    if (puts.empty()) return asset.candyAmount;
    CAmount total = 0;
    for (const auto& [put, candy] : puts) total += candy.nAmount;
    return total;
}

// What an address received and spent of one asset. An amount counts each time it moves, so the sums
// are decimal digits of any length.
struct AddressAmounts {
    std::string received;
    std::string sent;
    std::string locked;
};

// From all transactions of the asset that the address took part in. What it spent, it received in
// one of them.
AddressAmounts SumAmounts(const std::vector<uint256>& txids, const std::string& address)
{
    AddressAmounts amounts;
    std::map<COutPoint, CAmount> received;
    std::vector<COutPoint> spent;
    for (const uint256& txid : txids) {
        CTransaction tx;
        if (!FindTransaction(txid, tx)) continue;
        for (uint32_t n = 0; n < tx.vout.size(); ++n) {
            const CTxOut& out = tx.vout[n];
            std::string owner;
            if (!IsAssetOutput(out) || !GetTxOutAddress(out, &owner) || owner != address) continue;
            received.emplace(COutPoint(txid, n), out.nValue);
            const std::string amount = std::to_string(out.nValue);
            amounts.received = plusstring(amounts.received, amount);
            if (out.nUnlockedHeight > 0 &&
                IsLockedTxOutByHeight(GetTxHeight(txid), out, tx.nVersion)) {
                amounts.locked = plusstring(amounts.locked, amount);
            }
        }
        for (const CTxIn& in : tx.vin) spent.push_back(in.prevout);
    }
    for (const COutPoint& outpoint : spent) {
        const auto found = received.find(outpoint);
        if (found == received.end()) continue;
        amounts.sent = plusstring(amounts.sent, std::to_string(found->second));
    }
    return amounts;
}

std::string AmountText(std::string digits, std::size_t decimals)
{
    const std::string sign = digits.starts_with('-') ? "-" : "";
    digits.erase(0, sign.size());
    if (digits.size() <= decimals) digits.insert(0, decimals + 1 - digits.size(), '0');
    return sign + digits.insert(digits.size() - decimals, ".");
}
}  // namespace

static UniValue getassetinfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(AssetInfoHelp(
            "getassetinfo",
            "  \"assetTotalAmount\" : \"x.xxxx\",      (string) The most that there can ever be\n"
            "  \"firstIssueAmount\" : \"x.xxxx\",      (string) What the first issue created\n"
            "  \"firstActualAmount\" : \"x.xxxx\",     (string) The part that the issuer received\n"
            "  \"alreadyIssueAmount\" : \"x.xxxx\",    (string) What all issues created\n"
            "  \"assetDecimals\" : n,                (numeric) The decimal places\n"
            "  \"isDestory\" : true|false,           (boolean) Whether holders may destroy it\n"
            "  \"isPayCandy\" : true|false,          (boolean) Whether the issue put candy aside\n"
            "  \"candyTotalAmount\" : \"x.xxxx\",      (string) All candy that was put aside\n"
            "  \"destoryTotalAmout\" : \"x.xxxx\",     (string) What was destroyed\n"
            "  \"candyExpired\" : n,                 (numeric) The months of the issue's candy\n"
            "  \"remarks\" : \"text\",                 (string) The remarks\n"
            "  \"issueTime\" : ttt,                  (numeric) The time of the issue's block, or "
            "0\n"
            "  \"adminKovaAddress\" : \"address\"      (string) The administrator's address\n"));
    }
    const uint256 assetId = IdFromValue(params[0]);
    const CAmount destroyed = GetDestroyedAmount(assetId);
    LOCK(cs_main);
    const CAssetId_AssetInfo_IndexValue info = FindAssetToShow(assetId);
    const CAssetData& asset = info.assetData;
    UniValue result = AssetNamesToJSON(asset);
    const auto pushAmount = [&](const char* key, CAmount amount) {
        PushKey(result, key, StrValueFromAmount(amount, asset.decimals));
    };
    pushAmount("assetTotalAmount", asset.totalAmount);
    pushAmount("firstIssueAmount", asset.firstIssueAmount);
    pushAmount("firstActualAmount", asset.firstActualAmount);
    pushAmount("alreadyIssueAmount",
               asset.firstIssueAmount + GetAddedAmountByAssetId(assetId, true));
    PushKey(result, "assetDecimals", asset.decimals);
    PushKey(result, "isDestory", asset.destory);
    PushKey(result, "isPayCandy", asset.payCandy);
    pushAmount("candyTotalAmount", GetCandyAmount(assetId, asset));
    pushAmount("destoryTotalAmout", destroyed);
    PushKey(result, "candyExpired", asset.candyExpired);
    PushKey(result, "remarks", asset.remarks);
    PushKey(result, "issueTime", GetIssueTime(assetId));
    PushKey(result, "adminKovaAddress", info.adminAddress);
    return result;
}

static UniValue getassetlist(const UniValue& params, bool fHelp)
{
    if (fHelp || !params.empty()) {
        throw std::runtime_error(
            "getassetlist\n"
            "\nReturns all assets.\n" +
            std::string(ASSET_LIST) + HelpExamples("getassetlist", {}));
    }
    LOCK(cs_main);
    std::vector<uint256> assetIds;
    GetAssetListInfo(assetIds, true);
    return IdsToJSON("assetList", assetIds);
}

static UniValue getassetlistbyaddress(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "getassetlistbyaddress \"kovaAddress\"\n"
            "\nReturns the assets that an address took part in.\n"
            "\nArguments:\n"
            "1. \"kovaAddress\"    (string, required) The address\n" +
            std::string(ASSET_LIST) + HelpExamples("getassetlistbyaddress", {"\"address\""}));
    }
    LOCK(cs_main);
    std::vector<uint256> assetIds;
    GetAssetIdByAddress(AddressFromValue(params[0], RPC_INVALID_PARAMETER, "Invalid address"),
                        assetIds, true);
    return IdsToJSON("assetList", assetIds);
}

static UniValue getassetidtxids(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 2) {
        throw std::runtime_error(
            "getassetidtxids \"assetId\" txClass\n"
            "\nReturns the transactions of an asset.\n"
            "\nArguments:\n"
            "1. \"assetId\"    (string, required) The asset id\n"
            "2. txClass      " +
            std::string(ASSET_TX_CLASSES) + HelpExamples("getassetidtxids", {"\"assetid\"", "1"}));
    }
    LOCK(cs_main);
    return IdsToJSON("txList", FindAssetTxIds(params));
}

static UniValue getaddrassettxids(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 3) {
        throw std::runtime_error(
            "getaddrassettxids \"kovaAddress\" \"assetId\" txClass\n"
            "\nReturns the transactions of an asset that an address took part in.\n"
            "\nArguments:\n"
            "1. \"kovaAddress\"    (string, required) The address\n"
            "2. \"assetId\"        (string, required) The asset id\n"
            "3. txClass          " +
            std::string(ASSET_TX_CLASSES) +
            HelpExamples("getaddrassettxids", {"\"address\"", "\"assetid\"", "1"}));
    }
    LOCK(cs_main);
    const std::string address = TextFromValue(params[0]);
    const uint256 assetId = IdFromValue(params[1]);
    std::vector<COutPoint> outpoints;
    if (!GetTxInfoByAssetIdAddressTxClass(assetId, address, AssetTxClassFromValue(params[2]),
                                          outpoints, true)) {
        throw JSONRPCError(RPC_NO_TRANSACTION,
                           "No transaction available about asset with specified address");
    }
    return IdsToJSON("txList", GetTxIds(outpoints));
}

static UniValue getaddrassetbalance(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 2) {
        throw std::runtime_error(
            "getaddrassetbalance \"kovaAddress\" \"assetId\"\n"
            "\nReturns what an address received, spent and still has of an asset. Payments that no "
            "block holds yet count, too.\n"
            "\nArguments:\n"
            "1. \"kovaAddress\"    (string, required) The address\n"
            "2. \"assetId\"        (string, required) The asset id\n"
            "\nResult:\n"
            "{\n"
            "  \"ReceiveAmount\" : \"x.xxxx\",    (string) All that it received, change and issued "
            "units included\n"
            "  \"SendAmount\" : \"x.xxxx\",       (string) All that it spent\n"
            "  \"totalAmount\" : \"x.xxxx\",      (string) What it has\n"
            "  \"lockAmount\" : \"x.xxxx\"        (string) What it cannot spend yet\n"
            "}\n"
            "\nExamples:\n" +
            HelpExamples("getaddrassetbalance", {"\"address\"", "\"assetid\""}));
    }
    const std::string address =
        AddressFromValue(params[0], RPC_INVALID_PARAMETER, "Invalid address");
    const uint256 assetId = IdFromValue(params[1]);
    const uint8_t decimals = FindAsset(assetId, true).assetData.decimals;
    std::vector<COutPoint> outpoints;
    if (!GetTxInfoByAssetIdAddressTxClass(assetId, address, ASSETTX_ALL, outpoints, true)) {
        throw JSONRPCError(RPC_NO_TRANSACTION,
                           "No transaction available about asset with specified address");
    }
    const AddressAmounts amounts = SumAmounts(GetTxIds(outpoints), address);
    UniValue result(UniValue::VOBJ);
    PushKey(result, "ReceiveAmount", AmountText(amounts.received, decimals));
    PushKey(result, "SendAmount", AmountText(amounts.sent, decimals));
    PushKey(result, "totalAmount",
            AmountText(minusstring(amounts.received, amounts.sent), decimals));
    PushKey(result, "lockAmount", AmountText(amounts.locked, decimals));
    return result;
}

static const CRPCCommand commands[] = {
    {"asset", "getaddrassetbalance", getaddrassetbalance, true},
    {"asset", "getaddrassettxids", getaddrassettxids, true, {.json = At(2)}},
    {"asset", "getassetidtxids", getassetidtxids, true, {.json = At(1)}},
    {"asset", "getassetinfo", getassetinfo, true},
    {"asset", "getassetlist", getassetlist, true},
    {"asset", "getassetlistbyaddress", getassetlistbyaddress, true},
};
static const RPCCommandRegistration registration(commands);
