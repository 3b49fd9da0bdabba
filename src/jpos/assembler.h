#pragma once

#include "primitives/amount.h"
#include "primitives/block.h"
#include "primitives/script.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

class CBlockIndex;
class CChainParams;
namespace Consensus
{
struct Params;
}

// Makes the next block out of the memory pool.

// A block that still lacks its work or its producer's signature. Both lists follow its
// transactions; the coinbase's fee is minus the sum of the others.
struct CNewBlockTemplate {
    CBlock block;
    std::vector<CAmount> vTxFees;
    std::vector<int64_t> vTxSigOps;
};

// Null when a block that masternodes produce could not pay this node's masternode. Throws
// std::runtime_error when a block to be mined is not valid. The caller does not hold the pool's
// lock.
std::unique_ptr<CNewBlockTemplate> CreateNewBlock(const CChainParams& params,
                                                  const CScript& scriptPubKeyIn);

// Moves a block that is being mined to the present, and gives the seconds that passed. A block to
// be signed keeps its time.
int64_t UpdateTime(CBlockHeader* block, const Consensus::Params& params, const CBlockIndex* prev);

// Gives the miner fresh nonces: changes the coinbase and the Merkle root. The count starts anew
// with every new parent and belongs to the calling thread.
void IncrementExtraNonce(CBlock* block, const CBlockIndex* prev, unsigned int& nExtraNonceCount);

// What the miner adds to the coinbase's input script. Written at start-up.
extern CScript COINBASE_FLAGS;

// Of the block assembled last.
extern std::atomic<uint64_t> nLastBlockTx;
extern std::atomic<uint64_t> nLastBlockSize;
