#include "qt/widgets/amountspinbox.h"

#include "primitives/amount.h"
#include "qt/util/units.h"
#include "qt/widgets/typednumber.h"

AmountSpinBox::AmountSpinBox(QWidget* parent) : NumberBox(COIN / 1000, parent)
{
    setAlignment(Qt::AlignRight);
    // What replaces a selection is another number.
    connect(lineEdit(), &QLineEdit::selectionChanged, this, [this] {
        if (lineEdit()->hasSelectedText()) fromComma = false;
    });
}

void AmountSpinBox::setDisplayUnit(int unit)
{
    const std::optional<qint64> amount = parse(text());
    displayUnit = unit;
    if (amount && !text().isEmpty()) {
        setValue(*amount);
    } else {
        clear();
    }
}

void AmountSpinBox::setAsset(bool asset, int decimals, const QString& unitText)
{
    isAsset = asset;
    assetDecimals = decimals;
    assetUnit = unitText;
    clear();
}

QValidator::State AmountSpinBox::validate(QString& text, int& pos) const
{
    // A comma shows as a point as long as it can be nothing else: "1.23", but then "1,234".
    if (const int point = text.indexOf('.'); fromComma && point >= 0) text[point] = ',';
    fromComma = text.count(',') == 1 && TypedNumber::amount(text);
    if (fromComma) text.replace(',', '.');
    return NumberBox::validate(text, pos);
}

qint64 AmountSpinBox::most() const
{
    return isAsset ? QuenaryUnits::maxAssets() : QuenaryUnits::maxMoney();
}

std::optional<qint64> AmountSpinBox::parse(const QString& text) const
{
    // Amounts are copied with their unit.
    const QString ownUnit = QuenaryUnits::name(displayUnit, isAsset, assetUnit);
    QString typed = text.trimmed();
    if (typed.endsWith(ownUnit)) typed.chop(ownUnit.size());
    const std::optional<QString> number = TypedNumber::amount(typed);
    CAmount amount = 0;
    if (!number || !QuenaryUnits::parse(unit(), *number, &amount, isAsset) || amount > most()) {
        return std::nullopt;
    }
    return amount;
}

QString AmountSpinBox::format(qint64 value) const
{
    fromComma = false;
    return QuenaryUnits::format(unit(), value, false, QuenaryUnits::GroupAlways, isAsset);
}

QString AmountSpinBox::describeFault() const
{
    if (text().isEmpty()) return {};
    return TypedNumber::amountFault(least(), most() / QuenaryUnits::factor(unit(), isAsset),
                                    QuenaryUnits::decimals(unit(), isAsset));
}
