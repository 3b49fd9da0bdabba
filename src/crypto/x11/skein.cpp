#include "crypto/x11/bytes.h"

namespace x11
{
namespace
{
using Words = std::array<uint64_t, 8>;

enum BlockType : uint64_t { CONFIG = 4, MESSAGE = 48, OUTPUT = 63 };
constexpr uint64_t FIRST = uint64_t{1} << 62;
constexpr uint64_t FINAL = uint64_t{1} << 63;

constexpr int rotations[8][4] = {{46, 36, 19, 37}, {33, 27, 14, 42}, {17, 49, 36, 39},
                                 {44, 9, 54, 56},  {39, 30, 34, 24}, {13, 50, 10, 17},
                                 {25, 29, 39, 43}, {8, 35, 56, 22}};

// Four rounds of the cipher. Instead of moving the words after each round, the next one takes them
// from where they are; after four rounds all are back.
template <int First>
constexpr void FourRounds(Words& v)
{
    constexpr int places[4][8] = {{0, 1, 2, 3, 4, 5, 6, 7},
                                  {2, 1, 4, 7, 6, 5, 0, 3},
                                  {4, 1, 6, 3, 0, 5, 2, 7},
                                  {6, 1, 0, 7, 2, 5, 4, 3}};
#pragma GCC unroll 4
    for (int round = 0; round < 4; ++round) {
#pragma GCC unroll 4
        for (int i = 0; i < 4; ++i) {
            uint64_t& a = v[places[round][2 * i]];
            uint64_t& b = v[places[round][2 * i + 1]];
            a += b;
            b = std::rotl(b, rotations[First + round][i]) ^ a;
        }
    }
}

// Encrypts a block under the chaining value and combines the two. `position` counts the bytes up to
// the end of the block.
constexpr Words Compress(const Words& h, const Words& block, uint64_t position, uint64_t flags)
{
    uint64_t key[9] = {h[0], h[1], h[2], h[3], h[4], h[5], h[6], h[7], 0x1bd11bdaa9fc1a22};
    for (int i = 0; i < 8; ++i) key[8] ^= h[i];
    const uint64_t tweak[3] = {position, flags, position ^ flags};
    Words v = block;
    const auto addKey = [&](int n) {
#pragma GCC unroll 8
        for (int i = 0; i < 8; ++i) v[i] += key[(n + i) % 9];
        v[5] += tweak[n % 3];
        v[6] += tweak[(n + 1) % 3];
        v[7] += static_cast<uint64_t>(n);
    };
    for (int n = 0; n < 18; n += 2) {
        addKey(n);
        FourRounds<0>(v);
        addKey(n + 1);
        FourRounds<4>(v);
    }
    addKey(18);
    for (int i = 0; i < 8; ++i) v[i] ^= block[i];
    return v;
}

// The state after the configuration block: "SHA3", version 1, 512 bits of output.
constexpr Words initial = Compress({}, {0x0000000133414853, 512}, 32, CONFIG << 56 | FIRST | FINAL);
}  // namespace

Digest Skein512(Bytes message)
{
    Words h = initial;
    uint64_t flags = MESSAGE << 56 | FIRST;
    uint64_t position = 0;
    const auto absorb = [&](const uint8_t* bytes, size_t size) {
        Words block;
        for (int i = 0; i < 8; ++i) block[i] = ReadLE<uint64_t>(bytes + 8 * i);
        h = Compress(h, block, position += size, flags);
        flags &= ~FIRST;
    };
    // The last block is never passed here, even when it is full.
    for (; message.size() > 64; message = message.subspan(64)) absorb(message.data(), 64);
    uint8_t end[64] = {};
    if (!message.empty()) std::memcpy(end, message.data(), message.size());
    flags |= FINAL;
    absorb(end, message.size());
    h = Compress(h, {}, 8, OUTPUT << 56 | FIRST | FINAL);
    Digest digest;
    for (int i = 0; i < 8; ++i) WriteLE(&digest[8 * i], h[i]);
    return digest;
}
}  // namespace x11
