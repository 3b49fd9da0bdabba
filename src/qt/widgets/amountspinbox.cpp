#include "qt/widgets/amountspinbox.h"

#include "primitives/amount.h"
#include "qt/util/units.h"
#include "qt/widgets/typednumber.h"

#include <QScopedValueRollback>

AmountSpinBox::AmountSpinBox(QWidget* parent) : NumberBox(COIN / 1000, parent)
{
    setAlignment(Qt::AlignRight);
}

void AmountSpinBox::setDisplayUnit(int unit)
{
    const std::optional<qint64> amount = parse(text());
    displayUnit = unit;
    if (amount && !text().isEmpty()) {
        setValue(*amount);
    } else {
        clear();
        Q_EMIT valueChanged();
    }
}

void AmountSpinBox::setAsset(bool asset, int decimals)
{
    isAsset = asset;
    assetDecimals = decimals;
    clear();
}

QValidator::State AmountSpinBox::validate(QString& text, int& pos) const
{
    // A comma shows as a point as long as it can be nothing else: "1.23", but then "1,234".
    if (!beforeComma.isEmpty() && text.startsWith(beforeComma + '.')) {
        text[beforeComma.size()] = ',';
    }
    const bool comma = text.count(',') == 1 && TypedNumber::amount(text);
    beforeComma = comma ? text.section(',', 0, 0) : QString();
    if (comma) text.replace(',', '.');
    return NumberBox::validate(text, pos);
}

qint64 AmountSpinBox::most() const
{
    return isAsset ? QuenaryUnits::maxAssets() : QuenaryUnits::maxMoney();
}

std::optional<qint64> AmountSpinBox::parse(const QString& text) const
{
    const std::optional<QString> number = TypedNumber::amount(text);
    CAmount amount = 0;
    if (!number ||
        !QuenaryUnits::parse(isAsset ? assetDecimals : displayUnit, *number, &amount, isAsset) ||
        amount > most()) {
        return std::nullopt;
    }
    return amount;
}

QString AmountSpinBox::format(qint64 value) const
{
    beforeComma.clear();
    return QuenaryUnits::format(isAsset ? assetDecimals : displayUnit, value, false,
                                QuenaryUnits::GroupAlways, isAsset);
}

QString AmountSpinBox::describeFault() const
{
    if (text().isEmpty()) return {};
    const QScopedValueRollback<QString> unchanged(beforeComma);  // by what is not in the box
    return TypedNumber::amountFault(format(most()));
}
