#include "validation/branches.h"

#include "chain/chain.h"

#include <vector>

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

void ForEachOffChain(const std::function<void(CBlockIndex*)>& visit, int maxHeight)
{
    // Where branches meet an entry comes up again. Before the first download there are millions off
    // the chain, so each has one bit.
    std::vector<bool> seen(mapBlockIndex.size());
    for (CBlockIndex* end : ends) {
        CBlockIndex* index = end->nHeight > maxHeight ? end->GetAncestor(maxHeight) : end;
        for (; index && !chainActive.Contains(index); index = index->pprev) {
            const size_t place = mapBlockIndex.PlaceOf(*index);
            if (seen[place]) break;
            seen[place] = true;
            visit(index);
        }
    }
}

void ForgetBranches()
{
    ends.clear();
}
