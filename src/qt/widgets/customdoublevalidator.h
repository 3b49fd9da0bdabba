#pragma once

#include <QDoubleValidator>

class QLineEdit;

// Accepts the empty text and amounts within the range. Every other text stays as well, and the line
// edit, which gets and owns the validator, is red.
class CustomDoubleValidator : public QDoubleValidator
{
public:
    CustomDoubleValidator(qint64 bottom, qint64 top, int decimals, QLineEdit* edit);

    State validate(QString& text, int& position) const override;
};
