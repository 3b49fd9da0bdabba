#include "crypto/x11/bytes.h"

namespace x11
{
namespace
{
// A number below 16 with 1088 bits after the point, the most significant word first. The last two
// words only take up rounding errors.
using Fixed = std::array<uint32_t, 35>;

constexpr void Divide(Fixed& value, uint32_t divisor)
{
    uint64_t rest = 0;
    for (uint32_t& word : value) {
        rest = rest << 32 | word;
        word = static_cast<uint32_t>(rest / divisor);
        rest %= divisor;
    }
}

constexpr void Add(Fixed& sum, const Fixed& value, bool negative)
{
    uint64_t carry = negative;
    for (size_t i = sum.size(); i-- > 0;) {
        carry += uint64_t{sum[i]} + (negative ? ~value[i] : value[i]);
        sum[i] = static_cast<uint32_t>(carry);
        carry >>= 32;
    }
}

// Adds factor * arctan(1 / x).
constexpr void AddArctan(Fixed& sum, uint32_t factor, uint32_t x, bool negative)
{
    Fixed power{factor};
    Divide(power, x);
    for (uint32_t k = 1; power != Fixed{}; k += 2, negative = !negative) {
        Fixed term = power;
        Divide(term, k);
        Add(sum, term, negative);
        Divide(power, x * x);
    }
}

// The first 1024 bits of pi after the point.
constexpr std::array<uint64_t, 16> pi = [] {
    Fixed value{};
    AddArctan(value, 16, 5, false);
    AddArctan(value, 4, 239, true);
    std::array<uint64_t, 16> words{};
    for (size_t i = 0; i < 16; ++i) words[i] = uint64_t{value[2 * i + 1]} << 32 | value[2 * i + 2];
    return words;
}();

// The first 64 bits after the point of the square roots of the first eight primes.
constexpr std::array<uint64_t, 8> initial = [] {
    std::array<uint64_t, 8> words{};
    constexpr int primes[8] = {2, 3, 5, 7, 11, 13, 17, 19};
    for (int i = 0; i < 8; ++i) {
        uint64_t whole = 1;
        while ((whole + 1) * (whole + 1) < static_cast<uint64_t>(primes[i])) ++whole;
        // (whole + f)^2 < prime, for the largest f of 64 bits.
        using Wide = unsigned __int128;
        const Wide limit = Wide{primes[i] - whole * whole} << 64;
        for (uint64_t bit = uint64_t{1} << 63; bit; bit >>= 1) {
            const Wide f = words[i] | bit;
            if (2 * whole * f + (f * f >> 64) < limit) words[i] |= bit;
        }
    }
    return words;
}();

constexpr uint8_t order[10][16] = {{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15},
                                   {14, 10, 4, 8, 9, 15, 13, 6, 1, 12, 0, 2, 11, 7, 5, 3},
                                   {11, 8, 12, 0, 5, 2, 15, 13, 10, 14, 3, 6, 7, 1, 9, 4},
                                   {7, 9, 3, 1, 13, 12, 11, 14, 2, 6, 5, 10, 4, 0, 15, 8},
                                   {9, 0, 5, 7, 2, 4, 10, 15, 14, 1, 11, 12, 6, 8, 3, 13},
                                   {2, 12, 6, 10, 0, 11, 8, 3, 4, 13, 7, 5, 15, 14, 1, 9},
                                   {12, 5, 1, 15, 14, 13, 4, 10, 0, 7, 6, 3, 9, 2, 8, 11},
                                   {13, 11, 7, 14, 12, 1, 3, 9, 5, 0, 15, 4, 8, 6, 2, 10},
                                   {6, 15, 14, 9, 11, 3, 0, 8, 12, 2, 13, 7, 1, 4, 10, 5},
                                   {10, 2, 8, 4, 7, 6, 1, 5, 15, 11, 9, 14, 3, 12, 13, 0}};

void Compress(std::array<uint64_t, 8>& h, const uint8_t* block, uint64_t bits)
{
    uint64_t m[16], v[16];
    for (int i = 0; i < 16; ++i) m[i] = ReadBE<uint64_t>(block + 8 * i);
    for (int i = 0; i < 8; ++i) {
        v[i] = h[i];
        v[i + 8] = pi[i];
    }
    v[12] ^= bits;
    v[13] ^= bits;
    for (int round = 0; round < 16; ++round) {
        const uint8_t* index = order[round % 10];
        const auto mix = [&](uint64_t& a, uint64_t& b, uint64_t& c, uint64_t& d) {
            const int first = *index++, second = *index++;
            a += b + (m[first] ^ pi[second]);
            d = std::rotr(d ^ a, 32);
            c += d;
            b = std::rotr(b ^ c, 25);
            a += b + (m[second] ^ pi[first]);
            d = std::rotr(d ^ a, 16);
            c += d;
            b = std::rotr(b ^ c, 11);
        };
        mix(v[0], v[4], v[8], v[12]);
        mix(v[1], v[5], v[9], v[13]);
        mix(v[2], v[6], v[10], v[14]);
        mix(v[3], v[7], v[11], v[15]);
        mix(v[0], v[5], v[10], v[15]);
        mix(v[1], v[6], v[11], v[12]);
        mix(v[2], v[7], v[8], v[13]);
        mix(v[3], v[4], v[9], v[14]);
    }
    for (int i = 0; i < 8; ++i) h[i] ^= v[i] ^ v[i + 8];
}
}  // namespace

Digest Blake512(Bytes message)
{
    std::array<uint64_t, 8> h = initial;
    HashPadded<128, 16>(
        message, [&](const uint8_t* block, uint64_t bits) { Compress(h, block, bits); },
        [&](uint8_t* end) {
            end[-17] |= 1;
            WriteBE(end - 8, uint64_t{message.size()} * 8);
        });
    Digest digest;
    for (int i = 0; i < 8; ++i) WriteBE(&digest[8 * i], h[i]);
    return digest;
}
}  // namespace x11
