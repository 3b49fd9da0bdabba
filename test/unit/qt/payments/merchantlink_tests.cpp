#include "qt/payments/merchantlink.h"

#include "connections/local.h"
#include "unit/qt/helpers.h"

#include <QNetworkProxy>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>

namespace
{
QString ErrorFrom(const QString& host, quint16 port,
                  std::chrono::milliseconds patience = std::chrono::minutes(1))
{
    MerchantLink link;
    link.setPatience(patience);
    std::optional<QString> error;
    link.fetchRequest(QUrl(QString("http://%1:%2/").arg(host).arg(port)),
                      [&](const MerchantLink::Answer& answer) { error = answer.error; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return error.has_value(); }, 60'000));
    return error.value_or("none");
}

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
    EXPECT_EQ(ErrorFrom("127.0.0.1", merchant.serverPort(), std::chrono::milliseconds(200)),
              "It took too long.");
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

TEST(MerchantLink, ANameLeadsToNoAddressOfAClosedNetwork)
{
    QTcpServer merchant;
    ASSERT_TRUE(merchant.listen(QHostAddress::LocalHost));
    int visits = 0;
    QObject::connect(&merchant, &QTcpServer::newConnection, [&] {
        ++visits;
        merchant.nextPendingConnection()->write("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
    });
    SetLimited(NET_IPV6);
    EXPECT_EQ(ErrorFrom("localhost", merchant.serverPort()), "");
    SetLimited(NET_IPV6, false);

    SetLimited(NET_IPV4);
    EXPECT_NE(ErrorFrom("localhost", merchant.serverPort()), "");
    SetLimited(NET_IPV4, false);
    EXPECT_EQ(visits, 1);
}
}  // namespace
