/*
 * Hashes 128-byte blocks with a state of four rows of eight words. Compress expands a block
 * through a Fourier transform modulo 257 into 256 numbers, scales and packs them into 32 rows, and
 * feeds these to 32 steps that start from the state XORed with the block. Four more steps take the
 * old state as input and give the new one. Simd512 fills up the rest with zeros only and adds a
 * block for the length, marked as the last; the first half of the state is the digest.
 */
#include <utility>

#include "crypto/x11/bytes.h"

namespace x11
{
namespace
{
// Eight numbers modulo 257.
typedef int16_t Lanes __attribute__((vector_size(16)));

constexpr int16_t PowerOfRoot(int exponent)
{
    int result = 1;
    while (exponent-- > 0) result = result * 41 % 257;
    // 41 squared is 1681, which is 139 modulo 257 and is returned as -118.
    return static_cast<int16_t>(result > 128 ? result - 257 : result);
}

// The same numbers between -128 and 128, so that two of them can be multiplied.
inline Lanes Reduce(Lanes x)
{
    // 256 is -1 modulo 257, so the high byte is subtracted: 1000 gives 232 - 3 = 229, and then
    // -28. The comparison below yields -1 in each lane where it holds, a mask for 257.
    x = (x & 255) - (x >> 8);
    return x - ((x > 128) & 257);
}

// The discrete Fourier transform modulo 257 of each lane.
template <int Size>
void Transform(Lanes* x)
{
    static constexpr auto factors = [] {
        std::array<int16_t, Size / 2> result{};
        for (int i = 0; i < Size / 2; ++i) result[i] = PowerOfRoot(i * (256 / Size));
        return result;
    }();
    Lanes even[Size / 2], odd[Size / 2];
    for (int i = 0; i < Size / 2; ++i) {
        even[i] = x[2 * i];
        odd[i] = x[2 * i + 1];
    }
    if constexpr (Size > 2) {
        Transform<Size / 2>(even);
        Transform<Size / 2>(odd);
    }
    for (int i = 0; i < Size / 2; ++i) {
        // Both factors lie between -128 and 128, so the product fits 16 bits. even[i] can stay
        // unreduced: each level adds at most 128, so bytes grow to no more than 255 + 5 * 128 =
        // 895 in Transform<32>.
        const Lanes turned = Reduce(Reduce(odd[i]) * factors[i]);
        x[i] = even[i] + turned;
        x[i + Size / 2] = even[i] - turned;
    }
}

// Swaps rows and columns of eight vectors: three times, each row of the first half is interleaved
// with its counterpart in the second.
void Transpose(Lanes* x)
{
    for (int pass = 0; pass < 3; ++pass) {
        Lanes mixed[8];
        for (int i = 0; i < 4; ++i) {
            mixed[2 * i] = __builtin_shufflevector(x[i], x[i + 4], 0, 8, 1, 9, 2, 10, 3, 11);
            mixed[2 * i + 1] = __builtin_shufflevector(x[i], x[i + 4], 4, 12, 5, 13, 6, 14, 7, 15);
        }
        std::memcpy(x, mixed, sizeof(mixed));
    }
}

// The transform of 256 numbers: first over the places with the same remainder by eight, then over
// the remainders.
void TransformAll(Lanes (&x)[32])
{
    static constexpr auto factors = [] {
        std::array<std::array<int16_t, 8>, 32> result{};
        for (int i = 0; i < 32; ++i) {
            for (int lane = 0; lane < 8; ++lane) result[i][lane] = PowerOfRoot(i * lane);
        }
        return result;
    }();
    Transform<32>(x);
    for (int i = 0; i < 32; ++i) {
        Lanes factor;
        std::memcpy(&factor, &factors[i], sizeof(factor));
        x[i] = Reduce(Reduce(x[i]) * factor);
    }
    Lanes result[32];
    for (int group = 0; group < 4; ++group) {
        Lanes* part = x + 8 * group;
        Transpose(part);
        Transform<8>(part);
        // Vector i of this group holds the outputs from 32 * i + 8 * group on, eight in a row,
        // which gives its place in the full order.
        for (int i = 0; i < 8; ++i) result[4 * i + group] = Reduce(part[i]);
    }
    std::memcpy(x, result, sizeof(result));
}

typedef uint32_t Words __attribute__((vector_size(16)));

// Eight words, and four such rows.
struct Row {
    Words half[2];
};
using State = std::array<Row, 4>;

template <int Bits>
Words Rotate(Words x)
{
    return x << Bits | x >> (32 - Bits);
}

// Word i becomes word i ^ Mask.
template <int Mask>
Row Exchange(const Row& row)
{
    // The low two bits of Mask move words within a vector, the third swaps the halves: with 6,
    // word 1 takes word 7.
    const auto within = [](Words x) {
        return __builtin_shufflevector(x, x, 0 ^ (Mask & 3), 1 ^ (Mask & 3), 2 ^ (Mask & 3),
                                       3 ^ (Mask & 3));
    };
    return {within(row.half[Mask / 4]), within(row.half[1 - Mask / 4])};
}

constexpr int turns[4][4] = {{3, 23, 17, 27}, {28, 19, 22, 7}, {29, 9, 15, 5}, {4, 13, 10, 25}};
constexpr int exchanges[7] = {1, 6, 2, 3, 5, 7, 4};

template <int Number>
void Step(State& s, const Row& input)
{
    constexpr bool majority = Number < 32 && Number % 8 >= 4;
    constexpr int round = Number < 32 ? Number / 8 : 3;
    // Step 3, for example, turns by 27 and then by 3, back at the start of its row.
    constexpr int first = turns[round][Number % 4], second = turns[round][(Number + 1) % 4];
    Row turned;
    // Both halves are turned before the loop below overwrites s[0], since an exchange may need the
    // other half.
    for (int i = 0; i < 2; ++i) turned.half[i] = Rotate<first>(s[0].half[i]);
    const Row exchanged = Exchange<exchanges[Number % 7]>(turned);
    for (int i = 0; i < 2; ++i) {
        const Words a = s[0].half[i], b = s[1].half[i], c = s[2].half[i];
        const Words mixed = majority ? (a & b) | (c & (a | b)) : (a & b) | (~a & c);
        s[0].half[i] = Rotate<second>(s[3].half[i] + input.half[i] + mixed) + exchanged.half[i];
    }
    s[3] = s[2];
    s[2] = s[1];
    s[1] = turned;
}

State ReadState(const uint8_t* block)
{
    State state;
    std::memcpy(&state, block, sizeof(state));
    return state;
}

void Compress(State& h, const uint8_t* block, bool last)
{
    Lanes x[32] = {};
    for (int i = 0; i < 16; ++i) {
        typedef uint8_t Bytes8 __attribute__((vector_size(8)));
        Bytes8 bytes;
        std::memcpy(&bytes, block + 8 * i, sizeof(bytes));
        x[i] = __builtin_convertvector(bytes, Lanes);
    }
    // The transform is linear, so a one at place 255 adds 41 to the power of 255 * i to output i;
    // the last block gets a second such term from place 253.
    x[31][7] = 1;
    x[31][5] = last;
    TransformAll(x);

    // The input of each step, before the steps are put in order.
    Row inputs[32];
    for (int i = 0; i < 32; ++i) {
        // At most 128 * 185 = 23680 in size, so nothing overflows; two neighbouring numbers form
        // the low and high half of a word.
        const Lanes product = x[i] * 185;
        std::memcpy(&inputs[i / 2].half[i % 2], &product, sizeof(product));
    }
    for (int i = 0; i < 16; ++i) {
        const Lanes products[2] = {x[i] * 233, x[i + 16] * 233};
        Words low, high;
        std::memcpy(&low, &products[0], sizeof(low));
        std::memcpy(&high, &products[1], sizeof(high));
        // Here a word joins numbers 128 places apart: those with an even place in rows 16 to 23,
        // the odd ones in rows 24 to 31.
        inputs[16 + i / 2].half[i % 2] = (low & 0xffff) | high << 16;
        inputs[24 + i / 2].half[i % 2] = low >> 16 | (high & 0xffff0000);
    }
    constexpr uint8_t order[32] = {4,  6,  0,  2,  7,  5,  3,  1,  15, 11, 12, 8,  9,  13, 10, 14,
                                   17, 18, 23, 20, 22, 21, 16, 19, 30, 24, 25, 31, 27, 29, 28, 26};

    State s = ReadState(block);
    for (int i = 0; i < 4; ++i) {
        for (int half = 0; half < 2; ++half) s[i].half[half] ^= h[i].half[half];
    }
    [&]<int... Number>(std::integer_sequence<int, Number...>)
    {
        (Step<Number>(s, inputs[order[Number]]), ...);
    }
    (std::make_integer_sequence<int, 32>());
    // h is still read by these four steps and may be replaced only after the last.
    Step<32>(s, h[0]);
    Step<33>(s, h[1]);
    Step<34>(s, h[2]);
    Step<35>(s, h[3]);
    h = s;
}

// A block with the name of the version the chaining values were made for.
State Initial()
{
    constexpr char name[] = "SIMD-512 v1.1";
    uint8_t block[128] = {};
    std::memcpy(block, name, sizeof(name));
    State state{};
    Compress(state, block, false);
    return state;
}
}  // namespace

Digest Simd512(Bytes message)
{
    static const State initial = Initial();
    State h = initial;
    const uint64_t bits = uint64_t{message.size()} * 8;
    for (; message.size() >= 128; message = message.subspan(128)) {
        Compress(h, message.data(), false);
    }
    // Skipped for an empty message or one of whole blocks. Zeros alone do not show where the
    // message ended; the length block does.
    if (!message.empty()) {
        uint8_t end[128] = {};
        std::memcpy(end, message.data(), message.size());
        Compress(h, end, false);
    }
    uint8_t length[128] = {};
    WriteLE(length, bits);
    Compress(h, length, true);
    Digest digest;
    std::memcpy(digest.data(), h.data(), digest.size());
    return digest;
}
}  // namespace x11
