#include "messages/peerstate.h"

#include <cassert>

#include "chain/chain.h"
#include "consensus/validation_state.h"
#include "util/log.h"
#include "util/options.h"

std::map<uint256, BlockInFlight> mapBlocksInFlight;
std::map<uint256, NodeId> mapBlockSource;
int nHeaderQuestions = 0;
int nPreferredDownload = 0;
int nPeersWithValidatedDownloads = 0;
int64_t nNewestHeaderTime = 0;
uint64_t nLineSpeed = 0;
std::atomic<int64_t> nTimeBestReceived{0};

namespace
{
std::map<NodeId, CNodeState> mapNodeState;
}

CNodeState* FindNodeState(NodeId id)
{
    const auto found = mapNodeState.find(id);
    return found == mapNodeState.end() ? nullptr : &found->second;
}

CNodeState& GetNodeState(NodeId id)
{
    CNodeState* state = FindNodeState(id);
    assert(state);
    return *state;
}

const std::map<NodeId, CNodeState>& GetNodeStates()
{
    return mapNodeState;
}

void AddNodeState(CNode& node)
{
    CNodeState state{&node};
    state.address = node.addr;
    state.name = node.addrName;
    mapNodeState.emplace(node.id, std::move(state));
}

void RemoveNodeState(NodeId id)
{
    const CNodeState& state = GetNodeState(id);
    std::erase_if(mapBlocksInFlight, [id](const auto& entry) { return entry.second.peer == id; });
    std::erase_if(mapBlockSource, [id](const auto& entry) { return entry.second == id; });
    nHeaderQuestions -= state.nHeadersDeadline != 0;
    nPreferredDownload -= state.fPreferredDownload;
    nPeersWithValidatedDownloads -= state.nBlocksInFlightValidHeaders != 0;
    assert(nPeersWithValidatedDownloads >= 0);
    mapNodeState.erase(id);
    if (!mapNodeState.empty()) return;
    assert(mapBlocksInFlight.empty());
    assert(nPreferredDownload == 0);
    assert(nPeersWithValidatedDownloads == 0);
    nNewestHeaderTime = 0;
}

void SetPreferredDownload(CNodeState& state, bool fPreferred)
{
    nPreferredDownload += fPreferred - state.fPreferredDownload;
    state.fPreferredDownload = fPreferred;
}

void ExtendDownloadTimes(int64_t nMicros)
{
    for (auto& [id, state] : mapNodeState) {
        if (state.nBlocksInFlight > 0) state.nDownloadingSince += nMicros;
        if (state.nStallingSince != 0) state.nStallingSince += nMicros;
    }
    for (auto& [hash, block] : mapBlocksInFlight) block.nAskedTime += nMicros;
}

void Misbehaving(NodeId id, int howmuch)
{
    CNodeState* state = howmuch == 0 ? nullptr : FindNodeState(id);
    if (!state) return;
    const int nBefore = state->nMisbehavior;
    state->nMisbehavior += howmuch;
    const int64_t nThreshold = GetNumberOption("-banscore");
    const bool fCrossed = state->nMisbehavior >= nThreshold && nBefore < nThreshold;
    LogPrintMessage("%s: %s (%d -> %d)%s\n", "Misbehaving", state->name, nBefore,
                    state->nMisbehavior, fCrossed ? " BAN THRESHOLD EXCEEDED" : "");
    if (fCrossed) state->fShouldBan = true;
}

bool ChargeSender(NodeId id, const CValidationState& state)
{
    int nDoS = 0;
    if (!state.IsInvalid(nDoS) || nDoS == 0) return false;
    if (!state.IsHeightDependent()) {
        Misbehaving(id, nDoS);
    } else if (CNodeState* sender = FindNodeState(id)) {
        LogPrintMessage("%s follows other rules: %s\n", sender->name, FormatStateMessage(state));
        sender->fShouldLeave = true;
    }
    return true;
}

void PunishPeer(NodeId id, int howmuch)
{
    LOCK(cs_main);
    Misbehaving(id, howmuch);
}

bool GetNodeStateStats(NodeId id, CNodeStateStats& stats)
{
    LOCK(cs_main);
    const CNodeState* state = FindNodeState(id);
    if (!state) return false;
    const auto height = [](const CBlockIndex* index) { return index ? index->nHeight : -1; };
    stats.nMisbehavior = state->nMisbehavior;
    stats.nSyncHeight = height(state->pindexBestKnownBlock);
    stats.nCommonHeight = height(state->pindexLastCommonBlock);
    for (const QueuedBlock& block : state->vBlocksInFlight) {
        if (block.pindex) stats.vHeightInFlight.push_back(block.pindex->nHeight);
    }
    return true;
}
