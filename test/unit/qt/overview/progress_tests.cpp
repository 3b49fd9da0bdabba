#include "consensus/chainparams.h"
#include "qt/pages/overview/mixingprogress.h"
#include "qt/util/units.h"
#include "unit/qt/helpers.h"

#include <QTextDocumentFragment>

namespace
{
QString Read(const QString& markup)
{
    return QTextDocumentFragment::fromHtml(markup).toPlainText();
}

MixingProgress Wanting(CAmount coins, CAmount anonymizable)
{
    MixingProgress progress;
    progress.wanted = coins * COIN;
    progress.rounds = 2;
    progress.spendable = progress.anonymizable = anonymizable;
    return progress;
}

TEST(MixingProgress, WeighsItsParts)
{
    const struct {
        int rounds;
        CAmount denominated, normalized, anonymized;
        float overall;
    } cases[] = {{2, 0, 0, 0, 0},         {2, 100, 0, 0, 20},      {2, 5000, 0, 0, 20},
                 {2, 100, 50, 25, 50},    {2, 100, 100, 100, 100}, {8, 100, 0, 0, 9.1f},
                 {16, 100, 100, 100, 100}};
    for (const auto& c : cases) {
        MixingProgress progress = Wanting(100, 900 * COIN);
        progress.rounds = c.rounds;
        progress.denominated = c.denominated * COIN;
        progress.normalized = c.normalized * COIN;
        progress.anonymized = c.anonymized * COIN;
        EXPECT_FLOAT_EQ(progress.percentages().overall, c.overall);
    }
}

TEST(MixingProgress, MeasuresAgainstWhatTheWalletCanMix)
{
    MixingProgress progress = Wanting(1000, 20 * COIN);
    progress.anonymized = progress.normalized = 10 * COIN;
    progress.denominated = 30 * COIN;
    progress.averageRounds = 0.5;
    EXPECT_EQ(Read(progress.details()),
              "Overall progress: 46.68%\nDenominated: 100%\nMixed: 33.3333%\nAnonymized: 33.3333%\n"
              "Denominated inputs have 0.5 of 2 rounds on average");
}

TEST(MixingProgress, SaysHowMuchWillBeMixed)
{
    SelectParams("main");
    using Units = QuenaryUnits;
    const struct {
        CAmount anonymizable;
        int unit;
        QString amount;
        bool red;
        QString tip;
    } cases[] = {{0, Units::Coin, "1 000", false, "No inputs detected"},
                 {1000 * COIN, Units::Coin, "1 000", false, "Found enough"},
                 {1000 * COIN - 1, Units::Coin, "~999", true, "will anonymize 999.99999999"},
                 {COIN + 1, Units::MilliCoin, "~1 000", true, "Not enough"},
                 {1234, Units::Vund, "1 234", true, "Not enough"}};
    for (const auto& c : cases) {
        const auto label = Wanting(1000, c.anonymizable).amountAndRounds(c.unit);
        EXPECT_EQ(Read(label.text), c.amount + " " + Units::name(c.unit) + " / 2 Rounds");
        EXPECT_EQ(label.text.contains("color:red"), c.red);
        EXPECT_TRUE(Read(label.toolTip).contains(c.tip)) << label.toolTip.toStdString();
    }
}
}  // namespace
