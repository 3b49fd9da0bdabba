#include "crypto/x11/aes.h"

namespace x11
{
namespace
{
using State = std::array<Block, 4>;

Block FromWords(const std::array<uint32_t, 4>& words)
{
    uint8_t bytes[16];
    for (int i = 0; i < 4; ++i) WriteLE(bytes + 4 * i, words[i]);
    return ReadBlock(bytes);
}

// Four bytes of the second block follow the last twelve of the first.
Block Join(Block first, Block second)
{
    return __builtin_shufflevector(first, second, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17,
                                   18, 19);
}

template <typename Aes>
void Compress(State& h, const uint8_t* message, uint64_t bits)
{
    const uint32_t low = static_cast<uint32_t>(bits), high = static_cast<uint32_t>(bits >> 32);
    // Eight keys for each of the fourteen rounds. The first are the message; the others are made in
    // turn with and without the cipher. The counter enters at four places.
    Block keys[112];
    for (int i = 0; i < 8; ++i) keys[i] = ReadBlock(message + 16 * i);
    for (int i = 8; i < 112; ++i) {
        if (i / 8 % 2 == 0) {
            keys[i] = keys[i - 8] ^ Join(keys[i - 2], keys[i - 1]);
            continue;
        }
        keys[i] = Aes::Round(Join(keys[i - 8], keys[i - 8]), keys[i - 1]);
        if (i == 8) keys[i] ^= FromWords({low, high, 0, ~0u});
        if (i == 41) keys[i] ^= FromWords({0, 0, high, ~low});
        if (i == 79) keys[i] ^= FromWords({0, 0, low, ~high});
        if (i == 110) keys[i] ^= FromWords({high, low, 0, ~0u});
    }
    const auto encrypt = [](Block block, const Block* key) {
        block = Aes::Round(block ^ key[0], key[1]);
        return Aes::Round(Aes::Round(Aes::Round(block, key[2]), key[3]), Block{});
    };
    State v = h;
    for (int round = 0; round < 14; ++round) {
        v[0] ^= encrypt(v[1], keys + 8 * round);
        v[2] ^= encrypt(v[3], keys + 8 * round + 4);
        v = {v[3], v[0], v[1], v[2]};
    }
    for (int i = 0; i < 4; ++i) h[i] ^= v[i];
}

// Two blocks without a message, the second one with the size of the digest in bits.
template <typename Aes>
State Initial()
{
    State state{};
    uint8_t block[128] = {};
    Compress<Aes>(state, block, 0);
    block[1] = 512 / 256;
    Compress<Aes>(state, block, 0);
    return state;
}

template <typename Aes>
Digest Hash(Bytes message)
{
    static const State initial = Initial<Aes>();
    State h = initial;
    HashPadded<128, 18>(
        message, [&](const uint8_t* block, uint64_t bits) { Compress<Aes>(h, block, bits); },
        [&](uint8_t* end) {
            WriteLE(end - 18, uint64_t{message.size()} * 8);
            end[-1] = 512 / 256;
        });
    Digest digest;
    for (int i = 0; i < 4; ++i) WriteBlock(&digest[16 * i], h[i]);
    return digest;
}
}  // namespace

Digest Shavite512(Bytes message, bool aes)
{
    return aes ? Hash<HardwareAes>(message) : Hash<PortableAes>(message);
}
}  // namespace x11
