// What validation asks about whose turn it is, and tells about the tip. Defined in jpos/.
#pragma once

#include "validation/turn.h"

class CBlockIndex;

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
