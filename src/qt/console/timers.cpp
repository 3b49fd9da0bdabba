#include "qt/console/timers.h"

#include "util/bootclock.h"
#include "util/log.h"
#include "util/threads.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <utility>

class QtRPCTimerInterface::Queue
{
public:
    // When it is due, and a number that no other has.
    using Ticket = std::pair<BootClock::time_point, uint64_t>;

    Ticket add(const std::function<void()>& function, int64_t millis)
    {
        const std::chrono::milliseconds delay(std::max<int64_t>(millis, 0));
        const std::lock_guard lock(mutex);
        const Ticket ticket(BootClock::in(delay), ++lastNumber);
        pending.emplace(ticket, function);
        changed.notify_one();
        return ticket;
    }

    void cancel(const Ticket& ticket)
    {
        const std::lock_guard lock(mutex);
        pending.erase(ticket);
    }

    void close()
    {
        const std::lock_guard lock(mutex);
        closed = true;
        changed.notify_one();
    }

    // Waits for the next function that is due. Empty once the queue is closed.
    std::function<void()> takeDue()
    {
        std::unique_lock lock(mutex);
        while (!closed) {
            if (pending.empty()) {
                changed.wait(lock);
            } else if (const auto left = pending.begin()->first.first - BootClock::now();
                       left.count() > 0) {
                changed.wait_for(lock,
                                 std::min<BootClock::duration>(left, BootClock::LONGEST_WAIT));
            } else {
                return std::move(pending.extract(pending.begin()).mapped());
            }
        }
        return {};
    }

private:
    std::mutex mutex;
    std::condition_variable changed;
    std::map<Ticket, std::function<void()>> pending;
    uint64_t lastNumber = 0;
    bool closed = false;
};

class QtRPCTimerInterface::Timer final : public RPCTimerBase
{
public:
    Timer(std::shared_ptr<Queue> queue, Queue::Ticket ticket)
        : queue(std::move(queue)), ticket(ticket)
    {
    }
    ~Timer() override { queue->cancel(ticket); }

private:
    const std::shared_ptr<Queue> queue;
    const Queue::Ticket ticket;
};

QtRPCTimerInterface::QtRPCTimerInterface() : queue(std::make_shared<Queue>())
{
    thread = std::thread([this] {
        RenameThread("kova-rpctimer");
        while (const auto function = queue->takeDue()) {
            try {
                function();
            } catch (const std::exception& error) {
                LogPrintError("A command's timer failed: %s", error.what());
            }
        }
    });
    RPCRegisterTimerInterface(this);
}

QtRPCTimerInterface::~QtRPCTimerInterface()
{
    RPCUnregisterTimerInterface(this);
    stop();
}

RPCTimerBase* QtRPCTimerInterface::NewTimer(const std::function<void()>& func, int64_t millis)
{
    return new Timer(queue, queue->add(func, millis));
}

void QtRPCTimerInterface::stop()
{
    queue->close();
    if (thread.joinable()) thread.join();
}
