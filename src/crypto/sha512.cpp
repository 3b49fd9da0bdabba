/*
 * Computes SHA-512 over input given in pieces, with eight 64-bit words of state. Write and
 * Finalize reach Compress through callbacks given to AbsorbBytes and PadAndCompress. Compress
 * takes blocks of 128 bytes and runs 80 rounds on a copy of the state, making the message words in
 * a ring of 16 as it goes.
 */
#include "crypto/sha512.h"

#include <bit>

#include "crypto/block_hasher.h"
#include "crypto/sha2_constants.h"
#include "util/endian.h"

namespace
{

void Compress(uint64_t* state, const unsigned char* blocks, size_t count)
{
    for (; count > 0; --count, blocks += 128) {
        uint64_t w[16];
        uint64_t v[8];
        std::copy_n(state, 8, v);
        for (int first = 0; first < 80; first += 16) {
#pragma GCC unroll 16
            for (int i = 0; i < 16; ++i) {
                if (first == 0) {
                    w[i] = ReadBE<uint64_t>(blocks + 8 * i);
                } else {
                    // w[i] still holds the word of 16 rounds ago, so word 16 is made from words 0,
                    // 1, 9 and 14.
                    const uint64_t x = w[(i + 1) & 15], y = w[(i + 14) & 15];
                    w[i] += (std::rotr(x, 1) ^ std::rotr(x, 8) ^ x >> 7) + w[(i + 9) & 15] +
                            (std::rotr(y, 19) ^ std::rotr(y, 61) ^ y >> 6);
                }
                // The eight variables change places each round instead of being moved.
                const auto at = [&](int place) -> uint64_t& { return v[(place - i) & 7]; };
                const uint64_t a = at(0), e = at(4);
                const uint64_t sum =
                    at(7) + (std::rotr(e, 14) ^ std::rotr(e, 18) ^ std::rotr(e, 41)) +
                    (at(6) ^ (e & (at(5) ^ at(6)))) + SHA512_ROUNDS[first + i] + w[i];
                // Place 3 is place 4 of the next round, so d plus the sum becomes the new e.
                at(3) += sum;
                at(7) = sum + (std::rotr(a, 28) ^ std::rotr(a, 34) ^ std::rotr(a, 39)) +
                        ((a & at(1)) | (at(2) & (a | at(1))));
            }
        }
        for (int i = 0; i < 8; ++i) state[i] += v[i];
    }
}

}  // namespace

CSHA512::CSHA512()
{
    std::copy(SHA512_INITIAL.begin(), SHA512_INITIAL.end(), state);
}

CSHA512& CSHA512::Write(const unsigned char* data, size_t len)
{
    AbsorbBytes(buffer, bytes, data, len, [&](auto... blocks) { Compress(state, blocks...); });
    return *this;
}

void CSHA512::Finalize(unsigned char* out)
{
    // SHA-512 keeps 16 bytes for the length, of which the 64-bit count fills only the last eight.
    PadAndCompress<16>(
        buffer, bytes, [&](unsigned char* end) { WriteBE(end - 8, bytes * 8); },
        [&](auto... blocks) { Compress(state, blocks...); });
    for (int i = 0; i < 8; ++i) WriteBE(out + 8 * i, state[i]);
}
