/*
 * Computes the target that the next mined block must meet, and turns targets back into work and
 * time. GetNextWorkRequired picks one of three rules by height; each reads nBits and times
 * backwards from the last block, scales a target by measured over expected time and caps it at
 * hashPowLimit. Targets are unsigned 256-bit numbers, so differences are taken larger minus
 * smaller, and products go through Scale where they could overflow. Nothing is stored between
 * calls: the result depends on the block index, the parameters and the global heights.
 */
#include "consensus/pow.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <limits>

#include "chain/blockindex.h"
#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "consensus/chainrules.h"
#include "consensus/deployment.h"
#include "consensus/heights.h"
#include "primitives/block.h"
#include "util/endian.h"
#include "util/log.h"
#include "util/uint256.h"

namespace
{
// (value * factor + addend) / divisor. Targets of the regression-test network fill 256 bits, so the
// product takes more. A result that does not fit is the largest number.
arith_uint256 Scale(const arith_uint256& value, uint32_t factor, uint32_t divisor,
                    const arith_uint256& addend = 0)
{
    constexpr int WORDS = 8;
    const uint256 from = ArithToUint256(value);
    const uint256 more = ArithToUint256(addend);
    uint32_t product[WORDS + 1];
    uint64_t carry = 0;
    for (int i = 0; i < WORDS; ++i) {
        // The sum cannot overflow: with a = 2^32 - 1 in all places it is a * a + a + a = 2^64 - 1.
        carry += uint64_t(ReadLE<uint32_t>(from.data + 4 * i)) * factor +
                 ReadLE<uint32_t>(more.data + 4 * i);
        product[i] = uint32_t(carry);
        carry >>= 32;
    }
    product[WORDS] = uint32_t(carry);

    uint256 quotient;
    uint64_t rest = product[WORDS];
    // A top word below the divisor keeps each quotient word of the long division within 32 bits. A
    // divisor of 0 ends here, too, before anything is divided by it.
    if (rest >= divisor) return ~arith_uint256();
    for (int i = WORDS - 1; i >= 0; --i) {
        rest = rest << 32 | product[i];
        WriteLE(quotient.data + 4 * i, uint32_t(rest / divisor));
        rest %= divisor;
    }
    return UintToArith256(quotient);
}

arith_uint256 Target(const CBlockIndex& block)
{
    return arith_uint256().SetCompact(block.nBits);
}

// The cap comes before packing, so no rule that ends here gives an easier target than the network
// allows.
uint32_t LimitedBits(const arith_uint256& target, const Consensus::Params& params)
{
    return std::min(target, UintToArith256(params.hashPowLimit)).GetCompact();
}

uint32_t EasiestBits(const Consensus::Params& params)
{
    return UintToArith256(params.hashPowLimit).GetCompact();
}

// Averages the targets of as many blocks as it takes for their pace to leave a band that narrows
// with their number.
uint32_t GravityWell(const CBlockIndex* pindexLast, const Consensus::Params& params)
{
    const uint32_t spacing = params.nPowBlockSpacing;
    // With a timespan of 86400 and a spacing of 150 seconds, at least 14 and at most 4032 blocks
    // are averaged.
    const uint32_t minBlocks = uint32_t(params.nPowTargetTimespan * 0.025) / spacing;
    const uint32_t maxBlocks = params.nPowTargetTimespan * 7 / spacing;
    if (!pindexLast || pindexLast->nHeight == 0 || uint32_t(pindexLast->nHeight) < minBlocks) {
        return EasiestBits(params);
    }

    arith_uint256 average;
    int64_t actual = 0;
    int64_t expected = 0;
    const CBlockIndex* block = pindexLast;
    for (uint32_t i = 1; block && block->nHeight > 0; ++i, block = block->pprev) {
        if (maxBlocks > 0 && i > maxBlocks) break;
        const arith_uint256 target = Target(*block);
        // A running mean without negative steps. Targets 100, 40, 100 give 100, then 100 - 60 / 2
        // = 70, then 70 + 30 / 3 = 80.
        if (i == 1)
            average = target;
        else if (target >= average)
            average += (target - average) / i;
        else
            average -= (average - target) / i;

        actual = std::max<int64_t>(0, pindexLast->GetBlockTime() - block->GetBlockTime());
        expected = int64_t(spacing) * i;
        const double ratio = actual != 0 && expected != 0 ? double(expected) / double(actual) : 1.0;
        // The band is wide for few blocks: at 28 the pace may be off by a factor of about 1.71, at
        // 144 only by about 1.10. The first block from minBlocks on at which the pace is outside
        // ends the walk.
        const double deviation = 1 + 0.7084 * std::pow(double(i) / 28.2, -1.228);
        if (i >= minBlocks && (ratio <= 1 / deviation || ratio >= deviation)) break;
    }
    // Without a measured time the average stays as it is; scaling by 0 would demand an impossible
    // target.
    if (actual != 0 && expected != 0) average = Scale(average, uint32_t(actual), expected);
    return LimitedBits(average, params);
}

// Averages the targets of the last 24 blocks, the newest weighing less, and follows their pace.
uint32_t GravityWave(const CBlockIndex* pindexLast, const Consensus::Params& params)
{
    constexpr int WINDOW = 24;
    constexpr int CLAMP = 3;
    // From height 24 the 23 steps back end at block 1 or later, so the assertion on pprev holds.
    if (!pindexLast || pindexLast->nHeight < WINDOW) return EasiestBits(params);

    const CBlockIndex* pindex = pindexLast;
    arith_uint256 average = Target(*pindex);
    for (int n = 2; n <= WINDOW; ++n) {
        assert(pindex->pprev);
        pindex = pindex->pprev;
        // The divisors cancel from step to step, so apart from rounding the result is (2 * newest
        // + the 23 others) / 25. Targets 30 and 60 give (30 * 2 + 60) / 3 = 40 after the first
        // step.
        average = Scale(average, n, n + 1, Target(*pindex));
    }
    const int64_t expected = WINDOW * params.nPowBlockSpacing;
    // At 150 seconds a block 3600 are expected, and the measured time counts as 1200 to 10800. The
    // lower bound also keeps times that run backwards from reaching Scale as huge unsigned
    // factors.
    const int64_t actual = std::clamp(pindexLast->GetBlockTime() - pindex->GetBlockTime(),
                                      expected / CLAMP, expected * CLAMP);
    return LimitedBits(Scale(average, actual, expected), params);
}
}  // namespace

// pindexLast must not be null here, though the rules below accept that. The order of the tests
// matters: the two height limits come before the windows after the fork block.
uint32_t GetNextWorkRequired(const CBlockIndex* pindexLast, const CBlockHeader* pblock,
                             const Consensus::Params& params)
{
    const int height = pindexLast->nHeight + 1;
    if (height < params.nGravityWellHeight) {
        return GetNextWorkRequiredQNY(pindexLast, pblock, params);
    }
    if (height < params.nGravityWaveHeight) return GravityWell(pindexLast, params);
    if (Params().NetworkName() != CBaseChainParams::TESTNET) {
        // After the fork block the older rules lead back from the easiest target.
        const int sinceFork = height - g_nCriticalHeight;
        // With the fork at 807085 and an offset of 100, blocks 807085 to 807184 take the oldest
        // rule, 807185 to 807284 GravityWell, and later ones GravityWave.
        if (sinceFork >= 0 && sinceFork < g_nOlvashDiffOffset) {
            return GetNextWorkRequiredQNY(pindexLast, pblock, params);
        }
        if (sinceFork >= 0 && sinceFork < 2 * g_nOlvashDiffOffset) {
            return GravityWell(pindexLast, params);
        }
    }
    return GravityWave(pindexLast, params);
}

// The median rule holds for all blocks; the parent's time is a second bound for mined blocks under
// the exact rules. With a median of 1000 and a parent at 1200 the result is 1200, so an equal time
// is allowed; with a parent at 900 it is 1001.
int64_t GetEarliestTime(const CBlockIndex& prev)
{
    const int64_t afterMedian = prev.GetPastMedianTime() + 1;
    const int height = prev.nHeight + 1;
    const bool isMain = Params().NetworkName() == CBaseChainParams::MAIN;
    if (height >= g_nStartJPOSHeight || !HasExactRules(height) ||
        (isMain && height < deployment::MAIN_ORDERED_TIMES_HEIGHT)) {
        return afterMedian;
    }
    return std::max(afterMedian, prev.GetBlockTime());
}

uint32_t GetNextWorkRequiredQNY(const CBlockIndex* pindexLast, const CBlockHeader* pblock,
                                const Consensus::Params& params)
{
    const uint32_t easiest = EasiestBits(params);
    if (!pindexLast) return easiest;

    const int64_t interval = params.RetargetInterval();
    // Between retargets the target is carried on. The new header is read only here, and only where
    // fAllowMinDifficulty is set.
    if ((pindexLast->nHeight + 1) % interval != 0) {
        if (!params.fAllowMinDifficulty) return pindexLast->nBits;
        if (int64_t(pblock->nTime) > pindexLast->GetBlockTime() + 2 * params.nPowBlockSpacing) {
            return easiest;
        }
        // Back to the last block whose target was not such an exception.
        const CBlockIndex* pindex = pindexLast;
        // The walk also stops at a retarget height or at the first block, whose nBits counts even
        // if it is the easiest.
        while (pindex->pprev && pindex->nHeight % interval != 0 && pindex->nBits == easiest) {
            pindex = pindex->pprev;
        }
        return pindex->nBits;
    }

    // For an interval of 2016, the target of block 2016 is measured from block 0 to block 2015.
    const int64_t nHeightFirst = pindexLast->nHeight - (interval - 1);
    assert(nHeightFirst >= 0);
    const CBlockIndex* pindexFirst = pindexLast->GetAncestor(nHeightFirst);
    assert(pindexFirst);
    return CalculateNextWorkRequired(pindexLast, pindexFirst->GetBlockTime(), params);
}

uint32_t CalculateNextWorkRequired(const CBlockIndex* pindexLast, int64_t nFirstBlockTime,
                                   const Consensus::Params& params)
{
    if (params.fNoRetarget) return pindexLast->nBits;

    constexpr int CLAMP = 4;
    const int64_t timespan = params.nPowTargetTimespan;
    const int64_t measured = pindexLast->GetBlockTime() - nFirstBlockTime;
    LogPrintMessage("  nActualTimespan = %d  before bounds\n", measured);
    // One step changes the target at most fourfold either way. A negative measured time becomes a
    // quarter of the timespan, so Scale gets a positive factor.
    const int64_t actual = std::clamp(measured, timespan / CLAMP, timespan * CLAMP);

    const arith_uint256 before = Target(*pindexLast);
    const arith_uint256 after =
        std::min(Scale(before, actual, timespan), UintToArith256(params.hashPowLimit));
    LogPrintMessage("GetNextWorkRequired RETARGET\n");
    LogPrintMessage("params.nPowTargetTimespan = %d    nActualTimespan = %d\n", timespan, actual);
    LogPrintMessage("Before: %08x  %s\n", pindexLast->nBits, before.ToString());
    LogPrintMessage("After:  %08x  %s\n", after.GetCompact(), after.ToString());
    return after.GetCompact();
}

bool CheckProofOfWork(const uint256& hash, uint32_t nBits, const Consensus::Params& params)
{
    bool negative;
    bool overflow;
    const arith_uint256 target = arith_uint256().SetCompact(nBits, &negative, &overflow);
    // The target is judged before the hash, since a header could otherwise name any easy target
    // for itself. The nBits of a produced block, 0, fail here.
    if (negative || overflow || target == 0 || target > UintToArith256(params.hashPowLimit)) {
        return LogPrintError("CheckProofOfWork(): nBits below minimum work");
    }
    if (UintToArith256(hash) > target) {
        return LogPrintError("CheckProofOfWork(): hash doesn't match nBits");
    }
    return true;
}

// Uses 2^256 / (t + 1) = (2^256 - t - 1) / (t + 1) + 1, where the first dividend is ~t. In 8 bits
// with t = 63: 192 / 64 + 1 = 4, which is 256 / 64.
arith_uint256 GetBlockProof(const CBlockIndex& block)
{
    bool negative;
    bool overflow;
    const arith_uint256 target = arith_uint256().SetCompact(block.nBits, &negative, &overflow);
    if (negative || overflow || target == 0) return 0;
    // 2^256 / (target + 1), which does not fit in 256 bits as it stands.
    return ~target / (target + 1) + 1;
}

int64_t GetBlockProofEquivalentTime(const CBlockIndex& to, const CBlockIndex& from,
                                    const CBlockIndex& tip, const Consensus::Params& params)
{
    constexpr int64_t LONGEST = std::numeric_limits<int64_t>::max();
    const arith_uint256 workOfTo = to.GetChainWork();
    const arith_uint256 workOfFrom = from.GetChainWork();
    if (workOfTo == workOfFrom) return 0;
    const bool ahead = workOfTo > workOfFrom;
    const int sign = ahead ? 1 : -1;
    const arith_uint256 proof = GetBlockProof(tip);
    if (proof == 0) return sign * LONGEST;
    // The sign is kept apart because the work is unsigned. If one branch leads by ten times the
    // tip's proof at 150 seconds a block, the result is 1500 or -1500.
    const arith_uint256 work = ahead ? workOfTo - workOfFrom : workOfFrom - workOfTo;
    const arith_uint256 seconds = work * params.nPowBlockSpacing / proof;
    return sign * (seconds.bits() > 63 ? LONGEST : int64_t(seconds.GetLow64()));
}

int64_t GetBlockJPOSEquivalentTime(const CBlockIndex& to, const CBlockIndex& from)
{
    return to.GetBlockTime() - from.GetBlockTime();
}
