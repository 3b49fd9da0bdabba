// Which blocks the peers have, and which of them we are fetching. Everything needs cs_main.
#pragma once

#include <cstdint>
#include <vector>

#include "connections/node.h"

class CBlockIndex;
class CConnman;
class uint256;
struct CNodeState;

inline constexpr int MAX_BLOCKS_IN_TRANSIT_PER_PEER = 16;

// Seconds between two blocks at a height.
int64_t GetBlockSpacing(int nHeight);

// The peer announced a block: it has that one and all its ancestors.
void UpdateBlockAvailability(NodeId id, const uint256& hash);
// Looks again for the last announced block that was not known.
void ProcessBlockAvailability(NodeId id);

// While the tip is only a few blocks old, new blocks are fetched as soon as they are announced.
bool IsTipRecent();

// The peer is asked for a block, maybe after others that have not sent it. The entry is null when
// the header is not known.
void MarkBlockAsInFlight(NodeId id, const uint256& hash, const CBlockIndex* pindex);
// Learns the line's speed from the bytes that all peers have sent so far.
void MeasureLine(uint64_t nBytesReceived);
// Whether any block is missing that this peer was the last to be asked for.
bool IsAnyAwaitedFrom(NodeId id);
// Whether the block has come from the peer, and waits until this node has time for it.
bool HasArrived(const CNodeState& state, const uint256& hash);
// Whether the first block that we expect of the peer is coming in as fast as our own line lets it.
// Fetching it from another one would only make it slower.
bool IsDelivering(const CNodeState& state);
// Whether the block was asked of another peer, which should have sent it by now: a cheat may
// announce blocks first in order to keep them back, and send other messages meanwhile. This peer
// may then be asked in its place.
bool IsHeldBack(const uint256& hash, NodeId id);
// The peer has sent a block. False when none was asked for it.
bool TakeBlockInFlight(NodeId id, const uint256& hash);

// Chooses up to that many blocks to ask a peer for, the lowest first. When there is nothing new
// because all wait for another peer's block, gives that peer, else -1; once it is late, this one is
// asked for what it has not sent.
std::vector<const CBlockIndex*> FindNextBlocksToDownload(NodeId id, size_t nCount,
                                                         NodeId& nodeStaller);
