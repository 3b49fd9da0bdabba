#pragma once

#include <cstdint>

class CBlockIndex;

// The sequence locks of a pool transaction as last computed, valid while maxInputBlock is in the
// active chain.
struct LockPoints {
    int height = 0;
    int64_t time = 0;
    CBlockIndex* maxInputBlock = nullptr;
};
