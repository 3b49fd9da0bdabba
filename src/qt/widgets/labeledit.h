#pragma once

#include <QLineEdit>

// Whether white space at the two ends of a text counts towards its limit.
enum class OuterSpace { Counts, IsFree };

// The longest beginning of the text whose UTF-8 form fits. No character is cut in two.
QString cutToUtf8Bytes(QString text, int maxBytes, OuterSpace space = OuterSpace::Counts);

// From now on, whatever is typed or set into the field loses its end until it fits.
void limitUtf8Bytes(QLineEdit* field, int maxBytes, OuterSpace space = OuterSpace::Counts);

// A field for a label or a short message: a Latin letter or an ideograph, followed by those, digits
// and common punctuation. The rule holds for what the user enters, the limit for every text.
class LabelEdit : public QLineEdit
{
    Q_OBJECT

public:
    static constexpr int ADDRESS_LABEL_BYTES = 60;

    explicit LabelEdit(int maxBytes, OuterSpace space = OuterSpace::Counts,
                       QWidget* parent = nullptr);
};
