// The headers that this node knows, and whom it asks for more. Everything needs cs_main.
//
// While the newest header is old, one peer is asked at a time, and new blocks wait until it has
// answered. After a minute it is the next peer's turn, so that a silent or slow one holds up no
// block. It is asked again later.
#pragma once

#include <cstdint>

class CBlockIndex;
class CConnman;
class CNode;
class uint256;

// The best header, or the tip when that is newer: a produced header without its block may claim to
// be better than all others for days. Null when there is no block at all.
const CBlockIndex* GetBestHeader();
// The time of the newest header that we ever took. It tells how far we are behind, whichever header
// counts as the best.
int64_t GetNewestHeaderTime();

// Asks for the headers that follow the chain of an entry. A null hash stands for all of them.
void PushGetHeaders(CNode* pnode, CConnman& connman, const CBlockIndex* from,
                    const uint256& hashStop);

// Asks the peer for all headers after ours when it is its turn. Only a peer that blocks are fetched
// from is asked while the newest header is old.
void AskForHeaders(CNode& to, CConnman& connman, bool fMayFetch);
// The peer sent headers. At their end it has no more of them.
void TakeHeaderAnswer(CNode& from, bool fEnd);
// The peer's chain passes this block, and leaves ours there or before when its next headers were
// refused. Tells the owner when most peers follow a chain that leaves ours too far below the tip.
void NoteFork(const CNode& from, const CBlockIndex* last, bool fRefused);
// The peer has headers that are refused for now.
void AskForHeadersAgain(CNode& to);

// Whether a peer that has more headers is asked for them at once.
bool MayGoOn(const CNode& from);
// Whether a peer is still to send the headers below the newest blocks.
bool IsHeaderSyncUnderWay();
// Whether the headers of blocks that the peer has announced still wait for that.
bool MustNewBlocksWait(const CNode& from);
// Whether peers are not told of this node's chain yet: what it has so far would look like the whole
// one.
bool IsCatchingUp();
// Whether other things than blocks need not be asked for yet. They are announced only once, so none
// is passed over while a network that stood still goes on and its first new blocks are fetched.
bool IsFarBehind();
