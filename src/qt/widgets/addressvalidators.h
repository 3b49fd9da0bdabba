// What makes a line edit a field for an address.
#pragma once

#include <QValidator>

class QValidatedLineEdit;

// For every key: drops white space. Whatever else is no address stays, so that the user sees it.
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
// Gives the field its font, placeholder, both validators, which the parent owns, and what it says
// when they refuse.
void setupAddressWidget(QValidatedLineEdit* field, QWidget* parent);
}  // namespace GUIUtil
