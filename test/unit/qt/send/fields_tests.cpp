#include "qt/widgets/assetnamebox.h"
#include "qt/widgets/assetselector.h"
#include "qt/widgets/labeledit.h"

#include <gtest/gtest.h>

#include <QAbstractItemView>
#include <QApplication>
#include <QCompleter>
#include <QLineEdit>
#include <QMessageBox>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>

namespace
{
using Currency = AssetSelector::Currency;

void typeInto(QWidget* field, const QString& text)
{
    for (const QChar character : text) {
        QTest::sendKeyEvent(QTest::Click, field, Qt::Key_unknown, QString(character), {});
    }
}

// The text of the box in which the selector refuses what it shows.
QString refusalOf(AssetSelector& selector)
{
    QString text;
    QTimer::singleShot(0, &selector, [&] {
        if (auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
            text = box->text();
            box->done(0);
        }
    });
    EXPECT_FALSE(selector.confirmChoice("Title"));
    QCoreApplication::processEvents();
    return text;
}
}  // namespace

TEST(ByteLimit, CutsWholeCharactersFromTheEnd)
{
    const QString smiley = QString::fromUtf8("😀");
    const struct {
        QString text;
        int limit;
        OuterSpace space;
        QString kept;
    } cases[] = {
        {"abcd", 4, OuterSpace::Counts, "abcd"},
        {"abcde", 4, OuterSpace::Counts, "abcd"},
        {"龥龥龥", 8, OuterSpace::Counts, "龥龥"},
        {"a" + smiley, 4, OuterSpace::Counts, "a"},
        {"abc" + smiley, 4, OuterSpace::Counts, "abc"},
        {smiley + smiley, 7, OuterSpace::Counts, smiley},
        {"abcd  ", 4, OuterSpace::Counts, "abcd"},
        {"abcd  ", 4, OuterSpace::IsFree, "abcd  "},
        {"  abcde", 4, OuterSpace::IsFree, "  abcd"},
        {QString(5'000'000, 'x'), 3, OuterSpace::Counts, "xxx"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(cutToUtf8Bytes(c.text, c.limit, c.space).toStdString(), c.kept.toStdString());
    }
}

TEST(LabelEdit, RefusesKeysOutsideTheRuleButNoStoredLabel)
{
    LabelEdit edit(LabelEdit::ADDRESS_LABEL_BYTES);
    typeInto(&edit, "1 @a1 @b<,。，?");
    EXPECT_EQ(edit.text().toStdString(), "a1 b,。，?");

    edit.setText("=1+" + QString(70, 'x'));
    EXPECT_EQ(edit.text(), "=1+" + QString(57, 'x'));

    edit.setText(QString(60, 'x'));
    edit.setCursorPosition(1);
    typeInto(&edit, "ab");
    EXPECT_EQ(edit.text(), "xab" + QString(57, 'x'));
}

TEST(AssetSelector, ConfirmsOnlyTheCurrencyThatItsTextNames)
{
    const Currency coin = AssetSelector::coin();
    const Currency gold{"GOLD", true};
    const Currency silver{"SILVER", true};
    const Currency lookalike{"SILVER ", true};
    const struct {
        Currency chosen;
        QString text;
        bool confirmed;
        Currency afterwards;
    } cases[] = {
        {coin, "KOVA", true, coin},
        {coin, " KOVA ", true, coin},
        {coin, "GOLD ", false, gold},
        {gold, "GOLD ", true, gold},
        {gold, "KOVA", false, coin},
        {lookalike, "SILVER ", true, lookalike},
        {silver, "SILVER ", false, lookalike},
        {{"KOVA", true}, "KOVA", false, coin},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.chosen.name + "/" + c.text.toStdString());
        AssetSelector selector(AssetSelector::Completion::WithCoin);
        selector.addAssets({{"GOLD", {}}, {"SILVER", {}}, {"SILVER ", uint256S("1")}});
        selector.choose(c.chosen);
        QSignalSpy changes(&selector, &AssetSelector::currencyChanged);
        selector.setEditText(c.text);
        EXPECT_EQ(selector.confirmChoice("Title"), c.confirmed);
        EXPECT_TRUE(selector.currency() == c.afterwards);
        EXPECT_EQ(changes.size(), c.confirmed ? 0 : 1);
    }
}

TEST(AssetSelector, ANameThatIsTypedChoosesItsAsset)
{
    AssetSelector selector(AssetSelector::Completion::WithCoin);
    selector.addAssets({{"GOLD", {}}, {"RED ROSE", {}}, {"RED  ROSE", uint256S("1")}});
    for (const char* name : {"GOLD", "RED ROSE", "KOVA"}) {
        selector.lineEdit()->clear();
        typeInto(selector.lineEdit(), name);
        QTest::keyClick(&selector, Qt::Key_Return);
        EXPECT_EQ(selector.currency().name, name);
    }
}

TEST(AssetSelector, ProposesTheNamesThatBeginWithWhatIsTyped)
{
    using Completion = AssetSelector::Completion;
    const std::string lookalike = "\xEF\xBB\xBFMilk";
    const struct {
        Completion completion;
        const char* typed;
        std::vector<std::string> names;
    } cases[] = {
        {Completion::WithCoin, "ko", {"KOVA", "Kola"}},
        {Completion::AssetsOnly, "ko", {"Kola"}},
        {Completion::WithCoin, "M", {"Milk", lookalike}},
        {Completion::WithCoin, "a", {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.typed);
        AssetSelector selector(c.completion);
        selector.addAssets(
            {{"Kola", uint256S("1")}, {"Milk", uint256S("2")}, {lookalike, uint256S("3")}});
        selector.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&selector, 120000));
        selector.clearEditText();
        typeInto(selector.lineEdit(), c.typed);
        QAbstractItemView* const list = selector.completer()->popup();
        const int proposed = selector.completer()->completionCount();
        ASSERT_EQ(proposed, static_cast<int>(c.names.size()));
        ASSERT_EQ(list->isVisible(), proposed > 0);
        if (proposed == 0) continue;

        for (int i = 0; i < proposed; ++i) QTest::keyClick(list, Qt::Key_Down);
        QTest::keyClick(list, Qt::Key_Return);
        EXPECT_EQ(selector.currency().name, c.names.back());
        EXPECT_EQ(selector.currentText(), selector.nameOf(selector.currency()));
    }
}

TEST(AssetSelector, RefusesWhatIsNotListedAndNeverListsIt)
{
    AssetSelector selector(AssetSelector::Completion::AssetsOnly);
    selector.addAssets({{"GOLD", {}}});
    selector.addAssets({{"GOLD", uint256S("1")}});
    selector.setEditText(" ");
    EXPECT_EQ(refusalOf(selector), "Please select asset");

    selector.setEditText("");
    typeInto(selector.lineEdit(), "TIN");
    QTest::keyClick(&selector, Qt::Key_Return);
    EXPECT_EQ(selector.count(), 2);
    EXPECT_EQ(refusalOf(selector), "Invalid asset name");

    // A link may name an asset before the wallet has it.
    selector.choose({"TIN", true});
    EXPECT_EQ(refusalOf(selector), "Invalid asset name");
    selector.addAssets({{"GOLD", {}}, {"TIN", {}}});
    EXPECT_TRUE(selector.confirmChoice("Title"));
    EXPECT_EQ(selector.count(), 3);
    selector.completer()->setCompletionPrefix("T");
    EXPECT_EQ(selector.completer()->completionCount(), 1);
}

TEST(AssetSelector, ItsListTakesComposedTextAlsoAfterTheArrowKeys)
{
    AssetSelector selector(AssetSelector::Completion::AssetsOnly);
    AssetNameBox names;
    selector.addAssets({{"GOLD", {}}});
    names.addNames({"GOLD"});
    for (QComboBox* box : std::initializer_list<QComboBox*>{&selector, &names}) {
        SCOPED_TRACE(box->metaObject()->className());
        box->show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(box, 120000));
        box->clearEditText();
        typeInto(box->lineEdit(), "G");
        QAbstractItemView* const list = box->completer()->popup();
        ASSERT_TRUE(list->isVisible());
        EXPECT_TRUE(list->testAttribute(Qt::WA_InputMethodEnabled));
        for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Up}) QTest::keyClick(list, key);
        EXPECT_TRUE(list->testAttribute(Qt::WA_InputMethodEnabled));
        list->hide();
    }
}
