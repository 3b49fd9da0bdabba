/*
 * Computes BLAKE-512 of a whole message in one call. HashPadded passes blocks and bit counts to
 * Compress through a callback. Compress mixes a block into 16 working words, of which the chaining
 * value fills one half and constants the other, and folds both halves back into the chaining
 * value. Blake512 writes that out big-endian.
 */
#include "crypto/x11/bytes.h"

namespace x11
{
namespace
{
// The first 1024 bits of pi after the point.
constexpr uint64_t pi[16] = {
    0x243f6a8885a308d3, 0x13198a2e03707344, 0xa4093822299f31d0, 0x082efa98ec4e6c89,
    0x452821e638d01377, 0xbe5466cf34e90c6c, 0xc0ac29b7c97c50dd, 0x3f84d5b5b5470917,
    0x9216d5d98979fb1b, 0xd1310ba698dfb5ac, 0x2ffd72dbd01adfb7, 0xb8e1afed6a267e96,
    0xba7c9045f12c7f99, 0x24a19947b3916cf7, 0x0801f2e2858efc16, 0x636920d871574e69};

constexpr std::array<uint64_t, 8> initial = {
    0x6a09e667f3bcc908, 0xbb67ae8584caa73b, 0x3c6ef372fe94f82b, 0xa54ff53a5f1d36f1,
    0x510e527fade682d1, 0x9b05688c2b3e6c1f, 0x1f83d9abfb41bd6b, 0x5be0cd19137e2179};

// Row r pairs message words with constants for round r; rounds 10 to 15 use rows 0 to 5 again.
constexpr uint8_t order[10][16] = {{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15},
                                   {14, 10, 4, 8, 9, 15, 13, 6, 1, 12, 0, 2, 11, 7, 5, 3},
                                   {11, 8, 12, 0, 5, 2, 15, 13, 10, 14, 3, 6, 7, 1, 9, 4},
                                   {7, 9, 3, 1, 13, 12, 11, 14, 2, 6, 5, 10, 4, 0, 15, 8},
                                   {9, 0, 5, 7, 2, 4, 10, 15, 14, 1, 11, 12, 6, 8, 3, 13},
                                   {2, 12, 6, 10, 0, 11, 8, 3, 4, 13, 7, 5, 15, 14, 1, 9},
                                   {12, 5, 1, 15, 14, 13, 4, 10, 0, 7, 6, 3, 9, 2, 8, 11},
                                   {13, 11, 7, 14, 12, 1, 3, 9, 5, 0, 15, 4, 8, 6, 2, 10},
                                   {6, 15, 14, 9, 11, 3, 0, 8, 12, 2, 13, 7, 1, 4, 10, 5},
                                   {10, 2, 8, 4, 7, 6, 1, 5, 15, 11, 9, 14, 3, 12, 13, 0}};

void Compress(std::array<uint64_t, 8>& h, const uint8_t* block, uint64_t bits)
{
    uint64_t m[16], v[16];
    for (int i = 0; i < 16; ++i) m[i] = ReadBE<uint64_t>(block + 8 * i);
    for (int i = 0; i < 8; ++i) {
        v[i] = h[i];
        v[i + 8] = pi[i];
    }
    // BLAKE-512 has a 128-bit count whose upper half goes into v[14] and v[15]. With a 64-bit
    // count that half is zero, so those two stay as they are.
    v[12] ^= bits;
    v[13] ^= bits;
    for (int round = 0; round < 16; ++round) {
        const uint8_t* index = order[round % 10];
        const auto mix = [&](uint64_t& a, uint64_t& b, uint64_t& c, uint64_t& d) {
            // Each call moves index on by two, so the eight calls below use up one row and their
            // order matters.
            const int first = *index++, second = *index++;
            a += b + (m[first] ^ pi[second]);
            d = std::rotr(d ^ a, 32);
            c += d;
            b = std::rotr(b ^ c, 25);
            a += b + (m[second] ^ pi[first]);
            d = std::rotr(d ^ a, 16);
            c += d;
            b = std::rotr(b ^ c, 11);
        };
        mix(v[0], v[4], v[8], v[12]);
        mix(v[1], v[5], v[9], v[13]);
        mix(v[2], v[6], v[10], v[14]);
        mix(v[3], v[7], v[11], v[15]);
        // The four calls before mixed the columns of a 4 by 4 square; these mix its diagonals.
        mix(v[0], v[5], v[10], v[15]);
        mix(v[1], v[6], v[11], v[12]);
        mix(v[2], v[7], v[8], v[13]);
        mix(v[3], v[4], v[9], v[14]);
    }
    for (int i = 0; i < 8; ++i) h[i] ^= v[i] ^ v[i + 8];
}
}  // namespace

Digest Blake512(Bytes message)
{
    std::array<uint64_t, 8> h = initial;
    HashPadded<128, 16>(
        message, [&](const uint8_t* block, uint64_t bits) { Compress(h, block, bits); },
        [&](uint8_t* end) {
            // BLAKE-512 sets the bit right before the 16-byte length. It is or-ed in because the
            // byte may also hold the first padding bit: with 111 message bytes in the last block
            // it becomes 0x81.
            end[-17] |= 1;
            WriteBE(end - 8, uint64_t{message.size()} * 8);
        });
    Digest digest;
    for (int i = 0; i < 8; ++i) WriteBE(&digest[8 * i], h[i]);
    return digest;
}
}  // namespace x11
