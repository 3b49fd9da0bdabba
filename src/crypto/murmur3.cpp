/*
 * Mixes the data four bytes at a time into a 32-bit state that starts as the seed, then works in
 * the leftover bytes and the length and scatters the bits.
 */
#include "crypto/murmur3.h"

#include <bit>

#include "util/endian.h"

uint32_t MurmurHash3(uint32_t seed, std::span<const unsigned char> data)
{
    const auto scramble = [](uint32_t k) { return std::rotl(k * 0xCC9E2D51, 15) * 0x1B873593; };
    uint32_t h = seed;
    const size_t whole = data.size() / 4 * 4;
    for (size_t i = 0; i < whole; i += 4) {
        h = std::rotl(h ^ scramble(ReadLE<uint32_t>(data.data() + i)), 13) * 5 + 0xE6546B64;
    }
    uint32_t tail = 0;
    // Seven bytes of data leave bytes 6, 5 and 4, read downwards so that byte 4 ends up lowest.
    // With nothing left tail is 0, which scramble keeps at 0.
    for (size_t i = data.size(); i > whole; --i) tail = tail << 8 | data[i - 1];
    h ^= scramble(tail);
    h ^= static_cast<uint32_t>(data.size());
    h = (h ^ h >> 16) * 0x85EBCA6B;
    h = (h ^ h >> 13) * 0xC2B2AE35;
    return h ^ h >> 16;
}
