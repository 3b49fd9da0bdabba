#include "util/bootclock.h"

#include <ctime>

BootClock::time_point BootClock::now() noexcept
{
#ifdef __APPLE__
    constexpr clockid_t CLOCK = CLOCK_MONOTONIC;
#else
    constexpr clockid_t CLOCK = CLOCK_BOOTTIME;
#endif
    timespec time{};
    clock_gettime(CLOCK, &time);
    return time_point(std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec));
}

BootClock::time_point BootClock::in(std::chrono::milliseconds delay) noexcept
{
    using std::chrono::milliseconds;
    const time_point start = now();
    const auto longest = std::chrono::floor<milliseconds>(time_point::max() - start);
    return delay < longest ? start + delay : time_point::max();
}
