#include "validation/turn.h"

#include "chain/chain.h"
#include "chain/syncstate.h"
#include "consensus/heights.h"
#include "primitives/block.h"
#include "util/time.h"
#include "validation/globals.h"
#include "validation/jpos_check.h"
#include "validation/producers.h"

#include <algorithm>
#include <atomic>
#include <map>

namespace
{
constexpr int64_t REFUSAL_SECONDS = 30;

// Blocks that have passed and were not connected yet.
std::set<const CBlockIndex*> passed;

// When each block was refused, and what tip and loop were then.
std::map<const CBlockIndex*, int64_t> refusals;
const CBlockIndex* refusalTip = nullptr;
JposLoop refusalLoop;
std::atomic<bool> storedBlockRefused{false};

void DropOldRefusals()
{
    if (refusals.empty()) return;
    if (refusalTip != chainActive.Tip() || refusalLoop != GetCurrentLoop()) refusals.clear();
    const int64_t now = GetTime();
    std::erase_if(refusals,
                  [now](const auto& refusal) { return now - refusal.second >= REFUSAL_SECONDS; });
}

bool AskAndNoteRefusal(const CBlock& block, CValidationState& state, const CBlockIndex& index)
{
    refusals.erase(&index);
    if (CheckTurn(block, state, *index.pprev)) return true;
    DropOldRefusals();
    refusals[&index] = GetTime();
    refusalTip = chainActive.Tip();
    refusalLoop = GetCurrentLoop();
    return false;
}

bool NeedsTurn(const CBlockIndex& index)
{
    return index.nHeight >= g_nStartJPOSHeight && !WasConnected(index);
}
}  // namespace

bool IsAheadOfTip(const CBlockIndex& index)
{
    const CBlockIndex* tip = chainActive.Tip();
    return !tip || (&index != tip && index.GetAncestor(tip->nHeight) == tip);
}

bool CheckTurn(const CBlock& block, CValidationState& state, const CBlockIndex& prev)
{
    const int height = prev.nHeight + 1;
    if (height < g_nStartJPOSHeight || !IsFullySynced() ||
        IsMissedBlock(*chainActive.Tip(), block.nTime)) {
        return true;
    }
    // The block that ends a standstill may be quicker than the reselection thread.
    ReselectIfDue();
    return CheckProducer(block, state, height, GetLoopForHeight(height));
}

bool CheckTurnOnArrival(const CBlock& block, CValidationState& state, const CBlockIndex& index)
{
    if (!NeedsTurn(index) || IsAheadOfTip(*index.pprev)) return true;
    if (!AskAndNoteRefusal(block, state, index)) return false;
    passed.insert(&index);
    return true;
}

bool CheckTurnOnConnection(const CBlock& block, CValidationState& state, const CBlockIndex& index)
{
    if (passed.erase(&index) || !NeedsTurn(index) || AskAndNoteRefusal(block, state, index)) {
        return true;
    }
    storedBlockRefused = true;
    return false;
}

std::set<const CBlockIndex*> GetBlocksOutOfTurn()
{
    DropOldRefusals();
    std::set<const CBlockIndex*> blocks;
    for (const auto& [index, time] : refusals) blocks.insert(index);
    return blocks;
}

bool TakeStoredBlockRetry()
{
    if (!storedBlockRefused) return false;
    LOCK(cs_main);
    const auto isStored = [](const CBlockIndex* index) { return index->nStatus & BLOCK_HAVE_DATA; };
    return std::ranges::none_of(GetBlocksOutOfTurn(), isStored) &&
           storedBlockRefused.exchange(false);
}

void ForgetTurns()
{
    passed.clear();
    refusals.clear();
    storedBlockRefused = false;
}
