#pragma once

#include "util/arith_uint256.h"
#include "util/uint256.h"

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

// One known block header in the tree of headers. Entries belong to mapBlockIndex, live until the
// index is unloaded, and are guarded by cs_main.
//
// Chains are compared by the work of their mined blocks, then by height; see validation/globals.h.
class CBlockIndex
{
public:
    CBlockIndex() = default;
    explicit CBlockIndex(const CBlockHeader& header);

    // The key of this entry in mapBlockIndex; null until it is inserted.
    const uint256* pBlockHash = nullptr;
    CBlockIndex* pprev = nullptr;
    // An ancestor further back, which makes GetAncestor logarithmic.
    CBlockIndex* pskip = nullptr;
    int nHeight = 0;
    int nFile = 0;
    unsigned int nBlockFilePos = 0;
    unsigned int nUndoFilePos = 0;
    arith_uint256 nChainWork;  // of the mined blocks up to this one; 0 for a produced block
    // The last mined block below a produced one; null for a mined block.
    const CBlockIndex* pminedPart = nullptr;
    unsigned int nTx = 0;
    // Transactions up to and including this block; 0 until all data of the chain is here.
    unsigned int nChainTx = 0;
    unsigned int nStatus = 0;

    int32_t nVersion = 0;
    uint256 hashMerkleRoot;
    uint32_t nTime = 0;
    uint32_t nBits = 0;
    uint32_t nNonce = 0;

    // The order in which the data of blocks arrived; 0 for blocks loaded from disk.
    uint32_t nSequenceId = 0;

    uint256 GetBlockHash() const { return *pBlockHash; }
    CBlockHeader GetBlockHeader() const;
    int64_t GetBlockTime() const { return nTime; }
    // The middle of the times of this block and its last ten ancestors.
    int64_t GetPastMedianTime() const;

    bool IsValid(BlockStatus level = BLOCK_VALID_TRANSACTIONS) const;
    // True when the level rose; a failed block keeps its level.
    bool RaiseValidityLevel(BlockStatus level);

    // Sets pskip; pprev and nHeight must be set.
    void BuildSkip();
    // Null for a height above this block or below 0.
    CBlockIndex* GetAncestor(int height);
    const CBlockIndex* GetAncestor(int height) const;

    std::string ToString() const;
};
