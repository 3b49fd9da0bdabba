#include "crypto/x11/bytes.h"

namespace x11
{
namespace
{
// Thirty-two words as eight vectors of four.
typedef uint32_t Vector __attribute__((vector_size(16)));
using State = std::array<Vector, 8>;

Vector Rotate(Vector x, int bits)
{
    return x << bits | x >> (32 - bits);
}

void Rounds(State& s, int count)
{
    while (count-- > 0) {
        for (int i = 0; i < 4; ++i) s[i + 4] += s[i];
        for (int i = 0; i < 4; ++i) s[i] = Rotate(s[i], 7);
        std::swap(s[0], s[2]);
        std::swap(s[1], s[3]);
        for (int i = 0; i < 4; ++i) s[i] ^= s[i + 4];
        for (int i = 4; i < 8; ++i) s[i] = __builtin_shufflevector(s[i], s[i], 2, 3, 0, 1);
        for (int i = 0; i < 4; ++i) s[i + 4] += s[i];
        for (int i = 0; i < 4; ++i) s[i] = Rotate(s[i], 11);
        std::swap(s[0], s[1]);
        std::swap(s[2], s[3]);
        for (int i = 0; i < 4; ++i) s[i] ^= s[i + 4];
        for (int i = 4; i < 8; ++i) s[i] = __builtin_shufflevector(s[i], s[i], 1, 0, 3, 2);
    }
}

// Digest bytes, block bytes and rounds for each block, mixed by ten times as many rounds.
State Initial()
{
    State state{Vector{64, 32, 16, 0}};
    Rounds(state, 160);
    return state;
}
}  // namespace

Digest CubeHash512(Bytes message)
{
    static const State initial = Initial();
    State state = initial;
    HashPadded<32, 0>(
        message,
        [&](const uint8_t* block, uint64_t) {
            for (int i = 0; i < 8; ++i) state[i / 4][i % 4] ^= ReadLE<uint32_t>(block + 4 * i);
            Rounds(state, 16);
        },
        [](uint8_t*) {});
    state[7][3] ^= 1;
    Rounds(state, 160);
    Digest digest;
    for (int i = 0; i < 16; ++i) WriteLE<uint32_t>(&digest[4 * i], state[i / 4][i % 4]);
    return digest;
}
}  // namespace x11
