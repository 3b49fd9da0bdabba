// The consistency check of the pool, which repeats from scratch what the pool keeps up to date.

#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "storage/outputs.h"
#include "util/log.h"
#include "util/random.h"
#include "validation/inputs.h"

#include <algorithm>
#include <cassert>
#include <deque>

namespace
{
constexpr int CHECK_HEIGHT = 1000000;

void Apply(const CTransaction& tx, CCoinsViewCache& coins)
{
    CValidationState state;
    const bool inputsFit = CheckInputs(tx, state, coins, false, 0, false);
    assert(inputsFit);
    UpdateCoins(tx, coins, CHECK_HEIGHT);
}
}  // namespace

void CTxMemPool::setSanityCheck(double frequency)
{
    LOCK(cs_pool);
    nCheckThreshold = frequency * UINT32_MAX;
}

void CTxMemPool::check(const CCoinsViewCache& coins) const
{
    LOCK(cs_pool);
    if (nCheckThreshold == 0 || insecure_rand() >= nCheckThreshold) return;
    LogPrintCategory("mempool", "Checking mempool with %u transactions and %u inputs\n",
                     mapTx.size(), mapNextTx.size());

    CCoinsViewCache scratch(const_cast<CCoinsViewCache*>(&coins));
    uint64_t totalSize = 0, usage = 0;
    std::deque<const CTransaction*> waiting;
    for (entryIter entry = mapTx.begin(); entry != mapTx.end(); ++entry) {
        const CTransaction& tx = entry->GetTx();
        const auto links = mapLinks.find(entry);
        assert(links != mapLinks.end());
        totalSize += entry->GetTxSize();
        usage += entry->DynamicMemoryUsage() + links->second.DynamicMemoryUsage();

        EntrySet parents;
        bool dependsOnPool = false;
        for (uint32_t i = 0; i < tx.vin.size(); ++i) {
            const CTxIn& in = tx.vin[i];
            const entryIter parent = mapTx.find(in.prevout.hash);
            if (parent != mapTx.end()) {
                const std::vector<CTxOut>& outputs = parent->GetTx().vout;
                assert(in.prevout.n < outputs.size() && !outputs[in.prevout.n].IsNull());
                dependsOnPool = true;
                if (IsCandyClaim(in, outputs[in.prevout.n])) continue;
                parents.insert(parent);
            } else {
                const CCoins* from = coins.AccessCoins(in.prevout.hash);
                assert(from && from->IsAvailable(in.prevout.n));
                if (IsCandyClaim(in, from->vout[in.prevout.n])) continue;
            }
            const auto spend = mapNextTx.find(in.prevout);
            assert(spend != mapNextTx.end() && spend->second.ptx == &tx && spend->second.n == i);
        }
        assert(parents == links->second.setParents);

        EntrySet children;
        uint64_t childSize = 0;
        for (const auto& [prevout, spend] : SpendsOf(tx.GetHash())) {
            const entryIter child = mapTx.find(spend.ptx->GetHash());
            assert(child != mapTx.end());
            if (children.insert(child).second) childSize += child->GetTxSize();
        }
        assert(children == links->second.setChildren);
        if (entry->IsDirty()) {
            assert(entry->GetSizeWithDescendants() == entry->GetTxSize());
            assert(entry->GetModFeesWithDescendants() == entry->GetModifiedFee());
            assert(std::ranges::all_of(parents, [](const entryIter& e) { return e->IsDirty(); }));
        } else {
            assert(entry->GetSizeWithDescendants() >= childSize + entry->GetTxSize());
        }

        if (dependsOnPool) {
            waiting.push_back(&tx);
        } else {
            Apply(tx, scratch);
        }
    }

    for (size_t postponed = 0; !waiting.empty();) {
        const CTransaction* tx = waiting.front();
        waiting.pop_front();
        if (scratch.HaveInputs(*tx)) {
            Apply(*tx, scratch);
            postponed = 0;
        } else {
            waiting.push_back(tx);
            ++postponed;
            assert(postponed < waiting.size());
        }
    }

    for (const auto& [prevout, spend] : mapNextTx) {
        const entryIter spender = mapTx.find(spend.ptx->GetHash());
        assert(spender != mapTx.end() && &spender->GetTx() == spend.ptx);
        assert(spend.n < spend.ptx->vin.size() && spend.ptx->vin[spend.n].prevout == prevout);
    }
    assert(totalTxSize == totalSize);
    assert(cachedInnerUsage == usage);
}
