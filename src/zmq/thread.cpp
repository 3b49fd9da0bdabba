#include "zmq/thread.h"

#include <sys/resource.h>
#include <sys/select.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <climits>
#include <optional>
#include <utility>

#include "util/log.h"
#include "util/paths.h"
#include "util/threads.h"

using namespace std::chrono_literals;

namespace
{
constexpr rlim_t MAX_FILES = 1 << 20;  // no more can be taken between two looks
// As many messages as the library keeps for each subscriber.
constexpr size_t MAX_WAITING = 1000;
}  // namespace

CZMQThread::CZMQThread() : thread([this] { Work(); })
{
#ifdef CLOSE_RANGE_UNSHARE
    Run([this] { separate = close_range(STDERR_FILENO + 1, UINT_MAX, CLOSE_RANGE_UNSHARE) == 0; });
#endif
    if (!separate) LogPrintMessage("zmq: Subscribers share the node's limit of open files\n");
}

CZMQThread::~CZMQThread()
{
    {
        std::lock_guard lock(mutex);
        ended = true;
    }
    changed.notify_all();
    thread.join();
}

void CZMQThread::Post(std::function<void()> function)
{
    std::unique_lock lock(mutex);
    changed.wait(lock, [this] { return waiting.size() < MAX_WAITING; });
    waiting.push_back(std::move(function));
    changed.notify_all();
}

void CZMQThread::Run(const std::function<void()>& function)
{
    std::optional<int> error;
    Post([&] {
        function();
        const int reason = errno;
        std::lock_guard lock(mutex);
        error = reason;
        changed.notify_all();
    });
    std::unique_lock lock(mutex);
    changed.wait(lock, [&] { return error.has_value(); });
    errno = *error;
}

void CZMQThread::Work()
{
    RenameThread("kova-zmq");
    std::unique_lock lock(mutex);
    bool crowded = false;
    while (!ended) {
        const auto pause = crowded ? 10ms : 1000ms;
        changed.wait_for(lock, pause, [this] { return !waiting.empty() || ended; });
        const std::vector<std::function<void()>> due = std::exchange(waiting, {});
        lock.unlock();
        changed.notify_all();
        for (const auto& function : due) function();
        crowded = DropNewestSubscribers();
        lock.lock();
    }
}

// Without a free file the library would try to accept the next one again and again.
bool CZMQThread::DropNewestSubscribers()
{
    if (!separate || !FilesRunShort()) return false;
    rlimit limit;
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0) return false;
    const int end = static_cast<int>(std::min<rlim_t>(limit.rlim_cur, MAX_FILES));
    for (int file = std::min(end, FD_SETSIZE) / 2; file < end; ++file) shutdown(file, SHUT_RDWR);
    return true;
}
