#include "crypto/x11/aes.h"

namespace x11
{
namespace
{
constexpr uint8_t DoubleByte(uint8_t x)
{
    return static_cast<uint8_t>(x << 1 ^ (x >> 7) * 0x1b);
}

// Each byte's inverse in the field, spread by an affine map. p runs through all powers of 3, and q
// through their inverses.
constexpr std::array<uint8_t, 256> MakeSubstitution()
{
    std::array<uint8_t, 256> table{};
    table[0] = 0x63;
    uint8_t p = 1, q = 1;
    do {
        p ^= DoubleByte(p);
        for (int shift = 1; shift < 8; shift *= 2) q ^= static_cast<uint8_t>(q << shift);
        if (q & 0x80) q ^= 0x09;
        table[p] = q ^ std::rotl(q, 1) ^ std::rotl(q, 2) ^ std::rotl(q, 3) ^ std::rotl(q, 4) ^ 0x63;
    } while (p != 1);
    return table;
}

// What a byte of each row adds to its column, as a little-endian word.
constexpr auto columns = [] {
    std::array<std::array<uint32_t, 256>, 4> table{};
    const std::array<uint8_t, 256> substitution = MakeSubstitution();
    for (size_t i = 0; i < 256; ++i) {
        const uint32_t s = substitution[i], twice = DoubleByte(substitution[i]);
        const uint32_t word = twice | s << 8 | s << 16 | (s ^ twice) << 24;
        for (int row = 0; row < 4; ++row) table[row][i] = std::rotl(word, 8 * row);
    }
    return table;
}();
}  // namespace

constexpr std::array<uint8_t, 256> PortableAes::substitution = MakeSubstitution();

Block PortableAes::Round(Block block, Block key)
{
    uint8_t in[16], out[16];
    WriteBlock(in, block);
    for (int i = 0; i < 4; ++i) {
        WriteLE(out + 4 * i, columns[0][in[4 * i]] ^ columns[1][in[(4 * i + 5) % 16]] ^
                                 columns[2][in[(4 * i + 10) % 16]] ^
                                 columns[3][in[(4 * i + 15) % 16]]);
    }
    return ReadBlock(out) ^ key;
}

bool HasAesInstructions()
{
#ifdef __x86_64__
    return __builtin_cpu_supports("aes") && __builtin_cpu_supports("ssse3");
#else
    return false;
#endif
}
}  // namespace x11
