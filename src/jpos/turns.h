// Whose turn it is. That follows from the chain: from the block before, the block's time, the
// masternode list and the spork. Nothing that a node has lived through changes the answer.
#pragma once

#include "jpos/selection.h"

#include <cstdint>
#include <map>

class CBlockHeader;
class CBlockIndex;
class CKeyID;

// On all branches. Loops that were worked out are kept until the masternode list changes. Guarded
// by cs_main.
class JposTurns
{
public:
    // The loop that answers for a block of that time on top of another one. Empty, with that
    // result, while this node cannot judge.
    JposLoop GetLoop(const CBlockIndex& prev, int64_t time);
    // The time of a block that is made in the slot that runs now: the earliest that all nodes
    // accept. With a choice its producer could draw another order of turns. Needs producers.
    int64_t FindBlockTime(const CBlockIndex& prev, int64_t now);
    // For these see validation/loophooks.h.
    const char* FindFault(const CKeyID& signer, const CBlockHeader& header,
                          const CBlockIndex& prev);
    bool HasVote(const CKeyID& key, const CBlockIndex& fork);
    void Clear();

private:
    bool HasMasternodeData();
    bool IsInGracePeriod();
    void FollowList();
    const char* Judge(const CKeyID& signer, const CBlockHeader& header, const CBlockIndex& prev);
    void TellWhoseTurnItWas(const CBlockIndex& prev, int64_t time) const;

    std::map<LoopOccasion, JposLoop> loops;
    int64_t firstSelectionTime = 0;
    std::multimap<CKeyID, COutPoint> listedKeys;  // the operating keys of all masternodes
    int64_t listChanges = -1;                     // of which these and the loops know
    int64_t listTime = 0;                         // when they heard of the last one
};

extern JposTurns jposTurns;

// For a block on the tip now. Takes cs_main.
JposLoop GetCurrentLoop();
