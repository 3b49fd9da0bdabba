#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <stdexcept>
#include <string>

class uint256;

// Division by zero.
class uint_error : public std::runtime_error
{
public:
    using std::runtime_error::runtime_error;
};

// An unsigned integer of fixed width. Everything wraps modulo 2^BITS without a report; only
// division by zero throws.
template <unsigned int BITS>
class base_uint
{
public:
    static constexpr int WORDS = BITS / 32;

    constexpr base_uint() = default;
    constexpr base_uint(uint64_t n) : words{uint32_t(n), uint32_t(n >> 32)} {}

    base_uint& operator<<=(unsigned int shift);
    base_uint& operator>>=(unsigned int shift);
    base_uint& operator+=(const base_uint& b);
    base_uint& operator-=(const base_uint& b) { return *this += -b; }
    base_uint& operator*=(const base_uint& b);
    // Throws uint_error, and leaves zero here, when the divisor is zero.
    base_uint& operator/=(const base_uint& b);
    base_uint& operator&=(const base_uint& b)
    {
        return Each(b, [](auto x, auto y) { return x & y; });
    }
    base_uint& operator|=(const base_uint& b)
    {
        return Each(b, [](auto x, auto y) { return x | y; });
    }
    base_uint& operator^=(const base_uint& b)
    {
        return Each(b, [](auto x, auto y) { return x ^ y; });
    }
    base_uint& operator++() { return *this += 1; }
    base_uint& operator--() { return *this -= 1; }
    base_uint operator++(int)
    {
        const base_uint old = *this;
        ++*this;
        return old;
    }
    base_uint operator--(int)
    {
        const base_uint old = *this;
        --*this;
        return old;
    }
    base_uint operator~() const
    {
        base_uint result;
        for (int i = 0; i < WORDS; ++i) result.words[i] = ~words[i];
        return result;
    }
    base_uint operator-() const { return ++~*this; }

    friend base_uint operator+(base_uint a, const base_uint& b) { return a += b; }
    friend base_uint operator-(base_uint a, const base_uint& b) { return a -= b; }
    friend base_uint operator*(base_uint a, const base_uint& b) { return a *= b; }
    friend base_uint operator/(base_uint a, const base_uint& b) { return a /= b; }
    friend base_uint operator&(base_uint a, const base_uint& b) { return a &= b; }
    friend base_uint operator|(base_uint a, const base_uint& b) { return a |= b; }
    friend base_uint operator^(base_uint a, const base_uint& b) { return a ^= b; }
    friend base_uint operator<<(base_uint a, unsigned int shift) { return a <<= shift; }
    friend base_uint operator>>(base_uint a, unsigned int shift) { return a >>= shift; }

    friend bool operator==(const base_uint& a, const base_uint& b) { return a.words == b.words; }
    friend bool operator==(const base_uint& a, uint64_t n) { return a.EqualTo(n); }
    friend std::strong_ordering operator<=>(const base_uint& a, const base_uint& b)
    {
        return a.CompareTo(b) <=> 0;
    }

    // -1, 0 or 1.
    int CompareTo(const base_uint& b) const;
    bool EqualTo(uint64_t n) const { return *this == base_uint(n); }

    // One more than the index of the highest set bit; 0 for zero.
    unsigned int bits() const;
    uint64_t GetLow64() const { return words[0] | uint64_t(words[1]) << 32; }
    double getdouble() const;

    // Most significant digit first, with leading zeros.
    std::string GetHex() const;
    std::string ToString() const { return GetHex(); }

protected:
    std::array<uint32_t, WORDS> words{};  // the lowest first

private:
    template <typename Operation>
    base_uint& Each(const base_uint& b, Operation operation)
    {
        for (int i = 0; i < WORDS; ++i) words[i] = operation(words[i], b.words[i]);
        return *this;
    }
};

extern template class base_uint<256>;

// The number form of a hash: proof-of-work targets and chain work.
class arith_uint256 : public base_uint<256>
{
public:
    using base_uint::base_uint;
    constexpr arith_uint256() = default;
    constexpr arith_uint256(const base_uint& b) : base_uint(b) {}

    // The 32-bit form of block headers: a size byte, a sign bit and 23 significant bits. A number
    // that does not fit wraps and sets the overflow flag. Either flag may be absent.
    arith_uint256& SetCompact(uint32_t nCompact, bool* negative = nullptr,
                              bool* overflow = nullptr);
    uint32_t GetCompact(bool negative = false) const;

    friend uint256 ArithToUint256(const arith_uint256& number);
    friend arith_uint256 UintToArith256(const uint256& blob);
};

// The same number in the other family: data[0] is its lowest byte.
uint256 ArithToUint256(const arith_uint256& number);
arith_uint256 UintToArith256(const uint256& blob);
