#include "history_fixture.h"

#include "qt/models/history/transactionfilterproxy.h"
#include "qt/util/units.h"

#include <QAbstractItemModelTester>
#include <QTextDocument>

#include <random>

namespace
{
using Proxy = TransactionFilterProxy;
using Status = TransactionRecordStatus;

class HistoryModel : public HistoryTest
{
protected:
    HistoryModel()
    {
        for (QAbstractItemModel* tested :
             std::initializer_list<QAbstractItemModel*>{&Table(), &proxy}) {
            new QAbstractItemModelTester(
                tested, QAbstractItemModelTester::FailureReportingMode::Fatal, tested);
        }
        proxy.setSourceModel(&Table());
        proxy.sort(Model::StatusColumn, Qt::DescendingOrder);
    }

    // The numbers of the records that pass, in their order.
    QString Shown() const
    {
        return ColumnOf(proxy, 0, Model::AddressRole).join(' ').remove("address");
    }

    Proxy proxy;
};

TEST_F(HistoryModel, LoadsTheNewestOfItsKind)
{
    Record lock = MadeUp(1);
    lock.modelKinds.push_back(ModelKind::Locked);
    const QList<Record> records = {MadeUp(2), lock, MadeUp(4), MadeUp(3)};
    Table().setRecords(records, 2);
    Table(ModelKind::Locked).setRecords(records, 2);
    EXPECT_EQ(Shown(), "4 3");
    EXPECT_EQ(Table(ModelKind::Locked).rowCount(), 1);
    Table().setRecords(records, 0);
    EXPECT_EQ(Shown(), "4 3 2 1");
}

TEST_F(HistoryModel, ChangesKeepOrderAndIndexes)
{
    std::mt19937 random(7);
    std::map<int, int> expected;  // the rows of each transaction
    for (int round = 0; round < 60; ++round) {
        const QPersistentModelIndex followed = proxy.index(random() % 20, 0);
        const QVariant id = followed.data(Model::TxIdRole);

        HistoryChanges changes;
        for (int i = 0; i < 6; ++i) {
            const int number = random() % 30 + 1;
            Record record = MadeUp(number);
            record.time = number / 4;
            record.orderPos = number;
            NewTxData& change = changes[record.hash] = {};
            expected[number] = random() % 4;
            for (; record.idx < expected[number]; ++record.idx) change.records.append(record);
        }
        const bool touched =
            changes.contains(uint256S(followed.data(Model::TxHashRole).toString().toStdString()));
        Table().updateTransactions(changes);

        QStringList ids;
        for (auto tx = expected.rbegin(); tx != expected.rend(); ++tx) {
            for (int i = 0; i < tx->second; ++i)
                ids.append(Record::formatSubTxId(MadeUp(tx->first).hash, i));
        }
        ASSERT_EQ(ColumnOf(proxy, 0, Model::TxIdRole), ids);
        if (followed.isValid() || !touched) {
            ASSERT_EQ(followed.data(Model::TxIdRole), id);
        }
    }
}

TEST_F(HistoryModel, AnnouncesOnlyWhatHasArrived)
{
    Table().setRecords({MadeUp(5)}, 0);
    const QSignalSpy announced(&Table(), &Model::rowsInserted);
    Record second = MadeUp(3);
    second.idx = 1;
    Table().updateTransactions({{MadeUp(5).hash, {{MadeUp(5)}, true}},
                                {MadeUp(3).hash, {{MadeUp(3), second}, true}},
                                {MadeUp(9).hash, {{MadeUp(9)}, false}}});
    EXPECT_EQ(Shown(), "9 5 3 3");
    EXPECT_EQ(announced, (QList<QVariantList>{{2, 3}}));
}

TEST_F(HistoryModel, TextsAndColours)
{
    SetLabel(chain.script, "<b>Mill");
    Record sent = MadeUp(2, 0);
    sent.type = Record::SentToAddress;
    sent.address = AddressOf(chain.script);
    sent.debit = -1234 * COIN;
    sent.status.status = Status::Confirming;
    sent.status.depth = 3;
    Record waiting = MadeUpAsset(1, 50000000, "Gold");
    waiting.status = {};
    Table().setRecords({sent, waiting}, 0);

    const auto cells = [this](const char* title, int role = Qt::DisplayRole) {
        return ColumnOf(proxy, ColumnNamed(proxy, title), role);
    };
    EXPECT_EQ(cells("Address / Label"), QStringList({"<b>Mill", " (address1)"}));
    EXPECT_EQ(cells("Assets name"), QStringList({"KOVA", "asset “Gold”"}));
    EXPECT_EQ(cells("Amount"),
              QStringList({"-1\u2009234.00000000 tKOVA", "[5\u2009000.0000] “pt”"}));
    EXPECT_EQ(cells("Amount", Qt::ForegroundRole), QStringList({"#ff0000", "#808080"}));
    const QModelIndex row = proxy.index(0, 0);
    EXPECT_EQ(row.data(Model::PlainTextRole).toString().mid(20),
              "Confirming (3 of 6 recommended confirmations). Sent to (<b>Mill) " +
                  QString(sent.address.c_str()) + " -1234.00000000 tKOVA");
    EXPECT_FALSE(Qt::mightBeRichText(row.data(Qt::ToolTipRole).toString()));
    // A cell may be too narrow for its text.
    EXPECT_TRUE(cells("Amount", Qt::ToolTipRole)[0].endsWith("\n-1\u2009234.00000000 tKOVA"));
    EXPECT_FALSE(row.data(Qt::DecorationRole).value<QIcon>().pixmap(16).isNull());
    EXPECT_FALSE(proxy.index(1, 0).data(Qt::DecorationRole).isValid());

    options->setDisplayUnit(QuenaryUnits::MilliCoin);
    EXPECT_EQ(row.data(Model::AmountTextRole).toString(), "-1234000.00000 mtKOVA");
}

TEST_F(HistoryModel, Filters)
{
    Record watched = MadeUp(2, 5 * COIN);
    watched.involvesWatchAddress = true;
    Record mixing = MadeUp(3, -7 * COIN);
    mixing.type = Record::MixwellDenominate;
    Record issue = MadeUpAsset(4, 15000, "Gold");
    issue.type = Record::FirstDistribute;
    Record conflicted = MadeUpAsset(5, -20000000000, "Silver", "oz", 10);
    conflicted.status.status = Status::Conflicted;
    Table().setRecords({MadeUp(1), watched, mixing, issue, conflicted}, 0);
    EXPECT_EQ(Shown(), "5 4 2 1");

    const auto at = [](int number) { return QDateTime::fromSecsSinceEpoch(MadeUp(number).time); };
    const std::pair<std::function<void(Proxy&)>, const char*> cases[] = {
        {[](Proxy& p) { p.setTypeFilter(Proxy::typeBit(Record::SentToAddress)); }, "4"},
        {[](Proxy& p) { p.setWatchOnlyFilter(Proxy::WatchOnlyFilter_Yes); }, "2"},
        {[](Proxy& p) { p.setWatchOnlyFilter(Proxy::WatchOnlyFilter_No); }, "1 3 4 5"},
        {[&](Proxy& p) { p.setDateRange(at(2), at(4)); }, "2 3 4"},
        {[](Proxy& p) { p.setAddressPrefix("SS3"); }, "3"},
        {[](Proxy& p) { p.setAssetsNamePrefix("o"); }, "1 2 3 4"},
        {[](Proxy& p) { p.setShowInactive(false); }, "1 2 3 4"},
        {[](Proxy& p) { p.setMinAmount(5 * COIN, "1.5"); }, "2 3 4 5"},
        {[](Proxy& p) { p.setMinAmount(6 * COIN, "1.5001"); }, "3 5"},
        {[](Proxy& p) { p.setMinAmount(0, "99999999999999"); }, "1 2 3"},
        {[](Proxy& p) { p.setLimit(2); }, "1 2"},
    };
    for (const auto& [filter, shown] : cases) {
        Proxy filtered;
        filtered.setTypeFilter(Proxy::ALL_TYPES);
        filtered.setSourceModel(&Table());
        filtered.sort(Model::DateColumn);
        filter(filtered);
        EXPECT_EQ(ColumnOf(filtered, 0, Model::AddressRole).join(' ').remove("address"), shown);
    }
}

TEST_F(HistoryModel, ASearchFollowsTheLabels)
{
    Record record = MadeUp(1);
    record.address = AddressOf(chain.script);
    Table().setRecords({record, MadeUp(2)}, 0);
    proxy.setAddressPrefix("the mill");
    EXPECT_EQ(proxy.rowCount(), 0);
    SetLabel(chain.script, "At the Mill");
    EXPECT_TRUE(Eventually([&] { return proxy.rowCount() == 1; }));
}

TEST_F(HistoryModel, NumbersSortByValue)
{
    QList<Record> records;
    for (const int n : {10, 9, 100}) {
        Record record = MadeUpAsset(records.size() + 1, n, "Gold");
        record.address = std::to_string(n);
        record.modelKinds = {ModelKind::Locked, ModelKind::Candy, ModelKind::AssetDistribution};
        record.locked = true;
        record.txVersion = 103;
        record.lockedAmount = record.assetAmount = record.assetData.firstIssueAmount = n * 10000;
        record.unlockedHeight = record.lockedMonth = n;
        record.commonData.amount = 1000 - n;  // the sender's choice
        record.type = Record::FirstDistribute;
        records.append(record);
    }
    const std::pair<ModelKind, const char*> columns[] = {
        {ModelKind::Locked, "Locked Month"},
        {ModelKind::Locked, "Unlocked Height"},
        {ModelKind::Locked, "Amount"},
        {ModelKind::Candy, "Assets amount"},
        {ModelKind::AssetDistribution, "Amount"},
    };
    for (const auto& [kind, title] : columns) {
        Table(kind).setRecords(records, 0);
        Proxy sorted;
        sorted.setFilterType(false);
        sorted.setSourceModel(&Table(kind));
        sorted.sort(ColumnNamed(sorted, title));
        EXPECT_EQ(ColumnOf(sorted, 0, Model::AmountRole),
                  QStringList({"90000", "100000", "1000000"}));
    }
}

TEST_F(HistoryModel, ALockEndsAtItsHeight)
{
    Insert({Coins(5, g_nChainHeight + 2)});
    Follow();
    const Model& locked = Table(ModelKind::Locked);
    const QModelIndex status = locked.index(0, ColumnNamed(locked, "Locked Status"));
    chain.Mine();
    EXPECT_EQ(status.data().toString(), "Locking");
    chain.Mine();
    EXPECT_EQ(status.data().toString(), "Unlocked");
    EXPECT_EQ(status.data(Qt::ForegroundRole), QColor(0, 128, 0));
}
}  // namespace
