#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "util/shutdown.h"
#include "validation/activate.h"
#include "validation/choice.h"
#include "validation/disk/blockfiles.h"
#include "validation/globals.h"

#include <cassert>
#include <map>
#include <vector>

namespace
{
// What holds for an entry or for one of its ancestors. Levels do not count for the genesis block.
struct Path {
    bool failed = false;
    bool missing = false;
    bool neverProcessed = false;
    bool notTreeValid = false;
    bool notTransactionsValid = false;
    bool notChainValid = false;
    bool notScriptsValid = false;

    Path Then(const CBlockIndex& index) const
    {
        const auto below = [&](BlockStatus level) {
            return index.pprev && (index.nStatus & BLOCK_VALID_MASK) < level;
        };
        Path path = *this;
        path.failed |= (index.nStatus & BLOCK_FAILED_SELF) != 0;
        path.missing |= !(index.nStatus & BLOCK_HAVE_DATA);
        path.neverProcessed |= index.nTx == 0;
        path.notTreeValid |= below(BLOCK_VALID_TREE);
        path.notTransactionsValid |= below(BLOCK_VALID_TRANSACTIONS);
        path.notChainValid |= below(BLOCK_VALID_CHAIN);
        path.notScriptsValid |= below(BLOCK_VALID_SCRIPTS);
        return path;
    }
};

bool IsUnlinked(CBlockIndex* index)
{
    const auto [first, last] = mapBlocksUnlinked.equal_range(index->pprev);
    for (auto it = first; it != last; ++it) {
        if (it->second == index) return true;
    }
    return false;
}

void CheckEntry(CBlockIndex* pindex, int nHeight, const Path& path,
                const Consensus::Params& consensusParams)
{
    const unsigned int level = pindex->nStatus & BLOCK_VALID_MASK;
    const bool haveData = pindex->nStatus & BLOCK_HAVE_DATA;
    if (!pindex->pprev) {
        assert(pindex->GetBlockHash() == consensusParams.hashGenesisBlock);
        assert(pindex == chainActive.Genesis());
    }
    if (pindex->nChainTx == 0) assert(pindex->nSequenceId == 0);
    if (!fHavePruned) {
        assert(haveData == (pindex->nTx > 0));
        assert(path.missing == path.neverProcessed);
    } else if (haveData) {
        assert(pindex->nTx > 0);
    }
    if (pindex->nStatus & BLOCK_HAVE_UNDO_DATA) assert(haveData);
    assert((level >= BLOCK_VALID_TRANSACTIONS) == (pindex->nTx > 0));
    assert(path.neverProcessed == (pindex->nChainTx == 0));
    assert(path.notTransactionsValid == (pindex->nChainTx == 0));

    assert(pindex->nHeight == nHeight);
    if (nHeight >= g_nStartJPOSHeight) {
        const CBlockIndex* mined = pindex->GetAncestor(g_nStartJPOSHeight - 1);
        assert(pindex->GetMinedWork() == mined->GetMinedWork());
    } else {
        assert(!pindex->pprev || pindex->GetMinedWork() >= pindex->pprev->GetMinedWork());
    }
    assert(nHeight < 2 || (pindex->pskip && pindex->pskip->nHeight < nHeight));
    assert(!path.notTreeValid);
    if (level >= BLOCK_VALID_CHAIN) assert(!path.notChainValid);
    if (level >= BLOCK_VALID_SCRIPTS) assert(!path.notScriptsValid);
    if (!path.failed) assert((pindex->nStatus & BLOCK_FAILED_MASK) == 0);

    CBlockIndex* tip = chainActive.Tip();
    const bool isCandidate = setBlockIndexCandidates.contains(pindex);
    if (path.neverProcessed || !MayBecomeTip(*pindex)) {
        assert(!isCandidate);
    } else if (pindex == tip) {
        assert(isCandidate);
    } else if (!path.failed && !path.missing && pindex->GetAncestor(tip->nHeight) == tip) {
        // A side branch that was too short beside a higher tip does not come back when that goes
        // down.
        assert(isCandidate);
    }

    const bool foundInUnlinked = pindex->pprev && IsUnlinked(pindex);
    if (!haveData || !path.missing) assert(!foundInUnlinked);
    if (pindex->pprev && haveData && !path.failed && path.missing) {
        if (path.neverProcessed) {
            assert(foundInUnlinked);
        } else {
            assert(fHavePruned);
            if (MayBecomeTip(*pindex) && !isCandidate) {
                assert(foundInUnlinked);
            }
        }
    }
}
}  // namespace

void CheckBlockIndex(const Consensus::Params& params)
{
    if (!fCheckBlockIndex) return;
    LOCK(cs_main);
    // A node that ends stops wherever it is, also in the middle of a change of branches.
    if (ShutdownRequested()) return;
    if (chainActive.Height() < 0) {
        assert(mapBlockIndex.size() <= 1);
        return;
    }

    std::multimap<CBlockIndex*, CBlockIndex*> forward;
    for (CBlockIndex& index : mapBlockIndex) forward.emplace(index.pprev, &index);
    assert(forward.count(nullptr) == 1);

    struct Step {
        CBlockIndex* index;
        int height;
        Path path;
    };
    std::vector<Step> todo{{forward.find(nullptr)->second, 0, Path()}};
    size_t nNodes = 0;
    while (!todo.empty()) {
        const Step step = todo.back();
        todo.pop_back();
        ++nNodes;
        const Path path = step.path.Then(*step.index);
        CheckEntry(step.index, step.height, path, params);
        const auto [first, last] = forward.equal_range(step.index);
        for (auto it = first; it != last; ++it) {
            todo.push_back({it->second, step.height + 1, path});
        }
    }
    assert(nNodes == forward.size());
}
