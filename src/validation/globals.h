#pragma once

#include "chain/chain.h"
#include "consensus/versionbits.h"
#include "util/sync.h"
#include "util/uint256.h"

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <map>
#include <mutex>
#include <set>

class CBlockHeader;

// The long-lived state of validation. Guarded by cs_main unless a line says otherwise.

// Whether a's chain is longer than b's, which is all that headers can tell. More work of the mined
// blocks comes first; with the same mined blocks, or the same work, the higher one of produced
// blocks is. Which branch is followed ChooseTip() decides.
bool HasMoreChain(const CBlockIndex* a, const CBlockIndex* b);

// Whether the block has been part of the active chain at some time.
inline bool WasConnected(const CBlockIndex& index)
{
    return (index.nStatus & BLOCK_VALID_MASK) >= BLOCK_VALID_SCRIPTS;
}

// The entry of the header, created when new.
CBlockIndex* AddToBlockIndex(const CBlockHeader& header, const uint256& hash);
// Sets what HasMoreChain compares, for an entry whose height and predecessor are set.
void SetChainMeasure(CBlockIndex* index);

// Complete entries that may become the tip, see MayBecomeTip(), and the tip.
extern std::set<CBlockIndex*> setBlockIndexCandidates;
// For an entry, those built on it whose data arrived before that of their ancestors was complete.
extern std::multimap<CBlockIndex*, CBlockIndex*> mapBlocksUnlinked;
// Entries to write at the next flush.
extern std::set<CBlockIndex*> setChangedBlockIndex;
extern CBlockIndex* pindexBestInvalidBlock;
// The sequence id of the next block whose data arrives.
extern uint32_t nNextSequenceId;

extern VersionBitsCache versionbitscache;

extern std::atomic<bool> fImporting;
extern std::atomic<bool> fReindex;

// The state of the vip0001 deployment at the tip, for readers without a lock.
extern std::atomic<bool> fVIP0001WasLockedIn;
extern std::atomic<bool> fVIP0001ActiveAtTip;

// The hash of the tip for the threads that wait for a new one. Guarded by csBestBlock, notified by
// cvBlockChange, so that a waiter needs no cs_main.
extern std::mutex csBestBlock;
extern std::condition_variable cvBlockChange;
extern uint256 hashBestBlock;
