#pragma once

#include "primitives/feerate.h"

#include <atomic>

// A fee rate that one thread may set while others price transactions with it.
class CAtomicFeeRate
{
public:
    constexpr explicit CAtomicFeeRate(CAmount nFeePerK) : nFeePerK(nFeePerK) {}

    void operator=(const CFeeRate& rate) { nFeePerK = rate.GetFeePerK(); }
    CFeeRate Get() const { return CFeeRate(GetFeePerK()); }
    operator CFeeRate() const { return Get(); }

    CAmount GetFee(size_t nSize) const { return Get().GetFee(nSize); }
    CAmount GetFeePerK() const { return nFeePerK.load(std::memory_order_relaxed); }

private:
    std::atomic<CAmount> nFeePerK;
};
