#include "util/arith_uint256.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <cmath>

#include "util/endian.h"
#include "util/uint256.h"

template <unsigned int BITS>
base_uint<BITS>& base_uint<BITS>::operator<<=(unsigned int shift)
{
    const base_uint from = *this;
    const int skip = shift < BITS ? shift / 32 : WORDS;
    shift %= 32;
    for (int i = WORDS; i-- > 0;) {
        const uint64_t high = i >= skip ? from.words[i - skip] : 0;
        const uint64_t low = i > skip ? from.words[i - skip - 1] : 0;
        words[i] = (high << 32 | low) << shift >> 32;
    }
    return *this;
}

template <unsigned int BITS>
base_uint<BITS>& base_uint<BITS>::operator>>=(unsigned int shift)
{
    const base_uint from = *this;
    const int skip = shift < BITS ? shift / 32 : WORDS;
    shift %= 32;
    for (int i = 0; i < WORDS; ++i) {
        const uint64_t low = i + skip < WORDS ? from.words[i + skip] : 0;
        const uint64_t high = i + skip + 1 < WORDS ? from.words[i + skip + 1] : 0;
        words[i] = (high << 32 | low) >> shift;
    }
    return *this;
}

template <unsigned int BITS>
base_uint<BITS>& base_uint<BITS>::operator+=(const base_uint& b)
{
    uint64_t carry = 0;
    for (int i = 0; i < WORDS; ++i) {
        carry += uint64_t(words[i]) + b.words[i];
        words[i] = carry;
        carry >>= 32;
    }
    return *this;
}

template <unsigned int BITS>
base_uint<BITS>& base_uint<BITS>::operator*=(const base_uint& b)
{
    base_uint product;
    for (int j = 0; j < WORDS; ++j) {
        uint64_t carry = 0;
        for (int i = 0; i + j < WORDS; ++i) {
            carry += product.words[i + j] + uint64_t(words[j]) * b.words[i];
            product.words[i + j] = carry;
            carry >>= 32;
        }
    }
    return *this = product;
}

// Long division in digits of 32 bits.
template <unsigned int BITS>
base_uint<BITS>& base_uint<BITS>::operator/=(const base_uint& b)
{
    const int length = b.bits();
    if (length == 0) {
        *this = base_uint();
        throw uint_error("Division by zero");
    }

    // With the divisor's highest bit at the top of a word, its first digit alone estimates a digit
    // of the quotient: never too low, and at most two too high.
    const int size = (length + 31) / 32;
    const int shift = size * 32 - length;
    const base_uint divisor = b << shift;
    uint32_t rest[WORDS + 1];
    rest[WORDS] = uint64_t(words[WORDS - 1]) << shift >> 32;
    *this <<= shift;
    std::copy(words.begin(), words.end(), rest);
    *this = base_uint();

    for (int i = WORDS - size; i >= 0; --i) {
        const uint64_t head = uint64_t(rest[i + size]) << 32 | rest[i + size - 1];
        uint64_t digit = std::min<uint64_t>(head / divisor.words[size - 1], UINT32_MAX);
        uint64_t carry = 0;
        for (int k = 0; k < size; ++k) {
            carry += digit * divisor.words[k];
            const uint32_t low = uint32_t(carry);
            carry = (carry >> 32) + (rest[i + k] < low);
            rest[i + k] -= low;
        }
        bool tooHigh = rest[i + size] < carry;
        rest[i + size] -= uint32_t(carry);
        for (; tooHigh; --digit) {
            carry = 0;
            for (int k = 0; k <= size; ++k) {
                carry += uint64_t(rest[i + k]) + (k < size ? divisor.words[k] : 0);
                rest[i + k] = uint32_t(carry);
                carry >>= 32;
            }
            tooHigh = carry == 0;
        }
        words[i] = uint32_t(digit);
    }
    return *this;
}

template <unsigned int BITS>
int base_uint<BITS>::CompareTo(const base_uint& b) const
{
    for (int i = WORDS; i-- > 0;) {
        if (words[i] != b.words[i]) return words[i] < b.words[i] ? -1 : 1;
    }
    return 0;
}

template <unsigned int BITS>
unsigned int base_uint<BITS>::bits() const
{
    for (int i = WORDS; i-- > 0;) {
        if (words[i] != 0) return 32 * i + std::bit_width(words[i]);
    }
    return 0;
}

template <unsigned int BITS>
double base_uint<BITS>::getdouble() const
{
    double result = 0;
    for (int i = 0; i < WORDS; ++i) result += std::ldexp(double(words[i]), 32 * i);
    return result;
}

template <unsigned int BITS>
std::string base_uint<BITS>::GetHex() const
{
    return ArithToUint256(*this).GetHex();
}

template class base_uint<256>;

arith_uint256& arith_uint256::SetCompact(uint32_t nCompact, bool* negative, bool* overflow)
{
    const uint32_t nSize = nCompact >> 24;
    uint32_t mantissa = nCompact & 0x007FFFFF;
    if (nSize <= 3) {
        mantissa >>= 8 * (3 - nSize);
        *this = mantissa;
    } else {
        *this = mantissa;
        *this <<= 8 * (nSize - 3);
    }
    if (negative) *negative = mantissa != 0 && (nCompact & 0x00800000) != 0;
    if (overflow) {
        *overflow = mantissa != 0 && (nSize > 34 || (mantissa > 0xFF && nSize > 33) ||
                                      (mantissa > 0xFFFF && nSize > 32));
    }
    return *this;
}

uint32_t arith_uint256::GetCompact(bool negative) const
{
    uint32_t nSize = (bits() + 7) / 8;
    uint32_t mantissa =
        nSize <= 3 ? GetLow64() << 8 * (3 - nSize) : (*this >> 8 * (nSize - 3)).GetLow64();
    // The sign bit stays free.
    if (mantissa & 0x00800000) {
        mantissa >>= 8;
        ++nSize;
    }
    assert((mantissa & ~0x007FFFFF) == 0 && nSize < 256);
    return nSize << 24 | (negative && mantissa != 0 ? 0x00800000 : 0) | mantissa;
}

uint256 ArithToUint256(const arith_uint256& number)
{
    uint256 blob;
    for (int i = 0; i < number.WORDS; ++i) WriteLE(blob.data + 4 * i, number.words[i]);
    return blob;
}

arith_uint256 UintToArith256(const uint256& blob)
{
    arith_uint256 number;
    for (int i = 0; i < number.WORDS; ++i) number.words[i] = ReadLE<uint32_t>(blob.data + 4 * i);
    return number;
}
