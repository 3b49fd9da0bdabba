#pragma once

#include <cstdint>
#include <span>

// The small seeded hash of the bloom filters; not for secrets.
uint32_t MurmurHash3(uint32_t seed, std::span<const unsigned char> data);
