#pragma once

#include <map>

class CBlock;
class CBlockIndex;
class CChainParams;
class CValidationState;
class uint256;
namespace Consensus
{
struct Params;
}

// Follows the best chain among the known blocks.

// False only when this node failed, never because of an invalid block. A given block saves reading
// it from disk. The caller need not hold cs_main.
bool ActivateBestChain(CValidationState& state, const CChainParams& params,
                       const CBlock* block = nullptr);

// These need cs_main.

// The best block above the tip that can be followed now, with a usable path to it, or null.
CBlockIndex* FindMostWorkChain();
// The parent of the entry is the tip.
bool ConnectTip(CValidationState& state, const CChainParams& params, CBlockIndex* index,
                const CBlock* block = nullptr);
// Its transactions return to the pool as far as they can.
bool DisconnectTip(CValidationState& state, const Consensus::Params& params);
// Drops the candidates that are worse than the tip, which always stays one.
void PruneBlockIndexCandidates();
void InvalidChainFound(CBlockIndex* index);
// Drops from the pool what no longer fits after the tip went back.
void RepairMempool();

// Marks a block and what is built on it as invalid, and takes it out of the active chain. Refuses
// the genesis block. The caller activates the best chain afterwards.
bool InvalidateBlock(CValidationState& state, const Consensus::Params& params, CBlockIndex* index);
bool ReconsiderBlock(CValidationState& state, CBlockIndex* index);

// Marks the stored blocks that stand in the place of a checkpoint, and leaves their branch: they
// may have come before the checkpoint did. The blocks of the checkpoints themselves, and what is
// built on them, no longer count as invalid. False when this node failed.
bool LeaveBranchesBeside(const std::map<int, uint256>& checkpoints);

// Written at start-up, before the threads that read it exist.
inline bool fCheckBlockIndex = false;
// Asserts that the block index is consistent, when that is set. Takes cs_main.
void CheckBlockIndex(const Consensus::Params& params);
