#include "qt/models/history/transactiontablemodel.h"
#include "qt/models/history/updatetransaction.h"
#include "walletmodel_fixture.h"

#include <future>

namespace
{
using W = WalletModel;

class Wallet : public WalletModelTest
{
protected:
    bool Shows(const WalletBalances& expected)
    {
        return Eventually([&] { return model->getBalances() == expected; });
    }
};

TEST_F(Wallet, BalancesFollowWalletAndChain)
{
    model->startUpdate();
    const CTransaction payment = Payment({5 * COIN});
    ASSERT_TRUE(chain.Send(payment));
    EXPECT_TRUE(Shows({.unconfirmed = 5 * COIN}));
    chain.Mine(1, {payment});
    EXPECT_TRUE(Shows({.balance = 5 * COIN}));

    // From here on only blocks come, and none touches the wallet.
    const CScript miner = std::exchange(chain.script, mine);
    const CAmount reward = chain.Coinbase(chain.Mine()->nHeight).vout[0].nValue;
    chain.script = miner;
    EXPECT_TRUE(Shows({.balance = 5 * COIN, .immature = reward}));
    chain.Mine(100);
    EXPECT_TRUE(Shows({.balance = 5 * COIN + reward}));
    Disconnect(g_nChainHeight - 5);
    EXPECT_TRUE(Shows({.balance = 5 * COIN, .immature = reward}));
}

TEST_F(Wallet, LockedAndWatchedCoins)
{
    model->startUpdate();
    wallet->AddWatchOnly(StrangersScript(1));
    const int unlock = g_nChainHeight + 86400;
    Insert({Coins(COIN, unlock), CTxOut(2 * COIN, StrangersScript(1))});
    EXPECT_TRUE(Shows({.locked = COIN, .watchOnly = 2 * COIN}));
    EXPECT_TRUE(model->haveWatchOnly());
    g_nChainHeight = unlock;
    uiInterface.NotifyBlockTip(false, chainActive.Tip());
    EXPECT_TRUE(Shows({.balance = COIN, .watchOnly = 2 * COIN}));
}

TEST_F(Wallet, TheHistoryLoadsItsNewestRowsAndFollows)
{
    const uint256 first = Fund({COIN}).GetHash();
    for (int i = 0; i < 2; ++i) Fund({COIN});
    SetArg("-maxdisplaytxcount", "2");
    Restart();
    // The newest by date: a rescan may find the old ones last.
    wallet->mapWallet.at(first).nTimeSmart += 1000;
    int read = 0;
    QObject::connect(model->getUpdateTransaction(), &CUpdateTransaction::historyLoaded, model.get(),
                     [&](const QList<TransactionRecord>& records) { read = records.size(); });
    const QSignalSpy loaded(model.get(), &W::loadWalletFinish);
    model->ShowHistoryPage();
    ASSERT_TRUE(Eventually([&] { return loaded.size() == 1 && read > 0; }));
    EraseArg("-maxdisplaytxcount");
    EXPECT_EQ(read, 2);
    const TransactionTableModel& table = *model->getTransactionTableModel();
    EXPECT_EQ(table.rowCount(), 2);
    EXPECT_EQ(table.index(0, 0).data(TransactionTableModel::TxHashRole).toString().toStdString(),
              first.ToString());
    Fund({COIN});
    EXPECT_TRUE(Eventually([&] { return table.rowCount() == 3; }));
}

TEST_F(Wallet, ItEndsWhileSomebodyHoldsTheChain)
{
    std::promise<void> locked, release;
    std::thread holder([&] {
        LOCK2(cs_main, wallet->cs_wallet);
        locked.set_value();
        release.get_future().wait();
    });
    locked.get_future().wait();
    model->startUpdate();
    EXPECT_EQ(model->getEncryptionStatus(), W::Unencrypted);
    model.reset();
    release.set_value();
    holder.join();
}

TEST_F(Wallet, AnUnlockLastsAsLongAsItsContext)
{
    EXPECT_TRUE(model->requestUnlock().isValid());
    EXPECT_FALSE(model->requestUnlock(true).isValid());
    const QSignalSpy reports(model.get(), &W::encryptionStatusChanged);
    ASSERT_TRUE(model->setWalletEncrypted(true, "old"));
    EXPECT_TRUE(Eventually([&] { return reports.value(0) == QVariantList{int(W::Locked)}; }));
    EXPECT_FALSE(model->changePassphrase("wrong", "new"));
    ASSERT_TRUE(model->changePassphrase("old", "new"));

    const auto become = [&](W::EncryptionStatus status) {
        model->setWalletLocked(true);
        if (status != W::Locked) model->setWalletLocked(false, "new", status != W::Unlocked);
    };
    for (const auto status : {W::Locked, W::UnlockedForMixingOnly, W::Unlocked}) {
        become(status);
        EXPECT_TRUE(model->changePassphrase("new", "new"));
        EXPECT_FALSE(model->changePassphrase("wrong", "new"));
        EXPECT_EQ(model->getEncryptionStatus(), status);
    }
    W::EncryptionStatus granted = W::Locked;
    QObject::connect(model.get(), &W::requireUnlock, [&] { become(granted); });
    constexpr W::EncryptionStatus MIXING = W::UnlockedForMixingOnly;
    const struct {
        W::EncryptionStatus before;
        bool forMixing;
        W::EncryptionStatus granted;
        bool valid;
        W::EncryptionStatus after;
    } cases[] = {
        {W::Locked, false, W::Unlocked, true, W::Locked},
        {W::Locked, false, W::Locked, false, W::Locked},
        {W::Locked, true, MIXING, true, MIXING},
        {MIXING, false, W::Unlocked, true, MIXING},
        {MIXING, false, MIXING, false, MIXING},
        {W::Unlocked, false, W::Unlocked, true, W::Unlocked},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        become(c.before);
        granted = c.granted;
        auto context = std::make_unique<W::UnlockContext>(model->requestUnlock(c.forMixing));
        EXPECT_EQ(context->isValid(), c.valid);
        EXPECT_EQ(model->getEncryptionStatus(), c.granted);
        context.reset();
        EXPECT_EQ(model->getEncryptionStatus(), c.after);
    }
}

TEST_F(Wallet, ChangeIsListedWhereItCameFrom)
{
    wallet->SetAddressBook(CQuenaryAddress(AddressOf(mine).toStdString()).Get(), "", "receive");
    const uint256 funds = Insert({Coins(COIN), Coins(2 * COIN), Units(9, uint256S("1"))}).GetHash();
    Insert({CTxOut(COIN / 2, NewScript(true))}, {CTxIn(funds, 0)});
    // A spent one, a good one, an asset's and one that does not exist.
    for (uint32_t n = 0; n < 4; ++n) model->freezeCoin({funds, n});

    std::map<QString, std::vector<COutput>> coins;
    model->listCoins(coins);
    ASSERT_EQ(coins.size(), 1u);
    std::multiset<CAmount> values;
    for (const COutput& coin : coins[AddressOf(mine)]) values.insert(coin.tx->vout[coin.i].nValue);
    EXPECT_EQ(values, (std::multiset{COIN / 2, 2 * COIN}));
}

TEST_F(Wallet, OnlyWhatNobodyElseHasCanBeAbandoned)
{
    const CTransaction pooled = Payment({COIN});
    ASSERT_TRUE(chain.Send(pooled));
    EXPECT_FALSE(model->transactionCanBeAbandoned(pooled.GetHash()));
    EXPECT_FALSE(model->transactionCanBeAbandoned(Insert({Coins(COIN)}).GetHash()));
    const uint256 lost = Insert({Coins(COIN)}, {}, false).GetHash();
    EXPECT_TRUE(model->transactionCanBeAbandoned(lost) && model->abandonTransaction(lost));
    EXPECT_FALSE(model->transactionCanBeAbandoned(lost));
}
}  // namespace
