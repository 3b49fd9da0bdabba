/*
 * Keeps one offset in seconds, which SetDayClock replaces and the clock_gettime here adds to
 * CLOCK_REALTIME alone. gettimeofday and time ask that function too, so all three agree.
 */
#include "support/dayclock.h"

#include <dlfcn.h>
#include <sys/time.h>

#include <atomic>
#include <ctime>

static std::atomic<int64_t> ahead = 0;

void SetDayClock(int64_t secondsAhead)
{
    ahead = secondsAhead;
}

extern "C" {
int clock_gettime(clockid_t clock, timespec* now) noexcept
{
    static const auto real =
        reinterpret_cast<decltype(&clock_gettime)>(dlsym(RTLD_NEXT, "clock_gettime"));
    const int result = real(clock, now);
    // Other clocks, such as CLOCK_MONOTONIC, pass through unchanged, so intervals measured with
    // them do not jump.
    if (clock == CLOCK_REALTIME) now->tv_sec += ahead;
    return result;
}
int gettimeofday(timeval* now, void*) noexcept
{
    timespec exact;
    clock_gettime(CLOCK_REALTIME, &exact);
    *now = {exact.tv_sec, exact.tv_nsec / 1000};
    return 0;
}
time_t time(time_t* to) noexcept
{
    timespec exact;
    clock_gettime(CLOCK_REALTIME, &exact);
    if (to) *to = exact.tv_sec;
    return exact.tv_sec;
}
}
