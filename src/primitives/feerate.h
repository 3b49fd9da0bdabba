#pragma once

#include <compare>
#include <cstddef>
#include <string>

#include "primitives/amount.h"

// A fee in base units for 1000 bytes. Results that leave the range of an amount are cut to it.
class CFeeRate
{
public:
    CFeeRate() = default;
    explicit CFeeRate(const CAmount& nFeePerK) : nFeePerK(nFeePerK) {}

    // The rate of a fee paid for nSize bytes; 0 when nSize is 0.
    CFeeRate(const CAmount& nFeePaid, size_t nSize);

    // The fee for nSize bytes. A positive rate never gives 0: what is too small to cost one base
    // unit costs the whole rate.
    CAmount GetFee(size_t nSize) const;
    CAmount GetFeePerK() const { return nFeePerK; }

    std::string ToString() const;

    auto operator<=>(const CFeeRate&) const = default;
    CFeeRate& operator+=(const CFeeRate& other);

private:
    CAmount nFeePerK = 0;
};
