// What the pinned blocks of a network and the depth below the tip say about headers and progress.
#pragma once

class CBlockIndex;
struct CCheckpointData;

namespace Checkpoints
{
// The part of the chain's verification, from 0 to 1, that is done up to a block; 0 for null. With
// fSigchecks, transactions after the last checkpoint weigh more: their signatures are checked.
double GuessVerificationProgress(const CCheckpointData& data, const CBlockIndex* pindex,
                                 bool fSigchecks = true);

// The highest checkpoint whose block is known, or null. The caller holds cs_main.
CBlockIndex* GetLastCheckpoint(const CCheckpointData& data);

// Whether a produced header at this height may still be accepted: no work protects that part of the
// chain, so nothing replaces a block that lies 100 or more below the tip. The caller holds cs_main,
// and the active chain is not empty.
bool CheckSync(int nHeight);
}  // namespace Checkpoints
