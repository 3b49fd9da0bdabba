// Where the branches of the tree of headers end. The blocks off the active chain are found by
// walking back from there, since the tree holds millions. Everything needs cs_main.
#pragma once

#include <functional>
#include <limits>
#include <set>

class CBlockIndex;

// For each new entry, parents first.
void NoteBranch(CBlockIndex* index);
// The entries that no other one builds on.
const std::set<CBlockIndex*>& GetBranchEnds();
// Calls visit once for each entry up to that height which is not part of the active chain, in no
// order.
void ForEachOffChain(const std::function<void(CBlockIndex*)>& visit,
                     int maxHeight = std::numeric_limits<int>::max());
// When the block index is unloaded.
void ForgetBranches();
