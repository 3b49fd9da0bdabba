#include "validation/activate.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/limits.h"
#include "consensus/validation_state.h"
#include "mempool/limits.h"
#include "mempool/locktime.h"
#include "mempool/txmempool.h"
#include "primitives/block.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "validation/ahead.h"
#include "validation/choice.h"
#include "validation/connect.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/globals.h"
#include "validation/loophooks.h"
#include "validation/news.h"
#include "validation/objections.h"
#include "validation/pool/accept.h"
#include "validation/pool/review.h"
#include "validation/reach.h"
#include "validation/signals.h"
#include "validation/tip.h"
#include "validation/warnings.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <cassert>
#include <cmath>
#include <unordered_set>
#include <vector>

namespace
{
// With more candidates than this, most are blocks on the way to the target.
constexpr size_t MANY_CANDIDATES = 1000;

// Cumulative microseconds of the phases of a connection. Guarded by cs_main.
int64_t nTimeRead = 0;
int64_t nTimeConnect = 0;
int64_t nTimeFlush = 0;
int64_t nTimeChainState = 0;
int64_t nTimePostConnect = 0;
int64_t nTimeTotal = 0;

// Adds the time since `start` to a total, logs both and gives the time now.
int64_t LogPhase(const char* text, int64_t start, int64_t& total)
{
    const int64_t now = GetSteadyMicros();
    total += now - start;
    LogPrintCategory("bench", text, (now - start) * 0.001, total * 0.000001);
    return now;
}

bool IsUsable(const CBlockIndex* index)
{
    return (index->nStatus & BLOCK_HAVE_DATA) && !(index->nStatus & BLOCK_FAILED_MASK);
}

// The highest block on the way to the candidate whose data is missing or that failed; null when
// there is none.
CBlockIndex* FindUnusable(CBlockIndex* candidate)
{
    CBlockIndex* index = candidate;
    while (index && !chainActive.Contains(index) && IsUsable(index)) {
        assert(index->nChainTx || index->nHeight == 0);
        index = index->pprev;
    }
    return index && !chainActive.Contains(index) ? index : nullptr;
}

// Takes the candidate and what lies between it and the unusable block out of the candidates. With
// missing data they come back when it arrives.
void GiveUpCandidate(CBlockIndex* candidate, CBlockIndex* unusable)
{
    const bool failed = unusable->nStatus & BLOCK_FAILED_MASK;
    const CBlockIndex* recorded = pindexBestInvalidBlock;
    if (failed && (!recorded || HasMoreChain(candidate, recorded))) {
        pindexBestInvalidBlock = candidate;
    }
    for (CBlockIndex* index = candidate; index != unusable; index = index->pprev) {
        if (failed)
            index->nStatus |= BLOCK_FAILED_ANCESTOR;
        else
            mapBlocksUnlinked.emplace(index->pprev, index);
        setBlockIndexCandidates.erase(index);
    }
    setBlockIndexCandidates.erase(unusable);
}

// Lets idle threads read a block on the way to the target from the disk.
std::shared_ptr<BlockAhead> ReadAhead(const CBlockIndex* target, int height)
{
    const CBlockIndex* index = target->GetAncestor(height);
    if (!index || !(index->nStatus & BLOCK_HAVE_DATA)) return nullptr;
    const CDiskBlockPos pos(index->nFile, index->nBlockFilePos);
    const auto ahead = BlockAhead::Begin(*index, MAX_BLOCK_BYTES,
                                         [pos](CBlock& block) { ReadBlockData(block, pos); });
    BlockAhead::CallThread();
    return ahead;
}

// One step towards the target: until the chain is better than it was, so that the caller can let go
// of cs_main and tell the listeners. The target is forgotten when a block on the way is refused.
// What other threads do for the next block stays with the caller.
bool AdvanceActiveChain(CValidationState& state, const CChainParams& params, CBlockIndex*& target,
                        const CBlock* block, std::shared_ptr<BlockAhead>& ahead)
{
    const CBlockIndex* oldTip = chainActive.Tip();
    const CBlockIndex* fork = chainActive.FindFork(target);
    const bool disconnects = oldTip != fork;
    while (chainActive.Tip() != fork) {
        if (!DisconnectTip(state, params.GetConsensus())) return false;
    }

    CBlockIndex* invalid = nullptr;
    while (chainActive.Tip() != target) {
        CBlockIndex* const index = target->GetAncestor(chainActive.Height() + 1);
        const std::shared_ptr<BlockAhead> own =
            std::exchange(ahead, ReadAhead(target, index->nHeight + 1));
        if (ConnectTip(state, params, index, index == target ? block : nullptr)) {
            setBlockIndexCandidates.erase(index->pprev);
            if (index == target || setBlockIndexCandidates.size() < MANY_CANDIDATES ||
                fCheckBlockIndex) {  // another thread's check may come between two steps
                PruneBlockIndexCandidates();
            }
            if (!oldTip || HasMoreChain(index, oldTip)) break;
            continue;
        }
        if (!state.IsInvalid()) return false;
        if (!state.IsObjection()) invalid = index;
        state = CValidationState();
        target = nullptr;
        PruneBlockIndexCandidates();
        break;
    }

    if (disconnects) RepairMempool();
    mempool.check(*pcoinsTip);
    if (invalid)
        CheckForkWarningConditionsOnNewFork(invalid);
    else
        CheckForkWarningConditions();
    return true;
}

// A node that went on would stay below the block for good.
bool AbortOverDamage(CValidationState& state, const CBlockIndex* index)
{
    return AbortWithFatalError(
        state, "Failed to read block",
        tinyformat::format(_("Error: Block %d on the disk is damaged or cannot be read. If the "
                             "next start says so, too, restart with -reindex to repair the block "
                             "files."),
                           index->nHeight));
}

// What the log says of a block.
std::string Describe(const CBlockIndex& index)
{
    return tinyformat::format("%s  height=%d  log2_work=%.8g  date=%s",
                              index.GetBlockHash().ToString(), index.nHeight,
                              std::log2(index.GetChainWork().getdouble()),
                              DateTimeStrFormat("%Y-%m-%d %H:%M:%S", index.GetBlockTime()));
}
}  // namespace

bool ActivateBestChain(CValidationState& state, const CChainParams& params, const CBlock* block)
{
    CBlockIndex* target = nullptr;
    std::shared_ptr<BlockAhead> ahead;
    for (bool moved = false;; moved = true) {
        boost::this_thread::interruption_point();
        if (ShutdownRequested()) {
            LOCK(cs_main);
            PruneBlockIndexCandidates();
            break;
        }

        {
            LOCK(cs_main);
            const CBlockIndex* oldTip = chainActive.Tip();
            // Nobody sees a chain that is worse than before because a block on a better one was
            // refused.
            do {
                // Another thread may have found a better chain since the last step, or have
                // invalidated this one.
                if (!target || chainActive.Tip() == target ||
                    !setBlockIndexCandidates.contains(target) ||
                    chainActive.FindFork(target) != chainActive.Tip()) {
                    target = FindMostWorkChain();
                }
                if (!target) break;
                const bool given = block && block->GetHash() == target->GetBlockHash();
                if (!AdvanceActiveChain(state, params, target, given ? block : nullptr, ahead)) {
                    return false;
                }
            } while (chainActive.Tip() == oldTip ||
                     (oldTip && HasMoreChain(oldTip, chainActive.Tip())));
            const CBlockIndex* newTip = chainActive.Tip();
            if (newTip == oldTip) {
                TellOwner();
                if (!moved) return true;
                break;
            }
            const CBlockIndex* fork = oldTip ? chainActive.FindFork(oldTip) : nullptr;
            if (fork) NoteReplacedBlocks(fork->nHeight, oldTip->nHeight - fork->nHeight);
            AddNews([newTip, fork, initialDownload = IsInitialBlockDownload()] {
                GetMainSignals().UpdatedBlockTip(newTip, fork, initialDownload);
                if (fork != newTip) uiInterface.NotifyBlockTip(initialDownload, newTip);
            });
        }
        TellNews();
    }

    CheckBlockIndex(params.GetConsensus());
    return FlushStateToDisk(state, FLUSH_MODE_PERIODIC);
}

CBlockIndex* FindMostWorkChain()
{
    std::vector<CBlockIndex*> ends;
    std::vector<std::pair<CBlockIndex*, CBlockIndex*>> unusable;
    std::unordered_set<const CBlockIndex*> inner;  // what usable blocks stand on
    // The newest first, so that a branch is mostly looked at once, from its end.
    for (auto it = setBlockIndexCandidates.rbegin(); it != setBlockIndexCandidates.rend(); ++it) {
        CBlockIndex* candidate = *it;
        if (chainActive.Contains(candidate)) continue;
        const bool isEnd = !inner.contains(candidate);
        if (CBlockIndex* index = isEnd ? FindUnusable(candidate) : nullptr) {
            unusable.emplace_back(candidate, index);
            continue;
        }
        inner.insert(candidate->pprev);
        if (isEnd) ends.push_back(candidate);
    }
    for (const auto& [candidate, index] : unusable) GiveUpCandidate(candidate, index);
    CBlockIndex* best = ChooseTip(ends);
    return best == chainActive.Tip() ? nullptr : best;
}

bool ConnectTip(CValidationState& state, const CChainParams& params, CBlockIndex* index,
                const CBlock* block)
{
    assert(index->pprev == chainActive.Tip());
    const int64_t start = GetSteadyMicros();
    CBlock stored;
    const std::shared_ptr<BlockAhead> ahead =
        block ? nullptr : BlockAhead::Find(index->GetBlockHash());
    const std::shared_ptr<const CBlock> ready = ahead ? ahead->Take() : nullptr;
    if (ready) {
        block = ready.get();
    } else if (!block) {
        if (!ReadBlockFromDisk(stored, index, params.GetConsensus())) {
            return AbortOverDamage(state, index);
        }
        block = &stored;
    }
    int64_t time = LogPhase("  - Load block from disk: %.2fms [%.2fs]\n", start, nTimeRead);

    {
        CCoinsViewCache view(pcoinsTip.get());
        const bool connected = ConnectBlock(*block, state, index, view);
        if (!state.IsObjection()) GetMainSignals().BlockChecked(*block, state);
        if (!connected) {
            // It was sound when it came.
            if (state.MayBeCorrupted()) return AbortOverDamage(state, index);
            if (state.ProvesInvalid()) {
                index->nStatus |= BLOCK_FAILED_SELF;
                setChangedBlockIndex.insert(index);
                setBlockIndexCandidates.erase(index);
                InvalidChainFound(index);
            }
            return LogPrintError("ConnectTip(): ConnectBlock %s failed",
                                 index->GetBlockHash().ToString());
        }
        time = LogPhase("  - Connect total: %.2fms [%.2fs]\n", time, nTimeConnect);
        const bool flushed = view.Flush();
        assert(flushed);
    }
    time = LogPhase("  - Flush: %.2fms [%.2fs]\n", time, nTimeFlush);

    std::vector<CTransactionPtr> conflicts;
    mempool.removeForBlock(block->vtx, index->nHeight, conflicts, !IsInitialBlockDownload());
    UpdateTip(index);
    NoteConnected(*index);
    ReviewMempool(mempool, block);
    SelectProducers(*index);

    for (const CTransactionPtr& tx : conflicts) GetMainSignals().SyncTransaction(*tx, nullptr);
    for (const CTransaction& tx : block->vtx) GetMainSignals().SyncTransaction(tx, block);
    time = LogPhase("  - Connect postprocess: %.2fms [%.2fs]\n", time, nTimePostConnect);
    // Goes last: on a full disk the tip still has to agree with the coins, until the node has
    // ended.
    const bool written = FlushStateToDisk(state, FLUSH_MODE_IF_NEEDED);
    LogPhase("  - Writing chainstate: %.2fms [%.2fs]\n", time, nTimeChainState);
    LogPhase("- Connect block: %.2fms [%.2fs]\n", start, nTimeTotal);
    return written;
}

bool DisconnectTip(CValidationState& state, const Consensus::Params& params)
{
    CBlockIndex* index = chainActive.Tip();
    assert(index);
    CBlock block;
    if (!ReadBlockFromDisk(block, index, params)) return AbortOverDamage(state, index);

    const int64_t start = GetSteadyMicros();
    {
        CCoinsViewCache view(pcoinsTip.get());
        if (!DisconnectBlock(block, state, index, view)) {
            LogPrintError("DisconnectTip(): DisconnectBlock %s failed",
                          index->GetBlockHash().ToString());
            // A node that went on would stay on a chain that is worse than its own best one.
            return AbortWithFatalError(state, "Failed to disconnect block");
        }
        const bool flushed = view.Flush();
        assert(flushed);
    }
    LogPrintCategory("bench", "- Disconnect block: %.2fms\n", (GetSteadyMicros() - start) * 0.001);
    // The pool judges the returning transactions by the tip.
    UpdateTip(index->pprev);
    setBlockIndexCandidates.insert({index, index->pprev});
    if (!FlushStateToDisk(state, FLUSH_MODE_IF_NEEDED)) return false;

    std::vector<uint256> returned;
    for (const CTransaction& tx : block.vtx) {
        CValidationState ignored;
        if (tx.IsCoinBase() || !AcceptToMemoryPool(mempool, ignored, tx, false, nullptr, true)) {
            std::vector<CTransactionPtr> removed;
            mempool.remove(tx, removed, true);
        } else if (mempool.exists(tx.GetHash())) {
            returned.push_back(tx.GetHash());
        }
    }
    mempool.UpdateTransactionsFromBlock(returned);
    // The pool has told of those that it took back.
    for (const CTransaction& tx : block.vtx) {
        if (!mempool.exists(tx.GetHash())) GetMainSignals().SyncTransaction(tx, nullptr);
    }
    // The way back can be long. What only finds no room now keeps its lock.
    LimitMempoolSize(mempool, GetMaxMempoolBytes(), GetMempoolExpirySeconds());
    return true;
}

void PruneBlockIndexCandidates()
{
    CBlockIndex* tip = chainActive.Tip();
    if (!tip) return;
    std::erase_if(setBlockIndexCandidates,
                  [](const CBlockIndex* index) { return !MayBecomeTip(*index); });
    setBlockIndexCandidates.insert(tip);
}

void InvalidChainFound(CBlockIndex* index)
{
    if (!pindexBestInvalidBlock || HasMoreChain(index, pindexBestInvalidBlock)) {
        pindexBestInvalidBlock = index;
    }
    const CBlockIndex* tip = chainActive.Tip();
    assert(tip);
    LogPrintMessage("%s: invalid block=%s\n", "InvalidChainFound", Describe(*index));
    LogPrintMessage("%s:  current best=%s\n", "InvalidChainFound", Describe(*tip));
    CheckForkWarningConditions();
}

void RepairMempool()
{
    mempool.removeForReorg(*pcoinsTip, chainActive.Height() + 1, STANDARD_LOCKTIME_VERIFY_FLAGS);
    ReviewMempool(mempool);
    LimitMempoolSize(mempool, GetMaxMempoolBytes(), GetMempoolExpirySeconds());
}
