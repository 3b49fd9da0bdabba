#pragma once

#include "mempool/entry.h"
#include "mempool/limits.h"
#include "mempool/poolindexes.h"
#include "primitives/feerate.h"
#include "storage/coins.h"

#include <boost/multi_index/ordered_index.hpp>
#include <boost/multi_index_container.hpp>

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

class CAutoFile;
class CBlockPolicyEstimator;

// The height that outputs of pool transactions have in the pool's coins view.
inline constexpr unsigned int MEMPOOL_HEIGHT = 0x7FFFFFFF;

struct mempoolentry_txid {
    using result_type = uint256;
    const uint256& operator()(const CTxMemPoolEntry& entry) const { return entry.GetHash(); }
};

// The cheapest package first: an entry counts with its descendants when that rates it higher.
struct CompareTxMemPoolEntryByDescendantScore {
    bool operator()(const CTxMemPoolEntry& a, const CTxMemPoolEntry& b) const;
};
struct CompareTxMemPoolEntryByEntryTime {
    bool operator()(const CTxMemPoolEntry& a, const CTxMemPoolEntry& b) const
    {
        return a.GetTime() < b.GetTime();
    }
};
// The best fee rate first.
struct CompareTxMemPoolEntryByScore {
    bool operator()(const CTxMemPoolEntry& a, const CTxMemPoolEntry& b) const;
};

struct descendant_score {
};
struct entry_time {
};
struct mining_score {
};

// Which transaction of the pool spends an outpoint, and with which input.
struct CInPoint {
    const CTransaction* ptx = nullptr;
    uint32_t n = 0;
};

// The valid transactions that wait for a block, with the links between them, so that packages can
// be limited, mined and evicted as a whole. Filled by AcceptToMemoryPool alone. Operations take
// cs_pool themselves unless their group says that the caller holds it; none calls out of the pool
// under it.
class CTxMemPool : public CTxMemPoolIndexes
{
public:
    using indexed_transaction_set = boost::multi_index_container<
        CTxMemPoolEntry,
        boost::multi_index::indexed_by<
            boost::multi_index::ordered_unique<mempoolentry_txid>,
            boost::multi_index::ordered_non_unique<boost::multi_index::tag<descendant_score>,
                                                   boost::multi_index::identity<CTxMemPoolEntry>,
                                                   CompareTxMemPoolEntryByDescendantScore>,
            boost::multi_index::ordered_non_unique<boost::multi_index::tag<entry_time>,
                                                   boost::multi_index::identity<CTxMemPoolEntry>,
                                                   CompareTxMemPoolEntryByEntryTime>,
            boost::multi_index::ordered_unique<boost::multi_index::tag<mining_score>,
                                               boost::multi_index::identity<CTxMemPoolEntry>,
                                               CompareTxMemPoolEntryByScore>>>;
    using entryIter = indexed_transaction_set::nth_index<0>::type::const_iterator;
    struct CompareIteratorByHash {
        bool operator()(const entryIter& a, const entryIter& b) const
        {
            return a->GetHash() < b->GetHash();
        }
    };
    using EntrySet = std::set<entryIter, CompareIteratorByHash>;

    explicit CTxMemPool(const CFeeRate& minRelayFee);
    ~CTxMemPool();

    indexed_transaction_set mapTx;
    std::map<COutPoint, CInPoint> mapNextTx;
    // Changes to priority and fee by transaction, kept also for those not in the pool yet.
    std::map<uint256, std::pair<double, CAmount>> mapPrioritisation;

    // With the ancestors that CalculateMemPoolAncestors found. The view tells which inputs claim
    // candy: they spend nothing, so they neither conflict nor depend on another transaction. The
    // caller then feeds the pool's indexes, under the same lock.
    bool addUnchecked(const uint256& hash, const CTxMemPoolEntry& entry,
                      const CCoinsViewCache& view, const EntrySet& ancestors,
                      bool currentEstimate = true);

    // Removed transactions are appended to the list. A recursive removal takes everything that
    // depends on the transaction too, even when it is not in the pool itself.
    void remove(const CTransaction& tx, std::vector<CTransactionPtr>& removed,
                bool recursive = false);
    // Drops what the next block, at poolHeight, could not hold after the tip went back. The caller
    // holds cs_main.
    void removeForReorg(const CCoinsViewCache& coins, unsigned int poolHeight, int flags);
    // Drops the other transactions that spend the same outputs.
    void removeConflicts(const CTransaction& tx, std::vector<CTransactionPtr>& removed);
    void removeForBlock(const std::vector<CTransaction>& txs, unsigned int blockHeight,
                        std::vector<CTransactionPtr>& conflicts, bool currentEstimate = true);
    void clear();
    // Stops the process when the pool does not agree with itself or with the coins of the tip. Runs
    // in the share of the calls that setSanityCheck gave: 1 for all, 0 (as at first) for none. The
    // caller holds cs_main.
    void check(const CCoinsViewCache& coins) const;
    void setSanityCheck(double frequency);

    bool exists(const uint256& hash) const;
    bool lookup(const uint256& hash, CTransaction& tx) const;
    // Null when it is not in the pool.
    CTransactionPtr get(const uint256& hash) const;
    void queryHashes(std::vector<uint256>& hashes) const;
    // Clears the outputs that pool transactions spend.
    void pruneSpent(const uint256& hash, CCoins& coins) const;
    bool HasNoInputsOf(const CTransaction& tx) const;
    size_t size() const;
    uint64_t GetTotalTxSize() const;
    // The rate from which on payments fill half of a block, those that wait now or that waited for
    // the last one; zero when there are too few.
    CFeeRate GetRateToBeat() const;
    size_t DynamicMemoryUsage() const;

    unsigned int GetTransactionsUpdated() const;
    void AddTransactionsUpdated(unsigned int count);

    void PrioritiseTransaction(const uint256& hash, const std::string& hashText,
                               double priorityDelta, CAmount feeDelta);
    void ApplyDeltas(const uint256& hash, double& priorityDelta, CAmount& feeDelta) const;
    void ClearPrioritisation(const uint256& hash);

    int Expire(int64_t time);
    // The rate that a transaction must pay to enter a pool limited to that many bytes.
    CFeeRate GetMinFee(size_t sizeLimit) const;
    // Evicts the cheapest packages; hashes receives the transactions whose coins no one needs any
    // more.
    void TrimToSize(size_t sizeLimit, std::vector<uint256>* hashes = nullptr);
    void UpdateMinFee(const CFeeRate& minRelayFee);

    CFeeRate estimateFee(int blocks) const;
    CFeeRate estimateSmartFee(int blocks, int* answeredBlocks = nullptr) const;
    double estimatePriority(int blocks) const;
    double estimateSmartPriority(int blocks, int* answeredBlocks = nullptr) const;
    bool WriteFeeEstimates(CAutoFile& file) const;
    bool ReadFeeEstimates(CAutoFile& file);

    // Links the pool's transactions to those of a disconnected block that came back.
    void UpdateTransactionsFromBlock(const std::vector<uint256>& hashes);

    // The caller holds cs_pool.

    // Collects what the entry depends on. False with a text when the package would break a limit.
    // Without the search for parents the entry is in the pool, and its links are followed.
    bool CalculateMemPoolAncestors(const CTxMemPoolEntry& entry, EntrySet& ancestors,
                                   const PackageLimits& limits, std::string& error,
                                   bool searchForParents = true) const;
    // The same for a transaction of that size that is not there yet and depends on these entries.
    bool CollectAncestors(EntrySet parents, uint64_t size, EntrySet& ancestors,
                          const PackageLimits& limits, std::string& error) const;
    const EntrySet& GetMemPoolParents(entryIter entry) const;
    const EntrySet& GetMemPoolChildren(entryIter entry) const;
    // Adds the entry and everything that depends on it.
    void CalculateDescendants(entryIter entry, EntrySet& descendants) const;
    // The set holds every descendant of its members.
    void RemoveStaged(const EntrySet& staged);

private:
    struct TxLinks {
        EntrySet setParents;
        EntrySet setChildren;
        size_t DynamicMemoryUsage() const;
    };
    // Descendants found while a disconnected block is linked in again.
    using DescendantCache = std::map<entryIter, EntrySet, CompareIteratorByHash>;

    void _clear();
    void removeUnchecked(entryIter entry);
    void UpdateForRemoveFromMempool(const EntrySet& staged);
    void UpdateChildrenForRemoval(entryIter entry);
    void UpdateAncestorsOf(bool add, entryIter entry, const EntrySet& ancestors);
    bool UpdateForDescendants(entryIter entry, int maxVisits, DescendantCache& cache,
                              const std::set<uint256>& exclude);
    void UpdateParentLink(entryIter entry, entryIter parent, bool add);
    void UpdateChild(entryIter entry, entryIter child, bool add);
    void UpdateLink(EntrySet& links, entryIter other, bool add);
    // Of those that wait now.
    CFeeRate FindRateToBeat() const;
    // The ancestors whose sums hold the entry.
    EntrySet GetCountingAncestors(entryIter entry) const;
    // The part of mapNextTx that spends outputs of the transaction.
    struct Spends {
        std::map<COutPoint, CInPoint>::const_iterator first, last;
        auto begin() const { return first; }
        auto end() const { return last; }
    };
    Spends SpendsOf(const uint256& hash) const;

    std::map<entryIter, TxLinks, CompareIteratorByHash> mapLinks;
    uint32_t nCheckThreshold = 0;
    unsigned int nUpdateCounter = 0;
    std::unique_ptr<CBlockPolicyEstimator> pFeeEstimator;
    uint64_t totalTxSize = 0;
    CFeeRate rateToBeatLast;
    // The heap memory of the transactions, and that of the links.
    uint64_t cachedInnerUsage = 0;
    CFeeRate minPoolRelayFee;
    // The rate that evicted packages paid. It falls by and by after the next block.
    mutable int64_t nRollingFeeTime = 0;
    mutable bool fBlockSinceFeeBump = false;
    mutable double dRollingMinFee = 0;
};

// The coins of a base view with those of the pool on top, at MEMPOOL_HEIGHT. The caller holds the
// pool's lock as long as it uses the view.
class CCoinsViewMemPool : public CCoinsViewBacked
{
public:
    CCoinsViewMemPool(CCoinsView* base, const CTxMemPool& pool);
    bool GetCoins(const uint256& txid, CCoins& coins) const override;

private:
    const CTxMemPool& pool;
};

// The node's pool.
extern CTxMemPool mempool;
