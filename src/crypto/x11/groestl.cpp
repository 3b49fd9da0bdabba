/*
 * Hashes 128-byte blocks with a chaining state of the same size, kept as rows so that one vector
 * operation treats sixteen columns at once. Each block m turns h into h ^ P(h ^ m) ^ Q(m), where P
 * and Q are the two forms of Permute. After the padded end h ^ P(h) is formed, and its second half
 * is the digest.
 */
#include "crypto/x11/aes.h"

namespace x11
{
namespace
{
// Eight rows of sixteen bytes; the bytes of a message fill it column by column.
using State = std::array<Block, 8>;

State ReadState(const uint8_t* bytes)
{
    uint8_t rows[8][16];
    // Byte 9, for example, lands in row 1 of column 1.
    for (int i = 0; i < 128; ++i) rows[i % 8][i / 8] = bytes[i];
    State state;
    for (int row = 0; row < 8; ++row) state[row] = ReadBlock(rows[row]);
    return state;
}

State operator^(const State& a, const State& b)
{
    State result;
#pragma GCC unroll 8
    for (int row = 0; row < 8; ++row) result[row] = a[row] ^ b[row];
    return result;
}

// The two permutations differ in their constants and in how far they turn each row.
enum class Kind { P, Q };

template <typename Aes, Kind kind>
State Permute(State a)
{
    constexpr Block columns = {0x00, 0x10, 0x20, 0x30, 0x40, 0x50, 0x60, 0x70,
                               0x80, 0x90, 0xa0, 0xb0, 0xc0, 0xd0, 0xe0, 0xf0};
    for (uint8_t round = 0; round < 14; ++round) {
        if constexpr (kind == Kind::P) {
            a[0] ^= columns ^ round;
            a = {Aes::template TurnAndSubstitute<0>(a[0]),
                 Aes::template TurnAndSubstitute<1>(a[1]),
                 Aes::template TurnAndSubstitute<2>(a[2]),
                 Aes::template TurnAndSubstitute<3>(a[3]),
                 Aes::template TurnAndSubstitute<4>(a[4]),
                 Aes::template TurnAndSubstitute<5>(a[5]),
                 Aes::template TurnAndSubstitute<6>(a[6]),
                 Aes::template TurnAndSubstitute<11>(a[7])};
        } else {
#pragma GCC unroll 8
            // The constants of Q touch every byte: all are inverted, and the last row also takes
            // the column and round numbers. P changes only the first row.
            for (Block& row : a) row = ~row;
            a[7] ^= columns ^ round;
            a = {
                Aes::template TurnAndSubstitute<1>(a[0]), Aes::template TurnAndSubstitute<3>(a[1]),
                Aes::template TurnAndSubstitute<5>(a[2]), Aes::template TurnAndSubstitute<11>(a[3]),
                Aes::template TurnAndSubstitute<0>(a[4]), Aes::template TurnAndSubstitute<2>(a[5]),
                Aes::template TurnAndSubstitute<4>(a[6]), Aes::template TurnAndSubstitute<6>(a[7])};
        }
        // Each column times the circulant matrix of 2, 2, 3, 4, 5, 3, 5, 7, with shared sums.
        State x, z;
#pragma GCC unroll 8
        for (int i = 0; i < 8; ++i) x[i] = a[i] ^ a[(i + 1) % 8];
#pragma GCC unroll 8
        for (int i = 0; i < 8; ++i) z[i] = x[i] ^ x[(i + 2) % 8] ^ a[(i + 6) % 8];
#pragma GCC unroll 8
        for (int i = 0; i < 8; ++i) {
            const Block y = x[(i + 3) % 8] ^ x[(i + 6) % 8];
            // For i = 0, four times a[3], a[4], a[6], a[7], twice a[0], a[1], a[2], a[5], a[7] and
            // once a[2], a[4], a[5], a[6], a[7] add up to the factors 2, 2, 3, 4, 5, 3, 5, 7. x
            // and z are complete by now, so a can be overwritten.
            a[i] = Double(Double(y) ^ z[(i + 7) % 8]) ^ z[(i + 4) % 8];
        }
    }
    return a;
}

template <typename Aes>
Digest Hash(Bytes message)
{
    // The size of the digest in bits, as a big-endian number in the last column.
    State h{};
    h[6][15] = 0x02;
    // The trailer holds the number of blocks including the padding, so this must agree with how
    // HashPadded splits: a rest of 119 bytes still fits one block with the one bit and the
    // trailer, 120 bytes need two.
    uint64_t blocks = message.size() / 128 + (message.size() % 128 + 1 + 8 > 128 ? 2 : 1);
    HashPadded<128, 8>(
        message,
        [&](const uint8_t* block, uint64_t) {
            const State m = ReadState(block);
            h = h ^ Permute<Aes, Kind::P>(h ^ m) ^ Permute<Aes, Kind::Q>(m);
        },
        [&](uint8_t* end) { WriteBE(end - 8, blocks); });
    h = h ^ Permute<Aes, Kind::P>(h);
    Digest digest;
    for (int i = 0; i < 64; ++i) digest[i] = h[i % 8][8 + i / 8];
    return digest;
}
}  // namespace

Digest Groestl512(Bytes message, bool aes)
{
    return aes ? Hash<HardwareAes>(message) : Hash<PortableAes>(message);
}
}  // namespace x11
