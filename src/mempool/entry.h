#pragma once

#include "mempool/lockpoints.h"
#include "primitives/amount.h"
#include "primitives/transaction.h"
#include "util/uint256.h"

#include <cstddef>
#include <cstdint>

// One transaction of the pool with what the pool sums up about it. It changes only through the
// container's modifiers, so that every order stays sorted.
class CTxMemPoolEntry
{
public:
    CTxMemPoolEntry(CTransactionPtr tx, CAmount feePaid, int64_t entryTime, double entryPriority,
                    unsigned int entryHeight, bool clearAtEntry, CAmount inChainInputValue,
                    bool spendsCoinbase, unsigned int sigOps, LockPoints lockPoints,
                    uint32_t outputsRead = 0);

    const CTransaction& GetTx() const { return *txPooled; }
    const uint256& GetHash() const { return hash; }
    const CTransactionPtr& GetSharedTx() const { return txPooled; }
    // The coin-age priority at that height.
    double GetPriority(unsigned int height) const;
    CAmount GetFee() const { return nFeePaid; }
    CAmount GetModifiedFee() const { return nFeePaid + nFeeDelta; }
    size_t GetTxSize() const { return nSerSize; }
    int64_t GetTime() const { return nEntryTime; }
    unsigned int GetHeight() const { return nEntryHeight; }
    bool WasClearAtEntry() const { return fClearAtEntry; }
    bool GetSpendsCoinbase() const { return fSpendsCoinbase; }
    unsigned int GetSigOpCount() const { return nSigOpsTotal; }
    // What it takes of MAX_OUTPUTS_READ in its block.
    uint32_t GetOutputsRead() const { return nOutputsRead; }
    size_t DynamicMemoryUsage() const { return nMemUsage; }
    const LockPoints& GetLockPoints() const { return lockPointsCached; }

    // Sums over this entry and everything in the pool that depends on it.
    uint64_t GetCountWithDescendants() const { return nCountWithDescendants; }
    uint64_t GetSizeWithDescendants() const { return nSizeWithDescendants; }
    CAmount GetModFeesWithDescendants() const { return nModFeesWithDesc; }
    // The sums were given up on and stand for the entry alone, until it leaves the pool.
    bool IsDirty() const { return nCountWithDescendants == 0; }

    // The modifiers.
    void UpdateState(int64_t sizeChange, CAmount feeChange, int64_t countChange);
    void UpdateFeeDelta(CAmount feeDelta);
    void UpdateLockPoints(const LockPoints& lockPoints) { lockPointsCached = lockPoints; }
    void SetDirty();

private:
    // What the orders of the pool compare stands together in front, with a copy of the hash: a
    // search then touches little memory.
    uint256 hash;
    CAmount nFeePaid;
    CAmount nFeeDelta = 0;
    uint64_t nSerSize;
    uint64_t nSizeWithDescendants;
    CAmount nModFeesWithDesc;
    int64_t nEntryTime;

    CTransactionPtr txPooled;
    uint64_t nCountWithDescendants = 1;
    uint64_t nPrioritySize;
    uint64_t nMemUsage;
    double dEntryPriority;
    CAmount inChainInputValue;
    unsigned int nEntryHeight;
    unsigned int nSigOpsTotal;
    bool fClearAtEntry;
    bool fSpendsCoinbase;
    uint32_t nOutputsRead;
    LockPoints lockPointsCached;
};
