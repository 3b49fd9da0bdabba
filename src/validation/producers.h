// What validation asks about whose turn it is, and tells about the tip. Defined in jpos/.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class CBlockIndex;
class CKeyID;

// What the block check and the producer need of a masternode in the loop.
struct JposProducer {
    // Text of the key id that must sign the block, and of the network address.
    std::string strKeyID;
    std::string strAddress;
    // Height of the block that holds the collateral; -1 when unknown.
    int nLockedTxHeight = -1;

    CKeyID GetKeyID() const;
    bool operator==(const JposProducer&) const = default;
};

// Seconds since the collateral became part of the chain, at that height; 0 when unknown.
unsigned int getCanbeSelectTime(const JposProducer& producer, int height);

enum JposSelectResult : int {
    g_nSelectGlobalDefaultValue = -999,  // nothing was decided
    g_nSelectMasterNodeFail = -1,
    g_nSelectMasterNodeReset = 0,
    g_nSelectMasterNodeSucc = 1,
};

// A copy of a loop. Its slots go round its seats until another loop takes its place.
struct JposLoop {
    std::vector<JposProducer> producers;
    int64_t nStartTimeMS = 0;
    int nPushForwardTime = 0;
    int nResult = g_nSelectMasterNodeReset;

    // The number of the slot that holds a time, from 0; negative before the first.
    int64_t SlotAt(int64_t seconds) const;
    int64_t SlotStartMS(int64_t slot) const;
    // Needs producers. Takes the slot's sign.
    int SeatOf(int64_t slot) const { return slot % std::ssize(producers); }

    bool operator==(const JposLoop&) const = default;
};

JposLoop GetCurrentLoop();
// The loop that answers for a block of that height: the previous one up to the height of the last
// regular selection. The caller holds cs_main.
JposLoop GetLoopForHeight(int height);

// --- The occasions for a new loop. The caller holds cs_main. ---

// For every newly connected block from the one before the first produced block on: starts a new
// loop when its time has come.
void SelectProducersForTip(const CBlockIndex* tip);
// For every disconnected block: takes back the loop that it started.
void UndoSelectionOfBlock(const CBlockIndex* disconnected);
// Counts the timeouts of the tip and selects anew for each. True when it did. Such a loop ends with
// the timeout, unless there was none before: blocks that are new again, or a clock that is right
// again, bring back the one that all nodes share.
bool ReselectIfDue();
// Back to the state at start-up, when the chain is unloaded.
void ForgetLoops();
