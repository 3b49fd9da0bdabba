#pragma once

#include "primitives/feerate.h"
#include "storage/txidmap.h"
#include "util/uint256.h"

#include <string>
#include <vector>

class CAutoFile;
class CTxMemPoolEntry;

// How many blocks transactions of a given value (a fee rate or a priority) took to be confirmed.
//
// Values are grouped into buckets. For each bucket there are averages that fade with every block:
// of the confirmed transactions, of the sum of their values, and of those confirmed within 1, 2,
// ... blocks. The transactions of the pool are counted by bucket and entry height, so that those
// that still wait speak against their bucket.
class TxConfirmStats
{
public:
    // The bounds ascend and are the buckets' upper ones. Targets from 1 to `rows` can be asked for.
    void Initialize(std::vector<double> bounds, unsigned int rows, double decay,
                    const std::string& kind);

    unsigned int GetMaxConfirms() const { return vvConfirmedAvg.size(); }

    // A transaction that begins to wait; returns its bucket.
    unsigned int NewTx(unsigned int entryHeight, double value);
    void removeTx(unsigned int entryHeight, unsigned int lastHeight, unsigned int bucket);

    // For each block: begin, record what it confirmed, and take that into the averages.
    void ClearCurrent(unsigned int blockHeight);
    void RecordConfirmation(int blocksToConfirm, double value);
    void UpdateMovingAverages();

    // The median value of the buckets, taken from the highest down, of which more than the share
    // `threshold` was confirmed within the target; without requireGreater of those, taken from the
    // lowest up, of which less was. Buckets are joined until they hold enough transactions:
    // `sufficient` for each block that the averages remember. -1 when there is no answer.
    double EstimateMedianVal(int target, double sufficient, double threshold, bool requireGreater,
                             unsigned int blockHeight) const;

    void WriteStats(CAutoFile& file) const;
    // Throws, with nothing changed, when the file is short or makes no sense.
    void Read(CAutoFile& file);

private:
    unsigned int GetBucket(double value) const;
    // Zeroes what is not stored, for the present buckets and rows.
    void ResetCounts();

    std::vector<double> vBucketBounds;
    double dDecay = 0;
    std::string strKind;

    // By bucket, or by target less one and bucket.
    std::vector<double> vTxCountAvg;
    std::vector<double> vValueAvg;
    std::vector<std::vector<double>> vvConfirmedAvg;
    // The same of the current block.
    std::vector<int> vBlockTxCount;
    std::vector<double> vBlockValue;
    std::vector<std::vector<int>> vvBlockConfirmed;

    // Transactions in the pool, by entry height modulo the rows and by bucket; the older ones by
    // bucket alone.
    std::vector<std::vector<int>> vvUnconfirmed;
    std::vector<int> vOldUnconfirmed;
};

// Learns from the pool which fee rate, or which priority, gets a transaction confirmed within a
// number of blocks. Each transaction counts for the one of the two that brought it into a block.
// Belongs to the pool, whose lock guards it.
class CBlockPolicyEstimator
{
public:
    explicit CBlockPolicyEstimator(const CFeeRate& minRelayFee);

    // currentEstimate is false while the node catches up with the chain: nothing can be learned
    // then.
    void processTransaction(const CTxMemPoolEntry& entry, bool currentEstimate);
    void removeTx(const uint256& hash);
    // With the entries that the pool held of the block's transactions.
    void processBlock(unsigned int height, const std::vector<CTxMemPoolEntry>& entries,
                      bool currentEstimate);

    // Zero, or -1 for a priority, when there is no answer. The smart forms try later targets too
    // and tell which one they answer for; they know that the pool admits nothing below its own
    // minimum.
    CFeeRate estimateFee(int target) const;
    CFeeRate estimateSmartFee(int target, int* answerTarget, const CFeeRate& poolMinimum) const;
    double estimatePriority(int target) const;
    double estimateSmartPriority(int target, int* answerTarget, const CFeeRate& poolMinimum) const;

    void Write(CAutoFile& file) const;
    // Throws when the file is short or makes no sense.
    void Read(CAutoFile& file);

private:
    struct TxStatsInfo {
        TxConfirmStats* pStats = nullptr;  // none when the transaction is not counted
        unsigned int nTxHeight = 0;
        unsigned int nBucket = 0;
    };
    // What a transaction counts for: its value and where, or nowhere.
    struct Point {
        TxConfirmStats* stats;
        double value;
    };

    void processBlockTx(unsigned int height, const CTxMemPoolEntry& entry);
    Point Classify(const CTxMemPoolEntry& entry, unsigned int height);
    bool IsFeeRatePoint(const CFeeRate& rate, double priority) const;
    bool IsPriorityPoint(const CFeeRate& rate, double priority) const;

    CFeeRate minTrackFeeRate;
    unsigned int nLastBlockHeight = 0;
    TxidMap<TxStatsInfo> mapTrackedTxs;
    TxConfirmStats feeRateStats;
    TxConfirmStats priorityStats;

    // Beyond these a fee rate or a priority is, or is not, likely to be why a block took it.
    CFeeRate feeRateLikely;
    CFeeRate feeRateUnlikely;
    double dPriorityLikely;
    double dPriorityUnlikely = 0;
};
