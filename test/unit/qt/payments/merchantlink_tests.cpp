#include "qt/payments/merchantlink.h"

#include "connections/local.h"
#include "unit/qt/helpers.h"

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
