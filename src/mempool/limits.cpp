#include "mempool/limits.h"

#include "util/options.h"

#include <algorithm>

namespace
{
// A negative value stands for none.
uint64_t GetLimit(OptionOf<int64_t> option, int64_t unit)
{
    return static_cast<uint64_t>(
               std::clamp<int64_t>(GetNumberOption(option), 0, INT64_MAX / unit)) *
           unit;
}

// A negative value lifts the limit.
uint64_t GetPackageLimit(OptionOf<int64_t> option, int64_t unit)
{
    return GetNumberOption(option) < 0 ? UINT64_MAX : GetLimit(option, unit);
}
}  // namespace

PackageLimits GetPackageLimits()
{
    return {
        .ancestorCount = GetPackageLimit("-limitancestorcount", 1),
        .ancestorSize = GetPackageLimit("-limitancestorsize", 1000),
        .descendantCount = GetPackageLimit("-limitdescendantcount", 1),
        .descendantSize = GetPackageLimit("-limitdescendantsize", 1000),
    };
}

size_t GetMaxMempoolBytes()
{
    return GetLimit("-maxmempool", 1000000);
}

int64_t GetMempoolExpirySeconds()
{
    return GetLimit("-mempoolexpiry", 3600);
}
