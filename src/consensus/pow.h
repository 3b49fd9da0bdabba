// The difficulty of mined blocks, and what their work is worth.
//
// Produced blocks, from g_nStartJPOSHeight on, carry no work: their nBits is 0. The functions only
// read the block index, so the caller holds cs_main while it may change.
#pragma once

#include <cstdint>

#include "util/arith_uint256.h"

class CBlockHeader;
class CBlockIndex;
class uint256;

namespace Consensus
{
struct Params;
}

// The nBits of the block that follows pindexLast in the selected network. Of the new header only
// the time is read, by the rule that allows easy late blocks on test networks.
uint32_t GetNextWorkRequired(const CBlockIndex* pindexLast, const CBlockHeader* pblock,
                             const Consensus::Params& params);

// The earliest time that the next block may have. A mined one is never stamped before its parent:
// by going back and forth a branch that is kept back could bring its difficulty to the least.
int64_t GetEarliestTime(const CBlockIndex& prev);

// The oldest rule: a new target every RetargetInterval() blocks; and its step.
uint32_t GetNextWorkRequiredQNY(const CBlockIndex* pindexLast, const CBlockHeader* pblock,
                                const Consensus::Params& params);
uint32_t CalculateNextWorkRequired(const CBlockIndex* pindexLast, int64_t nFirstBlockTime,
                                   const Consensus::Params& params);

// Whether a block's hash meets its nBits and these are hard enough for the network. Logs a failure.
bool CheckProofOfWork(const uint256& hash, uint32_t nBits, const Consensus::Params& params);

// The expected number of hashes that a block took; 0 for a produced one.
arith_uint256 GetBlockProof(const CBlockIndex& block);

// The seconds that the work between two blocks stands for at the tip's difficulty, negative when
// `from` has more. The limit of the type when the tip carries no work.
int64_t GetBlockProofEquivalentTime(const CBlockIndex& to, const CBlockIndex& from,
                                    const CBlockIndex& tip, const Consensus::Params& params);

// The same measure for produced blocks: the difference of their times.
int64_t GetBlockJPOSEquivalentTime(const CBlockIndex& to, const CBlockIndex& from);
