// How transactions leave the pool, and the limits that decide when.

#include "consensus/chainrules.h"
#include "mempool/fees.h"
#include "mempool/locktime.h"
#include "mempool/txmempool.h"
#include "primitives/payload_class.h"
#include "util/log.h"
#include "util/time.h"

#include <algorithm>
#include <cassert>
#include <cmath>

namespace
{
// The rolling fee halves in that time when the pool is at least half full.
constexpr int64_t ROLLING_FEE_HALF_LIFE = 12 * 3600;
constexpr int64_t ROLLING_FEE_STEP = 10;

// A claim spends nothing of its put, so it would not leave the pool together with it. Once the put
// is confirmed again, claims wait a day anyway.
bool ClaimsUndonePut(const CTransaction& tx, const CCoinsViewCache& coins)
{
    const auto claims = [](const CTxOut& out) { return GetPayloadClass(out) == PAYLOAD_GET_CANDY; };
    return std::ranges::any_of(tx.vout, claims) && !coins.HaveCoins(tx.vin.back().prevout.hash);
}
}  // namespace

void CTxMemPool::removeUnchecked(entryIter entry)
{
    const CTransactionPtr tx = entry->GetSharedTx();
    for (const CTxIn& in : tx->vin) {
        // Another transaction may have signed for the output that this one claims candy from.
        const auto spend = mapNextTx.find(in.prevout);
        if (spend != mapNextTx.end() && spend->second.ptx == tx.get()) mapNextTx.erase(spend);
    }
    const auto links = mapLinks.find(entry);
    cachedInnerUsage -= entry->DynamicMemoryUsage() + links->second.DynamicMemoryUsage();
    mapLinks.erase(links);
    totalTxSize -= entry->GetTxSize();
    mapTx.erase(entry);
    ++nUpdateCounter;
    pFeeEstimator->removeTx(tx->GetHash());
    removeIndexes(tx->GetHash());
}

void CTxMemPool::UpdateForRemoveFromMempool(const EntrySet& staged)
{
    // The links serve to find the ancestors, so they go only afterwards.
    for (const entryIter& entry : staged) {
        UpdateAncestorsOf(false, entry, GetCountingAncestors(entry));
    }
    for (const entryIter& entry : staged) UpdateChildrenForRemoval(entry);
}

void CTxMemPool::UpdateChildrenForRemoval(entryIter entry)
{
    for (const entryIter& child : GetMemPoolChildren(entry)) UpdateParentLink(child, entry, false);
}

void CTxMemPool::RemoveStaged(const EntrySet& staged)
{
    UpdateForRemoveFromMempool(staged);
    for (const entryIter& entry : staged) removeUnchecked(entry);
}

void CTxMemPool::remove(const CTransaction& tx, std::vector<CTransactionPtr>& removed,
                        bool recursive)
{
    LOCK(cs_pool);
    EntrySet staged;
    const entryIter entry = mapTx.find(tx.GetHash());
    if (entry != mapTx.end()) {
        staged.insert(entry);
    } else if (recursive) {
        for (const auto& [prevout, spend] : SpendsOf(tx.GetHash())) {
            const entryIter spender = mapTx.find(spend.ptx->GetHash());
            assert(spender != mapTx.end());
            staged.insert(spender);
        }
    }
    if (recursive) {
        EntrySet all;
        for (const entryIter& start : staged) CalculateDescendants(start, all);
        staged.swap(all);
    }
    for (const entryIter& e : staged) removed.push_back(e->GetSharedTx());
    RemoveStaged(staged);
}

void CTxMemPool::removeForReorg(const CCoinsViewCache& coins, unsigned int poolHeight, int flags)
{
    LOCK(cs_pool);
    const auto spendsUnripeCoinbase = [&](const CTransaction& tx) {
        for (const CTxIn& in : tx.vin) {
            if (mapTx.count(in.prevout.hash)) continue;
            const CCoins* from = coins.AccessCoins(in.prevout.hash);
            assert(from || nCheckThreshold == 0);
            if (!from || (from->fCoinBase && !IsCoinbaseMature(from->nHeight, poolHeight))) {
                return true;
            }
        }
        return false;
    };

    std::vector<CTransactionPtr> unfit;
    for (entryIter entry = mapTx.begin(); entry != mapTx.end(); ++entry) {
        const CTransaction& tx = entry->GetTx();
        LockPoints points = entry->GetLockPoints();
        const bool pointsHold = TestLockPointValidity(&points);
        if (ClaimsUndonePut(tx, coins) || !CheckFinalTx(tx, flags) ||
            !CheckSequenceLocks(tx, flags, &points, pointsHold) ||
            (entry->GetSpendsCoinbase() && spendsUnripeCoinbase(tx))) {
            unfit.push_back(entry->GetSharedTx());
        }
        if (!pointsHold) {
            mapTx.modify(entry, [&](CTxMemPoolEntry& e) { e.UpdateLockPoints(points); });
        }
    }
    std::vector<CTransactionPtr> removed;
    for (const CTransactionPtr& tx : unfit) remove(*tx, removed, true);
}

void CTxMemPool::removeConflicts(const CTransaction& tx, std::vector<CTransactionPtr>& removed)
{
    LOCK(cs_pool);
    for (const CTxIn& in : tx.vin) {
        const auto spend = mapNextTx.find(in.prevout);
        if (spend == mapNextTx.end() || spend->second.ptx->GetHash() == tx.GetHash()) continue;
        const CTransactionPtr conflict = get(spend->second.ptx->GetHash());
        remove(*conflict, removed, true);
        ClearPrioritisation(conflict->GetHash());
    }
}

void CTxMemPool::removeForBlock(const std::vector<CTransaction>& txs, unsigned int blockHeight,
                                std::vector<CTransactionPtr>& conflicts, bool currentEstimate)
{
    LOCK(cs_pool);
    std::vector<CTxMemPoolEntry> entries;
    for (const CTransaction& tx : txs) {
        const entryIter entry = mapTx.find(tx.GetHash());
        if (entry != mapTx.end()) entries.push_back(*entry);
    }
    rateToBeatLast = FindRateToBeat();
    std::vector<CTransactionPtr> mined;
    for (const CTransaction& tx : txs) {
        remove(tx, mined);
        removeConflicts(tx, conflicts);
        ClearPrioritisation(tx.GetHash());
    }
    pFeeEstimator->processBlock(blockHeight, entries, currentEstimate);
    // Only the first block after a bump starts the clock.
    if (!fBlockSinceFeeBump) nRollingFeeTime = GetSteadyTime();
    fBlockSinceFeeBump = true;
}

int CTxMemPool::Expire(int64_t time)
{
    LOCK(cs_pool);
    EntrySet staged;
    const auto& byTime = mapTx.get<entry_time>();
    for (auto entry = byTime.begin(); entry != byTime.end() && entry->GetTime() < time; ++entry) {
        CalculateDescendants(mapTx.project<0>(entry), staged);
    }
    RemoveStaged(staged);
    return staged.size();
}

CFeeRate CTxMemPool::GetMinFee(size_t sizeLimit) const
{
    LOCK(cs_pool);
    if (!fBlockSinceFeeBump || dRollingMinFee == 0) return CFeeRate(CAmount(dRollingMinFee));

    const int64_t now = GetSteadyTime();
    if (now > nRollingFeeTime + ROLLING_FEE_STEP) {
        const size_t usage = DynamicMemoryUsage();
        const int64_t halfLife = usage < sizeLimit / 4   ? ROLLING_FEE_HALF_LIFE / 4
                                 : usage < sizeLimit / 2 ? ROLLING_FEE_HALF_LIFE / 2
                                                         : ROLLING_FEE_HALF_LIFE;
        dRollingMinFee /= std::exp2(double(now - nRollingFeeTime) / halfLife);
        nRollingFeeTime = now;
        if (dRollingMinFee < minPoolRelayFee.GetFee(1000) / 2) {
            dRollingMinFee = 0;
            return CFeeRate(0);
        }
    }
    return std::max(CFeeRate(CAmount(dRollingMinFee)), minPoolRelayFee);
}

void CTxMemPool::TrimToSize(size_t sizeLimit, std::vector<uint256>* hashes)
{
    LOCK(cs_pool);
    unsigned int count = 0;
    CFeeRate highest(0);
    while (!mapTx.empty() && DynamicMemoryUsage() > sizeLimit) {
        const auto cheapest = mapTx.get<descendant_score>().begin();
        // The next transaction must pay for what is evicted, and for its own relay.
        CFeeRate rate(cheapest->GetModFeesWithDescendants(), cheapest->GetSizeWithDescendants());
        rate += minPoolRelayFee;
        if (rate.GetFeePerK() > dRollingMinFee) {
            dRollingMinFee = rate.GetFeePerK();
            fBlockSinceFeeBump = false;
        }
        highest = std::max(highest, rate);

        EntrySet staged;
        CalculateDescendants(mapTx.project<0>(cheapest), staged);
        count += staged.size();
        std::vector<CTransactionPtr> evicted;
        if (hashes) {
            for (const entryIter& entry : staged) evicted.push_back(entry->GetSharedTx());
        }
        RemoveStaged(staged);
        for (const CTransactionPtr& tx : evicted) {
            for (const CTxIn& in : tx->vin) {
                const uint256& parent = in.prevout.hash;
                const Spends spends = SpendsOf(parent);
                if (!mapTx.count(parent) && spends.begin() == spends.end()) {
                    hashes->push_back(parent);
                }
            }
        }
    }
    if (highest > CFeeRate(0)) {
        LogPrintCategory("mempool", "Removed %u txn, rolling minimum fee bumped to %s\n", count,
                         highest.ToString());
    }
}
