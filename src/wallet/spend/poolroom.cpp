#include "wallet/spend/poolroom.h"

#include "mempool/txmempool.h"

#include <algorithm>
#include <string>
#include <utility>

bool PoolRoom::Add(const uint256& txid, size_t nMaxChain)
{
    if (before.contains(txid)) return true;
    LOCK(mempool.cs_pool);
    const auto entry = mempool.mapTx.find(txid);
    if (entry == mempool.mapTx.end()) return true;

    std::string error;
    CTxMemPool::EntrySet chain;
    PackageLimits own = limits;
    own.ancestorCount = std::min<uint64_t>(limits.ancestorCount, nMaxChain);
    if (!mempool.CollectAncestors({entry}, nBytes, chain, own, error)) return false;
    auto together = before;
    for (const auto& tx : chain) together.emplace(tx->GetHash(), tx->GetTxSize());
    uint64_t size = nBytes;
    for (const auto& [id, bytes] : together) size += bytes;
    if (together.size() >= limits.ancestorCount || size > limits.ancestorSize) return false;
    before = std::move(together);
    return true;
}
