#include "qt/app/paymentserver.h"

#include "keys/pubkey.h"
#include "paymentrequest.pb.h"
#include "qt/models/optionsmodel.h"
#include "qt/payments/requestchecks.h"
#include "script/ismine.h"
#include "script/standard.h"
#include "util/ui_interface.h"
#include "wallet/wallet.h"

#include <QDebug>
#include <QNetworkProxy>
#include <QTimer>

namespace
{
using Hub = CClientUIInterface;

// The wallet's address with that label, or a new one that gets it.
std::optional<CTxDestination> RefundAddress(CWallet& wallet, const std::string& label)
try {
    // Any link can give a stranger's address the label.
    for (const CTxDestination& known : wallet.GetAccountAddresses(label)) {
        if (IsMine(wallet, known) & MINE_SPENDABLE) return known;
    }
    CPubKey key;
    if (!wallet.GetKeyFromPool(key, false)) return std::nullopt;
    wallet.SetAddressBook(key.GetID(), label, "refund");
    return key.GetID();
} catch (const std::exception& e) {
    qWarning("PaymentServer::fetchPaymentACK: %s", e.what());
    return std::nullopt;
}

QString CommunicationError(const QUrl& url, const QString& reason)
{
    return PaymentServer::tr("Error communicating with %1: %2").arg(url.toDisplayString(), reason);
}
}  // namespace

void PaymentServer::initNetManager()
{
    if (!optionsModel) return;
    merchants.emplace();
    if (QNetworkProxy proxy; optionsModel->getProxySettings(proxy)) {
        merchants->setProxy(proxy);
        qDebug("PaymentServer::initNetManager: Using SOCKS5 proxy %s:%d",
               qUtf8Printable(proxy.hostName()), proxy.port());
    } else {
        qDebug("PaymentServer::initNetManager: No active proxy server found.");
    }
}

void PaymentServer::fetchRequest(const QUrl& url)
{
    if (!merchants) return;
    merchants->fetchRequest(url, [this](const MerchantLink::Answer& answer) {
        if (!checkTransfer(answer)) return;
        if (PaymentRequestPlus request; request.parse(answer.body)) return handleRequest(request);
        qWarning("PaymentServer::netRequestFinished: Error parsing payment request");
        Q_EMIT message(tr("Payment request error"), tr("Payment request cannot be parsed!"),
                       Hub::STYLE_ERROR);
    });
}

void PaymentServer::fetchPaymentACK(CWallet* wallet, const SendCoinsRecipient& recipient,
                                    const QByteArray& transaction)
{
    const payments::PaymentDetails& details = recipient.paymentRequest.getDetails();
    if (!merchants || !details.has_payment_url()) return;
    const QUrl url(QString::fromStdString(details.payment_url()));
    if (!MerchantLink::canReach(url)) {
        // Later: the wallet stays unlocked for the payment until this call returns.
        return QTimer::singleShot(0, this, [this, url] {
            reportNetworkError(CommunicationError(url, tr("Not an http or https URL")));
        });
    }

    payments::Payment payment;
    payment.set_merchant_data(details.merchant_data());
    payment.add_transactions(transaction.toStdString());
    const QString label = tr("Refund from %1").arg(recipient.merchant);
    if (const auto refund = RefundAddress(*wallet, label.toStdString())) {
        const CScript script = GetScriptForDestination(*refund);
        payment.add_refund_to()->set_script(std::string(script.begin(), script.end()));
    } else {
        qWarning("PaymentServer::fetchPaymentACK: Error getting refund key, refund_to not set");
    }

    std::string bytes;
    if (!payment.SerializeToString(&bytes)) {
        qWarning("PaymentServer::fetchPaymentACK: Error serializing payment message");
        return;
    }
    merchants->sendPayment(
        url, QByteArray::fromStdString(bytes),
        [this](const MerchantLink::Answer& answer) { handleAcknowledgement(answer); });
}

void PaymentServer::handleAcknowledgement(const MerchantLink::Answer& answer)
{
    if (!checkTransfer(answer)) return;
    if (payments::PaymentACK ack; ack.ParseFromArray(answer.body.data(), answer.body.size())) {
        Q_EMIT receivedPaymentACK(QString::fromStdString(ack.memo()));
    } else {
        reportNetworkError(tr("Bad response from server %1").arg(answer.url.toDisplayString()));
    }
}

void PaymentServer::handlePaymentACK(const QString& paymentACKMsg)
{
    Q_EMIT message(tr("Payment acknowledged"), paymentACKMsg,
                   Hub::ICON_INFORMATION | Hub::STYLE_MODAL);
}

bool PaymentServer::checkTransfer(const MerchantLink::Answer& answer)
{
    if (!verifySize(answer.size)) {
        Q_EMIT message(tr("Payment request rejected"),
                       tr("Payment request %1 is too large (%2 bytes, allowed %3 bytes).")
                           .arg(answer.url.toDisplayString(), QString::number(answer.size),
                                QString::number(BIP70_MAX_PAYMENTREQUEST_SIZE)),
                       Hub::STYLE_ERROR);
        return false;
    }
    if (answer.error.isEmpty()) return true;
    if (!answer.tlsErrors.isEmpty()) {
        Q_EMIT message(tr("Network request error"), answer.tlsErrors, Hub::STYLE_ERROR);
    }
    reportNetworkError(CommunicationError(answer.url, answer.error));
    return false;
}

void PaymentServer::reportNetworkError(const QString& text)
{
    qWarning() << "PaymentServer::netRequestFinished:" << text;
    Q_EMIT message(tr("Payment request error"), text, Hub::STYLE_ERROR);
}
