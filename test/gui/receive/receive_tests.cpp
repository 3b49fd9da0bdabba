#include "chain/chain.h"
#include "gui/othernode.h"
#include "gui/send/sendtest.h"
#include "payload/payload.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/recentrequeststablemodel.h"
#include "qt/pages/receive/qrimagewidget.h"
#include "qt/pages/receive/receiverequestdialog.h"
#include "qt/payments/uri.h"
#include "qt/widgets/assetselector.h"
#include "qt/widgets/quenaryamountfield.h"
#include "wallet/spend/payloadsend.h"

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QMenu>
#include <QProcess>
#include <QTableView>
#include <QTextEdit>

namespace
{
using Requests = RecentRequestsTableModel;

class Receive : public SendTest
{
protected:
    QWidget* field(const QString& name) const { return find(name, receivePage); }
    Requests& stored() const { return *walletModel()->getRecentRequestsTableModel(); }
    QList<ReceiveRequestDialog*> openDialogs() const
    {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return receivePage->findChildren<ReceiveRequestDialog*>();
    }
    QString summaryOf(QWidget* dialog) const
    {
        return find<QTextEdit>("outUri", dialog)->toPlainText().simplified();
    }
    static QString copied() { return QApplication::clipboard()->text(); }

    void fill(const QString& label, const QString& amount, const QString& message = {})
    {
        type(field("reqLabel"), label);
        type(field("reqAmount"), amount);
        type(field("reqMessage"), message);
    }
    // Closes the one dialog of a request, and gives its link.
    QString takeLink(const QString& picture = "request")
    {
        const QList<ReceiveRequestDialog*> dialogs = openDialogs();
        if (dialogs.size() != 1) throw std::runtime_error("Not exactly one request is shown");
        screenshot(picture, dialogs[0]);
        summary = summaryOf(dialogs[0]);
        click(find("btnCopyURI", dialogs[0]));
        dialogs[0]->close();
        window()->activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(window()));
        return copied();
    }
    QString request(const QString& label, const QString& amount, const QString& message = {})
    {
        fill(label, amount, message);
        click(field("receiveButton"));
        return takeLink();
    }

    // The menu of that row of the history; closed again, since it would take every click.
    QMenu* openMenu(int row)
    {
        auto* const table = find<QTableView>("recentRequestsView", receivePage);
        auto* const menu = find<QMenu>("requestMenu", receivePage);
        Q_EMIT table->customContextMenuRequested(
            table->visualRect(stored().index(row, 0)).center());
        menu->hide();
        return menu;
    }

    // Starts the program a second time, which leaves the link with this one and ends.
    void openWithSecondStart(const QString& link)
    {
        QProcess second;
        second.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        second.start(KOVA_QT_LOWHEIGHTS, {"-regtest", "-datadir=" + path("data"), link});
        ASSERT_TRUE(waitUntil([&] { return second.state() == QProcess::NotRunning; }));
        EXPECT_EQ(second.exitStatus(), QProcess::NormalExit);
        EXPECT_EQ(second.exitCode(), 0);
        page = window()->findChild<SendCoinsDialog*>();
        ASSERT_TRUE(waitUntil([&] { return page->isVisible(); }));
    }

    // Not by the command, which takes fewer units than the chain does.
    uint256 issue(const std::string& symbol, const std::string& name, const std::string& unit)
    {
        CAssetData asset;
        asset.shortName = symbol;
        asset.assetName = asset.assetDesc = name;
        asset.assetUnit = unit;
        asset.decimals = 4;
        asset.totalAmount = asset.firstIssueAmount = asset.firstActualAmount = 50000000;
        LOCK2(cs_main, pwalletMain->cs_wallet);
        const PayloadResult result = SendPayload(*pwalletMain, MakeIssue(asset, *GetNextBurn()));
        EXPECT_TRUE(result.sent) << result.reason;
        return asset.GetId();
    }

    static uint256 paidAsset(const CTransaction& tx)
    {
        for (const CTxOut& out : tx.vout) {
            const std::optional<Payload> payload = ReadPayload(out.vReserve);
            if (!payload || payload->GetClass() != PAYLOAD_TRANSFER_ASSET) continue;
            return payload->Get<CCommonData>()->assetId;
        }
        return {};
    }

    QWidget* receivePage = nullptr;
    QString summary;
};

TEST_F(Receive, ARequestHandedOverByASecondStartIsPaid)
{
    startWithCoins();
    receivePage = gotoPage("receive");
    screenshot("receive-empty");
    fill("Mill & Co", "12.5", "Flour, 100% rye");
    QTest::keyClick(field("reqAmount")->focusProxy(), Qt::Key_Return);
    const QString link = takeLink("request-coin");
    ASSERT_EQ(stored().rowCount(), 1);
    const QString address = stored().entry(0).recipient.address;
    EXPECT_EQ(link, "kova:" + address +
                        "?amount=12.50000000&label=Mill%20%26%20Co"
                        "&message=Flour%2C%20100%25%20rye&QL=1");
    EXPECT_SAYS(summary, "Amount: " + coins(1250000000) +
                             " Label: Mill & Co Message: Flour, 100% rye Quicklock: Yes");
    EXPECT_EQ(textOf("reqLabel", receivePage), "");
    EXPECT_EQ(rpc("getaccount", {address.toStdString()}).get_str(), "Mill & Co");

    openWithSecondStart(link);
    EXPECT_EQ(textOf("messageLineEdit"), "Flour, 100% rye");
    // There are no masternodes to lock it.
    find<QCheckBox>("checkUseQuicklock", page)->setChecked(false);
    EXPECT_SAYS(send(), "“Mill & Co” (" + address + ")");
    EXPECT_EQ(outputTo(minePayment(), address).nValue, 1250000000);
}

TEST_F(Receive, AnAssetIsAskedForInItsOwnDecimals)
{
    startWithCoins();
    receivePage = gotoPage("receive");
    mine(80);
    const std::string id = issue("LEAF", "Leaf", "<!--%2").ToString().substr(0, 16);
    mine();
    auto* const selector = find<AssetSelector>("assetsComboBox", receivePage);
    ASSERT_TRUE(waitUntil([&] { return selector->count() == 2; }));

    for (const auto& [text, warning] : {std::pair{" ", "Please select an asset"},
                                        std::pair{"leaf", "There is no asset of this name"}}) {
        selector->setEditText(text);
        expectBox(warning, "OK");
        click(field("receiveButton"));
    }
    // The amount was meant as coins.
    fill("Stall", "7");
    window()->activateWindow();
    selector->setFocus();
    ASSERT_TRUE(waitUntil([&] { return selector->hasFocus(); }));
    selector->setEditText("Leaf ");
    click(field("receiveButton"));
    EXPECT_EQ(stored().rowCount(), 0);
    EXPECT_FALSE(field("checkUseQuicklock")->isVisible());
    EXPECT_EQ(find<QuenaryAmountField>("reqAmount", receivePage)->value(), 0);

    fill("Stall", "12.5", "Autumn");
    screenshot("receive-asset");
    click(field("receiveButton"));
    const QString link = takeLink("request-asset");
    EXPECT_TRUE(link.endsWith("?amount=12.5000&label=Stall&message=Autumn&assetName=Leaf"));
    EXPECT_TRUE(summary.endsWith("Currency: asset “Leaf” " + QString::fromStdString(id) +
                                 " Amount: 12.5000 “<!--%2” Label: Stall Message: Autumn"));
    EXPECT_SAYS(stored().index(0, Requests::Amount).data().toString(), id.c_str());
    screenshot("receive-asset-asked");

    openWithSecondStart(link);
    EXPECT_SAYS(send(), "12.5000 “<!--%2”");
    EXPECT_EQ(outputTo(minePayment(), stored().entry(0).recipient.address).nValue, 125000);

    gotoPage("receive");
    selector->setCurrentIndex(0);
    EXPECT_TRUE(request("", "2").endsWith("?amount=2.00000000&QL=1"));
}

TEST_F(Receive, WhoChoosesAnAssetPaysInItWhateverNamesReadLikeIts)
{
    startWithCoins();
    receivePage = gotoPage("receive");
    mine(200);
    // The toolkit drops the mark before the second, and reads the last two, which are older Chinese
    // writing, as the same two question marks.
    std::vector<uint256> assets;
    for (const char* name : {"Gold", "\xEF\xBB\xBFGold", "\xBB\xC6", "\xBD\xF0"}) {
        const std::string symbol = "G" + std::to_string(assets.size());
        assets.push_back(issue(symbol, name, "g"));
        mine();
    }
    const auto choose = [&](QWidget* within, const uint256& id) {
        auto* const selector = find<AssetSelector>("assetsComboBox", within);
        ASSERT_TRUE(waitUntil([&] { return selector->count() == 5; }));
        const QString digits = QString::fromStdString(id.ToString()).left(16);
        selector->setCurrentIndex(selector->findText(digits, Qt::MatchEndsWith));
    };
    for (const uint256& id : assets) {
        gotoPage("receive");
        choose(receivePage, id);
        SendCoinsRecipient asked;
        ASSERT_TRUE(GUIUtil::parseQuenaryURI(request("", "2"), &asked));

        page = qobject_cast<SendCoinsDialog*>(gotoPage("send"));
        choose(page, id);
        fillRow(0, strangersAddress(), "3");
        EXPECT_SAYS(send(), QString::fromStdString(id.ToString()).left(16));
        EXPECT_EQ(paidAsset(minePayment()), id);
        page->pasteEntry(asked);
        send();
        EXPECT_EQ(paidAsset(minePayment()), id);
    }
}

TEST_F(Receive, AssetsOfTheFirstSynchronisationAreOfferedAfterIt)
{
    start();
    receivePage = gotoPage("receive");
    const OtherNode other;
    other.rpc("generate", {"210"});
    other.finishSync();
    for (const char* name : {"Wheat", "Barley"}) {
        other.rpc("issueasset", {name, name, "Grain", "kg", "1000000", "5000", "4", "false",
                                 "false", "0", "0", "none"});
        other.rpc("generate", {"1"});
    }
    // Without a peer the synchronisation does not end by itself.
    for (int height = 1; height <= 212; ++height) {
        const std::string hash = other.rpc("getblockhash", {std::to_string(height)}).get_str();
        rpc("submitblock", {other.rpc("getblock", {hash, "false"}).get_str()});
    }
    auto* const selector = find<AssetSelector>("assetsComboBox", receivePage);
    finishSync();
    ASSERT_TRUE(waitUntil([&] { return selector->count() == 3; }));
    // In either order: on a busy machine the list's first look comes late, and finds one of them.
    for (const char* name : {"Wheat", "Barley"})
        EXPECT_GT(selector->findData(QByteArray(name)), 0) << name;
}

TEST_F(Receive, WithoutAnAddressTheFormStays)
{
    start({"-keypool=1"});
    receivePage = gotoPage("receive");
    const QString address = request("Stall", "").mid(5).section('?', 0, 0);

    click(field("reuseAddress"));
    fill("", "3");
    expectDialog([](QWidget* book) { book->close(); });
    click(field("receiveButton"));
    EXPECT_EQ(stored().rowCount(), 1);
    expectDialog([&](QWidget* book) {
        auto* const table = find<QTableView>("tableView", book);
        const QAbstractItemModel& rows = *table->model();
        table->selectRow(rows.match(rows.index(0, 0), Qt::DisplayRole, "Stall").value(0).row());
        click(find("closeButton", book));
    });
    click(field("receiveButton"));
    EXPECT_EQ(takeLink(), "kova:" + address + "?amount=3.00000000&label=Stall&QL=1");

    fill("Stall", "1,500");
    click(field("receiveButton"));
    EXPECT_EQ(stored().rowCount(), 2) << "for an amount that may be two";
    EXPECT_SAYS(field("reqAmount")->focusProxy()->toolTip(), "only digits and a point");
    screenshot("receive-no-amount");

    CWallet& wallet = *walletModel()->getWallet();
    ASSERT_TRUE(wallet.EncryptWallet(SecureString("secret")));
    for (CPubKey key; wallet.GetKeyFromPool(key, false);) continue;
    fill("Kept", "4");
    expectDialog([](QWidget* passphrase) { passphrase->close(); });
    expectBox("Could not unlock wallet.");
    click(field("receiveButton"));
    EXPECT_EQ(stored().rowCount(), 2);
    EXPECT_TRUE(openDialogs().isEmpty());
    EXPECT_EQ(textOf("reqLabel", receivePage), "Kept");

    QTest::keyClick(field("reqLabel"), Qt::Key_Escape);
    EXPECT_TRUE(receivePage->isVisible());
    EXPECT_EQ(textOf("reqLabel", receivePage), "Kept");
    click(field("clearButton"));
    EXPECT_EQ(textOf("reqLabel", receivePage), "");
}

TEST_F(Receive, AnAddressWithoutItsKeySaysSo)
{
    start();
    receivePage = gotoPage("receive");
    const QString till = strangersAddress();
    rpc("importaddress", {till.toStdString(), "Till", "false"});
    const QString note = "Whoever has its key gets what is paid there.";
    request("Stall", "");
    EXPECT_FALSE(summary.contains(note));

    fill("", "3");
    click(field("reuseAddress"));
    expectDialog([&](QWidget* book) {
        auto* const table = find<QTableView>("tableView", book);
        const QAbstractItemModel& rows = *table->model();
        EXPECT_EQ(
            rows.match(rows.index(0, 0), Qt::DisplayRole, "Stall", 1, Qt::MatchExactly).size(), 1);
        table->selectRow(
            rows.match(rows.index(0, 0), Qt::DisplayRole, "Till (watch-only)").value(0).row());
        screenshot("book-watched", book);
        click(find("closeButton", book));
    });
    click(field("receiveButton"));
    EXPECT_EQ(takeLink("request-watched"), "kova:" + till + "?amount=3.00000000&label=Till&QL=1");
    EXPECT_SAYS(summary, note);

    ASSERT_TRUE(walletModel()->getWallet()->EncryptWallet(SecureString("words")));
    find<QTableView>("recentRequestsView", receivePage)->selectRow(0);
    click(field("showRequestButton"));
    takeLink();
    EXPECT_SAYS(summary, note);
}

TEST_F(Receive, TheHistoryShowsCopiesAndRemovesWhatIsSelected)
{
    startWithCoins();
    receivePage = gotoPage("receive");
    request("Bakery", "0.25", "Bread for the week");
    request("Dairy", "12480.5");
    const QString link = request("Apples", "", "Whatever they are worth to you");
    request("Cheese", "3");
    auto* const table = find<QTableView>("recentRequestsView", receivePage);
    EXPECT_FALSE(field("showRequestButton")->isEnabled());

    // The menu acts on the row under the mouse, also when that moves.
    table->selectAll();
    QMenu* const menu = openMenu(1);
    table->sortByColumn(Requests::Label, Qt::DescendingOrder);
    QStringList copies;
    for (QAction* action : menu->actions()) {
        action->trigger();
        copies.append(copied());
    }
    EXPECT_EQ(copies.join('|'), link + "|Apples|Whatever they are worth to you|" + coins(0));
    table->sortByColumn(Requests::Date, Qt::DescendingOrder);
    table->selectRow(1);
    screenshot("receive-filled");

    // Sorting parts the two: Apples, Bakery, Cheese, Dairy.
    table->selectionModel()->select(stored().index(2, 0),
                                    QItemSelectionModel::Select | QItemSelectionModel::Rows);
    table->sortByColumn(Requests::Label, Qt::AscendingOrder);
    click(field("showRequestButton"));
    QStringList titles;
    for (const QWidget* dialog : openDialogs()) titles.append(dialog->windowTitle());
    EXPECT_EQ(titles.join('|'), "Request payment to Apples|Request payment to Dairy");
    walletModel()->getOptionsModel()->setDisplayUnit(QuenaryUnits::MilliCoin);
    EXPECT_SAYS(summaryOf(openDialogs().last()), "Amount: 12 480 500.00000 ");

    expectBox("Remove 2 requests", "Cancel");
    click(field("removeRequestButton"));
    EXPECT_EQ(Requests(walletModel()).rowCount(), 4);
    expectBox("Remove 2 requests", "Remove");
    click(field("removeRequestButton"));
    EXPECT_FALSE(field("removeRequestButton")->isEnabled());
    Requests reloaded(walletModel());
    reloaded.sort(Requests::Label);
    ASSERT_EQ(reloaded.rowCount(), 2);
    EXPECT_EQ(reloaded.entry(0).recipient.label + reloaded.entry(1).recipient.label,
              "BakeryCheese");
    // The program ends with both dialogs open.
}

// As an attacker can put it into a copy of the wallet file.
TEST_F(Receive, ARequestToAStrangersAddressIsNotShown)
{
    start();
    receivePage = gotoPage("receive");
    ASSERT_TRUE(
        stored().addNewRequest({strangersAddress(), "Rent", 5, 0, "", "", false, "", 0, ""}));
    ASSERT_TRUE(walletModel()->getWallet()->EncryptWallet(SecureString("words")));
    find<QTableView>("recentRequestsView", receivePage)->selectRow(0);
    QApplication::clipboard()->clear();
    for (int i = 0; i < 2; ++i) expectBox("cannot spend what is paid");
    click(field("showRequestButton"));
    openMenu(0)->actions().first()->trigger();
    EXPECT_TRUE(openDialogs().isEmpty());
    EXPECT_EQ(copied(), "");
}

TEST_F(Receive, TheCodeIsSavedWhileTheLinkFits)
{
    start();
    ReceiveRequestDialog dialog;
    dialog.setModel(walletModel()->getOptionsModel());
    dialog.show();
    auto* const code = find<QRImageWidget>("lblQRCode", &dialog);
    const auto showLinkOf = [&](int length) {
        SendCoinsRecipient info;
        info.address = strangersAddress();
        info.message.fill('m', length - QString("kova:?message=").size() - info.address.size());
        dialog.setInfo(info);
    };
    const auto saveAs = [&](const QString& name) {
        expectDialog([=, this](QWidget* chooser) {
            find<QLineEdit>("fileNameEdit", chooser)->setText(path(name));
            static_cast<QDialog*>(chooser)->accept();
        });
    };

    showLinkOf(650);
    screenshot("request-longest", &dialog);
    saveAs("code");
    expectBox("was saved to " + path("code.png"));
    click(find("btnSaveAs", &dialog));
    EXPECT_EQ(QImage(path("code.png")).size(), QSize(256, 256));
    code->copyImage();
    EXPECT_EQ(QApplication::clipboard()->image(), QImage(path("code.png")));
    saveAs("other.unknown");
    expectBox("could not be saved");
    click(find("btnSaveAs", &dialog));

    showLinkOf(651);
    screenshot("request-too-long", &dialog);
    EXPECT_SAYS(code->text(), "The resulting URI is too long");
    EXPECT_FALSE(find("btnSaveAs", &dialog)->isEnabled());
    EXPECT_TRUE(code->exportImage().isNull());
}
}  // namespace
