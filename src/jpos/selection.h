#pragma once

#include "consensus/heights.h"
#include "jpos/candidates.h"
#include "jpos/loop.h"

#include <atomic>
#include <compare>
#include <cstdint>

class CBlockIndex;

// Which masternodes produce the next blocks, one for each time slot of a loop.

// From -jpos_allow_masternode_sync_error_time: so many seconds after the masternode data was
// complete no loop is selected yet, because the data of other nodes may differ. 0 for none.
inline std::atomic<int64_t> g_nAllowMasterNodeSyncErrorTime{0};

// The kinds of pass: without regard to official masternodes, only them, the others on the seats
// that they leave free, and only them because the chain has stood still for long.
enum SPORK_SELECT_LOOP {
    SELECT_GENERAL = 0,
    SELECT_OFFICIAL = 1,
    SELECT_BESIDE_OFFICIAL = 2,
    SELECT_OFFICIAL_AFTER_TIMEOUTS = 3,
};

// What a loop follows from, but for the masternode list.
struct LoopOccasion {
    const CBlockIndex* block;  // the last one before the loop
    int64_t time;
    int timeouts;
    SPORK_SELECT_LOOP kind = SELECT_GENERAL;
    int seats = g_nMasternodeJPosCount;

    auto operator<=>(const LoopOccasion&) const = default;
};
// The loop that begins there, by the masternode list as it is now. Takes some milliseconds. The
// caller holds cs_main.
JposLoop SelectLoop(const LoopOccasion& occasion);

// A loop that one or more passes fill.
struct JposSelection {
    int height;  // of the block that it follows
    uint32_t scoreTime;
    JposCandidates candidates;
    JposLoop loop;
};

// Adds so many producers, and sets the result.
void SelectMasterNodeByPayee(int seats, SPORK_SELECT_LOOP kind, JposSelection& selection);
// Whether this node has recorded payees for long enough.
bool HasPayeeHistory(int height);
// The heights of the blocks whose times start a loop and seed its order, for a loop that follows
// the given height. One that starts with an earlier block makes up for the blocks between.
void updateForwardHeightAndScoreHeight(int height, int timeouts, int& forwardHeight,
                                       int& scoreHeight);

// Splits the value of SPORK_6_JPOS_ENABLED into the height from which it holds and the seats for
// official masternodes. False when it is too short for both.
bool SplitJposSpork(int64_t value, int& height, int& officialSeats);
