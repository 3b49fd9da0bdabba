#include "qt/util/units.h"

#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "payload/limits.h"

#include <QSettings>
#include <QStringList>

#include <algorithm>

namespace
{
struct UnitInfo {
    const char* name;
    const char* testName;
    const char* description;
    const char* testDescription;
    int decimals;
};

// The spaces between the digits are thin ones.
constexpr UnitInfo UNITS[] = {
    {"KOVA", "tKOVA", "Kova", "TestKovas", 8},
    {"mKOVA", "mtKOVA", "Milli-Kova (1 / 1\u2009000)", "Milli-TestKova (1 / 1\u2009000)", 5},
    {"\u03bcKOVA", "\u03bctKOVA", "Micro-Kova (1 / 1\u2009000\u2009000)",
     "Micro-TestKova (1 / 1\u2009000\u2009000)", 2},
    {"vunds", "tvunds", "Ten Nano-Kova (1 / 100\u2009000\u2009000)",
     "Ten Nano-TestKova (1 / 100\u2009000\u2009000)", 0},
};
constexpr int UNIT_COUNT = std::size(UNITS);
constexpr int MAX_DIGITS = 19;

bool IsUnit(int unit)
{
    return unit >= 0 && unit < UNIT_COUNT;
}

bool IsMainNetwork()
{
    return Params().NetworkName() == CBaseChainParams::MAIN;
}

// Stricter than the toolkit's conversion, which overlooks white space at the ends and would take a
// sign that stood behind the point.
bool IsDigits(QStringView text)
{
    return std::ranges::all_of(text, [](QChar c) { return c >= '0' && c <= '9'; });
}
}  // namespace

QuenaryUnits::QuenaryUnits(QObject* parent) : QAbstractListModel(parent) {}

QList<QuenaryUnits::Unit> QuenaryUnits::availableUnits()
{
    return {Coin, MilliCoin, MicroCoin, Vund};
}

QString QuenaryUnits::name(int unit, bool isAsset, const QString& assetUnit)
{
    if (isAsset) return assetUnit;
    if (!IsUnit(unit)) return "???";
    return IsMainNetwork() ? UNITS[unit].name : UNITS[unit].testName;
}

QString QuenaryUnits::description(int unit)
{
    if (!IsUnit(unit)) return "???";
    return IsMainNetwork() ? UNITS[unit].description : UNITS[unit].testDescription;
}

qint64 QuenaryUnits::factor(int unit, bool isAsset)
{
    const bool known =
        isAsset ? unit >= MIN_ASSET_DECIMALS && unit <= MAX_ASSET_DECIMALS : IsUnit(unit);
    if (!known) return COIN;
    qint64 result = 1;
    for (int i = decimals(unit, isAsset); i > 0; --i) result *= 10;
    return result;
}

int QuenaryUnits::decimals(int unit, bool isAsset)
{
    if (isAsset) return unit;
    return IsUnit(unit) ? UNITS[unit].decimals : 0;
}

QString QuenaryUnits::format(int unit, CAmount amount, bool plusSign, SeparatorStyle separators,
                             bool isAsset)
{
    if (!isAsset && !IsUnit(unit)) return {};
    const quint64 divisor = factor(unit, isAsset);
    const quint64 magnitude = amount < 0 ? 0 - static_cast<quint64>(amount) : amount;

    QString text = QString::number(magnitude / divisor);
    if (separators == GroupAlways || (separators == GroupAboveFourDigits && text.size() > 4)) {
        for (int at = text.size() - 3; at > 0; at -= 3) text.insert(at, THIN_SPACE);
    }
    if (amount < 0) text.prepend('-');
    if (amount > 0 && plusSign) text.prepend('+');

    const int digits = decimals(unit, isAsset);
    if (digits > 0) text += '.' + QString::number(magnitude % divisor).rightJustified(digits, '0');
    return text;
}

QString QuenaryUnits::formatWithUnit(int unit, CAmount amount, bool plusSign,
                                     SeparatorStyle separators, bool isAsset,
                                     const QString& assetUnit)
{
    return format(unit, amount, plusSign, separators, isAsset) + ' ' +
           name(unit, isAsset, assetUnit);
}

QString QuenaryUnits::formatHtmlWithUnit(int unit, CAmount amount, bool plusSign,
                                         SeparatorStyle separators, bool isAsset,
                                         const QString& assetUnit)
{
    QString text =
        formatWithUnit(unit, amount, plusSign, separators, isAsset, assetUnit.toHtmlEscaped());
    text.replace(THIN_SPACE, "<span style='white-space: nowrap; font-size: 6pt'> </span>");
    return "<span style='white-space: nowrap;'>" + text + "</span>";
}

QString QuenaryUnits::floorWithUnit(int unit, CAmount amount, bool plusSign,
                                    SeparatorStyle separators)
{
    const int shown = std::clamp(QSettings().value("digits").toInt(), 0, decimals(unit));
    QString text = format(unit, amount, plusSign, separators);
    text.chop(decimals(unit) - shown);
    if (text.endsWith('.')) text.chop(1);
    return text + ' ' + name(unit);
}

bool QuenaryUnits::parse(int unit, const QString& value, CAmount* amount, bool isAsset)
{
    if (!isAsset && (!IsUnit(unit) || value.isEmpty())) return false;
    const int digits = decimals(unit, isAsset);

    const QStringList parts = QString(value).remove(' ').remove(THIN_SPACE).split('.');
    const QString whole = parts.first();
    const QString fraction = parts.value(1);
    if (parts.size() > 2 || fraction.size() > digits) return false;
    if (digits > MAX_DIGITS - whole.size()) return false;

    const int sign = whole.startsWith('-') || whole.startsWith('+');
    bool ok = IsDigits(QStringView(whole).mid(sign)) && IsDigits(fraction);
    const CAmount result = ok ? (whole + fraction.leftJustified(digits, '0')).toLongLong(&ok) : 0;
    if (amount) *amount = result;
    return ok;
}

QString QuenaryUnits::getAmountColumnTitle(int)
{
    return QObject::tr("Amount");
}

int QuenaryUnits::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : UNIT_COUNT;
}

QVariant QuenaryUnits::data(const QModelIndex& index, int role) const
{
    const int unit = index.row();
    if (!IsUnit(unit)) return {};
    switch (role) {
        case Qt::DisplayRole:
        case Qt::EditRole:
            return name(unit);
        case Qt::ToolTipRole:
            return description(unit);
        case UnitIdRole:
            return unit;
        default:
            return {};
    }
}
