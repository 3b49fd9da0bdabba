#include "qt/widgets/customdoublevalidator.h"

#include "qt/widgets/typednumber.h"

#include <QLineEdit>

CustomDoubleValidator::CustomDoubleValidator(qint64 bottom, qint64 top, int decimals,
                                             QLineEdit* edit)
    : QDoubleValidator(bottom, top, decimals, edit)
{
    edit->setValidator(this);
    const QString fault = TypedNumber::amountFault(bottom, top, decimals);
    connect(edit, &QLineEdit::textChanged, this, [edit, fault] {
        TypedNumber::setFault(edit, edit->hasAcceptableInput() ? QString() : fault);
    });
}

QValidator::State CustomDoubleValidator::validate(QString& text, int&) const
{
    const std::optional<QString> number = TypedNumber::amount(text);
    if (!number || number->section('.', 1).size() > decimals()) return Intermediate;
    const double value = number->toDouble();
    return text.isEmpty() || (value >= bottom() && value <= top()) ? Acceptable : Intermediate;
}
