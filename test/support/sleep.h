// Lets a test program believe that its computer has slept. Included by one of its files.
#pragma once

#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <atomic>

inline std::atomic<time_t> secondsSlept{0};

extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept
{
    const long result = syscall(SYS_clock_gettime, clock, time);
    if (clock == CLOCK_BOOTTIME) time->tv_sec += secondsSlept;
    return static_cast<int>(result);
}
