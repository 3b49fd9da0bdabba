// Whether private keys belong to the public keys that stand beside them.
#pragma once

#include "keys/key.h"
#include "keys/pubkey.h"

#include <cstddef>
#include <span>
#include <utility>
#include <vector>

using KeyPair = std::pair<CPubKey, CKey>;

// The places of those that do not belong together; an invalid key belongs to none. Needs ECC_Start.
//
// Thousands at once take about half the time. Public keys add up as their private keys do, so the
// strong generator throws each pair into 12 of 256 sums, and every sum has to fit. Whatever the
// other pairs are, a wrong one stays hidden only if it falls into each sum one certain number of
// times: at most 12! of its 256^12 throws do that, which is less than one in 2^67.
std::vector<size_t> FindMismatches(std::span<const KeyPair> pairs);
