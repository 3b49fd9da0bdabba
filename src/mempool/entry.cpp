#include "mempool/entry.h"

#include "primitives/payload_class.h"
#include "serialize/serialize.h"
#include "storage/databases.h"
#include "util/memusage.h"

#include <algorithm>
#include <cassert>
#include <utility>

namespace
{
// What the transaction holds on the heap. Payloads count, or the limit of the pool would bound only
// a small part of the memory that a stranger can fill.
uint64_t HeapUsage(const CTransaction& tx)
{
    uint64_t usage = MallocUsage(tx.vin.capacity() * sizeof(CTxIn)) +
                     MallocUsage(tx.vout.capacity() * sizeof(CTxOut));
    for (const CTxIn& in : tx.vin) usage += MallocUsage(in.scriptSig.allocated_memory());
    for (const CTxOut& out : tx.vout) {
        usage += MallocUsage(out.scriptPubKey.allocated_memory()) +
                 MallocUsage(out.vReserve.allocated_memory());
    }
    return usage;
}

// About what the pool's indexes keep of it.
uint64_t IndexUsage(const CTransaction& tx)
{
    const uint64_t forAddress = fAddressIndex || fSpentIndex ? 400 : 0;
    uint64_t usage = tx.vin.size() * forAddress;
    for (const CTxOut& out : tx.vout) {
        usage += HoldsPlainCoins(out) ? forAddress : 600 + 2 * out.vReserve.size();
    }
    return usage;
}
}  // namespace

CTxMemPoolEntry::CTxMemPoolEntry(CTransactionPtr tx, CAmount feePaid, int64_t entryTime,
                                 double entryPriority, unsigned int entryHeight, bool clearAtEntry,
                                 CAmount inChainInputValue, bool spendsCoinbase,
                                 unsigned int sigOps, LockPoints lockPoints, uint32_t outputsRead)
    : hash(tx->GetHash()),
      nFeePaid(feePaid),
      nSerSize(tx->GetTotalSize()),
      nSizeWithDescendants(nSerSize),
      nModFeesWithDesc(feePaid),
      nEntryTime(entryTime),
      txPooled(std::move(tx)),
      nPrioritySize(txPooled->CalculateModifiedSize(nSerSize)),
      nMemUsage(HeapUsage(*txPooled) + IndexUsage(*txPooled)),
      dEntryPriority(entryPriority),
      inChainInputValue(inChainInputValue),
      nEntryHeight(entryHeight),
      nSigOpsTotal(sigOps),
      fClearAtEntry(clearAtEntry),
      fSpendsCoinbase(spendsCoinbase),
      nOutputsRead(outputsRead),
      lockPointsCached(lockPoints)
{
    assert(inChainInputValue <= txPooled->GetValueOut(false) + nFeePaid);
}

double CTxMemPoolEntry::GetPriority(unsigned int height) const
{
    const double blocks = int64_t{height} - int64_t{nEntryHeight};
    return std::max(0.0, dEntryPriority + blocks * inChainInputValue / nPrioritySize);
}

void CTxMemPoolEntry::UpdateState(int64_t sizeChange, CAmount feeChange, int64_t countChange)
{
    if (IsDirty()) return;
    nSizeWithDescendants += sizeChange;
    nModFeesWithDesc += feeChange;
    nCountWithDescendants += countChange;
    assert(int64_t(nSizeWithDescendants) > 0 && int64_t(nCountWithDescendants) > 0);
}

void CTxMemPoolEntry::UpdateFeeDelta(CAmount feeDelta)
{
    nModFeesWithDesc += feeDelta - nFeeDelta;
    nFeeDelta = feeDelta;
}

void CTxMemPoolEntry::SetDirty()
{
    nCountWithDescendants = 0;
    nSizeWithDescendants = nSerSize;
    nModFeesWithDesc = GetModifiedFee();
}
