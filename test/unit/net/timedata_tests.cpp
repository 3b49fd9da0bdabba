#include "net/timedata.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <netinet/in.h>

#include <cstdlib>
#include <iostream>
#include <limits>
#include <thread>

#include "net/netaddress.h"
#include "util/misc_warning.h"
#include "util/time.h"
#include "util/ui_interface.h"

namespace
{
constexpr int64_t LOWEST = std::numeric_limits<int64_t>::min();
constexpr int64_t HIGHEST = std::numeric_limits<int64_t>::max();

CNetAddr Peer(uint32_t number)
{
    return CNetAddr(in_addr{htonl(0x01000000 + number)});
}

// Gives one sample from each of several peers and counts the warnings shown.
int AddSamples(const std::vector<int64_t>& offsets)
{
    int warnings = 0;
    const boost::signals2::scoped_connection connection =
        uiInterface.ThreadSafeMessageBox.connect([&](auto&, auto&, unsigned int style) {
            EXPECT_TRUE(style & CClientUIInterface::STYLE_QUEUED);
            // Others go on while the user reads.
            std::thread([] { AddTimeData(Peer(999), 0); }).join();
            ++warnings;
            return false;
        });
    uint32_t peer = 0;
    for (const int64_t offset : offsets) AddTimeData(Peer(peer++), offset);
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

// The samples last for the process, so each case has one of its own.
TEST_P(NetworkTime, FollowsTheMedian)
{
    EXPECT_EXIT(
        {
            SetMockTime(1500000000);
            const int warnings = AddSamples(GetParam().offsets);
            std::cerr << "offset " << GetTimeOffset() << " adjusted "
                      << GetAdjustedTime() - 1500000000 << " warnings " << warnings
                      << (GetMiscWarning().empty() ? " quiet" : " loud");
            std::_Exit(HasFailure());
        },
        testing::ExitedWithCode(0),
        "offset " + std::to_string(GetParam().applied) + " adjusted " +
            std::to_string(GetParam().applied) + " warnings " +
            std::to_string(GetParam().warnings) + (GetParam().warnings ? " loud" : " quiet"));
}

TEST(ClockWarning, GoesWithItsCause)
{
    EXPECT_EXIT(
        {
            std::vector<int64_t> offsets(4, 5000);
            const int warnings = AddSamples(offsets);
            const bool warned = !GetMiscWarning().empty();
            offsets.resize(8, 10);
            AddSamples(offsets);
            std::_Exit(warnings == 1 && warned && GetMiscWarning().empty() ? 0 : 1);
        },
        testing::ExitedWithCode(0), "");
}

INSTANTIATE_TEST_SUITE_P(
    Cases, NetworkTime,
    testing::Values(Case{"too few", {100, 100, 100}, 0, 0},
                    Case{"enough", {100, 100, 100, 100}, 100, 0},
                    Case{"even count changes nothing", {100, 100, 100, 100, 900}, 100, 0},
                    Case{"median", {50, 300, 20, 70, 4000, -9000}, 50, 0},
                    Case{"highest applied", {4199, 4199, 4199, 4199}, 4199, 0},
                    Case{"too high", {4200, 4200, 4200, 4200}, 0, 1},
                    Case{"warns once", {5000, 5000, 5000, 5000, 5000, 5000, 5000, 5000}, 0, 1},
                    Case{"one peer agrees", {5000, 5000, 5000, 10, 5000, 5000}, 0, 0},
                    Case{"lowest number", {LOWEST, LOWEST, LOWEST, LOWEST}, 0, 1},
                    Case{"highest number", {HIGHEST, HIGHEST, HIGHEST, HIGHEST}, 0, 1}),
    [](const auto& info) {
        std::string name = info.param.name;
        std::replace(name.begin(), name.end(), ' ', '_');
        return name;
    });

TEST(NetworkTimeSources, CountOnceAndUpToALimit)
{
    EXPECT_EXIT(
        {
            for (int i = 0; i < 9; ++i) AddTimeData(Peer(1), 100);
            const bool ignored = GetTimeOffset() == 0;
            for (int i = 2; i <= 200; ++i) AddTimeData(Peer(i), 100);
            for (int i = 201; i < 1000; ++i) AddTimeData(Peer(i), 200);
            std::_Exit(!(ignored && GetTimeOffset() == 100));
        },
        testing::ExitedWithCode(0), "");
}

TEST(ClockLag, FollowsTheLastReadingsOfWhichMostAgree)
{
    const std::vector<std::pair<int64_t, int64_t>> readings = {
        {45, 45}, {0, 0}, {44, 44}, {0, 0}, {46, 44}, {-9, 0}, {-9, 0}, {-9, 0}, {-9, 0}, {-9, -9},
    };
    EXPECT_EXIT(
        {
            bool right = GetClockLag() == 0;
            int peer = 0;
            for (const auto& [offset, lag] : readings) {
                NoteClockOffset(Peer(peer++), offset);
                right &= GetClockLag() == lag;
            }
            // However often one of them is read.
            for (int i = 0; i < 9; ++i) AddTimeData(Peer(1), LOWEST);
            right &= GetClockLag() == -9;
            for (int i = 0; i < 5; ++i) AddTimeData(Peer(i), LOWEST);
            std::_Exit(!(right && GetClockLag() < -1e15));
        },
        testing::ExitedWithCode(0), "");
}

TEST(WrongClock, IsToldUntilItIsSetRight)
{
    const struct {
        int peers;
        int64_t offset;
        const char* told;
    } cases[] = {
        {3, -300, "^$"},        {4, -59, "^$"},         {4, -60, "ahead of"},
        {4, -3600, "ahead of"}, {4, -9000, "ahead of"}, {4, 300, "behind"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.offset);
        EXPECT_EXIT(
            {
                SetMockTime(1500000000);
                for (int i = 0; i < c.peers; ++i) AddTimeData(Peer(i), c.offset);
                EXPECT_THAT(DescribeWrongClock(), testing::ContainsRegex(c.told));
                if (c.offset < 0) {
                    SetMockTime(1500000000 + c.offset);
                    EXPECT_EQ(DescribeWrongClock(), "");
                    EXPECT_EQ(GetAdjustedTime(), GetTime());
                    EXPECT_EQ(GetMiscWarning(), "");
                }
                std::_Exit(HasFailure());
            },
            testing::ExitedWithCode(0), "");
    }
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

TEST(MedianFilter, KeepsTheLastValues)
{
    CMedianFilter<int64_t> filter(4, 15);
    EXPECT_EQ(filter.median(), 15);
    filter.input(20);
    EXPECT_EQ(filter.median(), 17);
    filter.input(-30);
    filter.input(3);
    filter.input(7);  // drops the first
    EXPECT_EQ(filter.size(), 4u);
    EXPECT_EQ(filter.sorted(), (std::vector<int64_t>{-30, 3, 7, 20}));
    EXPECT_EQ(filter.median(), 5);

    CMedianFilter<int64_t> extreme(2, HIGHEST);
    extreme.input(HIGHEST);
    EXPECT_EQ(extreme.median(), HIGHEST);
}
