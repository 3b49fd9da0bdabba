#include "qt/widgets/qvalidatedlineedit.h"

#include "qt/util/guiutil.h"

#include <QValidator>

QValidatedLineEdit::QValidatedLineEdit(QWidget* parent) : QLineEdit(parent)
{
    connect(this, &QLineEdit::textChanged, this, [this] { setValid(true); });
}

void QValidatedLineEdit::clear()
{
    setValid(true);
    QLineEdit::clear();
}

void QValidatedLineEdit::setCheckValidator(const QValidator* validator)
{
    checkValidator = validator;
}

bool QValidatedLineEdit::isValid() const
{
    return (checkValidator && checkAccepts()) || valid;
}

void QValidatedLineEdit::setValid(bool newValid)
{
    if (valid == newValid) return;
    valid = newValid;
    GUIUtil::setValidInput(this, valid);
    if (faultTip.isEmpty()) return;
    if (!valid) usualTip = toolTip();
    setToolTip(valid ? usualTip : faultTip);
}

void QValidatedLineEdit::setEnabled(bool enabled)
{
    if (enabled) {
        checkValidity();
    } else {
        setValid(true);
    }
    QLineEdit::setEnabled(enabled);
}

void QValidatedLineEdit::focusOutEvent(QFocusEvent* event)
{
    checkValidity();
    QLineEdit::focusOutEvent(event);
}

bool QValidatedLineEdit::checkAccepts() const
{
    QString copy = text();
    int position = 0;
    return checkValidator->validate(copy, position) == QValidator::Acceptable;
}

void QValidatedLineEdit::checkValidity()
{
    setValid(text().isEmpty() || (hasAcceptableInput() && (!checkValidator || checkAccepts())));
}
