#include "qt/widgets/numberbox.h"

#include "qt/widgets/typednumber.h"

#include <algorithm>

NumberBox::NumberBox(qint64 step, QWidget* parent) : QAbstractSpinBox(parent), step(step)
{
    connect(lineEdit(), &QLineEdit::textEdited, this, &NumberBox::valueChanged);
    connect(this, &NumberBox::valueChanged, this, [this] { TypedNumber::setFault(this, fault()); });
}

void NumberBox::setValue(qint64 value)
{
    lineEdit()->setText(format(value));
    Q_EMIT valueChanged();
}

void NumberBox::clear()
{
    QAbstractSpinBox::clear();
    Q_EMIT valueChanged();
}

QString NumberBox::fault() const
{
    return parse(text()) ? QString() : describeFault();
}

QValidator::State NumberBox::validate(QString&, int&) const
{
    // Never acceptable, so that leaving the box calls fixup; never invalid, so that no key is lost.
    return QValidator::Intermediate;
}

void NumberBox::fixup(QString& text) const
{
    const std::optional<qint64> number = parse(text);
    if (!number || text.isEmpty()) return;
    text = format(*number);
    lineEdit()->setText(text);
}

void NumberBox::stepBy(int steps)
{
    const __int128 stepped = value() + static_cast<__int128>(steps) * step;
    setValue(static_cast<qint64>(std::clamp<__int128>(stepped, least(), most())));
}

QAbstractSpinBox::StepEnabled NumberBox::stepEnabled() const
{
    if (isReadOnly()) return StepNone;
    if (text().isEmpty()) return StepUpEnabled;
    const std::optional<qint64> number = parse(text());
    StepEnabled enabled = StepNone;
    enabled.setFlag(StepDownEnabled, number && *number > least());
    enabled.setFlag(StepUpEnabled, number && *number < most());
    return enabled;
}

CountBox::CountBox(qint64 least, qint64 most, QWidget* parent)
    : NumberBox(1, parent), smallest(least), largest(most)
{
}

std::optional<qint64> CountBox::parse(const QString& text) const
{
    return TypedNumber::count(text, smallest, largest);
}

QString CountBox::format(qint64 value) const
{
    // An option may be stored with a value from elsewhere.
    return QString::number(std::clamp(value, smallest, largest));
}

QString CountBox::describeFault() const
{
    return TypedNumber::countFault(smallest, largest);
}
