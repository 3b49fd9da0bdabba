/*
 * Computes BMW-512 of a whole message in one call. HashPadded gives blocks of 128 bytes to a
 * callback that reads them as little-endian words and replaces the chaining value h by the result
 * of Compress. Compress fills 32 words q, the first half straight from the block and h, the second
 * each from the sixteen before it, and folds them into 16 new words. One more Compress with a
 * fixed chaining value ends the hash, and the upper eight words are the digest.
 */
#include "crypto/x11/bytes.h"

namespace x11
{
namespace
{
using Words = std::array<uint64_t, 16>;

// For each kind: a right shift, a left shift and two left rotations.
constexpr int shifts[4][4] = {{1, 3, 4, 37}, {1, 2, 13, 43}, {2, 1, 19, 53}, {2, 2, 28, 59}};

// The six bijective mixes of a word.
template <int Kind>
uint64_t Mix(uint64_t x)
{
    if constexpr (Kind >= 4) {
        return (x >> (Kind - 3)) ^ x;
    } else {
        constexpr const int(&s)[4] = shifts[Kind];
        return (x >> s[0]) ^ (x << s[1]) ^ std::rotl(x, s[2]) ^ std::rotl(x, s[3]);
    }
}

// The new chaining value from a message block and the old one.
Words Compress(const Words& m, const Words& h)
{
    uint64_t x[16], q[32];
    for (int i = 0; i < 16; ++i) x[i] = m[i] ^ h[i];
    const uint64_t w[16] = {
        x[5] - x[7] + x[10] + x[13] + x[14], x[6] - x[8] + x[11] + x[14] - x[15],
        x[0] + x[7] + x[9] - x[12] + x[15],  x[0] - x[1] + x[8] - x[10] + x[13],
        x[1] + x[2] + x[9] - x[11] - x[14],  x[3] - x[2] + x[10] - x[12] + x[15],
        x[4] - x[0] - x[3] - x[11] + x[13],  x[1] - x[4] - x[5] - x[12] - x[14],
        x[2] - x[5] - x[6] + x[13] - x[15],  x[0] - x[3] + x[6] - x[7] + x[14],
        x[8] - x[1] - x[4] - x[7] + x[15],   x[8] - x[0] - x[2] - x[5] + x[9],
        x[1] + x[3] - x[6] - x[9] + x[10],   x[2] + x[4] + x[7] + x[10] + x[11],
        x[3] - x[5] + x[8] - x[11] - x[12],  x[12] - x[4] - x[6] - x[9] + x[13]};
    for (int i = 0; i < 15; i += 5) {
        q[i] = Mix<0>(w[i]) + h[i + 1];
        q[i + 1] = Mix<1>(w[i + 1]) + h[i + 2];
        q[i + 2] = Mix<2>(w[i + 2]) + h[i + 3];
        q[i + 3] = Mix<3>(w[i + 3]) + h[i + 4];
        q[i + 4] = Mix<4>(w[i + 4]) + h[i + 5];
    }
    // Follows the same pattern outside the loop, as the chaining words wrap round to h[0] here.
    q[15] = Mix<0>(w[15]) + h[0];

    for (int i = 16; i < 32; ++i) {
        // For i = 16 these are m[0], m[3] and m[10], turned by 1, 4 and 11 places.
        const auto rotated = [&](int j) { return std::rotl(m[j % 16], j % 16 + 1); };
        uint64_t sum = (rotated(i) + rotated(i + 3) - rotated(i + 10) +
                        static_cast<uint64_t>(i) * 0x0555555555555555) ^
                       h[(i + 7) % 16];
        // p covers the sixteen words right before q[i], so the words must be made in order.
        const uint64_t* p = q + i - 16;
        // Only q[16] and q[17] get the costlier mixing of all sixteen words.
        if (i < 18) {
            for (int j = 0; j < 16; j += 4) {
                sum += Mix<1>(p[j]) + Mix<2>(p[j + 1]) + Mix<3>(p[j + 2]) + Mix<0>(p[j + 3]);
            }
        } else {
            sum += p[0] + std::rotl(p[1], 5) + p[2] + std::rotl(p[3], 11) + p[4] +
                   std::rotl(p[5], 27) + p[6] + std::rotl(p[7], 32) + p[8] + std::rotl(p[9], 37) +
                   p[10] + std::rotl(p[11], 43) + p[12] + std::rotl(p[13], 53) + Mix<4>(p[14]) +
                   Mix<5>(p[15]);
        }
        q[i] = sum;
    }

    uint64_t low = 0, high = 0;
    for (int i = 16; i < 24; ++i) low ^= q[i], high ^= q[i + 8];
    // high now covers q[16] to q[31], low only q[16] to q[23].
    high ^= low;
    Words r = {(high << 5) ^ (q[16] >> 5),
               (high >> 7) ^ (q[17] << 8),
               (high >> 5) ^ (q[18] << 5),
               (high >> 1) ^ (q[19] << 5),
               (high >> 3) ^ q[20],
               (high << 6) ^ (q[21] >> 6),
               (high >> 4) ^ (q[22] << 6),
               (high >> 11) ^ (q[23] << 2),
               low << 8,
               low >> 6,
               low << 6,
               low << 4,
               low >> 3,
               low >> 4,
               low >> 7,
               low >> 2};
    for (int i = 0; i < 8; ++i) r[i] = (r[i] ^ m[i]) + (low ^ q[i + 24] ^ q[i]);
    // These read the finished lower words, so the loop above must come first: r[8] takes r[4]
    // turned by 9.
    for (int i = 8; i < 16; ++i) {
        r[i] = std::rotl(r[(i + 4) % 8], i + 1) + (high ^ q[i + 16] ^ m[i]) +
               (r[i] ^ q[16 + (i + 7) % 8] ^ q[i]);
    }
    return r;
}
}  // namespace

Digest Bmw512(Bytes message)
{
    // The bytes 0x80 to 0xff in order.
    Words h, last;
    for (int i = 0; i < 16; ++i) {
        h[i] = 0x8081828384858687 + static_cast<uint64_t>(i) * 0x0808080808080808;
        last[i] = 0xaaaaaaaaaaaaaaa0 + static_cast<uint64_t>(i);
    }
    HashPadded<128, 8>(
        message,
        [&](const uint8_t* block, uint64_t) {
            Words m;
            for (int i = 0; i < 16; ++i) m[i] = ReadLE<uint64_t>(block + 8 * i);
            h = Compress(m, h);
        },
        [&](uint8_t* end) { WriteLE(end - 8, uint64_t{message.size()} * 8); });
    // The roles change: h now stands in the place of the message and last in that of the chaining
    // value.
    h = Compress(h, last);
    Digest digest;
    for (int i = 0; i < 8; ++i) WriteLE(&digest[8 * i], h[i + 8]);
    return digest;
}
}  // namespace x11
