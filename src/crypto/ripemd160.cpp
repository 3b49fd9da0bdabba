/*
 * Computes RIPEMD-160 over input given in pieces. Write hands the bytes to AbsorbBytes and
 * Finalize turns to PadAndCompress, and both pass a callback that runs Compress on the state.
 * Compress takes each 64-byte block through two separate lines of 80 steps and then adds both into
 * the state. Input has to be written before Finalize, which puts the state out as 20 bytes.
 */
#include "crypto/ripemd160.h"

#include <bit>
#include <utility>

#include "crypto/block_hasher.h"
#include "util/endian.h"

namespace
{

// Which word of the block a step takes and how far it rotates, for both lines.
constexpr unsigned char WORD[2][80] = {
    {0,  1, 2,  3, 4,  5,  6, 7,  8, 9,  10, 11, 12, 13, 14, 15, 7,  4,  13, 1,
     10, 6, 15, 3, 12, 0,  9, 5,  2, 14, 11, 8,  3,  10, 14, 4,  9,  15, 8,  1,
     2,  7, 0,  6, 13, 11, 5, 12, 1, 9,  11, 10, 0,  8,  12, 4,  13, 3,  7,  15,
     14, 5, 6,  2, 4,  0,  5, 9,  7, 12, 2,  10, 14, 1,  3,  8,  11, 6,  15, 13},
    {5,  14, 7,  0,  9,  2,  11, 4,  13, 6, 15, 8, 1,  10, 3,  12, 6, 11, 3, 7,
     0,  13, 5,  10, 14, 15, 8,  12, 4,  9, 1,  2, 15, 5,  1,  3,  7, 14, 6, 9,
     11, 8,  12, 2,  10, 0,  4,  13, 8,  6, 4,  1, 3,  11, 15, 0,  5, 12, 2, 13,
     9,  7,  10, 14, 12, 15, 10, 4,  1,  5, 8,  7, 6,  2,  13, 14, 0, 3,  9, 11}};
constexpr unsigned char ROTATION[2][80] = {
    {11, 14, 15, 12, 5, 8,  7,  9,  11, 13, 14, 15, 6,  7,  9,  8,  7,  6,  8,  13,
     11, 9,  7,  15, 7, 12, 15, 9,  11, 7,  13, 12, 11, 13, 6,  7,  14, 9,  13, 15,
     14, 8,  13, 6,  5, 12, 7,  5,  11, 12, 14, 15, 14, 15, 9,  8,  9,  14, 5,  6,
     8,  6,  5,  12, 9, 15, 5,  11, 6,  8,  13, 12, 5,  12, 13, 14, 11, 8,  5,  6},
    {8,  9,  9,  11, 13, 15, 15, 5, 7,  7,  8,  11, 14, 14, 12, 6,  9,  13, 15, 7,
     12, 8,  9,  11, 7,  7,  12, 7, 6,  15, 13, 11, 9,  7,  15, 11, 8,  6,  6,  14,
     12, 13, 5,  14, 13, 13, 7,  5, 15, 5,  8,  11, 14, 14, 6,  14, 6,  9,  12, 9,
     12, 5,  15, 8,  8,  5,  12, 9, 12, 5,  14, 6,  8,  13, 6,  5,  15, 13, 11, 11}};
// The left line adds nothing in its first round and the right one nothing in its last, the two
// rounds that mix by plain exclusive or.
constexpr uint32_t CONSTANT[2][5] = {{0, 0x5A827999, 0x6ED9EBA1, 0x8F1BBCDC, 0xA953FD4E},
                                     {0x50A28BE6, 0x5C4DD124, 0x6D703EF3, 0x7A6D76E9, 0}};

template <int FUNCTION>
uint32_t Mix(uint32_t x, uint32_t y, uint32_t z)
{
    if constexpr (FUNCTION == 0) return x ^ y ^ z;
    if constexpr (FUNCTION == 1) return (x & y) | (~x & z);
    if constexpr (FUNCTION == 2) return (x | ~y) ^ z;
    // Here z chooses: where its bit is set the result takes x, elsewhere y.
    if constexpr (FUNCTION == 3) return (x & z) | (y & ~z);
    if constexpr (FUNCTION == 4) return x ^ (y | ~z);
}

// The left line goes through the five functions forwards, the right one backwards.
template <int LINE, int ROUND>
void Round(uint32_t (&v)[5], const uint32_t* block)
{
    // In round 1 the left line uses function 1 and the right one 4 - 1 = 3.
    constexpr int FUNCTION = LINE == 0 ? ROUND : 4 - ROUND;
#pragma GCC unroll 16
    for (int i = ROUND * 16; i < ROUND * 16 + 16; ++i) {
        const uint32_t sum =
            v[0] + Mix<FUNCTION>(v[1], v[2], v[3]) + block[WORD[LINE][i]] + CONSTANT[LINE][ROUND];
        const uint32_t next = std::rotl(sum, ROTATION[LINE][i]) + v[4];
        // Each word is read before it is overwritten, so the order matters; v[1] comes last since
        // v[2] takes its old value.
        v[0] = v[4], v[4] = v[3], v[3] = std::rotl(v[2], 10), v[2] = v[1], v[1] = next;
    }
}

// The fold runs rounds 0 to 4 in order. Neither line touches the other's words, so taking them in
// turn does not alter the result.
template <int... ROUND>
void BothLines(uint32_t (&left)[5], uint32_t (&right)[5], const uint32_t* block,
               std::integer_sequence<int, ROUND...>)
{
    ((Round<0, ROUND>(left, block), Round<1, ROUND>(right, block)), ...);
}

void Compress(uint32_t* state, const unsigned char* blocks, size_t count)
{
    for (; count > 0; --count, blocks += 64) {
        uint32_t block[16];
        for (int i = 0; i < 16; ++i) block[i] = ReadLE<uint32_t>(blocks + 4 * i);
        uint32_t left[5], right[5];
        std::copy_n(state, 5, left);
        std::copy_n(state, 5, right);
        BothLines(left, right, block, std::make_integer_sequence<int, 5>());
        // Each sum is stored one place below the state word it starts with. The one for state[0]
        // waits in first because state[4] still needs the old state[0].
        const uint32_t first = state[1] + left[2] + right[3];
        state[1] = state[2] + left[3] + right[4];
        state[2] = state[3] + left[4] + right[0];
        state[3] = state[4] + left[0] + right[1];
        state[4] = state[0] + left[1] + right[2];
        state[0] = first;
    }
}

}  // namespace

CRIPEMD160::CRIPEMD160() : state{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0} {}

CRIPEMD160& CRIPEMD160::Write(const unsigned char* data, size_t len)
{
    AbsorbBytes(buffer, bytes, data, len, [&](auto... blocks) { Compress(state, blocks...); });
    return *this;
}

void CRIPEMD160::Finalize(unsigned char* out)
{
    // The bit count is little-endian here: 3 bytes of input give 24, stored as 0x18 and seven
    // zeros.
    PadAndCompress<8>(
        buffer, bytes, [&](unsigned char* end) { WriteLE(end - 8, bytes * 8); },
        [&](auto... blocks) { Compress(state, blocks...); });
    for (int i = 0; i < 5; ++i) WriteLE(out + 4 * i, state[i]);
}
