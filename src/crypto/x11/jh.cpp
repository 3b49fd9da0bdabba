#include <utility>

#include "crypto/x11/bytes.h"

namespace x11
{
namespace
{
constexpr int ROUNDS = 42;

// The permutation works on 256 elements of four bits. They are held bit by bit: two vectors of 128
// bits for each of the four bits, one for the elements with an even number and one for the others.
// The elements stay where they are, and after each round only the odd ones trade places, so that
// the next pairs stand side by side.
typedef uint64_t Vector __attribute__((vector_size(16)));

constexpr uint8_t substitution[2][16] = {{9, 0, 4, 11, 13, 12, 3, 15, 1, 10, 2, 6, 7, 5, 8, 14},
                                         {3, 12, 6, 13, 5, 7, 1, 9, 15, 2, 0, 4, 11, 10, 14, 8}};

// Where the shuffle at the end of a round takes element i of `count`.
constexpr int Shuffled(int i, int count)
{
    if (i % 4 >= 2) i ^= 1;
    i = i / 2 + i % 2 * (count / 2);
    return i >= count / 2 ? i ^ 1 : i;
}

// A round of the small permutation of 64 elements, which makes the constants of the large one.
constexpr std::array<uint8_t, 64> SmallRound(const std::array<uint8_t, 64>& a)
{
    const auto twice = [](int x) { return (x << 1 ^ (x >> 3) * 0x13) & 15; };
    std::array<uint8_t, 64> result{};
    for (int i = 0; i < 64; i += 2) {
        const int right = substitution[0][a[i + 1]] ^ twice(substitution[0][a[i]]);
        const int left = substitution[0][a[i]] ^ twice(right);
        result[Shuffled(i, 64)] = static_cast<uint8_t>(left);
        result[Shuffled(i + 1, 64)] = static_cast<uint8_t>(right);
    }
    return result;
}

// For each round one bit for every element, in the order in which the vectors hold them.
struct alignas(16) RoundConstant {
    uint8_t bits[2][16];
};
constexpr std::array<RoundConstant, ROUNDS> roundConstants = [] {
    // The first 256 bits of the square root of two after the point.
    constexpr char root[] = "6a09e667f3bcc908b2fb1366ea957d3e3adec17512775099da2f590b0667322a";
    std::array<uint8_t, 64> constant{};
    for (int i = 0; i < 64; ++i) {
        constant[i] = static_cast<uint8_t>(root[i] <= '9' ? root[i] - '0' : root[i] - 'a' + 10);
    }
    // Which element each place holds.
    std::array<int, 256> element{};
    for (int i = 0; i < 256; ++i) element[i] = i;
    std::array<RoundConstant, ROUNDS> result{};
    for (int round = 0; round < ROUNDS; ++round) {
        for (int i = 0; i < 256; ++i) {
            const int bit = constant[element[i] / 4] >> (3 - element[i] % 4) & 1;
            result[round].bits[i % 2][i / 16] |= static_cast<uint8_t>(bit << (7 - i / 2 % 8));
        }
        constant = SmallRound(constant);
        for (int& i : element) i = Shuffled(i, 256);
        const int distance = 1 << round % 7;
        for (int i = 0; i < 128; ++i) {
            if (i & distance) std::swap(element[2 * i + 1], element[2 * (i ^ distance) + 1]);
        }
    }
    return result;
}();

// The substitution of each element; bits of the constant choose between the two tables.
inline void Substitute(Vector& a, Vector& b, Vector& c, Vector& d, Vector constant)
{
    d = ~d;
    a ^= ~c & constant;
    const Vector t = constant ^ (a & b);
    a ^= c & d;
    d ^= ~b & c;
    b ^= a & c;
    c ^= a & ~d;
    a ^= b | d;
    d ^= b & c;
    b ^= t & a;
    c ^= t;
}

// Swaps neighbouring groups of 2^Log bits.
template <int Log>
Vector SwapGroups(Vector x)
{
    if constexpr (Log == 6) {
        return __builtin_shufflevector(x, x, 1, 0);
    } else {
        constexpr uint64_t upper = ~uint64_t{0} / ((uint64_t{1} << (1 << Log)) + 1) << (1 << Log);
        return (x & upper) >> (1 << Log) | (x << (1 << Log) & upper);
    }
}

struct State {
    Vector even[4], odd[4];

    // Adds 64 bytes to the first or the second half.
    void Add(const uint8_t* block, int half)
    {
        Vector words[4];
        std::memcpy(words, block, sizeof(words));
        even[2 * half] ^= words[0];
        odd[2 * half] ^= words[1];
        even[2 * half + 1] ^= words[2];
        odd[2 * half + 1] ^= words[3];
    }

    template <int Log>
    void Round(int round)
    {
        Vector constant[2];
        std::memcpy(constant, roundConstants[round + Log].bits, sizeof(constant));
        Substitute(even[0], even[1], even[2], even[3], constant[0]);
        Substitute(odd[0], odd[1], odd[2], odd[3], constant[1]);
        odd[0] ^= even[1];
        odd[1] ^= even[2];
        odd[2] ^= even[0] ^ even[3];
        odd[3] ^= even[0];
        even[0] ^= odd[1];
        even[1] ^= odd[2];
        even[2] ^= odd[0] ^ odd[3];
        even[3] ^= odd[0];
#pragma GCC unroll 4
        for (Vector& bits : odd) bits = SwapGroups<Log>(bits);
    }

    void Compress(const uint8_t* block)
    {
        Add(block, 0);
        for (int round = 0; round < ROUNDS; round += 7) {
            Round<0>(round);
            Round<1>(round);
            Round<2>(round);
            Round<3>(round);
            Round<4>(round);
            Round<5>(round);
            Round<6>(round);
        }
        Add(block, 1);
    }
};

// An empty block after the size of the digest in bits.
State Initial()
{
    uint8_t block[64] = {512 / 256};
    State state{};
    state.Add(block, 0);
    block[0] = 0;
    state.Compress(block);
    return state;
}
}  // namespace

Digest Jh512(Bytes message)
{
    static const State initial = Initial();
    State state = initial;
    // The trailer is so long that the padding always fills a block of its own.
    HashPadded<64, 63>(
        message, [&](const uint8_t* block, uint64_t) { state.Compress(block); },
        [&](uint8_t* end) { WriteBE(end - 8, uint64_t{message.size()} * 8); });
    Digest digest;
    for (int i = 0; i < 2; ++i) {
        std::memcpy(&digest[32 * i], &state.even[2 + i], 16);
        std::memcpy(&digest[32 * i + 16], &state.odd[2 + i], 16);
    }
    return digest;
}
}  // namespace x11
