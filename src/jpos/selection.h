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
    g_nSelectMasterNodeFail = -1,
    g_nSelectMasterNodeReset = 0,
    g_nSelectMasterNodeSucc = 1,
};

// Guards the selection below. Taken after cs_main and last; nobody calls out while holding it.
extern CCriticalSection cs_jpos;
extern std::vector<JposProducer> g_vecResultMasternodes;
extern int64_t g_nStartNewLoopTimeMS;
extern int g_nPushForwardTime;
extern int g_nSelectMasterNodeRet;
// A block is being connected: the reselection after a timeout waits.
extern bool g_fReceiveBlock;

// From -jpos_allow_masternode_sync_error_time: so many seconds after the masternode data was
// complete no loop is selected yet, because the data of other nodes may differ. 0 for none.
inline std::atomic<int64_t> g_nAllowMasterNodeSyncErrorTime{0};

// Seconds since the collateral became part of the chain, at that height; 0 when unknown.
unsigned int getCanbeSelectTime(const JposProducer& producer, int height);

// Called with cs_main for every newly connected block from the one before the first produced block
// on: starts a new loop when its time has come.
void SelectProducersForTip(const CBlockIndex* tip);
