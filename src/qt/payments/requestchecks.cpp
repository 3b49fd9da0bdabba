#include "qt/payments/requestchecks.h"

#include "consensus/chainparams.h"
#include "keys/address.h"
#include "mempool/settings.h"
#include "paymentrequest.pb.h"
#include "primitives/transaction.h"
#include "qt/payments/certificates.h"
#include "qt/payments/sendcoinsrecipient.h"
#include "qt/util/units.h"
#include "script/standard.h"
#include "util/strencodings.h"

#include <QCoreApplication>
#include <QDebug>
#include <QFile>
#include <QFileInfo>

namespace
{
struct Refusals {
    Q_DECLARE_TR_FUNCTIONS(PaymentServer)

public:
    static RequestRefusal error(const QString& text) { return {tr("Payment request error"), text}; }
    static RequestRefusal rejected(const QString& text)
    {
        return {tr("Payment request rejected"), text};
    }

    static RequestRefusal empty() { return error(tr("Payment request is not initialized.")); }
    static RequestRefusal otherNetwork()
    {
        return rejected(tr("Payment request network doesn't match client network."));
    }
    static RequestRefusal expired() { return rejected(tr("Payment request expired.")); }
    static RequestRefusal customScript()
    {
        return rejected(
            tr("Unverified payment requests to custom payment scripts are unsupported."));
    }
    static RequestRefusal badAmount() { return rejected(tr("Invalid payment request.")); }
    static RequestRefusal dust(const QString& amount)
    {
        return error(
            tr("Requested payment amount of %1 is too small (considered dust).").arg(amount));
    }
};

bool verifyNetwork(const payments::PaymentDetails& details)
{
    const std::string& selected = Params().NetworkName();
    if (details.network() == selected) return true;
    qWarning(
        "PaymentServer::verifyNetwork: Payment request network \"%s\" doesn't match client network "
        "\"%s\".",
        SanitizeString(details.network()).c_str(), selected.c_str());
    return false;
}

bool verifyAmount(CAmount amount)
{
    if (amount >= 0 && amount <= MAX_MONEY) return true;
    qWarning(
        "PaymentServer::verifyAmount: Payment request amount out of allowed range (%lld, allowed "
        "0 - %lld).",
        qint64{amount}, qint64{MAX_MONEY});
    return false;
}
}  // namespace

bool verifySize(qint64 size)
{
    if (size <= BIP70_MAX_PAYMENTREQUEST_SIZE) return true;
    qWarning(
        "PaymentServer::verifySize: Payment request too large (%lld bytes, allowed %lld bytes).",
        size, BIP70_MAX_PAYMENTREQUEST_SIZE);
    return false;
}

bool readPaymentRequestFromFile(const QString& fileName, PaymentRequestPlus& request)
{
    QFile file(fileName);
    if (!QFileInfo(file).isFile() || !file.open(QFile::ReadOnly)) {
        qWarning() << "PaymentServer::readPaymentRequestFromFile: Failed to open" << fileName;
        return false;
    }
    if (!verifySize(file.size())) return false;
    // The system's own files claim to be empty, and some of them wait for ever when read.
    return request.parse(file.read(file.size()));
}

std::optional<RequestRefusal> processPaymentRequest(const PaymentRequestPlus& request,
                                                    SendCoinsRecipient& recipient, int displayUnit)
{
    if (!request.IsInitialized()) return Refusals::empty();
    if (!verifyNetwork(request.getDetails())) return Refusals::otherNetwork();
    if (request.isExpired()) return Refusals::expired();

    recipient.paymentRequest = request;
    recipient.message = QString::fromStdString(request.getDetails().memo());
    const bool authenticated = request.getMerchant(getCertStore(), recipient.merchant);

    QStringList addresses;
    for (const auto& [script, amount] : request.getPayTo()) {
        if (CTxDestination destination; ExtractDestination(script, destination)) {
            addresses.append(QString::fromStdString(CQuenaryAddress(destination).ToString()));
        } else if (!authenticated) {
            // The user would be told neither where the coins go nor who asks for them.
            return Refusals::customScript();
        }
        if (!verifyAmount(amount)) return Refusals::badAmount();
        if (CTxOut(amount, script).IsDustAt(minRelayTxFee)) {
            return Refusals::dust(QuenaryUnits::formatWithUnit(displayUnit, amount));
        }
        recipient.amount += amount;
        if (!verifyAmount(recipient.amount)) return Refusals::badAmount();
    }
    recipient.address = addresses.join("<br />");

    if (authenticated) {
        qDebug() << "PaymentServer::processPaymentRequest: Secure payment request from"
                 << recipient.merchant;
    } else {
        qDebug() << "PaymentServer::processPaymentRequest: Insecure payment request to"
                 << addresses.join(", ");
    }
    return std::nullopt;
}
