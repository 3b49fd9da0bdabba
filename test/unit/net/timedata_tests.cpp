#include "net/timedata.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <limits>
#include <thread>

#include "util/time.h"
#include "util/ui_interface.h"

namespace
{
constexpr int64_t LOWEST = std::numeric_limits<int64_t>::min();
constexpr int64_t HIGHEST = std::numeric_limits<int64_t>::max();

// Reads clocks 0, 1 and so on, and counts the warnings shown.
int Read(const std::vector<int64_t>& offsets)
{
    int warnings = 0;
    const boost::signals2::scoped_connection connection =
        uiInterface.ThreadSafeMessageBox.connect([&](auto&, auto&, unsigned int style) {
            EXPECT_TRUE(style & CClientUIInterface::STYLE_QUEUED);
            // Others go on while the user reads.
            std::thread([] { AddTimeData("0", 5000); }).join();
            ++warnings;
            return false;
        });
    int clock = 0;
    for (const int64_t offset : offsets) AddTimeData(std::to_string(clock++), offset);
    return warnings;
}

struct Case {
    const char* name;
    std::vector<int64_t> offsets;
    int64_t applied;
    int warnings;
};
void PrintTo(const Case& c, std::ostream* out)
{
    *out << c.name;
}

class NetworkTime : public testing::TestWithParam<Case>
{
};
}  // namespace

// The readings last for the process, so each case has one of its own.
TEST_P(NetworkTime, FollowsTheMedian)
{
    EXPECT_EXIT(
        {
            SetMockTime(1500000000);
            const int warnings = Read(GetParam().offsets);
            std::cerr << "offset " << GetTimeOffset() << " adjusted "
                      << GetAdjustedTime() - 1500000000 << " warnings " << warnings;
            std::_Exit(HasFailure());
        },
        testing::ExitedWithCode(0),
        "offset " + std::to_string(GetParam().applied) + " adjusted " +
            std::to_string(GetParam().applied) + " warnings " +
            std::to_string(GetParam().warnings));
}

INSTANTIATE_TEST_SUITE_P(
    Cases, NetworkTime,
    testing::Values(Case{"too few", {100, 100, 100}, 0, 0},
                    Case{"enough", {100, 100, 100, 100}, 100, 0},
                    Case{"one more changes nothing", {100, 100, 100, 100, 900}, 100, 0},
                    Case{"median", {150, 300, 120, 170, 4000, -9000}, 150, 0},
                    Case{"half agree with us", {-99, -99, 0, 0, -99}, 0, 0},
                    Case{"lowest applied", {-60, -60, -60, -60}, -60, 0},
                    Case{"too low", {-59, -59, -59, -59}, 0, 0},
                    Case{"highest applied", {4199, 4199, 4199, 4199}, 4199, 0},
                    Case{"too high", {4200, 4200, 4200, 4200}, 0, 1},
                    Case{"warns once", {5000, 5000, 5000, 5000, 5000, 5000, 5000, 5000}, 0, 1},
                    Case{"one clock agrees", {5000, 5000, 5000, 10, 5000, 5000}, 0, 0},
                    Case{"lowest number", {LOWEST, LOWEST, LOWEST, LOWEST}, 0, 1},
                    Case{"highest number", {HIGHEST, HIGHEST, HIGHEST, HIGHEST}, 0, 1}),
    [](const auto& info) {
        std::string name = info.param.name;
        std::replace(name.begin(), name.end(), ' ', '_');
        return name;
    });

TEST(Clocks, CountOnceEach)
{
    EXPECT_EXIT(
        {
            for (int i = 0; i < 9; ++i) AddTimeData("one", 100);
            std::_Exit(GetClockLag() != 0);
        },
        testing::ExitedWithCode(0), "");
}

TEST(Clocks, OldReadingsGiveWayToNewOnes)
{
    EXPECT_EXIT(
        {
            SetMockTime(1500000000);
            Read(std::vector<int64_t>(100, 100));
            SetMockTime(1500000000 + 1201);
            EXPECT_EQ(GetClockLag(), 100) << "they count as long as nothing is newer";
            Read(std::vector<int64_t>(5, 0));
            EXPECT_EQ(GetClockLag(), 0);
            std::_Exit(HasFailure());
        },
        testing::ExitedWithCode(0), "");
}

// Only what the others say next tells which clock was wrong: this one, or the steady one that stood
// still while the machine was paused. Mock time can only be put back.
TEST(Clocks, AreReadAnewAfterOursWasSet)
{
    for (const int64_t said : {300, 0}) {
        EXPECT_EXIT(
            {
                SetMockTime(1500000000);
                Read(std::vector<int64_t>(9, 0));
                EXPECT_EQ(DescribeWrongClock(), "");
                SetMockTime(1500000000 - 300);
                EXPECT_EQ(GetAdjustedTime(), 1500000000);
                EXPECT_NE(DescribeWrongClock(), "");
                Read(std::vector<int64_t>(5, said));
                EXPECT_EQ(GetTimeOffset(), said);
                EXPECT_EQ(DescribeWrongClock().empty(), said == 0);
                std::_Exit(HasFailure());
            },
            testing::ExitedWithCode(0), "")
            << said;
    }
}

// Masternodes whose clocks were fast stay silent until the time of their last ping has come.
TEST(Clocks, WereFastAndAreRightAgain)
{
    EXPECT_EXIT(
        {
            SetMockTime(1500003600);
            Read(std::vector<int64_t>(9, 0));
            SetMockTime(1500000000);
            EXPECT_EQ(GetClockLag(), 3600);
            SetMockTime(1500000000 + 1201);
            Read({0, 0});
            EXPECT_EQ(GetClockLag(), 0);
            std::_Exit(HasFailure());
        },
        testing::ExitedWithCode(0), "");
}

TEST(PeerClock, OffsetIsTheNearestThatFits)
{
    SetMockTime(1500000000);
    EXPECT_EQ(GetPeerClockOffset(1500000007), 7);
    EXPECT_EQ(GetPeerClockOffset(0), -1500000000);
    EXPECT_EQ(GetPeerClockOffset(LOWEST), LOWEST);
    EXPECT_EQ(GetPeerClockOffset(HIGHEST), HIGHEST - 1500000000);
    SetMockTime(0);
}
