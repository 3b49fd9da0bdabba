// What the pinned blocks of a network say about headers and progress.
#pragma once

#include <map>

class CBlockIndex;
class uint256;
struct CCheckpointData;

namespace Checkpoints
{
// The part of the chain's verification, from 0 to 1, that is done up to a block; 0 for null. With
// fSigchecks, transactions after the last checkpoint weigh more: their signatures are checked.
double GuessVerificationProgress(const CCheckpointData& data, const CBlockIndex* pindex,
                                 bool fSigchecks = true);

// Whether the chain that ends in this block, on top of prev, passes another block at a checkpoint's
// height. Looks further back than the block itself only on a branch that has failed already.
bool IsBeside(const std::map<int, uint256>& checkpoints, const CBlockIndex& prev,
              const uint256& hash);

// The highest checkpoint whose block is known, or null. The caller holds cs_main.
CBlockIndex* GetLastCheckpoint(const CCheckpointData& data);
}  // namespace Checkpoints
