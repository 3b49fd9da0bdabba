#pragma once

#include <QObject>
#include <QString>
#include <QThread>

#include <optional>

enum class ConsoleCategory { Request, Reply, Error };

struct ConsoleMessage {
    ConsoleCategory category;
    QString text;         // plain
    bool secret = false;  // not to be read once the wallet is locked
};

// Runs a line as a command of the node and words its result or failure. A line without words has
// no answer.
std::optional<ConsoleMessage> RunCommandLine(const QString& line);

// Runs the console's lines on a thread of its own, one after the other. Itself it belongs to the
// window thread, where the replies arrive.
class RPCExecutor : public QObject
{
    Q_OBJECT

public:
    RPCExecutor();
    // Waits for a command that is running.
    ~RPCExecutor() override;

    // The line is dropped if the program has been asked to end before its turn comes.
    void request(const QString& line);

Q_SIGNALS:
    void reply(const ConsoleMessage& message);

private:
    QThread commandThread;
    QObject onCommandThread;
};
