#include "qt/widgets/lockedmonthfield.h"

#include "consensus/limits.h"
#include "qt/util/guiutil.h"
#include "qt/widgets/amountspinbox.h"

#include <QCoreApplication>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QSpinBox>

namespace
{
constexpr int MIN_MONTHS = 1;
constexpr int FIRST_MONTHS = 6;
}  // namespace

LockedMonthField::LockedMonthField(QWidget* parent) : QWidget(parent), months(new QSpinBox(this))
{
    months->setLocale(QLocale::c());
    months->setRange(MIN_MONTHS, MAX_LOCK_MONTHS);
    months->setValue(FIRST_MONTHS);
    months->setMaximumWidth(200);
    months->installEventFilter(this);

    auto* const layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(months);
    layout->addStretch();

    setFocusPolicy(Qt::TabFocus);
    setFocusProxy(months);
    connect(months, &QSpinBox::textChanged, this, &LockedMonthField::textChanged);
    connect(months, &QSpinBox::textChanged, this, [this] { setValid(true); });
    // "240" leaves 24 in the box.
    connect(months->findChild<QLineEdit*>(), &QLineEdit::inputRejected, this,
            [this] { setValid(false); });
}

QString LockedMonthField::text() const
{
    return months->text();
}

int LockedMonthField::value(bool* valid) const
{
    if (valid) *valid = true;
    return text().toInt();
}

void LockedMonthField::setValue(int value)
{
    months->setValue(value);
    setValid(true);
}

bool LockedMonthField::validate()
{
    const bool valid = months->value() >= MIN_MONTHS && months->value() <= MAX_LOCK_MONTHS;
    setValid(valid);
    return valid;
}

void LockedMonthField::setValid(bool valid)
{
    GUIUtil::setValidInput(months, valid);
}

bool LockedMonthField::eventFilter(QObject* object, QEvent* event)
{
    if (const std::unique_ptr<QKeyEvent> period = CommaAsPeriod(event)) {
        QCoreApplication::sendEvent(object, period.get());
        return true;
    }
    return QWidget::eventFilter(object, event);
}
