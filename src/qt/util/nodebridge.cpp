#include "qt/util/nodebridge.h"

#include <QObject>
#include <QThread>

#include <condition_variable>
#include <future>
#include <mutex>

struct NodeBridge::Gate {
    // Counts a thread as inside for as long as it lives, if the gate was open.
    class Pass
    {
    public:
        explicit Pass(Gate& gate) : gate(gate)
        {
            const std::lock_guard lock(gate.mutex);
            admitted = gate.open;
            if (admitted) ++gate.inside;
        }
        ~Pass()
        {
            const std::lock_guard lock(gate.mutex);
            if (admitted && --gate.inside == 0) gate.empty.notify_all();
        }
        explicit operator bool() const { return admitted; }

    private:
        Gate& gate;
        bool admitted;
    };

    // Queued work waits at this object, and is dropped with it. It lives while any thread has a
    // pass.
    std::unique_ptr<QObject> receiver = std::make_unique<QObject>();

    std::mutex mutex;
    std::condition_variable empty;
    bool open = true;
    int inside = 0;
};

NodeBridge::NodeBridge() : gate(std::make_shared<Gate>()) {}

void NodeBridge::post(std::function<void()> work)
{
    if (const Gate::Pass pass{*gate}) {
        QMetaObject::invokeMethod(gate->receiver.get(), std::move(work), Qt::QueuedConnection);
    }
}

void NodeBridge::close()
{
    for (const boost::signals2::connection& connection : connections) connection.disconnect();
    {
        std::unique_lock lock(gate->mutex);
        gate->open = false;
        gate->empty.wait(lock, [this] { return gate->inside == 0; });
    }
    gate->receiver.reset();
}

void NodeBridge::whileOpen(Gate& gate, const std::function<void()>& work)
{
    if (const Gate::Pass pass{gate}) work();
}

bool NodeBridge::ask(Gate& gate, std::function<bool()> question, bool wait)
{
    std::future<bool> answer;
    if (const Gate::Pass pass{gate}; !pass) {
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
        return answer.get();
    } catch (const std::future_error&) {
        return false;
    }
}
