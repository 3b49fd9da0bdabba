#include "qt/payments/sendcoinsrecipient.h"

#include "qt/payments/uri.h"
#include "serialize/streams.h"

SendCoinsRecipient::SendCoinsRecipient(const QString& address, const QString& label, CAmount amount,
                                       int lockedMonths, const QString& message,
                                       const QString& remarks, bool isAsset,
                                       const std::string& assetName, int assetDecimals,
                                       const QString& assetUnit)
    : address(address),
      label(label),
      amount(amount),
      nLockedMonths(lockedMonths),
      message(message),
      remarks(remarks),
      fIsAsset(isAsset),
      nAssetDecimals(assetDecimals),
      assetUnit(assetUnit),
      assetName(assetName)
{
}

bool SendCoinsRecipient::isSameRequest(const SendCoinsRecipient& other) const
{
    if (paymentRequest.IsInitialized() != other.paymentRequest.IsInitialized()) return false;
    if (!paymentRequest.IsInitialized()) {
        // Only the text of an asset's amount says how much it is.
        return assetAmount == other.assetAmount &&
               GUIUtil::formatQuenaryURI(*this) == GUIUtil::formatQuenaryURI(other);
    }
    // A merchant may give each copy other addresses, and a file may have been stored twice.
    const bool sameSource = !requestSource.isEmpty() && requestSource == other.requestSource;
    return (sameSource && amount == other.amount && merchant == other.merchant) ||
           paymentRequest.asksForTheSame(other.paymentRequest);
}

void SendCoinsRecipient::write(CDataStream& stream) const
{
    std::string request;
    paymentRequest.SerializeToString(&request);
    stream << nVersion << address.toStdString() << label.toStdString() << amount
           << message.toStdString() << request << merchant.toStdString();
    if (nVersion < 2) return;
    stream << nLockedMonths << std::to_string(nAssetDecimals) << assetUnit.toStdString()
           << assetName << fIsAsset << fUseQuicklock;
}

void SendCoinsRecipient::read(CDataStream& stream)
{
    const auto bytes = [&stream] {
        std::string field;
        stream >> field;
        return field;
    };
    const auto text = [&bytes] { return QString::fromStdString(bytes()); };

    stream >> nVersion;
    address = text();
    label = text();
    stream >> amount;
    message = text();
    if (const std::string request = bytes(); !request.empty()) {
        paymentRequest.parse(QByteArray::fromStdString(request));
    }
    merchant = text();
    if (nVersion < 2) return;
    stream >> nLockedMonths;
    nAssetDecimals = text().toInt();
    assetUnit = text();
    assetName = bytes();
    stream >> fIsAsset >> fUseQuicklock;
}
