#include "qt/app/handoff.h"

#include <QDataStream>
#include <QLocalSocket>
#include <QTimer>
#include <QtEndian>

#include <sys/socket.h>
#include <unistd.h>

namespace handoff
{
namespace
{
constexpr int IPC_CONNECT_TIMEOUT = 1000;  // milliseconds
constexpr int IPC_READ_TIMEOUT = 5000;
constexpr int LENGTH_BYTES = 4;
constexpr quint32 LENGTH_OF_NULL_TEXT = 0xFFFFFFFF;

// The socket's name lies in a folder that all users share.
bool PeerIsThisUser(const QLocalSocket& socket)
{
    const int descriptor = static_cast<int>(socket.socketDescriptor());
#ifdef __APPLE__
    uid_t user = 0;
    gid_t group = 0;
    return getpeereid(descriptor, &user, &group) == 0 && user == geteuid();
#else
    ucred peer{};
    socklen_t size = sizeof(peer);
    return getsockopt(descriptor, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 &&
           peer.uid == geteuid();
#endif
}

bool Connect(QLocalSocket& socket, const QString& serverName)
{
    socket.connectToServer(serverName);
    return socket.waitForConnected(IPC_CONNECT_TIMEOUT);
}

void Drop(QLocalSocket* client)
{
    client->disconnect();
    client->deleteLater();
}
}  // namespace

QString localServerName(const QString& dataDirectory)
{
    quint32 hash = 0;
    for (const QChar unit : dataDirectory) hash = 31 * hash + unit.unicode();
    return "KovaQt" + QString::number(hash);
}

QByteArray encode(const QString& text)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream.setVersion(QDataStream::Qt_4_0);
    stream << text;
    return bytes;
}

Decoded decode(const QByteArray& bytes, QString& text)
{
    if (bytes.size() < LENGTH_BYTES) return Decoded::Incomplete;
    quint32 length = qFromBigEndian<quint32>(bytes.constData());
    if (length == LENGTH_OF_NULL_TEXT) length = 0;
    if (length % 2 != 0 || length > MAX_MESSAGE_BYTES - LENGTH_BYTES) return Decoded::Malformed;
    if (bytes.size() - LENGTH_BYTES < static_cast<int>(length)) return Decoded::Incomplete;

    QDataStream stream(bytes);
    stream.setVersion(QDataStream::Qt_4_0);
    stream >> text;
    return Decoded::Complete;
}

bool send(const QString& serverName, const QString& text)
{
    const QByteArray message = encode(text);
    QLocalSocket socket;
    if (message.size() > MAX_MESSAGE_BYTES || !Connect(socket, serverName) ||
        !PeerIsThisUser(socket) || socket.write(message) != message.size()) {
        return false;
    }
    if (!socket.waitForBytesWritten(IPC_CONNECT_TIMEOUT) || socket.bytesToWrite() > 0) return false;
    // The server closes the connection once it has read the text, or seen its end. One that hangs
    // never does.
    ::shutdown(static_cast<int>(socket.socketDescriptor()), SHUT_WR);
    return socket.state() == QLocalSocket::UnconnectedState ||
           socket.waitForDisconnected(IPC_READ_TIMEOUT);
}

Server::Server(std::chrono::milliseconds patience) : patience(patience)
{
    listener.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&listener, &QLocalServer::newConnection, this, &Server::handleURIConnection);
}

Server::Start Server::listen(const QString& serverName)
{
    QLocalSocket probe;
    if (Connect(probe, serverName)) {
        return PeerIsThisUser(probe) ? Start::InstanceRunning : Start::Failed;
    }
    if (probe.error() != QLocalSocket::ServerNotFoundError &&
        probe.error() != QLocalSocket::ConnectionRefusedError) {
        return Start::Failed;
    }
    QLocalServer::removeServer(serverName);
    return listener.listen(serverName) ? Start::Listening : Start::Failed;
}

void Server::handleURIConnection()
{
    while (QLocalSocket* client = listener.nextPendingConnection()) {
        if (!PeerIsThisUser(*client)) {
            Drop(client);
            continue;
        }
        client->setReadBufferSize(MAX_MESSAGE_BYTES);
        connect(client, &QLocalSocket::readyRead, this, [this, client] { read(client); });
        connect(client, &QLocalSocket::disconnected, client, &QObject::deleteLater);
        QTimer::singleShot(patience, client, &QObject::deleteLater);
    }
}

void Server::read(QLocalSocket* client)
{
    QString text;
    const Decoded state = decode(client->peek(MAX_MESSAGE_BYTES), text);
    if (state == Decoded::Incomplete) return;
    Drop(client);
    if (state == Decoded::Malformed) return;
    QMetaObject::invokeMethod(
        this, [this, text] { Q_EMIT received(text); }, Qt::QueuedConnection);
}
}  // namespace handoff
