// What makes an output the collateral of a masternode.
#pragma once

#include "primitives/amount.h"

inline constexpr CAmount MN_COLLATERAL_AMOUNT = 1000 * COIN;
inline constexpr int MN_COLLATERAL_MIN_MONTHS = 6;
