// Whose turn it is: a question to the chain. A loop follows from the block after which it was
// selected, from the masternode list and from the spork; what a node has lived through does not
// matter. What was worked out is kept, so that the list counts as it was then.
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/sporkhooks.h"
#include "jpos/selection.h"
#include "util/log.h"
#include "util/time.h"

#include <algorithm>
#include <climits>
#include <map>

namespace
{
constexpr size_t KEPT_LOOPS = 1000;

// To work out who was paid so far below the tip takes long. No branch wins there by its turns.
constexpr int MAX_DEPTH = 100;

// What a loop follows from, but for the masternode list.
struct Occasion {
    const CBlockIndex* block;  // the last one before the loop
    int64_t time;
    int timeouts;
    SPORK_SELECT_LOOP kind = SELECT_GENERAL;
    int seats = g_nMasternodeJPosCount;

    auto operator<=>(const Occasion&) const = default;
};

// Guarded by cs_main.
std::map<Occasion, JposLoop> loops;
int64_t firstSelectionTime = 0;

// How often the wait for a block on this one had run out by then.
int CountTimeouts(const CBlockIndex& block, int64_t until)
{
    const int64_t elapsed = until - block.GetBlockTime();
    if (block.nHeight + 1 < g_nStartJPOSHeight || elapsed <= g_nMinerBlockTimeout) return 0;
    return std::min<int64_t>(elapsed / g_nMinerBlockTimeout, INT_MAX / g_nTimeoutPushForwardHeight);
}

// The last occasion for a new loop: a timeout, the spork if it was signed at the height that it
// names, or a height divisible by the seats.
Occasion FindOccasion(const CBlockIndex& prev, int64_t time)
{
    int sporkHeight, officialSeats;
    const bool hasSpork =
        IsSporkActive(SPORK_6_JPOS_ENABLED) &&
        SplitJposSpork(GetSporkValue(SPORK_6_JPOS_ENABLED), sporkHeight, officialSeats);
    const int64_t signedAt = GetSporkTime(SPORK_6_JPOS_ENABLED);
    const auto withSpork = [&](Occasion occasion) {
        if (hasSpork && signedAt <= occasion.time && occasion.block->nHeight + 1 >= sporkHeight) {
            occasion.kind = SELECT_OFFICIAL;
            occasion.seats = officialSeats;
        }
        return occasion;
    };

    for (const CBlockIndex* block = &prev;; block = block->pprev) {
        const int64_t start = block->GetBlockTime();
        const int timeouts = CountTimeouts(*block, time);
        const int64_t timedOut = start + int64_t{timeouts} * g_nMinerBlockTimeout;
        if (hasSpork && block->nHeight == sporkHeight && signedAt >= timedOut && signedAt <= time) {
            return withSpork({block, signedAt, timeouts});
        }
        if (timeouts >= g_nMaxTimeoutCount && !Params().OfficialMasternodes().empty()) {
            return {block, timedOut, timeouts, SELECT_OFFICIAL_AFTER_TIMEOUTS};
        }
        if (timeouts > 0) return withSpork({block, timedOut, timeouts});
        if (block->nHeight % g_nMasternodeJPosCount == 0) {
            return withSpork({block, start, CountTimeouts(*block->pprev, start)});
        }
        time = start;
    }
}

bool IsInGracePeriod()
{
    const int64_t grace = g_nAllowMasterNodeSyncErrorTime;
    if (grace == 0) return false;
    if (firstSelectionTime == 0) firstSelectionTime = GetTime();
    return GetTime() - firstSelectionTime <= grace;
}

JposLoop Select(const Occasion& occasion)
{
    const int height = occasion.block->nHeight;
    if (!HasPayeeHistory(height)) return {};
    int forwardHeight, scoreHeight;
    updateForwardHeightAndScoreHeight(height, occasion.timeouts, forwardHeight, scoreHeight);
    LogPrintMessage("JPOS_Info:--------------------------------------------------------\n");
    LogPrintMessage(
        "JPOS_Message:start select masternode,nCurrHeight:%d,fTimeoutReselect:%s,"
        "g_nTimeoutCount:%d.\n",
        height, occasion.timeouts > 0 ? "true" : "false", occasion.timeouts);

    JposSelection selection{height, occasion.block->GetAncestor(scoreHeight)->nTime,
                            GetFullMasternodeData(*occasion.block)};
    JposLoop& loop = selection.loop;
    loop.nStartTimeMS = occasion.block->GetAncestor(forwardHeight)->GetBlockTime() * 1000;
    loop.nPushForwardTime = (height - forwardHeight) * Params().GetConsensus().nJposBlockSpacing;
    SelectMasterNodeByPayee(occasion.seats, occasion.kind, selection);
    if (occasion.seats < g_nMasternodeJPosCount && loop.nResult > 0) {
        SelectMasterNodeByPayee(g_nMasternodeJPosCount - occasion.seats, SELECT_BESIDE_OFFICIAL,
                                selection);
    }
    return loop;
}
}  // namespace

JposLoop GetLoop(const CBlockIndex& prev, int64_t time)
{
    if (prev.nHeight + 1 < g_nStartJPOSHeight || !IsFullySynced() || IsInGracePeriod()) return {};
    const Occasion occasion = FindOccasion(prev, time);
    if (const auto known = loops.find(occasion); known != loops.end()) return known->second;
    const int depth = chainActive.Height() - chainActive.FindFork(occasion.block)->nHeight;
    if (depth > MAX_DEPTH || occasion.block->nChainTx == 0) {
        return {.nResult = g_nSelectMasterNodeFail};
    }
    if (loops.size() >= KEPT_LOOPS) loops.clear();
    return loops[occasion] = Select(occasion);
}

bool HasLoop(const CBlockIndex& prev, int64_t time)
{
    return loops.contains(FindOccasion(prev, time));
}

JposLoop GetCurrentLoop()
{
    LOCK(cs_main);
    const CBlockIndex* tip = chainActive.Tip();
    return tip ? GetLoop(*tip, GetTime()) : JposLoop();
}

void ForgetLoops()
{
    loops.clear();
    firstSelectionTime = 0;
}
