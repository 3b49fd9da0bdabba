/*
 * Absorbs a message in 32-byte blocks into a state of 32 words, whose first 64 bytes become the
 * digest. Each block is XORed into the first two vectors and followed by 16 rounds; after the
 * padded end one bit is flipped and 160 more rounds run. The starting state depends on no input,
 * so it is computed once and copied for each call.
 */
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

Vector SwapPairs(Vector x)
{
    return __builtin_shufflevector(x, x, 2, 3, 0, 1);
}
Vector SwapNeighbours(Vector x)
{
    return __builtin_shufflevector(x, x, 1, 0, 3, 2);
}

void Rounds(State& state, int count)
{
    // Named vectors stay in registers.
    auto [a, b, c, d, e, f, g, h] = state;
    while (count-- > 0) {
        e += a, f += b, g += c, h += d;
        // t and u keep the turned a and b, which are overwritten before c and d need them.
        Vector t = Rotate(a, 7), u = Rotate(b, 7);
        a = Rotate(c, 7) ^ e, b = Rotate(d, 7) ^ f, c = t ^ g, d = u ^ h;
        e = SwapPairs(e), f = SwapPairs(f), g = SwapPairs(g), h = SwapPairs(h);
        e += a, f += b, g += c, h += d;
        t = Rotate(a, 11), u = Rotate(c, 11);
        a = Rotate(b, 11) ^ e, b = t ^ f, c = Rotate(d, 11) ^ g, d = u ^ h;
        e = SwapNeighbours(e), f = SwapNeighbours(f), g = SwapNeighbours(g), h = SwapNeighbours(h);
    }
    state = {a, b, c, d, e, f, g, h};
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
    // No block reaches the last word directly, so this flip sets the closing rounds apart from
    // those after a block.
    state[7][3] ^= 1;
    Rounds(state, 160);
    Digest digest;
    for (int i = 0; i < 16; ++i) WriteLE<uint32_t>(&digest[4 * i], state[i / 4][i % 4]);
    return digest;
}
}  // namespace x11
