// Clocks, sleeping and time texts. Times count from 1970-01-01 00:00:00 UTC.
#pragma once

#include <cstdint>
#include <string>

// The clock of the day, which the user may set at any time: for dates that are shown, stored or
// sent. Seconds; follows the mock time when one is set, as does the time stamp of the log.
int64_t GetTime();

// The clock for everything that lasts: time-outs, pauses, what is due next. It goes on evenly when
// the clock of the day is set, and while the computer sleeps. Its numbers mean nothing outside of
// this process; 0 is long ago.
//
// Seconds. Mock time that goes ahead lets as much time pass here; when it goes back, the clock of
// the day was set and no time passes.
int64_t GetSteadyTime();
// Always real.
int64_t GetSteadyMillis();
int64_t GetSteadyMicros();

// 0 switches back to the real clocks.
void SetMockTime(int64_t seconds);

// The real clock of the day, always. A machine whose clock stands before 1970 stops the process.
int64_t GetTimeMillis();
int64_t GetTimeMicros();
int64_t GetSystemTimeInSeconds();

int64_t GetLogTimeMicros();

// An interruption point in the threads of the node's thread group.
void MilliSleep(int64_t milliseconds);

// The fields %Y %m %d %H %M %S in UTC; the rest of the pattern is copied. Any time can be written:
// years beyond four digits take the digits they need, those before year 0 a sign.
std::string DateTimeStrFormat(const char* pattern, int64_t seconds);

// As in "1d 01h:01m:01s"; leading units that are zero are left out, minutes never.
std::string DurationToDHMS(int64_t seconds);
