// What the outputs of one transaction say about applications, assets and candy.
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "rpc/commands/app/app_common.h"
#include "rpc/json/txjson.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "storage/outputs.h"
#include "validation/lookups.h"

#include <functional>
#include <optional>
#include <stdexcept>
#include <string>

namespace
{
struct FoundTx {
    CTransaction tx;
    int height;  // that of the next block while it waits in the pool
};

FoundTx FindTx(const uint256& txid)
{
    FoundTx found;
    uint256 blockHash;
    if (!GetTransaction(txid, found.tx, Params().GetConsensus(), blockHash, true)) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "No information available about transaction");
    }
    const CBlockIndex* index = LookupBlockIndex(blockHash);
    found.height = index ? index->nHeight : chainActive.Height() + 1;
    return found;
}

// One output that has a payload and an address.
struct ShownOutput {
    const CTxOut& out;
    std::string address;
    Payload payload;
};

// Each function fills an object from an output; false leaves the output out.
UniValue OutputsToJSON(const CTransaction& tx,
                       const std::function<bool(const ShownOutput&, UniValue&)>& toJSON)
{
    UniValue list(UniValue::VARR);
    for (const CTxOut& out : tx.vout) {
        std::optional<Payload> payload = ReadPayload(out.vReserve);
        std::string address;
        if (!payload || !GetTxOutAddress(out, &address)) continue;
        UniValue entry(UniValue::VOBJ);
        if (toJSON({out, address, std::move(*payload)}, entry)) list.push_back(entry);
    }
    UniValue result(UniValue::VOBJ);
    PushKey(result, "txData", list);
    return result;
}

bool AppOutputToJSON(const ShownOutput& shown, UniValue& entry)
{
    const Payload& payload = shown.payload;
    if (const CAppData* app = payload.Get<CAppData>()) {
        AppToJSON(*app, shown.address, entry);
    } else if (const CAuthData* change = payload.Get<CAuthData>()) {
        PushKey(entry, "setType", change->setType);
        PushKey(entry, "appId", payload.header.appId.GetHex());
        PushKey(entry, "userKovaAddress", change->userAddress);
        PushKey(entry, "appAuthCmd", change->auth);
    } else if (const CExtendData* data = payload.Get<CExtendData>()) {
        PushKey(entry, "userKovaAddress", shown.address);
        PushKey(entry, "appId", payload.header.appId.GetHex());
        PushKey(entry, "appAuthCmd", data->auth);
        PushKey(entry, "extendData", data->extendData);
    } else {
        return false;
    }
    return true;
}

void IssueToJSON(const CAssetData& asset, const std::string& address, UniValue& entry)
{
    const auto pushAmount = [&](const char* key, CAmount amount) {
        PushKey(entry, key, StrValueFromAmount(amount, asset.decimals));
    };
    PushKey(entry, "adminKovaAddress", address);
    PushKey(entry, "assetShortName", asset.shortName);
    PushKey(entry, "assetName", asset.assetName);
    PushKey(entry, "asetDesc", asset.assetDesc);
    PushKey(entry, "assetUnit", asset.assetUnit);
    pushAmount("assetTotalAmount", asset.totalAmount);
    pushAmount("firstIssueAmount", asset.firstIssueAmount);
    PushKey(entry, "assetDecimals", asset.decimals);
    PushKey(entry, "isDestory", asset.destory);
    PushKey(entry, "isPayCandy", asset.payCandy);
    pushAmount("assetCandyAmount", asset.candyAmount);
    PushKey(entry, "candyExpired", asset.candyExpired);
    PushKey(entry, "remarks", asset.remarks);
}

// How the members of the other classes are called.
struct AssetKeys {
    const char* address;  // null where the address means nothing
    const char* amount;
};

AssetKeys GetAssetKeys(PayloadClass payloadClass)
{
    switch (payloadClass) {
        case PAYLOAD_ADD_ISSUE:
            return {"adminKovaAddress", "addAmount"};
        case PAYLOAD_TRANSFER_ASSET:
            return {"kovaAddress", "assetAmount"};
        case PAYLOAD_DESTROY_ASSET:
            return {nullptr, "destory-assetAmount"};
        case PAYLOAD_CHANGE_ASSET:
            return {nullptr, "change-assetAmount"};
        case PAYLOAD_PUT_CANDY:
        case PAYLOAD_GET_CANDY:
            return {nullptr, "assetCandyAmount"};
        case PAYLOAD_ISSUE_ASSET:
        case PAYLOAD_REGISTER_APP:
        case PAYLOAD_ADD_AUTH:
        case PAYLOAD_DELETE_AUTH:
        case PAYLOAD_EXTEND_DATA:
        case PAYLOAD_COIN_REMARK:
        case PAYLOAD_UNKNOWN:
            break;
    }
    return {nullptr, ""};
}

bool AssetOutputToJSON(const ShownOutput& shown, const FoundTx& found, TxLookups& lookups,
                       UniValue& entry)
{
    const Payload& payload = shown.payload;
    if (const CAssetData* asset = payload.Get<CAssetData>()) {
        IssueToJSON(*asset, shown.address, entry);
        return true;
    }
    const std::optional<uint256> assetId = payload.GetAssetId();
    if (!assetId) return false;
    const std::optional<uint8_t> decimals = lookups.FindDecimals(*assetId);
    if (!decimals) return false;

    const AssetKeys keys = GetAssetKeys(payload.GetClass());
    if (keys.address) PushKey(entry, keys.address, shown.address);
    PushKey(entry, "assetId", assetId->GetHex());
    // What moved; the record may declare anything.
    PushKey(entry, keys.amount, StrValueFromAmount(shown.out.nValue, *decimals));
    if (payload.GetClass() == PAYLOAD_TRANSFER_ASSET) {
        PushKey(entry, "lockTime",
                GetLockedMonthByHeight(found.height, shown.out, found.tx.nVersion));
    }
    if (const CPutCandyData* put = payload.Get<CPutCandyData>()) {
        PushKey(entry, "candyExpired", put->expired);
    }
    std::visit(
        [&](const auto& record) {
            if constexpr (requires { record.remarks; }) PushKey(entry, "remarks", record.remarks);
        },
        payload.record);
    return true;
}

std::string Help(const char* command, const char* example)
{
    return command +
           std::string(
               " \"txId\"\n"
               "\nReturns transaction details by specified transaction id. A block need not "
               "hold it yet: see confirmations in gettransaction.\n"
               "\nArguments:\n"
               "1. \"txId\"    (string, required) The transaction id\n"
               "\nResult:\n"
               "{\n"
               "  \"txData\" : [\n"
               "    {\n") +
           example +
           "    }\n"
           "    ,...\n"
           "  ]\n"
           "}\n"
           "\nExamples:\n" +
           HelpExamples(command,
                        {"\"2b4a0e6ac9fbbd0c8f6ee7b2b1cf2a1b6ff2b4b3ea4f3e2d1c0b9a8877665544\""});
}
}  // namespace

static UniValue getappdetails(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            Help("getappdetails",
                 "      \"userKovaAddress\" : \"address\",    (string) Who posted the data\n"
                 "      \"appId\" : \"id\",                   (string) The application id\n"
                 "      \"appAuthCmd\" : n,                   (numeric) The authority\n"
                 "      \"extendData\" : \"text\"             (string) The data\n"));
    }
    LOCK(cs_main);
    return OutputsToJSON(FindTx(IdFromValue(params[0])).tx, AppOutputToJSON);
}

static UniValue getassetdetails(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            Help("getassetdetails",
                 "      \"kovaAddress\" : \"address\",    (string) Who received the units\n"
                 "      \"assetId\" : \"id\",             (string) The asset id\n"
                 "      \"assetAmount\" : \"x.xxxx\",     (string) The amount\n"
                 "      \"lockTime\" : n,                 (numeric) The months of the lock\n"
                 "      \"remarks\" : \"text\"            (string) The remarks\n"));
    }
    LOCK(cs_main);
    const FoundTx found = FindTx(IdFromValue(params[0]));
    TxLookups lookups;
    return OutputsToJSON(found.tx, [&](const ShownOutput& shown, UniValue& entry) {
        return AssetOutputToJSON(shown, found, lookups, entry);
    });
}

static const CRPCCommand commands[] = {
    {"app", "getappdetails", getappdetails, true},
    {"asset", "getassetdetails", getassetdetails, true},
};
static const RPCCommandRegistration registration(commands);
