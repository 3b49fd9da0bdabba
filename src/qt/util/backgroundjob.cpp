#include "qt/util/backgroundjob.h"

#include "util/log.h"

#include <exception>
#include <shared_mutex>
#include <system_error>

// Shared by all work in hand.
static std::shared_mutex mayWork;

BackgroundJob::~BackgroundJob()
{
    {
        const std::lock_guard lock(mutex);
        next = nullptr;
    }
    if (thread.joinable()) thread.join();
}

void BackgroundJob::start(std::function<void()> work)
{
    {
        const std::lock_guard lock(mutex);
        next = std::move(work);
        if (std::exchange(running, true)) return;
    }
    if (thread.joinable()) thread.join();
    try {
        thread = std::thread(&BackgroundJob::run, this);
    } catch (const std::system_error& e) {
        LogPrintError("No thread for the work of a window: %s", e.what());
        run();
    }
}

void BackgroundJob::run()
{
    for (;;) {
        std::function<void()> work;
        {
            const std::lock_guard lock(mutex);
            running = next != nullptr;
            if (!running) return;
            std::swap(work, next);
        }
        try {
            const std::shared_lock working(mayWork);
            work();
        } catch (const std::exception& e) {
            LogPrintError("Work for a window failed: %s", e.what());
        }
    }
}

void BackgroundJob::stopAll()
{
    mayWork.lock();
}
