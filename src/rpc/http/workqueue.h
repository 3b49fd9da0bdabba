// A bounded first-in-first-out queue of work between the event loop and the worker threads.
#pragma once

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

template <typename WorkItem>
class WorkQueue
{
public:
    // The depth counts waiting items, not those being run.
    explicit WorkQueue(size_t maxDepth) : maxDepth(maxDepth) {}

    // False when the queue is full; the caller keeps the item then.
    bool Enqueue(std::unique_ptr<WorkItem>& item)
    {
        std::lock_guard lock(mutex);
        if (items.size() >= maxDepth) return false;
        items.push_back(std::move(item));
        condition.notify_one();
        return true;
    }

    // The body of a worker thread: runs items until Interrupt. Whatever an item throws goes to the
    // function, so that no item can end a worker.
    template <typename OnException>
    void Run(const OnException& onException)
    {
        while (std::unique_ptr<WorkItem> item = Next()) {
            try {
                (*item)();
            } catch (...) {
                onException();
            }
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
        std::deque<std::unique_ptr<WorkItem>> waiting;
        std::lock_guard lock(mutex);
        waiting.swap(items);
    }

private:
    std::unique_ptr<WorkItem> Next()
    {
        std::unique_lock lock(mutex);
        condition.wait(lock, [this] { return !running || !items.empty(); });
        if (!running) return nullptr;
        std::unique_ptr<WorkItem> item = std::move(items.front());
        items.pop_front();
        return item;
    }

    std::mutex mutex;
    std::condition_variable condition;
    std::deque<std::unique_ptr<WorkItem>> items;
    const size_t maxDepth;
    bool running = true;
};
