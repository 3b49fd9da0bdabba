#include "util/scheduler.h"

#include "util/log.h"

#include <boost/chrono/duration.hpp>
#include <boost/thread/thread.hpp>

#include <algorithm>
#include <cassert>
#include <exception>

// One failing task must end neither the other tasks nor its own repetition.
static void RunTask(CScheduler::Function task)
{
    try {
        task();
    } catch (const boost::thread_interrupted&) {
        throw;
    } catch (const std::exception& e) {
        PrintExceptionContinue(&e, "scheduler");
    } catch (...) {
        PrintExceptionContinue(nullptr, "scheduler");
    }
}

CScheduler::~CScheduler()
{
    assert(nThreadsServicingQueue == 0);
}

void CScheduler::serviceQueue()
{
    boost::unique_lock<CWaitableCriticalSection> lock(mutex);
    ++nThreadsServicingQueue;
    try {
        while (true) {
            // A queue that always has something due never waits.
            boost::this_thread::interruption_point();
            if (taskQueue.empty()) {
                newTask.wait(lock);
                continue;
            }
            const TimePoint due = taskQueue.begin()->first;
            if (const BootClock::duration left = due - BootClock::now(); left.count() > 0) {
                const auto step = std::min<BootClock::duration>(left, BootClock::LONGEST_WAIT);
                newTask.wait_for(lock, boost::chrono::nanoseconds(step.count()));
                continue;
            }
            Function task = std::move(taskQueue.begin()->second);
            taskQueue.erase(taskQueue.begin());
            reverse_lock<decltype(lock)> unlocked(lock);
            RunTask(std::move(task));
        }
    } catch (...) {
        --nThreadsServicingQueue;
        throw;
    }
}

void CScheduler::schedule(Function task, TimePoint due)
{
    {
        LOCK(mutex);
        taskQueue.emplace(due, std::move(task));
    }
    newTask.notify_one();
}

void CScheduler::scheduleFromNow(Function task, int64_t seconds)
{
    schedule(std::move(task), BootClock::now() + std::chrono::seconds(seconds));
}

void CScheduler::scheduleEvery(Function task, int64_t seconds)
{
    auto runAndRepeat = [this, task = std::move(task), seconds] {
        RunTask(task);
        scheduleEvery(task, seconds);
    };
    scheduleFromNow(std::move(runAndRepeat), seconds);
}
