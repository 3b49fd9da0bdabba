/*
 * Computes SHA-1 over input given in pieces, with the state, the buffer and the byte count kept in
 * the object between calls. Write and Finalize reach Compress through callbacks given to
 * AbsorbBytes and PadAndCompress. Compress stretches each 64-byte block to 80 words, runs 80
 * rounds on a copy of the state and adds the copy back.
 */
#include "crypto/sha1.h"

#include <bit>

#include "crypto/block_hasher.h"
#include "util/endian.h"

namespace
{

void Compress(uint32_t* state, const unsigned char* blocks, size_t count)
{
    for (; count > 0; --count, blocks += 64) {
        uint32_t w[80];
        for (int i = 0; i < 16; ++i) w[i] = ReadBE<uint32_t>(blocks + 4 * i);
        for (int i = 16; i < 80; ++i)
            w[i] = std::rotl(w[i - 3] ^ w[i - 8] ^ w[i - 14] ^ w[i - 16], 1);

        uint32_t a = state[0], b = state[1], c = state[2], d = state[3], e = state[4];
        const auto rounds = [&](int first, uint32_t constant, auto f) {
            for (int i = first; i < first + 20; ++i) {
                const uint32_t next = std::rotl(a, 5) + f(b, c, d) + e + constant + w[i];
                // The assignments run from e down to a, so that each takes the old value of its
                // neighbour.
                e = d, d = c, c = std::rotl(b, 30), b = a, a = next;
            }
        };
        const auto parity = [](uint32_t x, uint32_t y, uint32_t z) { return x ^ y ^ z; };
        // This picks y where x has a set bit and z elsewhere, with three operations instead of
        // four.
        rounds(0, 0x5A827999, [](uint32_t x, uint32_t y, uint32_t z) { return z ^ (x & (y ^ z)); });
        rounds(20, 0x6ED9EBA1, parity);
        rounds(40, 0x8F1BBCDC,
               [](uint32_t x, uint32_t y, uint32_t z) { return (x & y) | (z & (x | y)); });
        rounds(60, 0xCA62C1D6, parity);
        state[0] += a, state[1] += b, state[2] += c, state[3] += d, state[4] += e;
    }
}

}  // namespace

CSHA1::CSHA1() : state{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0} {}

CSHA1& CSHA1::Write(const unsigned char* data, size_t len)
{
    AbsorbBytes(buffer, bytes, data, len, [&](auto... blocks) { Compress(state, blocks...); });
    return *this;
}

void CSHA1::Finalize(unsigned char* out)
{
    PadAndCompress<8>(
        buffer, bytes, [&](unsigned char* end) { WriteBE(end - 8, bytes * 8); },
        [&](auto... blocks) { Compress(state, blocks...); });
    for (int i = 0; i < 5; ++i) WriteBE(out + 4 * i, state[i]);
}
