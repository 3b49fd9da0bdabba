#pragma once

class CBlock;
class CBlockHeader;
class CBlockIndex;
class CChainParams;
class CValidationState;
namespace Consensus
{
struct Params;
}

// Whether a header or a block may join the tree of blocks. Callers hold cs_main. A failure is
// logged and stands in the state with the score for the peer that sent it.

bool CheckBlockHeader(const CBlockHeader& header, CValidationState& state);
// Whether the time of a header or a block has come. Only what others bring in is asked, since a
// clock may be wrong for a while: a failure marks and costs nothing, and nothing on the disk is
// refused for its time. A block that was produced comes no more than a minute early.
bool CheckHeaderTime(const CBlockHeader& header, CValidationState& state);
bool CheckBlockTime(const CBlockHeader& header, CValidationState& state);
// Remembers in the block that it passed with both flags. Without checkPOW it needs no lock.
bool CheckBlock(const CBlock& block, int height, CValidationState& state, bool checkPOW = true,
                bool checkMerkleRoot = true);
bool ContextualCheckBlockHeader(const CBlockHeader& header, CValidationState& state,
                                const CBlockIndex* prev);
bool ContextualCheckBlock(const CBlock& block, CValidationState& state, const CBlockIndex* prev);
// Whether, of the last blocks up to prev, at least `required` have that version or a newer one.
bool IsSuperMajority(int version, const CBlockIndex* prev, int required,
                     const Consensus::Params& params);
// Refuses forks below the last checkpoint.
bool CheckIndexAgainstCheckpoint(const CBlockIndex* prev, CValidationState& state,
                                 const CChainParams& params);
