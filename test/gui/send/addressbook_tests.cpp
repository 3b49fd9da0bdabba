#include "gui/send/sendtest.h"

#include "qt/dialogs/addressbookpage.h"
#include "qt/models/addresstablemodel.h"

#include <QApplication>
#include <QClipboard>
#include <QFile>
#include <QMenu>
#include <QTableView>

namespace
{
class AddressBookTest : public SendTest
{
protected:
    void openBook(AddressBookPage::Tabs tab)
    {
        start();
        book = new AddressBookPage(AddressBookPage::EditList, tab, window());
        book->setModel(model());
        book->show();
        table = find<QTableView>("tableView", book);
    }

    AddressTableModel* model() const { return walletModel()->getAddressTableModel(); }

    void save(QWidget* dialog, const QString& label, const QString& address)
    {
        type(find("labelEdit", dialog), label);
        if (!address.isEmpty()) type(find("addressEdit", dialog), address);
        screenshot("edit-address", dialog);
        QTest::keyClick(find("labelEdit", dialog), Qt::Key_Return);
    }

    void chooseFromMenu(const QString& entry)
    {
        for (QAction* action : find<QMenu>("rowMenu", book)->actions()) {
            if (action->text() == entry) action->trigger();
        }
    }

    // "label address" of every row.
    bool shows(const QStringList& expected) const
    {
        return waitUntil([&] {
            QStringList rows;
            for (int i = 0; i < table->model()->rowCount(); ++i) {
                rows << table->model()->index(i, 0).data().toString() + " " +
                            table->model()->index(i, 1).data().toString();
            }
            return rows == expected;
        });
    }

    AddressBookPage* book = nullptr;
    QTableView* table = nullptr;
};
}  // namespace

TEST_F(AddressBookTest, AddsChangesExportsAndDeletesPayees)
{
    openBook(AddressBookPage::SendTab);
    screenshot("book-empty", book);
    EXPECT_FALSE(find("deleteAddress", book)->isEnabled());
    const QString first = strangersAddress(), second = strangersAddress(),
                  moved = strangersAddress();
    model()->addRow(AddressTableModel::Send, "=1+1", first);

    expectDialog([&](QWidget* dialog) {
        expectBox("is already in the address book");
        save(dialog, "Mill", first);
        save(dialog, "Mill", second);
    });
    click(find("newAddress", book));
    ASSERT_TRUE(shows({"=1+1 " + first, "Mill " + second}));
    click(find("copyAddress", book));
    EXPECT_EQ(QApplication::clipboard()->text(), second) << "the new row is selected";
    screenshot("book", book);

    expectDialog([&](QWidget* dialog) {
        expectBox("is not a valid Kova address");
        save(dialog, "New mill", moved.chopped(1));
        EXPECT_TRUE(dialog->isVisible());
        EXPECT_EQ(model()->labelForAddress(second), "Mill");
        save(dialog, "New mill", moved);
    });
    chooseFromMenu("&Edit");
    ASSERT_TRUE(shows({"=1+1 " + first, "New mill " + moved}));

    ASSERT_TRUE(book->exportTo(path("book.csv")));
    QFile exported(path("book.csv"));
    ASSERT_TRUE(exported.open(QIODevice::ReadOnly));
    EXPECT_EQ(QString(exported.readAll()),
              QString("\"Label\",\"Address\"\n\"'=1+1\",\"%1\"\n\"New mill\",\"%2\"\n")
                  .arg(first, moved));
    EXPECT_FALSE(book->exportTo(path("no/such/folder.csv")));

    table->selectRow(0);
    expectBox("Delete “=1+1” (" + first + ")", "Cancel");
    click(find("deleteAddress", book));
    ASSERT_TRUE(shows({"=1+1 " + first, "New mill " + moved}));
    expectBox("Delete “=1+1” (" + first + ")", "Delete");
    chooseFromMenu("&Delete");
    EXPECT_TRUE(shows({"New mill " + moved}));

    book->hide();
    page = qobject_cast<SendCoinsDialog*>(gotoPage("send"));
    expectDialog([&](QWidget* picker) { click(find("closeButton", picker)); });
    click(find("addressBookButton", page));
    EXPECT_EQ(textOf("payTo"), "");
    expectDialog([&](QWidget* picker) {
        find<QTableView>("tableView", picker)->selectRow(0);
        screenshot("book-pick", picker);
        click(find("closeButton", picker));
    });
    click(find("addressBookButton", page));
    EXPECT_EQ(textOf("payTo"), moved);
    EXPECT_EQ(textOf("addAsLabel"), "New mill");
}

TEST_F(AddressBookTest, MakesOwnAddressesButNeverDeletesThem)
{
    openBook(AddressBookPage::ReceiveTab);
    expectDialog([&](QWidget* dialog) { save(dialog, "Stall", {}); });
    click(find("newAddress", book));
    ASSERT_TRUE(waitUntil([&] { return table->selectionModel()->hasSelection(); }));
    EXPECT_FALSE(find("deleteAddress", book)->isVisible());

    // Ok without a change closes, too.
    expectDialog([&](QWidget* dialog) { save(dialog, "Stall", {}); });
    chooseFromMenu("&Edit");
    chooseFromMenu("&Copy Address");
    const UniValue known =
        rpc("validateaddress", {QApplication::clipboard()->text().toStdString()});
    EXPECT_TRUE(known["ismine"].get_bool());
    EXPECT_EQ(known["account"].get_str(), "Stall");
}

TEST_F(AddressBookTest, NobodyIsRenamedOrChosenInAnothersPlace)
{
    openBook(AddressBookPage::SendTab);
    const QString baker = strangersAddress(), landlord = strangersAddress(),
                  moved = strangersAddress(), movedAgain = strangersAddress();
    model()->addRow(AddressTableModel::Send, "Baker", baker);
    model()->addRow(AddressTableModel::Send, "Landlord", landlord);
    ASSERT_TRUE(shows({"Baker " + baker, "Landlord " + landlord}));
    const auto cell = [&](int row, int column) {
        return table->visualRect(table->model()->index(row, column)).center();
    };
    const auto copied = [&] {
        QApplication::clipboard()->setText("nothing");
        chooseFromMenu("&Copy Address");
        return QApplication::clipboard()->text();
    };

    // Typing looks for a name.
    QTest::mouseClick(table->viewport(), Qt::LeftButton, {}, cell(0, 0));
    QTest::keyClicks(table, "Landlord");
    EXPECT_FALSE(table->viewport()->findChild<QLineEdit*>());
    EXPECT_EQ(copied(), landlord);

    // With a new name, the changed contact goes to another row.
    expectDialog([&](QWidget* dialog) { save(dialog, "Able landlord", moved); });
    chooseFromMenu("&Edit");
    ASSERT_TRUE(shows({"Able landlord " + moved, "Baker " + baker}));
    EXPECT_EQ(copied(), moved);

    QTest::mouseClick(table->viewport(), Qt::LeftButton, {}, cell(0, 1));
    QTest::mouseDClick(table->viewport(), Qt::LeftButton, {}, cell(0, 1));
    auto* const editor = table->viewport()->findChild<QLineEdit*>();
    ASSERT_TRUE(editor);
    type(editor, " " + movedAgain);
    QTest::keyClick(editor, Qt::Key_Return);
    ASSERT_TRUE(shows({"Able landlord " + movedAgain, "Baker " + baker}));
    EXPECT_EQ(copied(), movedAgain);

    // Tab leaves the field, and begins no edit of the next contact.
    QTest::keyClick(table, Qt::Key_F2);
    const auto edited = [&] { return table->viewport()->findChild<QLineEdit*>(); };
    ASSERT_TRUE(edited());
    QTest::keyClick(edited(), Qt::Key_Tab);
    EXPECT_TRUE(waitUntil([&] { return !edited(); }));

    // Whose contact is gone has chosen nobody.
    model()->removeRow(model()->lookupAddress(movedAgain));
    ASSERT_TRUE(shows({"Baker " + baker}));
    EXPECT_EQ(copied(), "nothing");
}
