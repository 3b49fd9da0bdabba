// Payment URIs: kova:ADDRESS?amount=1.5&label=...&message=...&QL=1&assetName=...
#pragma once

#include <QString>

#include <optional>

class QUrl;
class SendCoinsRecipient;

namespace GUIUtil
{
// False, leaving the recipient alone, for another scheme, an amount that is none, or a "req-" item
// that is not understood. The address is not checked. The recipient may be null.
//
// An asset's amount is counted in the decimals of its own text, which need not be the asset's: a
// caller that knows those parses assetAmount again.
bool parseQuenaryURI(const QUrl& uri, SendCoinsRecipient* recipient);
bool parseQuenaryURI(QString uri, SendCoinsRecipient* recipient);

QString formatQuenaryURI(const SendCoinsRecipient& recipient);

// A URI can name, in its item "r", the URL of a merchant's request. The URL is not checked.
std::optional<QString> requestUrlOfURI(const QString& uri);
QString formatRequestURI(const QUrl& requestUrl);
}  // namespace GUIUtil
