#include "assets/candyqueries.h"

#include "consensus/blockspacing.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "consensus/limits.h"
#include "mempool/txmempool.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/log.h"

bool GetAssetIdCandyInfo(const uint256& assetId, std::map<COutPoint, CCandyInfo>& puts)
{
    return pblocktree->Read_PutCandy_Index(assetId, puts);
}

bool GetGetCandyAmount(const uint256& assetId, const COutPoint& put, const std::string& address,
                       CAmount& amount, bool fWithMempool)
{
    return (fWithMempool && mempool.get_GetCandy_Index(assetId, put, address, amount)) ||
           pblocktree->Read_GetCandy_Index(assetId, put, address, amount);
}

bool GetGetCandyTotalAmount(const uint256& assetId, const COutPoint& put, CAmount& chainTotal,
                            CAmount& poolTotal, bool fWithMempool)
{
    LogPrintCategory("asset", "get_candy:: assetid: %s, out: %s\n", assetId.GetHex(),
                     put.ToString());
    CGetCandyCount_IndexValue claimed;
    if (pblocktree->Is_Exists_GetCandyCount_Key(assetId, put) &&
        !pblocktree->Read_GetCandyCount_Index(assetId, put, claimed)) {
        return false;
    }
    chainTotal = claimed.nAmount;
    LogPrintCategory("asset", "GetGetCandyTotalAmount: get_candy_db_amount: %lld\n", chainTotal);
    if (!fWithMempool) return true;

    CGetCandyCount_IndexValue waiting;
    mempool.get_GetCandyCount_Index(assetId, put, waiting);
    poolTotal = waiting.nAmount;
    LogPrintCategory("asset", "GetGetCandyTotalAmount: get_candy_mem_amount: %lld\n", poolTotal);
    return true;
}

bool GetCOutPointAddress(const uint256& assetId,
                         std::map<COutPoint, std::vector<std::string>>& claims)
{
    return !assetId.IsNull() && pblocktree->Read_GetCandy_Index(assetId, claims);
}

bool GetCOutPointList(const uint256& assetId, const std::string& address,
                      std::vector<COutPoint>& puts)
{
    return !assetId.IsNull() && !address.empty() &&
           pblocktree->Read_GetCandy_Index(assetId, address, puts);
}

bool GetTotalAmountByHeight(int height, CAmount& total)
{
    return pblocktree->Read_CandyHeight_TotalAmount_Index(height, total);
}

// Claims wait a day and end with the candy's lifetime. Heights below the start of produced blocks
// count in mined ones, of which each takes the time of several produced ones.
std::pair<int64_t, int64_t> GetClaimHeights(int putHeight, int months)
{
    constexpr int64_t MINED_DAY = 576;
    constexpr int64_t PRODUCED_DAY = 2880;
    // The last days of produced blocks in which nothing can be claimed any more.
    constexpr int64_t CLOSED_DAYS = 3;

    const int64_t start = g_nStartJPOSHeight;
    if (putHeight >= start) {
        return {putHeight + PRODUCED_DAY,
                putHeight + months * int64_t{PRODUCED_MONTH} - CLOSED_DAYS * PRODUCED_DAY};
    }
    const auto convert = [=](int64_t minedHeight) {
        return minedHeight < start ? minedHeight
                                   : (minedHeight - start) * ConvertBlockNum() + start;
    };
    return {convert(putHeight + MINED_DAY), convert(putHeight + months * int64_t{MINED_MONTH})};
}

CAmount GetCandyShare(CAmount held, CAmount total, CAmount candy, int putHeight)
{
    if (HasExactRules(putHeight)) {
        __extension__ using Wide = unsigned __int128;
        return total > 0 ? CAmount(Wide(candy) * Wide(held) / Wide(total)) : 0;
    }
    const double part = static_cast<double>(held) / static_cast<double>(total);
    return static_cast<double>(candy) * part;
}

bool CompareGetCandyPutCandyTotal(std::map<CPutCandy_IndexKey, CAmount>& mapClaimedCandy,
                                  const CPutCandy_IndexKey& put, CAmount claimed, CAmount putAmount,
                                  CAmount claim, CAmount& running)
{
    const auto before = mapClaimedCandy.find(put);
    running = claim + (before == mapClaimedCandy.end() ? 0 : before->second);
    if (running + claimed > putAmount) return false;
    mapClaimedCandy[put] = running;
    return true;
}
