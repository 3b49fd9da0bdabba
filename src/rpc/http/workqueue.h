// The bounded queues of work between the event loop and the worker threads: one for callers who
// have shown credentials, and one for strangers, who come second and never have all workers.
#pragma once

#include <array>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>

// One piece of work. Destroying it without running it is allowed.
class HTTPClosure
{
public:
    virtual void operator()() = 0;
    virtual ~HTTPClosure() = default;
};

enum HTTPCaller { CALLER_ADMITTED, CALLER_STRANGER };

template <typename WorkItem>
class WorkQueue
{
public:
    // The depth counts the waiting items of either queue, not those being run.
    WorkQueue(size_t maxDepth, size_t workers)
        : maxDepth(maxDepth), maxStrangers(workers > 1 ? workers - 1 : 1)
    {
    }

    // False when the queue is full; the caller keeps the item then.
    bool Enqueue(std::unique_ptr<WorkItem>& item, HTTPCaller caller)
    {
        std::lock_guard lock(mutex);
        if (items[caller].size() >= maxDepth) return false;
        items[caller].push_back(std::move(item));
        condition.notify_one();
        return true;
    }

    // The body of a worker thread: runs items until Interrupt. Whatever an item throws goes to the
    // function, so that no item can end a worker.
    template <typename OnException>
    void Run(const OnException& onException)
    {
        HTTPCaller caller;
        while (std::unique_ptr<WorkItem> item = Next(caller)) {
            try {
                (*item)();
            } catch (...) {
                onException();
            }
            item.reset();
            if (caller == CALLER_STRANGER) EndStranger();
        }
    }

    // Items that still wait are not run.
    void Interrupt()
    {
        std::lock_guard lock(mutex);
        running = false;
        condition.notify_all();
    }

    void DestroyWaiting()
    {
        Queues waiting;
        std::lock_guard lock(mutex);
        waiting.swap(items);
    }

private:
    using Queues = std::array<std::deque<std::unique_ptr<WorkItem>>, 2>;

    bool HasWork() const
    {
        return !items[CALLER_ADMITTED].empty() ||
               (!items[CALLER_STRANGER].empty() && strangers < maxStrangers);
    }
    std::unique_ptr<WorkItem> Next(HTTPCaller& caller)
    {
        std::unique_lock lock(mutex);
        condition.wait(lock, [this] { return !running || HasWork(); });
        if (!running) return nullptr;
        caller = items[CALLER_ADMITTED].empty() ? CALLER_STRANGER : CALLER_ADMITTED;
        if (caller == CALLER_STRANGER) ++strangers;
        std::unique_ptr<WorkItem> item = std::move(items[caller].front());
        items[caller].pop_front();
        return item;
    }
    // The next stranger may have waited for this one.
    void EndStranger()
    {
        std::lock_guard lock(mutex);
        --strangers;
        condition.notify_one();
    }

    std::mutex mutex;
    std::condition_variable condition;
    Queues items;
    size_t strangers = 0;  // being served
    const size_t maxDepth;
    const size_t maxStrangers;
    bool running = true;
};
