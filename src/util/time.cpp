#include "util/time.h"

#include <algorithm>
#include <atomic>
#include <boost/thread/thread.hpp>
#include <cassert>
#include <chrono>
#include <cstdlib>
#include <ctime>

#include "util/tinyformat.h"

namespace
{
std::atomic<int64_t> mockTime{0};

constexpr int64_t DAY = 24 * 60 * 60;

struct Date {
    int64_t year;
    int month;
    int day;
};

// The Gregorian date of a day counted from 1970-01-01. Years are counted from March, so that the
// leap day ends one; each era of 400 years has the same 146097 days.
Date dateOfDay(int64_t day)
{
    constexpr int64_t ERA = 146097;
    constexpr int64_t FIRST_DAY = 719468;  // from 0000-03-01 to 1970-01-01
    day += FIRST_DAY;
    const int64_t era = (day >= 0 ? day : day - (ERA - 1)) / ERA;
    const int64_t inEra = day - era * ERA;
    const int64_t year = (inEra - inEra / 1460 + inEra / 36524 - inEra / (ERA - 1)) / 365;
    const int64_t inYear = inEra - (365 * year + year / 4 - year / 100);
    const int64_t month = (5 * inYear + 2) / 153;  // 0 is March
    Date date;
    date.day = static_cast<int>(inYear - (153 * month + 2) / 5 + 1);
    date.month = static_cast<int>(month < 10 ? month + 3 : month - 9);
    date.year = era * 400 + year + (date.month <= 2 ? 1 : 0);
    return date;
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

void SetMockTime(int64_t seconds)
{
    mockTime = seconds;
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
    int64_t day = seconds / DAY;
    int64_t second = seconds % DAY;
    if (second < 0) {
        second += DAY;
        --day;
    }
    const Date date = dateOfDay(day);

    std::string text;
    for (; *pattern; ++pattern) {
        switch (*pattern == '%' ? pattern[1] : '\0') {
            case 'Y':
                appendPadded(text, date.year, 4);
                break;
            case 'm':
                appendPadded(text, date.month, 2);
                break;
            case 'd':
                appendPadded(text, date.day, 2);
                break;
            case 'H':
                appendPadded(text, second / 3600, 2);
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
