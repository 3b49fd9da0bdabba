#pragma once

#include "util/arith_uint256.h"
#include "util/stablearray.h"
#include "util/uint256.h"

#include <cstddef>
#include <cstdint>
#include <string>

class CBlockHeader;

// The low three bits of CBlockIndex::nStatus hold how far a block has been checked; the rest are
// flags.
enum BlockStatus : uint32_t {
    BLOCK_VALID_PARSED = 1,
    BLOCK_VALID_TREE = 2,
    BLOCK_VALID_TRANSACTIONS = 3,
    BLOCK_VALID_CHAIN = 4,
    BLOCK_VALID_SCRIPTS = 5,
    BLOCK_VALID_MASK = 7,

    BLOCK_HAVE_DATA = 8,
    BLOCK_HAVE_UNDO_DATA = 16,
    BLOCK_HAVE_MASK = BLOCK_HAVE_DATA | BLOCK_HAVE_UNDO_DATA,

    BLOCK_FAILED_SELF = 32,
    BLOCK_FAILED_ANCESTOR = 64,
    BLOCK_FAILED_MASK = BLOCK_FAILED_SELF | BLOCK_FAILED_ANCESTOR,
};

class CBlockIndex;

// Stands for an entry of mapBlockIndex, or for none, in half the room of a pointer, and reads like
// one.
class BlockRef
{
public:
    BlockRef(std::nullptr_t = nullptr) {}
    explicit BlockRef(const CBlockIndex* index) { *this = index; }
    // Throws std::logic_error for an entry that is not in mapBlockIndex.
    BlockRef& operator=(const CBlockIndex* index);

    operator CBlockIndex*() const;
    CBlockIndex* operator->() const { return *this; }
    CBlockIndex& operator*() const { return *operator->(); }

private:
    uint32_t number = 0;
};

// One known block header in the tree of headers. Entries belong to mapBlockIndex, live until the
// index is unloaded, and are guarded by cs_main.
//
// There are millions, so an entry holds only what validation asks for. The whole header and the
// place of the undo data are with CBlockTreeDB.
//
// Chains are compared by the work of their mined blocks, then by height; see validation/globals.h.
class CBlockIndex
{
public:
    CBlockIndex() = default;
    explicit CBlockIndex(const uint256& hash) : hash(hash) {}
    // A block that is only tested has an entry of its own, outside of mapBlockIndex.
    CBlockIndex(const CBlockHeader& header, const uint256& hash);
    CBlockIndex(const CBlockIndex&) = delete;
    CBlockIndex& operator=(const CBlockIndex&) = delete;

    BlockRef pprev;
    // An ancestor further back, which makes GetAncestor logarithmic.
    BlockRef pskip;
    int nHeight = 0;
    unsigned int nStatus : 8 = 0;
    int nFile : 24 = 0;
    unsigned int nBlockFilePos = 0;
    unsigned int nTx = 0;
    // Transactions up to and including this block; 0 until all data of the chain is here.
    unsigned int nChainTx = 0;

    int32_t nVersion = 0;
    uint32_t nTime = 0;
    uint32_t nBits = 0;

    // The order in which the data of blocks arrived; 0 for blocks loaded from disk.
    uint32_t nSequenceId = 0;

    const uint256& GetBlockHash() const { return hash; }
    int64_t GetBlockTime() const { return nTime; }
    // The middle of the times of this block and its last ten ancestors.
    int64_t GetPastMedianTime() const;

    // The work of the mined blocks up to this one.
    const arith_uint256& GetMinedWork() const;
    // The same for a mined block, 0 for a produced one.
    arith_uint256 GetChainWork() const;
    void SetMinedWork(const arith_uint256& sum);
    // A produced block adds nothing to that of its parent.
    void ShareMinedWork(const CBlockIndex& parent);

    bool IsValid(BlockStatus level = BLOCK_VALID_TRANSACTIONS) const;
    // True when the level rose; a failed block keeps its level.
    bool RaiseValidityLevel(BlockStatus level);

    // Sets pskip; pprev and nHeight must be set.
    void BuildSkip();
    // Null for a height above this block or below 0.
    CBlockIndex* GetAncestor(int height);
    const CBlockIndex* GetAncestor(int height) const;

    std::string ToString() const;

private:
    friend class BlockMap;

    uint256 hash;
    uint32_t nextInBucket = 0;
    // The sums lie elsewhere, since all produced blocks of a chain have the same.
    uint32_t work : 31 = 0;
    uint32_t sharesWork : 1 = 0;
};

// For these classes and BlockMap; all others ask mapBlockIndex.
extern StableArray<CBlockIndex> blockEntries;
extern StableArray<arith_uint256> minedWork;

inline BlockRef& BlockRef::operator=(const CBlockIndex* index)
{
    number = index ? blockEntries.NumberOf(index) : 0;
    return *this;
}

inline BlockRef::operator CBlockIndex*() const
{
    return number ? &blockEntries[number] : nullptr;
}
