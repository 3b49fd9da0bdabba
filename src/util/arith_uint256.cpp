#include "util/arith_uint256.h"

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
base_uint<BITS>& base_uint<BITS>::MultiplyWord(uint32_t n)
{
    uint64_t carry = 0;
    for (uint32_t& word : words) {
        carry += uint64_t(word) * n;
        word = carry;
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

template <unsigned int BITS>
base_uint<BITS>& base_uint<BITS>::operator/=(const base_uint& b)
{
    base_uint rest = *this;
    base_uint divisor = b;
    *this = base_uint();
    const int length = divisor.bits();
    if (length == 0) throw uint_error("Division by zero");
    int shift = int(rest.bits()) - length;
    if (shift < 0) return *this;
    divisor <<= shift;
    for (; shift >= 0; --shift) {
        if (rest >= divisor) {
            rest -= divisor;
            words[shift / 32] |= uint32_t(1) << shift % 32;
        }
        divisor >>= 1;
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
