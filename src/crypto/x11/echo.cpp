/*
 * Hashes 128-byte blocks with a chaining state of eight 16-byte blocks. Compress puts state and
 * message side by side in a square, runs ten rounds over it and folds both halves back into the
 * state. The first four blocks of the state are the digest.
 */
#include "crypto/x11/aes.h"

namespace x11
{
namespace
{
using State = std::array<Block, 8>;

Block FromNumber(uint64_t number)
{
    uint8_t bytes[16] = {};
    WriteLE(bytes, number);
    return ReadBlock(bytes);
}

// AES on a larger scale: a square of sixteen blocks, column by column, in place of sixteen bytes.
template <typename Aes>
void Compress(State& h, const uint8_t* message, uint64_t bits)
{
    Block w[16];
    for (int i = 0; i < 8; ++i) {
        w[i] = h[i];
        w[i + 8] = ReadBlock(message + 16 * i);
        h[i] ^= w[i + 8];
    }
    // Counts on for each block of the square, so one call uses the 160 keys from `bits` up.
    uint64_t key = bits;
    for (int round = 0; round < 10; ++round) {
        Block s[16];
#pragma GCC unroll 16
        for (int i = 0; i < 16; ++i) {
            s[i] = Aes::Round(Aes::Round(w[i], FromNumber(key++)), Block{});
        }
#pragma GCC unroll 4
        for (int i = 0; i < 16; i += 4) {
            const Block a = s[i], b = s[(i + 5) % 16], c = s[(i + 10) % 16], d = s[(i + 15) % 16];
            const Block ab = a ^ b, bc = b ^ c, cd = c ^ d;
            w[i] = Double(ab) ^ b ^ cd;
            w[i + 1] = Double(bc) ^ a ^ cd;
            w[i + 2] = Double(cd) ^ ab ^ d;
            // ab ^ bc ^ cd is a ^ d, so this is 3a ^ b ^ c ^ 2d.
            w[i + 3] = Double(ab ^ bc ^ cd) ^ ab ^ c;
        }
    }
    for (int i = 0; i < 8; ++i) h[i] ^= w[i] ^ w[i + 8];
}

template <typename Aes>
Digest Hash(Bytes message)
{
    State h;
    h.fill(FromNumber(512));
    HashPadded<128, 18>(
        message, [&](const uint8_t* block, uint64_t bits) { Compress<Aes>(h, block, bits); },
        [&](uint8_t* end) {
            // The digest size takes the bytes at end - 18 and end - 17, low byte first; the low
            // byte of 512 is zero.
            end[-17] = 512 / 256;
            WriteLE(end - 16, uint64_t{message.size()} * 8);
        });
    Digest digest;
    for (int i = 0; i < 4; ++i) WriteBlock(&digest[16 * i], h[i]);
    return digest;
}
}  // namespace

Digest Echo512(Bytes message, bool aes)
{
    return aes ? Hash<HardwareAes>(message) : Hash<PortableAes>(message);
}
}  // namespace x11
