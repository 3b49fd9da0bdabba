#include "qt/widgets/typednumber.h"

#include "qt/util/guiutil.h"

#include <QLineEdit>
#include <QRegularExpression>
#include <QToolTip>

std::optional<QString> TypedNumber::amount(QString text)
{
    static const QRegularExpression GROUPED("^[1-9][0-9]{0,2},[0-9]{3}$");
    static const QRegularExpression NUMBER(
        "^(?=.*[0-9])0*([0-9]*|[1-9][0-9]{0,2}(?: [0-9]{3})+)(?:[.,]([0-9]*))?$");

    // What nobody sees, and the fields' own thin spaces: who changes a text need not move them.
    // Not the marks that turn the direction: "12" would show as "21".
    static const QRegularExpression IGNORED("[\u200b\u200e\ufeff\u2009]");
    static const QRegularExpression BLANK("\\p{Zs}");
    text = text.remove(IGNORED).replace(BLANK, " ").trimmed();
    if (text.isEmpty()) return text;
    const QRegularExpressionMatch parts = NUMBER.match(text);
    if (!parts.hasMatch() || GROUPED.match(text).hasMatch()) return std::nullopt;
    const QString whole = parts.captured(1).remove(' ');
    const QString decimals = parts.captured(2);
    return (whole.isEmpty() ? "0" : whole) + (decimals.isEmpty() ? "" : '.' + decimals);
}

std::optional<qint64> TypedNumber::count(const QString& text, qint64 least, qint64 most)
{
    bool isNumber = false;
    const qint64 number = text.toLongLong(&isNumber);
    if (!isNumber || number < least || number > most) return std::nullopt;
    return number;
}

void TypedNumber::setFault(QWidget* field, const QString& fault)
{
    GUIUtil::setValidInput(field, fault.isEmpty());
    if (field->toolTip() == fault) return;
    field->setToolTip(fault);
    if (field->hasFocus()) tellFault(field);
}

void TypedNumber::tellFault(const QWidget* field)
{
    while (field->focusProxy()) field = field->focusProxy();
    QToolTip::showText(field->mapToGlobal(QPoint(0, field->height())), field->toolTip());
}

QString TypedNumber::amountFault(qint64 least, qint64 most, int decimals)
{
    return tr("Enter an amount from %1 to %2: only digits and a point, at most %3 decimals.")
        .arg(least)
        .arg(most)
        .arg(decimals);
}

QString TypedNumber::countFault(qint64 least, qint64 most)
{
    return tr("Enter a whole number from %1 to %2.").arg(least).arg(most);
}

void TypedNumber::expectCount(QLineEdit* edit, qint64 least, qint64 most)
{
    QObject::connect(edit, &QLineEdit::textChanged, edit, [=](const QString& text) {
        setFault(edit,
                 text.isEmpty() || count(text, least, most) ? QString() : countFault(least, most));
    });
}
