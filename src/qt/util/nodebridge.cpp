#include "qt/util/nodebridge.h"

#include <QObject>
#include <QThread>

#include <chrono>
#include <future>
#include <mutex>

static constexpr std::chrono::milliseconds CLOSED_CHECK_INTERVAL{200};

struct NodeBridge::Gate {
    // Held while a handler runs, which may post.
    std::recursive_mutex mutex;
    // Queued work waits at this object, and is dropped with it. Null once the bridge is closed.
    std::unique_ptr<QObject> receiver = std::make_unique<QObject>();
};

NodeBridge::NodeBridge() : gate(std::make_shared<Gate>()) {}

void NodeBridge::post(std::function<void()> work)
{
    whileOpen(*gate, [&] {
        QMetaObject::invokeMethod(gate->receiver.get(), std::move(work), Qt::QueuedConnection);
    });
}

void NodeBridge::close()
{
    for (const boost::signals2::connection& connection : connections) connection.disconnect();
    const std::lock_guard lock(gate->mutex);
    gate->receiver.reset();
}

void NodeBridge::whileOpen(Gate& gate, const std::function<void()>& work)
{
    const std::lock_guard lock(gate.mutex);
    if (gate.receiver) work();
}

bool NodeBridge::ask(Gate& gate, std::function<bool()> question, bool wait)
{
    std::future<bool> answer;
    if (const std::lock_guard lock(gate.mutex); !gate.receiver) {
        return false;
    } else if (!wait || QThread::currentThread() != gate.receiver->thread()) {
        // Only the queued call holds the promise: dropping the call breaks it and ends the wait.
        auto promise = std::make_shared<std::promise<bool>>();
        answer = promise->get_future();
        QMetaObject::invokeMethod(
            gate.receiver.get(), [promise, question] { promise->set_value(question()); },
            Qt::QueuedConnection);
    }
    if (!wait) return false;
    if (!answer.valid()) return question();
    try {
        // The receiving thread may close the bridge in the middle of the question.
        while (answer.wait_for(CLOSED_CHECK_INTERVAL) == std::future_status::timeout) {
            const std::lock_guard lock(gate.mutex);
            if (!gate.receiver) return false;
        }
        return answer.get();
    } catch (const std::future_error&) {
        return false;
    }
}
