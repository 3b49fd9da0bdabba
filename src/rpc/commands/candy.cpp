// Putting candy aside and claiming it.
#include "app/candy/totals.h"
#include "app/candyqueries.h"
#include "app/payload/limits.h"
#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "primitives/payload_class.h"
#include "rpc/app_common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "rpc/wallet_common.h"
#include "rpc/wallet_payload.h"
#include "util/log.h"
#include "util/tinyformat.h"
#include "validation/chainrules.h"
#include "validation/globals.h"
#include "wallet/candylist.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

namespace
{
constexpr std::size_t CLAIMS_IN_ONE_TX = 200;

bool IsClaimable(int putHeight, int months)
{
    const auto [first, last] = GetClaimHeights(putHeight, months);
    // The claim stands in the next block at the earliest.
    return first <= g_nChainHeight && g_nChainHeight < last;
}

std::vector<std::string> GetWalletAddresses()
{
    std::map<CKeyID, int64_t> keys;
    pwalletMain->GetKeyBirthTimes(keys);
    std::vector<std::string> addresses;
    for (const auto& [id, time] : keys) addresses.push_back(CQuenaryAddress(id).ToString());
    return addresses;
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

// The shares of the addresses in a put that they have not claimed yet.
std::vector<CRecipient> FindShares(const CPutCandy_IndexKey& put, int height, int decimals,
                                   const std::vector<std::string>& addresses)
{
    const CAmount total = GetCoinsOfAll(height);
    CAmount inChain = 0;
    CAmount inPool = 0;
    if (!GetGetCandyTotalAmount(put.assetId, put.outpoint, inChain, inPool, true)) {
        throw JSONRPCError(RPC_GET_CANDY_RECEIVED_FAILED,
                           "Error: Failed to get the number of candy already received");
    }
    CAmount left = put.candyInfo.nAmount - inChain - inPool;
    std::vector<CRecipient> shares;
    for (const std::string& address : addresses) {
        CAmount claimed = 0;
        CAmount held = 0;
        if (GetGetCandyAmount(put.assetId, put.outpoint, address, claimed, true) ||
            !GetAddressAmountByHeight(height, address, held) || held < MIN_COINS_FOR_CANDY ||
            held > total) {
            continue;
        }
        const CAmount share = GetCandyShare(held, total, put.candyInfo.nAmount);
        if (share < GetLeastClaim(decimals)) continue;
        left -= share;
        if (left < 0) {
            throw JSONRPCError(RPC_CANDY_PICKED_UP, "Error: The candy has been picked up");
        }
        LogPrintCategory("asset",
                         "rpc-getcandy: candy-height: %d, address: %s, total_kova: %lld, "
                         "user_kova: %lld, total_candy_amount: %lld, can_get_candy_amount: %lld, "
                         "out: %s\n",
                         height, address, total, held, put.candyInfo.nAmount, share,
                         put.outpoint.ToString());
        shares.push_back(GetAssetRecipient(address, share));
    }
    return shares;
}

// Appends every claim that was sent, also when a later one fails.
void SendClaims(const CPutCandy_IndexKey& put, int decimals, const std::vector<CRecipient>& shares,
                UniValue& result)
{
    for (std::size_t first = 0; first < shares.size(); first += CLAIMS_IN_ONE_TX) {
        const std::size_t last = std::min(first + CLAIMS_IN_ONE_TX, shares.size());
        const CWalletTx wtx =
            SendPayload({.action = "Get candy",
                         .header = GetAssetHeader(PAYLOAD_GET_CANDY),
                         .record = &put,
                         .recipients = {shares.begin() + first, shares.begin() + last}});
        for (std::size_t n = 0; n < wtx.vout.size(); ++n) {
            if (!IsAssetOutput(wtx.vout[n])) continue;
            UniValue claim(UniValue::VOBJ);
            PushKey(claim, "txId", tinyformat::format("%s-%u", wtx.GetHash().GetHex(), n));
            PushKey(claim, "assetAmount", StrValueFromAmount(wtx.vout[n].nValue, decimals));
            result.push_back(claim);
        }
    }
}

void RemoveFromList(const CPutCandy_IndexKey& put, int height)
{
    {
        std::lock_guard lock(g_mutexAllCandyInfo);
        if (std::erase_if(gAllCandyInfoVec, [&](const CCandy_BlockTime_Info& candy) {
                return candy.outpoint == put.outpoint && candy.nHeight == height;
            })) {
            return;
        }
    }
    LogPrintMessage("erase candy not found,height:%d,assetId:%s\n", height, put.assetId.GetHex());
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
            "4. \"remarks\"           (string, optional) Remarks, at most 500 bytes\n"
            "\nResult:\n"
            "{\n"
            "  \"txId\" : \"hash\"    (string) The transaction id\n"
            "}\n"
            "\nExamples:\n" +
            HelpExamples("putcandy", {"\"assetid\"", "1000", "1"}) +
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
    std::map<COutPoint, CCandyInfo> puts;
    GetAssetIdCandyInfo(put.assetId, puts);
    if (puts.size() + mempool.get_PutCandy_count(put.assetId) >= MAX_CANDY_PUTS) {
        throw JSONRPCError(RPC_CANDY_AMOUNT_OUT_OF_RANGE, "put candy times used up");
    }

    EnsureWalletCanSend();
    EnsureCoins(0);
    const CQuenaryAddress holder(admin);
    if (pwalletMain->GetBalance(true, &put.assetId, &holder) < put.amount) {
        throw JSONRPCError(RPC_INSUFFICIENT_ASSET_FUNDS, "Insufficient admin's asset funds");
    }
    const CRecipient recipient =
        GetAssetRecipient(OnSelectedNetwork(g_strPutCandyAddress), put.amount);
    return TxIdToJSON(SendPayload({.action = "Put candy",
                                   .header = GetAssetHeader(PAYLOAD_PUT_CANDY),
                                   .record = &put,
                                   .recipients = {recipient},
                                   .assetsFrom = holder}));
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

    const std::vector<std::string> addresses = GetWalletAddresses();
    UniValue result(UniValue::VARR);
    try {
        for (const auto& [outpoint, candy] : puts) {
            uint256 blockHash;
            const int height = GetTxHeight(outpoint.hash, &blockHash);
            if (blockHash.IsNull() || !IsClaimable(height, candy.nExpired)) continue;
            const CPutCandy_IndexKey put{assetId, outpoint, candy};
            const std::vector<CRecipient> shares = FindShares(put, height, decimals, addresses);
            if (shares.empty()) continue;
            SendClaims(put, decimals, shares, result);
            RemoveFromList(put, height);
        }
    } catch (const UniValue&) {
        // The caller must learn of the claims that were sent; the next call goes on from there.
        if (result.empty()) throw;
    }
    return result;
}

static const CRPCCommand commands[] = {
    {"asset", "getcandy", getcandy, true},
    {"asset", "putcandy", putcandy, true},
};
static const RPCCommandRegistration registration(commands);
