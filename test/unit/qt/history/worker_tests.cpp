#include "history_fixture.h"

#include "qt/models/history/updatetransaction.h"

namespace
{
using Status = TransactionRecordStatus;

class HistoryWorker : public HistoryTest
{
protected:
    // The status of the transaction's first row; -1 while it has none.
    int StatusOf(const CTransaction& tx)
    {
        const int row =
            ColumnOf(Table(), 0, Model::TxHashRole).indexOf(tx.GetHash().ToString().c_str());
        return row < 0 ? -1 : Table().index(row, 0).data(Model::StatusCodeRole).toInt();
    }
    bool Becomes(const CTransaction& tx, int status)
    {
        return Eventually([&] { return StatusOf(tx) == status; });
    }

    // Keeps the last value of a signal of the worker, on the window thread.
    template <typename Value>
    std::shared_ptr<Value> Watch(void (CUpdateTransaction::*signal)(const Value&))
    {
        const auto last = std::make_shared<Value>();
        QObject::connect(model->getUpdateTransaction(), signal, model.get(),
                         [last](const Value& value) { *last = value; });
        return last;
    }
};

TEST_F(HistoryWorker, FollowsBlocksAReorganisationAndADeletion)
{
    Follow();
    EXPECT_EQ(Table().rowCount(), 4);

    const CTransaction paid = Payment({COIN});
    chain.script = mine;
    chain.Mine(1, {paid});
    const CTransaction reward = chain.Coinbase(g_nChainHeight);
    EXPECT_TRUE(Becomes(paid, Status::Confirming));
    EXPECT_TRUE(Becomes(reward, Status::Immature));

    Disconnect(g_nChainHeight);
    EXPECT_TRUE(Becomes(paid, Status::Unconfirmed));
    EXPECT_TRUE(Becomes(reward, -1));

    {
        LOCK2(cs_main, wallet->cs_wallet);
        wallet->RemoveFromMemory(paid.GetHash());
    }
    EXPECT_TRUE(Becomes(paid, -1));
}

TEST_F(HistoryWorker, ARescanRaisesTenNoticesAtMost)
{
    Follow();
    const QSignalSpy announced(&Table(), &Model::rowsInserted);
    wallet->ShowProgress("Rescanning...", 0);
    for (int i = 0; i < 120; ++i) Insert({Coins(1 + i)});
    wallet->ShowProgress("", 100);
    EXPECT_TRUE(Eventually([&] { return Table().rowCount() == 124; }));
    EXPECT_EQ(announced.size(), 10);
}

TEST_F(HistoryWorker, APaymentThatThePoolRefusedRaisesNoNotice)
{
    Follow();
    const QSignalSpy announced(&Table(), &Model::rowsInserted);
    const CTransaction refused = Payment({COIN});
    {
        // As the commit does it.
        LOCK2(cs_main, wallet->cs_wallet);
        ASSERT_TRUE(wallet->AddToWallet(CWalletTx(wallet.get(), refused), false, nullptr));
        ASSERT_TRUE(wallet->AbandonTransaction(refused.GetHash()));
    }
    EXPECT_TRUE(Becomes(refused, Status::Abandoned));
    EXPECT_EQ(announced.size(), 0);
}

TEST_F(HistoryWorker, ATransactionThatCannotBeReadLeavesTheOthers)
{
    Insert({Coins(MAX_MONEY), Coins(MAX_MONEY)});
    const CTransaction sound = Insert({Coins(1)});
    Follow();
    EXPECT_EQ(StatusOf(sound), Status::Confirming);
}

TEST_F(HistoryWorker, ReportsAssets)
{
    const auto balances = Watch(&CUpdateTransaction::updateOverviePage);
    const auto displayed = Watch(&CUpdateTransaction::updateAssetDisplayInfo);
    const auto issued = Watch(&CUpdateTransaction::updateAssetPage);
    const auto withCandy = Watch(&CUpdateTransaction::updateCandyPage);

    Issue(false, "Wheat");
    const CAssetData asset = Issue(true, "Apple");
    const CScript jar = ScriptOf(OnSelectedNetwork(g_strPutCandyAddress));
    for (int i = 0; i < 4; ++i) {
        ASSERT_TRUE(BuildAsset(PAYLOAD_PUT_CANDY, CPutCandyData{asset.GetId(), 200000, 3, ""},
                               {To(jar, 200000, true)}, CScript(), mine));
        Confirm();
    }
    CTxOut locked = Units(70, asset.GetId());
    locked.nUnlockedHeight = InMonths(1);
    Insert({locked});

    Follow();
    ASSERT_TRUE(Eventually([&] { return !withCandy->isEmpty(); }));
    EXPECT_EQ(*issued, QByteArrayList({"Apple", "Wheat"}));
    EXPECT_EQ(*withCandy, QByteArrayList({"Wheat"}));
    EXPECT_EQ(displayed->size(), 2);
    EXPECT_EQ(balances->at(0).amount, asset.firstActualAmount - 800000);
    EXPECT_EQ(balances->at(0).lockedAmount, 70);

    // No transaction changes when the lock ends.
    const int height = g_nChainHeight.exchange(locked.nUnlockedHeight);
    EXPECT_TRUE(Eventually([&] { return balances->at(0).lockedAmount == 0; }));
    g_nChainHeight = height;
}
}  // namespace
