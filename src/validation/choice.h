// Which branch the network lives on.
//
// Of two produced branches the one wins on which more masternodes have built since they parted; of
// equals the higher one; of equals the present one. A masternode is a key that the chain knew where
// they part, see validation/signers.h; it counts once, however many blocks it signed. Forks are
// decided from the lowest one up, and all that stands on a branch's first block counts for it: so
// no branches can beat each other in a circle. Mined blocks are compared by their work before.
//
// Everything needs cs_main.
#pragma once

#include <vector>

class CBlockIndex;

// The end of the best of some branches, all of them complete.
CBlockIndex* ChooseBranch(std::vector<CBlockIndex*> ends);

// Whether a branch can win against the active chain, once all its blocks are here. So long only the
// headers are, each may be another masternode's.
bool MayWin(const CBlockIndex& branchTip);

// Whether the block stays in setBlockIndexCandidates. The depth is that below which no new headers
// are taken.
bool MayBecomeTip(const CBlockIndex& index);
