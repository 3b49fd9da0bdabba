#include "qt/payments/merchantlink.h"

#include "unit/qt/helpers.h"

#include <QNetworkProxy>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>

namespace
{
TEST(MerchantLink, ALivelyMerchantWhoNeverEndsIsLeft)
{
    QTcpServer merchant;
    ASSERT_TRUE(merchant.listen(QHostAddress::LocalHost));
    QObject::connect(&merchant, &QTcpServer::newConnection, [&] {
        QTcpSocket* const socket = merchant.nextPendingConnection();
        socket->write("HTTP/1.1 200 OK\r\n\r\n");
        auto* const drip = new QTimer(socket);
        QObject::connect(drip, &QTimer::timeout, socket, [=] { socket->write("x"); });
        drip->start(20);
    });
    MerchantLink link;
    link.setPatience(std::chrono::milliseconds(200));
    QString error;
    link.fetchRequest(QUrl(QString("http://127.0.0.1:%1/").arg(merchant.serverPort())),
                      [&](const MerchantLink::Answer& answer) { error = answer.error; });
    EXPECT_TRUE(Eventually([&] { return error == "It took too long."; }));
}

TEST(MerchantLink, AProxyLooksTheNameUp)
{
    QTcpServer proxy;
    ASSERT_TRUE(proxy.listen(QHostAddress::LocalHost));
    QByteArray asked;
    QObject::connect(&proxy, &QTcpServer::newConnection, [&] {
        QTcpSocket* const socket = proxy.nextPendingConnection();
        QObject::connect(socket, &QTcpSocket::readyRead, socket, [&, socket] {
            asked += socket->readAll();
            // No password is needed; the host refuses.
            socket->write(asked.size() < 4 ? QByteArray("\x05\0", 2)
                                           : QByteArray("\x05\x05\0\x01\0\0\0\0\0\0", 10));
        });
    });
    MerchantLink link;
    link.setProxy(QNetworkProxy(QNetworkProxy::Socks5Proxy, "127.0.0.1", proxy.serverPort()));
    bool answered = false;
    link.fetchRequest(QUrl("http://shop.example/"), [&](const auto&) { answered = true; });
    EXPECT_TRUE(Eventually([&] { return answered; }));
    EXPECT_TRUE(asked.endsWith(QByteArray("\x03\x0cshop.example\0P", 16))) << asked.toHex().data();
}
}  // namespace
