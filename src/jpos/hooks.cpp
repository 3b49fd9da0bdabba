// Which loop answers for a block, and validation's questions about it. Loops that were worked out are
// kept, so that the masternode list counts as it was then.
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/sporkhooks.h"
#include "jpos/selection.h"
#include "masternode/list.h"
#include "primitives/block.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/loophooks.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <map>
#include <set>

namespace
{
// More than all branches together can have on which turns are judged.
constexpr size_t KEPT_LOOPS = 3000;

// To work out who was paid so far below the tip takes long. No branch wins there by its turns.
constexpr int MAX_DEPTH = 100;

constexpr int64_t LIST_SECONDS = 60;

// What a loop follows from, but for the masternode list.
struct Occasion {
    const CBlockIndex* block;  // the last one before the loop
    int64_t time;
    int timeouts;
    SPORK_SELECT_LOOP kind = SELECT_GENERAL;
    int seats = g_nMasternodeJPosCount;

    auto operator<=>(const Occasion&) const = default;
};

// All guarded by cs_main.
std::map<Occasion, JposLoop> loops;
int64_t firstSelectionTime = 0;
// The operating keys of all masternodes, and since when.
std::set<CKeyID> listedKeys;
int64_t listTime = 0;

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

// A list may be empty for a while after the synchronisation, if it came from a peer on another
// chain.
bool HasMasternodeData()
{
    return IsFullySynced() && mnodeman.size() > 0 && !IsInGracePeriod();
}

JposLoop Select(const Occasion& occasion)
{
    const int height = occasion.block->nHeight;
    if (!HasPayeeHistory(height)) return {};
    int forwardHeight, scoreHeight;
    updateForwardHeightAndScoreHeight(height, occasion.timeouts, forwardHeight, scoreHeight);
    const int pushForwardTime =
        (height - forwardHeight) * Params().GetConsensus().nJposBlockSpacing;
    LogPrintMessage(
        "JPOS_Message:forwardHeight:%d,scoreHeight:%d,nCurrBlockHeight:%d,g_nTimeoutCount:%d,"
        "g_nPushForwardTime:%d\n",
        forwardHeight, scoreHeight, height, occasion.timeouts, pushForwardTime);
    LogPrintMessage("JPOS_Info:--------------------------------------------------------\n");
    LogPrintMessage(
        "JPOS_Message:start select masternode,nCurrHeight:%d,fTimeoutReselect:%s,"
        "g_nTimeoutCount:%d.\n",
        height, occasion.timeouts > 0 ? "true" : "false", occasion.timeouts);

    JposSelection selection{height, occasion.block->GetAncestor(scoreHeight)->nTime,
                            GetFullMasternodeData(*occasion.block)};
    JposLoop& loop = selection.loop;
    loop.nStartTimeMS = occasion.block->GetAncestor(forwardHeight)->GetBlockTime() * 1000;
    loop.nPushForwardTime = pushForwardTime;
    SelectMasterNodeByPayee(occasion.seats, occasion.kind, selection);
    if (occasion.seats < g_nMasternodeJPosCount && loop.nResult > 0) {
        SelectMasterNodeByPayee(g_nMasternodeJPosCount - occasion.seats, SELECT_BESIDE_OFFICIAL,
                                selection);
    }
    return loop;
}
}  // namespace

bool IsListed(const CKeyID& key)
{
    const int64_t now = GetTime();
    if (std::abs(now - listTime) >= LIST_SECONDS) {
        listTime = now;
        listedKeys.clear();
        mnodeman.ForEachMasternode(
            [](const CMasternode& mn) { listedKeys.insert(mn.pubKeyMasternode.GetID()); });
    }
    return listedKeys.contains(key);
}

JposLoop GetLoop(const CBlockIndex& prev, int64_t time)
{
    if (prev.nHeight + 1 < g_nStartJPOSHeight || !HasMasternodeData()) return {};
    const Occasion occasion = FindOccasion(prev, time);
    if (const auto known = loops.find(occasion); known != loops.end()) return known->second;
    if (loops.size() >= KEPT_LOOPS) {
        const auto startOf = [](const auto& loop) { return loop.first.time; };
        loops.erase(std::ranges::min_element(loops, {}, startOf));
    }
    return loops[occasion] = Select(occasion);
}

JposLoop GetCurrentLoop()
{
    LOCK(cs_main);
    const CBlockIndex* tip = chainActive.Tip();
    return tip ? GetLoop(*tip, GetTime()) : JposLoop();
}

const char* FindTurnFault(const CKeyID& signer, const CBlockHeader& header, const CBlockIndex& prev)
{
    // Beside the tip anybody could have any number of loops selected.
    if (&prev != chainActive.Tip()) {
        const int depth = chainActive.Height() - chainActive.FindFork(&prev)->nHeight;
        if (depth > MAX_DEPTH || prev.nChainTx == 0) return "too-deep";
        if (!IsListed(signer)) return "unknown-signer";
    }
    const JposLoop loop = GetLoop(prev, header.nTime);
    // A slot gives one block. After a second one the next producer could not keep the distance.
    if (!loop.producers.empty() && loop.SlotAt(prev.nTime) == loop.SlotAt(header.nTime) &&
        FindOccasion(prev, header.nTime).block != &prev) {
        return "bad-index";
    }
    return loop.FindFault(signer, header, prev.nHeight + 1);
}

void SelectProducers(const CBlockIndex& tip)
{
    GetLoop(tip, tip.GetBlockTime());
}

void ForgetLoops()
{
    loops.clear();
    firstSelectionTime = 0;
    listedKeys.clear();
    listTime = 0;
}
