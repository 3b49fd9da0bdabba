#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// The compression function of SHA-256 in several forms that give equal results.

using Sha256Compress = void (*)(uint32_t* state, const unsigned char* blocks, size_t count);

// What this processor can run, the fastest first.
std::vector<Sha256Compress> AvailableSha256Compress();
