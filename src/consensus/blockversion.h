// How a block's version is laid out when it signals rule changes.
#pragma once

#include <cstdint>

// A version signals only when its highest three bits are 001. Each lower bit stands for a rule.
constexpr uint32_t VERSION_TOP_MASK = 0xE0000000;
constexpr uint32_t VERSION_TOP_BITS = 0x20000000;

// The bits that a version signals; none for one that does not signal.
constexpr uint32_t SignalsOf(uint32_t version)
{
    return (version & VERSION_TOP_MASK) == VERSION_TOP_BITS ? version & ~VERSION_TOP_MASK : 0;
}
