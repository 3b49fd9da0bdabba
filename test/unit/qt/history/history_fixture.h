#pragma once

#include "unit/wallet/payload_fixture.h"

#include "qt/models/addresstablemodel.h"
#include "qt/models/history/transactiontablemodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"

#include <QSettings>
#include <QSignalSpy>
#include <QTest>
#include <QTextDocumentFragment>

using Record = TransactionRecord;
using Model = TransactionTableModel;

inline void PrintTo(const QString& text, std::ostream* out)
{
    *out << '"' << text.toStdString() << '"';
}

inline bool Eventually(const std::function<bool()>& condition)
{
    return QTest::qWaitFor(condition, 60000);
}

// What the user reads in rich text, with all kinds of blanks as ordinary ones.
inline QString ReadAs(const QString& html)
{
    return QTextDocumentFragment::fromHtml(html).toPlainText().replace(QChar(0x2009), ' ');
}

inline QStringList ColumnOf(const QAbstractItemModel& model, int column, int role = Qt::DisplayRole)
{
    QStringList texts;
    for (int row = 0; row < model.rowCount(); ++row) {
        texts.append(model.index(row, column).data(role).toString());
    }
    return texts;
}

inline int ColumnNamed(const QAbstractItemModel& model, const QString& title)
{
    int column = model.columnCount() - 1;
    while (column >= 0 && model.headerData(column, Qt::Horizontal) != title) --column;
    return column;
}

// A wallet that can pay in coins and assets, and the models of the windows over it.
class HistoryTest : public PayloadTest
{
protected:
    HistoryTest()
    {
        QSettings().clear();
        options = std::make_unique<OptionsModel>();
        model = std::make_unique<WalletModel>(wallet.get(), options.get());
    }

    // Loads the history and follows the wallet from then on.
    void Follow()
    {
        QSignalSpy loaded(model.get(), &WalletModel::loadWalletFinish);
        model->ShowHistoryPage();
        ASSERT_TRUE(Eventually([&] { return !loaded.isEmpty(); }));
    }
    Model& Table(ModelKind kind = ModelKind::History) { return *model->getHistoryModel(kind); }

    QList<Record> Rows(const CTransaction& tx)
    {
        LOCK2(cs_main, wallet->cs_wallet);
        return Record::decomposeTransaction(*wallet, wallet->mapWallet.at(tx.GetHash()), assets);
    }
    // An input of the wallet that is worth so much.
    CTxIn Own(CAmount amount) { return CTxIn(Insert({Coins(amount)}).GetHash(), 0); }
    CTxOut Foreign(CTxOut out) const
    {
        out.scriptPubKey = chain.script;
        return out;
    }
    static int64_t InMonths(int months) { return g_nChainHeight + months * 86400; }
    void SetLabel(const CScript& script, const std::string& label)
    {
        const std::string address = AddressOf(script);
        wallet->SetAddressBook(CQuenaryAddress(address).Get(), label, "send");
        ASSERT_TRUE(Eventually([&] {
            return model->getAddressTableModel()->labelForAddress(address.c_str()) == label.c_str();
        }));
    }

    // A confirmed receipt that no wallet holds; larger numbers are newer.
    static Record MadeUp(int number, CAmount amount = COIN)
    {
        Record record;
        record.hash = uint256S(std::to_string(number));
        record.time = 1700000000 + number;
        record.type = Record::ReceivedWithAddress;
        record.address = "address" + std::to_string(number);
        record.credit = amount;
        record.status.status = TransactionRecordStatus::Confirmed;
        record.status.countsForBalance = true;
        return record;
    }
    static Record MadeUpAsset(int number, CAmount amount, const std::string& name,
                              const std::string& unit = "pt", int decimals = 4)
    {
        Record record = MadeUp(number, 0);
        record.coinRecord = false;
        record.assetAmount = amount;
        record.assetData.assetName = name;
        record.assetData.assetUnit = unit;
        record.assetData.decimals = static_cast<uint8_t>(decimals);
        return record;
    }

    std::unique_ptr<OptionsModel> options;
    std::unique_ptr<WalletModel> model;
    HistoryAssets assets;
};
