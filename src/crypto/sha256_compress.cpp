/*
 * Implements the SHA-256 block function three times: portably, with AVX2 for the message schedule,
 * and with the processor's SHA instructions. Each form reads 64-byte blocks as big-endian words,
 * runs 64 rounds and adds the earlier state back in. The portable and AVX2 forms share Round.
 * AvailableSha256Compress asks the processor what it supports and lists the usable forms, with the
 * portable one last.
 */
#include "crypto/sha256_compress.h"

#include <algorithm>
#include <array>
#include <bit>

#include "crypto/sha2_constants.h"
#include "util/endian.h"

#ifdef __x86_64__
#include <cpuid.h>
#include <immintrin.h>
#endif

namespace
{

// The round constants of SHA-256 are the upper halves of the first 64 of SHA-512. The alignment is
// needed by _mm_load_si128, which faults on an address that is no multiple of 16.
alignas(16) constexpr std::array<uint32_t, 64> ROUNDS = [] {
    std::array<uint32_t, 64> result{};
    for (int i = 0; i < 64; ++i) result[i] = SHA512_ROUNDS[i] >> 32;
    return result;
}();

// Round i with the sum of its word and its constant. The eight variables change places from round
// to round instead of being moved.
[[gnu::always_inline]] inline void Round(uint32_t (&v)[8], int i, uint32_t wordAndConstant)
{
    // The new a is written to place 7, which is v[7] in round 0, and in round 1 place 0 is v[7]
    // too. After eight rounds the places are back at the start, so callers may count i modulo 8.
    const auto at = [&](int place) -> uint32_t& { return v[(place - i) & 7]; };
    const uint32_t a = at(0), b = at(1), c = at(2), e = at(4), f = at(5), g = at(6);
    const uint32_t sum = at(7) + wordAndConstant + (g ^ (e & (f ^ g))) +
                         (std::rotr(e, 6) ^ std::rotr(e, 11) ^ std::rotr(e, 25));
    at(3) += sum;
    at(7) =
        sum + ((a & b) | (c & (a | b))) + (std::rotr(a, 2) ^ std::rotr(a, 13) ^ std::rotr(a, 22));
}

void CompressPortable(uint32_t* state, const unsigned char* blocks, size_t count)
{
    for (; count > 0; --count, blocks += 64) {
        uint32_t w[16];
        uint32_t v[8];
        std::copy_n(state, 8, v);
        for (int first = 0; first < 64; first += 16) {
#pragma GCC unroll 16
            for (int i = 0; i < 16; ++i) {
                if (first == 0) {
                    w[i] = ReadBE<uint32_t>(blocks + 4 * i);
                } else {
                    // w is a ring in which w[i] still holds the word of 16 rounds ago. For word
                    // 16, i is 0 and the others are words 1, 9 and 14.
                    const uint32_t x = w[(i + 1) & 15], y = w[(i + 14) & 15];
                    w[i] += (std::rotr(x, 7) ^ std::rotr(x, 18) ^ x >> 3) + w[(i + 9) & 15] +
                            (std::rotr(y, 17) ^ std::rotr(y, 19) ^ y >> 10);
                }
                Round(v, i, w[i] + ROUNDS[first + i]);
            }
        }
        for (int i = 0; i < 8; ++i) state[i] += v[i];
    }
}

#ifdef __x86_64__

#define TARGET_AVX2 gnu::target("avx2,bmi,bmi2")

// Of four words: two rotations and a shift, combined.
template <int ROTATE1, int ROTATE2, int SHIFT>
[[TARGET_AVX2, gnu::always_inline]] inline __m128i Sigma(__m128i x)
{
    const __m128i first = _mm_srli_epi32(x, ROTATE1) ^ _mm_slli_epi32(x, 32 - ROTATE1);
    const __m128i second = _mm_srli_epi32(x, ROTATE2) ^ _mm_slli_epi32(x, 32 - ROTATE2);
    return first ^ second ^ _mm_srli_epi32(x, SHIFT);
}

// Makes four words of the schedule at once, beside the rounds.
[[TARGET_AVX2]] void CompressAvx2(uint32_t* state, const unsigned char* blocks, size_t count)
{
    // Reverses the bytes within each 32-bit word: result bytes 0 to 3 come from bytes 3 to 0.
    const __m128i bigEndian = _mm_set_epi64x(0x0C0D0E0F08090A0B, 0x0405060700010203);
    const __m128i lowTwo = _mm_set_epi32(0, 0, -1, -1);
    const __m128i highTwo = _mm_set_epi32(-1, -1, 0, 0);
    for (; count > 0; --count, blocks += 64) {
        __m128i w[4];
        for (int i = 0; i < 4; ++i) {
            w[i] = _mm_shuffle_epi8(_mm_loadu_si128(reinterpret_cast<const __m128i*>(blocks) + i),
                                    bigEndian);
        }
        uint32_t v[8];
        std::copy_n(state, 8, v);
#pragma GCC unroll 16
        for (int i = 0; i < 16; ++i) {
            __m128i& word = w[i & 3];
            const __m128i last = w[(i + 3) & 3];
            alignas(16) uint32_t sums[4];
            _mm_store_si128(
                reinterpret_cast<__m128i*>(sums),
                _mm_add_epi32(word,
                              _mm_load_si128(reinterpret_cast<const __m128i*>(&ROUNDS[4 * i]))));
            // Twelve passes make words 16 to 63; the last four only use up what is there. The sums
            // are stored beforehand, because word is overwritten here.
            if (i < 12) {
                // In the first pass this adds words 0 to 3, words 9 to 12 and the mixed words 1 to
                // 4.
                const __m128i part =
                    _mm_add_epi32(_mm_add_epi32(word, _mm_alignr_epi8(last, w[(i + 2) & 3], 4)),
                                  Sigma<7, 18, 3>(_mm_alignr_epi8(w[(i + 1) & 3], word, 4)));
                // The upper two words need the lower two.
                const __m128i half =
                    _mm_add_epi32(part, Sigma<17, 19, 10>(_mm_shuffle_epi32(last, 0x0E)) & lowTwo);
                // Words 16 and 17 are now complete in half and move up to serve 18 and 19.
                word =
                    _mm_add_epi32(half, Sigma<17, 19, 10>(_mm_shuffle_epi32(half, 0x40)) & highTwo);
            }
#pragma GCC unroll 4
            for (int j = 0; j < 4; ++j) Round(v, 4 * i + j, sums[j]);
        }
        for (int i = 0; i < 8; ++i) state[i] += v[i];
    }
}

[[gnu::target("sha,sse4.1")]] void CompressSha(uint32_t* state, const unsigned char* blocks,
                                               size_t count)
{
    const __m128i bigEndian = _mm_set_epi64x(0x0C0D0E0F08090A0B, 0x0405060700010203);
    auto* const states = reinterpret_cast<__m128i*>(state);

    // The instructions want the state as (a, b, e, f) and (c, d, g, h), the first on top.
    const __m128i cdab = _mm_shuffle_epi32(_mm_loadu_si128(states), 0xB1);
    // The names list the words from the top down: 0x1B reverses h, g, f, e to e, f, g, h, while
    // 0xB1 above only swaps within pairs.
    const __m128i efgh = _mm_shuffle_epi32(_mm_loadu_si128(states + 1), 0x1B);
    __m128i abef = _mm_alignr_epi8(cdab, efgh, 8);
    __m128i cdgh = _mm_blend_epi16(efgh, cdab, 0xF0);

    for (; count > 0; --count, blocks += 64) {
        const __m128i abefBefore = abef, cdghBefore = cdgh;
        __m128i w[4];
        for (int i = 0; i < 4; ++i) {
            w[i] = _mm_shuffle_epi8(_mm_loadu_si128(reinterpret_cast<const __m128i*>(blocks) + i),
                                    bigEndian);
        }
#pragma GCC unroll 16
        for (int i = 0; i < 16; ++i) {
            __m128i& word = w[i & 3];
            const __m128i& last = w[(i + 3) & 3];
            const __m128i sum = _mm_add_epi32(
                word, _mm_load_si128(reinterpret_cast<const __m128i*>(&ROUNDS[4 * i])));
            // Two rounds take the lower two sums and return the new a, b, e, f, while the old ones
            // become c, d, g, h. So the variables trade roles, and the second call, with the upper
            // two sums moved down, trades them back.
            cdgh = _mm_sha256rnds2_epu32(cdgh, abef, sum);
            abef = _mm_sha256rnds2_epu32(abef, cdgh, _mm_shuffle_epi32(sum, 0x0E));
            if (i < 12) {
                const __m128i part = _mm_add_epi32(_mm_sha256msg1_epu32(word, w[(i + 1) & 3]),
                                                   _mm_alignr_epi8(last, w[(i + 2) & 3], 4));
                word = _mm_sha256msg2_epu32(part, last);
            }
        }
        abef = _mm_add_epi32(abef, abefBefore);
        cdgh = _mm_add_epi32(cdgh, cdghBefore);
    }

    // Undoes the reordering, so that the state is stored as a to d and e to h.
    const __m128i feba = _mm_shuffle_epi32(abef, 0x1B);
    const __m128i dchg = _mm_shuffle_epi32(cdgh, 0xB1);
    _mm_storeu_si128(states, _mm_blend_epi16(feba, dchg, 0xF0));
    _mm_storeu_si128(states + 1, _mm_alignr_epi8(dchg, feba, 8));
}

bool HasShaInstructions()
{
    unsigned int a, b, c, d;
    return __get_cpuid_count(7, 0, &a, &b, &c, &d) && (b & bit_SHA) != 0;
}

#endif

}  // namespace

std::vector<Sha256Compress> AvailableSha256Compress()
{
    std::vector<Sha256Compress> result;
#ifdef __x86_64__
    // Needed because the first hash may run before the constructors that would otherwise set up
    // the processor data.
    __builtin_cpu_init();
    if (HasShaInstructions() && __builtin_cpu_supports("sse4.1")) result.push_back(CompressSha);
    if (__builtin_cpu_supports("avx2") && __builtin_cpu_supports("bmi2")) {
        result.push_back(CompressAvx2);
    }
#endif
    // Added without a condition, so the list is never empty and its front() can be taken.
    result.push_back(CompressPortable);
    return result;
}
