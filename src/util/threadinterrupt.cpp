#include "util/threadinterrupt.h"

void CThreadInterrupt::operator()()
{
    {
        std::lock_guard lock(mutex);
        flag.store(true, std::memory_order_release);
    }
    condition.notify_all();
}

bool CThreadInterrupt::sleep_for(std::chrono::milliseconds duration)
{
    std::unique_lock lock(mutex);
    return !condition.wait_until(lock, std::chrono::steady_clock::now() + duration,
                                 [this] { return static_cast<bool>(*this); });
}
