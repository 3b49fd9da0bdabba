#pragma once

#include "primitives/amount.h"

// Pure functions of the chain's parameters.

// Whether a superblock may be paid at this height.
bool IsSuperblockHeight(int height);
// The most that a superblock may pay; 0 at other heights.
CAmount GetSuperblockPaymentsLimit(int height);
