// A request to stop that wakes sleeping threads at once.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>

// Sleeps end early by this flag only; they are no interruption points of the thread groups.
class CThreadInterrupt
{
public:
    // True when an interrupt has been requested.
    explicit operator bool() const { return flag.load(std::memory_order_acquire); }
    void reset() { flag.store(false, std::memory_order_release); }
    // Requests the interrupt and wakes every sleeper.
    void operator()();

    // True when the whole time has passed, false when an interrupt was requested before or
    // meanwhile.
    bool sleep_for(std::chrono::milliseconds duration);

private:
    std::condition_variable condition;
    std::mutex mutex;
    std::atomic<bool> flag{false};
};
