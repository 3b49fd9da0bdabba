#include "rpc/commands/app/app_common.h"

#include "assets/queries.h"
#include "chain/chain.h"
#include "keys/address.h"
#include "payload/limits.h"
#include "payload/names.h"
#include "rpc/json/rows.h"
#include "rpc/protocol.h"
#include "rpc/util.h"
#include "util/tinyformat.h"

#include <algorithm>
#include <limits>
#include <set>

std::string TextFromValue(const UniValue& value)
{
    return TrimString(value.get_str());
}

uint256 IdFromValue(const UniValue& value)
{
    return uint256S(TextFromValue(value));
}

std::string AddressFromValue(const UniValue& value, int code, const char* message)
{
    const CQuenaryAddress address(TextFromValue(value));
    if (!address.IsValid()) throw JSONRPCError(code, message);
    return address.ToString();
}

std::string RemarksFromParams(const UniValue& params, std::size_t position)
{
    if (params.size() <= position) return "";
    const std::string remarks = TextFromValue(params[position]);
    if (remarks.size() > MAX_REMARKS_BYTES) {
        throw JSONRPCError(RPC_INVALID_REMARKS, "Invalid remarks");
    }
    return remarks;
}

CAmount AssetAmountFromValue(const UniValue& value, const CAssetData& asset)
{
    const CAmount amount = AmountFromValue(value, asset.decimals, true);
    if (amount == 0) throw JSONRPCError(RPC_INVALID_ASSET_AMOUNT, "Invalid asset amount");
    return amount;
}

CAmount CandyAmountFromValue(const UniValue& value, const CAssetData& asset)
{
    const CAmount amount = AmountFromValue(value, asset.decimals, true);
    if (IsCandyInRange(amount, asset.totalAmount)) return amount;
    throw JSONRPCError(RPC_CANDY_AMOUNT_OUT_OF_RANGE,
                       "Candy amount out of range (min: 0.001 * total, max: 0.1 * total)");
}

uint16_t CandyMonthsFromValue(const UniValue& value)
{
    const int months = value.get_int();
    if (months >= 1 && months <= MAX_CANDY_MONTHS) return months;
    throw JSONRPCError(
        RPC_INVALID_CANDY_EXPIRED,
        tinyformat::format("Invalid candy expired (min: 1, max: %d)", MAX_CANDY_MONTHS));
}

uint8_t KindFromValue(const UniValue& value, SporkId sporkId)
{
    const int64_t most =
        std::min<int64_t>(GetSporkValue(sporkId), std::numeric_limits<uint8_t>::max());
    const int kind = value.get_int();
    return kind >= 1 && kind <= most ? kind : 0;
}

uint8_t AssetTxClassFromValue(const UniValue& value)
{
    const uint8_t txClass = KindFromValue(value, SPORK_105_TX_CLASS_MAX_VALUE);
    if (txClass == 0) throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid type of transaction");
    return txClass;
}

CAssetId_AssetInfo_IndexValue FindAsset(const uint256& assetId, bool fWithMempool)
{
    CAssetId_AssetInfo_IndexValue info;
    if (assetId.IsNull() || !GetAssetInfoByAssetId(assetId, info, fWithMempool)) {
        throw JSONRPCError(RPC_NONEXISTENT_ASSETID, "Non-existent asset id");
    }
    return info;
}

CAssetId_AssetInfo_IndexValue FindAssetToShow(const uint256& assetId)
{
    CAssetId_AssetInfo_IndexValue info;
    if (GetAssetInfoByAssetId(assetId, info, true)) return info;
    throw JSONRPCError(RPC_NO_ASSET, "No asset available about asset id");
}

std::vector<uint256> FindAssetTxIds(const UniValue& params)
{
    const uint256 assetId = IdFromValue(params[0]);
    std::vector<COutPoint> outpoints;
    if (!GetTxInfoByAssetIdTxClass(assetId, AssetTxClassFromValue(params[1]), outpoints, true)) {
        throw JSONRPCError(RPC_NO_TRANSACTION, "No transaction available about asset");
    }
    return GetTxIds(outpoints);
}

int64_t GetIssueTime(const uint256& assetId)
{
    CAssetId_AssetInfo_IndexValue info;
    const bool issued = GetAssetInfoByAssetId(assetId, info, false);
    const CBlockIndex* index = issued ? chainActive[info.nHeight] : nullptr;
    return index ? index->GetBlockTime() : 0;
}

std::vector<uint256> GetTxIds(const std::vector<COutPoint>& outpoints)
{
    std::vector<uint256> txids;
    std::set<uint256> known;
    for (const COutPoint& outpoint : outpoints) {
        if (known.insert(outpoint.hash).second) txids.push_back(outpoint.hash);
    }
    return txids;
}

UniValue IdsToJSON(const char* key, const std::vector<uint256>& ids)
{
    JSONRows list(UniValue::VARR);
    for (const uint256& id : ids) list.Add(id.GetHex());
    UniValue result(UniValue::VOBJ);
    PushKey(result, key, list.Finish());
    return result;
}

void AppToJSON(const CAppData& app, const std::string& adminAddress, UniValue& out)
{
    PushKey(out, "appName", app.appName);
    PushKey(out, "appDesc", app.appDesc);
    PushKey(out, "devType", app.devType);
    PushKey(out, "devName", app.devName);
    PushKey(out, "webUrl", app.webUrl);
    PushKey(out, "appLogoUrl", app.logoUrl);
    PushKey(out, "appCoverUrl", app.coverUrl);
    PushKey(out, "adminKovaAddress", adminAddress);
}

UniValue AssetNamesToJSON(const CAssetData& asset)
{
    UniValue result(UniValue::VOBJ);
    PushKey(result, "assetShortName", asset.shortName);
    PushKey(result, "assetName", asset.assetName);
    PushKey(result, "assetDesc", asset.assetDesc);
    PushKey(result, "assetUnit", asset.assetUnit);
    return result;
}

std::string HelpExamples(const std::string& method, std::initializer_list<std::string> args)
{
    const auto join = [&](const char* separator) {
        std::string text;
        for (const std::string& arg : args) text += (text.empty() ? "" : separator) + arg;
        return text;
    };
    return HelpExampleCli(method, join(" ")) + HelpExampleRpc(method, join(", "));
}

const char* const ASSET_TX_CLASSES =
    "(numeric, required) 1 all, 2 all but locked transfers, 3 locked transfers, 4 issue, 5 "
    "additional issues, 6 destructions, 7 transfers, 8 candy put aside, 9 candy claimed\n"
    "\nResult:\n"
    "{\n"
    "  \"txList\" : [ \"hash\", ... ]    (array) The transaction ids, also of those that no "
    "block holds yet (see confirmations in gettransaction). Classes 2 and 7 can list locked "
    "transfers, too (see lockTime in getassetdetails)\n"
    "}\n"
    "\nExamples:\n";

const char* const ASSET_LIST =
    "\nResult:\n"
    "{\n"
    "  \"assetList\" : [ \"id\", ... ]    (array) The asset ids\n"
    "}\n"
    "\nExamples:\n";

std::string AssetInfoHelp(const std::string& method, const char* members)
{
    return method +
           " \"assetId\"\n"
           "\nReturns asset information by specified asset id.\n"
           "\nArguments:\n"
           "1. \"assetId\"    (string, required) The asset id for information lookup\n"
           "\nResult:\n"
           "{\n"
           "  \"assetShortName\" : \"name\",          (string) The short name\n"
           "  \"assetName\" : \"name\",               (string) The name\n"
           "  \"assetDesc\" : \"text\",               (string) The description\n"
           "  \"assetUnit\" : \"name\",               (string) What one of it is called\n" +
           members + "}\n\nExamples:\n" + HelpExamples(method, {"\"assetid\""});
}
