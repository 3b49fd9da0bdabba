#include "validation/news.h"

#include <deque>
#include <exception>
#include <mutex>
#include <utility>

namespace
{
std::mutex g_mutex;
std::deque<std::function<void()>> g_waiting;
bool g_telling = false;
}  // namespace

void AddNews(std::function<void()> tell)
{
    std::lock_guard lock(g_mutex);
    g_waiting.push_back(std::move(tell));
}

void TellNews()
{
    std::unique_lock lock(g_mutex);
    if (std::exchange(g_telling, true)) return;
    std::exception_ptr failure;
    while (!g_waiting.empty()) {
        const std::function<void()> tell = std::move(g_waiting.front());
        g_waiting.pop_front();
        lock.unlock();
        try {
            tell();
        } catch (...) {
            failure = std::current_exception();
        }
        lock.lock();
    }
    g_telling = false;
    if (failure) std::rethrow_exception(failure);
}
