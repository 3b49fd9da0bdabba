#include "qt/widgets/customdoublevalidator.h"

#include "qt/widgets/typednumber.h"

#include <QLineEdit>

CustomDoubleValidator::CustomDoubleValidator(double bottom, double top, int decimals,
                                             QLineEdit* edit)
    : QDoubleValidator(bottom, top, decimals, edit)
{
    edit->setValidator(this);
    connect(edit, &QLineEdit::textChanged, this, [this, edit] {
        const QString most = QString::number(this->top(), 'f', 0);
        TypedNumber::setFault(
            edit, edit->hasAcceptableInput() ? QString() : TypedNumber::amountFault(most));
    });
}

QValidator::State CustomDoubleValidator::validate(QString& text, int&) const
{
    const std::optional<QString> number = TypedNumber::amount(text);
    if (!number || number->section('.', 1).size() > decimals()) return Intermediate;
    const double value = number->toDouble();
    return text.isEmpty() || (value >= bottom() && value <= top()) ? Acceptable : Intermediate;
}
