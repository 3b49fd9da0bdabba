/*
 * Times the choice of transactions for a block template out of a full pool. FillPool puts made-up
 * entries straight into the global mempool, unchecked, and FillBlock then chooses from them again
 * and again under fixed limits. The pool and the coin view are global, so both are cleared at the
 * end.
 */
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "jpos/blockfill.h"
#include "mempool/txmempool.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/time.h"
#include "yardstick.h"

namespace
{
constexpr int POOL_TRANSACTIONS = 50000;
constexpr size_t SIGNATURE_SCRIPT_BYTES = 107;

// Payments with different fees; every tenth spends the one before it.
void FillPool()
{
    CCoinsView noCoins;
    const CCoinsViewCache view(&noCoins);
    uint256 previous;
    LOCK2(cs_main, mempool.cs_pool);
    for (int i = 0; i < POOL_TRANSACTIONS; ++i) {
        const bool chained = i % 10 == 9;
        CMutableTransaction tx;
        // The null hash with i as output number gives each unchained payment an input of its own,
        // so no two conflict.
        tx.vin.emplace_back(chained ? previous : uint256(), chained ? 0 : i);
        tx.vin[0].scriptSig.resize(SIGNATURE_SCRIPT_BYTES);
        tx.vout.assign(2, CTxOut(COIN, CScript() << OP_1));
        const auto shared = std::make_shared<const CTransaction>(tx);
        // Fees run from 10000 to 109999: i = 13 gives 102947 % 100000 + 10000 = 12947.
        const CTxMemPoolEntry entry(shared, 10000 + i * 7919 % 100000, GetTime(), i % 1000, 0, true,
                                    COIN, false, 1, LockPoints());
        CTxMemPool::EntrySet ancestors;
        // The one before is never chained itself, so this single entry is the complete set of
        // ancestors.
        if (chained) ancestors.insert(mempool.mapTx.find(previous));
        mempool.addUnchecked(shared->GetHash(), entry, view, ancestors);
        previous = shared->GetHash();
    }
}

// The goal for a whole template is a second. What else it takes is connecting the block to try it.
void FillBlock(benchmark::State& state)
{
    SelectParams("regtest");
    FillPool();
    const BlockLimits limits{.height = 1,
                             .lockTimeCutoff = GetTime(),
                             .maxBytes = 750000,
                             .priorityBytes = 10000,
                             .minBytes = 0,
                             .maxSigOps = 20000};
    LOCK(cs_main);
    CCoinsView noCoins;
    // This view points at the local noCoins, so it must be reset before the function returns.
    pcoinsTip = std::make_unique<CCoinsViewCache>(&noCoins);
    for (auto _ : state) {
        if (ChooseTransactions(mempool, limits).size() < 1000) state.SkipWithError("small block");
    }
    CompareWithVerification(state);
    mempool.clear();
    pcoinsTip.reset();
}
BENCHMARK(FillBlock)->Unit(benchmark::kMillisecond);
}  // namespace
