#include "gui/payloads/payloadtest.h"

#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "mempool/txmempool.h"
#include "qt/models/walletmodel.h"
#include "qt/util/units.h"
#include "qt/widgets/customslider.h"
#include "qt/window/quenarygui.h"
#include "validation/globals.h"
#include "wallet/wallet.h"

#include <QAbstractButton>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QScrollArea>
#include <QScrollBar>
#include <QTabBar>
#include <QTabWidget>
#include <QTest>

#include <algorithm>

namespace
{
class Forms : public PayloadPages
{
protected:
    const Fields gold = {{"assetsNameEdit", "Gold"},       {"assetsShortNameEdit", "GLD"},
                         {"assetsUnitEdit", "gram"},       {"totalAssetsEdit", "1000000"},
                         {"firstAssetsEdit", "500000.25"}, {"decimalEdit", "4"},
                         {"assetsDescEdit", "Bars"},       {"commentsEdit", " first "}};
    const Fields notes = {{"applicationNameEdit", "Notes"},
                          {"devNameEdit", "Example Ltd"},
                          {"urlEdit", "https://example.org"},
                          {"logoURLEdit", "https://example.org/logo.png"},
                          {"coverURLEdit", "http://example.org/cover.png"},
                          {"applicationDescEdit", "Keeps notes"}};

    static QString ideographs(int count) { return QString(count, QChar(0x91d1)); }

    void picture(const QString& name)
    {
        screenshot(name);
        for (const QScrollArea* area : page->findChildren<QScrollArea*>()) {
            EXPECT_FALSE(area->verticalScrollBar()->isVisible()) << name.toStdString();
            EXPECT_FALSE(area->horizontalScrollBar()->isVisible()) << name.toStdString();
        }
    }
    bool offers(const QString& comboBox, const QString& name)
    {
        return find<QComboBox>(comboBox, page)->findText(name) >= 0;
    }
    QString addableHint()
    {
        return find<QLineEdit>("totalAssetsEdit", page)->placeholderText().remove(QChar(0x2009));
    }
};

TEST_F(Forms, IssueAddAndPutAsTheCommandsDo)
{
    startWithCoins();
    open("candy");
    picture("put-empty");
    open("assets");
    picture("issue-empty");
    fill(gold);
    click(find("destroyedCheckBox", page));
    click(find("distributeCheckBox", page));
    fill({{"expireLineEdit", "2"}});
    find<CustomSlider>("assetsCandyRatioSlider", page)->setValue(35);
    EXPECT_EQ(textOf("candyTotalValueLabel"), "35000.0000 “gram”");
    expectBox("Assets name is available.");
    press("detectExistButton");
    picture("issue-filled");

    expectQuestion("The candy can be claimed for 2 months.", "Cancel");
    press("distributeButton");
    EXPECT_EQ(mempool.size(), 0u);
    expectQuestion(
        "Put candy max 5 times,current can put 5 times.Distribute assets need to consume "
        "500.00000000 tKOVA, are you sure to distribute? 35000.0000 “gram” are given away as "
        "candy.\n\n"
        "Asset: Gold\nTotal: 1000000.0000 “gram”\nIssued now: 500000.2500 “gram”\n");
    expectBox("Assets distribute success!");
    press("distributeButton");
    EXPECT_EQ(textOf("assetsNameEdit"), "");
    EXPECT_FALSE(find("expireLineEdit", page)->isEnabled());
    expectSameAsCommand("issueasset", {"GLD", "Gold", "Bars", "gram", "1000000", "500000.25", "4",
                                       "true", "true", "35000", "2", "first"});
    mine();
    const std::string id = rpc("getassetlist")["assetList"][0].get_str();
    fundAdmin(id);

    choose("distributeComboBox", 1);
    ASSERT_TRUE(waitUntil([&] { return offers("assetsNameComboBox", "Gold"); }));
    fill({{"assetsNameComboBox", "gold"}});
    EXPECT_EQ(addableHint(), "Current can add:499999.7500 “gram”");
    picture("add-empty");
    fill({{"totalAssetsEdit", "999.75"}, {"commentsEdit", "more"}});
    picture("add-filled");
    expectQuestion(
        "you are going to add:999.7500 “gram”,are you sure you wish to add distribute?\n\n"
        "Asset: Gold\n");
    expectBox("Add assets distribute success!");
    press("distributeButton");
    EXPECT_EQ(addableHint(), "Current can add:499000.0000 “gram”");
    expectSameAsCommand("addissueasset", {id, "999.75", "more"});
    mine();

    open("candy");
    fill({{"expireLineEdit", "3"}, {"commentTextEdit", "\n sweet "}});
    find<CustomSlider>("candyRatioSlider", page)->setValue(100);
    EXPECT_EQ(textOf("candyValueLabel"), "100000.0000 “gram”");
    picture("put-filled");
    expectQuestion(
        "current can put 4 times.Current distribute assets:466000.0000 “gram”,you are going put "
        "candy:100000.0000 “gram”,are you sure you wish to put candy?\n\n"
        "Asset: Gold\nTo be claimed within: 3 months\n");
    expectBox("Put Candy success!");
    press("okButton");
    EXPECT_EQ(textOf("candyValueLabel"), "20000.0000 “gram”");
    expectSameAsCommand("putcandy", {id, "100000", "3", "sweet"});
    open("assets", 1);
    screenshot("issue-records");
}

TEST_F(Forms, TabGoesThroughThemAsTheyStandOnThePage)
{
    startWithCoins();  // until then a layer lies above the pages, and Tab stays in it
    const std::pair<const char*, const char*> pages[] = {
        {"assets",
         "distributeComboBox assetsNameEdit detectExistButton assetsShortNameEdit assetsUnitEdit "
         "totalAssetsEdit firstAssetsEdit decimalEdit assetsDescEdit commentsEdit "
         "destroyedCheckBox distributeCheckBox distributeButton"},
        {"applications",
         "applicationNameEdit detectExistButton devTypeComboBox devNameEdit urlEdit logoURLEdit "
         "coverURLEdit applicationDescEdit registerButton"},
        {"candy", "assetsComboBox expireLineEdit candyRatioSlider commentTextEdit okButton"}};
    for (const auto& [name, fields] : pages) {
        open(name);
        QStringList passed;
        find<QTabWidget>("tabWidget", page)->tabBar()->setFocus();
        for (int i = 0; i <= QString(fields).count(' '); ++i) {
            QTest::keyClick(window()->focusWidget(), Qt::Key_Tab);
            passed << window()->focusWidget()->objectName();
        }
        EXPECT_EQ(passed.join(' '), fields);
    }
}

TEST_F(Forms, RegisterAsTheCommandDoes)
{
    startWithCoins();
    open("applications");
    picture("register-empty");
    fill(notes);
    expectBox("Application name is available!");
    press("detectExistButton");
    picture("register-filled");
    expectQuestion(
        "Register applications need to consume 500.00000000 tKOVA, are you sure to register?\n\n"
        "Application: Notes\n");
    expectBox("Application register success!");
    press("registerButton");
    expectSameAsCommand("registerapp",
                        {"Notes", "Keeps notes", "1", "Example Ltd", "https://example.org",
                         "https://example.org/logo.png", "http://example.org/cover.png"});
    mine();

    // What the hidden fields hold is no part of a person's application.
    fill(notes);
    choose("devTypeComboBox", 1);
    fill({{"applicationNameEdit", "Diary"}, {"devNameEdit", "Grace"}});
    picture("register-personal");
    expectQuestion("are you sure to register?");
    expectBox("Application register success!");
    press("registerButton");
    EXPECT_TRUE(find("urlEdit", page)->isVisible());
    EXPECT_EQ(textOf("urlEdit"), "");
    expectSameAsCommand("registerapp", {"Diary", "Keeps notes", "2", "Grace"});
    open("applications", 1);
    screenshot("register-records");
}

TEST_F(Forms, RefuseAnIssueOrRegistrationThatIsWrong)
{
    start();
    open("assets");
    expectRefusals("distributeButton", gold, {{{}, "Nothing was sent", ""}});
    mine(20);
    finishSync();
    expectRefusals("distributeButton", gold, {{{}, "the assets need to consume 500.01", ""}});
    open("applications");
    expectRefusals("registerButton", notes, {{{}, "applications need to consume 500.01", ""}});
    mine(110);
    issue("Wheat", "kg");
    rpc("registerapp", {"Diary", "Keeps days", "2", "Grace"});

    expectRefusals(
        "registerButton", notes,
        {{{{"applicationNameEdit", "Kova"}}, "name is internal reserved", "applicationNameEdit"},
         {{{"applicationNameEdit", ideographs(17)}}, "name input too long", "applicationNameEdit"},
         {{{"applicationNameEdit", "dIARY"}}, "Application name existed!", "applicationNameEdit"},
         {{{"devNameEdit", "kovad"}}, "Company name is internal reserved", "devNameEdit"},
         {{{"urlEdit", "kova.example"}}, "begins with http:// or https://", "urlEdit"},
         {{{"logoURLEdit", "http://" + ideographs(98)}}, "logo URL input too long", "logoURLEdit"},
         {{{"coverURLEdit", "http://闪锁"}}, "cover URL is internal reserved", "coverURLEdit"},
         {{{"applicationDescEdit", "  "}}, "", "applicationDescEdit"}});

    open("assets");
    click(find("distributeCheckBox", page));
    Fields sound = gold;
    sound.emplace_back("expireLineEdit", "1");
    expectRefusals(
        "distributeButton", sound,
        {{{{"assetsUnitEdit", ""}}, "", "assetsUnitEdit"},
         {{{"expireLineEdit", "0"}}, "", "expireLineEdit"},
         {{{"assetsNameEdit", "K0va"}}, "Asset name is internal reserved", ""},
         {{{"assetsNameEdit", ideographs(7)}}, "Asset name input too long", ""},
         {{{"assetsNameEdit", "wheat"}}, "Existent asset name", ""},
         {{{"assetsShortNameEdit", "sWheat"}}, "Existent asset short name", ""},
         {{{"assetsDescEdit", ideographs(101)}}, "Asset description input too long", ""},
         {{{"assetsUnitEdit", "rmb"}}, "Asset unit is internal reserved", ""},
         {{{"totalAssetsEdit", "99.9999"}}, "Invalid asset total amount", "totalAssetsEdit"},
         {{{"totalAssetsEdit", "1000.00001"}}, "not matched decimal", "decimalEdit"},
         {{{"firstAssetsEdit", "1000000.0001"}}, "First issue amount exceed total amount", ""},
         {{{"firstAssetsEdit", "19999"}}, "Candy amount exceed first issue amount", ""},
         {{{"firstAssetsEdit", "20099.9999"}}, "Invalid first actual amount (min: 100)", ""},
         {{{"commentsEdit", ideographs(167)}}, "Remark input too long", "commentsEdit"}});
    expectRefusals("detectExistButton", {},
                   {{{{"assetsNameEdit", "Wheat"}}, "Assets name existed!", "assetsNameEdit"}});
    screenshot("issue-marked");

    fill({{"totalAssetsEdit", "1000"}});
    QLineEdit* const total = find<QLineEdit>("totalAssetsEdit", page);
    QApplication::clipboard()->setText("2,000,000");
    QTest::keyClick(total, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(total, Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(total->text(), "1000");
    EXPECT_EQ(total->styleSheet(), "background:#FF8080");
    fill({{"totalAssetsEdit", "2000"}});
    EXPECT_EQ(total->styleSheet(), "");
}

TEST_F(Forms, RefuseAnAdditionOrPutThatIsWrong)
{
    startWithCoins();
    // Its unit would be markup, and a place holder.
    const std::string id = issue("Wheat", "<br>%4&");
    open("assets");
    choose("distributeComboBox", 1);
    const Fields addition = {
        {"assetsNameComboBox", "Wheat"}, {"totalAssetsEdit", "20000"}, {"commentsEdit", ""}};
    expectRefusals(
        "distributeButton", addition,
        {{{{"assetsNameComboBox", ""}}, "Please select asset name", ""},
         {{{"assetsNameComboBox", "Barley"}}, "Invalid asset name", ""},
         {{{"totalAssetsEdit", "0"}}, "cannot be 0", ""},
         {{{"totalAssetsEdit", "1.00001"}}, "not matched decimal", "totalAssetsEdit"},
         {{{"totalAssetsEdit", "20000.0001"}}, ".0000 “<br>%4&”,asset can not be", ""},
         {{{"commentsEdit", ideographs(200)}}, "Remark input too long", "commentsEdit"}});
    rpc("addissueasset", {id, "20000"});
    fill({{"assetsNameComboBox", ""}});
    expectRefusals("distributeButton", addition,
                   {{{}, "All the assets have been distributed", ""}});
    EXPECT_EQ(addableHint(), "");
    mine();

    open("candy");
    ASSERT_TRUE(waitUntil([&] { return offers("assetsComboBox", "Wheat"); }));
    const Fields put = {
        {"assetsComboBox", " Wheat "}, {"expireLineEdit", "1"}, {"commentTextEdit", ""}};
    expectRefusals("okButton", put,
                   {{{{"assetsComboBox", "Barley"}}, "Invalid asset name", ""},
                    {{{"expireLineEdit", ""}}, "Invalid candy expired (min: 1, max: 3)", ""},
                    {{{"commentTextEdit", ideographs(300)}}, "Invalid remarks", ""}});
    fill({{"commentTextEdit", QString(501, 'x')}});
    expectBox("Remark maximum 500 character.");
    press("okButton");

    // A name that is no asset's shows no other asset's amount.
    fill({{"assetsComboBox", "Whea"}});
    find<CustomSlider>("candyRatioSlider", page)->setValue(50);
    EXPECT_EQ(textOf("candyValueLabel"), "");

    for (int i = 0; i < 4; ++i) {
        rpc("putcandy", {id, "100", "1"});
        mine();
    }
    fill(put);
    expectQuestion(
        "can put 1 times.Current distribute assets:99600.0000 “<br>%4&”,you are going put "
        "candy:5000.0000 “<br>%4&”,are");
    expectBox("Put Candy success!");
    press("okButton");
    EXPECT_FALSE(offers("assetsComboBox", "Wheat"));
    expectRefusals("okButton", put, {{{}, "Put candy times used up", ""}});
}

TEST_F(Forms, CheckAgainAfterTheQuestion)
{
    // The burn falls for the first time in block 132.
    heights.protocolV2 = 132 - 17280;
    startWithCoins();
    const CAmount lower = GetCancelledAmount(132);
    ASSERT_LT(lower, GetCancelledAmount(131));
    open("assets");
    fill(gold);
    expectQuestion("consume 500.00000000 tKOVA");
    expectQuestion("consume " + QuenaryUnits::formatWithUnit(QuenaryUnits::Coin, lower));
    expectBox("Assets distribute success!");
    press("distributeButton");
    EXPECT_TRUE(std::ranges::any_of(waitingTransaction().vout,
                                    [&](const CTxOut& out) { return out.nValue == lower; }));
    mine();

    open("applications");
    fill(notes);
    expectDialog([&](QWidget* question) {
        rpc("registerapp", {"Notes", "Was quicker", "2", "Grace"});
        expectBox("Application name existed!");
        question->findChildren<QAbstractButton*>().first()->click();
    });
    press("registerButton");
    EXPECT_EQ(mempool.size(), 1u);
}

TEST_F(Forms, LeaveAnEncryptedWalletAsLockedAsItWas)
{
    startWithCoins({"-keypool=50"});
    mine(60);
    const std::string id = issue("Wheat", "kg");
    encryptWallet();

    open("applications");
    expectRefusals("registerButton", {}, {{{}, "", "applicationNameEdit"}});
    open("candy");
    ASSERT_TRUE(waitUntil([&] { return offers("assetsComboBox", "Wheat"); }));
    expectRefusals("okButton", {}, {{{}, "Invalid candy expired", ""}});

    for (const auto status : {WalletModel::Locked, WalletModel::UnlockedForMixingOnly}) {
        if (status != WalletModel::Locked) walletModel()->setWalletLocked(false, PASSPHRASE, true);
        const QString name = QString("Name%1").arg(status);
        const auto exercise = [&](const QString& button) {
            SCOPED_TRACE(page->objectName().toStdString());
            expectBox("are you sure", "Cancel");
            press(button);
            expectBox("are you sure", "Yes");
            expectDialog([](QWidget* passphrase) { passphrase->close(); });
            press(button);
            EXPECT_EQ(walletModel()->getEncryptionStatus(), status);
            EXPECT_EQ(mempool.size(), 0u);
            expectDialog([&](QWidget* question) {
                EXPECT_EQ(walletModel()->getEncryptionStatus(), status);
                question->findChildren<QAbstractButton*>().first()->click();
            });
            expectPassphrase();
            expectBox("success!");
            press(button);
            EXPECT_EQ(walletModel()->getEncryptionStatus(), status);
            EXPECT_EQ(mempool.size(), 1u);
            mine();
        };
        open("assets");
        choose("distributeComboBox", 0);
        fill(gold);
        fill({{"assetsNameEdit", name}, {"assetsShortNameEdit", name}});
        exercise("distributeButton");
        open("applications");
        fill(notes);
        fill({{"applicationNameEdit", name}});
        exercise("registerButton");
        open("candy");
        fill({{"assetsComboBox", "Wheat"}, {"expireLineEdit", "1"}});
        exercise("okButton");
    }

    // An unlock that ends while the question is open is asked for again.
    walletModel()->setWalletLocked(false, PASSPHRASE);
    fundAdmin(id);
    open("assets");
    choose("distributeComboBox", 1);
    fill({{"assetsNameComboBox", "Wheat"}, {"totalAssetsEdit", "1"}});
    expectDialog([&](QWidget* question) {
        rpc("walletlock");
        question->findChildren<QAbstractButton*>().first()->click();
    });
    expectPassphrase();
    expectBox("Add assets distribute success!");
    press("distributeButton");
    EXPECT_EQ(walletModel()->getEncryptionStatus(), WalletModel::Locked);
}
}  // namespace
