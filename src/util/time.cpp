#include "util/time.h"

#include <algorithm>
#include <atomic>
#include <boost/thread/thread.hpp>
#include <cassert>
#include <chrono>
#include <cstdlib>
#include <ctime>

#include "util/bootclock.h"
#include "util/tinyformat.h"

namespace
{
std::atomic<int64_t> mockTime{0};
std::atomic<int64_t> mockSteadyTime{0};
// How much more time has passed than the real one, since the mock time moved.
std::atomic<int64_t> steadyLead{0};

constexpr int64_t DAY = 24 * 60 * 60;

int64_t MicrosSinceBoot()
{
    using namespace std::chrono;
    return duration_cast<microseconds>(BootClock::now().time_since_epoch()).count();
}

int64_t GetRealSteadyTime()
{
    return GetSteadyMicros() / 1000000;
}

void appendPadded(std::string& text, int64_t number, std::size_t width)
{
    const std::string digits = std::to_string(std::abs(number));
    if (number < 0) text += '-';
    if (digits.size() < width) text.append(width - digits.size(), '0');
    text += digits;
}
}  // namespace

int64_t GetTime()
{
    if (const int64_t mocked = mockTime) return mocked;
    const int64_t now = time(nullptr);
    assert(now > 0);
    return now;
}

int64_t GetSteadyTime()
{
    if (const int64_t mocked = mockSteadyTime) return mocked;
    return GetRealSteadyTime() + steadyLead;
}

int64_t GetSteadyMillis()
{
    return GetSteadyMicros() / 1000;
}

int64_t GetSteadyMicros()
{
    // Both clocks begin a second at the same moment, as long as nobody sets one.
    static const int64_t start = GetTimeMicros() - MicrosSinceBoot();
    return start + MicrosSinceBoot();
}

void SetMockTime(int64_t seconds)
{
    const int64_t before = GetTime();
    int64_t steady = GetSteadyTime();
    mockTime = seconds;
    steady += std::max<int64_t>(GetTime() - before, 0);
    steadyLead = steady - GetRealSteadyTime();
    mockSteadyTime = seconds == 0 ? 0 : steady;
}

int64_t GetTimeMillis()
{
    const int64_t now = GetTimeMicros() / 1000;
    assert(now > 0);
    return now;
}

int64_t GetTimeMicros()
{
    using namespace std::chrono;
    const int64_t now = duration_cast<microseconds>(system_clock::now().time_since_epoch()).count();
    assert(now > 0);
    return now;
}

int64_t GetSystemTimeInSeconds()
{
    return GetTimeMicros() / 1000000;
}

int64_t GetLogTimeMicros()
{
    if (const int64_t mocked = mockTime) return mocked * 1000000;
    return GetTimeMicros();
}

void MilliSleep(int64_t milliseconds)
{
    // A century is as good as for ever, and the deadline stays within the range of every clock.
    constexpr int64_t LONGEST = 100 * 365 * DAY * 1000;
    if (milliseconds <= 0) return;
    boost::this_thread::sleep_for(boost::chrono::milliseconds(std::min(milliseconds, LONGEST)));
}

std::string DateTimeStrFormat(const char* pattern, int64_t seconds)
{
    // The library knows years of 16 bits only, but the calendar repeats itself every 400 years.
    constexpr int64_t ERA = 146097 * DAY;
    int64_t era = seconds / ERA;
    int64_t second = seconds % ERA;
    if (second < 0) {
        second += ERA;
        --era;
    }
    const std::chrono::year_month_day date(std::chrono::sys_days(std::chrono::days(second / DAY)));

    std::string text;
    for (; *pattern; ++pattern) {
        switch (*pattern == '%' ? pattern[1] : '\0') {
            case 'Y':
                appendPadded(text, era * 400 + int(date.year()), 4);
                break;
            case 'm':
                appendPadded(text, unsigned(date.month()), 2);
                break;
            case 'd':
                appendPadded(text, unsigned(date.day()), 2);
                break;
            case 'H':
                appendPadded(text, second / 3600 % 24, 2);
                break;
            case 'M':
                appendPadded(text, second / 60 % 60, 2);
                break;
            case 'S':
                appendPadded(text, second % 60, 2);
                break;
            default:
                text += *pattern;
                continue;
        }
        ++pattern;
    }
    return text;
}

std::string DurationToDHMS(int64_t seconds)
{
    const int second = static_cast<int>(seconds % 60);
    const int minute = static_cast<int>(seconds / 60 % 60);
    const int hour = static_cast<int>(seconds / 3600 % 24);
    const int day = static_cast<int>(seconds / DAY);
    if (day) return tinyformat::format("%dd %02dh:%02dm:%02ds", day, hour, minute, second);
    if (hour) return tinyformat::format("%02dh:%02dm:%02ds", hour, minute, second);
    return tinyformat::format("%02dm:%02ds", minute, second);
}
