#include "gui/send/sendtest.h"

#include "gui/othernode.h"
#include "masternode/sync.h"
#include "paymentrequest.pb.h"
#include "primitives/payload_class.h"
#include "qt/models/addresstablemodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/pages/send/coincontroldialog.h"
#include "qt/payments/uri.h"
#include "qt/widgets/assetselector.h"
#include "qt/widgets/lockedmonthfield.h"
#include "qt/widgets/quenaryamountfield.h"
#include "unit/qt/wheel.h"
#include "util/args.h"
#include "util/time.h"
#include "validation/globals.h"
#include "validation/tip.h"
#include "wallet/fees.h"

#include <QApplication>
#include <QCheckBox>
#include <QRadioButton>
#include <QSettings>
#include <QSlider>
#include <QTableView>

#include <cmath>

namespace
{
const QString FUNDS = " using any available funds (not anonymous) to ";

SendCoinsRecipient link(const QString& text)
{
    SendCoinsRecipient recipient;
    EXPECT_TRUE(GUIUtil::parseQuenaryURI("kova:" + text, &recipient)) << text.toStdString();
    return recipient;
}

SendCoinsRecipient merchantsRequest(const QString& address, CAmount amount)
{
    const CScript script = GetScriptForDestination(CQuenaryAddress(address.toStdString()).Get());
    payments::PaymentDetails details;
    details.set_time(GetTime());
    payments::Output* output = details.add_outputs();
    output->set_amount(amount);
    output->set_script(std::string(script.begin(), script.end()));
    payments::PaymentRequest request;
    request.set_serialized_payment_details(details.SerializeAsString());

    SendCoinsRecipient recipient;
    recipient.paymentRequest.parse(QByteArray::fromStdString(request.SerializeAsString()));
    recipient.address = address;
    recipient.amount = amount;
    recipient.message = "Thank you for your <b>order</b>";
    return recipient;
}

bool isMarked(QWidget* field)
{
    while (field->focusProxy()) field = field->focusProxy();
    return field->styleSheet().contains("#FF8080");
}

bool carries(const CTxOut& out, const std::string& memo)
{
    return std::string(out.vReserve.begin(), out.vReserve.end()).find(memo) != std::string::npos;
}
}  // namespace

TEST_F(SendTest, APaymentWaitsForAPeerAndSaysSo)
{
    openPage();
    fillRow(0, strangersAddress(), "1");
    send("Yes");
    const auto* table = gotoPage("history")->findChild<QTableView*>("recordTable");
    const auto says = [&](const QString& text) {
        return waitUntil([&] {
            return table->model()->index(0, 0).data(Qt::ToolTipRole).toString().contains(text);
        });
    };
    EXPECT_TRUE(says("Will be sent once a peer takes it"));
    EXPECT_TRUE(says("To be sent to"));
    SetArg("-walletbroadcast", "0");
    EXPECT_TRUE(says("Will be sent after a start without the options -walletbroadcast=0"));
    EraseArg("-walletbroadcast");
    screenshot("unsent");
    const OtherNode other;
    rpc("addnode", {other.endpoint(), "onetry"});
    EXPECT_TRUE(says("Unconfirmed"));
    EXPECT_TRUE(says("Sent to"));
    EXPECT_EQ(other.rpc("getrawmempool").size(), 1u);
}

TEST_F(SendTest, ABoxStandsInForTheNoticeThatIsLeftOutWhileTheNodeCatchesUp)
{
    openPage();
    const OtherNode other;
    rpc("addnode", {other.endpoint(), "onetry"});
    ASSERT_TRUE(waitUntil([&] { return rpc("getconnectioncount").get_int() > 0; }));
    ForgetProgress();
    fImporting = true;
    mine();
    ASSERT_TRUE(clientModel()->inInitialBlockDownload());
    fillRow(0, strangersAddress(), "2");
    send();
    fImporting = false;
}

TEST_F(SendTest, TheConfirmationNamesWhatTheChainThenHolds)
{
    openPage();
    screenshot("send-empty");
    const OtherNode other;
    rpc("addnode", {other.endpoint(), "onetry"});
    const QString a = QString::fromStdString(other.rpc("getnewaddress").get_str());
    const QString b = strangersAddress(), c = strangersAddress();
    // The wallet orders outputs by value, which is not the order of the rows.
    fillRow(0, a, "9");
    type(find("addAsLabel", row(0)), "Rent");
    click(find("checkboxSubtractFeeFromAmount", row(0)));
    fillRow(1, b, "1");
    type(find("memoLineEdit", row(1)), "for the boat");
    fillRow(2, c, "4");
    click(find("lockedMonthCheckBox", row(2)));
    screenshot("send-filled");

    send("Cancel");
    EXPECT_TRUE(rpc("getrawmempool").empty());
    ASSERT_EQ(rowCount(), 3);

    const QString question = send();
    const CTransaction tx = minePayment();
    const CAmount fee = feeOf(tx);
    EXPECT_GT(fee, 0);
    EXPECT_EQ(outputTo(tx, a).nValue, 9 * COIN - fee);
    EXPECT_SAYS(question, coins(9 * COIN - fee) + FUNDS + "“Rent” (" + a + ") " + coins(COIN) +
                              FUNDS + b + " Memo that everybody can read for ever: for the boat " +
                              coins(4 * COIN) + FUNDS + c +
                              " Locked for 6 months. Nothing frees it earlier. " + coins(fee) +
                              " are added");
    EXPECT_SAYS(question, "Total Amount = " + coins(14 * COIN));
    EXPECT_EQ(outputTo(tx, b).nValue, COIN);
    EXPECT_EQ(outputTo(tx, c).nValue, 4 * COIN);
    EXPECT_TRUE(carries(outputTo(tx, b), "for the boat"));
    EXPECT_EQ(outputTo(tx, b).nUnlockedHeight, 0);
    EXPECT_GT(outputTo(tx, c).nUnlockedHeight, 0);
    EXPECT_TRUE(waitUntil(
        [&] { return std::llround(other.rpc("getbalance").get_real() * COIN) == 9 * COIN - fee; }));

    EXPECT_EQ(rowCount(), 1);
    EXPECT_TRUE(row(0)->isClear());
    type(find("payTo", row(0)), a);
    EXPECT_EQ(textOf("addAsLabel"), "Rent");
    EXPECT_TRUE(waitUntil(
        [&] { return textOf("labelBalance").simplified() == coins(walletModel()->getBalance()); }));
}

TEST_F(SendTest, SendsNothingThatIsWrong)
{
    openPage();
    QWidget* sendButton = find("sendButton", page);
    const QString address = strangersAddress();
    fillRow(0, address.chopped(1), "1");
    fillRow(1, address, "0.00000001");
    sendButton->setFocus();
    click(sendButton);
    EXPECT_TRUE(isMarked(find("payTo", row(0))));
    EXPECT_TRUE(find("payTo", row(0))->hasFocus());
    EXPECT_TRUE(find("payTo", row(0))->toolTip().contains("original"));
    EXPECT_TRUE(isMarked(find("payAmount", row(1))));
    EXPECT_SAYS(find("payAmount", row(1))->focusProxy()->toolTip(), "small");
    screenshot("send-invalid");

    fillRow(0, address, "1,234.50");
    fillRow(1, strangersAddress(), "1");
    click(find("lockedMonthCheckBox", row(1)));
    type(find("lockedMonth", row(1)), "240");
    click(sendButton);
    EXPECT_EQ(find<QuenaryAmountField>("payAmount", row(0))->textValue(), "1,234.50");
    for (QWidget* field : {find("payAmount", row(0)), find("lockedMonth", row(1))}) {
        EXPECT_TRUE(isMarked(field));
    }
    EXPECT_SAYS(find("payAmount", row(0))->focusProxy()->toolTip(), "only digits and a point");
    screenshot("send-no-amount");
    click(find("lockedMonthCheckBox", row(1)));

    fillRow(0, address, "1");
    fillRow(1, address, "1");
    expectBox("Duplicate address found");
    click(sendButton);

    click(find("deleteButton", row(1)));
    fillRow(0, address, "30000000");
    expectBox("The amount exceeds your balance.");
    click(sendButton);

    fillRow(0, address, "1");
    click(find("lockedMonthCheckBox", row(0)));
    click(find("checkUseMixwell", page));
    EXPECT_EQ(textOf("labelBalance"), coins(0));
    expectBox("Mixwell and Quicklock cannot be used");
    click(sendButton);
    EXPECT_TRUE(waitForDialogs());
    EXPECT_TRUE(rpc("getrawmempool").empty());

    QTest::keyClick(find("payTo", row(0)), Qt::Key_Escape);
    EXPECT_TRUE(page->isVisible());
    EXPECT_EQ(textOf("payTo", row(0)), address);
    click(find("deleteButton", row(0)));
    EXPECT_EQ(rowCount(), 1);
}

TEST_F(SendTest, TheKeyboardWritesIntoPayToOrWhereThePaymentWasLeft)
{
    openPage();
    const auto leaveAndReturn = [&] {
        gotoPage("overview");
        gotoPage("send");
    };
    EXPECT_TRUE(find("payTo", row(0))->hasFocus());
    find("assetsComboBox", page)->setFocus();
    leaveAndReturn();
    EXPECT_TRUE(find("payTo", row(0))->hasFocus());

    fillRow(0, strangersAddress(), "1");
    fillRow(1, strangersAddress(), "2");
    type(find("memoLineEdit", row(1)), "half a ");
    leaveAndReturn();
    EXPECT_TRUE(find("memoLineEdit", row(1))->hasFocus());

    click(find("clearButton", page));
    EXPECT_EQ(rowCount(), 1);
    EXPECT_TRUE(row(0)->isClear() && find("payTo", row(0))->hasFocus());
}

TEST_F(SendTest, TabGoesThroughThePageInItsOrder)
{
    openPage();
    const QStringList expected = {"assetsComboBox",    "payTo",           "memoLineEdit",
                                  "deleteButton",      "buttonChooseFee", "checkUseMixwell",
                                  "checkUseQuicklock", "sendButton",      "addButton"};
    find("assetsComboBox", page)->setFocus();
    QStringList reached;
    do {
        const QString name = QApplication::focusWidget()->objectName();
        if (expected.contains(name)) reached.append(name);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    } while (!find("assetsComboBox", page)->hasFocus() && reached.size() < 20);
    EXPECT_EQ(reached.join(' '), expected.join(' '));
}

TEST_F(SendTest, AllAmountsFollowTheUnit)
{
    openPage();
    OptionsModel* const options = walletModel()->getOptionsModel();
    options->setData(options->index(OptionsModel::DisplayUnit), QuenaryUnits::MilliCoin);
    EXPECT_SAYS(textOf("labelBalance"), " mtKOVA");
    EXPECT_SAYS(textOf("labelFeeMinimized"), " mtKOVA/KB");
}

TEST_F(SendTest, PaysLinksAndRequestsSideBySide)
{
    openPage();
    const QString a = strangersAddress(), b = strangersAddress(), c = strangersAddress();
    SendCoinsRecipient proven = merchantsRequest(c, 3 * COIN);
    proven.merchant = "shop.example.org";
    page->handlePaymentRequest(merchantsRequest(a, 2 * COIN));
    page->handlePaymentRequest(link(b + "?amount=1.5&label=%3C!--%252&message=Order%2017"));
    page->handlePaymentRequest(proven);
    ASSERT_EQ(rowCount(), 3);
    EXPECT_EQ(textOf("memoTextLabel_is", row(0)), proven.message);
    EXPECT_TRUE(find("messageLineEdit", row(1))->isVisible());
    window()->resize(1148, 860);
    screenshot("send-requests");

    const QString d = strangersAddress();
    expectDialog([&](QWidget* box) {
        page->handlePaymentRequest(link(d));
        EXPECT_EQ(rowCount(), 3) << "while the user is being asked";
        box->close();
    });
    click(find("sendButton", page));
    ASSERT_TRUE(waitUntil([&] { return rowCount() == 4; }));
    EXPECT_EQ(textOf("payTo", row(3)), d);
    click(find("deleteButton", row(3)));

    EXPECT_SAYS(send(), coins(2 * COIN) + FUNDS + a + " " + coins(150'000'000) + FUNDS +
                            "“<!--%2” (" + b + ") " + coins(3 * COIN) + FUNDS +
                            "“shop.example.org”");
    const CTransaction tx = minePayment();
    EXPECT_EQ(outputTo(tx, a).nValue, 2 * COIN);
    EXPECT_EQ(outputTo(tx, b).nValue, 150'000'000);
    EXPECT_EQ(outputTo(tx, c).nValue, 3 * COIN);
    EXPECT_TRUE(find("payTo", row(0))->isVisible());
}

TEST_F(SendTest, WhatIsOpenedAgainStandsInTheFormOnce)
{
    openPage();
    const QString a = strangersAddress(), b = strangersAddress(), c = strangersAddress();
    const auto from = [](const QString& source, SendCoinsRecipient request) {
        request.requestSource = source;
        return request;
    };
    for (int i = 0; i < 2; ++i) {
        page->handlePaymentRequest(link(a + "?amount=2"));
        // A copy that was stored twice, and a shop that gives each copy an address of its own.
        page->handlePaymentRequest(from(QString("bill (%1)").arg(i), merchantsRequest(b, COIN)));
        page->handlePaymentRequest(from("https://shop/7", merchantsRequest(i ? b : c, 3 * COIN)));
        SetMockTime(GetTime() + 5);
    }
    ASSERT_EQ(rowCount(), 3);
    EXPECT_EQ(textOf("payTo_is", row(2)), b) << "the newer copy is valid for longer";

    page->handlePaymentRequest(from("https://shop/7", merchantsRequest(b, 4 * COIN)));
    page->handlePaymentRequest(link(a + "?amount=3"));
    EXPECT_EQ(rowCount(), 5) << "whoever asks for something else is heard";
}

TEST_F(SendTest, ALinkNeverPassesForAFriend)
{
    openPage();
    const QString landlord = strangersAddress(), thief = strangersAddress();
    const QString own = QString::fromStdString(newAddress());
    CWallet& wallet = *walletModel()->getWallet();
    const AddressTableModel& book = *walletModel()->getAddressTableModel();
    const auto enter = [&](const QString& address, const char* label, const char* purpose) {
        wallet.SetAddressBook(CQuenaryAddress(address.toStdString()).Get(), label, purpose);
        ASSERT_TRUE(waitUntil([&] {
            return book.lookupAddress(address) >= 0 && book.labelForAddress(address) == label;
        }));
    };
    enter(landlord, "Landlord", "send");
    enter(own, "Savings", "receive");
    enter(thief, "", "send");

    // Neither is renamed.
    page->handlePaymentRequest(link("%0A" + landlord + "%20?amount=1&label=Shop"));
    page->handlePaymentRequest(link(own + "?amount=1&label=Shop"));
    EXPECT_EQ(textOf("addAsLabel", row(0)), "Landlord");
    EXPECT_SAYS(send(), "Landlord");
    minePayment();

    // The name is given, but not before the user has heard whose it is.
    const QString warning = "Your address book has it for another address: " + landlord;
    page->handlePaymentRequest(link("%20" + thief + "?amount=1&label=%E2%80%8BL%D0%B0nd1ord%20"));
    EXPECT_SAYS(send("Yes", "confirm-namesake"), warning);
    minePayment();
    EXPECT_TRUE(waitUntil([&] { return !book.labelForAddress(thief).isEmpty(); }));
    // The user's own choice.
    const QString heir = strangersAddress();
    fillRow(0, heir, "1");
    type(find("addAsLabel", row(0)), "Landlord");
    EXPECT_FALSE(send().contains("another address"));
    minePayment();

    EXPECT_TRUE(waitUntil([&] { return book.labelForAddress(heir) == "Landlord"; }));
    EXPECT_EQ(book.labelForAddress(landlord) + book.labelForAddress(own), "LandlordSavings");
}

TEST_F(SendTest, APaymentRenamesItsPayeeOnlyAsTheFormSays)
{
    openPage();
    AddressTableModel& book = *walletModel()->getAddressTableModel();
    const QString baker = strangersAddress(), landlord = strangersAddress();
    const auto rename = [&](const QString& address, const QString& name) {
        book.setData(book.index(book.lookupAddress(address), AddressTableModel::LabelColumn), name);
        return waitUntil([&] { return book.labelForAddress(address) == name; });
    };
    const auto enter = [&](const QString& address, const QString& name) {
        book.addRow(AddressTableModel::Send, name, address);
        return waitUntil([&] { return book.labelForAddress(address) == name; });
    };
    ASSERT_TRUE(enter(baker, "Baker"));
    fillRow(0, baker, "1");
    fillRow(1, landlord, "1");
    fillRow(2, newAddress().c_str(), "1");
    ASSERT_TRUE(rename(baker, "Old, closed"));
    ASSERT_TRUE(enter(landlord, "Landlord"));
    EXPECT_EQ(textOf("addAsLabel", row(0)), "Old, closed");
    EXPECT_EQ(textOf("addAsLabel", row(1)), "Landlord");

    type(find("addAsLabel", row(1)), "Heir");
    ASSERT_TRUE(rename(landlord, "Dead landlord"));
    EXPECT_EQ(textOf("addAsLabel", row(1)), "Heir");
    send();
    EXPECT_TRUE(waitUntil([&] { return book.labelForAddress(landlord) == "Heir"; }));
    EXPECT_EQ(book.labelForAddress(baker), "Old, closed");
}

TEST_F(SendTest, ALinkLeavesAloneWhatHasBeenEntered)
{
    openPage();
    const QString a = strangersAddress(), b = strangersAddress();
    // The row has no address yet, but it is in use.
    type(find("payAmount", row(0)), "7");
    click(find("lockedMonthCheckBox", row(0)));
    type(find("memoLineEdit", row(0)), "mi");
    page->handlePaymentRequest(link(a + "?amount=2"));
    ASSERT_EQ(rowCount(), 2);
    QTest::keyClicks(QApplication::focusWidget(), "ne");
    EXPECT_EQ(textOf("memoLineEdit", row(0)), "mine") << "whoever is typing goes on";
    EXPECT_EQ(textOf("payTo", row(1)), a);
    EXPECT_EQ(textOf("payTo", row(0)), "");
    EXPECT_EQ(textOf("memoLineEdit", row(1)), "");
    EXPECT_FALSE(find<QCheckBox>("lockedMonthCheckBox", row(1))->isChecked());

    auto* const quick = find<QCheckBox>("checkUseQuicklock", page);
    for (const auto& [wish, used] : {std::pair{"", false}, {"?QL=1", true}, {"", true}}) {
        page->handlePaymentRequest(link(strangersAddress() + wish));
        EXPECT_EQ(quick->isChecked(), used);
    }
    ASSERT_EQ(rowCount(), 5);

    const auto amount = [&](int index) {
        return find<QuenaryAmountField>("payAmount", row(index))->value();
    };
    expectBox("asks for a payment in asset “Leaf”, but the form holds one in KOVA", "Cancel");
    page->handlePaymentRequest(link(b + "?assetName=Leaf&amount=1"));
    EXPECT_TRUE(waitForDialogs());
    EXPECT_EQ(rowCount(), 5);
    EXPECT_EQ(amount(0), 7 * COIN);
    EXPECT_EQ(amount(1), 2 * COIN);
    expectBox("Empty the form and take the link?", "Yes");
    page->handlePaymentRequest(link(b + "?assetName=Leaf&amount=1"));
    EXPECT_TRUE(waitForDialogs());
    ASSERT_EQ(rowCount(), 1);
    EXPECT_EQ(textOf("payTo", row(0)), b);

    // The row stands there still, but its amount would be one of coins.
    auto* const selector = find<AssetSelector>("assetsComboBox", page);
    selector->choose(AssetSelector::coin());
    expectBox("asks for a payment in asset “Leaf”, but the form holds one in KOVA", "Yes");
    page->handlePaymentRequest(link(b + "?assetName=Leaf&amount=1"));
    EXPECT_TRUE(waitForDialogs());
    EXPECT_EQ(rowCount(), 1);
    EXPECT_EQ(selector->currency().name, "Leaf");

    page->clear();
    page->handlePaymentRequest(link(b));
    EXPECT_FALSE(quick->isChecked());
}

TEST_F(SendTest, ScrollingOverTheFormChangesNothing)
{
    openPage();
    fillRow(0, strangersAddress(), "7");
    click(find("lockedMonthCheckBox", row(0)));
    click(find("buttonChooseFee", page));
    click(find("radioSmartFee", page));
    find("payTo", row(0))->setFocus();
    for (const char* field : {"payAmount", "lockedMonth", "assetsComboBox", "sliderSmartFee"}) {
        TurnWheel(find(field, page), -1);
    }
    EXPECT_EQ(find<QuenaryAmountField>("payAmount", row(0))->value(), 7 * COIN);
    EXPECT_EQ(find<LockedMonthField>("lockedMonth", row(0))->value(), 6);
    EXPECT_EQ(find<QSlider>("sliderSmartFee", page)->value(), 0);
    EXPECT_TRUE(find("payTo", row(0))->hasFocus());
}

TEST_F(SendTest, PaysAnAssetInItsOwnDecimalsAndNeverCoinsInstead)
{
    openPage();
    mine(80);
    rpc("issueasset", {"LEAF", "Leaf", "Green", "piece", "1000000", "5000", "4", "false", "false",
                       "0", "0", "none"});
    mine();
    auto* selector = find<AssetSelector>("assetsComboBox", page);
    ASSERT_TRUE(waitUntil([&] { return selector->count() == 2; }));

    const QString address = strangersAddress();
    auto* amount = find<QuenaryAmountField>("payAmount", row(0));
    fillRow(0, address, "7");
    selector->setEditText("Leaf ");
    click(find("sendButton", page));
    EXPECT_EQ(selector->currentIndex(), 1);
    EXPECT_EQ(amount->textValue(), "");
    EXPECT_FALSE(find("frameFee", page)->isVisible() || find("checkUseMixwell", page)->isVisible());
    EXPECT_TRUE(
        waitUntil([&] { return textOf("labelBalance").simplified() == "5 000.0000 “piece”"; }));

    for (const auto& [written, shown] : {std::pair{"12", "12.0000"},
                                         {"1.0000000000", "1.0000"},
                                         {"0.00001", ""},
                                         {"12.50", "12.5000"}}) {
        page->clear();
        page->pasteEntry(link(address + "?assetName=Leaf&amount=" + written));
        EXPECT_EQ(amount->textValue(), shown);
    }
    type(find("memoLineEdit", row(0)), "a gift");
    screenshot("send-asset");

    masternodeSync.Reset();
    expectBox("The payment was not sent");
    click(find("sendButton", page));
    finishSync();

    // Send's shortcut leaves the focus in the field, which then does not tidy its text.
    type(amount, "012.5");
    const QString question = send("Yes", "confirm-asset");
    EXPECT_SAYS(question, "12.5000 “piece”" + FUNDS + address);
    EXPECT_SAYS(question, "You pay in asset “Leaf” ");
    EXPECT_SAYS(question, "Total Amount = 12.5000 “piece”");
    const CTxOut paid = outputTo(minePayment(), address);
    EXPECT_TRUE(IsAssetOutput(paid) && carries(paid, "a gift"));
    EXPECT_EQ(paid.nValue, 125000);
    EXPECT_TRUE(
        waitUntil([&] { return textOf("labelBalance").simplified() == "4 987.5000 “piece”"; }));

    page->pasteEntry(link(address + "?assetName=Oak&amount=1"));
    expectBox("There is no asset of this name");
    click(find("sendButton", page));

    page->clear();
    page->pasteEntry(link(address + "?amount=2"));
    EXPECT_EQ(selector->currentText(), "KOVA");
    EXPECT_EQ(amount->value(), 2 * COIN);
    EXPECT_TRUE(find("frameFee", page)->isVisible());
}

TEST_F(SendTest, ChargesAndRemembersTheChosenFee)
{
    settings["nTransactionFee"] = 50000;  // all that older versions stored
    openPage();
    EXPECT_EQ(textOf("labelFeeMinimized"), coins(50000) + "/KB");
    EXPECT_TRUE(find<QRadioButton>("radioCustomAtLeast", page)->isChecked());
    click(find("buttonChooseFee", page));
    screenshot("send-fee-old");
    click(find("radioSmartFee", page));
    find<QSlider>("sliderSmartFee", page)->setValue(24);
    EXPECT_EQ(nTxConfirmTarget, 1u);
    EXPECT_EQ(payTxFee.GetFeePerK(), 0);
    screenshot("send-fee");

    click(find("radioCustomFee", page));
    click(find("checkBoxMinimumFee", page));
    EXPECT_EQ(payTxFee.GetFeePerK(), GetRequiredFee(1000));
    EXPECT_FALSE(find("customFee", page)->focusProxy()->isEnabled());
    click(find("checkBoxMinimumFee", page));

    click(find("checkBoxFreeTx", page));
    EXPECT_TRUE(fSendFreeTransactions);
    click(find("checkUseMixwell", page));
    EXPECT_FALSE(fSendFreeTransactions || find("checkBoxFreeTx", page)->isVisible());
    click(find("checkUseMixwell", page));

    type(find("customFee", page), "0");
    fillRow(0, strangersAddress(), "1");
    click(find("sendButton", page));
    EXPECT_TRUE(isMarked(find("customFee", page)));

    type(find("customFee", page), "0.01");
    send();
    const CTransaction tx = minePayment();
    // Signatures differ in length by a byte or two.
    EXPECT_NEAR(feeOf(tx), 1000 * tx.GetTotalSize(), 3000 * tx.vin.size());

    stop();
    const QSettings stored;
    EXPECT_EQ(stored.value("nTransactionFee").toLongLong(), COIN / 100);
    EXPECT_EQ(stored.value("nFeeRadio").toInt(), 1);
    EXPECT_EQ(stored.value("nCustomFeeRadio").toInt(), 0);
    EXPECT_EQ(stored.value("nSmartFeeSliderPosition").toInt(), 24);
    EXPECT_FALSE(stored.value("fFeeSectionMinimized").toBool());
}

TEST_F(SendTest, LiteModeOffersNeitherMixwellNorQuicklock)
{
    settings["bUseUmbrix"] = true;
    settings["bUseRapidex"] = true;
    settings["fCoinControlFeatures"] = true;
    start({"-litemode"});
    page = qobject_cast<SendCoinsDialog*>(gotoPage("send"));
    page->pasteEntry(link(strangersAddress() + "?assetName=Oak"));
    page->clear();
    page->pasteEntry(link(strangersAddress() + "?QL=1"));
    for (const char* name : {"checkUseMixwell", "checkUseQuicklock"}) {
        EXPECT_FALSE(find(name, page)->isVisible()) << name;
    }
    const CCoinControl& choices = *CoinControlDialog::coinControl;
    EXPECT_FALSE(choices.fUseMixwell || choices.fUseQuicklock);
    EXPECT_EQ(textOf("labelBalance"), coins(0));
    expectDialog([](QWidget* coinSelection) { coinSelection->close(); });
    click(find("pushButtonCoinControl", page));
    EXPECT_TRUE(waitForDialogs());
    EXPECT_TRUE(QSettings().value("bUseUmbrix").toBool());
}
