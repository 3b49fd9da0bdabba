#include "util/threads.h"

#include "util/fatalerror.h"
#include "util/log.h"

#include <pthread.h>
#include <sys/resource.h>
#ifdef __linux__
#include <sys/prctl.h>
#endif

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <exception>
#include <future>
#include <vector>

void TraceThread(const char* name, const std::function<void()>& func)
{
    RenameThread(tinyformat::format("kova-%s", name).c_str());
    try {
        LogPrintMessage("%s thread start\n", name);
        func();
        LogPrintMessage("%s thread exit\n", name);
    } catch (const boost::thread_interrupted&) {
        LogPrintMessage("%s thread interrupt\n", name);
        throw;
    } catch (const std::exception& e) {
        PrintExceptionContinue(&e, name);
        AbortWithFatalError(tinyformat::format("The thread %s has failed: %s", name, e.what()));
    } catch (...) {
        PrintExceptionContinue(nullptr, name);
        AbortWithFatalError(tinyformat::format("The thread %s has failed", name));
    }
}

void RenameThread(const char* name)
{
#ifdef __linux__
    // pthread_setname_np refuses long names; this cuts them.
    prctl(PR_SET_NAME, name, 0, 0, 0);
#else
    pthread_setname_np(name);
#endif
}

void SetThreadPriority(int nice)
{
    setpriority(PRIO_PROCESS, 0, nice);
}

int GetNumCores()
{
    // To find out takes a while.
    static const int cores = std::max(1, static_cast<int>(boost::thread::physical_concurrency()));
    return cores;
}

void ShareAmongCores(size_t count, const std::function<void(size_t begin, size_t end)>& function)
{
    // A thread costs as much as many a small part.
    static constexpr size_t SMALLEST_PART = 64;
    const size_t parts = std::clamp<size_t>(count / SMALLEST_PART, 1, GetNumCores());
    std::vector<std::future<void>> others;
    for (size_t i = 1; i < parts; ++i) {
        // Where the system gives no further thread, the part is run below.
        others.push_back(std::async(std::launch::async | std::launch::deferred, function,
                                    count * i / parts, count * (i + 1) / parts));
    }
    function(0, count / parts);
    for (std::future<void>& other : others) other.get();
}
