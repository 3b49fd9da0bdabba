#include "history_fixture.h"

#include "qt/dialogs/editaddressdialog.h"
#include "qt/models/history/recordtable.h"
#include "qt/models/history/transactionfilterproxy.h"
#include "qt/pages/history/recordfilterbar.h"
#include "qt/pages/history/recordview.h"
#include "qt/pages/history/transactiondescdialog.h"
#include "qt/util/csvmodelwriter.h"
#include "qt/util/units.h"
#include "support/dayclock.h"
#include "unit/qt/letters.h"
#include "util/ui_interface.h"

#include <QAbstractButton>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QFileDialog>
#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QTableView>
#include <QTemporaryDir>
#include <QTextDocument>

#include <algorithm>
#include <future>

namespace
{
// Does something to the next modal window of that class.
template <typename Dialog>
void WhenOpen(std::function<void(Dialog&)> act)
{
    QTimer::singleShot(10, [act] {
        auto* dialog = qobject_cast<Dialog*>(QApplication::activeModalWidget());
        dialog ? act(*dialog) : WhenOpen(act);
    });
}

class HistoryView : public HistoryTest
{
protected:
    void Open(ModelKind kind = ModelKind::History)
    {
        view = std::make_unique<RecordView>(kind);
        view->setModel(model.get());
        QObject::connect(view.get(), &RecordView::trxAmount,
                         [this](const QString& text) { sum = text; });
        view->resize(1150, 500);
        view->show();
        table = view->findChild<QTableView*>();
    }
    template <typename Widget>
    Widget* Find(const char* name)
    {
        return view->findChild<Widget*>(name);
    }
    int ShownRows() const { return table->model()->rowCount(); }
    void Select(std::initializer_list<int> rows)
    {
        table->clearSelection();
        for (const int row : rows) {
            table->selectionModel()->select(
                table->model()->index(row, 0),
                QItemSelectionModel::Select | QItemSelectionModel::Rows);
        }
    }
    void Choose(const char* name, const QString& entry)
    {
        auto* box = Find<QComboBox>(name);
        box->setCurrentText(entry);
        Q_EMIT box->activated(box->currentIndex());
    }
    QStringList Menu()
    {
        QStringList texts;
        for (const QAction* action : Find<QMenu>("recordMenu")->actions())
            texts.append(action->text());
        return texts;
    }
    // From the menu over that row. False when the entry is disabled.
    bool Trigger(const QString& text, int row = 0, const std::function<void()>& meanwhile = {})
    {
        const QModelIndex cell = table->model()->index(row, Model::DateColumn);
        Q_EMIT table->customContextMenuRequested(table->visualRect(cell).center());
        if (meanwhile) meanwhile();
        auto* menu = Find<QMenu>("recordMenu");
        menu->hide();
        QAction* action = menu->actions().at(Menu().indexOf(text));
        if (action->isEnabled()) action->trigger();
        return action->isEnabled();
    }
    // The lines of the file.
    QStringList Export()
    {
        const QTemporaryDir folder;
        QFile file(folder.filePath("history.csv"));
        ExportTo(file.fileName());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return QString(file.readAll()).remove('"').split('\n', Qt::SkipEmptyParts);
    }
    void ExportTo(const QString& fileName)
    {
        WhenOpen<QFileDialog>([=](QFileDialog& dialog) {
            dialog.findChild<QLineEdit*>("fileNameEdit")->setText(fileName);
            static_cast<QDialog&>(dialog).accept();
        });
        view->exportClicked();
    }

    std::unique_ptr<RecordView> view;
    QTableView* table = nullptr;
    QString sum;
};

TEST(HistoryFilters, Periods)
{
    const QDate sunday(2023, 1, 8);
    const auto bounds = [&](int period) {
        const auto [from, to] = RecordFilterBar::periodBounds(period, sunday);
        return from.toString("yyyy-MM-dd h") +
               (to == TransactionFilterProxy::MAX_DATE ? "" : to.toString(" yyyy-MM-dd hh:mm:ss"));
    };
    EXPECT_EQ(bounds(RecordFilterBar::Today), "2023-01-08 0");
    EXPECT_EQ(bounds(RecordFilterBar::ThisWeek), "2023-01-02 0");
    EXPECT_EQ(bounds(RecordFilterBar::ThisMonth), "2023-01-01 0");
    EXPECT_EQ(bounds(RecordFilterBar::LastMonth), "2022-12-01 0 2022-12-31 23:59:59");
}

TEST_F(HistoryView, FiltersWorkAndAreRemembered)
{
    Record today = MadeUp(3, 7 * COIN);
    today.time = QDateTime::currentSecsSinceEpoch();
    today.type = Record::Mined;
    Table().setRecords({MadeUp(1), MadeUpAsset(2, 30000, "Gold"), today}, 0);
    Open();

    const auto shownWith = [&](const char* field, const char* text) {
        QTest::keyClicks(Find<QLineEdit>(field), text);
        const int rows = ShownRows();
        Find<QLineEdit>(field)->clear();
        return rows;
    };
    EXPECT_EQ(shownWith("addressWidget", "ss1"), 1);
    EXPECT_EQ(shownWith("assetsNameWidget", "kova"), 2);
    EXPECT_EQ(shownWith("amountWidget", "3."), 2);
    EXPECT_EQ(shownWith("assetsNameWidget", "nothing"), 0);
    EXPECT_TRUE(table->isColumnHidden(Model::WatchOnlyColumn));
    options->setDisplayUnit(QuenaryUnits::Vund);
    EXPECT_EQ(shownWith("amountWidget", "0.5"), 3);
    EXPECT_EQ(shownWith("amountWidget", "1.5"), 1);
    EXPECT_EQ(shownWith("amountWidget", "1,5"), 1);
    for (const char* red : {"1,500", "9.000000001"}) {
        EXPECT_EQ(shownWith("amountWidget", red), 3) << red;
    }

    Choose("typeWidget", "Received with");
    EXPECT_EQ(ShownRows(), 2);
    Choose("typeWidget", "Mined");
    Choose("dateWidget", "Range...");
    Open();
    EXPECT_EQ(Find<QComboBox>("typeWidget")->currentText(), "Mined");
    EXPECT_TRUE(Find<QWidget>("dateRangeWidget")->isVisible());
    EXPECT_EQ(ShownRows(), 1);
}

TEST_F(HistoryView, PeriodsFollowTheCalendarWhileTheProgramRuns)
{
    const QDateTime now = QDateTime::currentDateTime();
    const QDate today = now.date();
    Record sale = MadeUp(1);
    sale.time = now.toSecsSinceEpoch();
    Table().setRecords({sale}, 0);
    Open();
    // Days and months differ in length.
    for (const auto& [period, later, rows] :
         {std::tuple{"Today", today.addDays(1), 0}, {"Last month", today.addMonths(1), 1}}) {
        Choose("dateWidget", period);
        EXPECT_EQ(ShownRows(), 1 - rows);
        SetDayClock(now.secsTo(QDateTime(later, {12, 0})));
        EXPECT_TRUE(Eventually([&, rows = rows] { return ShownRows() == rows; })) << period;
        SetDayClock(0);
    }
}

TEST_F(HistoryView, ARangeHasItsLastDay)
{
    Record sale = MadeUp(1);
    sale.time = QDateTime::currentSecsSinceEpoch();
    Table().setRecords({sale}, 0);
    Open();
    Choose("dateWidget", "Range...");
    EXPECT_EQ(ShownRows(), 1);
    Find<QDateTimeEdit>("dateTo")->setDate(QDate::currentDate());
    EXPECT_EQ(ShownRows(), 1);
    Find<QDateTimeEdit>("dateFrom")->setDate(QDate::currentDate().addDays(-2));
    Find<QDateTimeEdit>("dateTo")->setDate(QDate::currentDate().addDays(-1));
    EXPECT_EQ(ShownRows(), 0);
}

TEST_F(HistoryView, AReversedRangeIsCorrected)
{
    Open();
    Choose("dateWidget", "Range...");
    auto* to = Find<QDateTimeEdit>("dateTo");
    const QDate from = Find<QDateTimeEdit>("dateFrom")->date();
    to->setFocus();
    ASSERT_TRUE(Eventually([&] { return to->hasFocus(); }));

    QString warning;
    WhenOpen<QMessageBox>([&](QMessageBox& box) {
        warning = box.text();
        box.accept();
    });
    to->setDate(from.addDays(-5));
    EXPECT_EQ(warning, "End date cannot be earlier than start date.");
    EXPECT_EQ(to->date(), from.addDays(1));
    EXPECT_EQ(QSettings().value("transactionDateTo").toString(),
              from.addDays(1).toString("yyyy-MM-dd"));
}

TEST_F(HistoryView, SumsTheCurrencyOfTheFirstRow)
{
    QList<Record> records = {MadeUp(20, 5 * COIN), MadeUp(19, -7 * COIN),
                             MadeUpAsset(18, 5, "Gold", "<s>"), MadeUpAsset(17, 6, "")};
    for (int i = 1; i <= 5; ++i) records.append(MadeUpAsset(i, MAX_ASSETS, "Sand"));
    Table().setRecords(records, 0);
    Open();

    Select({0, 1, 2, 3});
    EXPECT_EQ(sum, "<span style='color:red;'>-2.00000000 tKOVA</span>");
    Select({2, 0, 3});
    EXPECT_TRUE(Qt::mightBeRichText(sum));
    EXPECT_EQ(ReadAs(sum), "+0.0005 “<s>” asset “Gold”");
    Select({4, 5, 6, 7, 8});
    EXPECT_EQ(ReadAs(sum), "+1 000 000 000 000 000.0000 “pt” asset “Sand”");

    // A customer spends the same coins once more, and his payment never arrives.
    Select({0, 1});
    Record taken = records[0];
    for (const auto status :
         {TransactionRecordStatus::Conflicted, TransactionRecordStatus::Abandoned,
          TransactionRecordStatus::NotAccepted}) {
        Table().updateTransactions({{taken.hash, {{records[0]}, false}}});
        EXPECT_EQ(sum, "<span style='color:red;'>-2.00000000 tKOVA</span>");
        taken.status.status = status;
        Table().updateTransactions({{taken.hash, {{taken}, false}}});
        EXPECT_EQ(sum, "<span style='color:red;'>-7.00000000 tKOVA</span>") << status;
    }

    Select({0});
    Find<QLineEdit>("assetsNameWidget")->setText("Sand");
    EXPECT_EQ(ShownRows(), 5);
    EXPECT_EQ(sum, "") << "for a row that is no longer shown";
}

TEST_F(HistoryView, OnlyAddressesHaveEquallyWideLetters)
{
    Record named = MadeUp(2);
    Record unnamed = MadeUp(1);
    named.type = unnamed.type = Record::SentToAddress;
    named.address = AddressOf(chain.script);
    unnamed.address = AddressOf(mine);
    SetLabel(chain.script, "Mill");
    Table().setRecords({named, unnamed}, 0);
    Open();
    const auto isFixed = [this](int row, const char* title) {
        const int column = ColumnNamed(Table(), title);
        const QVariant font = table->model()->index(row, column).data(Qt::FontRole);
        return font.isValid() && HasEquallyWideLetters(font.value<QFont>());
    };
    EXPECT_FALSE(isFixed(0, "Address / Label"));
    EXPECT_TRUE(isFixed(1, "Address / Label"));
    EXPECT_FALSE(isFixed(1, "Type"));
}

// Any user can issue another asset of the same name.
TEST_F(HistoryView, AnAssetsNumberIsNotCutOff)
{
    Record genuine = MadeUpAsset(2, 1, "Harbour Gold Reserve");
    Record other = MadeUpAsset(1, 1, "Harbour Gold Reserve");
    genuine.payloadId = uint256S("9c1b7d4e5f603f2a" + std::string(48, '0'));
    other.payloadId = uint256S("9c1b7d4e5f603f2b" + std::string(48, '0'));
    for (const ModelKind kind :
         {ModelKind::History, ModelKind::Locked, ModelKind::Candy, ModelKind::AssetDistribution}) {
        genuine.modelKinds = other.modelKinds = {kind};
        Table(kind).setRecords({genuine, other}, 0);
        Open(kind);
        table->setAlternatingRowColors(false);
        const int column = ColumnNamed(Table(kind), "Assets name");
        const auto shown = [&](int row) {
            const QRect cell = table->visualRect(table->model()->index(row, column));
            return table->viewport()->grab(cell).toImage();
        };
        EXPECT_TRUE(shown(0) != shown(1)) << int(kind);
    }
}

TEST_F(HistoryView, TheMenuActsOnTheRowUnderTheMouse)
{
    const CTransaction stuck = Insert({Foreign(Coins(1))}, {Own(2)}, false);
    const QString hash = stuck.GetHash().ToString().c_str();
    Follow();
    Open();
    Select({1, 0, 2});

    // Also when another row arrives above it while the menu is open.
    Trigger("Copy transaction ID", 0, [&] {
        Insert({Coins(3)});
        ASSERT_TRUE(Eventually([&] { return ShownRows() == 7; }));
    });
    EXPECT_EQ(QApplication::clipboard()->text(), hash);
    table->selectionModel()->setCurrentIndex(table->model()->index(1, 3),
                                             QItemSelectionModel::NoUpdate);
    QTest::keyClick(table, Qt::Key_C, Qt::ControlModifier);
    EXPECT_TRUE(QApplication::clipboard()->text().contains("Unconfirmed. Sent to (no label) "));

    for (const char* answer : {"Cancel", "Yes"}) {
        const QModelIndex kept = table->model()->index(1, 0);
        EXPECT_NE(kept.data(Model::StatusCodeRole), TransactionRecordStatus::Abandoned);
        WhenOpen<QMessageBox>([answer](QMessageBox& box) {
            for (QAbstractButton* button : box.buttons()) {
                if (button->text() == answer) return button->click();
            }
        });
        EXPECT_TRUE(Trigger("Abandon transaction", 1));
    }
    const QModelIndex row = table->model()->index(1, 0);
    EXPECT_TRUE(Eventually(
        [&] { return row.data(Model::StatusCodeRole) == TransactionRecordStatus::Abandoned; }));
    EXPECT_EQ(ShownRows(), 7);
    EXPECT_FALSE(Trigger("Abandon transaction", 1));

    Trigger("Edit label", 1);
    auto* edit = view->findChild<EditAddressDialog*>();
    edit->findChild<QLineEdit*>("labelEdit")->setText("Mill");
    edit->accept();
    EXPECT_TRUE(
        Eventually([&] { return table->model()->index(1, 0).data(Model::LabelRole) == "Mill"; }));

    Trigger("Show transaction details", 1);
    QTest::keyClick(table, Qt::Key_Return);
    EXPECT_EQ(view->findChildren<TransactionDescDialog*>().size(), 2);
}

TEST_F(HistoryView, LinksToOtherViewers)
{
    options->setData(options->index(OptionsModel::ThirdPartyTxUrls),
                     " https://one.example.org/tx/%s ||word|http://two.example.org/?q=%s");
    Open();
    EXPECT_EQ(Menu().mid(10),
              QStringList({"Edit label", "", "one.example.org", "two.example.org"}));
}

TEST_F(HistoryView, ExportsWhatIsShown)
{
    SetLabel(chain.script, "-5");  // no amount, whatever it looks like
    Record sent = MadeUpAsset(2, -15000, "KOVA\u200B", "tKOVA ");
    sent.type = Record::SentToAddress;
    sent.address = AddressOf(chain.script);
    Table().setRecords({MadeUp(1), sent}, 0);
    Open();
    Choose("typeWidget", "Sent to");

    const QSignalSpy messages(view.get(), &RecordView::message);
    const QString date = Table().index(0, Model::DateColumn).data().toString();
    EXPECT_EQ(Export(),
              QStringList({"Confirmed,Date,Type,Label,Address,Asset Name,Amount,Transaction ID",
                           "true," + date + ",Sent to,'-5," + sent.address.c_str() +
                               ",asset “KOVA\u200B”,-1.5000 “tKOVA”," + sent.getTxID()}));
    ExportTo("/proc/history.csv");
    ASSERT_EQ(messages.size(), 2);
    EXPECT_EQ(messages[0][0].toString(), "Exporting Successful");
    EXPECT_EQ(messages[1][2].toUInt(), CClientUIInterface::STYLE_ERROR);
}

// Fails for a new column that shows or exports a stranger's text unguarded.
TEST_F(HistoryView, EveryColumnGuardsWhatStrangersWrote)
{
    const std::string bad = "=1+1\n\u202E;=2";
    SetLabel(chain.script, bad);
    Record record = MadeUpAsset(1, 15000, bad, bad);
    record.address = AddressOf(chain.script);
    record.lockedAmount = record.commonData.amount = 15000;
    record.assetData.shortName = record.assetData.assetDesc = record.assetData.remarks = bad;
    record.appData = {bad, bad, 2, bad, bad, bad, bad};
    record.commonData.remarks = record.putCandyData.remarks = record.getCandyData.remarks = bad;
    record.transferKovaData.remarks = bad;
    record.modelKinds.clear();
    for (int kind = 0; kind <= int(ModelKind::ApplicationRegistration); ++kind) {
        record.modelKinds.push_back(ModelKind(kind));
    }
    for (const ModelKind kind : record.modelKinds) {
        Table(kind).setRecords({record}, 0);
        Open(kind);
        ASSERT_EQ(ShownRows(), 1);
        EXPECT_EQ(std::ranges::count(RecordTable::of(kind).columns, RecordColumn::STRETCH,
                                     &RecordColumn::width),
                  1);
        for (int column = 0; column < table->model()->columnCount(); ++column) {
            const QString text = table->model()->index(0, column).data().toString();
            EXPECT_FALSE(text.contains('\n') || text.contains(QChar(0x202E))) << text.toStdString();
        }
        const QString file = Export().join('\n');
        EXPECT_TRUE(file.contains("'=1+1")) << file.toStdString();
        EXPECT_EQ(CSVModelWriter::guardFormula(file), file);
    }
}

TEST_F(HistoryView, LockedCoinsAreToldFromFreeOnes)
{
    Insert({Coins(COIN), Coins(COIN, InMonths(60))});
    Insert({Coins(8, InMonths(2))}, {Own(9)});
    Insert({Foreign(Coins(3)), Coins(5, InMonths(3))}, {Own(9)});
    Follow();
    Open();
    QStringList types;
    for (const QString& line : Export().mid(1)) types << line.section(',', 2, 2);
    types.removeDuplicates();
    types.sort();
    EXPECT_EQ(types, QStringList({"Payment to yourself [locked 2 month(s)]",
                                  "Payment to yourself [locked 3 month(s)]", "Received with",
                                  "Received with [locked 60 month(s)]", "Sent to"}));
}

TEST_F(HistoryView, TheOtherFourShowAndExportTheirRecords)
{
    const uint256 id = Issue(true).GetId();
    const CAppData app{"Notes", "Keeps notes", 2, "Somebody", "", "", ""};
    ASSERT_TRUE(
        BuildApp(PAYLOAD_REGISTER_APP, app.GetId(), app, {Burnt(), To(CScript(), APP_OUT_VALUE)}));
    Confirm();
    Insert({Units(9, id, PAYLOAD_GET_CANDY)});
    Insert({Coins(COIN, InMonths(2))});
    Follow();

    const QString own = AddressOf(mine).c_str();
    // The one row, between its date and its id.
    const auto exported = [&] {
        const QStringList lines = Export();
        EXPECT_EQ(lines.size(), 2);
        Select({0});
        return lines.value(1).section(',', 2, -2);
    };
    Open(ModelKind::Locked);
    EXPECT_EQ(exported(), "Received with,KOVA,," + own + ",2," + QString::number(InMonths(2)) +
                              ",Locking,1.00000000 tKOVA");
    EXPECT_EQ(ReadAs(sum), "+1.00000000 tKOVA");

    const QString leaf = "asset “Leaf” " + QString::fromStdString(id.ToString()).left(16);
    Open(ModelKind::Candy);
    EXPECT_EQ(exported(), leaf + ",," + own + ",0.0009 “piece”");
    EXPECT_EQ(ReadAs(sum), "+0.0009 “piece” " + leaf);

    Open(ModelKind::AssetDistribution);
    EXPECT_EQ(exported(), leaf + ",First Distribute,," + own + ",1100.0000 “piece”");
    EXPECT_EQ(ReadAs(sum), "+1 100.0000 “piece” " + leaf);
    Trigger("Copy asset ID");
    EXPECT_EQ(QApplication::clipboard()->text().toStdString(), id.ToString());
    Choose("typeWidget", "Add Distribute");
    EXPECT_EQ(ShownRows(), 0);

    Open(ModelKind::ApplicationRegistration);
    EXPECT_EQ(exported(), QString::fromStdString("Notes," + app.GetId().ToString() + ",,") + own);
    QTest::keyClicks(Find<QLineEdit>("applicationNameWidget"), "note");
    EXPECT_EQ(ShownRows(), 1);
    QTest::keyClicks(Find<QLineEdit>("applicationIdWidget"), "x");
    EXPECT_EQ(ShownRows(), 0);
}

TEST_F(HistoryView, ATypeHasRoomWhateverStandsAboveIt)
{
    Record shortest = MadeUp(2);
    shortest.type = Record::SentToAddress;
    const std::pair<const char*, std::function<void(Record&)>> longer[] = {
        {"Cost of an application",
         [](Record& record) { record.appHeader.nAppCmd = PAYLOAD_REGISTER_APP; }},
        {"To be sent to",
         [](Record& record) { record.status.status = TransactionRecordStatus::Unsent; }},
        {"Sent to [sealed]", [](Record& record) { record.sealed = true; }},
    };
    for (const auto& [text, change] : longer) {
        Record other = shortest;
        other.hash = MadeUp(1).hash;
        change(other);
        Table().setRecords({shortest, other}, 0);
        Open();
        const int column = ColumnNamed(Table(), "Type");
        const QModelIndex row =
            table->model()->match(table->model()->index(0, column), Qt::DisplayRole, text).value(0);
        ASSERT_TRUE(row.isValid()) << text;
        EXPECT_GE(table->columnWidth(column),
                  static_cast<QAbstractItemView*>(table)->sizeHintForIndex(row).width())
            << text;
    }
}

// What is left of a shortened one reads as a smaller amount.
TEST_F(HistoryView, AnAmountIsNeverShortened)
{
    Record large = MadeUpAsset(2, -150000000000 * 10000, "Harbour Gold Reserve", "ounces");
    large.payloadId = uint256S("9c1b7d4e5f603f2a" + std::string(48, '0'));
    large.address = AddressOf(chain.script);
    large.locked = true;
    large.lockedAmount = large.assetAmount;
    large.commonData.amount = -large.assetAmount;
    large.unlockedHeight = g_nChainHeight + 1000000;
    large.type = Record::AddDistribute;
    large.modelKinds = {ModelKind::History, ModelKind::Locked, ModelKind::Candy,
                        ModelKind::AssetDistribution};
    wallet->AddWatchOnly(chain.script);  // which takes a column
    for (const ModelKind kind : large.modelKinds) {
        Table(kind).setRecords({MadeUp(3)}, 0);
        Open(kind);
        Table(kind).updateTransactions({{large.hash, {{large}, false}}});
        const int column = table->model()->columnCount() - 1;
        const QModelIndex amount = table->model()->index(0, column);
        for (const int width : {816, 1400, 900}) {
            view->resize(width, 500);
            EXPECT_TRUE(Eventually(
                [&] { return table->horizontalHeader()->length() == table->viewport()->width(); }));
            EXPECT_GE(table->columnWidth(column),
                      static_cast<QAbstractItemView*>(table)->sizeHintForIndex(amount).width())
                << width << " in table " << int(kind);
        }
    }
}

// A view that waited for a lock would hang here for a minute.
TEST_F(HistoryView, NeverWaitsForTheNode)
{
    for (int i = 0; i < 100; ++i) Insert({Coins(1 + i)});
    Follow();
    Open();
    chain.Mine(6);

    std::promise<void> holding;
    std::promise<void> done;
    auto node = std::async(std::launch::async, [&] {
        LOCK2(cs_main, wallet->cs_wallet);
        holding.set_value();
        return done.get_future().wait_for(std::chrono::seconds(60)) == std::future_status::ready;
    });
    holding.get_future().wait();
    table->scrollToBottom();
    table->sortByColumn(ColumnNamed(Table(), "Address / Label"), Qt::AscendingOrder);
    QTest::keyClicks(Find<QLineEdit>("addressWidget"), AddressOf(mine).substr(0, 3).c_str());
    table->selectAll();
    view->grab();
    const QSignalSpy redrawn(&Table(), &Model::dataChanged);
    done.set_value();
    EXPECT_TRUE(node.get());

    // Rows that could not be updated are drawn again.
    EXPECT_TRUE(Eventually([&] { return !redrawn.isEmpty(); }));
    EXPECT_EQ(Table().index(0, 0).data(Model::StatusCodeRole), TransactionRecordStatus::Confirmed);
}
}  // namespace
