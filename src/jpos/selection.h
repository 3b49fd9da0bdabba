#pragma once

#include "util/sync.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class CBlockIndex;
class CKeyID;
struct JposCandidates;

// Which masternodes produce the next blocks, one for each time slot of a loop.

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

// --- The published loop ---

// Guards what follows. Taken after cs_main and last; nobody calls out while holding it. Whoever
// changes the loop holds cs_main too, from reading the tip to publishing.
extern CCriticalSection cs_jpos;
extern std::vector<JposProducer> g_vecResultMasternodes;
extern int64_t g_nStartNewLoopTimeMS;
// The seat of the last block that this node produced in the loop.
inline constexpr int NOTHING_GENERATED = -2;
extern int g_nJposGeneratedIndex;
// How often the wait for a new block has run out at this tip.
extern int g_nTimeoutCount;
extern int g_nPushForwardTime;
extern int g_nSelectMasterNodeRet;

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
// Whether a block of that time is one that this node has missed: its own tip has timed out and the
// block is no longer new, so the loop that it chose meanwhile says nothing about the block.
bool IsMissedBlock(const CBlockIndex& tip, int64_t blockTime);

// --- The occasions for a new loop. The first four need cs_main. ---

// For every newly connected block from the one before the first produced block on: starts a new
// loop when its time has come.
void SelectProducersForTip(const CBlockIndex* tip);
// For every disconnected block: takes back the loop that it started.
void UndoSelectionOfBlock(const CBlockIndex* disconnected);
// Counts the timeouts of the tip and selects anew for each. True when it did.
bool ReselectIfDue();
// Back to the state at start-up, when the chain is unloaded.
void ForgetLoops();
// SPORK_6_JPOS_ENABLED has a new value: selects if the chain stands at the height that it names.
// Takes cs_main.
void SelectMasterNodeForSpork();

// From -jpos_allow_masternode_sync_error_time: so many seconds after the masternode data was
// complete no loop is selected yet, because the data of other nodes may differ. 0 for none.
inline std::atomic<int64_t> g_nAllowMasterNodeSyncErrorTime{0};
// When the regular selection was first tried, and the height of the last one. Guarded by cs_main.
extern int64_t g_nFirstSelectMasterNodeTime;
extern int g_nLastSelectMasterNodeHeight;

// --- One selection ---

// The kinds of pass: without regard to official masternodes, only them, the others on the seats
// that they leave free, and only them because the chain has stood still for long.
enum SPORK_SELECT_LOOP {
    SELECT_GENERAL = 0,
    SELECT_OFFICIAL = 1,
    SELECT_BESIDE_OFFICIAL = 2,
    SELECT_OFFICIAL_AFTER_TIMEOUTS = 3,
};

// What one or more passes found. Values that were not decided change nothing.
struct JposSelection {
    std::vector<JposProducer> producers;
    bool fReplaceList = false;  // even by an empty one
    int nResult = g_nSelectGlobalDefaultValue;
    int nGeneratedIndex = g_nSelectGlobalDefaultValue;
    int64_t nStartTimeMS = g_nSelectGlobalDefaultValue;

    bool fTimeoutReselect = false;  // for the log
    // Gathered by the first pass, for the second as well.
    std::shared_ptr<const JposCandidates> candidates;
};

// Adds so many producers to the selection, if the height is one for it; `forced` selects at any
// height. The times are those of the blocks that start the loop and seed the order. The caller
// holds cs_main.
void SelectMasterNodeByPayee(int height, uint32_t startTime, uint32_t scoreTime, unsigned int seats,
                             SPORK_SELECT_LOOP kind, bool forced, JposSelection& selection);
// Publishes a selection.
void UpdateMasternodeGlobalData(const JposSelection& selection);
int GetTimeoutCount();
void UpdateGlobalTimeoutCount(int count);
// A loop that starts with an earlier block than the tip makes up for the blocks between.
void UpdateGlobalPushforwardTime(int height);
// The heights of those two blocks, for a loop that follows the given height.
void updateForwardHeightAndScoreHeight(int height, int& forwardHeight, int& scoreHeight);

// Splits the value of SPORK_6_JPOS_ENABLED into the height from which it holds and the seats for
// official masternodes. False when it is too short for both.
bool SplitJposSpork(int64_t value, int& height, int& officialSeats);
