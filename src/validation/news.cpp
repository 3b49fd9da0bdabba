#include "validation/news.h"

#include <deque>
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
    try {
        while (!g_waiting.empty()) {
            const std::function<void()> tell = std::move(g_waiting.front());
            g_waiting.pop_front();
            lock.unlock();
            tell();
            lock.lock();
        }
    } catch (...) {
        lock.lock();
        g_telling = false;
        throw;
    }
    g_telling = false;
}
