#include "jpos/turns.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "consensus/sporkhooks.h"
#include "masternode/list.h"
#include "primitives/block.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/loophooks.h"

#include <algorithm>
#include <climits>
#include <utility>

JposTurns jposTurns;

namespace
{
// More than all branches together can have on which turns are judged.
constexpr size_t KEPT_LOOPS = 3000;

// A change of the masternode list counts after so long. Each makes the loops that are needed be
// selected anew, and any number of masternodes could cause some.
constexpr int64_t LIST_SECONDS = 5;

// How often the wait for a block on this one had run out by then.
int CountTimeouts(const CBlockIndex& block, int64_t until)
{
    const int64_t elapsed = until - block.GetBlockTime();
    if (block.nHeight + 1 < g_nStartJPOSHeight || elapsed <= g_nMinerBlockTimeout) return 0;
    return std::min<int64_t>(elapsed / g_nMinerBlockTimeout, INT_MAX / g_nTimeoutPushForwardHeight);
}

// The last occasion for a new loop: a timeout, the spork if it was signed at the height that it
// names, or a height divisible by the seats.
LoopOccasion FindOccasion(const CBlockIndex& prev, int64_t time)
{
    int sporkHeight, officialSeats;
    const bool hasSpork =
        IsSporkActive(SPORK_6_JPOS_ENABLED) &&
        SplitJposSpork(GetSporkValue(SPORK_6_JPOS_ENABLED), sporkHeight, officialSeats);
    const int64_t signedAt = GetSporkTime(SPORK_6_JPOS_ENABLED);
    const auto withSpork = [&](LoopOccasion occasion) {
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
}  // namespace

bool JposTurns::IsInGracePeriod()
{
    const int64_t grace = g_nAllowMasterNodeSyncErrorTime;
    if (grace == 0) return false;
    if (firstSelectionTime == 0) firstSelectionTime = GetSteadyTime();
    return GetSteadyTime() - firstSelectionTime <= grace;
}

// A list may be empty for a while after the synchronisation, if it came from a peer on another
// chain.
bool JposTurns::HasMasternodeData()
{
    return IsFullySynced() && mnodeman.size() > 0 && !IsInGracePeriod();
}

// All nodes soon have the same list, but each change reaches them at different times. So nothing
// that was worked out from an earlier one may last.
void JposTurns::FollowList()
{
    const int64_t now = GetSteadyTime();
    if (now - listTime < LIST_SECONDS) return;
    const int64_t changes = mnodeman.CountChanges();
    if (std::exchange(listChanges, changes) == changes) return;
    listTime = now;
    loops.clear();
    listedKeys.clear();
    mnodeman.ForEachMasternode([this](const CMasternode& mn) {
        listedKeys.emplace(mn.pubKeyMasternode.GetID(), mn.vin.prevout);
    });
}

bool JposTurns::HasVote(const CKeyID& key, const CBlockIndex& fork)
{
    FollowList();
    // Else nobody has a vote against a miner who leaves the chain just before the first turn.
    const int height = std::max(fork.nHeight, g_nStartJPOSHeight - 1);
    const auto [first, last] = listedKeys.equal_range(key);
    return std::any_of(first, last, [&](const auto& listed) {
        int locked;
        return CMasternode::CheckCollateral(listed.second, locked, height) ==
                   CMasternode::COLLATERAL_OK &&
               locked <= height &&
               getCanbeSelectTime({"", "", locked}, height) >
                   unsigned(g_nMasternodeCanBeSelectedTime);
    });
}

JposLoop JposTurns::GetLoop(const CBlockIndex& prev, int64_t time)
{
    if (prev.nHeight + 1 < g_nStartJPOSHeight || !HasMasternodeData()) return {};
    FollowList();
    const LoopOccasion occasion = FindOccasion(prev, time);
    if (const auto known = loops.find(occasion); known != loops.end()) return known->second;
    if (loops.size() >= KEPT_LOOPS) {
        const auto startOf = [](const auto& loop) { return loop.first.time; };
        loops.erase(std::ranges::min_element(loops, {}, startOf));
    }
    return loops[occasion] = SelectLoop(occasion);
}

// Its signer may have the slot by the list of others, who lack what this node has heard.
void JposTurns::TellWhoseTurnItWas(const CBlockIndex& prev, int64_t time) const
{
    const auto loop = loops.find(FindOccasion(prev, time));
    if (loop == loops.end() || loop->second.producers.empty()) return;
    const int seat = loop->second.SeatOf(loop->second.SlotAt(time));
    if (seat >= 0) mnodeman.TellAgain(loop->second.producers[seat].collateral);
}

const char* JposTurns::FindFault(const CKeyID& signer, const CBlockHeader& header,
                                 const CBlockIndex& prev)
{
    const char* fault = Judge(signer, header, prev);
    if (fault) TellWhoseTurnItWas(prev, header.nTime);
    return fault;
}

const char* JposTurns::Judge(const CKeyID& signer, const CBlockHeader& header,
                             const CBlockIndex& prev)
{
    // Beside the tip anybody could have any number of loops selected.
    if (&prev != chainActive.Tip()) {
        const int depth = chainActive.Height() - chainActive.FindFork(&prev)->nHeight;
        if (depth > TURN_DEPTH || prev.nChainTx == 0) return "too-deep";
        FollowList();
        if (!listedKeys.contains(signer)) return "unknown-signer";
    }
    const JposLoop loop = GetLoop(prev, header.nTime);
    // A slot gives one block. After a second one the next producer could not keep the distance.
    if (!loop.producers.empty() && loop.SlotAt(prev.nTime) == loop.SlotAt(header.nTime) &&
        FindOccasion(prev, header.nTime).block != &prev) {
        return "bad-index";
    }
    const int height = prev.nHeight + 1;
    const int64_t time = header.nTime;
    const char* fault = loop.FindFault(signer, header, height);
    if (fault || loop.producers.empty()) return fault;
    if (HasExactRules(height) && time != FindBlockTime(prev, time)) return "bad-time";

    constexpr const char* DATE = "%Y-%m-%d %H:%M:%S";
    const int seat = loop.SeatOf(loop.SlotAt(time));
    const int64_t start = loop.nStartTimeMS / 1000;
    LogPrintMessage(
        "JPOS_Message:check jpos block succ,height:%d,index:%d,ip:%s,blockTime:%lld(%s),"
        "nStartNewLoopTime:%lld(%s),mnSize:%d,nPushForwardTime:%d,strKeyID:%s\n",
        height, seat, loop.producers[seat].strAddress, time, DateTimeStrFormat(DATE, time), start,
        DateTimeStrFormat(DATE, start), loop.producers.size(), loop.nPushForwardTime,
        signer.ToString());
    return nullptr;
}

int64_t JposTurns::FindBlockTime(const CBlockIndex& prev, int64_t now)
{
    const JposLoop loop = GetLoop(prev, now);
    int64_t time = loop.SlotStartMS(loop.SlotAt(now)) / 1000;
    if (prev.nHeight >= g_nStartJPOSHeight) {
        time = std::max(time, prev.GetBlockTime() + g_nAdjacentBlockInterval);
    }
    // After a timeout the loop begins in the midst of a slot.
    while (time < now && FindOccasion(prev, time) != FindOccasion(prev, now)) ++time;
    return time;
}

void JposTurns::Clear()
{
    loops.clear();
    firstSelectionTime = 0;
    listChanges = -1;
    listTime = 0;
}

JposLoop GetCurrentLoop()
{
    LOCK(cs_main);
    const CBlockIndex* tip = chainActive.Tip();
    return tip ? jposTurns.GetLoop(*tip, GetTime()) : JposLoop();
}
