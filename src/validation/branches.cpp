#include "validation/branches.h"

#include "chain/chain.h"

#include <unordered_set>

static std::set<CBlockIndex*> ends;

void NoteBranch(CBlockIndex* index)
{
    // Most entries take the place of their parent, so that nothing is allocated.
    auto parent = ends.extract(index->pprev);
    if (parent.empty()) {
        ends.insert(index);
    } else {
        parent.value() = index;
        ends.insert(std::move(parent));
    }
}

const std::set<CBlockIndex*>& GetBranchEnds()
{
    return ends;
}

void ForEachOffChain(const std::function<void(CBlockIndex*)>& visit)
{
    // Only where branches meet can an entry come up again.
    std::unordered_set<const CBlockIndex*> seen;
    for (CBlockIndex* end : ends) {
        for (CBlockIndex* index = end; index && !chainActive.Contains(index);
             index = index->pprev) {
            if (ends.size() > 1 && !seen.insert(index).second) break;
            visit(index);
        }
    }
}

void ForgetBranches()
{
    ends.clear();
}
