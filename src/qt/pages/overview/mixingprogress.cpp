/*
 * Works out how much of the wanted amount can be mixed and how far that has got, then puts it into
 * words. The caller fills in the settings and the two known balances, calls count() for what has
 * to be searched in the wallet, and then asks for labels or percentages. Progress is measured
 * against maximum(), so a maximum of 0 has to be ruled out before percentages() or details() is
 * called.
 */
#include "qt/pages/overview/mixingprogress.h"

#include "qt/util/units.h"
#include "wallet/mixing/balances.h"

#include <algorithm>
#include <cmath>

namespace
{
QString Format(int unit, CAmount amount)
{
    return QuenaryUnits::formatHtmlWithUnit(unit, amount, false, QuenaryUnits::GroupAlways);
}

QString WithoutFraction(int unit, CAmount amount)
{
    QString text = Format(unit, amount);
    const int point = text.indexOf('.');
    // Removes the point and the decimals behind it but keeps the unit: with 2 decimals, "1 000.00
    // KOVA" loses 3 characters. It cuts and does not round, so 999.99 becomes 999.
    return point < 0 ? text : text.remove(point, QuenaryUnits::decimals(unit) + 1);
}
}  // namespace

QString InRed(const QString& markup)
{
    return "<span style='color:red;'>" + markup + "</span>";
}

void MixingProgress::count(const CWallet& wallet, bool forPercentages)
{
    if (spendable == 0) return;
    anonymizable = GetAnonymizableBalance(wallet, false, false);
    // maximum() needs the anonymizable balance from the line above. At 0 there is nothing to
    // divide by, and the remaining searches are spared.
    if (!forPercentages || maximum() == 0) return;
    denominated = GetDenominatedBalance(wallet, false) + GetDenominatedBalance(wallet, true);
    normalized = GetNormalizedAnonymizedBalance(wallet);
    averageRounds = GetAverageAnonymizedRounds(wallet);
}

CAmount MixingProgress::maximum() const
{
    // Coins already mixed count too, so the goal does not shrink as mixing goes on. With 300 still
    // to mix and 200 done, a wish for 1000 gives 500 and a wish for 400 gives 400.
    return std::min(anonymizable + anonymized, wanted);
}

QString MixingProgress::withRounds(int unit, CAmount amount) const
{
    return WithoutFraction(unit, amount) + " / " + tr("%n Rounds", nullptr, rounds);
}

MixingProgress::Label MixingProgress::amountAndRounds(int unit) const
{
    // Comes first because a wanted amount of 0 would also pass the next test.
    if (maximum() == 0) return {withRounds(unit, wanted), noInputs()};
    if (maximum() == wanted) {
        return {withRounds(unit, wanted),
                tr("Found enough compatible inputs to anonymize %1").arg(Format(unit, wanted))};
    }
    // The tilde marks an amount that has lost its fraction; a unit with factor 1 has none to lose.
    return {InRed((QuenaryUnits::factor(unit) == 1 ? "" : "~") + withRounds(unit, maximum())),
            tr("Not enough compatible inputs to anonymize <span style='color:red;'>%1</span>,<br>"
               "will anonymize <span style='color:red;'>%2</span> instead")
                .arg(Format(unit, wanted), Format(unit, maximum()))};
}

MixingProgress::Percentages MixingProgress::percentages() const
{
    const auto ofMaximum = [&](CAmount amount) {
        return std::min(static_cast<float>(amount) / static_cast<float>(maximum()), 1.0f) * 100;
    };
    Percentages parts{0, ofMaximum(denominated), ofMaximum(normalized), ofMaximum(anonymized)};

    // Denominating counts as one round, and being done as two.
    const float fullWeight = static_cast<float>(rounds) + 1 + 2;
    const auto weighted = [&](float weight, float part) {
        // Rounds up to two decimals. With 2 rounds the full weight is 5, so 100% denominated and
        // 50% mixed give 20 + 20 = 40.
        return std::ceil(weight * part / fullWeight * 100) / 100;
    };
    // Rounding up can pass the top: with 4 rounds and all parts at 100, 14.29 + 57.15 + 28.58 is
    // 100.02.
    parts.overall = std::min(weighted(1, parts.denominated) +
                                 weighted(static_cast<float>(rounds), parts.mixed) +
                                 weighted(2, parts.anonymized),
                             100.0f);
    return parts;
}

QString MixingProgress::details() const
{
    const Percentages parts = percentages();
    // tr() puts the rounds in for %n, and each arg() then fills the lowest number left, so the
    // order of the calls matters.
    return ("<b>" + tr("Overall progress") + ": %1%</b><br/>" + tr("Denominated") + ": %2%<br/>" +
            tr("Mixed") + ": %3%<br/>" + tr("Anonymized") + ": %4%<br/>" +
            tr("Denominated inputs have %5 of %n rounds on average", nullptr, rounds))
        .arg(parts.overall)
        .arg(parts.denominated)
        .arg(parts.mixed)
        .arg(parts.anonymized)
        .arg(averageRounds);
}
