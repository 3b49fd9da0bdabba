#include "qt/widgets/amountspinbox.h"

#include "qt/util/units.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>

#include <algorithm>

std::unique_ptr<QKeyEvent> CommaAsPeriod(const QEvent* event)
{
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) return nullptr;
    const auto* const key = static_cast<const QKeyEvent*>(event);
    if (key->key() != Qt::Key_Comma) return nullptr;
    return std::make_unique<QKeyEvent>(key->type(), Qt::Key_Period, key->modifiers(), ".",
                                       key->isAutoRepeat(), key->count());
}

AmountSpinBox::AmountSpinBox(QWidget* parent) : QAbstractSpinBox(parent)
{
    setAlignment(Qt::AlignRight);
    connect(lineEdit(), &QLineEdit::textEdited, this, &AmountSpinBox::valueChanged);
    connect(lineEdit(), &QLineEdit::inputRejected, this, [this] {
        if (!typing) Q_EMIT pasteRefused();
    });
}

CAmount AmountSpinBox::value(bool* valid) const
{
    const std::optional<CAmount> amount = parse(text());
    if (valid) *valid = amount.has_value();
    return amount.value_or(0);
}

void AmountSpinBox::setValue(const CAmount& value)
{
    lineEdit()->setText(format(value));
    Q_EMIT valueChanged();
}

void AmountSpinBox::setDisplayUnit(int unit)
{
    const std::optional<CAmount> amount = parse(text());
    displayUnit = unit;
    if (amount && !text().isEmpty()) {
        setValue(*amount);
    } else {
        clear();
    }
}

void AmountSpinBox::setAsset(bool asset, int decimals)
{
    isAsset = asset;
    assetDecimals = decimals;
    clear();
}

bool AmountSpinBox::event(QEvent* event)
{
    const std::unique_ptr<QKeyEvent> period = CommaAsPeriod(event);
    return QAbstractSpinBox::event(period ? period.get() : event);
}

void AmountSpinBox::keyPressEvent(QKeyEvent* event)
{
    const QScopedValueRollback<bool> key(typing, !event->matches(QKeySequence::Paste));
    QAbstractSpinBox::keyPressEvent(event);
}

QValidator::State AmountSpinBox::validate(QString& text, int&) const
{
    // Never acceptable, so that leaving the box calls fixup.
    return text.isEmpty() || parse(text) ? QValidator::Intermediate : QValidator::Invalid;
}

void AmountSpinBox::fixup(QString& text) const
{
    const std::optional<CAmount> amount = parse(text);
    if (!amount || text.isEmpty()) return;
    text = format(*amount);
    lineEdit()->setText(text);
}

void AmountSpinBox::stepBy(int steps)
{
    const __int128 stepped = value() + static_cast<__int128>(steps) * step;
    setValue(static_cast<CAmount>(std::clamp<__int128>(stepped, 0, limit())));
}

QAbstractSpinBox::StepEnabled AmountSpinBox::stepEnabled() const
{
    if (isReadOnly()) return StepNone;
    if (text().isEmpty()) return StepUpEnabled;
    const std::optional<CAmount> amount = parse(text());
    StepEnabled enabled = StepNone;
    enabled.setFlag(StepDownEnabled, amount && *amount > 0);
    enabled.setFlag(StepUpEnabled, amount && *amount < limit());
    return enabled;
}

CAmount AmountSpinBox::limit() const
{
    return isAsset ? QuenaryUnits::maxAssets() : QuenaryUnits::maxMoney();
}

std::optional<CAmount> AmountSpinBox::parse(const QString& text) const
{
    CAmount amount = 0;
    if (!QuenaryUnits::parse(isAsset ? assetDecimals : displayUnit, text, &amount, isAsset) ||
        amount < 0 || amount > limit()) {
        return std::nullopt;
    }
    return amount;
}

QString AmountSpinBox::format(CAmount amount) const
{
    return QuenaryUnits::format(isAsset ? assetDecimals : displayUnit, amount, false,
                                QuenaryUnits::GroupAlways, isAsset);
}
