#include "mempool/limits.h"

#include "util/args.h"

#include <algorithm>

namespace
{
// A negative value stands for none.
uint64_t GetLimit(const char* option, int64_t fallback, int64_t unit)
{
    return static_cast<uint64_t>(
               std::clamp<int64_t>(GetArg(option, fallback), 0, INT64_MAX / unit)) *
           unit;
}
}  // namespace

PackageLimits GetPackageLimits()
{
    return {
        .ancestorCount = GetLimit("-limitancestorcount", 25, 1),
        .ancestorSize = GetLimit("-limitancestorsize", 101, 1000),
        .descendantCount = GetLimit("-limitdescendantcount", 25, 1),
        .descendantSize = GetLimit("-limitdescendantsize", 101, 1000),
    };
}

size_t GetMaxMempoolBytes()
{
    return GetLimit("-maxmempool", 300, 1000000);
}

int64_t GetMempoolExpirySeconds()
{
    return GetLimit("-mempoolexpiry", 72, 3600);
}
