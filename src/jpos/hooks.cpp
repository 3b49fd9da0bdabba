// The answers to validation: the loops in force, and the occasions for a new one.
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
#include <optional>
#include <utility>

namespace
{
// All guarded by cs_main.
// The loop that the last regular selection replaced.
JposLoop previousLoop;
// While a loop that was selected for a timeout is in force: the one before it.
std::optional<JposLoop> interruptedLoop;
// The tip that the last timeout was counted at, and the count that was last logged as too early.
const CBlockIndex* timedOutTip = nullptr;
int nLoggedTimeoutCount = -1;

enum class Occasion { NEW_TIP, TIMEOUT, SPORK };

bool HasTimedOut(const CBlockIndex& tip, int64_t now)
{
    return now - tip.GetBlockTime() > g_nMinerBlockTimeout;
}

void PutInForce(JposLoop loop)
{
    LOCK(cs_jpos);
    g_vecResultMasternodes = std::move(loop.producers);
    g_nStartNewLoopTimeMS = loop.nStartTimeMS;
    g_nPushForwardTime = loop.nPushForwardTime;
    g_nSelectMasterNodeRet = loop.nResult;
    g_nJposGeneratedIndex = NOTHING_GENERATED;
    g_nTimeoutCount = 0;
    timedOutTip = nullptr;
    interruptedLoop.reset();
}

// Whether the chain stood still after the tip that the last timeout was counted at. If not, this
// node's clock had run ahead, or its line was down.
bool WasRealTimeout(const CBlockIndex& tip)
{
    const CBlockIndex* next = timedOutTip ? tip.GetAncestor(timedOutTip->nHeight + 1) : nullptr;
    return next && next->pprev == timedOutTip && HasTimedOut(*timedOutTip, next->GetBlockTime());
}

void EndTimeout(const CBlockIndex& tip)
{
    UpdateGlobalTimeoutCount(0);
    if (!interruptedLoop) return;
    // A network that was restarted as a whole has no other loop.
    if (interruptedLoop->producers.empty() && WasRealTimeout(tip)) return;
    LogPrintMessage("JPOS_Message:the timeout is over,back to the loop before\n");
    PutInForce(*interruptedLoop);
}

struct JposSpork {
    int height;
    int officialSeats;
};

std::optional<JposSpork> GetActiveSpork()
{
    JposSpork spork;
    if (IsSporkActive(SPORK_6_JPOS_ENABLED) &&
        SplitJposSpork(GetSporkValue(SPORK_6_JPOS_ENABLED), spork.height, spork.officialSeats)) {
        return spork;
    }
    return std::nullopt;
}

bool CheckOfficialSeats(int seats, int height, Occasion occasion)
{
    if (seats >= 1 && seats <= g_nMasternodeJPosCount) return true;
    const char* start =
        occasion == Occasion::NEW_TIP
            ? "ConnectTip() nOfficialMasterNodeCount is error,pindexNew->nHeight"
        : occasion == Occasion::TIMEOUT
            ? "ThreadJPOSAutoReselect() nOfficialMasterNodeCount is error,nNewBlockHeight"
            : "SelectMasterNodeForSpork() nOfficialMasterNodeCount is error,height";
    LogPrintMessage("JPOS_Warning: %s:%d, nOfficialMasterNodeCount:%d, g_nMasternodeJPosCount:%d\n",
                    start, height, seats, g_nMasternodeJPosCount);
    return false;
}

bool IsInGracePeriod(int height, int forwardHeight)
{
    const int64_t now = GetTime();
    const int64_t grace = g_nAllowMasterNodeSyncErrorTime;
    if (grace == 0 || now - g_nFirstSelectMasterNodeTime > grace) return false;
    LogPrintMessage(
        "JPOS_Warning:Does not satisfy the condition of selecting the master "
        "node,height:%d,connect new block:%d,nCurrentTime:%lld,"
        "g_nFirstSelectMasterNodeTime:%lld,g_nAllowMasterNodeSyncErrorTime:%lld\n",
        forwardHeight, height, now, g_nFirstSelectMasterNodeTime, grace);
    return true;
}

// Runs the passes that the spork and the timeouts ask for, and publishes what they found. False
// when they decided nothing.
bool SelectLoop(const CBlockIndex& tip, Occasion occasion)
{
    const int height = tip.nHeight;
    int forwardHeight, scoreHeight;
    updateForwardHeightAndScoreHeight(height, forwardHeight, scoreHeight);
    JposSelection selection;
    selection.fTimeoutReselect = occasion == Occasion::TIMEOUT;
    const auto pass = [&](int seats, SPORK_SELECT_LOOP kind) {
        SelectMasterNodeByPayee(height, tip.GetAncestor(forwardHeight)->nTime,
                                tip.GetAncestor(scoreHeight)->nTime, seats, kind,
                                occasion != Occasion::NEW_TIP, selection);
    };
    if (occasion == Occasion::TIMEOUT) {
        LogPrintMessage(
            "JPOS_Warning:timeout reselect masternode,nTimeoutRet:%d bigger than nTimeout:%d,"
            "currTime:%d,g_nTimeoutCount:%d,heightIndex:%d,nScoreHeight:%d\n",
            GetTime() - tip.GetBlockTime(), g_nMinerBlockTimeout, GetTime(), GetTimeoutCount(),
            forwardHeight, scoreHeight);
    }

    const std::optional<JposSpork> spork = GetActiveSpork();
    if (occasion == Occasion::TIMEOUT && GetTimeoutCount() >= g_nMaxTimeoutCount &&
        !Params().OfficialMasternodes().empty()) {
        pass(g_nMasternodeJPosCount, SELECT_OFFICIAL_AFTER_TIMEOUTS);
    } else if (spork && height + 1 >= spork->height) {
        const int seats = spork->officialSeats;
        if (occasion == Occasion::TIMEOUT) {
            LogPrintMessage(
                "JPOS_Message: ThreadJPOSAutoReselect() strHeight:%d---strOfficialMasterNodeCount:"
                "%d---nHeight:%d--nOfficialMasterNodeCount:%d--nNewBlockHeight:%d\n",
                spork->height, seats, spork->height, seats, height + 1);
        }
        if (!CheckOfficialSeats(seats, height, occasion)) return false;
        pass(seats, SELECT_OFFICIAL);
        if (seats < g_nMasternodeJPosCount && selection.nResult > 0) {
            pass(g_nMasternodeJPosCount - seats, SELECT_BESIDE_OFFICIAL);
        }
    } else if (occasion != Occasion::NEW_TIP || !IsInGracePeriod(height, forwardHeight)) {
        pass(g_nMasternodeJPosCount, SELECT_GENERAL);
    }
    UpdateMasternodeGlobalData(selection);
    return selection.nResult != g_nSelectGlobalDefaultValue;
}
}  // namespace

JposLoop GetCurrentLoop()
{
    LOCK(cs_jpos);
    return {g_vecResultMasternodes, g_nStartNewLoopTimeMS, g_nPushForwardTime,
            g_nSelectMasterNodeRet};
}

JposLoop GetLoopForHeight(int height)
{
    return height <= g_nLastSelectMasterNodeHeight ? previousLoop : GetCurrentLoop();
}

void SelectProducersForTip(const CBlockIndex* tip)
{
    JposLoop before = interruptedLoop.value_or(GetCurrentLoop());
    // Timeouts depend on each node's clock, so a regular loop does not.
    const int timeouts = GetTimeoutCount();
    UpdateGlobalTimeoutCount(0);
    if (SelectLoop(*tip, Occasion::NEW_TIP)) {
        previousLoop = std::move(before);
        interruptedLoop.reset();
        g_nLastSelectMasterNodeHeight = tip->nHeight;
    } else {
        UpdateGlobalTimeoutCount(timeouts);
    }
    // Not left to the reselection thread: the next block may come before its next look.
    if (!HasTimedOut(*tip, GetTime())) EndTimeout(*tip);
}

void UndoSelectionOfBlock(const CBlockIndex* disconnected)
{
    if (disconnected->nHeight != g_nLastSelectMasterNodeHeight) return;
    // The loop before the previous one is not known any more, so nobody is judged by it.
    PutInForce(std::exchange(previousLoop, {}));
    g_nLastSelectMasterNodeHeight = std::max(0, disconnected->nHeight - g_nMasternodeJPosCount);
}

bool ReselectIfDue()
{
    const CBlockIndex* tip = chainActive.Tip();
    if (!tip || tip->nHeight + 1 < g_nStartJPOSHeight) return false;
    const int64_t now = GetTime();
    if (!HasTimedOut(*tip, now)) {
        EndTimeout(*tip);
        return false;
    }
    // Without the list nobody can be selected; the timeout stays due until then.
    if (!IsFullySynced() && GetCurrentLoop().producers.empty()) return false;

    const int64_t elapsed = now - tip->GetBlockTime();
    const int count =
        std::min<int64_t>(elapsed / g_nMinerBlockTimeout, INT_MAX / g_nTimeoutPushForwardHeight);
    if (tip == timedOutTip && count <= GetTimeoutCount()) {
        if (std::exchange(nLoggedTimeoutCount, count) != count) {
            LogPrintMessage(
                "JPOS_Warning:timeout reselect masternode,but the timeInterval is %d,need to wait "
                "a few seconds,nTimeoutCount:%d,g_nTimeoutCount:%d\n",
                elapsed, count, GetTimeoutCount());
        }
        return false;
    }
    UpdateGlobalTimeoutCount(count);
    timedOutTip = tip;
    if (!interruptedLoop) interruptedLoop = GetCurrentLoop();
    SelectLoop(*tip, Occasion::TIMEOUT);
    return true;
}

void SelectMasterNodeForSpork()
{
    LOCK(cs_main);
    const std::optional<JposSpork> spork = GetActiveSpork();
    if (!spork) return;
    LogPrintMessage(
        "JPOS_Message: SelectMasterNodeForSpork() strHeight:%d---strOfficialMasterNodeCount:%d---"
        "nHeight:%d--nOfficialMasterNodeCount:%d--chainActive.Height:%d\n",
        spork->height, spork->officialSeats, spork->height, spork->officialSeats,
        chainActive.Height());
    const CBlockIndex* tip = chainActive.Tip();
    if (!tip || tip->nHeight != spork->height) return;
    interruptedLoop.reset();
    SelectLoop(*tip, Occasion::SPORK);
}

void ForgetLoops()
{
    PutInForce({});
    previousLoop = {};
    g_nFirstSelectMasterNodeTime = 0;
    g_nLastSelectMasterNodeHeight = 0;
}
