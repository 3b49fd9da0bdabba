/*
 * Hashes 32-byte blocks with a state of five groups of eight words. Absorb first mixes the block
 * into the groups and the groups with one another, then permutes each group on its own in eight
 * steps. The digest is the XOR of the five groups, read twice for 32 bytes each, and a block of
 * zeros is absorbed before each reading.
 */
#include "crypto/x11/bytes.h"

namespace x11
{
namespace
{
using Words = std::array<uint32_t, 8>;
using State = std::array<Words, 5>;

constexpr State initial = {{{0x6d251e69, 0x44b051e0, 0x4eaa6fb4, 0xdbf78465, 0x6e292011, 0x90152df4,
                             0xee058139, 0xdef610bb},
                            {0xc3b44b95, 0xd9d2f256, 0x70eee9a0, 0xde099fa3, 0x5d9b0557, 0x8fc944b3,
                             0xcf1ccf0e, 0x746cd581},
                            {0xf7efc89d, 0x5dba5781, 0x04016ce5, 0xad659c05, 0x0306194f, 0x666d1836,
                             0x24aa230a, 0x8b264ae7},
                            {0x858075d5, 0x36d79cce, 0xe571f7d7, 0x204b1f67, 0x35870c6a, 0x57e9e923,
                             0x14bcb808, 0x7cde72ce},
                            {0x6c68e9be, 0x5ec41e22, 0xc825b7c7, 0xaffb4363, 0xf5df3999, 0x0fc688f1,
                             0xb07224cc, 0x03e86cea}}};

// Two constants for each of the eight steps of the five permutations, from a shift register of 64
// bits whose halves trade places after each output.
struct StepConstants {
    uint32_t left[5][8], right[5][8];
};
constexpr StepConstants constants = [] {
    constexpr uint64_t seeds[5] = {0x181cca53380cde06, 0x5b6f0876f16f8594, 0x7e106ce938979cb0,
                                   0xbb62f36492e93c29, 0x9a025047cff2a940};
    StepConstants result{};
    for (int j = 0; j < 5; ++j) {
        uint64_t t = seeds[j];
        const auto next = [&t] {
            // Shifts left by one; a one bit that drops out at the top is fed back through the
            // fixed mask.
            t = t << 1 ^ (t >> 63 ? 0xc4d6496c55c61c8d : 0);
            const uint32_t output = static_cast<uint32_t>(t >> 32);
            t = std::rotl(t, 32);
            return output;
        };
        for (int step = 0; step < 8; ++step) {
            result.left[j][step] = next();
            result.right[j][step] = next();
        }
    }
    return result;
}();

Words operator^(const Words& a, const Words& b)
{
    Words result;
    for (int i = 0; i < 8; ++i) result[i] = a[i] ^ b[i];
    return result;
}

// Multiplies the eight bits of each column by x, modulo x^8 + x^4 + x^3 + x + 1.
Words Double(const Words& a)
{
    // Word i holds the factors of x^i, so each moves up one word, and a[7], now at x^8, returns as
    // x^4 + x^3 + x + 1 in words 4, 3, 1 and 0.
    return {a[7], a[0] ^ a[7], a[1], a[2] ^ a[7], a[3] ^ a[7], a[4], a[5], a[6]};
}

// Substitutes 32 elements of four bits at once, one from each bit position, with a0 as the lowest
// bit. Where all four words have a zero, a0, a2 and a3 end with a one and a1 with a zero: 0
// becomes 13.
inline void SubCrumb(uint32_t& a0, uint32_t& a1, uint32_t& a2, uint32_t& a3)
{
    uint32_t t = a0;
    a0 |= a1;
    a2 ^= a3;
    a1 = ~a1;
    a0 ^= a3;
    a3 &= t;
    a1 ^= a3;
    a3 ^= a2;
    a2 &= a0;
    a0 = ~a0;
    a2 ^= a1;
    a1 |= a3;
    t ^= a1;
    a3 ^= a2;
    a2 &= a1;
    a1 ^= a0;
    a0 = t;
}

inline void MixWord(uint32_t& a, uint32_t& b)
{
    b ^= a;
    a = std::rotl(a, 2) ^ b;
    b = std::rotl(b, 14) ^ a;
    a = std::rotl(a, 10) ^ b;
    b = std::rotl(b, 1);
}

void Absorb(State& v, Words m)
{
    const Words sum = Double(v[0] ^ v[1] ^ v[2] ^ v[3] ^ v[4]);
    for (Words& word : v) word = word ^ sum;
    State u;
    // u is kept apart from v because the last group still needs v[0] as it was.
    for (int j = 0; j < 5; ++j) u[j] = Double(v[j]) ^ v[(j + 1) % 5];
    for (int j = 0; j < 5; ++j) {
        // m is doubled after each group, so group j takes the block times x^j.
        v[j] = Double(u[j]) ^ u[(j + 4) % 5] ^ m;
        m = Double(m);
    }
    for (int j = 0; j < 5; ++j) {
        Words& a = v[j];
        for (int i = 4; i < 8; ++i) a[i] = std::rotl(a[i], j);
        for (int step = 0; step < 8; ++step) {
            SubCrumb(a[0], a[1], a[2], a[3]);
            // The upper half enters in another order, with a[5] as the lowest bit and a[4] as the
            // highest.
            SubCrumb(a[5], a[6], a[7], a[4]);
#pragma GCC unroll 4
            for (int i = 0; i < 4; ++i) MixWord(a[i], a[i + 4]);
            a[0] ^= constants.left[j][step];
            a[4] ^= constants.right[j][step];
        }
    }
}
}  // namespace

Digest Luffa512(Bytes message)
{
    State v = initial;
    HashPadded<32, 0>(
        message,
        [&](const uint8_t* block, uint64_t) {
            Words m;
            for (int i = 0; i < 8; ++i) m[i] = ReadBE<uint32_t>(block + 4 * i);
            Absorb(v, m);
        },
        [](uint8_t*) {});
    Digest digest;
    for (int half = 0; half < 2; ++half) {
        Absorb(v, {});
        const Words sum = v[0] ^ v[1] ^ v[2] ^ v[3] ^ v[4];
        for (int i = 0; i < 8; ++i) WriteBE(&digest[32 * half + 4 * i], sum[i]);
    }
    return digest;
}
}  // namespace x11
