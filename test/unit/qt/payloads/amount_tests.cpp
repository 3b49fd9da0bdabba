#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "consensus/heights.h"
#include "qt/dialogs/payloadform.h"
#include "qt/pages/assets/assetsdistribute.h"
#include "qt/pages/candy/candypage.h"
#include "qt/widgets/assetnamebox.h"
#include "qt/widgets/customslider.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QTest>

namespace
{
TEST(CandyAmount, IsRoundedDownAndDoesNotOverflow)
{
    EXPECT_EQ(GetCandyAmount(12345, 10), 123);
    EXPECT_EQ(GetCandyAmount(999, 100), 99);
    EXPECT_EQ(GetCandyAmount(MAX_ASSETS, 100), MAX_ASSETS / 10);
    EXPECT_EQ(GetCandyAmount(MAX_ASSETS - 1, 97), 193'999'999'999'999'999);
}

TEST(AssetForm, ExplainsAmountsThatItCannotRead)
{
    QWidget amount;
    QWidget decimals;
    const auto read = [&](const char* text) {
        try {
            return std::to_string(AssetsDistribute::amountFromString(text, 4, &amount, &decimals));
        } catch (const Refusal& refusal) {
            return (refusal.field == &decimals ? "decimals: " : "amount: ") +
                   refusal.text.toStdString();
        }
    };
    const std::pair<const char*, const char*> cases[] = {
        {"12.50000", "125000"},
        {"-3", "-30000"},
        {"200000000000000", "2000000000000000000"},
        {"200000000000000.0001", "amount: Amount out of range"},
        {"300000000000000", "amount: Total amount of decimal no more than 19"},
        {"abc", "amount: Total amount of decimal no more than 19"},
        {"12.34567", "decimals: The input amount is not matched decimal"},
        {"5.", "decimals: The input amount is not matched decimal"},
        {"0.12345", "decimals: The input amount is not matched decimal"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(read(text), expected) << text;
}

TEST(AssetForm, ShowsTheCandyWhileTheTotalIsTyped)
{
    QWidget page;
    AssetsDistribute form(&page);
    form.findChild<QCheckBox*>("distributeCheckBox")->click();
    form.findChild<QLineEdit*>("assetsUnitEdit")->setText("kg");
    const struct {
        const char *total, *decimals;
        int ratio;
        const char* candy;
    } cases[] = {
        {"100", "4", 20, "2.0000 “kg”"},
        {"5.", "4", 20, "0.1000 “kg”"},
        {"1.23456", "4", 10, "0.0123 “kg”"},
        {"0.0001", "4", 1, "0.0000 “kg”"},
        {"1 000,50", "4", 20, "20.0100 “kg”"},
        {"1,000", "4", 20, ""},
        {"200000000", "10", 100, "20\u2009000\u2009000.0000000000 “kg”"},
        {"200000001", "10", 100, ""},
        {"", "4", 20, ""},
        {"100", "", 20, ""},
    };
    for (const auto& [total, decimals, ratio, candy] : cases) {
        form.findChild<QLineEdit*>("totalAssetsEdit")->setText(total);
        form.findChild<QLineEdit*>("decimalEdit")->setText(decimals);
        form.findChild<CustomSlider*>()->setValue(ratio);
        EXPECT_EQ(form.findChild<QLabel*>("candyTotalValueLabel")->text().toStdString(), candy)
            << total;
    }
}

TEST(AssetForm, KeepsOnlyLettersThatFitAName)
{
    QWidget page;
    AssetsDistribute form(&page);
    form.findChild<QCheckBox*>("distributeCheckBox")->click();
    const char* const cases[][3] = {
        {"assetsNameEdit", "1Gold <b>ar 2", "Gold bar 2"},
        {"assetsShortNameEdit", "G 1", "G1"},
        {"assetsUnitEdit", "k9 gramsgramsgrams", "kgramsgram"},
    };
    for (const auto& [name, keys, kept] : cases) {
        auto* field = form.findChild<QLineEdit*>(name);
        field->clear();
        QTest::keyClicks(field, keys);
        EXPECT_EQ(field->text().toStdString(), kept) << name;
    }
}

TEST(AssetForm, KeepsNumbersAsTypedAndMarksWrongOnes)
{
    QWidget page;
    AssetsDistribute form(&page);
    form.findChild<QCheckBox*>("distributeCheckBox")->click();
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"totalAssetsEdit", "1000,50", true},
        {"totalAssetsEdit", "1,000", false},
        {"totalAssetsEdit", "1000,000.50", false},
        {"totalAssetsEdit", "200000000000000", true},
        {"totalAssetsEdit", "200000000000001", false},
        {"firstAssetsEdit", "0.12345678901", false},
        {"firstAssetsEdit", "-5", false},
        {"decimalEdit", "8", true},
        {"decimalEdit", "4,5", false},
        {"decimalEdit", "12", false},
        {"expireLineEdit", "3", true},
        {"expireLineEdit", "23", false},
        {"expireLineEdit", "0", false},
    };
    for (const auto& [name, keys, good] : cases) {
        auto* field = form.findChild<QLineEdit*>(name);
        field->clear();
        EXPECT_EQ(field->styleSheet(), "");
        QTest::keyClicks(field, keys);
        EXPECT_EQ(field->text(), keys);
        EXPECT_EQ(field->styleSheet() + field->toolTip() == "", good) << keys;
    }
}

TEST(AssetForm, TabGoesThroughTheFieldsFromTheTop)
{
    const AssetsDistribute form(nullptr);
    QWidget* const first = form.findChild<QWidget*>("distributeComboBox");
    std::string order;
    for (QWidget* next = first->nextInFocusChain(); next != first;
         next = next->nextInFocusChain()) {
        if ((next->focusPolicy() & Qt::TabFocus) && next->isVisibleTo(&form)) {
            order += next->objectName().toStdString() + " ";
        }
    }
    EXPECT_EQ(order,
              "assetsNameEdit detectExistButton assetsShortNameEdit assetsUnitEdit totalAssetsEdit "
              "firstAssetsEdit decimalEdit assetsDescEdit commentsEdit destroyedCheckBox "
              "distributeCheckBox expireLineEdit assetsCandyRatioSlider distributeButton ");
}

TEST(RatioSlider, ItsLabelFollowsTheHandle)
{
    CustomSlider slider;
    const QLabel* label = slider.findChild<QLabel*>();
    const std::pair<int, int> cases[] = {{1, -1},   {10, 35},  {20, 81},  {96, 426},
                                         {97, 423}, {99, 427}, {100, 420}};
    for (const auto& [ratio, x] : cases) {
        slider.setValue(ratio);
        EXPECT_EQ(label->pos(), QPoint(x, 22)) << ratio;
        EXPECT_EQ(label->text().toStdString(), std::to_string(ratio) + "‰");
    }
}

TEST(AssetNameBox, ListsEachNameOnceAndLeavesWhatWasTyped)
{
    AssetNameBox box;
    box.setEditText("Sil");
    box.addNames({"Gold", "gold"});
    box.addNames({"Gold", "Silver"});
    EXPECT_EQ(box.count(), 3);
    EXPECT_EQ(box.currentText().toStdString(), "Sil");
}

TEST(AssetNameBox, TellsNamesApartThatReadAlike)
{
    AssetNameBox box;
    box.addNames({"Gold", "\xEF\xBB\xBFGold", "M\xFCnze"});
    EXPECT_EQ(box.count(), 3);
    for (const char* name : {"Gold", "\xEF\xBB\xBFGold", "M\xFCnze"}) {
        EXPECT_EQ(box.name(), name);
        box.setCurrentIndex(box.currentIndex() + 1);
    }
    box.setEditText(" Gold ");
    EXPECT_EQ(box.name(), "Gold");
    box.setEditText(" Silver ");
    EXPECT_EQ(box.name(), "Silver");
    box.removeName("\xEF\xBB\xBFGold");
    box.setCurrentIndex(0);
    EXPECT_EQ(box.name(), "Gold");
}

TEST(CandyWait, IsToldInHoursAndMinutes)
{
    SelectParams(CBaseChainParams::MAIN);
    const auto wait = [](int claimHeight, int blocks) {
        return CandyPage::waitingText(claimHeight, claimHeight - blocks).mid(26).toStdString();
    };
    const int produced = g_nStartJPOSHeight + 2880;
    EXPECT_EQ(wait(produced, 1), "0 hours 0 minutes");
    EXPECT_EQ(wait(produced, 10), "5 minutes");
    EXPECT_EQ(wait(produced, 120), "1 hours");
    EXPECT_EQ(wait(produced, 150), "1 hours 15 minutes");
    EXPECT_EQ(wait(g_nStartJPOSHeight - 1, 10), "25 minutes");
}
}  // namespace
