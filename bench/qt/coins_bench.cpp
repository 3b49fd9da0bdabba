#include "chain/chain.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "script/standard.h"
#include "support/testchain.h"
#include "util/log.h"
#include "wallet/wallet.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <map>
#include <vector>

namespace
{
// Opens "Inputs…" after coins were divided: a thousand coins with one history behind them. The
// window waits all the while. Goal: 0.1 s with 20,000 payments, since each is looked at once.
void ListCoinsWithHistory(benchmark::State& state)
{
    fPrintToDebugLog = false;
    TestChain chain;
    chain.Mine(10);
    CWallet wallet;
    OptionsModel options;
    CKey key;
    key.MakeNewKey(true);
    const CScript mine = GetScriptForDestination(key.GetPubKey().GetID());
    {
        LOCK2(cs_main, wallet.cs_wallet);
        wallet.LoadKey(key, key.GetPubKey());
        COutPoint last(uint256S("1"), 0);
        for (int i = 0; i <= state.range(0); ++i) {
            CMutableTransaction tx;
            tx.vin.emplace_back(last);
            tx.vout.assign(i < state.range(0) ? 1 : 1000, CTxOut(COIN, mine));
            CWalletTx wtx(&wallet, tx);
            wtx.hashBlock = chainActive[1]->GetBlockHash();
            wtx.nIndex = 1;
            wallet.AddToWallet(wtx, false, nullptr);
            last = COutPoint(wtx.GetHash(), 0);
        }
    }
    WalletModel model(&wallet, &options);
    for (auto _ : state) {
        std::map<QString, std::vector<COutput>> coins;
        model.listCoins(coins);
        if (coins.size() != 1) std::abort();
    }
}
BENCHMARK(ListCoinsWithHistory)->Arg(5000)->Arg(20000)->Unit(benchmark::kMillisecond);
}  // namespace
