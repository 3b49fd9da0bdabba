/*
 * Measures how the history page copes with many arriving transactions and with a search in them. A
 * fixture joins an in-memory wallet, its model and a visible view; transactions enter the wallet
 * under its locks, and the event loop then runs until the table has their rows. The same search on
 * a plain list of the same addresses serves as comparison.
 */
#include "chain/chain.h"
#include "keys/address.h"
#include "qt/models/history/transactiontablemodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/history/recordview.h"
#include "script/standard.h"
#include "support/testchain.h"
#include "util/random.h"
#include "wallet/wallet.h"

#include <benchmark/benchmark.h>

#include <QLineEdit>
#include <QSortFilterProxyModel>
#include <QStringListModel>
#include <QTableView>
#include <QTest>

namespace
{
using Model = TransactionTableModel;

// The shown history of a wallet in memory, which watches a thousand addresses.
struct ShownHistory {
    ShownHistory()
    {
        for (int i = 0; i < 1000; ++i) {
            // The number makes each script different, and so each address.
            const CScript script = CScript() << i << OP_DROP;
            scripts.push_back(GetScriptForDestination(CScriptID(script)));
            wallet.LoadWatchOnly(scripts.back());
        }
        view.setModel(&model);
        view.resize(940, 500);
        view.show();
        bool loaded = false;
        // Connected before the page is asked for, so that the signal cannot be missed.
        QObject::connect(&model, &WalletModel::loadWalletFinish, [&] { loaded = true; });
        model.ShowHistoryPage();
        while (!loaded) QTest::qWait(1);
    }

    void Receive(int count)
    {
        // Counted before anything is added; the wait below ends when the table has grown by one
        // row for each transaction.
        const int expected = table().rowCount() + count;
        {
            // The inner block releases both locks before the wait, so they are free while events
            // are handled.
            LOCK2(cs_main, wallet.cs_wallet);
            for (int i = 0; i < count; ++i) {
                CMutableTransaction tx;
                // A random previous output gives each transaction a hash of its own, even when a
                // later call repeats the amounts and addresses.
                tx.vin.emplace_back(GetRandHash(), 0);
                // The addresses take turns: with 10,000 transactions, numbers 0, 1000, 2000 and so
                // on pay the first, ten in all.
                tx.vout.emplace_back(COIN + i, scripts[i % scripts.size()]);
                wallet.AddToWallet(CWalletTx(&wallet, tx), false, nullptr);
            }
        }
        while (table().rowCount() < expected) QTest::qWait(1);
    }
    Model& table() { return *model.getTransactionTableModel(); }

    TestChain chain;
    CWallet wallet;
    std::vector<CScript> scripts;
    OptionsModel options;
    // Declared after the wallet and the options that it points to, and before the view that shows
    // it, so that destruction runs the other way round.
    WalletModel model{&wallet, &options};
    RecordView view{ModelKind::History};
};

void HistoryReceives(benchmark::State& state)
{
    ShownHistory history;
    for (auto _ : state) history.Receive(static_cast<int>(state.range(0)));
}
// One iteration, as a second would start with the rows of the first. Real time, because processor
// time leaves out the sleeping in the waits.
BENCHMARK(HistoryReceives)
    ->Arg(1000)
    ->Arg(10000)
    ->Iterations(1)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

// A key that hides half of the rows and one that brings them back, sorted by the given column.
void HistorySearchKey(benchmark::State& state)
{
    ShownHistory history;
    history.Receive(10000);
    history.view.findChild<QTableView*>("recordTable")
        ->sortByColumn(static_cast<int>(state.range(0)), Qt::DescendingOrder);
    auto* search = history.view.findChild<QLineEdit*>("addressWidget");
    // Alternates between "l" and an empty field, so ten iterations hide rows five times and bring
    // them back five times.
    for (auto _ : state) search->setText(search->text().isEmpty() ? "l" : "");
}
BENCHMARK(HistorySearchKey)
    ->DenseRange(Model::StatusColumn, 4, 2)  // the last is that of the addresses
    ->Iterations(10)
    ->Unit(benchmark::kMillisecond);

// The yardstick for it.
void PlainSearchKey(benchmark::State& state)
{
    ShownHistory history;
    history.Receive(10000);
    QStringList addresses;
    for (int row = 0; row < history.table().rowCount(); ++row) {
        addresses.append(history.table().index(row, 0).data(Model::AddressRole).toString());
    }
    QStringListModel list(addresses);
    QSortFilterProxyModel proxy;
    proxy.setSourceModel(&list);
    proxy.setFilterCaseSensitivity(Qt::CaseInsensitive);
    bool searching = false;
    for (auto _ : state) {
        proxy.setFilterFixedString((searching = !searching) ? "l" : "");
        // The proxy builds its row mapping when asked; the count makes sure that the filtering
        // falls within the measured time.
        benchmark::DoNotOptimize(proxy.rowCount());
    }
}
BENCHMARK(PlainSearchKey)->Iterations(10)->Unit(benchmark::kMillisecond);
}  // namespace
