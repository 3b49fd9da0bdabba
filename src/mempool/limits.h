#pragma once

#include <cstddef>
#include <cstdint>

// How large the pool and the packages in it may grow, as the operator sets it. The functions read
// their options at each call.

// A transaction with everything unconfirmed that it depends on, or that depends on it. Sizes in
// bytes; unlimited unless set.
struct PackageLimits {
    uint64_t ancestorCount = UINT64_MAX;
    uint64_t ancestorSize = UINT64_MAX;
    uint64_t descendantCount = UINT64_MAX;
    uint64_t descendantSize = UINT64_MAX;
};

// -limitancestorcount, -limitancestorsize, -limitdescendantcount, -limitdescendantsize.
PackageLimits GetPackageLimits();
// -maxmempool in bytes.
size_t GetMaxMempoolBytes();
// -mempoolexpiry in seconds.
int64_t GetMempoolExpirySeconds();
