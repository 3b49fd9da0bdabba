// The round of the AES cipher, on which three of the hash functions are built, once with the
// processor's own instructions and once without. Code is written for either as a template parameter
// and chooses at run time.
#pragma once

#include "crypto/x11/bytes.h"

namespace x11
{
typedef uint8_t Block __attribute__((vector_size(16)));

inline Block ReadBlock(const uint8_t* from)
{
    Block block;
    std::memcpy(&block, from, sizeof(block));
    return block;
}

inline void WriteBlock(uint8_t* to, Block block)
{
    std::memcpy(to, &block, sizeof(block));
}

// Multiplies each byte by x in the cipher's field.
inline Block Double(Block block)
{
    typedef int8_t Signed __attribute__((vector_size(16)));
    return (block + block) ^ (reinterpret_cast<Block>(reinterpret_cast<Signed>(block) < 0) & 0x1b);
}

struct PortableAes {
    // Substitutes the bytes, shifts the rows, mixes the columns and adds the key.
    static Block Round(Block block, Block key);

    // Turns the bytes left by some places and substitutes them.
    template <int Places>
    static Block TurnAndSubstitute(Block block)
    {
        uint8_t in[16], out[16];
        WriteBlock(in, block);
        for (int i = 0; i < 16; ++i) out[i] = substitution[in[(i + Places) % 16]];
        return ReadBlock(out);
    }

    static const std::array<uint8_t, 256> substitution;
};

#ifdef __x86_64__
// Written as assembly, since functions for another processor than the rest of the program cannot
// be inlined into templates that also serve the portable form.
struct HardwareAes {
    static Block Round(Block block, Block key)
    {
        asm("aesenc %1, %0" : "+x"(block) : "x"(key));
        return block;
    }

    template <int Places>
    static Block TurnAndSubstitute(Block block)
    {
        // The last round of the cipher also shifts the rows; undo that beforehand.
        static constexpr auto from = [] {
            struct alignas(16) {
                uint8_t place[16];
            } result{};
            for (int i = 0; i < 16; ++i) {
                result.place[(i + 4 * (i % 4)) % 16] = static_cast<uint8_t>((i + Places) % 16);
            }
            return result;
        }();
        asm("pshufb %1, %0\n\taesenclast %2, %0"
            : "+&x"(block)
            : "x"(ReadBlock(from.place)), "x"(Block{}));
        return block;
    }
};
#else
using HardwareAes = PortableAes;
#endif
}  // namespace x11
