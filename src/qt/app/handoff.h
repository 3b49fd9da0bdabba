// How a later start of the program hands its payment links to the instance that is running: one
// text for each connection to a local socket. An empty one asks for the window. Both ends talk only
// to their own user.
#pragma once

#include <QByteArray>
#include <QLocalServer>
#include <QString>

#include <chrono>

namespace handoff
{
constexpr int MAX_MESSAGE_BYTES = 64 * 1024;

// Each network has its own directory, and so its own socket.
QString localServerName(const QString& dataDirectory);

// A big-endian count of bytes, then the text in big-endian UTF-16.
QByteArray encode(const QString& text);

enum class Decoded { Complete, Incomplete, Malformed };
// Of the bytes received so far. Sets the text only when it is complete.
Decoded decode(const QByteArray& bytes, QString& text);

// Whether an instance took the text. Waits for seven seconds at most.
bool send(const QString& serverName, const QString& text);

// The running instance's end. It never waits for a client; its socket goes with it.
class Server : public QObject
{
    Q_OBJECT

public:
    enum class Start { Listening, InstanceRunning, Failed };

    // A client that has not finished its message in that time is dropped.
    explicit Server(std::chrono::milliseconds patience = std::chrono::seconds(30));

    // Takes the name over only when no process answers on it.
    Start listen(const QString& serverName);

Q_SIGNALS:
    // Emitted straight from the event loop, so the receiver may open boxes.
    void received(const QString& text);

private:
    void handleURIConnection();
    void read(QLocalSocket* client);

    const std::chrono::milliseconds patience;
    QLocalServer listener;
};
}  // namespace handoff
