// What makes a line edit a field for an address.
#pragma once

#include <QValidator>

class QValidatedLineEdit;

// For every key: drops white space. Other wrong characters stay, so that the user sees them.
class QuenaryAddressEntryValidator : public QValidator
{
    Q_OBJECT

public:
    using QValidator::QValidator;
    State validate(QString& input, int& pos) const override;
};

// For the whole text: an address of the selected network.
class QuenaryAddressCheckValidator : public QValidator
{
    Q_OBJECT

public:
    using QValidator::QValidator;
    State validate(QString& input, int& pos) const override;
};

namespace GUIUtil
{
// Gives the field its font, placeholder, both validators, what it says when they refuse, and the focus
// that the parent gets. To be called before anything measures the field: the style sheet brings back
// the font of that time.
void setupAddressWidget(QValidatedLineEdit* field, QWidget* parent);
}  // namespace GUIUtil
