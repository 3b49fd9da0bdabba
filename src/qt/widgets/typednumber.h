// Numbers as users type and paste them. Every text stays as it is: what is no number turns red, its
// tool tip says why, and it is not used. Window thread only.
#pragma once

#include <QCoreApplication>
#include <QString>

#include <optional>

class QLineEdit;
class QWidget;

class TypedNumber
{
    Q_DECLARE_TR_FUNCTIONS(TypedNumber)

public:
    // An amount as the parsers take it: "1000.5" for "1 000,5". An empty text stays empty. Nothing
    // for a text that is no amount, or that may stand for two: "1,234".
    static std::optional<QString> amount(QString text);
    static std::optional<qint64> count(const QString& text, qint64 least, qint64 most);

    // Marks the field and says the fault, at once when the user is there; without a fault it looks
    // as usual.
    static void setFault(QWidget* field, const QString& fault);
    // Shows the tool tip of the field without waiting for the mouse.
    static void tellFault(const QWidget* field);
    static QString amountFault(qint64 least, qint64 most, int decimals);
    static QString countFault(qint64 least, qint64 most);

    // Marks the field whenever it holds anything else.
    static void expectCount(QLineEdit* edit, qint64 least, qint64 most);
};
