#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "util/log.h"
#include "util/shutdown.h"
#include "util/ui_interface.h"
#include "validation/activate.h"
#include "validation/branches.h"
#include "validation/choice.h"
#include "validation/disk/blockfiles.h"
#include "validation/globals.h"
#include "validation/news.h"
#include "validation/signals.h"
#include "validation/tip.h"

#include <algorithm>
#include <vector>

namespace
{
void MarkFailed(CBlockIndex* index, BlockStatus flag)
{
    index->nStatus |= flag;
    setChangedBlockIndex.insert(index);
    setBlockIndexCandidates.erase(index);
}

bool IsDescendant(const CBlockIndex* index, const CBlockIndex* ancestor)
{
    return index->nHeight > ancestor->nHeight && index->GetAncestor(ancestor->nHeight) == ancestor;
}
}  // namespace

bool InvalidateBlock(CValidationState& state, const Consensus::Params& params, CBlockIndex* index)
{
    LOCK(cs_main);
    if (!index->pprev) {
        return state.Invalid(false, REJECT_INVALID, "the genesis block cannot be invalidated");
    }
    // Not even in part: the coins of a chain that ends at a pruned block cannot be verified.
    if (chainActive.Contains(index) && !HasWayBackTo(*index->pprev)) {
        return state.Invalid(false, REJECT_INVALID, "the way back to this block was pruned");
    }
    while (chainActive.Contains(index)) {
        if (ShutdownRequested()) return state.Error("the node is being shut down");
        if (!DisconnectTip(state, params)) {
            RepairMempool();
            return false;
        }
    }

    // Marked only now: a node that ends on the way back finds its chain valid at the next start.
    MarkFailed(index, BLOCK_FAILED_SELF);
    // What was worse than the old tip can be better than the new one.
    ForEachOffChain([index](CBlockIndex* entry) {
        if (IsDescendant(entry, index)) {
            MarkFailed(entry, BLOCK_FAILED_ANCESTOR);
        } else if (entry->IsValid() && entry->nChainTx && MayBecomeTip(*entry)) {
            setBlockIndexCandidates.insert(entry);
        }
    });
    PruneBlockIndexCandidates();
    InvalidChainFound(index);
    RepairMempool();
    // The chain went back, and perhaps no better one follows.
    AddNews([tip = chainActive.Tip(), initialDownload = IsInitialBlockDownload()] {
        GetMainSignals().UpdatedBlockTip(tip, tip, initialDownload);
        uiInterface.NotifyBlockTip(initialDownload, tip);
    });
    TellNews();
    return true;
}

bool LeaveBranchesBeside(const std::map<int, uint256>& checkpoints)
{
    LOCK(cs_main);
    std::vector<CBlockIndex*> wrong;
    const auto compare = [&](CBlockIndex* index) {
        const auto checkpoint = checkpoints.find(index->nHeight);
        if (checkpoint != checkpoints.end() && checkpoint->second != index->GetBlockHash()) {
            wrong.push_back(index);
        }
    };
    for (const auto& [height, hash] : checkpoints) {
        if (CBlockIndex* index = chainActive[height]) compare(index);
    }
    ForEachOffChain(compare);
    std::ranges::sort(wrong, {}, &CBlockIndex::nHeight);
    for (CBlockIndex* index : wrong) {
        if (index->nStatus & BLOCK_FAILED_MASK) continue;
        LogPrintMessage("%s: block %s at height %d is not the one of the checkpoint\n",
                        "LeaveBranchesBeside", index->GetBlockHash().ToString(), index->nHeight);
        CValidationState state;
        if (!InvalidateBlock(state, Params().GetConsensus(), index)) return false;
    }
    // An older release may have named another block in its place, by mistake.
    for (const auto& [height, hash] : checkpoints) {
        CBlockIndex* index = LookupBlockIndex(hash);
        CValidationState state;
        if (!index || !(index->nStatus & BLOCK_FAILED_MASK)) continue;
        if (!ReconsiderBlock(state, index)) return false;
    }
    return true;
}

bool ReconsiderBlock(CValidationState&, CBlockIndex* index)
{
    LOCK(cs_main);
    // Ancestors are no longer taken for invalid either, which frees their other branches too.
    CBlockIndex* root = index;
    for (CBlockIndex* block = index; block; block = block->pprev) {
        if (block->nStatus & BLOCK_FAILED_MASK) {
            root = block;
        } else if (chainActive.Contains(block)) {
            break;
        }
    }
    std::vector<CBlockIndex*> affected{root};
    ForEachOffChain([&](CBlockIndex* entry) {
        if (IsDescendant(entry, root)) affected.push_back(entry);
    });
    std::sort(affected.begin(), affected.end(),
              [](const CBlockIndex* a, const CBlockIndex* b) { return a->nHeight < b->nHeight; });

    for (CBlockIndex* entry : affected) {
        unsigned int failure = 0;
        if (entry != index && !IsDescendant(entry, index) && !IsDescendant(index, entry)) {
            failure = entry->nStatus & BLOCK_FAILED_SELF;
            if (entry->pprev->nStatus & BLOCK_FAILED_MASK) failure |= BLOCK_FAILED_ANCESTOR;
        }
        if ((entry->nStatus & BLOCK_FAILED_MASK) != failure) {
            entry->nStatus = (entry->nStatus & ~BLOCK_FAILED_MASK) | failure;
            setChangedBlockIndex.insert(entry);
        }
        if (failure) continue;
        if (entry == pindexBestInvalidBlock) pindexBestInvalidBlock = nullptr;
        if (entry->IsValid() && entry->nChainTx && MayBecomeTip(*entry)) {
            setBlockIndexCandidates.insert(entry);
        }
    }
    return true;
}
