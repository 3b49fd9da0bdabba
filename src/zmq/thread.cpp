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
#include "util/options.h"
#include "util/paths.h"
#include "util/process.h"
#include "util/threads.h"

using namespace std::chrono_literals;

namespace
{
constexpr rlim_t MAX_FILES = 1 << 20;  // no more can be taken between two looks
// The library keeps 1,000 messages for each subscriber, who misses what comes on top. So he gets
// time to take the thousands of a full block, unless there is more than that to send.
constexpr auto PAUSE = 20us;
constexpr size_t MANY_WAITING = 20'000;
}  // namespace

CZMQThread::CZMQThread() : thread([this] { Work(); })
{
#ifdef CLOSE_RANGE_UNSHARE
    Run([this] {
        separate = close_range(STDERR_FILENO + 1, UINT_MAX, CLOSE_RANGE_UNSHARE) == 0;
        // A daemon leaves its caller's streams after the start, which does not reach this thread.
        if (separate && GetBoolOption("-daemon")) LeaveStandardStreams();
    });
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
    std::lock_guard lock(mutex);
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
        std::function<void()> function;
        if (!waiting.empty()) {
            function = std::move(waiting.front());
            waiting.pop_front();
        }
        const bool many = waiting.size() > MANY_WAITING;
        lock.unlock();
        if (function) function();
        if (function && !many) std::this_thread::sleep_for(PAUSE);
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
