#pragma once

#include <cstddef>
#include <string>

class CValidationState;

// Budget of the coin cache in bytes. Guarded by cs_main.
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
// it holds. After a failed write nothing later is written. Takes cs_main.
bool FlushStateToDisk(CValidationState& state, FlushMode mode);
void FlushStateToDisk();
void PruneAndFlush();

// The end of every unrecoverable storage failure: requests the shutdown, then tells the user
// without waiting for an answer. Always false.
bool AbortWithFatalError(const std::string& message, const std::string& userMessage = "");
bool AbortWithFatalError(CValidationState& state, const std::string& message,
                         const std::string& userMessage = "");
