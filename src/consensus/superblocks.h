#pragma once

#include "primitives/amount.h"

// Pure functions of the chain's parameters.

// Whether a superblock may be paid at this height.
bool IsSuperblockHeight(int height);
// The first one above that height.
int GetNextSuperblockHeight(int height);
// The last one up to that height, 0 for none.
int GetLastSuperblockHeight(int height);
// The most that a superblock may pay; 0 at other heights.
CAmount GetSuperblockPaymentsLimit(int height);
