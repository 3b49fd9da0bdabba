// A queue of timed tasks, served by one or more threads of its own.
#pragma once

#include "util/bootclock.h"
#include "util/sync.h"
#include "util/waitable.h"

#include <cstdint>
#include <functional>
#include <map>

// Any thread may schedule, also from inside a task. Tasks run without the scheduler's lock, those
// with the same due time in the order in which they were scheduled. A task that throws is reported
// and the queue goes on; a repeating one keeps repeating.
class CScheduler
{
public:
    using Function = std::function<void()>;
    using TimePoint = BootClock::time_point;

    CScheduler() = default;
    // The threads inside serviceQueue must have been interrupted and joined before.
    ~CScheduler();
    CScheduler(const CScheduler&) = delete;
    CScheduler& operator=(const CScheduler&) = delete;

    // The body of a servicing thread. Ends only by the thread's interruption.
    void serviceQueue();

    void schedule(Function task, TimePoint due);
    void scheduleFromNow(Function task, int64_t seconds);
    // The first run comes one period from now, each next one a period after the last has ended.
    void scheduleEvery(Function task, int64_t seconds);

private:
    CWaitableCriticalSection mutex;
    boost::condition_variable newTask;
    std::multimap<TimePoint, Function> taskQueue;
    int nThreadsServicingQueue = 0;
};
