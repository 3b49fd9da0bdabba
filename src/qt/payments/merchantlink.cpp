#include "qt/payments/merchantlink.h"

#include "qt/payments/requestchecks.h"
#include "util/version.h"

#include <QDebug>
#include <QNetworkReply>
#include <QSslError>
#include <QTimer>

#include <algorithm>
#include <memory>

namespace
{
constexpr char BIP71_MIMETYPE_PAYMENTREQUEST[] = "application/kova-paymentrequest";
constexpr char BIP71_MIMETYPE_PAYMENT[] = "application/kova-payment";
constexpr char BIP71_MIMETYPE_PAYMENTACK[] = "application/kova-paymentack";

QNetworkRequest RequestFor(const QUrl& url, const char* acceptedType)
{
    QNetworkRequest request(url);
    request.setRawHeader("User-Agent", QByteArray::fromStdString(CLIENT_NAME));
    request.setRawHeader("Accept", acceptedType);
    // Otherwise the toolkit unpacks a compressed answer before its size can be seen.
    request.setRawHeader("Accept-Encoding", "identity");
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                         QNetworkRequest::ManualRedirectPolicy);
    return request;
}

void TakeData(QNetworkReply& reply, MerchantLink::Answer& answer)
{
    answer.body += reply.readAll();
    answer.size = answer.body.size();
    if (answer.size <= BIP70_MAX_PAYMENTREQUEST_SIZE) return;
    answer.size =
        std::max(answer.size, reply.header(QNetworkRequest::ContentLengthHeader).toLongLong());
    reply.abort();
}
}  // namespace

bool MerchantLink::canReach(const QUrl& url)
{
    return url.isValid() && (url.scheme() == "http" || url.scheme() == "https");
}

void MerchantLink::fetchRequest(const QUrl& url, Handler handler)
{
    follow(manager.get(RequestFor(url, BIP71_MIMETYPE_PAYMENTREQUEST)), url, handler);
}

void MerchantLink::sendPayment(const QUrl& url, const QByteArray& payment, Handler handler)
{
    QNetworkRequest request = RequestFor(url, BIP71_MIMETYPE_PAYMENTACK);
    request.setHeader(QNetworkRequest::ContentTypeHeader, BIP71_MIMETYPE_PAYMENT);
    request.setHeader(QNetworkRequest::ContentLengthHeader, payment.size());
    follow(manager.post(request, payment), url, handler);
}

void MerchantLink::follow(QNetworkReply* reply, const QUrl& url, const Handler& handler)
{
    const auto answer = std::make_shared<Answer>();
    answer->url = url;
    // The toolkit's own thread reads on while the window thread is busy, but no further than this.
    reply->setReadBufferSize(BIP70_MAX_PAYMENTREQUEST_SIZE + 1);

    QObject::connect(reply, &QNetworkReply::readyRead, &manager,
                     [=] { TakeData(*reply, *answer); });
    QObject::connect(reply, &QNetworkReply::sslErrors, &manager,
                     [answer](const QList<QSslError>& errors) {
                         for (const QSslError& error : errors) {
                             qWarning() << "PaymentServer::reportSslErrors:" << error;
                             answer->tlsErrors += error.errorString() + "\n";
                         }
                     });
    QTimer::singleShot(patience, reply, [reply, answer] {
        if (reply->isFinished()) return;
        answer->error = tr("It took too long.");
        reply->abort();
    });
    const auto finish = [reply, answer, handler] {
        if (reply->error() != QNetworkReply::NoError && answer->error.isEmpty()) {
            answer->error = reply->errorString();
        }
        reply->deleteLater();
        handler(*answer);
    };
    QObject::connect(reply, &QNetworkReply::finished, &manager, finish, Qt::QueuedConnection);
}
