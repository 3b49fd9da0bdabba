#include "qt/widgets/labeledit.h"

#include <QRegExpValidator>

QString cutToUtf8Bytes(QString text, int maxBytes, OuterSpace space)
{
    const auto fits = [&] {
        return (space == OuterSpace::IsFree ? text.trimmed() : text).toUtf8().size() <= maxBytes;
    };
    if (fits()) return text;

    // Every code unit is a byte at least, so a long paste need not be shortened one by one.
    const int freeLead = space == OuterSpace::IsFree ? text.indexOf(text.trimmed().front()) : 0;
    text.truncate(freeLead + maxBytes);
    while (!text.isEmpty() && (text.at(text.size() - 1).isHighSurrogate() || !fits())) text.chop(1);
    return text;
}

void limitUtf8Bytes(QLineEdit* field, int maxBytes, OuterSpace space)
{
    QObject::connect(field, &QLineEdit::textChanged, field, [=] {
        const QString cut = cutToUtf8Bytes(field->text(), maxBytes, space);
        if (cut.size() == field->text().size()) return;
        const int cursor = field->cursorPosition();
        field->setText(cut);
        field->setCursorPosition(std::min(cursor, cut.size()));
    });
}

LabelEdit::LabelEdit(int maxBytes, OuterSpace space, QWidget* parent) : QLineEdit(parent)
{
    const QRegExp rule(
        QString::fromUtf8("[a-zA-Z一-龥][a-zA-Z0-9-+*/。，$%^&*,!?.()#_一-龥 ]{1,150}"));
    setValidator(new QRegExpValidator(rule, this));
    limitUtf8Bytes(this, maxBytes, space);
}
