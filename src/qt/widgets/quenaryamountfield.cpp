#include "qt/widgets/quenaryamountfield.h"

#include "qt/util/assettext.h"
#include "qt/util/units.h"
#include "qt/widgets/amountspinbox.h"
#include "qt/widgets/qvaluecombobox.h"
#include "qt/widgets/typednumber.h"

#include <QEvent>
#include <QHBoxLayout>
#include <QLabel>

namespace
{
// Room for the largest amount.
constexpr int COIN_BOX_WIDTH = 170;
constexpr int ASSET_BOX_WIDTH = 190;
}  // namespace

QuenaryAmountField::QuenaryAmountField(QWidget* parent)
    : QWidget(parent),
      amount(new AmountSpinBox(this)),
      unit(new QValueComboBox(this)),
      assetUnit(new QLabel(this))
{
    amount->setLocale(QLocale::c());
    amount->setFixedWidth(COIN_BOX_WIDTH);
    unit->setModel(new QuenaryUnits(this));
    assetUnit->setTextFormat(Qt::PlainText);
    assetUnit->hide();

    auto* const layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(amount, 1);
    layout->addWidget(unit);
    layout->addWidget(assetUnit);
    layout->addStretch();

    setFocusPolicy(Qt::TabFocus);
    setFocusProxy(amount);

    connect(amount, &AmountSpinBox::valueChanged, this, &QuenaryAmountField::valueChanged);
    connect(unit, qOverload<int>(&QComboBox::currentIndexChanged), this,
            &QuenaryAmountField::unitChanged);
    unitChanged(unit->currentIndex());
}

CAmount QuenaryAmountField::value() const
{
    return amount->value();
}

void QuenaryAmountField::setValue(const CAmount& value)
{
    amount->setValue(value);
}

QString QuenaryAmountField::textValue() const
{
    return amount->text().trimmed().remove(QuenaryUnits::THIN_SPACE);
}

void QuenaryAmountField::clear()
{
    amount->clear();
    unit->setCurrentIndex(0);
}

void QuenaryAmountField::updateAssetUnit(const QString& unitText, bool isAsset, int decimals)
{
    unit->setVisible(!isAsset);
    assetUnit->setText(AssetText::unit(unitText));
    assetUnit->setVisible(isAsset);
    amount->setFixedWidth(isAsset ? ASSET_BOX_WIDTH : COIN_BOX_WIDTH);
    amount->setAsset(isAsset, decimals, assetUnit->text());
}

void QuenaryAmountField::setDisplayUnit(int newUnit)
{
    unit->setValue(newUnit);
}

void QuenaryAmountField::setSingleStep(const CAmount& step)
{
    amount->setSingleStep(step);
}

void QuenaryAmountField::setEnabled(bool enabled)
{
    amount->setEnabled(enabled);
    unit->setEnabled(enabled);
}

void QuenaryAmountField::setReadOnly(bool readOnly)
{
    amount->setReadOnly(readOnly);
}

QString QuenaryAmountField::fault() const
{
    return amount->fault();
}

void QuenaryAmountField::setFault(const QString& fault)
{
    const QString ofText = amount->fault();
    TypedNumber::setFault(amount, ofText.isEmpty() ? fault : ofText);
}

void QuenaryAmountField::unitChanged(int index)
{
    unit->setToolTip(unit->itemData(index, Qt::ToolTipRole).toString());
    amount->setDisplayUnit(unit->itemData(index, QuenaryUnits::UnitIdRole).toInt());
}
