// The arithmetic of a selection, which every node must do alike: the order of candidates, their
// tiers, and the seats of each tier. Nothing here reads any state.
#pragma once

#include "jpos/candidates.h"

#include <array>
#include <cstdint>
#include <vector>

using JposTier = std::vector<const JposCandidate*>;

// Puts the candidates in the order of their seats. The label serves the log.
void SortMasternodeByScore(JposTier& candidates, uint32_t scoreTime, const char* label);

// Those paid within half as many blocks as there are candidates, within twice that, and the rest.
inline constexpr size_t JPOS_TIERS = 3;
std::array<JposTier, JPOS_TIERS> SplitIntoTiers(const JposTier& candidates, int height);

// The seats of a tier: its share by size, and what it gets of the seats left over. That is negative
// where the share exceeds the tier.
struct TierSeats {
    int share = 0;
    int increase = 0;
    int taken = 0;
};
// At least one tier is not empty.
std::array<TierSeats, JPOS_TIERS> DivideSeats(const std::array<int, JPOS_TIERS>& sizes, int seats);
