#include "wallet/candylist.h"

#include "app/candy/totals.h"
#include "app/candyqueries.h"
#include "app/queries.h"
#include "chain/chain.h"
#include "chain/syncstate.h"
#include "storage/blocktreedb.h"
#include "util/log.h"
#include "util/threads.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "validation/globals.h"
#include "wallet/spend/candyclaim.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <optional>
#include <string>

std::mutex g_mutexAllCandyInfo;
CCandy_BlockTime_InfoVec gAllCandyInfoVec;

namespace
{
// Only keys that were imported meanwhile can change the outcome of a scan.
constexpr int64_t PAUSE_BETWEEN_SCANS = 60 * 1000;

// Whether a claim in the next block would give something.
bool CanClaim(CandyClaim claim, const std::vector<std::string>& addresses)
{
    if (g_nChainHeight < claim.height ||
        g_nChainHeight >= GetClaimHeights(claim.height, claim.put.candyInfo.nExpired).second ||
        !GetTotalAmountByHeight(claim.height, claim.coinsOfAll) || claim.coinsOfAll <= 0) {
        return false;
    }
    const CandyShares shares = FindShares(claim, addresses, "candy-list");
    return shares.outcome == CandyShares::FOUND && !shares.recipients.empty();
}

void AddToList(const CCandy_BlockTime_Info& candy)
{
    size_t size;
    {
        std::lock_guard lock(g_mutexAllCandyInfo);
        // After a reorganisation the same put may stand in another block.
        std::erase_if(gAllCandyInfoVec,
                      [&](const auto& other) { return other.outpoint == candy.outpoint; });
        const auto older =
            std::find_if(gAllCandyInfoVec.begin(), gAllCandyInfoVec.end(),
                         [&](const auto& other) { return other.nHeight <= candy.nHeight; });
        gAllCandyInfoVec.insert(older, candy);
        size = gAllCandyInfoVec.size();
    }
    if (size <= nCandyPageCount) uiInterface.NotifyGetCandyListChanged();
}

// Looks through the candy that was put at a height, or at any. True when some can be claimed.
bool ListCandy(std::optional<int> nOnlyHeight)
{
    std::map<CPutCandy_IndexKey, CPutCandy_IndexValue> records;
    pblocktree->Read_PutCandy_Index(records);
    std::vector<std::pair<CPutCandy_IndexKey, CPutCandy_IndexValue>> puts;
    for (const auto& record : records) {
        if (!nOnlyHeight || record.second.nHeight == *nOnlyHeight) puts.push_back(record);
    }
    if (puts.empty()) return false;
    // What the windows show first is found first.
    std::sort(puts.begin(), puts.end(),
              [](const auto& a, const auto& b) { return a.second.nHeight > b.second.nHeight; });

    const std::vector<std::string> addresses = GetWalletAddresses(*pwalletMain);
    bool fFound = false;
    for (const auto& [put, place] : puts) {
        boost::this_thread::interruption_point();
        CAssetId_AssetInfo_IndexValue asset;
        if (!GetAssetInfoByAssetId(put.assetId, asset, false) ||
            !CanClaim({.put = put, .height = place.nHeight, .decimals = asset.assetData.decimals},
                      addresses)) {
            continue;
        }
        int64_t nBlockTime;
        {
            LOCK(cs_main);
            const CBlockIndex* index = LookupBlockIndex(place.hashBlock);
            if (!index) continue;
            nBlockTime = index->GetBlockTime();
        }
        AddToList(
            {put.assetId, asset.assetData, put.candyInfo, put.outpoint, nBlockTime, place.nHeight});
        fFound = true;
    }
    return fFound;
}

void ListNewCandy(int nCandyHeight, CAmount)
{
    if (pwalletMain) ListCandy(nCandyHeight);
}
}  // namespace

void ThreadGetAllCandyInfo()
{
    constexpr int BELOW_NORMAL = 2;
    SetThreadPriority(BELOW_NORMAL);
    NotifyCandyHeight.connect(ListNewCandy);
    while (!IsMasternodeListSynced()) MilliSleep(100);
    while (!ListCandy({})) MilliSleep(PAUSE_BETWEEN_SCANS);
    LogPrintMessage("Message:GetAllCandyInfo finished\n");
}
