#include "qt/models/history/updatetransaction.h"
#include "qt/pages/overview/overviewentry.h"
#include "unit/qt/helpers.h"

#include <QBuffer>
#include <QLabel>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QTcpServer>
#include <QTcpSocket>

namespace
{
TEST(AssetLogo, ComesThroughTheProxyAndIsFittedIn)
{
    QImage wide(200, 100, QImage::Format_RGB32);
    wide.fill(Qt::red);
    QBuffer png;
    wide.save(&png, "PNG");

    QTcpServer proxy;
    ASSERT_TRUE(proxy.listen(QHostAddress::LocalHost));
    OverViewEntry entry({});
    entry.fetchLogo("http://logo.invalid/no-suffix",
                    {QNetworkProxy::HttpProxy, "127.0.0.1", proxy.serverPort()});
    ASSERT_TRUE(Eventually([&] { return proxy.hasPendingConnections(); }));
    QTcpSocket* socket = proxy.nextPendingConnection();
    ASSERT_TRUE(Eventually([&] { return socket->canReadLine(); }));
    EXPECT_TRUE(socket->readLine().startsWith("GET http://logo.invalid/no-suffix "));
    socket->write("HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(png.size()) +
                  "\r\n\r\n" + png.data());

    const auto* logo = entry.findChild<QLabel*>("iconLabel");
    EXPECT_TRUE(
        Eventually([&] { return logo->pixmap(Qt::ReturnByValue).size() == QSize(40, 20); }));
}

TEST(AssetLogo, IsFetchedFromTheWebOnly)
{
    for (const char* address : {"", "file:///etc/passwd", "ftp://127.0.0.1/a.png", "qrc:/a"}) {
        OverViewEntry entry({});
        entry.fetchLogo(address, QNetworkProxy::NoProxy);
        EXPECT_FALSE(entry.findChild<QNetworkAccessManager*>()) << address;
    }
}
}  // namespace
