/*
 * Absorbs a message into 25 lanes of 64 bits, 72 bytes at a time, with Permute after each block,
 * and reads the digest from the first eight lanes. The last 16 lanes never take message bytes
 * directly. The padding bits stand in other places than those of HashPadded, so the message is
 * split here.
 */
#include "crypto/x11/bytes.h"

namespace x11
{
namespace
{
constexpr uint64_t roundConstants[24] = {
    0x0000000000000001, 0x0000000000008082, 0x800000000000808a, 0x8000000080008000,
    0x000000000000808b, 0x0000000080000001, 0x8000000080008081, 0x8000000000008009,
    0x000000000000008a, 0x0000000000000088, 0x0000000080008009, 0x000000008000000a,
    0x000000008000808b, 0x800000000000008b, 0x8000000000008089, 0x8000000000008003,
    0x8000000000008002, 0x8000000000000080, 0x000000000000800a, 0x800000008000000a,
    0x8000000080008081, 0x8000000000008080, 0x0000000080000001, 0x8000000080008008};

// Each lane moves to the place of the next one in this list, turned so far.
constexpr int lanes[24] = {1, 10, 7,  11, 17, 18, 3, 5,  16, 8,  21, 24,
                           4, 15, 23, 19, 13, 12, 2, 20, 14, 22, 9,  6};
// Entry i is (i + 1)(i + 2) / 2 modulo 64; the eleventh, 66, becomes 2.
constexpr int turns[24] = {1,  3,  6,  10, 15, 21, 28, 36, 45, 55, 2,  14,
                           27, 41, 56, 8,  25, 43, 62, 18, 39, 61, 20, 44};

void Permute(uint64_t (&a)[25])
{
    for (const uint64_t constant : roundConstants) {
        uint64_t column[5], b[25];
#pragma GCC unroll 5
        // All five parities are taken before a lane changes, since each column is mixed with two
        // of them.
        for (int x = 0; x < 5; ++x) column[x] = a[x] ^ a[x + 5] ^ a[x + 10] ^ a[x + 15] ^ a[x + 20];
#pragma GCC unroll 5
        for (int x = 0; x < 5; ++x) {
            const uint64_t parity = column[(x + 4) % 5] ^ std::rotl(column[(x + 1) % 5], 1);
#pragma GCC unroll 5
            for (int y = 0; y < 25; y += 5) a[x + y] ^= parity;
        }
        b[0] = a[0];
#pragma GCC unroll 24
        for (int i = 0; i < 24; ++i) {
            // Lane 1 goes to place 10 turned by 1, and the last entry, lane 6, to place 1 turned
            // by 44. Lane 0 is not in the list, hence the copy above.
            b[lanes[(i + 1) % 24]] = std::rotl(a[lanes[i]], turns[i]);
        }
#pragma GCC unroll 5
        for (int y = 0; y < 25; y += 5) {
#pragma GCC unroll 5
            for (int x = 0; x < 5; ++x) {
                a[x + y] = b[x + y] ^ (~b[(x + 1) % 5 + y] & b[(x + 2) % 5 + y]);
            }
        }
        a[0] ^= constant;
    }
}
}  // namespace

Digest Keccak512(Bytes message)
{
    constexpr size_t rate = 72;
    uint64_t a[25] = {};
    const auto absorb = [&](const uint8_t* block) {
        for (size_t i = 0; i < rate / 8; ++i) a[i] ^= ReadLE<uint64_t>(block + 8 * i);
        Permute(a);
    };
    for (; message.size() >= rate; message = message.subspan(rate)) absorb(message.data());
    uint8_t end[rate] = {};
    if (!message.empty()) std::memcpy(end, message.data(), message.size());
    end[message.size()] = 0x01;
    // With 71 bytes left both marks share the last byte, which becomes 0x81; a plain assignment
    // would lose the first.
    end[rate - 1] |= 0x80;
    absorb(end);
    Digest digest;
    for (int i = 0; i < 8; ++i) WriteLE(&digest[8 * i], a[i]);
    return digest;
}
}  // namespace x11
