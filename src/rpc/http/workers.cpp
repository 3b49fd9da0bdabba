#include "rpc/http/workers.h"

#include <exception>
#include <utility>

#include "util/log.h"
#include "util/threads.h"

HTTPWorkers::HTTPWorkers(size_t maxDepth, size_t count)
    : maxDepth(maxDepth), count(count), maxStrangers(count > 1 ? count - 1 : 1)
{
}

void HTTPWorkers::Start()
{
    LogPrintMessage("HTTP: starting %d worker threads\n", count);
    for (size_t i = 0; i < count; ++i) threads.emplace_back([this] { Run(); });
}

bool HTTPWorkers::Enqueue(HTTPWork& work, HTTPCaller caller)
{
    const std::lock_guard lock(mutex);
    if (queues[caller].size() >= maxDepth) return false;
    queues[caller].push_back(std::move(work));
    condition.notify_one();
    return true;
}

void HTTPWorkers::Interrupt()
{
    const std::lock_guard lock(mutex);
    running = false;
    condition.notify_all();
}

void HTTPWorkers::Stop()
{
    Interrupt();
    for (std::thread& thread : threads) thread.join();
    threads.clear();
    Queues waiting;
    const std::lock_guard lock(mutex);
    waiting.swap(queues);
}

void HTTPWorkers::Run()
{
    RenameThread("kova-httpworker");
    HTTPCaller caller;
    for (HTTPWork work; TakeNext(work, caller);) {
        // No handler can end a worker.
        try {
            work.handler(work.request.get(), work.path);
        } catch (const std::exception& e) {
            PrintExceptionContinue(&e, "kova-httpworker");
        } catch (...) {
            PrintExceptionContinue(nullptr, "kova-httpworker");
        }
        work = {};
        if (caller == CALLER_ADMITTED) continue;
        // The next stranger may have waited for this one.
        const std::lock_guard lock(mutex);
        --strangers;
        condition.notify_one();
    }
}

bool HTTPWorkers::HasWork() const
{
    return !queues[CALLER_ADMITTED].empty() ||
           (!queues[CALLER_STRANGER].empty() && strangers < maxStrangers);
}

bool HTTPWorkers::TakeNext(HTTPWork& work, HTTPCaller& caller)
{
    std::unique_lock lock(mutex);
    condition.wait(lock, [this] { return !running || HasWork(); });
    if (!running) return false;
    caller = queues[CALLER_ADMITTED].empty() ? CALLER_STRANGER : CALLER_ADMITTED;
    if (caller == CALLER_STRANGER) ++strangers;
    work = std::move(queues[caller].front());
    queues[caller].pop_front();
    return true;
}
