#include "validation/pool_payloads.h"

#include "app/txcheck.h"
#include "chain/chain.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "primitives/payload_class.h"
#include "storage/coins.h"
#include "util/log.h"
#include "validation/globals.h"
#include "validation/mempool_accept.h"
#include "validation/signals.h"

#include <algorithm>

namespace
{
std::vector<CTransactionPtr> FindContestedPayloads(const CTxMemPool& pool)
{
    LOCK(pool.cs_pool);
    std::vector<CTransactionPtr> found;
    for (const CTxMemPoolEntry& entry : pool.mapTx) {
        if (HasContestedPayload(entry.GetTx())) found.push_back(entry.GetSharedTx());
    }
    return found;
}

// The pool judges them again, now without their own records in it. Goes over them until nothing
// more comes back, because they may depend on each other.
void Readmit(CTxMemPool& pool, std::vector<CTransactionPtr>& txs)
{
    const auto accept = [&](const CTransactionPtr& tx) {
        CValidationState state;
        return AcceptToMemoryPool(pool, state, *tx, false, nullptr, true);
    };
    while (std::erase_if(txs, accept) > 0) {
    }
}
}  // namespace

bool HasContestedPayload(const CTransaction& tx)
{
    return std::any_of(tx.vout.begin(), tx.vout.end(), [](const CTxOut& out) {
        switch (GetPayloadClass(out).value_or(PAYLOAD_COIN_REMARK)) {
            case PAYLOAD_TRANSFER_ASSET:
            case PAYLOAD_DESTROY_ASSET:
            case PAYLOAD_CHANGE_ASSET:
            case PAYLOAD_COIN_REMARK:
                return false;
            default:
                return true;
        }
    });
}

void RemoveContradictedPayloads(CTxMemPool& pool)
{
    const std::vector<CTransactionPtr> contested = FindContestedPayloads(pool);
    if (contested.empty()) return;

    CCoinsViewMemPool poolView(pcoinsTip.get(), pool);
    const CCoinsViewCache view(&poolView);
    std::vector<CTransactionPtr> removed;
    for (const CTransactionPtr& tx : contested) {
        CValidationState state;
        CPayloadsSoFar payloads;
        if (!CheckAppTransaction(*tx, state, view, payloads, chainActive.Height() + 1, false)) {
            pool.remove(*tx, removed, true);
        }
    }
    Readmit(pool, removed);
    for (const CTransactionPtr& tx : removed) {
        LogPrintCategory("mempool", "removed %s from the pool: its payload is no longer valid\n",
                         tx->GetHash().ToString());
        GetMainSignals().SyncTransaction(*tx, nullptr);
    }
}
