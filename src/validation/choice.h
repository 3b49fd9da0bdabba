// Which branch this node follows. docs/agreement.md has the whole rule.
//
// Forks are decided from the topmost one down, and only the branch that wins on a side goes on to
// the next: nodes tell each other of no other, so what else stands there must not count. Two tips
// are never compared but at their own fork: branches could beat each other in a circle.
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

// Whether a branch may win against the active chain, as far as headers tell.
bool MayWin(const CBlockIndex& branchTip);

// Whether a complete block stays in setBlockIndexCandidates.
bool MayBecomeTip(const CBlockIndex& index);

// What keeps this node from going to a branch that may win; empty when nothing does.
std::string GetObjection(const CBlockIndex& branchTip);
