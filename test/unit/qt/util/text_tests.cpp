#include "consensus/chainparams.h"
#include "qt/util/guiutil.h"
#include "qt/util/units.h"
#include "unit/qt/helpers.h"

#include <QAbstractItemModelTester>
#include <QSettings>
#include <QTextDocument>

#include <limits>

namespace
{
using U = QuenaryUnits;

// An underscore stands for the thin space.
QString Thin(QString text)
{
    return text.replace('_', U::THIN_SPACE);
}

class Units : public testing::Test
{
protected:
    Units() { SelectParams("main"); }
};

TEST_F(Units, Format)
{
    const struct {
        int unit;
        CAmount amount;
        bool plus;
        U::SeparatorStyle style;
        bool asset;
        const char* text;
    } cases[] = {
        {U::Coin, 0, true, U::GroupAlways, false, "0.00000000"},
        {U::Coin, -150000000, true, U::GroupNever, false, "-1.50000000"},
        {U::Vund, 1234567, false, U::GroupAboveFourDigits, false, "1_234_567"},
        {U::Coin, 123456789012, false, U::GroupAboveFourDigits, false, "1234.56789012"},
        {U::Coin, 123456789012, false, U::GroupAlways, false, "1_234.56789012"},
        {U::MicroCoin, 1234567, true, U::GroupAlways, false, "+12_345.67"},
        {U::MilliCoin, -10000000, false, U::GroupAlways, false, "-100.00000"},
        {U::Vund, std::numeric_limits<CAmount>::min(), false, U::GroupNever, false,
         "-9223372036854775808"},
        {4, 123456, false, U::GroupNever, true, "12.3456"},
        {10, MAX_ASSETS, false, U::GroupAlways, true, "200_000_000.0000000000"},
        {4, 1, false, U::GroupNever, false, ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(U::format(c.unit, c.amount, c.plus, c.style, c.asset), Thin(c.text));
    }
}

TEST_F(Units, Parse)
{
    const struct {
        int unit;
        bool asset;
        const char* text;
        std::optional<CAmount> amount;
    } cases[] = {
        {U::Coin, false, "1.5", 150000000},
        {U::Coin, false, "1 000_000", 1000000 * COIN},
        {U::Coin, false, ".5", 50000000},
        {U::Coin, false, "5.", 500000000},
        {U::Coin, false, "-1", -COIN},
        {U::Coin, false, "1.123456789", {}},
        {U::Coin, false, "1.2.3", {}},
        {U::Coin, false, "", {}},
        {U::Coin, false, "1e3", {}},
        {U::Coin, false, ".+5", {}},
        {U::Coin, false, "1.1234567\t", {}},
        {U::Vund, false, "9223372036854775807", std::numeric_limits<CAmount>::max()},
        {U::Vund, false, "9223372036854775808", {}},
        {U::Vund, false, "00000000000000000001", {}},
        {4, false, "1", {}},
        {8, true, "", 0},
        {8, true, "0.000000001", {}},
        {4, true, "12.5", 125000},
    };
    for (const auto& c : cases) {
        CAmount amount = 0;
        const bool parsed = U::parse(c.unit, Thin(c.text), &amount, c.asset);
        EXPECT_EQ(parsed ? std::optional(amount) : std::nullopt, c.amount) << c.text;
    }
}

TEST_F(Units, FloorCutsToTheChosenDigits)
{
    const auto floored = [](const QVariant& digits, int unit) {
        QSettings().setValue("digits", digits);
        return U::floorWithUnit(unit, 123956789, false, U::GroupNever);
    };
    EXPECT_EQ(floored("2", U::Coin), "1.23 KOVA");
    EXPECT_EQ(floored(9, U::Coin), "1.23956789 KOVA");
    EXPECT_EQ(floored(2, U::Vund), "123956789 vunds");
    EXPECT_EQ(floored("junk", U::Coin), "1 KOVA");
    EXPECT_EQ(floored(-4, U::Coin), "1 KOVA");
}

TEST_F(Units, AnAssetsUnitIsNoMarkup)
{
    QTextDocument document;
    document.setHtml(U::formatHtmlWithUnit(4, 123450000, false, U::GroupAlways, true, "<!--") +
                     " to X");
    EXPECT_EQ(document.toPlainText(), "12 345.0000 <!-- to X");
}

TEST_F(Units, TheListNamesTheNetworksUnits)
{
    U list;
    QAbstractItemModelTester tester(&list, QAbstractItemModelTester::FailureReportingMode::Fatal);
    EXPECT_EQ(list.index(2).data().toString(), "μKOVA");
    SelectParams("regtest");
    EXPECT_EQ(list.index(2).data().toString(), "μtKOVA");
    EXPECT_EQ(list.index(1).data(Qt::ToolTipRole).toString(), Thin("Milli-TestKova (1 / 1_000)"));
    EXPECT_EQ(list.index(3).data(U::UnitIdRole).toInt(), U::Vund);
    EXPECT_EQ(U::name(4), "???");
}

TEST(Formats, NumbersAsText)
{
    using namespace GUIUtil;
    const std::pair<QString, const char*> cases[] = {
        {formatDurationStr(0), "0 s"},
        {formatDurationStr(90061), "1 d 1 h 1 m 1 s"},
        {formatDurationStr(3600), "1 h"},
        {formatDurationStr(-90), "-1 m -30 s"},
        {formatServicesStr(256), "None"},
        {formatServicesStr(13), "NETWORK & BLOOM & UNKNOWN[8]"},
        {formatPingTime(0.0123), "12 ms"},
        {formatPingTime(0), "N/A"},
        {formatPingTime(9223372036854.775807), "N/A"},
        {formatTimeOffset(-7), "-7 s"},
        {formatNiceTimeOffset(-59), "59 second(s)"},
        {formatNiceTimeOffset(7199), "119 minute(s)"},
        {formatNiceTimeOffset(7200), "2 hour(s)"},
        {formatNiceTimeOffset(1209599), "13 day(s)"},
        {formatNiceTimeOffset(31556951), "52 week(s)"},
        {formatNiceTimeOffset(31556952), "1 year(s) and 0 week(s)"},
        {dateTimeStr(QDateTime({2020, 2, 3}, {16, 5, 6}).toSecsSinceEpoch()),
         "2020/02/03 16:05:06"},
        {HtmlEscape(QString("a <b>\n\"&"), true), "a&nbsp;&lt;b&gt;<br>\n&quot;&amp;"},
        {HtmlEscape2("a <b\n"), "a &lt;b\n"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(text, expected);
}
}  // namespace
