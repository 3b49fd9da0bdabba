#include "gui/payloads/payloadtest.h"

#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "mempool/txmempool.h"
#include "qt/models/history/updatetransaction.h"
#include "qt/models/walletmodel.h"
#include "qt/util/units.h"
#include "qt/widgets/customslider.h"
#include "qt/window/quenarygui.h"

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
    expectBox("The asset name is available.");
    press("detectExistButton");
    picture("issue-filled");

    expectQuestion("The candy can be claimed for 2 months.", "Cancel");
    press("distributeButton");
    EXPECT_EQ(mempool.size(), 0u);
    expectQuestion(
        "Candy can be given 5 times at most; times left: 5. Issuing an asset costs "
        "500.00000000 tKOVA. Are you sure you want to issue it? 35000.0000 “gram” are given as "
        "candy.\n\nAsset: Gold\nTotal amount: 1000000.0000 “gram”\nFirst issue: 500000.2500 "
        "“gram”\n");
    expectBox(SENT);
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
    EXPECT_EQ(addableHint(), "Up to 499999.7500 “gram” can be added");
    picture("add-empty");
    fill({{"totalAssetsEdit", "999.75"}, {"commentsEdit", "more"}});
    picture("add-filled");
    expectQuestion(
        "You are going to add 999.7500 “gram”. Are you sure you want to issue them?\n\n"
        "Asset: Gold\n");
    expectBox(SENT);
    press("distributeButton");
    EXPECT_EQ(addableHint(), "Up to 499000.0000 “gram” can be added");
    expectSameAsCommand("addissueasset", {id, "999.75", "more"});
    mine();

    open("candy");
    fill({{"expireLineEdit", "3"}, {"commentTextEdit", "\n sweet "}});
    find<CustomSlider>("candyRatioSlider", page)->setValue(100);
    EXPECT_EQ(textOf("candyValueLabel"), "100000.0000 “gram”");
    picture("put-filled");
    expectQuestion(
        "Asset: Gold\nCandy: 100000.0000 “gram”\nAvailable: 466000.0000 “gram”\n"
        "To be claimed within: 3 months\nTimes left, this one included: 4 of 5\n");
    expectBox(SENT);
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
    expectBox("The application name is available.");
    press("detectExistButton");
    picture("register-filled");
    expectQuestion(
        "Registering an application costs 500.00000000 tKOVA. Are you sure you want to register "
        "it?\n\n"
        "Application: Notes\n");
    expectBox(SENT);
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
    expectQuestion("Are you sure you want to register it?");
    expectBox(SENT);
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
    expectRefusals("distributeButton", gold, {{{}, "issuing an asset costs 500.01", ""}});
    open("applications");
    expectRefusals("registerButton", notes, {{{}, "registering an application costs 500.01", ""}});
    mine(110);
    issue("Wheat", "kg");
    rpc("registerapp", {"Diary", "Keeps days", "2", "Grace"});

    expectRefusals(
        "registerButton", notes,
        {{{{"applicationNameEdit", "Kova"}}, "name is reserved", "applicationNameEdit"},
         {{{"applicationNameEdit", ideographs(17)}}, "name is too long", "applicationNameEdit"},
         {{{"applicationNameEdit", "dIARY"}}, "already taken", "applicationNameEdit"},
         {{{"devNameEdit", "kovad"}}, "The company name is reserved", "devNameEdit"},
         {{{"urlEdit", "kova.example"}}, "begins with http:// or https://", "urlEdit"},
         {{{"logoURLEdit", "http://" + ideographs(98)}}, "logo URL is too long", "logoURLEdit"},
         {{{"coverURLEdit", "http://闪锁"}}, "cover URL is reserved", "coverURLEdit"},
         {{{"applicationDescEdit", "  "}}, "", "applicationDescEdit"}});

    open("assets");
    click(find("distributeCheckBox", page));
    Fields sound = gold;
    sound.emplace_back("expireLineEdit", "1");
    expectRefusals(
        "distributeButton", sound,
        {{{{"assetsUnitEdit", ""}}, "", "assetsUnitEdit"},
         {{{"expireLineEdit", "23"}}, "for 1 to 3 months", "expireLineEdit"},
         {{{"assetsNameEdit", "Kova"}}, "The asset name is reserved", ""},
         {{{"assetsNameEdit", ideographs(7)}}, "The asset name is too long", ""},
         {{{"assetsNameEdit", "wheat"}}, "The asset name is already taken", ""},
         {{{"assetsShortNameEdit", "sWheat"}}, "The short name is already taken", ""},
         {{{"assetsDescEdit", ideographs(101)}}, "The description is too long", ""},
         {{{"assetsUnitEdit", "rmb"}}, "The unit is reserved", ""},
         {{{"decimalEdit", "4,5"}}, "number of decimals", "decimalEdit"},
         {{{"totalAssetsEdit", "1,000"}}, "only digits and a point", "totalAssetsEdit"},
         {{{"totalAssetsEdit", "99.9999"}}, "must be at least 100", "totalAssetsEdit"},
         {{{"firstAssetsEdit", "1000000.0001"}}, "The first issue exceeds the total", ""},
         {{{"firstAssetsEdit", "19999"}}, "The candy exceeds the first issue", ""},
         {{{"firstAssetsEdit", "20099.9999"}}, "at least 100 units must remain", ""},
         {{{"commentsEdit", ideographs(167)}}, "The memo is too long", "commentsEdit"}});
    expectRefusals(
        "distributeButton", sound,
        {{{{"totalAssetsEdit", "1000.00001"}}, "match the number of decimals", "decimalEdit"}});
    EXPECT_EQ(find("decimalEdit", page)->styleSheet(), "") << "once the total fits them";
    expectRefusals(
        "detectExistButton", {},
        {{{{"assetsNameEdit", "Wheat"}}, "The asset name is already taken", "assetsNameEdit"}});
    screenshot("issue-marked");

    fill({{"totalAssetsEdit", "1000"}});
    QLineEdit* const total = find<QLineEdit>("totalAssetsEdit", page);
    QApplication::clipboard()->setText("2,000,000");
    QTest::keyClick(total, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(total, Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(total->text(), "2,000,000");
    EXPECT_EQ(total->styleSheet(), "background:#FF8080");
    for (const auto& [typed, shown] : {std::pair("100.000", "100.0000"), {"100", "100"}}) {
        fill({{"totalAssetsEdit", typed}});
        EXPECT_EQ(total->styleSheet(), "");
        QTest::keyClick(total, Qt::Key_Return);
        EXPECT_EQ(total->text(), shown);
    }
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
        {{{{"assetsNameComboBox", ""}}, "Please select an asset", ""},
         {{{"assetsNameComboBox", "Barley"}}, "There is no asset of this name", ""},
         {{{"totalAssetsEdit", "0"}}, "cannot be 0", ""},
         {{{"totalAssetsEdit", "1.00001"}}, "match the number of decimals", "totalAssetsEdit"},
         {{{"totalAssetsEdit", "20000.0001"}}, ".0000 “<br>%4&” can be added", ""},
         {{{"commentsEdit", ideographs(200)}}, "The memo is too long", "commentsEdit"}});
    rpc("addissueasset", {id, "20000"});
    fill({{"assetsNameComboBox", ""}});
    expectRefusals("distributeButton", addition,
                   {{{}, "The total amount has been issued already", ""}});
    EXPECT_EQ(addableHint(), "");
    mine();

    open("candy");
    ASSERT_TRUE(waitUntil([&] { return offers("assetsComboBox", "Wheat"); }));
    const Fields put = {
        {"assetsComboBox", " Wheat "}, {"expireLineEdit", "1"}, {"commentTextEdit", ""}};
    expectRefusals("okButton", put,
                   {{{{"assetsComboBox", "Barley"}}, "There is no asset of this name", ""},
                    {{{"expireLineEdit", ""}}, "Candy can be claimed for 1 to 3 months", ""},
                    {{{"commentTextEdit", ideographs(300)}}, "The memo is invalid", ""}});
    fill({{"commentTextEdit", QString(501, 'x')}});
    expectBox("at most 500 characters");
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
        "Candy: 5000.0000 “<br>%4&”\nAvailable: 99600.0000 “<br>%4&”\n"
        "To be claimed within: 1 month\nTimes left, this one included: 1 of 5\n");
    expectBox(SENT);
    press("okButton");
    EXPECT_FALSE(offers("assetsComboBox", "Wheat"));
    // What was counted before that candy may come in after it.
    Q_EMIT walletModel()->getUpdateTransaction()->updateCandyPage({"Wheat"});
    EXPECT_FALSE(offers("assetsComboBox", "Wheat"));
    expectRefusals("okButton", put, {{{}, "cannot be given any more times", ""}});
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
    expectQuestion("costs 500.00000000 tKOVA");
    expectQuestion("costs " + QuenaryUnits::formatWithUnit(QuenaryUnits::Coin, lower));
    expectBox(SENT);
    press("distributeButton");
    EXPECT_TRUE(std::ranges::any_of(waitingTransaction().vout,
                                    [&](const CTxOut& out) { return out.nValue == lower; }));
    mine();

    open("applications");
    fill(notes);
    expectDialog([&](QWidget* question) {
        rpc("registerapp", {"Notes", "Was quicker", "2", "Grace"});
        expectBox("already taken");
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
    expectRefusals("okButton", {}, {{{}, "Candy can be claimed for", ""}});

    for (const auto status : {WalletModel::Locked, WalletModel::UnlockedForMixingOnly}) {
        if (status != WalletModel::Locked) walletModel()->setWalletLocked(false, PASSPHRASE, true);
        const QString name = QString("Name%1").arg(status);
        const auto exercise = [&](const QString& button) {
            SCOPED_TRACE(page->objectName().toStdString());
            expectBox("re you sure", "Cancel");
            press(button);
            expectBox("re you sure", "Yes");
            expectDialog([](QWidget* passphrase) { passphrase->close(); });
            press(button);
            EXPECT_EQ(walletModel()->getEncryptionStatus(), status);
            EXPECT_EQ(mempool.size(), 0u);
            expectDialog([&](QWidget* question) {
                EXPECT_EQ(walletModel()->getEncryptionStatus(), status);
                question->findChildren<QAbstractButton*>().first()->click();
            });
            expectPassphrase();
            expectBox(SENT);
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
    expectBox(SENT);
    press("distributeButton");
    EXPECT_EQ(walletModel()->getEncryptionStatus(), WalletModel::Locked);
}
}  // namespace
