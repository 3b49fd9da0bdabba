// Which branch this node follows.
//
// Of two produced branches the one wins on which more masternodes have built last since they
// parted; of equals the higher one; of equals the present one. Their keys cost nothing, so each
// weighs what it had signed before (validation/signers.h). Mined branches are compared by their
// work.
//
// Forks are decided from the lowest one up, and whatever stands on a side of a fork votes for that
// side. Two tips are never compared: branches could beat each other in a circle. For the same
// reason a block that votes once does so for ever.
//
// Everything needs cs_main.
#pragma once

#include <string>
#include <vector>

class CBlockIndex;

// The best block that this node may stand on, given where the complete branches end. Without any
// chain that is the best end.
CBlockIndex* ChooseTip(const std::vector<CBlockIndex*>& ends);

// Whether the blocks of the active chain above that one are still stored, so that it can be left
// there.
bool HasWayBackTo(const CBlockIndex& fork);

// Whether a branch can win against the active chain, as far as headers tell: if it is higher, or
// has as many blocks as there are masternodes on our side. Each may be another one's.
bool MayWin(const CBlockIndex& branchTip);

// Whether a complete block stays in setBlockIndexCandidates.
bool MayBecomeTip(const CBlockIndex& index);

// What keeps this node from going to a branch that may win; empty when nothing does.
std::string GetObjection(const CBlockIndex& branchTip);
