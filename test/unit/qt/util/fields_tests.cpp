#include "consensus/chainparams.h"
#include "keys/address.h"
#include "qt/util/forms.h"
#include "qt/util/units.h"
#include "qt/widgets/addressvalidators.h"
#include "qt/widgets/celldelegates.h"
#include "qt/widgets/columnfitter.h"
#include "qt/widgets/lockedmonthfield.h"
#include "qt/widgets/quenaryamountfield.h"
#include "qt/widgets/qvalidatedlineedit.h"
#include "qt/widgets/typednumber.h"
#include "unit/qt/helpers.h"

#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QTableWidget>
#include <QVBoxLayout>

namespace
{
bool IsRed(const QWidget* widget)
{
    return widget->styleSheet() == "background:#FF8080";
}

// Before any field is made.
struct MainNetwork {
    MainNetwork() { SelectParams("main"); }
};

// An active window with the field, and another place for the focus.
template <typename Field>
class FieldTest : private MainNetwork, public testing::Test
{
protected:
    FieldTest()
    {
        auto* const layout = new QVBoxLayout(&window);
        layout->addWidget(&field);
        layout->addWidget(&other);
        window.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window, 120000));
        field.setFocus();
    }

    QAbstractSpinBox* box() { return field.template findChild<QAbstractSpinBox*>(); }
    void type(const QString& keys)
    {
        field.setFocus();
        QTest::keyClick(window.focusWidget(), Qt::Key_A, Qt::ControlModifier);
        QTest::keyClick(window.focusWidget(), Qt::Key_Delete);
        QTest::keyClicks(window.focusWidget(), keys);
    }
    void leave() { other.setFocus(); }

    QWidget window;
    Field field;
    QLineEdit other;
};

using AmountField = FieldTest<QuenaryAmountField>;
using MonthField = FieldTest<LockedMonthField>;
using AddressField = FieldTest<QValidatedLineEdit>;

TEST(TypedNumber, ReadsOnlyWhatCanMeanOneAmount)
{
    const std::pair<const char*, const char*> cases[] = {
        {"", ""},
        {"1.5", "1.5"},
        {"1,5", "1.5"},
        {",5", "0.5"},
        {"5.", "5"},
        {"007", "7"},
        {"0,123", "0.123"},
        {"1234,567", "1234.567"},
        {" 1 000 000,50\n", "1000000.50"},
        {"1\u2009234.50", "1234.50"},
        {"\ufeff1\u00a0000\u202f000\u200b\u200e", "1000000"},
        {"1\u00a05", "none"},
        {"2\n500", "none"},
        {"\u202e12", "none"},
        {"1,234", "none"},
        {"10 50", "none"},
        {"0 123", "none"},
        {"1,234.50", "none"},
        {"1.234,50", "none"},
        {"1,234,567", "none"},
        {"1'000", "none"},
        {"-5", "none"},
        {"1e5", "none"},
        {"٣", "none"},
        {"５", "none"},
        {".", "none"},
        {"5 KOVA", "none"},
    };
    for (const auto& [typed, read] : cases) {
        EXPECT_EQ(TypedNumber::amount(typed).value_or("none").toStdString(), read) << typed;
    }
}

TEST_F(AmountField, KeepsWhatIsTypedAndTakesOnlyAmounts)
{
    const struct {
        const char *keys, *left;
        CAmount amount;
        const char* shown = keys;
    } cases[] = {
        {"1,5", "1.50000000", 150000000, "1.5"},
        {"37000000", "37000000.00000000", MAX_MONEY},
        {"1000,50", "1000.50000000", 100050000000, "1000.50"},
        {"1,2345", "1.23450000", 123450000, "1.2345"},
        {"1.234", "1.23400000", 123400000},
        {"1,234.50", "1,234.50", 0},
        {"1,234", "1,234", 0},
        {"0.123456789", "0.123456789", 0},
        {"37000000.00000001", "37000000.00000001", 0},
        {"1a2..5", "1a2..5", 0},
        {"-5", "-5", 0},
    };
    for (const auto& [keys, left, amount, shown] : cases) {
        SCOPED_TRACE(keys);
        QApplication::clipboard()->setText(keys);
        type("");
        QTest::keyClick(box(), Qt::Key_V, Qt::ControlModifier);
        EXPECT_EQ(box()->text(), shown) << "pasted";
        type(keys);
        EXPECT_EQ(box()->text(), shown);
        EXPECT_EQ(IsRed(box()), amount == 0);
        leave();
        EXPECT_EQ(field.textValue(), left);
        EXPECT_EQ(field.value(), amount);
        EXPECT_EQ(IsRed(box()), amount == 0);
        EXPECT_EQ(box()->toolTip().contains("0 to 37000000: only digits and a point, at most 8"),
                  amount == 0);
    }
    type("");
    EXPECT_FALSE(IsRed(box()));
    field.setFault("Enter it.");
    EXPECT_TRUE(IsRed(box()));
    EXPECT_EQ(box()->toolTip(), "Enter it.");
    type("1");
    EXPECT_FALSE(IsRed(box()));
    EXPECT_EQ(box()->toolTip(), "");

    type("1,234");
    const QSignalSpy changes(&field, &QuenaryAmountField::valueChanged);
    box()->clear();  // as Ctrl+U does
    EXPECT_FALSE(IsRed(box()));
    EXPECT_EQ(changes.size(), 1);
}

TEST_F(AmountField, ReadsItsOwnPointAsOneWhenZerosAreDeleted)
{
    type("1,5");
    leave();
    field.setFocus();
    QTest::keyClick(box(), Qt::Key_End);
    for (int i = 0; i < 5; ++i) QTest::keyClick(box(), Qt::Key_Backspace);
    EXPECT_EQ(box()->text(), "1.500");
    EXPECT_EQ(field.value(), 150000000);

    type("1,234567891");
    for (int i = 0; i < 6; ++i) QTest::keyClick(box(), Qt::Key_Backspace);
    EXPECT_EQ(box()->text(), "1,234") << "which was typed with a comma";
}

TEST_F(AmountField, ReadsWhatIsPastedOverAnotherAmount)
{
    const std::pair<const char*, CAmount> cases[] = {
        {"5.678", 567800000},
        {"1.234", 123400000},
        {"12.5\n", 1250000000},
        {"2\n500", 0},
        {"1000.00000000 KOVA\n", 1000 * COIN},
        {"12.5\u00a0KOVA", 1250000000},
        {"1000.00000 mKOVA", 0},
    };
    for (const auto& [pasted, amount] : cases) {
        type("1,23");
        QApplication::clipboard()->setText(pasted);
        QTest::keyClick(box(), Qt::Key_A, Qt::ControlModifier);
        QTest::keyClick(box(), Qt::Key_V, Qt::ControlModifier);
        EXPECT_EQ(field.value(), amount) << pasted;
        EXPECT_EQ(IsRed(box()), amount == 0) << pasted;
    }
}

TEST_F(AmountField, KeepsItsAmountInAnotherUnitAndStepsWithinTheLimits)
{
    const QSignalSpy changes(&field, &QuenaryAmountField::valueChanged);
    QTest::keyClick(box(), Qt::Key_Up);
    EXPECT_EQ(changes.size(), 1);
    field.setDisplayUnit(QuenaryUnits::Vund);
    EXPECT_EQ(box()->text(), "100\u2009000");
    box()->stepBy(-5);
    EXPECT_EQ(field.value(), 0);
    field.setValue(MAX_MONEY - 1);
    box()->stepBy(1);
    EXPECT_EQ(field.value(), MAX_MONEY);
    field.clear();
    type("2");
    EXPECT_EQ(field.value(), 2 * COIN);
}

TEST_F(AmountField, CountsAnAssetInItsDecimals)
{
    field.setValue(COIN);
    field.updateAssetUnit("<s>", true, 4);
    field.setDisplayUnit(QuenaryUnits::MilliCoin);
    EXPECT_EQ(field.textValue(), "");
    EXPECT_EQ(field.value(), 0);
    type("1012.34567");
    EXPECT_TRUE(IsRed(box()));
    type("1012.3456");
    box()->findChild<QLineEdit*>()->insert(" “<s>”");
    leave();
    EXPECT_EQ(field.value(), 10123456);
    EXPECT_EQ(field.textValue(), "1012.3456");
}

TEST_F(MonthField, KeepsWhatIsTypedAndStopsAtItsEnds)
{
    EXPECT_EQ(field.value(), 6);
    for (const auto& [months, end, key] :
         {std::tuple{500, 120, Qt::Key_Up}, {0, 1, Qt::Key_Down}}) {
        field.setValue(months);
        EXPECT_EQ(field.value(), end);
        QTest::keyClick(&field, key);
        EXPECT_EQ(field.value(), end);
    }
    for (const char* text : {"240", "1,2", "2.5", "-1", "0", ""}) {
        type(text);
        leave();
        EXPECT_EQ(field.text(), text);
        EXPECT_EQ(field.value(), 0);
        EXPECT_TRUE(IsRed(&field)) << text;
        EXPECT_EQ(field.toolTip(), "Enter a whole number from 1 to 120.");
    }
    type("24");
    EXPECT_EQ(field.value(), 24);
    EXPECT_FALSE(IsRed(&field));
}

TEST_F(AddressField, CleansWhatIsPastedAndChecksWhenLeft)
{
    GUIUtil::setupAddressWidget(&field, &window);
    field.setToolTip("Usual");
    const QString example = field.placeholderText().right(35).chopped(1);
    field.insert(" " + example + "\u200b\n");
    leave();
    EXPECT_EQ(field.text(), example);
    EXPECT_FALSE(IsRed(&field));

    type("hello world");
    EXPECT_EQ(field.text(), "helloworld");
    leave();
    EXPECT_TRUE(IsRed(&field));
    EXPECT_TRUE(field.toolTip().startsWith("This is no Kova address"));
    EXPECT_FALSE(field.isValid());
    field.setEnabled(false);
    EXPECT_FALSE(IsRed(&field));
    EXPECT_EQ(field.toolTip(), "Usual");

    SelectParams("regtest");
    field.setText(example);
    field.setEnabled(true);
    EXPECT_TRUE(IsRed(&field));
}

TEST(NoteWithLink, IsHiddenWithoutAPage)
{
    QWidget window;
    auto* const rows = new QVBoxLayout(&window);
    QLabel* const note = GUIUtil::noteWithLink("note", "See %1", "https://a/?b&c");
    QLabel* const idle = GUIUtil::noteWithLink("note", "See %1", "");
    rows->addWidget(note);
    rows->addWidget(idle);
    window.show();
    EXPECT_EQ(note->text(), "See <a href=\"https://a/?b&amp;c\">https://a/?b&amp;c</a>");
    EXPECT_TRUE(note->isVisible());
    EXPECT_FALSE(idle->isVisible());
}

// Whether the two texts look the same in a column of that width.
template <typename Delegate>
bool LookAlike(const QString& one, const QString& other, int width)
{
    QTableWidget table(2, 1);
    table.resize(500, 200);
    table.show();
    table.setItemDelegate(new Delegate(&table));
    table.setColumnWidth(0, width);
    table.setItem(0, 0, new QTableWidgetItem(one));
    table.setItem(1, 0, new QTableWidgetItem(other));
    const auto picture = [&](int row) {
        return table.viewport()->grab(table.visualItemRect(table.item(row, 0))).toImage();
    };
    return picture(0) == picture(1);
}

TEST(CellDelegates, ShortenWhatSaysLeast)
{
    const QTableWidget table;
    const auto widthOf = [&](const QString& text) { return WidthFor(text, &table); };

    const int amount = widthOf("1500000.00");
    EXPECT_FALSE(LookAlike<AmountDelegate>("1500000.00", "2500000.00", amount));
    EXPECT_TRUE(LookAlike<AmountDelegate>("1500000.00", "2500000.00", amount - 20));

    const int day = widthOf("2026/12/28");
    EXPECT_TRUE(LookAlike<DateDelegate>("2026/12/28 06:05:04", "2026/12/28", day));

    const int name = widthOf("“Wheat” 3f2a");
    EXPECT_TRUE(LookAlike<AssetDelegate>("asset “Wheat” 3f2a", "thing “Wheat” 3f2a", name));
    EXPECT_FALSE(LookAlike<AssetDelegate>("asset “Wheat” 3f2a", "asset “Whale” 3f2a", name));
    EXPECT_FALSE(LookAlike<AssetDelegate>("asset “Wheat” 3f2a", "asset “Wheat” 3f2b", name - 20));

    const int lock = widthOf("Pay... [locked 6 months]");
    EXPECT_FALSE(LookAlike<TypeDelegate>("Payment to yourself [locked 6 months]",
                                         "Payment to yourself [locked 7 months]", lock));
}

TEST(ColumnFitter, AllColumnsStayInSight)
{
    QTableWidget table(0, 4);
    table.resize(600, 200);
    table.show();
    auto* const fitter = new ColumnFitter(&table, {{200, 80}, {100, 80}, {120, 90}, {110, 110}}, 1);
    const auto widths = [&] {
        QTest::qWait(1);  // the header stretches a column when it next handles events
        EXPECT_EQ(table.horizontalHeader()->length(), table.viewport()->width());
        return std::vector{table.columnWidth(0), table.columnWidth(2), table.columnWidth(3)};
    };
    using Widths = std::vector<int>;
    EXPECT_EQ(widths(), Widths({200, 120, 110}));
    for (const int width : {30, 250, 2000}) {
        table.setColumnWidth(0, width);  // as the user does
        EXPECT_EQ(widths()[2], 110) << width;
        EXPECT_GE(table.columnWidth(1), 80) << width;
    }
    const int chosen = table.columnWidth(0);
    table.resize(900, 200);
    EXPECT_EQ(widths()[0], chosen);
    fitter->widen(3, {130, 130});
    EXPECT_EQ(widths(), Widths({chosen, 120, 130}));

    const int frame = table.width() - table.viewport()->width();
    table.resize(450 + frame, 200);  // the widest gives way
    EXPECT_EQ(widths(), Widths({110, 110, 130}));
    fitter->widen(3, {180, 180});
    EXPECT_EQ(widths(), Widths({90, 90, 180}));
    table.setColumnHidden(2, true);
    fitter->fit();
    EXPECT_EQ(widths(), Widths({170, 0, 180}));
    table.resize(200 + frame, 200);  // nothing else is left
    EXPECT_LT(widths()[2], 180);
}

TEST(ColumnFitter, HidesSpareColumnsAndCutsFiguresLast)
{
    QTableWidget table(0, 3);
    table.show();
    new ColumnFitter(&table, {{100, 60, true}, {200, 80}, {150, 150}}, 1);
    const int frame = table.width() - table.viewport()->width();
    for (const auto& [room, first, last] :
         {std::tuple{290, 60, 150}, {280, 0, 150}, {200, 0, 150}, {100, 0, 70}, {290, 60, 150}}) {
        table.resize(room + frame, 200);
        EXPECT_EQ(table.columnWidth(0), first) << room;
        EXPECT_EQ(table.columnWidth(2), last) << room;
    }
}
}  // namespace
