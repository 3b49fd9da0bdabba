/*
 * Computes fees in 128 bits and clamps only the result, so multiplying a rate by a size does not
 * overflow midway.
 */
#include "primitives/feerate.h"

#include <algorithm>
#include <limits>

#include "util/tinyformat.h"

namespace
{
constexpr CAmount UNIT_BYTES = 1000;

CAmount ToAmount(__int128 value)
{
    using Limits = std::numeric_limits<CAmount>;
    return static_cast<CAmount>(std::clamp<__int128>(value, Limits::min(), Limits::max()));
}
}  // namespace

CFeeRate::CFeeRate(const CAmount& nFeePaid, size_t nSize)
    : nFeePerK(nSize == 0 ? 0 : ToAmount(__int128(nFeePaid) * UNIT_BYTES / nSize))
{
}

CAmount CFeeRate::GetFee(size_t nSize) const
{
    const CAmount fee = ToAmount(__int128(nFeePerK) * nSize / UNIT_BYTES);
    // At a rate of 500, one byte gives 500 * 1 / 1000 = 0 and so costs 500, while two bytes cost
    // 1.
    return fee == 0 && nFeePerK > 0 ? nFeePerK : fee;
}

CFeeRate& CFeeRate::operator+=(const CFeeRate& other)
{
    nFeePerK = ToAmount(__int128(nFeePerK) + other.nFeePerK);
    return *this;
}

std::string CFeeRate::ToString() const
{
    return tinyformat::format("%d.%08d %s/KB", nFeePerK / COIN, nFeePerK % COIN, CURRENCY_UNIT);
}
