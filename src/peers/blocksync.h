// Which blocks the peers have, and which of them we are fetching. Everything needs cs_main.
#pragma once

#include <cstdint>
#include <vector>

#include "connections/node.h"

class CBlockIndex;
class CConnman;
class uint256;

inline constexpr int MAX_BLOCKS_IN_TRANSIT_PER_PEER = 16;

// Seconds between two blocks at a height.
int64_t GetBlockSpacing(int nHeight);
// Whether a's chain is at least as good as b's.
bool IsAsGoodAs(const CBlockIndex* a, const CBlockIndex* b);

// The best header, or the tip when that is newer: a produced header without its block may claim to
// be better than all others for days. Null when there is no block at all.
const CBlockIndex* GetBestHeader();
// The time of the newest header that we ever took. It tells how far we are behind, whichever header
// counts as the best.
int64_t GetNewestHeaderTime();
// So far behind that only one peer is asked for headers, and new blocks are of no interest yet.
bool IsHeaderSyncFarBehind();

// Asks for the headers that follow the chain of an entry. A null hash stands for all of them.
void PushGetHeaders(CNode* pnode, CConnman& connman, const CBlockIndex* from,
                    const uint256& hashStop);

// The peer announced a block: it has that one and all its ancestors.
void UpdateBlockAvailability(NodeId id, const uint256& hash);
// Looks again for the last announced block that was not known.
void ProcessBlockAvailability(NodeId id);

// While the tip is only a few blocks old, new blocks are fetched as soon as they are announced.
bool IsTipRecent();

// A request to this peer replaces one to another. The entry is null when the header is not known.
void MarkBlockAsInFlight(NodeId id, const uint256& hash, const CBlockIndex* pindex);
// Whether a new block was asked of another peer, which should have sent it by now: somebody may
// announce blocks first in order to keep them back. This peer may then be asked in its place.
bool IsHeldBack(const uint256& hash, NodeId id);
// False when nobody was asked for the block.
bool RemoveBlockInFlight(const uint256& hash);

// Chooses up to that many blocks to ask a peer for, the lowest first. When there is none because
// another peer does not send what everybody waits for, gives that peer, else -1.
std::vector<const CBlockIndex*> FindNextBlocksToDownload(NodeId id, size_t nCount,
                                                         NodeId& nodeStaller);
