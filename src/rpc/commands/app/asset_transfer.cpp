// Passing units of assets on and destroying them.
#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "payload/limits.h"
#include "primitives/payload_class.h"
#include "rpc/commands/app/app_common.h"
#include "rpc/commands/app/wallet_payload.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "wallet/balances.h"
#include "wallet/wallet.h"

#include <stdexcept>
#include <string>
#include <vector>

namespace
{
constexpr int MAX_LOCK_MONTHS = 120;

int LockMonthsFromValue(const UniValue& value)
{
    const int months = value.get_int();
    if (months >= 0 && months <= MAX_LOCK_MONTHS) return months;
    throw JSONRPCError(RPC_INVALID_LOCKED_MONTH, "Invalid locked month (min: 0, max: 120)");
}

// One element of the list that transfermanyasset takes.
CRecipient RecipientFromObject(const UniValue& object, const CAssetData& asset)
{
    for (const std::string& key : object.get_obj().getKeys()) {
        // A misspelt lock would send the units unlocked.
        if (key != "kovaAddress" && key != "assetAmount" && key != "lockTime" && key != "remarks") {
            throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter, unknown key: " + key);
        }
    }
    const UniValue address = find_value(object, "kovaAddress");
    if (!address.isStr()) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter, missing kovaAddress key");
    }
    if (!CQuenaryAddress(address.get_str()).IsValid()) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid Kova address");
    }
    CRecipient recipient = GetAssetRecipient(
        address.get_str(), AssetAmountFromValue(find_value(object, "assetAmount"), asset));
    const UniValue months = find_value(object, "lockTime");
    if (!months.isNull()) {
        if (!months.isNum()) {
            throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter:lockTime");
        }
        recipient.nLockMonths = LockMonthsFromValue(months);
    }
    const UniValue remarks = find_value(object, "remarks");
    if (!remarks.isNull()) {
        if (!remarks.isStr()) {
            throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter:remarks");
        }
        recipient.strRemarks = remarks.get_str();
        if (recipient.strRemarks.size() > MAX_REMARKS_BYTES) {
            throw JSONRPCError(RPC_INVALID_REMARKS, "Invalid remarks");
        }
    }
    return recipient;
}

UniValue Move(const char* action, PayloadClass payloadClass, const CCommonData& move,
              const std::vector<CRecipient>& recipients)
{
    EnsureWalletCanSend();
    EnsureCoins(0);
    if (GetBalance(*pwalletMain, move.assetId) < move.amount) {
        throw JSONRPCError(RPC_INSUFFICIENT_ASSET_FUNDS, "Insufficient asset funds");
    }
    return TxIdToJSON(SendOrFail(
        action,
        {.header = GetAssetHeader(payloadClass), .record = move, .recipients = recipients}));
}
}  // namespace

static UniValue transferasset(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 3 || params.size() > 5) {
        throw std::runtime_error(
            "transferasset \"kovaAddress\" \"assetId\" assetAmount lockTime \"remarks\"\n"
            "\nTransfer asset to someone.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"kovaAddress\"    (string, required) The receiver's address\n"
            "2. \"assetId\"        (string, required) The asset id\n"
            "3. assetAmount      (numeric or string, required) The amount\n"
            "4. lockTime         (numeric, optional, default=0) The months in which the receiver "
            "cannot spend it, at most 120\n"
            "5. \"remarks\"        (string, optional) Remarks, at most 500 bytes\n" +
            TX_ID_RESULT + HelpExampleCli("transferasset", "\"address\" \"assetid\" 100") +
            HelpExamples("transferasset",
                         {"\"address\"", "\"assetid\"", "100", "6", "\"for later\""}));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    const std::string receiver =
        AddressFromValue(params[0], RPC_INVALID_USER_ADDRESS, "Invalid receiver's address");
    CCommonData move;
    move.assetId = IdFromValue(params[1]);
    const CAssetData asset = FindAsset(move.assetId, false).assetData;
    move.amount = AssetAmountFromValue(params[2], asset);
    CRecipient recipient = GetAssetRecipient(receiver, move.amount);
    if (params.size() > 3) recipient.nLockMonths = LockMonthsFromValue(params[3]);
    recipient.strRemarks = move.remarks = RemarksFromParams(params, 4);
    return Move("Transfer asset", PAYLOAD_TRANSFER_ASSET, move, {recipient});
}

static UniValue transfermanyasset(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 2) {
        const std::string receiver = "{\"kovaAddress\":\"address\",\"assetAmount\":100}";
        const std::string list = "[" + receiver +
                                 ",{\"kovaAddress\":\"address\",\"assetAmount\":20,\"lockTime\":6,"
                                 "\"remarks\":\"for later\"}]";
        throw std::runtime_error(
            "transfermanyasset \"assetId\" [{\"kovaAddress\":\"xxx\",\"assetAmount\":xxxx, "
            "\"lockTime\":xxxx, \"remarks\":xxx},...]\n"
            "\nTransfer asset to multiple people.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"assetId\"      (string, required) The asset id\n"
            "2. \"receiveinfo\"  (array, required) The receivers\n"
            "   [\n"
            "     {\n"
            "       \"kovaAddress\" : \"address\",    (string, required) The receiver's address\n"
            "       \"assetAmount\" : x.xxx,        (numeric or string, required) The amount\n"
            "       \"lockTime\" : n,               (numeric, optional, default=0) The months in "
            "which the receiver cannot spend it, at most 120\n"
            "       \"remarks\" : \"text\"            (string, optional) Remarks, at most 500 "
            "bytes\n"
            "     }\n"
            "     ,...\n"
            "   ]\n" +
            TX_ID_RESULT + HelpExampleCli("transfermanyasset", "\"assetid\" '[" + receiver + "]'") +
            HelpExampleCli("transfermanyasset", "\"assetid\" '" + list + "'") +
            HelpExampleRpc("transfermanyasset", "\"assetid\", " + list));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    CCommonData move;
    move.assetId = IdFromValue(params[0]);
    const CAssetData asset = FindAsset(move.assetId, false).assetData;
    std::vector<CRecipient> recipients;
    for (const UniValue& object : params[1].get_array().getValues()) {
        recipients.push_back(RecipientFromObject(object, asset));
        // Two amounts in their range always have a sum.
        move.amount += recipients.back().nAmount;
        if (move.amount > MAX_ASSETS) {
            throw JSONRPCError(RPC_INVALID_ASSET_AMOUNT, "Invalid asset amount");
        }
    }
    return Move("Transfer asset", PAYLOAD_TRANSFER_ASSET, move, recipients);
}

static UniValue destoryasset(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 2 || params.size() > 3) {
        throw std::runtime_error(
            "destoryasset \"assetId\" assetAmount \"remarks\"\n"
            "\nDestory asset.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"assetId\"      (string, required) The asset id\n"
            "2. assetAmount    (numeric or string, required) The amount\n"
            "3. \"remarks\"      (string, optional) Remarks, at most 500 bytes\n" +
            TX_ID_RESULT + HelpExampleCli("destoryasset", "\"assetid\" 100") +
            HelpExamples("destoryasset", {"\"assetid\"", "100", "\"worn out\""}));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    CCommonData move;
    move.assetId = IdFromValue(params[0]);
    const CAssetData asset = FindAsset(move.assetId, false).assetData;
    if (!asset.destory) {
        throw JSONRPCError(RPC_ASSET_NOT_DESTROYABLE, "Disable to destory asset");
    }
    move.amount = AssetAmountFromValue(params[1], asset);
    move.remarks = RemarksFromParams(params, 2);
    return Move("Destory asset", PAYLOAD_DESTROY_ASSET, move,
                {GetAssetRecipient(OnSelectedNetwork(g_strCancelledAssetAddress), move.amount)});
}

static const CRPCCommand commands[] = {
    {"asset", "destoryasset", destoryasset, true, {.json = At(1)}},
    {"asset", "transferasset", transferasset, true, {.json = At(2, 3)}},
    {"asset", "transfermanyasset", transfermanyasset, true, {.json = At(1)}},
};
static const RPCCommandRegistration registration(commands);
