#include "util/time.h"

#include <gtest/gtest.h>

#include <atomic>
#include <boost/thread.hpp>
#include <limits>
#include <utility>

TEST(Time, MockTimeMovesOnlyTheSecondsAndTheLog)
{
    SetMockTime(1500000000);
    EXPECT_EQ(GetTime(), 1500000000);
    EXPECT_EQ(GetLogTimeMicros(), 1500000000000000);
    EXPECT_GT(GetSystemTimeInSeconds(), 1700000000);
    EXPECT_GT(GetTimeMillis(), 1700000000000);
    SetMockTime(0);
    EXPECT_NEAR(GetTime(), GetSystemTimeInSeconds(), 2);
    EXPECT_NEAR(GetLogTimeMicros(), GetTimeMicros(), 2000000);
}

TEST(Time, TheSteadyClockFollowsMockTimeAheadOnly)
{
    auto passed = [last = GetSteadyTime()](int64_t mockTime) mutable {
        SetMockTime(mockTime);
        const int64_t now = GetSteadyTime();
        return now - std::exchange(last, now);
    };
    const int64_t now = GetTime();
    EXPECT_NEAR(passed(now), 0, 2);
    EXPECT_EQ(passed(now + 7200), 7200);
    EXPECT_EQ(passed(now), 0) << "the clock of the day was set back";
    EXPECT_EQ(passed(now + 5), 5);
    EXPECT_NEAR(passed(0), 0, 2);
}

TEST(Time, DateTimeStrFormat)
{
    const std::pair<int64_t, const char*> cases[] = {
        {0, "1970-01-01 00:00:00"},
        {1500000000, "2017-07-14 02:40:00"},
        {951782399, "2000-02-28 23:59:59"},
        {951782400, "2000-02-29 00:00:00"},
        {4107542399, "2100-02-28 23:59:59"},
        {4107542400, "2100-03-01 00:00:00"},
        {-1, "1969-12-31 23:59:59"},
        {-62167219200, "0000-01-01 00:00:00"},
        {253402300800, "10000-01-01 00:00:00"},
        {std::numeric_limits<int64_t>::max(), "292277026596-12-04 15:30:07"},
        {std::numeric_limits<int64_t>::min(), "-292277022657-01-27 08:29:52"},
    };
    for (const auto& [seconds, text] : cases)
        EXPECT_EQ(DateTimeStrFormat("%Y-%m-%d %H:%M:%S", seconds), text);
    EXPECT_EQ(DateTimeStrFormat("T%H 100%", 3600), "T01 100%");
}

TEST(Time, DurationToDHMS)
{
    EXPECT_EQ(DurationToDHMS(59), "00m:59s");
    EXPECT_EQ(DurationToDHMS(3661), "01h:01m:01s");
    EXPECT_EQ(DurationToDHMS(90061), "1d 01h:01m:01s");
}

TEST(Time, InterruptionEndsTheLongestSleep)
{
    MilliSleep(0);
    MilliSleep(-5);
    std::atomic<bool> interrupted{false};
    boost::thread sleeper([&] {
        try {
            MilliSleep(std::numeric_limits<int64_t>::max());
        } catch (const boost::thread_interrupted&) {
            interrupted = true;
        }
    });
    EXPECT_FALSE(sleeper.try_join_for(boost::chrono::milliseconds(20)));
    sleeper.interrupt();
    sleeper.join();
    EXPECT_TRUE(interrupted);
}
