#pragma once

#include <QDoubleValidator>

// The most that a filter for amounts takes, in whole units.
inline constexpr qint64 gFilterAmountMaxNum = 99'999'999'999'999;

// Lets through only the empty text and numbers within the range, written with a point in every
// locale.
class CustomDoubleValidator : public QDoubleValidator
{
public:
    using QDoubleValidator::QDoubleValidator;

    State validate(QString& text, int& position) const override;
};
