#pragma once

#include "util/uint256.h"

#include <map>
#include <ostream>
#include <string>

// What the blocks of the active chain add up to: the tip, the coins, and every record of the
// indexes that disconnecting a block restores. It depends on the chain alone, not on the way to it.
struct ChainState {
    uint256 tip;
    std::map<uint256, std::string> coins;
    std::map<std::string, std::string> records;

    // Takes cs_main.
    static ChainState Now();

    bool operator==(const ChainState&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const ChainState& state)
    {
        return out << state.tip.GetHex() << ", " << state.coins.size() << " coins, "
                   << state.records.size() << " records";
    }
};
