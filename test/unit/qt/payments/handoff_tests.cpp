#include "qt/app/handoff.h"
#include "unit/qt/helpers.h"

#include <QFile>
#include <QLocalSocket>
#include <QTemporaryDir>

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

#include <future>

namespace
{
using Start = handoff::Server::Start;

class HandOff : public testing::Test
{
protected:
    HandOff()
    {
        QObject::connect(&server, &handoff::Server::received,
                         [this](const QString& text) { received.append(text); });
    }

    std::unique_ptr<QLocalSocket> clientWriting(const QByteArray& bytes) const
    {
        auto client = std::make_unique<QLocalSocket>();
        client->connectToServer(name);
        client->write(bytes);
        client->flush();
        return client;
    }
    // As another process does it, which waits until the text is read.
    bool send(const QString& text) const
    {
        auto taken = std::async(std::launch::async, handoff::send, name, text);
        EXPECT_TRUE(Eventually(
            [&] { return taken.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
        return taken.get();
    }
    static bool isDropped(const QLocalSocket& client)
    {
        return Eventually([&] { return client.state() == QLocalSocket::UnconnectedState; });
    }
    bool receives(const QStringList& texts) const
    {
        return Eventually([&] { return received.size() >= texts.size(); }) && received == texts;
    }
    sockaddr_un address() const
    {
        sockaddr_un place{};
        place.sun_family = AF_UNIX;
        qstrncpy(place.sun_path, qPrintable(name), sizeof(place.sun_path));
        return place;
    }

    const QTemporaryDir folder;
    const QString name = folder.filePath("socket");
    handoff::Server server{std::chrono::minutes(10)};
    QStringList received;
};

TEST_F(HandOff, NameAndBytes)
{
    EXPECT_EQ(handoff::localServerName("/a"), "KovaQt1554");
    EXPECT_EQ(handoff::encode("a一").toHex().toStdString(), "0000000400614e00");
}

TEST_F(HandOff, TextsArriveInOrderPastASilentClientAndInPieces)
{
    EXPECT_FALSE(send("nobody listens"));
    ASSERT_EQ(server.listen(name), Start::Listening);
    const QString longest(handoff::MAX_MESSAGE_BYTES / 2 - 2, 'x');
    const QByteArray slow = handoff::encode("slow");
    const auto silent = clientWriting({});
    const auto halting = clientWriting(slow.left(7));
    for (const QString& text : {QString("first"), longest, QString()}) {
        EXPECT_TRUE(send(text));
    }
    EXPECT_FALSE(send(longest + 'x'));
    ASSERT_TRUE(receives({"first", longest, ""}));

    halting->write(slow.mid(7));
    EXPECT_TRUE(receives({"first", longest, "", "slow"}));
}

TEST_F(HandOff, AnInstanceThatHangsTakesNothing)
{
    ASSERT_EQ(server.listen(name), Start::Listening);
    EXPECT_FALSE(handoff::send(name, "nobody reads this, since the event loop does not run"));
}

TEST_F(HandOff, AnInstanceThatReadsToTheEndTakesTheText)
{
    QLocalServer other;
    QByteArray read;
    QObject::connect(&other, &QLocalServer::newConnection, [&] {
        QLocalSocket* const client = other.nextPendingConnection();
        QObject::connect(client, &QLocalSocket::disconnected, [&read, client] {
            read = client->readAll();
            client->deleteLater();
        });
    });
    ASSERT_TRUE(other.listen(name));
    EXPECT_TRUE(send("text"));
    EXPECT_EQ(read, handoff::encode("text"));
}

TEST_F(HandOff, MalformedAndUnfinishedMessagesAreDropped)
{
    ASSERT_EQ(server.listen(name), Start::Listening);
    EXPECT_TRUE(isDropped(*clientWriting(QByteArray::fromHex("0000fffe"))));
    EXPECT_TRUE(isDropped(*clientWriting(QByteArray::fromHex("0000000161"))));
    clientWriting(handoff::encode("cut off").chopped(2));
    EXPECT_TRUE(send("whole"));
    EXPECT_TRUE(receives({"whole"}));
}

TEST_F(HandOff, ASilentClientIsDroppedInTheEnd)
{
    handoff::Server impatient(std::chrono::milliseconds(20));
    ASSERT_EQ(impatient.listen(name), Start::Listening);
    EXPECT_TRUE(isDropped(*clientWriting({})));
}

TEST_F(HandOff, OnlyADeadSocketIsTakenOver)
{
    const sockaddr_un place = address();
    const int dead = socket(AF_UNIX, SOCK_STREAM, 0);
    ASSERT_EQ(bind(dead, reinterpret_cast<const sockaddr*>(&place), sizeof(place)), 0);
    close(dead);
    ASSERT_EQ(server.listen(name), Start::Listening);
    EXPECT_FALSE(QFile::permissions(name) & (QFile::WriteGroup | QFile::WriteOther));

    EXPECT_EQ(handoff::Server().listen(name), Start::InstanceRunning);
    EXPECT_TRUE(send("still there"));
    EXPECT_TRUE(receives({"still there"}));
}

TEST_F(HandOff, AnotherUserIsNeitherHeardNorTold)
{
    if (geteuid() != 0) GTEST_SKIP() << "only root can act as another user";
    const sockaddr_un place = address();
    const auto* const target = reinterpret_cast<const sockaddr*>(&place);
    // A socket keeps the user who connected it, or made it listen.
    const auto asStranger = [this](const std::function<bool()>& act) {
        const pid_t child = fork();
        if (child == 0) {
            // The way there may be closed to others.
            const bool there = chdir(qPrintable(folder.path())) == 0;
            _exit(there && setuid(65534) == 0 && act() ? 0 : 1);
        }
        int status = -1;
        return waitpid(child, &status, 0) == child && status == 0;
    };

    const int trap = socket(AF_UNIX, SOCK_STREAM, 0);
    ASSERT_EQ(bind(trap, target, sizeof(place)), 0);
    ASSERT_TRUE(asStranger([&] { return listen(trap, 5) == 0; }));
    EXPECT_FALSE(send("private"));
    EXPECT_EQ(server.listen(name), Start::Failed);
    close(trap);

    ASSERT_EQ(server.listen(name), Start::Listening);
    chmod(qPrintable(folder.path()), 0777);
    chmod(qPrintable(name), 0777);
    const QByteArray forged = handoff::encode("forged");
    ASSERT_TRUE(asStranger([&] {
        const int client = socket(AF_UNIX, SOCK_STREAM, 0);
        const sockaddr_un near{AF_UNIX, "socket"};
        return connect(client, reinterpret_cast<const sockaddr*>(&near), sizeof(near)) == 0 &&
               write(client, forged.data(), forged.size()) == forged.size();
    }));
    EXPECT_TRUE(send("own"));
    EXPECT_TRUE(receives({"own"}));
}
}  // namespace
