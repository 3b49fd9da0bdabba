#include "qt/widgets/addressvalidators.h"

#include "keys/address.h"
#include "qt/util/guiutil.h"
#include "qt/widgets/qvalidatedlineedit.h"

#include <algorithm>

namespace
{
// Of the main network; nobody has its key.
constexpr char EXAMPLE_ADDRESS[] = "XyKbjEE2yjjyqidRcpWHp3X9UsTvNctnGY";

// White space and marks that come along when an address is copied from a page or a letter.
bool IsBlank(QChar c)
{
    constexpr QChar ZERO_WIDTH_SPACE(0x200b);
    return c.isSpace() || c == ZERO_WIDTH_SPACE || c == QChar::ByteOrderMark;
}
}  // namespace

QValidator::State QuenaryAddressEntryValidator::validate(QString& input, int&) const
{
    if (input.isEmpty()) return Intermediate;
    const auto kept = std::remove_if(input.begin(), input.end(), IsBlank);
    input.truncate(static_cast<int>(kept - input.begin()));
    return Acceptable;
}

QValidator::State QuenaryAddressCheckValidator::validate(QString& input, int&) const
{
    return CQuenaryAddress(input.toStdString()).IsValid() ? Acceptable : Invalid;
}

void GUIUtil::setupAddressWidget(QValidatedLineEdit* field, QWidget* parent)
{
    field->setFont(fixedPitchFont());
    field->setPlaceholderText(QObject::tr("Enter a Kova address (e.g. %1)").arg(EXAMPLE_ADDRESS));
    field->setValidator(new QuenaryAddressEntryValidator(parent));
    field->setFaultTip(QObject::tr(
        "This is no Kova address. Compare it with the original, or copy the whole address again."));
    field->setCheckValidator(new QuenaryAddressCheckValidator(parent));
}
