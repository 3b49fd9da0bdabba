#include "wallet/candylist.h"

#include "assets/candy/balances.h"
#include "assets/candy/totals.h"
#include "assets/candyqueries.h"
#include "assets/queries.h"
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "mempool/txmempool.h"
#include "payload/limits.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/threads.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "validation/lookups.h"
#include "wallet/spend/candyclaim.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <cstdint>
#include <functional>
#include <iterator>
#include <map>
#include <set>
#include <utility>

std::mutex g_mutexAllCandyInfo;
CCandy_BlockTime_InfoVec gAllCandyInfoVec;

namespace
{
constexpr int64_t SECONDS_BETWEEN_KEY_CHECKS = 60;
constexpr int64_t MILLISECONDS_BETWEEN_CLAIM_CHECKS = 1000;

// The wallet's claims that were seen in the pool, and the heights of their puts. Guarded by
// cs_main.
std::map<uint256, int> waitingClaims;

// Which of the wallet's addresses held enough for a share at a candy height. The heights are asked
// in order, the newest first, so that each record is read once however many there are.
class Holders
{
public:
    Holders(const std::vector<std::string>& addresses, int nOldest)
        : addresses(addresses), held(addresses.size())
    {
        const auto records = pblocktree->NewIterator();
        for (size_t i = 0; i < addresses.size(); ++i) {
            boost::this_thread::interruption_point();
            for (const auto& [nHeight, nAmount] : ReadBalances(*records, addresses[i], nOldest)) {
                changes.push_back({nHeight, nAmount, i});
            }
        }
        std::ranges::sort(changes, std::greater(), &Change::nHeight);
    }

    void GoBackTo(int nHeight)
    {
        for (; nDone < changes.size() && changes[nDone].nHeight >= nHeight; ++nDone) {
            const auto& [since, nAmount, i] = changes[nDone];
            if (byAmount.erase({held[i], i}) > 0) nTogether -= held[i];
            held[i] = nAmount;
            if (nAmount < MIN_COINS_FOR_CANDY) continue;
            byAmount.emplace(nAmount, i);
            nTogether += nAmount;
        }
    }

    bool CanClaim(const CandyClaim& claim) const
    {
        const auto& [put, height, total, decimals] = claim;
        const CAmount candy = put.candyInfo.nAmount;
        // Older compilers capture a structured binding only like this.
        const auto shareOf = [&, total = total, height = height](CAmount coins) {
            return GetCandyShare(coins, total, candy, height);
        };
        CAmount inChain = 0;
        CAmount inPool = 0;
        if (!GetGetCandyTotalAmount(put.assetId, put.outpoint, inChain, inPool, true)) return false;

        const CAmount left = candy - inChain - inPool;
        if (left < GetLeastClaim(decimals)) return false;
        // Whether the candy that is left is enough for all addresses matters only when it is short.
        const CAmount together = shareOf(std::min(nTogether, total));
        if (left <= together + together / 1000) {
            std::vector<std::string> holders;
            for (const auto& [nAmount, i] : byAmount) holders.push_back(addresses[i]);
            const CandyShares shares = FindShares(claim, holders, "candy-list");
            return shares.outcome == CandyShares::FOUND && !shares.recipients.empty();
        }
        for (auto holder = byAmount.rbegin(); holder != byAmount.rend(); ++holder) {
            const auto& [nAmount, i] = *holder;
            if (shareOf(nAmount) < GetLeastClaim(decimals)) return false;
            CAmount claimed;
            if (nAmount <= total &&
                !GetGetCandyAmount(put.assetId, put.outpoint, addresses[i], claimed, true)) {
                return true;
            }
        }
        return false;
    }

    bool IsEmpty() const { return byAmount.empty(); }

private:
    // Up to its height the address held this, from the next lower change on.
    struct Change {
        int32_t nHeight;
        CAmount nAmount;
        size_t address;
    };

    const std::vector<std::string>& addresses;
    std::vector<Change> changes;
    size_t nDone = 0;
    std::vector<CAmount> held;
    std::set<std::pair<CAmount, size_t>> byAmount;
    CAmount nTogether = 0;
};

// Whether claims in the next block would come in time.
bool IsOpen(const CCandyInfo& candy, int nHeight)
{
    return g_nChainHeight >= nHeight && IsWithinThreeMonths(nHeight, g_nChainHeight) &&
           g_nChainHeight < GetClaimHeights(nHeight, candy.nExpired).second;
}

// With the hash of the block that holds the put, which tells the time.
using FoundCandy = std::vector<std::pair<uint256, CCandy_BlockTime_Info>>;

// The newest comes first here, too. Gives the size of the list.
size_t AddToList(const FoundCandy& found)
{
    size_t size;
    {
        LOCK(cs_main);
        CCandy_BlockTime_InfoVec candies;
        std::set<COutPoint> puts;
        for (const auto& [hashBlock, candy] : found) {
            const CBlockIndex* block = LookupBlockIndex(hashBlock);
            // Candy that a reorganisation has removed meanwhile is off the list already.
            if (!block || !chainActive.Contains(block)) continue;
            candies.push_back(candy);
            candies.back().nBlockTime = block->GetBlockTime();
            puts.insert(candy.outpoint);
        }
        std::lock_guard lock(g_mutexAllCandyInfo);
        // After a reorganisation the same put may stand in another block.
        std::erase_if(gAllCandyInfoVec,
                      [&](const auto& other) { return puts.contains(other.outpoint); });
        CCandy_BlockTime_InfoVec merged;
        std::ranges::merge(candies, gAllCandyInfoVec, std::back_inserter(merged), std::greater(),
                           &CCandy_BlockTime_Info::nHeight, &CCandy_BlockTime_Info::nHeight);
        gAllCandyInfoVec = std::move(merged);
        size = gAllCandyInfoVec.size();
    }
    if (size <= nCandyPageCount) uiInterface.NotifyGetCandyListChanged();
    return size;
}

void ListNewCandy(int nCandyHeight, CAmount)
{
    if (pwalletMain) ListCandy(nCandyHeight, GetWalletAddresses(*pwalletMain));
}

// Called again and again: the pool sends no signal for a transaction that it drops.
void ReviewClaimsOutOfPool()
{
    LOCK(cs_main);
    std::erase_if(waitingClaims, [](const auto& claim) {
        if (mempool.exists(claim.first)) return false;
        AnnounceCandyHeight(claim.second);
        return true;
    });
}
}  // namespace

CCandy_BlockTime_InfoVec GetOpenCandy()
{
    std::lock_guard lock(g_mutexAllCandyInfo);
    CCandy_BlockTime_InfoVec open;
    std::ranges::copy_if(gAllCandyInfoVec, std::back_inserter(open),
                         [](const auto& candy) { return IsOpen(candy.candyInfo, candy.nHeight); });
    return open;
}

void ListCandy(std::optional<int> nOnlyHeight, const std::vector<std::string>& addresses)
{
    // A later scan knows more, so an earlier one must not overwrite its result.
    static std::mutex mutex;
    std::lock_guard lock(mutex);
    std::map<CPutCandy_IndexKey, CPutCandy_IndexValue> records;
    pblocktree->Read_PutCandy_Index(records);
    std::vector<std::pair<CPutCandy_IndexKey, CPutCandy_IndexValue>> puts;
    for (const auto& [put, place] : records) {
        if (nOnlyHeight.value_or(place.nHeight) == place.nHeight &&
            IsOpen(put.candyInfo, place.nHeight)) {
            puts.emplace_back(put, place);
        }
    }
    if (puts.empty()) return;
    // The newest first, as in the windows.
    std::sort(puts.begin(), puts.end(),
              [](const auto& a, const auto& b) { return a.second.nHeight > b.second.nHeight; });

    Holders holders(addresses, puts.back().second.nHeight);
    FoundCandy found;
    size_t nListed = 0;
    for (const auto& [put, place] : puts) {
        boost::this_thread::interruption_point();
        holders.GoBackTo(place.nHeight);
        CandyClaim claim{.put = put, .height = place.nHeight};
        CAssetId_AssetInfo_IndexValue asset;
        if (holders.IsEmpty() || !GetTotalAmountByHeight(claim.height, claim.coinsOfAll) ||
            claim.coinsOfAll <= 0 || !GetAssetInfoByAssetId(put.assetId, asset, false)) {
            continue;
        }
        claim.decimals = asset.assetData.decimals;
        if (!holders.CanClaim(claim)) {
            // It may have been listed before another copy of the wallet claimed it.
            if (nOnlyHeight && RemoveFromCandyList(put.outpoint)) {
                uiInterface.NotifyGetCandyListChanged();
            }
            continue;
        }
        found.push_back(
            {place.hashBlock,
             {put.assetId, asset.assetData, put.candyInfo, put.outpoint, 0, place.nHeight}});
        // The first page is seen at once, the others come together.
        if (nListed < nCandyPageCount) nListed = AddToList(std::exchange(found, {}));
    }
    if (!found.empty()) AddToList(found);
}

void ReviewClaimedCandy(const CTransaction& tx)
{
    const auto claims = [](const CTxOut& out) { return GetPayloadClass(out) == PAYLOAD_GET_CANDY; };
    if (std::ranges::none_of(tx.vout, claims)) return;
    const int nHeight = GetUTXOHeight(tx.vin.back().prevout);
    if (nHeight < 0) return;
    AnnounceCandyHeight(nHeight);
    if (mempool.exists(tx.GetHash())) waitingClaims[tx.GetHash()] = nHeight;
}

void ThreadGetAllCandyInfo()
{
    constexpr int BELOW_NORMAL = 2;
    SetThreadPriority(BELOW_NORMAL);
    while (!IsMasternodeListSynced()) MilliSleep(100);
    // Earlier candy is in the records that the first scan reads.
    NotifyCandyHeight.connect(ListNewCandy);
    std::set<std::string> known;
    while (true) {
        std::vector<std::string> addresses = GetWalletAddresses(*pwalletMain);
        std::erase_if(addresses,
                      [&](const auto& address) { return !known.insert(address).second; });
        if (!addresses.empty()) {
            ListCandy({}, addresses);
            LogPrintMessage("Message:GetAllCandyInfo finished\n");
        }
        const int64_t nNextCheck = GetSteadyTime() + SECONDS_BETWEEN_KEY_CHECKS;
        while (GetSteadyTime() < nNextCheck) {
            MilliSleep(MILLISECONDS_BETWEEN_CLAIM_CHECKS);
            ReviewClaimsOutOfPool();
        }
    }
}
