#include "messages/headersync.h"

#include <algorithm>
#include <limits>

#include "chain/chain.h"
#include "connections/connman.h"
#include "consensus/heights.h"
#include "messages/blocksync.h"
#include "messages/peerstate.h"
#include "net/timedata.h"
#include "primitives/block.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/choice.h"
#include "validation/globals.h"
#include "validation/reach.h"
#include "validation/tip.h"
#include "validation/warnings.h"

namespace
{
// Headers of this age, in seconds, count as caught up.
constexpr int64_t CAUGHT_UP_AGE = 6 * 60 * 60;
// Microseconds, for the answers and before the next question.
constexpr int64_t PATIENCE = 60 * 1000000;
// Enough for another peer to be asked first.
constexpr int64_t SHORT_BREAK = 1000000;
// A peer that means to answer has done so by then.
constexpr int64_t ANSWER_TIME = 5000000;
constexpr int64_t NEVER = std::numeric_limits<int64_t>::max();
constexpr int MAX_SILENCES = 8;

bool IsCaughtUp()
{
    return GetNewestHeaderTime() > GetAdjustedTime() - CAUGHT_UP_AGE;
}

bool HasOtherSource(const CNodeState& state)
{
    return nPreferredDownload - state.fPreferredDownload >= 1;
}

void EndQuestion(CNodeState& state)
{
    if (state.nHeadersDeadline == 0) return;
    state.nHeadersDeadline = 0;
    --nHeaderQuestions;
    state.fHeadersAsked = true;
    state.nNextHeadersTime = IsCaughtUp() ? NEVER : GetSteadyMicros() + PATIENCE;
}

void EndTurn(CNode& node, CNodeState& state)
{
    const bool delivering = state.nSilences == 0 && !IsCaughtUp();
    if (delivering && !HasOtherSource(state)) {
        state.nHeadersDeadline = GetSteadyMicros() + PATIENCE;
        return;
    }
    EndQuestion(state);
    if (delivering) state.nNextHeadersTime = GetSteadyMicros() + SHORT_BREAK;
    if (state.nSilences == 0) return;
    LogPrintCategory("net", "no headers from peer=%d, passing it over\n", node.id);
    if (state.nSilences < MAX_SILENCES || node.fWhitelisted || !HasOtherSource(state)) return;
    LogPrintMessage("Timeout downloading headers from peer=%d, disconnecting\n", node.id);
    node.fDisconnect = true;
}

// Inbound peers have no say in what is left to download, unless there are no others.
bool HasSay(const CNodeState& state)
{
    return state.fPreferredDownload || nPreferredDownload == 0;
}

// Blocks that are here already are no news, even when this node holds them back for a while.
bool DoPeersKnowMore()
{
    return std::ranges::any_of(GetNodeStates(), [](const auto& peer) {
        const CBlockIndex* best = peer.second.pindexBestKnownBlock;
        return HasSay(peer.second) && best && best->IsValid(BLOCK_VALID_TREE) &&
               best->nChainTx == 0 && MayWin(*best);
    });
}

// Once all peers that we chose ourselves were asked, only a better chain changes the answer.
void JudgePeers()
{
    // While the tip is recent this makes no difference.
    if (IsTipRecent() || DoPeersKnowMore()) return SetPeersKnowNoMore(false);
    bool fAllAsked = true;
    bool fEnded = false;
    for (const auto& [id, state] : GetNodeStates()) {
        fAllAsked &= state.fHeadersAsked || !state.fPreferredDownload;
        fEnded |= state.fHeadersEnded && HasSay(state);
    }
    if (fAllAsked && fEnded) SetPeersKnowNoMore(true);
}
}  // namespace

const CBlockIndex* GetBestHeader()
{
    CBlockIndex* tip = chainActive.Tip();
    if (!pindexBestHeader || (tip && pindexBestHeader->nHeight >= g_nStartJPOSHeight &&
                              pindexBestHeader->nTime < tip->nTime)) {
        pindexBestHeader = tip;
    }
    return pindexBestHeader;
}

int64_t GetNewestHeaderTime()
{
    const CBlockIndex* best = GetBestHeader();
    return std::max(nNewestHeaderTime, best ? best->GetBlockTime() : 0);
}

void PushGetHeaders(CNode* pnode, CConnman& connman, const CBlockIndex* from,
                    const uint256& hashStop)
{
    GetNodeState(pnode->id).nHeadersAskedTime = GetSteadyMicros();
    connman.PushMessageWithVersionAndFlag(pnode, 0, 0, NetMsgType::GETHEADERS,
                                          chainActive.GetLocator(from), hashStop);
}

void AskForHeaders(CNode& to, CConnman& connman, bool fMayFetch)
{
    CNodeState& state = GetNodeState(to.id);
    const int64_t now = GetSteadyMicros();
    if (state.nHeadersDeadline != 0 && now > state.nHeadersDeadline) EndTurn(to, state);
    if (!fImporting && !fReindex) JudgePeers();
    if (to.fDisconnect || to.fClient || fImporting || fReindex) return;
    if (state.nHeadersDeadline != 0 || now < state.nNextHeadersTime) return;
    if (!(nHeaderQuestions == 0 && fMayFetch) && !IsCaughtUp()) return;

    ++nHeaderQuestions;
    ++state.nSilences;
    state.nHeadersDeadline = now + PATIENCE;
    // From the parent on, so that a peer on the same chain has something to answer.
    const CBlockIndex* start = GetBestHeader();
    if (start->pprev) start = start->pprev;
    LogPrintCategory("net", "initial getheaders (%d) to peer=%d (startheight:%d)\n", start->nHeight,
                     to.id, to.nStartingHeight.load());
    PushGetHeaders(&to, connman, start, uint256());
}

void TakeHeaderAnswer(CNode& from, bool fEnd)
{
    CNodeState& state = GetNodeState(from.id);
    state.nSilences = 0;
    state.fHeadersEnded = fEnd;
    if (!fEnd) return;
    EndQuestion(state);
    // The network's chain is known to be longer.
    if (HasMinimumWork(*GetBestHeader()) || from.fWhitelisted || !HasOtherSource(state)) return;
    LogPrintMessage("peer=%d has too few headers for a first download, disconnecting\n", from.id);
    from.fDisconnect = true;
}

void NoteFork(const CNode& from, const CBlockIndex* last, bool fRefused)
{
    const CBlockIndex* fork = chainActive.FindFork(last);
    const bool isFar = fork && (fork->nHeight <= GetFinalHeight() || !HasWayBackTo(*fork)) &&
                       (fRefused || fork != last);
    GetNodeState(from.id).pindexFarFork = isFar ? fork : nullptr;
    int balance = 0;
    for (const auto& [id, state] : GetNodeStates()) {
        if (!HasSay(state) || !state.pindexBestKnownBlock) continue;
        balance += state.pindexFarFork ? 1 : -1;
        if (state.pindexFarFork) fork = state.pindexFarFork;
    }
    NoteFarBranch(balance > 0 ? fork : nullptr);
}

void AskForHeadersAgain(CNode& to)
{
    GetNodeState(to.id).nNextHeadersTime = GetSteadyMicros() + PATIENCE;
}

bool MayGoOn(const CNode& from)
{
    return GetNodeState(from.id).nHeadersDeadline != 0 || !IsHeaderSyncUnderWay();
}

bool IsHeaderSyncUnderWay()
{
    return nHeaderQuestions > 0 && !IsCaughtUp();
}

bool MustNewBlocksWait(const CNode& from)
{
    if (!IsHeaderSyncUnderWay()) return false;
    const CNodeState& state = GetNodeState(from.id);
    // A peer that was still catching up itself has ignored the question. Since it announces blocks,
    // it answers now.
    const bool fIgnored = state.nHeadersDeadline != 0 && state.nSilences > 0 &&
                          GetSteadyMicros() > state.nHeadersAskedTime + ANSWER_TIME;
    return !fIgnored;
}

bool IsCatchingUp()
{
    if (!IsInitialBlockDownload()) return false;
    const CBlockIndex* tip = chainActive.Tip();
    return fImporting || fReindex || !tip || !HasMinimumWork(*tip) || DoPeersKnowMore();
}

bool IsFarBehind()
{
    constexpr int FEW_BLOCKS = 10;
    return IsInitialBlockDownload() &&
           !(IsCaughtUp() && GetBestHeader()->nHeight <= chainActive.Height() + FEW_BLOCKS);
}
