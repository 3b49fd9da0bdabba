#include "chain/chain.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/send/coincontroldialog.h"
#include "qt/pages/send/coincontroltreewidget.h"
#include "script/standard.h"
#include "support/testchain.h"
#include "util/log.h"
#include "wallet/types.h"
#include "wallet/wallet.h"

#include <benchmark/benchmark.h>

#include <QSettings>

#include <cstdlib>
#include <map>
#include <vector>

namespace
{
// All coins come from the last of a chain of payments, and have one address.
struct Purse {
    Purse(int payments, int coins)
    {
        fPrintToDebugLog = false;
        chain.Mine(10);
        CKey key;
        key.MakeNewKey(true);
        const CScript mine = GetScriptForDestination(key.GetPubKey().GetID());
        LOCK2(cs_main, wallet.cs_wallet);
        wallet.LoadKey(key, key.GetPubKey());
        COutPoint last(uint256S("1"), 0);
        for (int i = 0; i <= payments; ++i) {
            CMutableTransaction tx;
            tx.vin.emplace_back(last);
            tx.vout.assign(i < payments ? 1 : coins, CTxOut(COIN, mine));
            CWalletTx wtx(&wallet, tx);
            wtx.hashBlock = chainActive[1]->GetBlockHash();
            wtx.nIndex = 1;
            wallet.AddToWallet(wtx, false, nullptr);
            last = COutPoint(wtx.GetHash(), 0);
        }
    }

    TestChain chain;
    CWallet wallet;
    OptionsModel options;
    WalletModel model{&wallet, &options};
};

// Opens "Inputs…" after coins were divided: a thousand coins with one history behind them. The
// window waits all the while. Goal: 0.1 s with 20,000 payments, since each is looked at once.
void ListCoinsWithHistory(benchmark::State& state)
{
    const Purse purse(state.range(0), 1000);
    for (auto _ : state) {
        std::map<QString, std::vector<COutput>> coins;
        purse.model.listCoins(coins);
        if (coins.size() != 1) std::abort();
    }
}
BENCHMARK(ListCoinsWithHistory)->Arg(5000)->Arg(20000)->Unit(benchmark::kMillisecond);

// The same window drawn, and then the tick of the address that has all the coins.
void ShowAndTickCoins(benchmark::State& state)
{
    QSettings().setValue("nCoinControlMode", false);
    CoinControlDialog::coinControl->fUseMixwell = false;  // else a warning waits for the user
    Purse purse(0, state.range(0));
    for (auto _ : state) {
        CoinControlDialog dialog;
        dialog.setModel(&purse.model);
        dialog.grab();
        auto* tree = dialog.findChild<CoinControlTreeWidget*>();
        tree->toggle(*tree->row(0));
        dialog.grab();
        if (CoinControlDialog::coinControl->setSelected.size() != size_t(state.range(0))) {
            std::abort();
        }
        CoinControlDialog::coinControl->UnSelectAll();
    }
}
BENCHMARK(ShowAndTickCoins)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
}  // namespace
