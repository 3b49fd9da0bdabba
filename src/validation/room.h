// What room there is for blocks that were never part of the active chain.
//
// A produced block costs nothing to make, so a peer may send any number of them. They are bounded
// here, so that neither the index nor the disk fills up, while a branch that is better than the
// chain always finds room. Everything needs cs_main.
#pragma once

#include "chain/blockindex.h"
#include "keys/destination.h"

#include <cstdint>
#include <map>
#include <set>
#include <utility>
#include <vector>

class CBlock;

class BlockRoom
{
public:
    // Whether a header at this height may have an entry before its block has come. Later ones have
    // to come with their blocks.
    bool HasHeaderPlace(int height, int64_t time) const;
    void TakeHeaderPlace(int height);
    // The rest is shared: from each part of the network, as CNetAddr::GetGroup tells them apart,
    // some sound blocks are taken of each known producer, and as many of all others. So no peer
    // uses up what others need, however often it connects anew. False when that share is taken.
    bool TakeShare(const CBlock& block, const std::vector<unsigned char>& group);
    // For each new entry: its branch may have become better than the chain.
    void NoteHeader(const CBlockIndex& index);

    // Whether a sound block may be stored. It always may when it leads to a better chain than the
    // active one, or came in turn. Else a known producer has two places on one parent, and all
    // others share two places at each height. What a download fetches too early may be refused: it
    // comes again when its turn is near.
    bool HasPlace(const CBlock& block, const CBlockIndex& index);
    // After it was stored. When such blocks take too much of the disk, the data of others is given
    // up: of the producer that has the most there, the oldest first. They are fetched again if they
    // are needed.
    void Add(const CBlock& block, CBlockIndex& index);
    // Whether a download has stored so much ahead of the chain that only its next block helps.
    bool IsFull() const;
    // False for a block that had no place, until its branch is better than the chain, and for some
    // minutes after a block's data was given up.
    bool IsWorthFetching(const CBlockIndex& index) const;

    // When the block index is unloaded.
    void Clear() { *this = BlockRoom(); }

private:
    struct StoredBlock {
        CBlockIndex* index;
        CKeyID producer;  // null for all that the chain does not know
        uint64_t bytes;
    };

    bool LeadsToBetterChain(const CBlockIndex& index) const;
    // Finds what was stored before the program started or imported it, and forgets what was
    // connected since.
    void Update();
    // The block whose data goes next, if there is too much.
    std::vector<StoredBlock>::iterator FindSurplus();
    void GiveUp(CBlockIndex& index);

    // How many headers each height has taken, from g_nStartJPOSHeight on. A byte each, since the
    // first download brings millions of headers long before their blocks.
    std::vector<uint8_t> headers;
    std::map<int, std::map<std::pair<CKeyID, std::vector<unsigned char>>, int>> shares;
    // The last headers of all branches of late.
    std::set<const CBlockIndex*> branchTips;
    // Blocks that were never connected, in the order of their arrival.
    std::vector<StoredBlock> stored;
    uint64_t awaitedBytes = 0;  // of those that a download stored ahead of the chain
    std::set<const CBlockIndex*> placeless;
    std::map<const CBlockIndex*, int64_t> givenUp;  // and when
    bool complete = false;
};

extern BlockRoom blockRoom;

// Takes branches out of the stored index that this node never followed and never will, since they
// end below the final height. False when there are none. Blocks that are here stay, and the room
// above bounds them: after a rebuilding of the index nobody can tell which were replaced, and
// callers still ask what came since one of those.
//
// The entries are still in memory, and new ones may build on them. So this comes after the last
// write of the index, or the index is loaded anew.
bool EraseLostBranches();
