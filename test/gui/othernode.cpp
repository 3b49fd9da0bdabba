/*
 * Runs a second node as a child process and talks to it in JSON-RPC over a local socket. The
 * constructor starts it and repeats a harmless command until that is answered. Each rpc() opens
 * its own connection, sends one request and blocks until the answer is complete, so nothing is
 * kept between calls.
 */
#include "gui/othernode.h"

#include "rpc/client.h"
#include "support/ports.h"

#include <QDeadlineTimer>
#include <QTcpSocket>
#include <QTest>

#include <csignal>
#include <stdexcept>

#ifdef __linux__
#include <sys/prctl.h>
#endif

namespace
{
constexpr int PATIENCE_MILLIS = 240'000;
}  // namespace

OtherNode::OtherNode() : port(FreePort()), rpcPort(FreePort())
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("KOVA_TEST_MINED", "1");
    setProcessEnvironment(environment);
    setProcessChannelMode(ForwardedErrorChannel);
    start(KOVAD_LOWHEIGHTS,
          {"-regtest", "-datadir=" + directory.path(), "-bind=127.0.0.1",
           "-port=" + QString::number(port), "-rpcport=" + QString::number(rpcPort),
           "-rpcuser=test", "-rpcpassword=test", "-listenonion=0", "-dnsseed=0", "-upnp=0",
           "-keypool=5", "-createwalletbackups=0",
           // A peer that falls behind the miner synchronises anew, and is charged for asking again.
           "-banscore=1000000"});

    // A node that is not ready gives no answer or an error, and rpc() throws for both. The
    // exception is passed on only when the time is up or the process has ended.
    for (const QDeadlineTimer deadline(PATIENCE_MILLIS);; QTest::qWait(50)) {
        try {
            rpc("getbalance");
            return;
        } catch (const std::runtime_error&) {
            if (deadline.hasExpired() || state() == NotRunning) throw;
        }
    }
}

OtherNode::~OtherNode()
{
    kill();
    // The process must be gone before the directory member removes its files.
    waitForFinished();
}

// A test that crashes leaves no node behind.
void OtherNode::setupChildProcess()
{
#ifdef __linux__
    prctl(PR_SET_PDEATHSIG, SIGKILL);
#endif
}

UniValue OtherNode::rpc(const std::string& method, const std::vector<std::string>& words) const
{
    const QByteArray body =
        QByteArray::fromStdString(R"({"id":1,"method":")" + method + R"(","params":)" +
                                  RPCConvertValues(method, words).write() + "}");
    QTcpSocket socket;
    socket.connectToHost(QHostAddress::LocalHost, rpcPort);
    socket.write(
        "POST / HTTP/1.1\r\nHost: 127.0.0.1\r\nConnection: close\r\nAuthorization: Basic " +
        QByteArray("test:test").toBase64() +
        "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body);
    // "Connection: close" makes the node hang up after its answer, which ends the loop below.
    QByteArray answer;
    while (socket.waitForReadyRead(PATIENCE_MILLIS)) answer += socket.readAll();

    UniValue reply;
    if (!reply.read(answer.mid(answer.indexOf("\r\n\r\n") + 4).toStdString()) ||
        !reply["error"].isNull()) {
        throw std::runtime_error("The other node's " + method + ": " + answer.toStdString());
    }
    return reply["result"];
}

void OtherNode::finishSync() const
{
    while (!rpc("mnsync", {"status"})["IsSynced"].get_bool()) rpc("mnsync", {"next"});
}
