#pragma once

#include <QObject>

#include <memory>

// The node's start and end, which take long and so run on a thread of their own, the core thread.
//
// Its slots are reached through queued signals, and each answers with a signal.
class QuenaryCore : public QObject
{
    Q_OBJECT

public:
    QuenaryCore();
    ~QuenaryCore() override;

    void initialize();
    // Also after a start that failed.
    void shutdown();

    // Whether the start failed. Core thread only; the others get the signal.
    bool hasFailed() const { return failed; }

Q_SIGNALS:
    void initializeResult(bool success);
    void shutdownResult();
    // In place of a result. The exception is in the log; the text is for the user.
    void runawayException(const QString& message);

private:
    struct Threads;
    const std::unique_ptr<Threads> threads;
    bool failed = false;
};

// For a catch block: logs the exception, and gives the text for the user.
QString LogRunawayException();
