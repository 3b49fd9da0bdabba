#include "mempool/locktime.h"

#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "mempool/txmempool.h"
#include "net/timedata.h"
#include "primitives/script.h"
#include "primitives/transaction.h"
#include "script/checker.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"

#include <algorithm>
#include <cassert>

// A relative lock by time counts in steps of 512 seconds.
static constexpr int SEQUENCE_TIME_SHIFT = 9;

bool IsFinalTx(const CTransaction& tx, int blockHeight, int64_t blockTime)
{
    if (tx.nLockTime == 0) return true;
    if (tx.nLockTime < (tx.nLockTime < LOCK_TIME_THRESHOLD ? blockHeight : blockTime)) return true;
    return std::all_of(tx.vin.begin(), tx.vin.end(),
                       [](const CTxIn& in) { return in.nSequence == CTxIn::SEQUENCE_FINAL_VALUE; });
}

bool CheckFinalTx(const CTransaction& tx, int flags)
{
    const CBlockIndex* tip = chainActive.Tip();
    const bool byMedianTime = flags > 0 && (flags & LOCKTIME_MEDIAN_TIME_PAST);
    return IsFinalTx(tx, tip->nHeight + 1,
                     byMedianTime ? tip->GetPastMedianTime() : GetAdjustedTime());
}

std::pair<int, int64_t> CalculateSequenceLocks(const CTransaction& tx, int flags,
                                               std::vector<int>& prevHeights,
                                               const CBlockIndex& block)
{
    assert(prevHeights.size() == tx.vin.size());
    int minHeight = -1;
    int64_t minTime = -1;
    if (uint32_t(tx.nVersion) < 2 || !(flags & LOCKTIME_VERIFY_SEQUENCE)) {
        return {minHeight, minTime};
    }
    for (size_t i = 0; i < tx.vin.size(); ++i) {
        const uint32_t sequence = tx.vin[i].nSequence;
        const int value = sequence & SEQUENCE_VALUE_MASK;
        if (sequence & SEQUENCE_DISABLE_BIT) {
            prevHeights[i] = 0;
        } else if (sequence & SEQUENCE_TIME_TYPE_BIT) {
            const CBlockIndex* before = block.GetAncestor(std::max(prevHeights[i] - 1, 0));
            minTime = std::max(
                minTime, before->GetPastMedianTime() + (int64_t{value} << SEQUENCE_TIME_SHIFT) - 1);
        } else {
            minHeight = std::max(minHeight, prevHeights[i] + value - 1);
        }
    }
    return {minHeight, minTime};
}

bool EvaluateSequenceLocks(const CBlockIndex& block, std::pair<int, int64_t> lockPair)
{
    assert(block.pprev);
    return lockPair.first < block.nHeight && lockPair.second < block.pprev->GetPastMedianTime();
}

bool SequenceLocks(const CTransaction& tx, int flags, std::vector<int>& prevHeights,
                   const CBlockIndex& block)
{
    return EvaluateSequenceLocks(block, CalculateSequenceLocks(tx, flags, prevHeights, block));
}

bool CheckSequenceLocks(const CTransaction& tx, int flags, LockPoints* points, bool useExisting)
{
    CBlockIndex next;
    next.pprev = chainActive.Tip();
    next.nHeight = next.pprev->nHeight + 1;
    if (useExisting) {
        assert(points);
        return EvaluateSequenceLocks(next, {points->height, points->time});
    }

    std::vector<int> prevHeights;
    prevHeights.reserve(tx.vin.size());
    for (const CTxIn& in : tx.vin) {
        const CTransactionPtr waiting = mempool.get(in.prevout.hash);
        const CCoins* coins = waiting ? nullptr : pcoinsTip->AccessCoins(in.prevout.hash);
        if (waiting ? in.prevout.n >= waiting->vout.size()
                    : !coins || !coins->IsAvailable(in.prevout.n)) {
            return LogPrintError("%s: Missing input", "CheckSequenceLocks");
        }
        // An output of the pool is confirmed in the next block at the earliest.
        prevHeights.push_back(waiting ? next.nHeight : coins->nHeight);
    }
    const std::pair<int, int64_t> locks = CalculateSequenceLocks(tx, flags, prevHeights, next);
    if (points) {
        int maxInputHeight = 0;
        for (const int height : prevHeights) {
            if (height != next.nHeight) maxInputHeight = std::max(maxInputHeight, height);
        }
        points->height = locks.first;
        points->time = locks.second;
        points->maxInputBlock = next.pprev->GetAncestor(maxInputHeight);
    }
    return EvaluateSequenceLocks(next, locks);
}

bool TestLockPointValidity(const LockPoints* points)
{
    assert(points);
    return !points->maxInputBlock || chainActive.Contains(points->maxInputBlock);
}

bool SpendsLockedOutput(const CTransaction& tx, const CCoinsViewCache& view, int parentHeight)
{
    return std::any_of(tx.vin.begin(), tx.vin.end(), [&](const CTxIn& in) {
        const CCoins* coins = view.AccessCoins(in.prevout.hash);
        if (!coins || !coins->IsAvailable(in.prevout.n)) return false;
        // The lock of an output that still waits itself counts from the next block.
        const int created = std::min(coins->nHeight, parentHeight + 1);
        const int64_t unlockHeight = coins->vout[in.prevout.n].nUnlockedHeight;
        const int64_t end = HasExactRules(parentHeight + 1)
                                ? GetEffectiveUnlockHeight(created, unlockHeight, coins->nVersion)
                                : unlockHeight;
        return unlockHeight > 0 && end > parentHeight &&
               CheckUnlockedHeight(coins->nVersion, unlockHeight - created);
    });
}
