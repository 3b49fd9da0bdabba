#include "qt/app/paymentserver.h"

#include "keys/pubkey.h"
#include "paymentrequest.pb.h"
#include "qt/models/optionsmodel.h"
#include "qt/payments/requestchecks.h"
#include "qt/util/outsidetext.h"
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
    {
        LOCK(wallet.cs_wallet);
        // Any link can give a stranger's address the label.
        for (const CTxDestination& known : wallet.addressBook.GetAccountAddresses(label)) {
            if (IsMine(wallet, known) & MINE_SPENDABLE) return known;
        }
    }
    CPubKey key;
    if (!wallet.GetKeyFromPool(key, false)) return std::nullopt;
    wallet.SetAddressBook(key.GetID(), label, "refund");
    return key.GetID();
} catch (const std::exception& e) {
    qWarning("PaymentServer::fetchPaymentACK: %s", e.what());
    return std::nullopt;
}

// One line each, since the merchant chooses them.
QString Shown(const QUrl& url)
{
    return OutsideText::line(url.toDisplayString());
}

// Whatever lines the merchant writes, none passes for the program's own.
QString Marked(const QString& text)
{
    QStringList lines = text.split('\n');
    for (QString& line : lines) line = "> " + OutsideText::line(line, text.size() + 1);
    return lines.join('\n');
}

QString CommunicationError(const QUrl& url, const QString& reason)
{
    constexpr int LONGEST_REASON = 250;  // it may repeat the URL
    return PaymentServer::tr("Error communicating with %1: %2")
        .arg(Shown(url), OutsideText::line(reason, LONGEST_REASON));
}

RequestRefusal NetworkError(const QString& text)
{
    qWarning() << "PaymentServer::netRequestFinished:" << text;
    return {PaymentServer::tr("Payment request error"), text};
}

// Why there is no body to read; nothing when there is one.
QList<RequestRefusal> FailuresOf(const MerchantLink::Answer& answer)
{
    if (!verifySize(answer.size)) {
        return {{PaymentServer::tr("Payment request rejected"),
                 PaymentServer::tr("Payment request %1 is too large (%2 bytes, allowed %3 bytes).")
                     .arg(Shown(answer.url), QString::number(answer.size),
                          QString::number(BIP70_MAX_PAYMENTREQUEST_SIZE))}};
    }
    QList<RequestRefusal> failures;
    if (answer.error.isEmpty()) return failures;
    if (!answer.tlsErrors.isEmpty()) {
        failures.append({PaymentServer::tr("Network request error"), answer.tlsErrors});
    }
    failures.append(NetworkError(CommunicationError(answer.url, answer.error)));
    return failures;
}
}  // namespace

void PaymentServer::initNetManager()
{
    if (optionsModel) merchants.emplace();
}

QString PaymentServer::findWay(const QUrl& url)
{
    if (!MerchantLink::canReach(url)) return tr("Not an http or https URL");
    QNetworkProxy proxy;
    if (!optionsModel->getProxySettings(url.host(), proxy)) {
        return tr("The network options leave no way to it.");
    }
    if (proxy.type() == QNetworkProxy::NoProxy) {
        qDebug("PaymentServer::initNetManager: No active proxy server found.");
        proxy = {};  // the system's own settings apply
    } else {
        qDebug() << "PaymentServer::initNetManager: Using SOCKS5 proxy" << proxy.hostName() << ":"
                 << proxy.port();
    }
    merchants->setProxy(proxy);
    return {};
}

void PaymentServer::fetchRequest(const QUrl& url)
{
    if (!merchants) return;
    if (const QString obstacle = findWay(url); !obstacle.isEmpty()) {
        return refuse(NetworkError(CommunicationError(url, obstacle)));
    }
    merchants->fetchRequest(url, [this](const MerchantLink::Answer& answer) {
        const QList<RequestRefusal> failures = FailuresOf(answer);
        for (const RequestRefusal& failure : failures) refuse(failure);
        if (!failures.isEmpty()) return;
        if (PaymentRequestPlus request; request.parse(answer.body)) {
            return handleRequest(request, answer.url.toString());
        }
        qWarning("PaymentServer::netRequestFinished: Error parsing payment request");
        refuse({tr("Payment request error"), tr("Payment request cannot be parsed!")});
    });
}

void PaymentServer::fetchPaymentACK(CWallet* wallet, const SendCoinsRecipient& recipient,
                                    const QByteArray& transaction)
{
    const payments::PaymentDetails& details = recipient.paymentRequest.getDetails();
    if (!merchants || !details.has_payment_url()) return;
    const QUrl url(QString::fromStdString(details.payment_url()));
    if (const QString obstacle = findWay(url); !obstacle.isEmpty()) {
        // Later: the wallet stays unlocked for the payment until this call returns.
        return QTimer::singleShot(0, this, [this, url, obstacle] {
            reportAfterPayment({NetworkError(CommunicationError(url, obstacle))});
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
    if (const QList<RequestRefusal> failures = FailuresOf(answer); !failures.isEmpty()) {
        return reportAfterPayment(failures);
    }
    if (payments::PaymentACK ack; ack.ParseFromArray(answer.body.data(), answer.body.size())) {
        Q_EMIT receivedPaymentACK(QString::fromStdString(ack.memo()));
    } else {
        reportAfterPayment(
            {NetworkError(tr("Bad response from server %1").arg(Shown(answer.url)))});
    }
}

void PaymentServer::handlePaymentACK(const QString& paymentACKMsg)
{
    Q_EMIT message(
        tr("Payment acknowledged"),
        tr("The payment was sent. The merchant answers:") + "\n\n" + Marked(paymentACKMsg),
        Hub::ICON_INFORMATION | Hub::STYLE_MODAL);
}

void PaymentServer::refuse(const RequestRefusal& refusal)
{
    Q_EMIT message(refusal.title, refusal.text, Hub::STYLE_ERROR);
}

void PaymentServer::reportAfterPayment(const QList<RequestRefusal>& failures)
{
    QString text =
        tr("The payment is made, so do not pay again. But the merchant may not have "
           "heard of it yet:");
    for (const RequestRefusal& failure : failures) text += "\n\n" + failure.text.trimmed();
    Q_EMIT message(tr("Payment"), text, Hub::STYLE_WARNING);
}
