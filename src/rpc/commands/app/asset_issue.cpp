// Issuing assets and adding to them.
#include "assets/queries.h"
#include "chain/chain.h"
#include "payload/limits.h"
#include "payload/names.h"
#include "rpc/commands/app/app_common.h"
#include "rpc/commands/app/wallet_payload.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "wallet/wallet.h"

#include <stdexcept>

namespace
{
constexpr std::size_t MAX_PARAMS = 12;
constexpr std::size_t PARAMS_WITH_CANDY = 11;

void ReadNames(const UniValue& params, CAssetData& asset)
{
    asset.shortName = TextFromValue(params[0]);
    if (!IsAssetName(asset.shortName)) {
        throw JSONRPCError(RPC_INVALID_ASSET_SHORTNAME, "Invalid asset short name");
    }
    if (IsKeyWord(asset.shortName)) {
        throw JSONRPCError(RPC_INVALID_ASSET_SHORTNAME,
                           "Asset short name is internal reserved words, not allowed to use");
    }
    if (ExistShortName(asset.shortName, true)) {
        throw JSONRPCError(RPC_EXISTENT_ASSET_SHORTNAME, "Existent asset short name");
    }
    asset.assetName = TextFromValue(params[1]);
    if (!IsAssetName(asset.assetName)) {
        throw JSONRPCError(RPC_INVALID_ASSET_NAME, "Invalid asset name");
    }
    if (IsKeyWord(asset.assetName)) {
        throw JSONRPCError(RPC_INVALID_ASSET_NAME,
                           "Asset name is internal reserved words, not allowed to use");
    }
    if (ExistAssetName(asset.assetName, true)) {
        throw JSONRPCError(RPC_EXISTENT_ASSET_NAME, "Existent asset name");
    }
    asset.assetDesc = TextFromValue(params[2]);
    if (asset.assetDesc.empty() || asset.assetDesc.size() > MAX_ASSET_DESC_BYTES) {
        throw JSONRPCError(RPC_INVALID_ASSET_DESC, "Invalid asset description");
    }
    asset.assetUnit = TextFromValue(params[3]);
    if (!IsAssetUnit(asset.assetUnit)) {
        throw JSONRPCError(RPC_INVALID_ASSET_UNIT, "Invalid asset unit");
    }
    if (IsKeyWord(asset.assetUnit)) {
        throw JSONRPCError(RPC_INVALID_ASSET_UNIT,
                           "Asset unit is internal reserved words, not allowed to use");
    }
}

void ReadAmounts(const UniValue& params, CAssetData& asset)
{
    const int decimals = params[6].get_int();
    if (decimals < MIN_ASSET_DECIMALS || decimals > MAX_ASSET_DECIMALS) {
        throw JSONRPCError(RPC_INVALID_ASSET_DECIMALS, "Invalid asset decimals");
    }
    asset.decimals = decimals;
    asset.totalAmount = AmountFromValue(params[4], asset.decimals, true);
    asset.firstIssueAmount = AmountFromValue(params[5], asset.decimals, true);
    if (asset.firstIssueAmount == 0) {
        throw JSONRPCError(RPC_INVALID_FIRST_ISSUE_AMOUNT, "Invalid first issue amount");
    }
    if (asset.firstIssueAmount > asset.totalAmount) {
        throw JSONRPCError(RPC_FIRST_ISSUE_EXCEEDS_TOTAL, "First issue amount exceed total amount");
    }
}

void ReadCandy(const UniValue& params, CAssetData& asset)
{
    if (params.size() < PARAMS_WITH_CANDY) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Need candy information");
    }
    asset.candyAmount = CandyAmountFromValue(params[9], asset);
    if (asset.candyAmount >= asset.firstIssueAmount) {
        throw JSONRPCError(RPC_CANDY_EXCEEDS_FIRST_ISSUE, "Candy amout exceed first issue amount");
    }
    asset.candyExpired = CandyMonthsFromValue(params[10]);
}
}  // namespace

static UniValue issueasset(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 9 || params.size() > MAX_PARAMS) {
        const std::string leaf = "\"LEAF\" \"Leaf\" \"Grows\" \"piece\" 1000000 500000 4 true ";
        throw std::runtime_error(
            "issueasset \"assetShortName\" \"assetName\" \"assetDesc\" \"assetUnit\" "
            "assetTotalAmount firstIssueAmount assetDecimals isDestory isPayCandy "
            "assetCandyAmount candyExpired \"remarks\"\n"
            "\nIssue asset. The units go to one of the addresses whose coins pay for it, which may "
            "be a customer's.\n" +
            WarnOfBurn() + HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"assetShortName\"    (string, required) The short name, 2 to 20 bytes\n"
            "2. \"assetName\"         (string, required) The name, 2 to 20 bytes\n"
            "3. \"assetDesc\"         (string, required) The description, at most 300 bytes\n"
            "4. \"assetUnit\"         (string, required) What one of it is called, at most 10 "
            "bytes\n"
            "5. assetTotalAmount    (numeric or string, required) The most that there can ever be\n"
            "6. firstIssueAmount    (numeric or string, required) What is issued now, candy "
            "included\n"
            "7. assetDecimals       (numeric, required) The decimal places, 4 to 10\n"
            "8. isDestory           (boolean, required) Whether holders may destroy what they "
            "have\n"
            "9. isPayCandy          (boolean, required) Whether candy is put aside\n"
            "10. assetCandyAmount   (numeric or string) The amount of the candy, a thousandth to a "
            "tenth of the total; required with candy\n"
            "11. candyExpired       (numeric) The months in which it can be claimed, 1 to 3; "
            "required with candy\n"
            "12. \"remarks\"          (string, optional) Remarks, at most 500 bytes\n"
            "\nResult:\n"
            "{\n"
            "  \"assetId\" : \"id\",    (string) The asset id\n"
            "  \"txId\" : \"hash\"      (string) The transaction id\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("issueasset", leaf + "false") +
            HelpExampleCli("issueasset", leaf + "false 0 0 \"first\"") +
            HelpExampleCli("issueasset", leaf + "true 10000 2") +
            HelpExamples("issueasset", {"\"LEAF\"", "\"Leaf\"", "\"Grows\"", "\"piece\"", "1000000",
                                        "500000", "4", "true", "true", "10000", "2", "\"first\""}));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    CAssetData asset;
    ReadNames(params, asset);
    ReadAmounts(params, asset);
    asset.destory = params[7].get_bool();
    asset.payCandy = params[8].get_bool();
    if (asset.payCandy) ReadCandy(params, asset);
    asset.firstActualAmount = asset.firstIssueAmount - asset.candyAmount;
    if (asset.firstActualAmount <
        AmountFromValue(std::to_string(MIN_FIRST_UNITS), asset.decimals, true)) {
        throw JSONRPCError(RPC_INVALID_FIRST_ACTUAL_AMOUNT,
                           "Invalid first actual amount (min: 100)");
    }
    asset.remarks = RemarksFromParams(params, 11);
    const uint256 assetId = asset.GetId();
    if (ExistAssetId(assetId, true)) throw JSONRPCError(RPC_EXISTENT_ASSET, "Existent asset");

    EnsureWalletCanSend();
    const CAmount burn = GetBurnOrFail();
    EnsureCoins(burn);
    const CWalletTx wtx = SendOrFail("Issue asset", MakeIssue(asset, burn));
    UniValue result(UniValue::VOBJ);
    PushKey(result, "assetId", assetId.GetHex());
    PushKey(result, "txId", wtx.GetHash().GetHex());
    return result;
}

static UniValue addissueasset(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 2 || params.size() > 3) {
        throw std::runtime_error(
            "addissueasset \"assetId\" addAmount \"remarks\"\n"
            "\nAdd issue.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"assetId\"    (string, required) The asset id\n"
            "2. addAmount    (numeric or string, required) How much is added\n"
            "3. \"remarks\"    (string, optional) Remarks, at most 500 bytes\n" +
            TX_ID_RESULT + HelpExampleCli("addissueasset", "\"assetid\" 1000") +
            HelpExamples("addissueasset", {"\"assetid\"", "1000", "\"more\""}));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    CCommonData addition;
    addition.assetId = IdFromValue(params[0]);
    const auto [admin, asset, height] = FindAsset(addition.assetId, false);
    EnsureAdmin(admin);
    addition.amount = AssetAmountFromValue(params[1], asset);
    if (addition.amount > GetAddableAmount(addition.assetId, asset)) {
        throw JSONRPCError(RPC_ADDED_AMOUNT_EXCEEDS_TOTAL, "Added amount exceed total amount");
    }
    addition.remarks = RemarksFromParams(params, 2);

    EnsureWalletCanSend();
    EnsureCoins(0);
    return TxIdToJSON(SendOrFail("Add-issue asset", MakeAddition(addition, admin)));
}

static const CRPCCommand commands[] = {
    {"asset", "addissueasset", addissueasset, true, {.json = At(1)}},
    {"asset", "issueasset", issueasset, true, {.json = At(4, 5, 6, 7, 8, 9, 10)}},
};
static const RPCCommandRegistration registration(commands);
