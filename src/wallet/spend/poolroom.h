// Which unconfirmed coins one payment can spend: the pool takes it only while few transactions wait
// before it, and few build on any of these. The payee can build on a payment as well, so the
// wallet's own change is not always free.
#pragma once

#include "mempool/limits.h"
#include "util/uint256.h"

#include <cstddef>
#include <map>

// The caller holds cs_main, so that the pool takes nothing meanwhile.
class PoolRoom
{
public:
    // For a payment of that many bytes.
    explicit PoolRoom(size_t nBytes) : limits(GetPackageLimits()), nBytes(nBytes) {}

    // Has the payment spend from this transaction as well, which together with all that it waits
    // for is no longer than that. False, with nothing changed, when it cannot; one that does not
    // wait takes no room.
    bool Add(const uint256& txid, size_t nMaxChain = SIZE_MAX);

private:
    PackageLimits limits;
    size_t nBytes;
    std::map<uint256, uint64_t> before;  // what the payment waits for, with its bytes
};
