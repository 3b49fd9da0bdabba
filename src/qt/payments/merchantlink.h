#pragma once

#include <QByteArray>
#include <QNetworkAccessManager>
#include <QString>
#include <QUrl>

#include <functional>

// The web requests to merchants: http and https only, no redirects, no TLS error passed over, and
// no answer kept beyond BIP70_MAX_PAYMENTREQUEST_SIZE.
//
// Window thread only. Transfers end with the link, and their handlers are then not called.
class MerchantLink
{
public:
    struct Answer {
        QUrl url;
        qint64 size = 0;    // as far as known; above the limit the transfer was broken off
        QString tlsErrors;  // one on each line
        QString error;      // empty when the body is complete
        QByteArray body;
    };
    // Called once, straight from the event loop, so it may open boxes.
    using Handler = std::function<void(const Answer&)>;

    static bool canReach(const QUrl& url);

    void setProxy(const QNetworkProxy& proxy) { manager.setProxy(proxy); }

    // Both need a URL that can be reached.
    void fetchRequest(const QUrl& url, Handler handler);
    void sendPayment(const QUrl& url, const QByteArray& payment, Handler handler);

private:
    void follow(QNetworkReply* reply, Handler handler);

    QNetworkAccessManager manager;
};
