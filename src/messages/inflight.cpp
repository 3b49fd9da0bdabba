#include <algorithm>
#include <string>

#include "chain/chain.h"
#include "connections/connman.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "messages/blocksync.h"
#include "messages/peerstate.h"
#include "messages/questiontime.h"
#include "net/timedata.h"
#include "primitives/block.h"
#include "util/time.h"
#include "validation/choice.h"
#include "validation/room.h"
#include "validation/tip.h"

int64_t GetBlockSpacing(int nHeight)
{
    const Consensus::Params& params = Params().GetConsensus();
    return nHeight < g_nStartJPOSHeight ? params.nPowBlockSpacing : params.nJposBlockSpacing;
}

bool IsTipRecent()
{
    constexpr int RECENT_TIP_BLOCKS = 20;
    return chainActive.Tip()->GetBlockTime() >
           GetAdjustedTime() - RECENT_TIP_BLOCKS * GetBlockSpacing(chainActive.Height());
}

// Takes the block as the peer's best one when it is. False for an unknown block.
static bool ConsiderAsBest(CNodeState& state, const uint256& hash)
{
    const CBlockIndex* index = LookupBlockIndex(hash);
    if (!index) return false;
    nNewestHeaderTime = std::max(nNewestHeaderTime, index->GetBlockTime());
    // The network may go over to a lower chain.
    const CBlockIndex* const before = state.pindexBestKnownBlock;
    if (!before || before->GetAncestor(index->nHeight) != index) state.pindexBestKnownBlock = index;
    return true;
}

void ProcessBlockAvailability(NodeId id)
{
    CNodeState& state = GetNodeState(id);
    if (state.hashLastUnknownBlock.IsNull()) return;
    if (ConsiderAsBest(state, state.hashLastUnknownBlock)) state.hashLastUnknownBlock.SetNull();
}

void UpdateBlockAvailability(NodeId id, const uint256& hash)
{
    ProcessBlockAvailability(id);
    CNodeState& state = GetNodeState(id);
    if (!ConsiderAsBest(state, hash)) state.hashLastUnknownBlock = hash;
}

static void StartDownloading(CNodeState& state)
{
    state.nDownloadingSince = std::max(state.nDownloadingSince, GetSteadyMicros());
    state.nBytesBeforeDownload = state.nBytesReceived;
}

void MarkBlockAsInFlight(NodeId id, const uint256& hash, const CBlockIndex* pindex)
{
    CNodeState& state = GetNodeState(id);
    if (!IsAnyAwaitedFrom(id)) StartDownloading(state);
    state.vBlocksInFlight.push_back({hash, pindex, pindex != nullptr});
    ++state.nBlocksInFlight;
    if (pindex && ++state.nBlocksInFlightValidHeaders == 1) ++nPeersWithValidatedDownloads;
    BlockInFlight& block = mapBlocksInFlight[hash];
    block.peer = id;
    block.nAskedTime = GetSteadyMicros();
    block.nBytesBefore = state.nBytesReceived;
    block.setPeersAsked.insert(id);
}

static bool IsAwaitedFrom(NodeId id, const uint256& hash)
{
    const auto found = mapBlocksInFlight.find(hash);
    return found != mapBlocksInFlight.end() && found->second.peer == id;
}

bool IsAnyAwaitedFrom(NodeId id)
{
    return std::ranges::any_of(GetNodeState(id).vBlocksInFlight, [id](const QueuedBlock& block) {
        return IsAwaitedFrom(id, block.hash);
    });
}

void MeasureLine(uint64_t nBytesReceived)
{
    constexpr int64_t SAMPLE_MICROS = 1000000;
    constexpr int MEMORY_SAMPLES = 3600;
    static int64_t nLastTime = 0;
    static uint64_t nLastBytes = 0;
    const int64_t now = GetSteadyMicros();
    if (now - nLastTime < SAMPLE_MICROS) return;
    // The count begins anew with each connection manager.
    const uint64_t nBytes = nBytesReceived - std::min(nLastBytes, nBytesReceived);
    const uint64_t nSpeed = nBytes * SAMPLE_MICROS / std::max(now - nLastTime, SAMPLE_MICROS);
    nLineSpeed = std::max(nSpeed, nLineSpeed - nLineSpeed / MEMORY_SAMPLES);
    nLastTime = now;
    nLastBytes = nBytesReceived;
}

// Whether a peer has sent its share since then: so many bytes in so many seconds.
static bool IsFastEnough(const CNodeState& state, uint64_t nBytesBefore, int64_t nSince)
{
    constexpr uint64_t LEAST_SPEED = 1000;
    // No block is longer, so the peer sends something else.
    if (state.nBytesReceived - state.nBytesBeforeDownload > MAX_PROTOCOL_MESSAGE_LENGTH) {
        return false;
    }
    // All peers that send blocks share the line, and none has the same part of it all the time.
    const uint64_t nShare = nLineSpeed / (4 * std::max(nPeersWithValidatedDownloads, 1));
    const double seconds = (GetSteadyMicros() - nSince) / 1e6;
    return state.nBytesReceived - nBytesBefore >= std::max(nShare, LEAST_SPEED) * seconds;
}

bool IsDelivering(const CNodeState& state)
{
    return IsFastEnough(state, state.nBytesBeforeDownload, state.nDownloadingSince);
}

bool HasArrived(const CNodeState& state, const uint256& hash)
{
    CNode& peer = *state.node;
    // Else it could have its messages wait for as long as it likes.
    if (peer.fPauseSend || peer.nRequestsWaiting > 0) return false;
    int nPassed = 0;
    LOCK(peer.cs_vProcessMsg);
    for (const CNetMessage& message : peer.vProcessMsg) {
        const std::string command = message.hdr.GetCommand();
        if (RefusedPayments::IsPayment(command) && ++nPassed < RefusedPayments::MAX_PASSED) {
            continue;
        }
        CBlockHeader header;
        if (command != NetMsgType::BLOCK ||
            message.vRecv.size() < GetSerializeSize(header, SER_NETWORK, PROTOCOL_VERSION)) {
            return false;
        }
        CViewReader payload({message.vRecv.data(), message.vRecv.size()});
        ::Unserialize(payload, header, SER_NETWORK, PROTOCOL_VERSION);
        if (header.GetHash() == hash) return true;
    }
    return false;
}

constexpr int64_t FIRST_PATIENCE = 2000000;  // microseconds

// Whether another peer that was asked for the block has had its time, and this one was not asked.
static bool IsOverdue(const BlockInFlight& block, NodeId id, int64_t nSince, int64_t nPatience)
{
    if (block.setPeersAsked.contains(id)) return false;
    // Every further peer gets more time. Outbound peers take over first: an attacker cannot have
    // planted many of them.
    const int nDoublings = block.setPeersAsked.size() - 1 + !GetNodeState(id).fPreferredDownload;
    return GetSteadyMicros() > nSince + (nPatience << nDoublings);
}

// How many peers share our line with the blocks that they send. Callers do not count: by holding
// back one block each, they would win time for all others.
static int64_t CountSenders()
{
    return std::ranges::count_if(GetNodeStates(), [](const auto& entry) {
        const CNodeState& state = entry.second;
        return state.fPreferredDownload && state.nBlocksInFlightValidHeaders > 0;
    });
}

bool IsHeldBack(const uint256& hash, NodeId id)
{
    const auto found = mapBlocksInFlight.find(hash);
    if (found == mapBlocksInFlight.end()) return false;
    const BlockInFlight& block = found->second;
    const CNodeState& other = GetNodeState(block.peer);
    int64_t nSince = block.nAskedTime;
    int64_t nPatience = FIRST_PATIENCE;
    if (IsFastEnough(other, block.nBytesBefore, block.nAskedTime)) {
        // What arrives may be anything, but a line that needs longer for a block would not keep up
        // with the chain.
        nPatience = GetBlockSpacing(chainActive.Height()) * 1000000;
        // The blocks that it was asked for before come first. A caller could release them one by
        // one, and keep this node behind for as long as it likes.
        if (other.fPreferredDownload) {
            nSince = std::max(nSince, other.nDownloadingSince);
            nPatience *= std::max<int64_t>(CountSenders(), 1);
        }
    }
    return IsOverdue(block, id, nSince, nPatience) && !HasArrived(other, hash);
}

bool TakeBlockInFlight(NodeId id, const uint256& hash)
{
    CNodeState& state = GetNodeState(id);
    std::list<QueuedBlock>& asked = state.vBlocksInFlight;
    const auto arrived = std::ranges::find(asked, hash, &QueuedBlock::hash);
    if (arrived != asked.end()) {
        const auto remove = [&](auto block) {
            if (block->fValidatedHeaders && --state.nBlocksInFlightValidHeaders == 0) {
                --nPeersWithValidatedDownloads;
            }
            --state.nBlocksInFlight;
            return asked.erase(block);
        };
        // What another peer was asked for since, and this one passed over, will not come.
        for (auto block = asked.begin(); block != arrived;) {
            block = IsAwaitedFrom(id, block->hash) ? std::next(block) : remove(block);
        }
        // The next one had to wait for this one.
        if (arrived == asked.begin()) StartDownloading(state);
        remove(arrived);
        state.nStallingSince = 0;
    }
    return mapBlocksInFlight.erase(hash) != 0;
}

// Whether the peer's chain may become ours.
static bool IsWorthDownloading(const CBlockIndex* best)
{
    return MayWin(*best) && HasMinimumWork(*best);
}

// A produced block is refused until this node's clock comes near its time.
static bool IsTooEarly(const CBlockIndex* index)
{
    return index->nHeight >= g_nStartJPOSHeight &&
           index->GetBlockTime() > GetTime() + g_nAllowableErrorTime;
}

// The blocks that a peer can be asked for, the lowest first.
struct Download {
    std::vector<const CBlockIndex*> chosen;
    NodeId waitingFor = -1;             // whom the lowest block that was asked for should come from
    const CBlockIndex* late = nullptr;  // the lowest one that another peer should have sent by now
    bool fWindowEnded = false;          // there are more blocks, but too far ahead
};

static Download LookForBlocks(NodeId id, size_t nCount)
{
    // How far beyond the last common block we fetch: blocks that come too early wait on disk.
    constexpr int BLOCK_DOWNLOAD_WINDOW = 1024;
    constexpr int LOOKAHEAD = 128;

    Download download;
    std::vector<const CBlockIndex*>& chosen = download.chosen;
    ProcessBlockAvailability(id);
    CNodeState& state = GetNodeState(id);
    const CBlockIndex* const best = state.pindexBestKnownBlock;
    if (!best || !IsWorthDownloading(best)) return download;

    const CBlockIndex*& common = state.pindexLastCommonBlock;
    if (!common) common = chainActive[std::min(best->nHeight, chainActive.Height())];
    common = FindCommonBlock(common, best);

    const int nWindowEnd = common->nHeight + BLOCK_DOWNLOAD_WINDOW;
    const bool fNextOnly = blockRoom.IsFull();
    const int nMaxHeight = std::min(best->nHeight, nWindowEnd + 1);
    const bool fTipRecent = IsTipRecent();
    std::vector<const CBlockIndex*> next;
    for (const CBlockIndex* walk = common; walk->nHeight < nMaxHeight; walk = next.back()) {
        // Going up from a block is a search; going down is not.
        next.resize(
            std::min(nMaxHeight - walk->nHeight, std::max<int>(nCount - chosen.size(), LOOKAHEAD)));
        next.back() = best->GetAncestor(walk->nHeight + next.size());
        for (size_t i = next.size() - 1; i > 0; --i) next[i - 1] = next[i]->pprev;

        for (const CBlockIndex* index : next) {
            if (!index->IsValid(BLOCK_VALID_TREE) || IsTooEarly(index) ||
                !blockRoom.IsWorthFetching(*index)) {
                return download;
            }
            if ((index->nStatus & BLOCK_HAVE_DATA) || chainActive.Contains(index)) {
                if (index->nChainTx != 0) common = index;
                continue;
            }
            const auto inFlight = mapBlocksInFlight.find(index->GetBlockHash());
            if (inFlight != mapBlocksInFlight.end()) {
                const BlockInFlight& block = inFlight->second;
                const bool fFirst = download.waitingFor == -1;
                if (fFirst) download.waitingFor = block.peer;
                if (!download.late && IsOverdue(block, id, block.nAskedTime, FIRST_PATIENCE)) {
                    download.late = index;
                }
                if (!fFirst || !fTipRecent || !IsHeldBack(index->GetBlockHash(), id)) continue;
            }
            if (index->nHeight > nWindowEnd || (fNextOnly && index->pprev->nChainTx == 0)) {
                download.fWindowEnded = true;
                return download;
            }
            chosen.push_back(index);
            if (chosen.size() == nCount) return download;
        }
    }
    return download;
}

std::vector<const CBlockIndex*> FindNextBlocksToDownload(NodeId id, size_t nCount,
                                                         NodeId& nodeStaller)
{
    nodeStaller = -1;
    Download download = LookForBlocks(id, nCount);
    if (!download.chosen.empty()) return download.chosen;
    if (download.fWindowEnded && download.waitingFor != id) nodeStaller = download.waitingFor;
    // With nothing else to do, it takes over what others are late with. When they have held up a
    // whole window, their line is far slower than its own, whatever they send.
    if (!download.late || GetNodeState(id).nBlocksInFlight != 0) return {};
    const uint256 hash = download.late->GetBlockHash();
    const bool fTakesOver = download.fWindowEnded
                                ? !HasArrived(GetNodeState(mapBlocksInFlight.at(hash).peer), hash)
                                : IsHeldBack(hash, id);
    if (fTakesOver) download.chosen.push_back(download.late);
    return download.chosen;
}
