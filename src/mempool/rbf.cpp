#include "mempool/rbf.h"

#include "mempool/txmempool.h"

#include <stdexcept>

bool SignalsOptInRBF(const CTransaction& tx)
{
    return std::any_of(tx.vin.begin(), tx.vin.end(), [](const CTxIn& in) {
        return in.nSequence < CTxIn::SEQUENCE_FINAL_VALUE - 1;
    });
}

bool IsRBFOptIn(const CTxMemPoolEntry& entry, const CTxMemPool& pool)
{
    if (SignalsOptInRBF(entry.GetTx())) return true;
    const auto pooled = pool.mapTx.find(entry.GetHash());
    if (pooled == pool.mapTx.end()) {
        throw std::runtime_error(
            "Cannot determine RBF opt-in signal for non-mempool transaction\n");
    }
    CTxMemPool::EntrySet ancestors;
    std::string error;
    pool.CalculateMemPoolAncestors(*pooled, ancestors, PackageLimits(), error, false);
    return std::any_of(ancestors.begin(), ancestors.end(),
                       [](const auto& ancestor) { return SignalsOptInRBF(ancestor->GetTx()); });
}
