#include "mempool/fees.h"

#include "mempool/entry.h"
#include "mempool/policy.h"
#include "serialize/streams.h"
#include "util/log.h"

#include <cmath>
#include <stdexcept>

namespace
{
constexpr unsigned int MAX_TARGET = 25;
constexpr double DECAY = 0.998;

constexpr double MAX_TRACKED_FEE_RATE = 1e7;
constexpr double FEE_RATE_SPACING = 1.1;
constexpr double ENDLESS_FEE_RATE = MAX_MONEY;
constexpr double MAX_TRACKED_PRIORITY = 1e16;
constexpr double PRIORITY_SPACING = 2;
constexpr double ENDLESS_PRIORITY = 1e9 * MAX_MONEY;

// How many transactions a block must bring for an answer, on average, and the share of them that
// tells a likely reason of a confirmation from an unlikely one.
constexpr double SUFFICIENT_FEE_TXS = 1;
constexpr double SUFFICIENT_PRIORITY_TXS = 0.2;
constexpr double MIN_SUCCESS = 0.95;
constexpr double UNLIKELY_SUCCESS = 0.5;
constexpr int LIKELY_TARGET = 2;
constexpr int UNLIKELY_TARGET = 10;

constexpr uint64_t MAX_BUCKETS = 1000;
constexpr uint64_t MAX_STORED_TARGET = 1008;

std::vector<double> MakeBounds(double first, double last, double spacing, double end)
{
    std::vector<double> bounds;
    for (double bound = first; bound <= last; bound *= spacing) bounds.push_back(bound);
    bounds.push_back(end);
    return bounds;
}

CFeeRate ToFeeRate(double median)
{
    return CFeeRate(static_cast<CAmount>(std::clamp(median, 0.0, ENDLESS_FEE_RATE)));
}

bool AreFinite(const std::vector<double>& values)
{
    return std::all_of(values.begin(), values.end(), [](double v) { return std::isfinite(v); });
}

void Require(bool condition, const char* problem)
{
    if (!condition) throw std::runtime_error(std::string("Corrupt estimates file. ") + problem);
}
}  // namespace

void TxConfirmStats::Initialize(std::vector<double> bounds, unsigned int rows, double decay,
                                const std::string& kind)
{
    vBucketBounds = std::move(bounds);
    dDecay = decay;
    strKind = kind;
    vTxCountAvg.assign(vBucketBounds.size(), 0);
    vValueAvg = vTxCountAvg;
    vvConfirmedAvg.assign(rows, vTxCountAvg);
    ResetCounts();
}

void TxConfirmStats::ResetCounts()
{
    vBlockTxCount.assign(vBucketBounds.size(), 0);
    vBlockValue.assign(vBucketBounds.size(), 0);
    vvBlockConfirmed.assign(GetMaxConfirms(), vBlockTxCount);
    vvUnconfirmed = vvBlockConfirmed;
    vOldUnconfirmed = vBlockTxCount;
}

unsigned int TxConfirmStats::GetBucket(double value) const
{
    const auto bound = std::lower_bound(vBucketBounds.begin(), vBucketBounds.end() - 1, value);
    return bound - vBucketBounds.begin();
}

void TxConfirmStats::ClearCurrent(unsigned int blockHeight)
{
    // The row is used again for the transactions that enter at this height.
    std::vector<int>& reused = vvUnconfirmed[blockHeight % vvUnconfirmed.size()];
    for (size_t x = 0; x < reused.size(); ++x) vOldUnconfirmed[x] += std::exchange(reused[x], 0);
    std::fill(vBlockTxCount.begin(), vBlockTxCount.end(), 0);
    std::fill(vBlockValue.begin(), vBlockValue.end(), 0);
    for (std::vector<int>& row : vvBlockConfirmed) std::fill(row.begin(), row.end(), 0);
}

void TxConfirmStats::RecordConfirmation(int blocksToConfirm, double value)
{
    if (blocksToConfirm < 1) return;
    const unsigned int bucket = GetBucket(value);
    for (size_t y = blocksToConfirm - 1; y < vvBlockConfirmed.size(); ++y) {
        ++vvBlockConfirmed[y][bucket];
    }
    ++vBlockTxCount[bucket];
    vBlockValue[bucket] += value;
}

void TxConfirmStats::UpdateMovingAverages()
{
    const auto update = [&](std::vector<double>& averages, const auto& current) {
        for (size_t x = 0; x < averages.size(); ++x) {
            averages[x] = averages[x] * dDecay + current[x];
        }
    };
    for (size_t y = 0; y < vvConfirmedAvg.size(); ++y) {
        update(vvConfirmedAvg[y], vvBlockConfirmed[y]);
    }
    update(vValueAvg, vBlockValue);
    update(vTxCountAvg, vBlockTxCount);
}

unsigned int TxConfirmStats::NewTx(unsigned int entryHeight, double value)
{
    const unsigned int bucket = GetBucket(value);
    ++vvUnconfirmed[entryHeight % vvUnconfirmed.size()][bucket];
    return bucket;
}

void TxConfirmStats::removeTx(unsigned int entryHeight, unsigned int lastHeight,
                              unsigned int bucket)
{
    const int64_t blocksAgo = lastHeight == 0 ? 0 : int64_t{lastHeight} - int64_t{entryHeight};
    if (blocksAgo < 0) {
        LogPrintCategory("estimatefee",
                         "Blockpolicy error, blocks ago is negative for mempool tx\n");
    } else if (blocksAgo >= int64_t(vvUnconfirmed.size())) {
        if (vOldUnconfirmed[bucket] > 0) {
            --vOldUnconfirmed[bucket];
        } else {
            LogPrintCategory("estimatefee",
                             "Blockpolicy error, mempool tx removed from >25 "
                             "blocks,bucketIndex=%u already\n",
                             bucket);
        }
    } else {
        const unsigned int row = entryHeight % vvUnconfirmed.size();
        if (vvUnconfirmed[row][bucket] > 0) {
            --vvUnconfirmed[row][bucket];
        } else {
            LogPrintCategory("estimatefee",
                             "Blockpolicy error, mempool tx removed from "
                             "blockIndex=%u,bucketIndex=%u already\n",
                             row, bucket);
        }
    }
}

double TxConfirmStats::EstimateMedianVal(int target, double sufficient, double threshold,
                                         bool requireGreater, unsigned int blockHeight) const
{
    const int last = vBucketBounds.size() - 1;
    const int start = requireGreater ? last : 0;
    const int step = requireGreater ? -1 : 1;
    const unsigned int rows = vvUnconfirmed.size();

    // Ranges of buckets from the one nearest to the start to the farthest.
    int near = start, bestNear = start, bestFar = start;
    bool found = false;
    double confirmed = 0, total = 0;
    int waiting = 0;
    for (int x = start; x >= 0 && x <= last; x += step) {
        confirmed += vvConfirmedAvg[target - 1][x];
        total += vTxCountAvg[x];
        for (unsigned int k = target; k < rows; ++k) {
            waiting += vvUnconfirmed[(blockHeight - k) % rows][x];
        }
        waiting += vOldUnconfirmed[x];
        if (total < sufficient / (1 - dDecay)) continue;

        const double success = confirmed / (total + waiting);
        if (requireGreater ? success < threshold : success > threshold) break;
        found = true;
        bestNear = near;
        bestFar = x;
        near = x + step;
        confirmed = total = waiting = 0;
    }

    const auto [low, high] = std::minmax(bestNear, bestFar);
    double median = -1;
    double count = 0;
    for (int x = low; x <= high; ++x) count += vTxCountAvg[x];
    if (found && count != 0) {
        double half = count / 2;
        for (int x = low; x <= high; ++x) {
            if (vTxCountAvg[x] >= half) {
                median = vValueAvg[x] / vTxCountAvg[x];
                break;
            }
            half -= vTxCountAvg[x];
        }
    }

    const char* comparison = requireGreater ? ">" : "<";
    LogPrintCategory("estimatefee",
                     "%3d: For conf success %s %4.2f need %s %s: %12.5g from buckets %8g - %8g  "
                     "Cur Bucket stats %6.2f%%  %8.1f/(%.1f+%d mempool)\n",
                     target, comparison, threshold, strKind, comparison, median, vBucketBounds[low],
                     vBucketBounds[high], 100 * confirmed / (total + waiting), confirmed, total,
                     waiting);
    return median;
}

void TxConfirmStats::WriteStats(CAutoFile& file) const
{
    file << dDecay << vBucketBounds << vValueAvg << vTxCountAvg << vvConfirmedAvg;
}

void TxConfirmStats::Read(CAutoFile& file)
{
    double decay;
    std::vector<double> bounds, values, counts;
    std::vector<std::vector<double>> confirmed;
    file >> decay;
    Require(decay > 0 && decay < 1, "Decay must be between 0 and 1 (non-inclusive)");
    file >> bounds;
    Require(bounds.size() >= 2 && bounds.size() <= MAX_BUCKETS,
            "Must have between 2 and 1000 fee/pri buckets");
    Require(AreFinite(bounds) && std::adjacent_find(bounds.begin(), bounds.end(),
                                                    std::greater_equal<>()) == bounds.end(),
            "Bucket bounds must be numbers that ascend");
    file >> values;
    Require(values.size() == bounds.size(), "Mismatch in fee/pri average bucket count");
    file >> counts;
    Require(counts.size() == bounds.size(), "Mismatch in tx count bucket count");
    file >> confirmed;
    Require(!confirmed.empty() && confirmed.size() <= MAX_STORED_TARGET,
            " Must maintain estimates for between 1 and 1008 (one week) confirms");
    bool finite = AreFinite(values) && AreFinite(counts);
    for (const std::vector<double>& row : confirmed) {
        Require(row.size() == bounds.size(), "Mismatch in fee/pri conf average bucket count");
        finite = finite && AreFinite(row);
    }
    Require(finite, "Averages must be numbers");

    dDecay = decay;
    vBucketBounds = std::move(bounds);
    vValueAvg = std::move(values);
    vTxCountAvg = std::move(counts);
    vvConfirmedAvg = std::move(confirmed);
    ResetCounts();
    LogPrintCategory("estimatefee",
                     "Reading estimates: %u %s buckets counting confirms up to %u blocks\n",
                     vBucketBounds.size(), strKind, GetMaxConfirms());
}

CBlockPolicyEstimator::CBlockPolicyEstimator(const CFeeRate& minRelayFee)
    : minTrackFeeRate(std::max(minRelayFee, CFeeRate(10))),
      feeRateLikely(ToFeeRate(ENDLESS_FEE_RATE)),
      dPriorityLikely(ENDLESS_PRIORITY)
{
    feeRateStats.Initialize(MakeBounds(minTrackFeeRate.GetFeePerK(), MAX_TRACKED_FEE_RATE,
                                       FEE_RATE_SPACING, ENDLESS_FEE_RATE),
                            MAX_TARGET, DECAY, "FeeRate");
    priorityStats.Initialize(
        MakeBounds(FREE_RELAY_PRIORITY, MAX_TRACKED_PRIORITY, PRIORITY_SPACING, ENDLESS_PRIORITY),
        MAX_TARGET, DECAY, "Priority");
}

bool CBlockPolicyEstimator::IsPriorityPoint(const CFeeRate& rate, double priority) const
{
    return (priority >= FREE_RELAY_PRIORITY && rate < minTrackFeeRate) ||
           (priority > dPriorityLikely && rate < feeRateUnlikely);
}

bool CBlockPolicyEstimator::IsFeeRatePoint(const CFeeRate& rate, double priority) const
{
    return (priority < FREE_RELAY_PRIORITY && rate >= minTrackFeeRate) ||
           (priority < dPriorityUnlikely && rate > feeRateLikely);
}

CBlockPolicyEstimator::Point CBlockPolicyEstimator::Classify(const CTxMemPoolEntry& entry,
                                                             unsigned int height)
{
    const CFeeRate rate(entry.GetFee(), entry.GetTxSize());
    const double priority = entry.GetPriority(height);
    if (entry.GetFee() == 0 || IsPriorityPoint(rate, priority)) return {&priorityStats, priority};
    if (IsFeeRatePoint(rate, priority)) return {&feeRateStats, double(rate.GetFeePerK())};
    return {nullptr, 0};
}

void CBlockPolicyEstimator::processTransaction(const CTxMemPoolEntry& entry, bool currentEstimate)
{
    const uint256& hash = entry.GetHash();
    TxStatsInfo& info = *mapTrackedTxs.Add(hash).first;
    if (info.pStats) {
        LogPrintCategory("estimatefee", "Blockpolicy error mempool tx %s already being tracked\n",
                         hash.ToString());
        return;
    }
    const unsigned int height = entry.GetHeight();
    // What depends on another transaction waits for that one too.
    if (height < nLastBlockHeight || !currentEstimate || !entry.WasClearAtEntry()) return;

    const Point point = Classify(entry, height);
    info.nTxHeight = height;
    if (point.stats) {
        info.pStats = point.stats;
        info.nBucket = point.stats->NewTx(height, point.value);
    }
    LogPrintCategory("estimatefee", "Blockpolicy mempool tx %s %s\n", hash.ToString().substr(0, 10),
                     !point.stats                    ? "not adding"
                     : point.stats == &priorityStats ? "adding to Priority"
                                                     : "adding to FeeRate");
}

void CBlockPolicyEstimator::removeTx(const uint256& hash)
{
    const TxStatsInfo* const info = mapTrackedTxs.Find(hash);
    if (!info) {
        LogPrintCategory("estimatefee", "Blockpolicy error mempool tx %s not found for removeTx\n",
                         hash.ToString());
        return;
    }
    if (info->pStats) info->pStats->removeTx(info->nTxHeight, nLastBlockHeight, info->nBucket);
    mapTrackedTxs.Erase(hash);
}

void CBlockPolicyEstimator::processBlockTx(unsigned int height, const CTxMemPoolEntry& entry)
{
    if (!entry.WasClearAtEntry()) return;
    const int blocksToConfirm = height - entry.GetHeight();
    if (blocksToConfirm <= 0) {
        LogPrintCategory("estimatefee",
                         "Blockpolicy error Transaction had negative blocksToConfirm\n");
        return;
    }
    const Point point = Classify(entry, height);
    if (point.stats) point.stats->RecordConfirmation(blocksToConfirm, point.value);
}

void CBlockPolicyEstimator::processBlock(unsigned int height,
                                         const std::vector<CTxMemPoolEntry>& entries,
                                         bool currentEstimate)
{
    // Blocks that replace others of the same height teach nothing new.
    if (height <= nLastBlockHeight) return;
    nLastBlockHeight = height;
    if (!currentEstimate) return;

    LogPrintCategory("estimatefee", "Blockpolicy recalculating dynamic cutoffs:\n");
    const auto cutOff = [&](const TxConfirmStats& stats, bool likely, double sufficient,
                            double fallback) {
        const double median = stats.EstimateMedianVal(
            std::min<int>(likely ? LIKELY_TARGET : UNLIKELY_TARGET, stats.GetMaxConfirms()),
            sufficient, likely ? MIN_SUCCESS : UNLIKELY_SUCCESS, likely, height);
        return median == -1 ? fallback : median;
    };
    dPriorityLikely = cutOff(priorityStats, true, SUFFICIENT_PRIORITY_TXS, ENDLESS_PRIORITY);
    feeRateLikely = ToFeeRate(cutOff(feeRateStats, true, SUFFICIENT_FEE_TXS, ENDLESS_FEE_RATE));
    dPriorityUnlikely = cutOff(priorityStats, false, SUFFICIENT_PRIORITY_TXS, 0);
    feeRateUnlikely = ToFeeRate(cutOff(feeRateStats, false, SUFFICIENT_FEE_TXS, 0));

    feeRateStats.ClearCurrent(height);
    priorityStats.ClearCurrent(height);
    for (const CTxMemPoolEntry& entry : entries) processBlockTx(height, entry);
    feeRateStats.UpdateMovingAverages();
    priorityStats.UpdateMovingAverages();
    LogPrintCategory("estimatefee",
                     "Blockpolicy after updating estimates for %u confirmed entries, new mempool "
                     "map size %u\n",
                     entries.size(), mapTrackedTxs.size());
}

namespace
{
bool CanAnswer(const TxConfirmStats& stats, int target)
{
    return target > 0 && target <= int(stats.GetMaxConfirms());
}

// The answer for the first target, from the given one on, that has one; else -1. The target that
// was tried last comes back in it.
double EstimateFrom(const TxConfirmStats& stats, int& target, double sufficient,
                    unsigned int height)
{
    double median = -1;
    for (int next = target; median < 0 && CanAnswer(stats, next); ++next) {
        target = next;
        median = stats.EstimateMedianVal(next, sufficient, MIN_SUCCESS, true, height);
    }
    return median;
}
}  // namespace

CFeeRate CBlockPolicyEstimator::estimateFee(int target) const
{
    if (!CanAnswer(feeRateStats, target)) return CFeeRate(0);
    return ToFeeRate(feeRateStats.EstimateMedianVal(target, SUFFICIENT_FEE_TXS, MIN_SUCCESS, true,
                                                    nLastBlockHeight));
}

CFeeRate CBlockPolicyEstimator::estimateSmartFee(int target, int* answerTarget,
                                                 const CFeeRate& poolMinimum) const
{
    const bool answers = CanAnswer(feeRateStats, target);
    const double median = EstimateFrom(feeRateStats, target, SUFFICIENT_FEE_TXS, nLastBlockHeight);
    if (answerTarget) *answerTarget = target;
    return answers ? std::max(ToFeeRate(median), poolMinimum) : CFeeRate(0);
}

double CBlockPolicyEstimator::estimatePriority(int target) const
{
    if (!CanAnswer(priorityStats, target)) return -1;
    return priorityStats.EstimateMedianVal(target, SUFFICIENT_PRIORITY_TXS, MIN_SUCCESS, true,
                                           nLastBlockHeight);
}

double CBlockPolicyEstimator::estimateSmartPriority(int target, int* answerTarget,
                                                    const CFeeRate& poolMinimum) const
{
    if (answerTarget) *answerTarget = target;
    if (!CanAnswer(priorityStats, target)) return -1;
    // A pool that turns cheap transactions away takes none for its priority.
    if (poolMinimum > CFeeRate(0)) return ENDLESS_PRIORITY;
    const double median =
        EstimateFrom(priorityStats, target, SUFFICIENT_PRIORITY_TXS, nLastBlockHeight);
    if (answerTarget) *answerTarget = target;
    return median;
}

void CBlockPolicyEstimator::Write(CAutoFile& file) const
{
    file << nLastBlockHeight;
    feeRateStats.WriteStats(file);
    priorityStats.WriteStats(file);
}

void CBlockPolicyEstimator::Read(CAutoFile& file)
{
    int32_t height;
    file >> height;
    Require(height >= 0, "Negative block height");
    // The buckets change under the transactions that are counted in them.
    mapTrackedTxs.ForEach([](const uint256&, TxStatsInfo& info) { info.pStats = nullptr; });
    feeRateStats.Read(file);
    priorityStats.Read(file);
    nLastBlockHeight = height;
}
