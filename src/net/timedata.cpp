#include "net/timedata.h"

#include <atomic>
#include <cstdlib>
#include <limits>
#include <set>

#include "net/netaddress.h"
#include "util/log.h"
#include "util/misc_warning.h"
#include "util/sync.h"
#include "util/time.h"
#include "util/translation.h"
#include "util/ui_interface.h"

namespace
{
constexpr size_t MAX_SOURCES = 200;
constexpr int64_t MAX_OFFSET = 70 * 60;   // a larger median is not applied
constexpr int64_t CLOSE_ENOUGH = 5 * 60;  // a peer whose clock confirms ours

// The median of fewer samples, our own clock among them, changes nothing.
constexpr size_t MIN_SAMPLES = 5;

std::atomic<int64_t> nTimeOffset{0};
// How far the system's clock was ahead of the steady one when others were last read.
constexpr int64_t NEVER = std::numeric_limits<int64_t>::max();
std::atomic<int64_t> nClockLead{NEVER};

CCriticalSection cs_timeOffset;
std::set<CNetAddr> setKnownTimeSources;
CMedianFilter<int64_t> timeOffsetFilter(MAX_SOURCES, 0);  // our own clock counts as the first
bool fClockWarningShown = false;

std::string clockWarning;  // that was shown

constexpr size_t MAX_READINGS = 9;
std::deque<std::pair<CNetAddr, int64_t>> recentOffsets;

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

// Under cs_timeOffset. False when our own clock must be wrong, or theirs.
bool ApplyMedian()
{
    const int64_t median = timeOffsetFilter.median();
    const bool isNear = Within(median, MAX_OFFSET);
    nTimeOffset = isNear ? median : 0;
    if (isNear) {
        fClockWarningShown = false;
        if (!clockWarning.empty() && GetMiscWarning() == clockWarning) SetMiscWarning("");
    }
    return isNear;
}

int64_t GetClockLead()
{
    return GetTime() - GetSteadyTime();
}

// By more than a tick, which may come between the readings of the two.
bool WasClockSet()
{
    return nClockLead != NEVER && std::abs(GetClockLead() - nClockLead) > 1;
}

// Under cs_timeOffset, before it is used.
void FollowClock()
{
    if (nClockLead == NEVER) nClockLead = GetClockLead();
    if (!WasClockSet()) return;
    const int64_t lead = GetClockLead();
    const int64_t before = nClockLead.exchange(lead);
    timeOffsetFilter.shift(before - lead);
    for (auto& [source, offset] : recentOffsets) offset += before - lead;
    if (timeOffsetFilter.size() >= MIN_SAMPLES) ApplyMedian();
}

// Under cs_timeOffset. Once, until the clock is right again.
bool MustWarn()
{
    if (fClockWarningShown) return false;
    for (const int64_t offset : timeOffsetFilter.sorted()) {
        if (offset != 0 && Within(offset, CLOSE_ENOUGH)) return false;
    }
    return fClockWarningShown = true;
}

void LogSamples(const std::vector<int64_t>& samples)
{
    if (!LogAcceptCategory("net")) return;
    std::string line;
    for (const int64_t offset : samples) line += tinyformat::format("%+d  ", offset);
    const int64_t applied = GetTimeOffset();
    LogPrintMessage("%s|  nTimeOffset = %+d  (%+d minutes)\n", line, applied, applied / 60);
}
}  // namespace

int64_t GetTimeOffset()
{
    if (WasClockSet()) {
        LOCK(cs_timeOffset);
        FollowClock();
    }
    return nTimeOffset;
}

int64_t GetAdjustedTime()
{
    return GetTime() + GetTimeOffset();
}

int64_t GetPeerClockOffset(int64_t nPeerTime)
{
    int64_t offset;
    if (!__builtin_sub_overflow(nPeerTime, GetTime(), &offset)) return offset;
    return nPeerTime < 0 ? std::numeric_limits<int64_t>::min()
                         : std::numeric_limits<int64_t>::max();
}

int64_t GetClockLag(size_t nLeastClocks)
{
    LOCK(cs_timeOffset);
    FollowClock();
    if (recentOffsets.size() < nLeastClocks) return 0;
    std::vector<int64_t> offsets;
    for (const auto& [source, offset] : recentOffsets) offsets.push_back(offset);
    std::sort(offsets.begin(), offsets.end());
    // Of the middle two the one that says less.
    const int64_t lower = offsets[(offsets.size() - 1) / 2];
    const int64_t upper = offsets[offsets.size() / 2];
    return lower > 0 ? lower : std::min<int64_t>(upper, 0);
}

void NoteClockOffset(const CNetAddr& source, int64_t nOffset)
{
    LOCK(cs_timeOffset);
    FollowClock();
    std::erase_if(recentOffsets, [&](const auto& reading) { return reading.first == source; });
    if (recentOffsets.size() == MAX_READINGS) recentOffsets.pop_front();
    recentOffsets.emplace_back(source, Bounded(nOffset));
}

std::string DescribeWrongClock()
{
    constexpr int64_t NOTICEABLE = 60;
    // As many peers as it takes to correct the time.
    const int64_t lag = GetClockLag(MIN_SAMPLES - 1);
    if (std::abs(lag) < NOTICEABLE) return "";
    return lag > 0
               ? _("Warning: Set this computer's clock. It is more than a minute behind those of "
                   "its peers, so new blocks and payments arrive late.")
               : _("Warning: Set this computer's clock. It is more than a minute ahead of those "
                   "of its peers, so the network seems to lag behind.");
}

void AddTimeData(const CNetAddr& source, int64_t nOffset)
{
    NoteClockOffset(source, nOffset);
    const std::string warning =
        _("Please check that your computer's date and time are correct! If your clock is wrong "
          "Kova Core will not work properly.");
    std::vector<int64_t> samples;
    bool applied = false;
    bool warn = false;
    {
        LOCK(cs_timeOffset);
        if (setKnownTimeSources.size() == MAX_SOURCES) return;
        if (!setKnownTimeSources.insert(source).second) return;
        FollowClock();
        timeOffsetFilter.input(Bounded(nOffset));
        samples = timeOffsetFilter.sorted();
        applied = samples.size() >= MIN_SAMPLES && samples.size() % 2 == 1;
        warn = applied && !ApplyMedian() && MustWarn();
        if (warn) clockWarning = warning;
    }
    LogPrintCategory("net", "added time data, samples %d, offset %+d (%+d minutes)\n",
                     samples.size(), nOffset, nOffset / 60);
    if (warn) {
        SetMiscWarning(warning);
        // The message thread must not wait for the user.
        QueueMessageBox(warning, "", CClientUIInterface::STYLE_WARNING);
    }
    if (applied) LogSamples(samples);
}
