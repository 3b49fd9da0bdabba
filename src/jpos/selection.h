#pragma once

#include "util/sync.h"

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

class CBlock;
class CBlockIndex;

// Which masternodes produce the next blocks, one for each time slot of a loop.

// What the block check needs of a masternode in the loop.
struct JposProducer {
    // Text of the key id that must sign the block, and of the network address.
    std::string strKeyID;
    std::string strAddress;
    // Height of the block that holds the collateral; -1 when unknown.
    int nLockedTxHeight = -1;
};

enum JposSelectResult : int {
    g_nSelectGlobalDefaultValue = -999,  // nothing was decided
    g_nSelectMasterNodeFail = -1,
    g_nSelectMasterNodeReset = 0,
    g_nSelectMasterNodeSucc = 1,
};

// Guards the selection below. Taken after cs_main and last; nobody calls out while holding it.
extern CCriticalSection cs_jpos;
extern std::vector<JposProducer> g_vecResultMasternodes;
extern int64_t g_nStartNewLoopTimeMS;
// The slot of the last block that this node produced in the loop; -2 when there is none.
extern int g_nJposGeneratedIndex;
// How often the wait for a new block has run out at this tip.
extern int g_nTimeoutCount;
extern int g_nPushForwardTime;
extern int g_nSelectMasterNodeRet;
// A block is being connected: the reselection after a timeout waits.
extern bool g_fReceiveBlock;

// From -jpos_allow_masternode_sync_error_time: so many seconds after the masternode data was
// complete no loop is selected yet, because the data of other nodes may differ. 0 for none.
inline std::atomic<int64_t> g_nAllowMasterNodeSyncErrorTime{0};

// Seconds since the collateral became part of the chain, at that height; 0 when unknown.
unsigned int getCanbeSelectTime(const JposProducer& producer, int height);

// When the regular selection was first tried. Guarded by cs_main.
extern int64_t g_nFirstSelectMasterNodeTime;

// Called with cs_main for every newly connected block from the one before the first produced block
// on: starts a new loop when its time has come.
void SelectProducersForTip(const CBlockIndex* tip);

// The kinds of selection: without official masternodes, only them, and the others on the seats that
// they leave free.
enum SPORK_SELECT_LOOP {
    SELECT_GENERAL = 0,
    SELECT_OFFICIAL = 1,
    SELECT_BESIDE_OFFICIAL = 2,
};

// What one or more selections found. Values that were not decided change nothing.
struct JposSelection {
    std::vector<JposProducer> producers;
    bool fReplaceList = false;  // even by an empty one
    int nResult = g_nSelectGlobalDefaultValue;
    int nGeneratedIndex = g_nSelectGlobalDefaultValue;
    int64_t nStartTimeMS = g_nSelectGlobalDefaultValue;
};

// Adds so many producers to the selection, if the height is one for it; `forced` selects at any
// height. The times are those of the blocks that start the loop and seed the order.
void SelectMasterNodeByPayee(int height, uint32_t startTime, uint32_t scoreTime, unsigned int seats,
                             SPORK_SELECT_LOOP kind, bool forced, JposSelection& selection);
// Publishes a selection.
void UpdateMasternodeGlobalData(const JposSelection& selection);
// The heights of those two blocks, for a loop that follows the given height.
void updateForwardHeightAndScoreHeight(int height, int& forwardHeight, int& scoreHeight);

// Splits the value of SPORK_6_JPOS_ENABLED into the height from which it holds and the seats for
// official masternodes. False when it is too short for both.
bool SplitJposSpork(int64_t value, int& height, int& officialSeats);
