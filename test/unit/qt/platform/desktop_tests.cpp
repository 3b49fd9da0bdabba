#include "qt/platform/desktop.h"

#include "consensus/chainparams.h"
#include "qt/platform/freedesktopimage.h"
#include "qt/platform/growl.h"
#include "qt/platform/notificator.h"
#include "unit/qt/helpers.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <QDir>
#include <QMainWindow>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>
#include <QUrl>

#include <future>

namespace
{
constexpr char SERVICE[] = "org.freedesktop.Notifications";

// A session bus of this program's own. It can start what a test puts into its folder.
class Bus : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        QFile config(folder.filePath("bus.conf"));
        config.open(QFile::WriteOnly);
        config.write(
            "<busconfig><listen>unix:dir=" + QUrl::toPercentEncoding(folder.path(), "/") +
            "</listen><servicedir>" + folder.path().toUtf8() +
            "</servicedir><policy context='default'><allow own='*'/>"
            "<allow send_destination='*'/><allow receive_sender='*'/></policy></busconfig>");
        config.close();
        daemon = new QProcess;
        daemon->start("dbus-daemon", {"--config-file=" + config.fileName(), "--print-address"});
        ASSERT_TRUE(Eventually([] { return daemon->canReadLine(); }));
        qputenv("DBUS_SESSION_BUS_ADDRESS", daemon->readLine().trimmed());
    }
    static void TearDownTestSuite()
    {
        daemon->terminate();
        daemon->waitForFinished();
        delete daemon;
    }

    static inline const QTemporaryDir folder;
    static inline QProcess* daemon;
};

// Takes one notification and any question, on a thread and a connection of its own.
class Service : public QDBusVirtualObject
{
public:
    Service() : bus(QDBusConnection::connectToBus(QDBusConnection::SessionBus, "service"))
    {
        moveToThread(&worker);
        worker.start();
        EXPECT_TRUE(bus.registerVirtualObject("/org/freedesktop/Notifications", this));
        EXPECT_TRUE(bus.registerService(SERVICE));
    }
    ~Service() override
    {
        bus.unregisterService(SERVICE);
        bus.unregisterObject("/org/freedesktop/Notifications");
        worker.quit();
        worker.wait();
    }

    QString introspect(const QString&) const override
    {
        return QString("<interface name='%1'><method name='Notify'/></interface>").arg(SERVICE);
    }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& caller) override
    {
        if (message.member() != "Notify") return caller.send(message.createReply());
        call.set_value(message);
        return true;
    }

    std::promise<QDBusMessage> call;

private:
    QDBusConnection bus;
    QThread worker;
};

TEST_F(Bus, TheServiceGetsTheNoticeAsText)
{
    Service service;
    QImage picture(2, 1, QImage::Format_RGB32);
    picture.setPixelColor(0, 0, Qt::red);
    picture.setPixelColor(1, 0, Qt::blue);
    Notificator("Kova", nullptr, nullptr)
        .notify(Notificator::Information, "A & B", "<img src=x>", QPixmap::fromImage(picture), 77);

    std::future<QDBusMessage> arrival = service.call.get_future();
    ASSERT_EQ(arrival.wait_for(std::chrono::minutes(2)), std::future_status::ready);
    const QDBusMessage call = arrival.get();
    ASSERT_EQ(call.signature(), "susssasa{sv}i");
    const QVariantList arguments = call.arguments();
    EXPECT_EQ(arguments[0].toString(), "Kova");
    EXPECT_EQ(arguments[3].toString(), "A & B");
    EXPECT_EQ(arguments[4].toString(), "&lt;img src=x&gt;");
    EXPECT_EQ(arguments[7].toInt(), 77);

    const auto icon = qdbus_cast<QVariantMap>(arguments[6])["icon_data"].value<QDBusArgument>();
    EXPECT_EQ(icon.currentSignature(), "(iiibiiay)");
    const auto image = qdbus_cast<FreedesktopImage>(icon);
    EXPECT_EQ(std::tuple(image.width, image.height, image.stride), std::tuple(2, 1, 8));
    EXPECT_EQ(image.pixels, QByteArray::fromHex("ff0000ff0000ffff"));
}

TEST_F(Bus, AServiceThatIsSlowToStartGetsLaterNotices)
{
    // The bus goes on waiting for the name when the command ends without an error.
    QFile entry(folder.filePath("slow.service"));
    entry.open(QFile::WriteOnly);
    entry.write("[D-BUS Service]\nName=org.freedesktop.Notifications\nExec=/bin/true\n");
    entry.close();
    Notificator notificator("Kova", nullptr, nullptr);

    Service service;
    // It answers in turn, so the notificator has its answer after this one.
    QDBusConnection::sessionBus().call(QDBusMessage::createMethodCall(
        SERVICE, "/org/freedesktop/Notifications", SERVICE, "GetServerInformation"));
    entry.remove();
    QCoreApplication::processEvents();
    notificator.notify(Notificator::Information, "Title", "text");
    EXPECT_EQ(service.call.get_future().wait_for(std::chrono::seconds(10)),
              std::future_status::ready);
}

TEST_F(Bus, WithoutAServiceOnlyCriticalNoticesAreShown)
{
    QStringList shown;
    const Answering<QMessageBox> reading([&](QMessageBox& box) {
        shown << box.text();
        Press(box, "Yes");
    });
    Notificator notificator("Kova", nullptr, nullptr);
    notificator.notify(Notificator::Warning, "Title", "warning");
    notificator.notify(Notificator::Critical, "Title", "critical");
    EXPECT_EQ(shown, QStringList{"critical"});
}

TEST(Growl, NoTextEndsItsString)
{
    const QStringList lines = GrowlScript("Growl", "", "%4", "\\\" & quit", "/tmp/i").split('\n');
    ASSERT_EQ(lines.size(), 6);
    EXPECT_EQ(lines[0], R"(tell application "Growl")");
    EXPECT_EQ(lines[4], R"(  notify with name "Notification" title "%4" description "\\\" & quit" )"
                        R"(application name "Application" image from location "file:///tmp/i")");
}

TEST(Dock, AClickBringsTheWindowBack)
{
    MacDockIconHandler::handleClick();
    const QSignalSpy clicks(MacDockIconHandler::instance(), &MacDockIconHandler::dockIconClicked);
    auto window = std::make_unique<QMainWindow>();
    MacDockIconHandler::instance()->setMainWindow(window.get());
    MacDockIconHandler::handleClick();
    EXPECT_TRUE(window->isVisible());
    window.reset();
    MacDockIconHandler::handleClick();
    EXPECT_EQ(clicks.size(), 2);
    MacDockIconHandler::cleanup();
}

TEST(LoginItem, IsAnEntryInTheAutostartFolder)
{
    SelectParams("main");
    const QDir config(qEnvironmentVariable("XDG_CONFIG_HOME"));
    QFile obstacle(config.filePath("autostart"));
    obstacle.open(QFile::WriteOnly);
    EXPECT_FALSE(GUIUtil::SetStartOnSystemStartup(true));
    EXPECT_FALSE(GUIUtil::GetStartOnSystemStartup());
    obstacle.remove();

    EXPECT_TRUE(GUIUtil::SetStartOnSystemStartup(true));
    EXPECT_TRUE(GUIUtil::GetStartOnSystemStartup());
    QFile entry(config.filePath("autostart/kova.desktop"));
    ASSERT_TRUE(entry.open(QFile::ReadWrite));
    EXPECT_TRUE(entry.readAll().contains("\nExec=\"" + qApp->applicationFilePath().toUtf8() + '"'));
    SelectParams("test");
    EXPECT_FALSE(GUIUtil::GetStartOnSystemStartup()) << "with the coins of another network";
    EXPECT_TRUE(GUIUtil::SetStartOnSystemStartup(false));
    EXPECT_TRUE(entry.exists());
    SelectParams("main");
    EXPECT_TRUE(GUIUtil::GetStartOnSystemStartup());
    entry.write("Hidden=true\n");
    entry.close();
    EXPECT_FALSE(GUIUtil::GetStartOnSystemStartup());

    EXPECT_TRUE(GUIUtil::SetStartOnSystemStartup(true));
    EXPECT_TRUE(GUIUtil::GetStartOnSystemStartup());
    EXPECT_TRUE(GUIUtil::SetStartOnSystemStartup(false));
    EXPECT_FALSE(entry.exists());
}
}  // namespace
