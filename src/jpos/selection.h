#pragma once

#include "util/sync.h"
#include "validation/loophooks.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct JposCandidates;

// Which masternodes produce the next blocks, one for each time slot of a loop.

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
