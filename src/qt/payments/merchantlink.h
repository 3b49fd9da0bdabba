#pragma once

#include <QByteArray>
#include <QCoreApplication>
#include <QNetworkAccessManager>
#include <QString>
#include <QUrl>

#include <chrono>
#include <functional>

// The web requests to merchants: http and https only, no redirects, no TLS error passed over, and
// no answer kept beyond BIP70_MAX_PAYMENTREQUEST_SIZE.
//
// Window thread only. Transfers end with the link, and their handlers are then not called.
class MerchantLink
{
    Q_DECLARE_TR_FUNCTIONS(MerchantLink)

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

    // For the transfers that begin from now on.
    void setProxy(const QNetworkProxy& proxy) { manager.setProxy(proxy); }
    // How long a whole transfer may take, however lively it is.
    void setPatience(std::chrono::milliseconds time) { patience = time; }

    // Both need a URL that can be reached.
    void fetchRequest(const QUrl& url, Handler handler);
    void sendPayment(const QUrl& url, const QByteArray& payment, Handler handler);

private:
    void follow(QNetworkReply* reply, const QUrl& url, const Handler& handler);

    QNetworkAccessManager manager;
    std::chrono::milliseconds patience = std::chrono::minutes(1);
};
