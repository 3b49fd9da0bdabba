#include "wallet/spend/poolroom.h"

#include "mempool/txmempool.h"

#include <algorithm>
#include <string>
#include <utility>

bool PoolRoom::Takes(const uint256& txid, size_t nMaxChain) const
{
    if (parents.contains(txid)) return true;
    LOCK(mempool.cs_pool);
    const auto entry = mempool.mapTx.find(txid);
    if (entry == mempool.mapTx.end()) return true;

    std::string error;
    CTxMemPool::EntrySet chain;
    PackageLimits own = limits;
    own.ancestorCount = std::min<uint64_t>(limits.ancestorCount, nMaxChain);
    if (!mempool.CollectAncestors({entry}, nBytes, chain, own, error)) return false;
    if (parents.empty()) return true;

    CTxMemPool::EntrySet together = {entry};
    for (const uint256& parent : parents) {
        const auto found = mempool.mapTx.find(parent);
        if (found != mempool.mapTx.end()) together.insert(found);
    }
    CTxMemPool::EntrySet ancestors;
    return mempool.CollectAncestors(std::move(together), nBytes, ancestors, limits, error);
}

bool PoolRoom::Add(const uint256& txid, size_t nMaxChain)
{
    if (!Takes(txid, nMaxChain)) return false;
    parents.insert(txid);
    return true;
}
