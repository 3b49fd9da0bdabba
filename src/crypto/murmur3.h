#pragma once

#include <cstdint>
#include <vector>

// The small seeded hash of the bloom filters; not for secrets.
uint32_t MurmurHash3(uint32_t seed, const std::vector<unsigned char>& data);
