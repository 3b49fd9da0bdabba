#pragma once

#include "util/fatalerror.h"

#include <cstddef>
#include <string>

class CValidationState;

// Budget of the coin cache in bytes. Up to half of it holds what has changed; the other half is for
// the part that was written last or is being written. Guarded by cs_main.
inline size_t nCoinCacheUsage = 1500000;

enum FlushMode {
    // Only what pruning requires.
    FLUSH_MODE_NONE,
    // Everything, when the coin cache is over its budget.
    FLUSH_MODE_IF_NEEDED,
    // As time and size ask for it.
    FLUSH_MODE_PERIODIC,
    FLUSH_MODE_ALWAYS,
};

// Writes block files, then the block index, then the coins, so that the disk never claims more than
// it holds. After a failed write nothing later is written. What is written is fixed at once; other
// threads do the rest, and only FLUSH_MODE_ALWAYS, pruning and IsReleaseDue() make it wait for
// them. Takes cs_main.
bool FlushStateToDisk(CValidationState& state, FlushMode mode);
void FlushStateToDisk();
void PruneAndFlush();

// The same, and notes the error in the state.
bool AbortWithFatalError(CValidationState& state, const std::string& message,
                         const std::string& userMessage = "");
