// Putting candy aside and claiming it.
#include "assets/candyqueries.h"
#include "chain/chain.h"
#include "keys/address.h"
#include "payload/limits.h"
#include "primitives/payload_class.h"
#include "rpc/commands/app/app_common.h"
#include "rpc/commands/app/wallet_payload.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/log.h"
#include "util/tinyformat.h"
#include "validation/lookups.h"
#include "wallet/balances.h"
#include "wallet/spend/candyclaim.h"
#include "wallet/wallet.h"

#include <map>
#include <stdexcept>
#include <string>
#include <vector>

namespace
{
bool IsClaimable(int putHeight, int months)
{
    const auto [first, last] = GetClaimHeights(putHeight, months);
    // The claim stands in the next block at the earliest.
    return first <= g_nChainHeight && g_nChainHeight < last;
}

// The coins that the shares are parts of.
CAmount GetCoinsOfAll(int height)
{
    CAmount total = 0;
    if (!GetTotalAmountByHeight(height, total)) {
        throw JSONRPCError(RPC_GET_ALL_ADDRESS_AMOUNT_FAILED,
                           "Error: get all address kova amount failed");
    }
    if (total < 1) {
        throw JSONRPCError(RPC_GET_TOTAL_AMOUNT_FAILED, "Error: get total kova amount failed");
    }
    return total;
}

std::vector<CRecipient> FindSharesOrFail(const CPutCandy_IndexKey& put, int height, int decimals,
                                         const std::vector<std::string>& addresses)
{
    const CandyShares shares =
        FindShares({put, height, GetCoinsOfAll(height), decimals}, addresses, "rpc-getcandy");
    if (shares.outcome == CandyShares::CLAIMED_UNREADABLE) {
        throw JSONRPCError(RPC_GET_CANDY_RECEIVED_FAILED,
                           "Error: Failed to get the number of candy already received");
    }
    if (shares.outcome == CandyShares::PICKED_UP) {
        throw JSONRPCError(RPC_CANDY_PICKED_UP, "Error: The candy has been picked up");
    }
    return shares.recipients;
}

// Appends every claim that was sent, also when a later one fails.
void SendClaims(const CPutCandy_IndexKey& put, int decimals, const std::vector<CRecipient>& shares,
                UniValue& result)
{
    for (const PayloadPayment& payment : MakeClaims(put, shares)) {
        const CWalletTx wtx = SendOrFail("Get candy", payment);
        for (std::size_t n = 0; n < wtx.vout.size(); ++n) {
            if (!IsAssetOutput(wtx.vout[n])) continue;
            UniValue claim(UniValue::VOBJ);
            PushKey(claim, "txId", tinyformat::format("%s-%u", wtx.GetHash().GetHex(), n));
            PushKey(claim, "assetAmount", StrValueFromAmount(wtx.vout[n].nValue, decimals));
            result.push_back(claim);
        }
    }
}
}  // namespace

static UniValue putcandy(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 3 || params.size() > 4) {
        throw std::runtime_error(
            "putcandy \"assetId\" assetCandyAmount candyExpired \"remarks\"\n"
            "\nPut candy.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"assetId\"           (string, required) The asset id\n"
            "2. assetCandyAmount    (numeric or string, required) The amount, a thousandth to a "
            "tenth of the asset's total\n"
            "3. candyExpired        (numeric, required) The months in which it can be claimed, 1 "
            "to "
            "3\n"
            "4. \"remarks\"           (string, optional) Remarks, at most 500 bytes\n" +
            TX_ID_RESULT + HelpExampleCli("putcandy", "\"assetid\" 1000 1") +
            HelpExamples("putcandy", {"\"assetid\"", "1000", "1", "\"sweet\""}));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    CPutCandyData put;
    put.assetId = IdFromValue(params[0]);
    const auto [admin, asset, height] = FindAsset(put.assetId, false);
    EnsureAdmin(admin);
    put.amount = CandyAmountFromValue(params[1], asset);
    put.expired = CandyMonthsFromValue(params[2]);
    put.remarks = RemarksFromParams(params, 3);
    if (CountCandyPuts(put.assetId) >= MAX_CANDY_PUTS) {
        throw JSONRPCError(RPC_CANDY_AMOUNT_OUT_OF_RANGE, "put candy times used up");
    }

    EnsureWalletCanSend();
    EnsureCoins(0);
    const CQuenaryAddress holder(admin);
    if (GetBalance(*pwalletMain, put.assetId, &holder) < put.amount) {
        throw JSONRPCError(RPC_INSUFFICIENT_ASSET_FUNDS, "Insufficient admin's asset funds");
    }
    return TxIdToJSON(SendOrFail("Put candy", MakeCandyPut(put, admin)));
}

static UniValue getcandy(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "getcandy \"assetId\"\n"
            "\nGet candy by specified asset id.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"assetId\"    (string, required) The asset id\n"
            "\nResult:\n"
            "[\n"
            "  {\n"
            "    \"txId\" : \"hash-n\",          (string) The transaction id and the number of the "
            "output\n"
            "    \"assetAmount\" : \"x.xxxx\"    (string) What was claimed\n"
            "  }\n"
            "  ,...\n"
            "]\n"
            "\nExamples:\n" +
            HelpExamples("getcandy", {"\"assetid\""}));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    const uint256 assetId = IdFromValue(params[0]);
    const int decimals = FindAsset(assetId, false).assetData.decimals;
    std::map<COutPoint, CCandyInfo> puts;
    if (!GetAssetIdCandyInfo(assetId, puts) || puts.empty()) {
        throw JSONRPCError(RPC_NONEXISTENT_ASSET_CANDY, "Non-existent asset candy");
    }
    EnsureWalletCanSend();

    const std::vector<std::string> addresses = GetWalletAddresses(*pwalletMain);
    UniValue result(UniValue::VARR);
    try {
        for (const auto& [outpoint, candy] : puts) {
            uint256 blockHash;
            const int height = GetTxHeight(outpoint.hash, &blockHash);
            if (blockHash.IsNull() || !IsClaimable(height, candy.nExpired)) continue;
            const CPutCandy_IndexKey put{assetId, outpoint, candy};
            const auto shares = FindSharesOrFail(put, height, decimals, addresses);
            if (shares.empty()) continue;
            SendClaims(put, decimals, shares, result);
            if (!RemoveFromCandyList(outpoint)) {
                LogPrintMessage("erase candy not found,height:%d,assetId:%s\n", height,
                                assetId.GetHex());
            }
        }
    } catch (const UniValue&) {
        // The caller must learn of the claims that were sent; the next call goes on from there.
        if (result.empty()) throw;
    }
    return result;
}

static const CRPCCommand commands[] = {
    {"asset", "getcandy", getcandy, true},
    {"asset", "putcandy", putcandy, true, {.json = At(1, 2)}},
};
static const RPCCommandRegistration registration(commands);
