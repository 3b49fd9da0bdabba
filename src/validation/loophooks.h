// What validation asks about whose turn it is. Defined in jpos/.
#pragma once

#include "validation/turn.h"

class CBlockIndex;

// The loop that answers for a block of that time on top of another one, on whatever branch. Empty
// while nobody can judge. The caller holds cs_main.
JposLoop GetLoop(const CBlockIndex& prev, int64_t time);
// Whether that one is at hand. To select it takes long.
bool HasLoop(const CBlockIndex& prev, int64_t time);
// The one for a block on the tip now. Takes cs_main.
JposLoop GetCurrentLoop();
// Back to the state at start-up, when the chain is unloaded. The caller holds cs_main.
void ForgetLoops();
