#include "wallet/spend/candyclaim.h"

#include "assets/candy/totals.h"
#include "assets/candyqueries.h"
#include "chain/chain.h"
#include "payload/limits.h"
#include "util/log.h"
#include "wallet/candylist.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <set>

static constexpr size_t CLAIMS_IN_ONE_TX = 200;

std::vector<std::string> GetWalletAddresses(const CWallet& wallet)
{
    std::set<CKeyID> keys;
    wallet.GetKeys(keys);
    std::vector<std::string> addresses;
    for (const CKeyID& id : keys) addresses.push_back(CQuenaryAddress(id).ToString());
    return addresses;
}

CandyShares FindShares(const CandyClaim& claim, const std::vector<std::string>& addresses,
                       const char* logPrefix)
{
    const auto& [put, height, total, decimals] = claim;
    CAmount inChain = 0;
    CAmount inPool = 0;
    if (!GetGetCandyTotalAmount(put.assetId, put.outpoint, inChain, inPool, true)) {
        return {CandyShares::CLAIMED_UNREADABLE, {}};
    }
    CAmount left = put.candyInfo.nAmount - inChain - inPool;
    CandyShares shares;
    for (const std::string& address : addresses) {
        // First, because an earlier claim is already subtracted from the candy that is left.
        if (CAmount claimed; GetGetCandyAmount(put.assetId, put.outpoint, address, claimed, true)) {
            shares.claimedBefore = true;
            continue;
        }
        CAmount held = 0;
        if (!GetAddressAmountByHeight(height, address, held) || held < MIN_COINS_FOR_CANDY ||
            held > total) {
            continue;
        }
        const CAmount share = GetCandyShare(held, total, put.candyInfo.nAmount, height);
        if (share < GetLeastClaim(decimals)) continue;
        left -= share;
        if (left < 0) return {CandyShares::PICKED_UP, {}};
        LogPrintCategory("asset",
                         "%s: candy-height: %d, address: %s, total_kova: %lld, user_kova: %lld, "
                         "total_candy_amount: %lld, can_get_candy_amount: %lld, out: %s\n",
                         logPrefix, height, address, total, held, put.candyInfo.nAmount, share,
                         put.outpoint.ToString());
        shares.recipients.push_back(GetAssetRecipient(address, share));
    }
    return shares;
}

std::vector<PayloadPayment> MakeClaims(const CPutCandy_IndexKey& put,
                                       const std::vector<CRecipient>& shares)
{
    std::vector<PayloadPayment> claims;
    for (size_t first = 0; first < shares.size(); first += CLAIMS_IN_ONE_TX) {
        const size_t last = std::min(first + CLAIMS_IN_ONE_TX, shares.size());
        claims.push_back({.header = GetAssetHeader(PAYLOAD_GET_CANDY),
                          .record = put,
                          .recipients = {shares.begin() + first, shares.begin() + last}});
    }
    return claims;
}

bool RemoveFromCandyList(const COutPoint& put)
{
    std::lock_guard lock(g_mutexAllCandyInfo);
    return std::erase_if(gAllCandyInfoVec,
                         [&](const auto& candy) { return candy.outpoint == put; }) > 0;
}
