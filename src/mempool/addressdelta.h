#pragma once

#include "primitives/amount.h"
#include "storage/indexrecords.h"
#include "util/uint256.h"

#include <compare>
#include <cstdint>

// A change that an input or output of a pool transaction makes to the coins of an address. The
// records of one address are adjacent.
struct CMempoolAddressDeltaKey {
    int32_t nAddressType = ADDRESS_NONE;
    uint160 hashAddress;
    uint256 txid;
    uint32_t nIndex = 0;  // of the input or output
    int32_t fSpending = 0;

    auto operator<=>(const CMempoolAddressDeltaKey&) const = default;
};

struct CMempoolAddressDelta {
    int64_t nTime = 0;    // when the transaction entered the pool
    CAmount nAmount = 0;  // negative when it is spent
    // The output that an input spends.
    uint256 prevhash;
    uint32_t prevout = 0;
};
