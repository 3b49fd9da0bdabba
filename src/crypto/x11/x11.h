#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "util/uint256.h"

namespace x11
{
uint256 HashBytes(const uint8_t* data, size_t size);
}

// The hash that identifies a block and is held against its target: eleven 512-bit hash functions,
// each over the digest of the one before, and the first half of the last digest as it stands. Takes
// a contiguous range of bytes of any length, in practice the 80 bytes of a header. Cannot fail, and
// any number of threads may hash at once. It costs several microseconds: keep the result.
template <typename Iterator>
uint256 HashX11(Iterator begin, Iterator end)
{
    static_assert(sizeof(*begin) == 1);
    return x11::HashBytes(reinterpret_cast<const uint8_t*>(std::to_address(begin)),
                          static_cast<size_t>(end - begin));
}
