#include <algorithm>

#include "chain/chain.h"
#include "connections/connman.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "messages/blocksync.h"
#include "messages/peerstate.h"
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
    std::set<NodeId> setPeersAsked{id};
    if (const auto before = mapBlocksInFlight.find(hash); before != mapBlocksInFlight.end()) {
        setPeersAsked.merge(before->second.setPeersAsked);
    }
    RemoveBlockInFlight(hash);
    CNodeState& state = GetNodeState(id);
    if (state.nBlocksInFlight == 0) StartDownloading(state);
    state.vBlocksInFlight.push_back({hash, pindex, pindex != nullptr});
    ++state.nBlocksInFlight;
    if (pindex && ++state.nBlocksInFlightValidHeaders == 1) ++nPeersWithValidatedDownloads;
    mapBlocksInFlight[hash] = {id, std::prev(state.vBlocksInFlight.end()), GetSteadyMicros(),
                               std::move(setPeersAsked)};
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

bool IsDelivering(const CNodeState& state)
{
    constexpr uint64_t LEAST_SPEED = 1000;
    const uint64_t nBytes = state.nBytesReceived - state.nBytesBeforeDownload;
    // No block is longer, so the peer sends something else.
    if (nBytes > MAX_PROTOCOL_MESSAGE_LENGTH) return false;
    // All peers that send blocks share the line, and none has the same part of it all the time.
    const uint64_t nShare = nLineSpeed / (4 * std::max(nPeersWithValidatedDownloads, 1));
    const double seconds = (GetSteadyMicros() - state.nDownloadingSince) / 1e6;
    return nBytes >= std::max(nShare, LEAST_SPEED) * seconds;
}

bool IsHeldBack(const uint256& hash, NodeId id)
{
    constexpr int64_t FIRST_PATIENCE = 2000000;  // microseconds
    const auto found = mapBlocksInFlight.find(hash);
    if (found == mapBlocksInFlight.end()) return false;
    const BlockInFlight& block = found->second;
    if (block.setPeersAsked.contains(id)) return false;
    int64_t nSince = block.nAskedTime;
    int64_t nPatience = FIRST_PATIENCE;
    if (const CNodeState& other = GetNodeState(block.peer); IsDelivering(other)) {
        // What arrives may be anything, but a line that needs longer for a block would not keep up
        // with the chain.
        nSince = std::max(nSince, other.nDownloadingSince);
        nPatience = GetBlockSpacing(chainActive.Height()) * 1000000;
    }
    // Every further peer gets more time. Outbound peers take over first: an attacker cannot have
    // planted many of them.
    const int nDoublings = block.setPeersAsked.size() - 1 + !GetNodeState(id).fPreferredDownload;
    return GetSteadyMicros() > nSince + (nPatience << nDoublings);
}

bool RemoveBlockInFlight(const uint256& hash)
{
    const auto found = mapBlocksInFlight.find(hash);
    if (found == mapBlocksInFlight.end()) return false;
    const auto entry = found->second.entry;
    CNodeState& state = GetNodeState(found->second.peer);
    if (entry->fValidatedHeaders && --state.nBlocksInFlightValidHeaders == 0) {
        --nPeersWithValidatedDownloads;
    }
    // The next one had to wait for this one.
    if (entry == state.vBlocksInFlight.begin()) StartDownloading(state);
    state.vBlocksInFlight.erase(entry);
    --state.nBlocksInFlight;
    state.nStallingSince = 0;
    mapBlocksInFlight.erase(found);
    return true;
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

std::vector<const CBlockIndex*> FindNextBlocksToDownload(NodeId id, size_t nCount,
                                                         NodeId& nodeStaller)
{
    // How far beyond the last common block we fetch: blocks that come too early wait on disk.
    constexpr int BLOCK_DOWNLOAD_WINDOW = 1024;
    constexpr int LOOKAHEAD = 128;

    nodeStaller = -1;
    std::vector<const CBlockIndex*> chosen;
    ProcessBlockAvailability(id);
    CNodeState& state = GetNodeState(id);
    const CBlockIndex* const best = state.pindexBestKnownBlock;
    if (!best || !IsWorthDownloading(best)) return chosen;

    const CBlockIndex*& common = state.pindexLastCommonBlock;
    if (!common) common = chainActive[std::min(best->nHeight, chainActive.Height())];
    common = FindCommonBlock(common, best);

    const int nWindowEnd = common->nHeight + BLOCK_DOWNLOAD_WINDOW;
    const bool fNextOnly = blockRoom.IsFull();
    const int nMaxHeight = std::min(best->nHeight, nWindowEnd + 1);
    NodeId waitingFor = -1;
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
                return chosen;
            }
            if ((index->nStatus & BLOCK_HAVE_DATA) || chainActive.Contains(index)) {
                if (index->nChainTx != 0) common = index;
                continue;
            }
            const auto inFlight = mapBlocksInFlight.find(index->GetBlockHash());
            if (inFlight != mapBlocksInFlight.end()) {
                const bool fFirst = waitingFor == -1;
                if (fFirst) waitingFor = inFlight->second.peer;
                if (!fFirst || !IsHeldBack(index->GetBlockHash(), id)) continue;
            }
            if (index->nHeight > nWindowEnd || (fNextOnly && index->pprev->nChainTx == 0)) {
                if (chosen.empty() && waitingFor != id) nodeStaller = waitingFor;
                return chosen;
            }
            chosen.push_back(index);
            if (chosen.size() == nCount) return chosen;
        }
    }
    return chosen;
}
