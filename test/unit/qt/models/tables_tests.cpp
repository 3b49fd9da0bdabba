#include "qt/models/addresstablemodel.h"
#include "qt/models/recentrequeststablemodel.h"
#include "walletmodel_fixture.h"

#include <QAbstractItemModelTester>

namespace
{
using A = AddressTableModel;
using R = RecentRequestsTableModel;
constexpr auto FATAL = QAbstractItemModelTester::FailureReportingMode::Fatal;

class Tables : public WalletModelTest
{
protected:
    A& book() { return *model->getAddressTableModel(); }
    R& requests() { return *model->getRecentRequestsTableModel(); }

    // "S:label", once the wallet's notices have arrived; "-" when the address is not listed.
    QString Row(const QString& address)
    {
        QCoreApplication::processEvents();
        const QModelIndex cell = book().index(book().lookupAddress(address), A::LabelColumn);
        if (!cell.isValid()) return "-";
        return cell.data(A::EntryTypeRole).toString() + ':' + cell.data().toString();
    }
    QStringList Column(int column, int role = Qt::DisplayRole)
    {
        QStringList texts;
        for (int row = 0; row < requests().rowCount(); ++row) {
            texts << requests().index(row, column).data(role).toString();
        }
        return texts;
    }
    bool Ask(const QString& label, CAmount amount, bool asset = false)
    {
        return requests().addNewRequest({AddressOf(mine), label, amount, 0, "", "", asset,
                                         asset ? "Gold" : "", asset ? 4 : 0, "g"});
    }
};

TEST_F(Tables, TheBookFollowsTheWallet)
{
    new QAbstractItemModelTester(&book(), FATAL, &book());
    const std::tuple<QString, const char*, const char*> entries[] = {
        {Stranger(9), "send", "S:x"},    {Stranger(2), "receive", "R:x (watch-only)"},
        {Stranger(5), "unknown", "S:x"}, {AddressOf(mine), "", "R:x"},
        {Stranger(1), "refund", ":x"},
    };
    for (const auto& [address, purpose, row] : entries) {
        wallet->SetAddressBook(CQuenaryAddress(address.toStdString()).Get(), "x", purpose);
    }
    for (const auto& [address, purpose, row] : entries) EXPECT_EQ(Row(address), row);
    Restart();
    for (const auto& [address, purpose, row] : entries) EXPECT_EQ(Row(address), row);
    EXPECT_EQ(book().labelForAddress(Stranger(9)) + book().labelForAddress(Stranger(3)), "x");
}

TEST_F(Tables, AnEncryptedWalletOffersNoStrangersAddress)
{
    wallet->SetAddressBook(CQuenaryAddress(Stranger(2).toStdString()).Get(), "x", "receive");
    EXPECT_TRUE(Ask("Rent", 5));
    EXPECT_TRUE(requests().addNewRequest({Stranger(2), "Rent", 5, 0, "", "", false, "", 0, ""}));
    EXPECT_TRUE(requests().mayBePaid(0));
    EXPECT_EQ(Row(Stranger(2)), "R:x (watch-only)");
    ASSERT_TRUE(wallet->EncryptWallet("words"));
    EXPECT_FALSE(requests().mayBePaid(0));
    EXPECT_TRUE(requests().mayBePaid(1));
}

TEST_F(Tables, EditingTheBook)
{
    new QAbstractItemModelTester(&book(), FATAL, &book());
    const QString own = book().addRow(A::Receive, "", "");
    EXPECT_EQ(book().addRow(A::Send, "Ann", Stranger(1)), Stranger(1));
    EXPECT_EQ(Row(own), "R:(no label)");
    EXPECT_FALSE(book().removeRows(book().lookupAddress(own), 1));
    EXPECT_EQ(book().addRow(A::Send, "", own), "");
    EXPECT_EQ(book().lastEditStatus(), A::EditAddressTaken);

    const std::tuple<int, QString, A::AddressEditStatus> edits[] = {
        {A::LabelColumn, "Ann", A::EditUnchanged},
        {A::AddressColumn, Stranger(1), A::EditUnchanged},
        {A::AddressColumn, "junk", A::EditBadAddress},
        {A::AddressColumn, own, A::EditAddressTaken},
        {A::AddressColumn, Stranger(2), A::EditOk},
    };
    for (const auto& [column, text, status] : edits) {
        const QModelIndex cell = book().index(book().lookupAddress(Stranger(1)), column);
        EXPECT_EQ(book().setData(cell, text), status == A::EditOk);
        EXPECT_EQ(book().lastEditStatus(), status);
    }
    EXPECT_EQ(Row(Stranger(1)) + Row(Stranger(2)), "-S:Ann");
    EXPECT_TRUE(book().editRow(book().lookupAddress(Stranger(2)), "Bob", Stranger(3)));
    EXPECT_EQ(Row(Stranger(2)) + Row(Stranger(3)), "-S:Bob");
    EXPECT_TRUE(book().removeRows(book().lookupAddress(Stranger(3)), 1));
    Restart();
    EXPECT_EQ(book().rowCount(), 1);
}

TEST_F(Tables, WhatCannotBeStoredIsReportedAndNotShown)
{
    book().addRow(A::Send, "Ann", Stranger(1));
    ASSERT_EQ(Row(Stranger(1)), "S:Ann");
    const BrokenFile broken(*wallet);
    EXPECT_EQ(book().addRow(A::Send, "Bob", Stranger(2)), "");
    EXPECT_FALSE(book().editRow(0, "Bob", Stranger(1)));
    EXPECT_FALSE(book().editRow(0, "Ann", Stranger(2)));
    EXPECT_FALSE(book().removeRows(0, 1));
    EXPECT_EQ(book().lastEditStatus(), A::EditNotStored);
    EXPECT_EQ(messages.size(), 4);
    EXPECT_EQ(Row(Stranger(1)) + Row(Stranger(2)), "S:Ann-");
}

TEST_F(Tables, AnEmptyPoolNeedsThePassphrase)
{
    ASSERT_TRUE(model->setWalletEncrypted(true, "secret"));
    for (CPubKey key; wallet->GetKeyFromPool(key, false);) continue;
    EXPECT_EQ(book().addRow(A::Receive, "", ""), "");
    EXPECT_EQ(book().lastEditStatus(), A::EditUnlockRefused);

    QObject::connect(model.get(), &WalletModel::requireUnlock,
                     [&] { model->setWalletLocked(false, "secret"); });
    EXPECT_EQ(Row(book().addRow(A::Receive, "new", "")), "R:new");
    EXPECT_EQ(model->getEncryptionStatus(), WalletModel::Locked);
}

TEST_F(Tables, AWalletWithoutItsSeedSaysWhyItHasNoAddress)
{
    wallet->GenerateNewHDChain();
    CHDChain damaged;
    ASSERT_TRUE(wallet->GetHDChain(damaged));
    damaged.SetSeed(SecureVector(32, 1), false);
    ASSERT_TRUE(wallet->SetHDChain(damaged, true));
    const auto emptyPool = [&] {
        for (CPubKey key; wallet->GetKeyFromPool(key, false);) continue;
    };
    EXPECT_THROW(emptyPool(), std::runtime_error);
    EXPECT_EQ(book().addRow(A::Receive, "", ""), "");
    EXPECT_EQ(book().lastEditStatus(), A::EditSeedLost);
}

TEST_F(Tables, RequestsSurviveARestart)
{
    EXPECT_TRUE(Ask("", 0) && Ask("coins", 12345 * COIN) && Ask("units", 123456789, true));
    EXPECT_FALSE(requests().addNewRequest({}));
    model->saveReceiveRequest(AddressOf(mine).toStdString(), 77, "cut");
    Restart();
    requests().sort(R::Date);
    EXPECT_EQ(Column(R::Label), (QStringList{"(no label)", "coins", "units"}));
    EXPECT_EQ(Column(R::Amount), (QStringList{"(no amount)", "12\u2009345.00000000 tKOVA",
                                              "12345.6789 “g” asset “Gold”"}));
    EXPECT_EQ(Column(R::Amount, Qt::EditRole)[0], "0.00000000 tKOVA");
    EXPECT_EQ(requests().entry(2).date.toSecsSinceEpoch(), GetTime());
    EXPECT_TRUE(Ask("next", 1));
    EXPECT_EQ(requests().entry(0).id, 4);
}

TEST_F(Tables, RequestsKeepTheirSelectionAndLeaveAsTheyAreErased)
{
    new QAbstractItemModelTester(&requests(), FATAL, &requests());
    for (const char* label : {"a", "B", "c"}) Ask(label, 1);
    const QPersistentModelIndex selected = requests().index(0, R::Label);
    requests().sort(R::Label);
    EXPECT_EQ(Column(R::Label), (QStringList{"B", "a", "c"}));
    EXPECT_EQ(selected.data().toString(), "c");

    model->saveReceiveRequest(AddressOf(mine).toStdString(), requests().entry(1).id, "");
    EXPECT_FALSE(requests().removeRows(0, 3));
    EXPECT_EQ(Column(R::Label), (QStringList{"a", "c"}));
    EXPECT_TRUE(requests().removeRows(1, 1));
    Restart();
    EXPECT_EQ(requests().rowCount(), 0);
}
}  // namespace
