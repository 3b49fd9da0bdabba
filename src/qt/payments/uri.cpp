#include "qt/payments/uri.h"

#include "payload/names.h"
#include "qt/payments/sendcoinsrecipient.h"
#include "qt/util/guiutil.h"
#include "qt/util/units.h"

#include <QStringList>
#include <QUrl>
#include <QUrlQuery>

namespace
{
const std::string COIN_NAME = gStrKova.toStdString();

// False for a required item that is not understood.
bool ReadItem(QString key, const QByteArray& bytes, SendCoinsRecipient& recipient,
              QString& amountText)
{
    const QString value = QString::fromUtf8(bytes);
    const bool required = key.startsWith("req-");
    if (required) key.remove(0, 4);

    if (key == "label") {
        recipient.label = value;
    } else if (key == "message") {
        recipient.message = value;
    } else if (key == "QL") {
        if (value == "1") recipient.fUseQuicklock = true;
    } else if (key == "amount") {
        if (!value.isEmpty()) amountText = value;
    } else if (required) {
        return false;
    } else if (key == "assetName" && !value.isEmpty()) {
        // No asset can have the coin's own name, however it is written.
        recipient.fIsAsset = ToLower(bytes.toStdString()) != ToLower(COIN_NAME);
        recipient.assetName = recipient.fIsAsset ? bytes.toStdString() : COIN_NAME;
    }
    return true;
}

bool ReadAmount(const QString& text, SendCoinsRecipient& recipient)
{
    // "1 5" may be two numbers.
    if (text.contains(' ') || text.contains(QuenaryUnits::THIN_SPACE)) return false;
    if (!recipient.fIsAsset)
        return QuenaryUnits::parse(QuenaryUnits::Coin, text, &recipient.amount);

    recipient.assetAmount = text;
    const QStringList parts = text.split('.');
    if (parts.size() < 2) return true;
    recipient.nAssetDecimals = parts[1].size();
    return QuenaryUnits::parse(recipient.nAssetDecimals, text, &recipient.amount, true);
}
}  // namespace

namespace GUIUtil
{
bool parseQuenaryURI(const QUrl& uri, SendCoinsRecipient* recipient)
{
    if (!uri.isValid() || uri.scheme() != "kova") return false;

    SendCoinsRecipient read;
    read.address = uri.path(QUrl::FullyDecoded);
    if (read.address.endsWith('/')) read.address.chop(1);
    // The address book and the form know it without the blanks, which are valid around an address.
    read.address = read.address.trimmed();
    read.assetName = COIN_NAME;

    // Read last: any item may tell whether the amount is one of coins or of an asset.
    QString amountText;
    for (const auto& [key, value] : QUrlQuery(uri).queryItems(QUrl::FullyEncoded)) {
        if (!ReadItem(QUrl::fromPercentEncoding(key.toLatin1()),
                      QByteArray::fromPercentEncoding(value.toLatin1()), read, amountText)) {
            return false;
        }
    }
    if (!amountText.isEmpty() && !ReadAmount(amountText, read)) return false;

    if (recipient) *recipient = read;
    return true;
}

bool parseQuenaryURI(QString uri, SendCoinsRecipient* recipient)
{
    // Behind the slashes the address would be a host name, and lose its capitals.
    if (uri.startsWith("kova://", Qt::CaseInsensitive)) uri.replace(0, 7, "kova:");
    return parseQuenaryURI(QUrl(uri), recipient);
}

QString formatQuenaryURI(const SendCoinsRecipient& recipient)
{
    QStringList items;
    const auto addBytes = [&items](const char* key, const QByteArray& value) {
        items << key + ('=' + QString::fromLatin1(value.toPercentEncoding()));
    };
    const auto add = [&](const char* key, const QString& value) { addBytes(key, value.toUtf8()); };
    if (recipient.amount != 0) {
        const int unit = recipient.fIsAsset ? recipient.nAssetDecimals : QuenaryUnits::Coin;
        add("amount", QuenaryUnits::format(unit, recipient.amount, false, QuenaryUnits::GroupNever,
                                           recipient.fIsAsset));
    }
    if (!recipient.label.isEmpty()) add("label", recipient.label);
    if (!recipient.message.isEmpty()) add("message", recipient.message);
    if (recipient.fUseQuicklock) add("QL", "1");
    if (recipient.fIsAsset) addBytes("assetName", QByteArray::fromStdString(recipient.assetName));
    return "kova:" + recipient.address + (items.isEmpty() ? "" : "?") + items.join('&');
}

std::optional<QString> requestUrlOfURI(const QString& uri)
{
    const QUrlQuery query{QUrl(uri)};
    if (!query.hasQueryItem("r")) return std::nullopt;
    return query.queryItemValue("r", QUrl::FullyDecoded);
}

QString formatRequestURI(const QUrl& requestUrl)
{
    return "kova:?r=" + QString::fromLatin1(QUrl::toPercentEncoding(requestUrl.toString()));
}
}  // namespace GUIUtil
