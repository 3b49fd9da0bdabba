/*
 * Plays out payments, locks, assets and a chain rollback between the running application and a
 * second node, and compares what the record tables read with what was done. meetOtherNode() comes
 * before whatever uses the second node, as it makes that node, joins the two and fills both
 * addresses. From then on settle() lets the other node mine what both sides have sent, and open()
 * chooses the view and table that the row helpers read. Rows are found by their text anew for each
 * question, so no row number is kept while blocks come in.
 */
#include "gui/fixture.h"
#include "gui/othernode.h"

#include "keys/address.h"
#include "qt/models/history/transactiontablemodel.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/history/recordview.h"
#include "qt/util/assettext.h"
#include "wallet/wallet.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QScrollBar>
#include <QTabWidget>
#include <QTableView>
#include <QTest>
#include <QTextEdit>

namespace
{
using Model = TransactionTableModel;
using Status = TransactionRecordStatus;

// One generate call mines them all, so that call has to answer within the time that
// OtherNode::rpc() waits for data.
constexpr int BLOCKS_UNTIL_CANDY = 576;

class History : public GuiTest
{
protected:
    void TearDown() override
    {
        // The other node is a QProcess that was made after the application started, so it goes
        // before the base class shuts the program down. Left to the member's destructor, it would
        // outlast that shutdown.
        other.reset();
        GuiTest::TearDown();
    }

    // The other node gets coins, for which it is paid as "Mill".
    void meetOtherNode()
    {
        // The constructor returns only when the node answers commands, so its endpoint can be
        // dialled right away.
        other.emplace();
        rpc("addnode", {other->endpoint(), "onetry"});
        mill = other->rpc("getnewaddress").get_str();
        // The argument list also fills `till`. The label contains a tag, so a view that took it
        // for markup would not show it literally.
        rpc("setaccount", {till = newAddress(), "Market <b>stall"});
        // The leading "=" is deliberate: the tables show it as it is, while the exported file must
        // have an apostrophe before it.
        walletModel()->getWallet()->SetAddressBook(CQuenaryAddress(mill).Get(), "=Mill", "send");
        rpc("sendtoaddress", {mill, "700"});
        // Our own node mines this block, not settle(): the other one starts with an empty data
        // directory and may still be fetching our chain, which agree() waits for.
        mine();
        agree();
        other->finishSync();
    }
    void agree()
    {
        // A timeout ends only this helper; the test is marked as failed and its caller goes on.
        ASSERT_TRUE(waitUntil([&] {
            return rpc("getbestblockhash").get_str() == other->rpc("getbestblockhash").get_str();
        }));
    }
    // The other node mines what both have sent.
    void settle(int blocks = 1)
    {
        // The raw transactions are handed over directly, so the next block does not depend on how
        // soon the nodes relay them to each other.
        const UniValue waiting = rpc("getrawmempool");
        for (size_t i = 0; i < waiting.size(); ++i) {
            other->rpc("sendrawtransaction",
                       {rpc("getrawtransaction", {waiting[i].get_str()}).get_str()});
        }
        // The rewards of these blocks go to the other node, so settling adds no mined rows to our
        // own list.
        other->rpc("generate", {std::to_string(blocks)});
        agree();
    }

    // Brings the view up, on whichever tab of its page it is.
    void open(const QString& page)
    {
        QWidget* shown = gotoPage(page);
        view = shown->findChild<RecordView*>();
        // All tab widgets of the page are looked through, so a view inside nested tabs is reached
        // as well.
        for (QTabWidget* tabs : shown->findChildren<QTabWidget*>()) {
            for (int i = 0; i < tabs->count(); ++i) {
                if (tabs->widget(i)->isAncestorOf(view)) tabs->setCurrentIndex(i);
            }
        }
        table = view->findChild<QTableView*>("recordTable");
    }
    // The first row that reads so, its cells parted by "|" from the one after the date on; or -1.
    int rowWith(const QString& cells) const
    {
        // A cell is followed by "|" even when it is the last, so a row may read "Received
        // with|Market <b>stall|KOVA|25.00000000 tKOVA|". A part of that is enough to find it, and
        // a "|" at the end of the part means that the cell must end there. Hidden columns are
        // read, too.
        const QAbstractItemModel& rows = *table->model();
        for (int row = 0; row < rows.rowCount(); ++row) {
            QString text;
            for (int column = Model::DateColumn + 1; column < rows.columnCount(); ++column) {
                text += rows.index(row, column).data().toString() + "|";
            }
            // Without the thin spaces, 80000.0000 is found whether or not the table groups the
            // digits.
            if (text.remove(QChar(0x2009)).contains(cells)) return row;
        }
        return -1;
    }
    bool shows(const QString& cells)
    {
        // Blocks and payments reach the table through events, so the row is awaited, not asked for
        // once.
        return waitUntil([&] { return rowWith(cells) >= 0; });
    }
    static QString currency(const std::string& name, const std::string& id)
    {
        // Made by the application's own AssetText, so the scenarios do not fix how a name and an
        // id are put together.
        return AssetText::name(name, uint256S(id));
    }
    int statusOf(const QString& cells) const
    {
        // When no row matches, the index is made from -1, and an invalid answer is given as -1.
        // Callers make sure of the row with shows() first.
        const QVariant status =
            table->model()->index(rowWith(cells), 0).data(Model::StatusCodeRole);
        return status.isValid() ? status.toInt() : -1;
    }
    void fromMenu(const QString& cells, const QString& entry)
    {
        const QModelIndex row = table->model()->index(rowWith(cells), Model::DateColumn);
        // The row must be in view before its rectangle is taken, since the menu is asked for at a
        // point of the viewport.
        table->scrollTo(row);
        // The slot has to open the menu without waiting for it; one run with exec() would hold the
        // test here, before the click.
        Q_EMIT table->customContextMenuRequested(table->visualRect(row).center());
        auto* menu = find<QMenu>("recordMenu", view);
        for (QAction* action : menu->actions()) {
            // An entry that is absent is not reported here. The caller notices, because the dialog
            // it announced does not come and waitForDialogs() fails.
            if (action->text() != entry) continue;
            QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(action).center());
        }
    }
    QString detailsOf(const QString& cells, const QString& picture)
    {
        QString text;
        // The text is read while the dialog is still open. The handler refers to the local
        // variable, so the wait has to come before the return.
        expectDialog([&](QWidget* dialog) {
            text = find<QTextEdit>("detailText", dialog)->toPlainText();
            screenshot(picture, dialog);
            dialog->close();
        });
        fromMenu(cells, "Show transaction details");
        EXPECT_TRUE(waitForDialogs());
        return text;
    }
    void picture(const QString& name)
    {
        // Runs the event loop once, so that pending layout changes are done before widths are
        // measured.
        QTest::qWait(1);
        EXPECT_FALSE(table->horizontalScrollBar()->isVisible()) << name.toStdString();
        // Only names and addresses are shortened.
        const QAbstractItemModel& rows = *table->model();
        for (int column = Model::DateColumn; column < rows.columnCount(); ++column) {
            const QString title = rows.headerData(column, Qt::Horizontal).toString();
            // Chosen by title, as the pages order their columns differently: the asset comes after
            // the address in "history" and before it in "lockedHistory".
            if (!QStringList({"Date", "Type", "Amount"}).contains(title)) continue;
            for (int row = 0; row < rows.rowCount(); ++row) {
                const QModelIndex cell = rows.index(row, column);
                // A cell that asks for 120 pixels in a column of 100 would be cut short, and fails
                // with its text.
                EXPECT_LE(table->sizeHintForIndex(cell).width(), table->columnWidth(column))
                    << cell.data().toString().toStdString();
            }
        }
        screenshot(name);
    }

    // Empty until meetOtherNode(), because it may be made only after the application has started.
    std::optional<OtherNode> other;
    // An address in the other node's wallet; `till` is one in ours.
    std::string mill;
    std::string till;
    // Both belong to the page that open() showed last, so open() comes before the helpers that
    // read the table.
    RecordView* view = nullptr;
    QTableView* table = nullptr;
};

// Later steps count, export and undo the rows of earlier ones, so their order matters.
TEST_F(History, ShowsPaymentsFollowsTheChainAndExports)
{
    startWithCoins();
    meetOtherNode();
    open("history");
    EXPECT_TRUE(shows("Mined|"));
    EXPECT_TRUE(shows("Sent to|=Mill|KOVA|-700.000"));

    other->rpc("sendtoaddress", {till, "25"});
    settle();
    // One lock coming in, one going out and one to ourselves: the three rows looked for on the
    // "lockedHistory" page. The last argument is the time in months, 1 being shown as "locked 1
    // month".
    other->rpc("sendwithlock", {till, "100", "3"});
    rpc("sendwithlock", {mill, "12.5", "12"});
    rpc("sendwithlock", {till, "1000", "1"});
    settle(2);
    const QString receipt = "Received with|Market <b>stall|KOVA|25.00000000 tKOVA";
    EXPECT_TRUE(shows(receipt));
    // The 1000 leave and come back, so only the fee remains, which is less than a thousandth.
    EXPECT_TRUE(shows("Payment to yourself [locked 1 month]|(n/a)|KOVA|-0.000"));

    // A payment that never left is abandoned, and stays in the list.
    walletModel()->getWallet()->SetBroadcastTransactions(false);
    rpc("sendtoaddress", {other->rpc("getnewaddress").get_str(), "3"});
    // The square bracket marks an amount that is not confirmed.
    const QString stuck = "|KOVA|[-3.000";
    ASSERT_TRUE(shows(stuck));
    for (const QString answer : {"Cancel", "Yes"}) {
        expectDialog([&](QWidget* dialog) {
            auto* const box = qobject_cast<QMessageBox*>(dialog);
            EXPECT_TRUE(box->text().contains("3.000") && box->text().contains("is paid twice"))
                << box->text().toStdString();
            screenshot("abandon", box);
            for (QAbstractButton* button : box->buttons()) {
                if (button->text() == answer) button->click();
            }
        });
        // In the second round this shows that "Cancel" changed nothing in the first.
        EXPECT_NE(statusOf(stuck), Status::Abandoned);
        fromMenu(stuck, "Abandon transaction");
        EXPECT_TRUE(waitForDialogs());
    }
    EXPECT_TRUE(waitUntil([&] { return statusOf(stuck) == Status::Abandoned; }));

    // One that leaves while the question is open is not.
    const UniValue sent = rpc("sendtoaddress", {other->rpc("getnewaddress").get_str(), "4"});
    const QString leaving = "|KOVA|[-4.000";
    ASSERT_TRUE(shows(leaving));
    // Broadcasting is still off, so the handler gives the raw transaction to the node itself. By
    // the time it presses "Yes" the payment has left, and abandoning must be refused with the
    // second box.
    expectDialog([&](QWidget* dialog) {
        const UniValue details = rpc("gettransaction", {sent.get_str()});
        rpc("sendrawtransaction", {find_value(details, "hex").get_str()});
        for (QAbstractButton* button : qobject_cast<QMessageBox*>(dialog)->buttons()) {
            if (button->text() == "Yes") button->click();
        }
    });
    expectDialog([&](QWidget* dialog) {
        EXPECT_TRUE(qobject_cast<QMessageBox*>(dialog)->text().contains("was not abandoned"));
        screenshot("not-abandoned", dialog);
        qobject_cast<QMessageBox*>(dialog)->accept();
    });
    fromMenu(leaving, "Abandon transaction");
    EXPECT_TRUE(waitForDialogs());
    EXPECT_NE(statusOf(leaving), Status::Abandoned);

    table->selectRow(rowWith(receipt));
    // With one row selected, the sum is that row's amount.
    EXPECT_EQ(find<QLabel>("transactionSum")->text(), "<span>+25.00000000 tKOVA</span>");
    picture("history");
    // Read as plain text, the label would have lost its "<b>" if the dialog had taken it for
    // markup.
    EXPECT_TRUE(detailsOf(receipt, "details").contains("label: “Market <b>stall”)"));

    expectDialog([&](QWidget* dialog) {
        // The name is given without an ending; the box expected next shows that ".csv" is added.
        find<QLineEdit>("fileNameEdit", dialog)->setText(path("history"));
        // QFileDialog makes accept() protected, so it is called through QDialog.
        static_cast<QDialog*>(dialog)->accept();
    });
    expectBox("successfully saved to " + path("history.csv"));
    click(find("transactionExportButton"));
    EXPECT_TRUE(waitForDialogs());
    QFile file(path("history.csv"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QString csv = file.readAll();
    // One line for the header and one for each row, which holds as long as no cell contains a line
    // break.
    EXPECT_EQ(csv.count('\n'), table->model()->rowCount() + 1);
    // The apostrophe keeps a spreadsheet from taking the label for a formula.
    EXPECT_TRUE(csv.contains(R"("Sent to","'=Mill",")" + QString(mill.c_str())));

    open("lockedHistory");
    EXPECT_TRUE(shows("Received with|KOVA|Market <b>stall|3|"));
    EXPECT_TRUE(shows("|Locked|-12.50000000 tKOVA"));
    EXPECT_TRUE(shows("Payment to yourself|KOVA|(n/a)|1|"));
    picture("locked");

    // The blocks from the payment to the other node on are undone.
    open("history");
    // Block 131 was mined by our own node, so its reward disappears with it. The later blocks paid
    // the other node, and the payments in them stay listed as unconfirmed: one row fewer in all.
    const int rows = table->model()->rowCount();
    rpc("invalidateblock", {rpc("getblockhash", {"131"}).get_str()});
    EXPECT_TRUE(shows("Market <b>stall|KOVA|[25.00000000] tKOVA"));
    EXPECT_TRUE(waitUntil([&] { return table->model()->rowCount() == rows - 1; }));  // the reward

    // The wallet now watches an address whose coins it cannot spend, which brings up the
    // watch-only column awaited below.
    rpc("importaddress", {mill, "Mill", "true"});
    auto* period = find<QComboBox>("dateWidget", view);
    QTest::keyClick(period, Qt::Key_End);
    EXPECT_TRUE(waitUntil([&] { return !table->isColumnHidden(Model::WatchOnlyColumn); }));
    picture("history-range");
}

TEST_F(History, ShowsAssetsCandyAndApplications)
{
    startWithCoins();
    // Called once before anything has happened and once at the end, so each page is also drawn
    // without rows. It leaves `table` on the applications page.
    const auto pictures = [&](const QString& state) {
        open("lockedHistory");
        picture("locked-" + state);
        open("candy");
        picture("candy-" + state);
        open("assets");
        picture("issues-" + state);
        open("applications");
        picture("applications-" + state);
    };
    pictures("empty");
    meetOtherNode();

    // The other node's asset, of which it sends itself the most, and us a harmful remark.
    other->rpc("issueasset", {"HARB", "Harbour", "Points", "pt", "10000", "5000", "4", "true",
                              "true", "1000", "1", "first"});
    settle();
    const std::string harbour = other->rpc("getassetlist")["assetList"][0].get_str();
    other->rpc("transfermanyasset",
               {harbour, R"([{"kovaAddress":")" + mill + R"(","assetAmount":3000},
                             {"kovaAddress":")" +
                             till + R"(","assetAmount":2,"lockTime":3},
                             {"kovaAddress":")" +
                             till + R"(","assetAmount":1,
                              "remarks":"<img src='/dev/zero'>"}])"});
    const std::string wheat =
        rpc("issueasset", {"WHT", "Wheat", "Grain", "kg", "100000", "80000", "4", "true", "false",
                           "0", "0", "harvest"})["assetId"]
            .get_str();
    // A block follows each step, so the asset exists before its admin address is paid, and that
    // coin is confirmed before the additional issue.
    settle();
    rpc("sendtoaddress", {rpc("getassetinfo", {wheat})["adminKovaAddress"].get_str(), "1"});
    settle();
    rpc("addissueasset", {wheat, "500", "more"});
    settle();
    rpc("registerapp", {"Notes", "Keeps notes", "2", "Grace"});
    settle();
    rpc("transferasset", {mill, wheat, "1200"});
    // The same blocks confirm the transfer and bring the chain to where getcandy is called.
    settle(BLOCKS_UNTIL_CANDY);
    rpc("getcandy", {harbour});
    settle();

    open("history");
    EXPECT_TRUE(shows("Claimed candy|"));
    EXPECT_TRUE(shows("|" + currency("Wheat", wheat) + "|80000.0000 “kg”"));
    EXPECT_TRUE(shows("Sent to|=Mill|" + currency("Wheat", wheat) + "|-1200.0000 “kg”"));
    const QString gift =
        "Received with|Market <b>stall|" + currency("Harbour", harbour) + "|1.0000 “pt”";
    EXPECT_TRUE(shows(gift));
    // The other node's transfer to itself is in the same transaction as our two parts, but is not
    // ours to list. It is asked for without waiting, as waiting for an absent row would take the
    // full four minutes.
    EXPECT_EQ(rowWith("3000.0000"), -1);
    // The remark must come out letter for letter; as markup, the tag would have vanished from the
    // plain text.
    EXPECT_TRUE(detailsOf(gift, "details-asset").contains("Memo:\n> <img src='/dev/zero'>"));
    picture("history-assets");

    open("lockedHistory");
    EXPECT_TRUE(shows("|Locked|2.0000 “pt”"));
    open("candy");
    EXPECT_TRUE(shows(currency("Harbour", harbour) + "|"));
    open("assets");
    EXPECT_TRUE(shows(currency("Wheat", wheat) + "|Additional Issue|"));
    EXPECT_TRUE(detailsOf("First Issue", "details-issue").contains("Memo:\n> harvest"));
    open("applications");
    EXPECT_TRUE(shows("Notes|"));
    pictures("filled");
}
}  // namespace
