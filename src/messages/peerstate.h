// What message processing knows about each peer and about all of them together. Everything here is
// guarded by cs_main.
#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <list>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "connections/node.h"
#include "net/netaddress.h"
#include "util/uint256.h"

class BlockAhead;
class CBlockIndex;
class CValidationState;

// What peer lists show beside the data of the connection.
struct CNodeStateStats {
    int nMisbehavior = 0;
    int nSyncHeight = -1;    // of the best block that the peer is known to have; -1: none
    int nCommonHeight = -1;  // of the last block that both have; -1: none
    std::vector<int> vHeightInFlight;
};
// False for a peer that is gone. Takes cs_main.
bool GetNodeStateStats(NodeId id, CNodeStateStats& stats);

// Adds to the score of a peer that broke the rules; at -banscore it will be banned. Does nothing
// for a peer that is gone. The caller holds cs_main.
void Misbehaving(NodeId id, int howmuch);
// Charges the peer that sent a block or header which is invalid for that reason. A peer that may
// follow an older rule in good faith only loses its connection. False when it costs nothing. The
// caller holds cs_main.
bool ChargeSender(NodeId id, const CValidationState& state);
// Like Misbehaving, but takes cs_main itself.
void PunishPeer(NodeId id, int howmuch);

// A block that a peer was asked for and has not sent yet.
struct QueuedBlock {
    uint256 hash;
    const CBlockIndex* pindex;  // null when its header was not known at that time
    bool fValidatedHeaders;
};

// A refused block of which the peer that sent it is still to be told.
struct CBlockReject {
    uint8_t chRejectCode;
    std::string strRejectReason;
    uint256 hashBlock;
};

// Times are in microseconds of the steady clock.
struct CNodeState {
    CNode* node;
    CService address;
    std::string name;
    bool fCurrentlyConnected = false;  // we connected to it and the handshake is complete
    int nMisbehavior = 0;
    bool fShouldBan = false;
    bool fShouldLeave = false;
    std::vector<CBlockReject> rejects;

    const CBlockIndex* pindexBestKnownBlock = nullptr;
    uint256 hashLastUnknownBlock;  // the last block that it announced and we do not know
    const CBlockIndex* pindexLastCommonBlock = nullptr;
    const CBlockIndex* pindexBestHeaderSent = nullptr;
    // Where its chain leaves ours, if that is too far below the tip for its headers to be taken.
    const CBlockIndex* pindexFarFork = nullptr;

    int64_t nHeadersDeadline = 0;  // for the answer to our question for headers; 0: none is open
    int64_t nNextHeadersTime = 0;  // of the next question
    int64_t nHeadersAskedTime = 0;
    int nSilences = 0;           // how often it did not answer, one after the other
    bool fHeadersAsked = false;  // it had its time to answer
    bool fHeadersEnded = false;  // it has told of all blocks that it knows

    // In the order of the requests, in which it answers. Another peer may be asked for one
    // meanwhile; it stays here, or a slow peer would be asked for ever more.
    std::list<QueuedBlock> vBlocksInFlight;
    // What other threads do for the first messages in its queue, all of them blocks; null where
    // nothing could be begun.
    std::deque<std::shared_ptr<BlockAhead>> blocksAhead;
    int nBlocksInFlight = 0;
    int nBlocksInFlightValidHeaders = 0;
    int64_t nDownloadingSince = 0;  // the first of them
    uint64_t nBytesReceived = 0;    // in all, and until the download of that block began
    uint64_t nBytesBeforeDownload = 0;
    int64_t nStallingSince = 0;  // since when all others wait for this peer; 0: they do not

    std::vector<CInv> vInventoryDelayed;  // transactions that are announced with the next lot
    int64_t nNextOffers = 0;              // when it hears again of what no peer has taken yet

    bool fPreferredDownload = false;
    bool fPreferHeaders = false;   // new blocks are announced to it by their headers
    bool fAnswerOwed = false;      // it asked for headers while this node was catching up
    bool fAddressesAsked = false;  // it gets them when its next addresses are due
    bool fHeadersRefused = false;  // it sent headers that we did not take without their blocks
    std::map<int, int> mapBlocksAtFullHeights;  // how many of those blocks it delivered, by height
};

// Null for a peer that is gone.
CNodeState* FindNodeState(NodeId id);
// Of a peer that is connected.
CNodeState& GetNodeState(NodeId id);
const std::map<NodeId, CNodeState>& GetNodeStates();
void AddNodeState(CNode& node);
// Takes the peer's part out of everything below.
void RemoveNodeState(NodeId id);
// Whether blocks are fetched from this peer rather than from others.
void SetPreferredDownload(CNodeState& state, bool fPreferred);

// This node was busy for so long: no peer is to blame for what did not arrive meanwhile.
void ExtendDownloadTimes(int64_t nMicros);

// Bytes in a second that this node's own line can carry, as far as it has shown.
extern uint64_t nLineSpeed;

struct BlockInFlight {
    NodeId peer;
    int64_t nAskedTime;              // microseconds
    uint64_t nBytesBefore;           // what it had sent by then
    std::set<NodeId> setPeersAsked;  // this one and those before it
};
// The blocks that are still missing, with the peer that was asked last.
extern std::map<uint256, BlockInFlight> mapBlocksInFlight;
// The peers that delivered the blocks that are being checked.
extern std::map<uint256, NodeId> mapBlockSource;

// How many peers there are of each kind.
extern int nHeaderQuestions;  // with a question for headers that is open
extern int nPreferredDownload;
extern int nPeersWithValidatedDownloads;

// The time of the newest header that a peer ever announced and we took, in seconds.
extern int64_t nNewestHeaderTime;

// When the tip last moved, in seconds of the steady clock. Needs no lock.
extern std::atomic<int64_t> nTimeBestReceived;
