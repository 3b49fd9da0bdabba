#include "qt/widgets/addressvalidators.h"

#include "keys/address.h"
#include "qt/util/guiutil.h"
#include "qt/widgets/qvalidatedlineedit.h"

#include <algorithm>

namespace
{
// Of the main network; nobody has its key.
constexpr char EXAMPLE_ADDRESS[] = "XyKbjEE2yjjyqidRcpWHp3X9UsTvNctnGY";

// What comes along when an address is copied from a page or a letter.
bool IsBlank(QChar c)
{
    constexpr QChar ZERO_WIDTH_SPACE(0x200b);
    return c.isSpace() || c == ZERO_WIDTH_SPACE || c == QChar::ByteOrderMark;
}

bool IsBase58(QChar c)
{
    return c.unicode() < 0x80 && c.isLetterOrNumber() && !QLatin1String("0OIl").contains(c);
}
}  // namespace

QValidator::State QuenaryAddressEntryValidator::validate(QString& input, int&) const
{
    if (input.isEmpty()) return Intermediate;
    const auto kept = std::remove_if(input.begin(), input.end(), IsBlank);
    input.truncate(static_cast<int>(kept - input.begin()));
    return std::all_of(input.cbegin(), input.cend(), IsBase58) ? Acceptable : Invalid;
}

QValidator::State QuenaryAddressCheckValidator::validate(QString& input, int&) const
{
    return CQuenaryAddress(input.toStdString()).IsValid() ? Acceptable : Invalid;
}

void GUIUtil::setupAddressWidget(QValidatedLineEdit* field, QWidget* parent)
{
    parent->setFocusProxy(field);
    field->setFont(fixedPitchFont());
    field->setPlaceholderText(QObject::tr("Enter a Kova address (e.g. %1)").arg(EXAMPLE_ADDRESS));
    field->setValidator(new QuenaryAddressEntryValidator(parent));
    field->setCheckValidator(new QuenaryAddressCheckValidator(parent));
}
