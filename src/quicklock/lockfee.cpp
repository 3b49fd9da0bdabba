#include "quicklock/quicklock.h"
#include "validation/globals.h"

#include <algorithm>

CAmount CTxLockRequest::GetMinFee() const
{
    constexpr CAmount FEE_PER_INPUT = 100000;
    constexpr CAmount LOW_FEE_PER_INPUT = 10000;
    const CAmount perInput = fVIP0001ActiveAtTip ? LOW_FEE_PER_INPUT : FEE_PER_INPUT;
    return perInput * std::max<CAmount>(1, vin.size());
}

int CTxLockRequest::GetMaxSignatures() const
{
    constexpr int VOTERS_PER_INPUT = 10;
    return static_cast<int>(vin.size()) * VOTERS_PER_INPUT;
}
