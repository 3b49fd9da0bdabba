#include "net/timedata.h"

#include "util/log.h"
#include "util/sync.h"
#include "util/time.h"
#include "util/translation.h"
#include "util/ui_interface.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <deque>
#include <limits>
#include <vector>

namespace
{
constexpr int64_t MIN_OFFSET = 60;  // less may be the way that the message took
constexpr int64_t MAX_OFFSET = 70 * 60;
constexpr int64_t CLOSE_ENOUGH = 5 * 60;  // a clock that confirms ours

// The median of fewer clocks, our own among them, changes nothing.
constexpr size_t MIN_CLOCKS = 5;
constexpr size_t MAX_READINGS = 200;
// Masternodes are heard every ten minutes. What is older counts only as long as little is newer.
constexpr int64_t FRESH_SECONDS = 20 * 60;

struct Reading {
    std::string clock;
    int64_t time;  // on the steady clock
    int64_t lead;  // how far it was ahead of the steady clock
};

CCriticalSection cs_timeOffset;
std::deque<Reading> readings;  // in the order in which they came
bool isFarOff = false;

// How far the network's time is ahead of the steady clock.
constexpr int64_t UNKNOWN = std::numeric_limits<int64_t>::max();
std::atomic<int64_t> networkLead{UNKNOWN};

// No absolute values: the lowest number has none.
bool Within(int64_t offset, int64_t bound)
{
    return offset > -bound && offset < bound;
}

// No clock is so far away, and no sum of such numbers is too large.
int64_t Bounded(int64_t offset)
{
    constexpr int64_t BOUND = int64_t{1} << 60;
    return std::clamp(offset, -BOUND, BOUND);
}

int64_t GetClockLead()
{
    return GetTime() - GetSteadyTime();
}

// Under cs_timeOffset. Of an even number the one of the middle two that is nearer to our own clock.
int64_t FindMedianLead()
{
    const int64_t own = GetClockLead();
    std::vector<int64_t> leads{own};
    for (const Reading& reading : readings) leads.push_back(reading.lead);
    std::ranges::sort(leads);
    return std::clamp(own, leads[(leads.size() - 1) / 2], leads[leads.size() / 2]);
}
}  // namespace

int64_t GetClockLag()
{
    const int64_t lead = networkLead;
    return lead == UNKNOWN ? 0 : lead - GetClockLead();
}

int64_t GetTimeOffset()
{
    const int64_t lag = GetClockLag();
    return Within(lag, MAX_OFFSET) && !Within(lag, MIN_OFFSET) ? lag : 0;
}

int64_t GetAdjustedTime()
{
    return GetTime() + GetTimeOffset();
}

std::string DescribeWrongClock()
{
    if (Within(GetClockLag(), MIN_OFFSET)) return "";
    return _(
        "Please check that your computer's date and time are correct! If your clock is wrong "
        "Kova Core will not work properly.");
}

int64_t GetPeerClockOffset(int64_t nPeerTime)
{
    int64_t offset;
    if (!__builtin_sub_overflow(nPeerTime, GetTime(), &offset)) return offset;
    return nPeerTime < 0 ? std::numeric_limits<int64_t>::min()
                         : std::numeric_limits<int64_t>::max();
}

void AddTimeData(const std::string& clock, int64_t nOffset)
{
    {
        LOCK(cs_timeOffset);
        const int64_t now = GetSteadyTime();
        std::erase_if(readings, [&](const Reading& reading) { return reading.clock == clock; });
        readings.push_back({clock, now, Bounded(nOffset) + GetClockLead()});
        while (readings.size() > MAX_READINGS ||
               (readings.size() >= MIN_CLOCKS && now - readings[0].time > FRESH_SECONDS)) {
            readings.pop_front();
        }
        if (readings.size() + 1 >= MIN_CLOCKS) networkLead = FindMedianLead();
        LogPrintCategory("net", "added time data, samples %d, offset %+d (%+d minutes)\n",
                         readings.size() + 1, nOffset, nOffset / 60);
        LogPrintCategory("net", "nTimeOffset = %+d  (%+d minutes)\n", GetTimeOffset(),
                         GetTimeOffset() / 60);

        const bool wasFarOff = isFarOff;
        isFarOff = !Within(GetClockLag(), MAX_OFFSET) &&
                   std::ranges::none_of(readings, [](const Reading& reading) {
                       return Within(reading.lead - GetClockLead(), CLOSE_ENOUGH);
                   });
        if (!isFarOff || wasFarOff) return;
    }
    // The message thread must not wait for the user.
    QueueMessageBox(DescribeWrongClock(), "", CClientUIInterface::STYLE_WARNING);
}
