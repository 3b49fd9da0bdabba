#include "net/timedata.h"

#include <atomic>
#include <limits>
#include <set>

#include "net/netaddress.h"
#include "util/log.h"
#include "util/misc_warning.h"
#include "util/sync.h"
#include "util/time.h"
#include "util/ui_interface.h"

namespace
{
constexpr size_t MAX_SOURCES = 200;
constexpr int64_t MAX_OFFSET = 70 * 60;   // a larger median is not applied
constexpr int64_t CLOSE_ENOUGH = 5 * 60;  // a peer whose clock confirms ours

std::atomic<int64_t> nTimeOffset{0};

CCriticalSection cs_timeOffset;
std::set<CNetAddr> setKnownTimeSources;
CMedianFilter<int64_t> timeOffsetFilter(MAX_SOURCES, 0);  // our own clock counts as the first
bool fClockWarningShown = false;

constexpr size_t MAX_READINGS = 9;
std::deque<int64_t> recentOffsets;

// No absolute values: the lowest number has none.
bool Within(int64_t offset, int64_t bound)
{
    return offset > -bound && offset < bound;
}

// Under cs_timeOffset. False when our own clock must be wrong, or theirs.
bool ApplyMedian()
{
    const int64_t median = timeOffsetFilter.median();
    const bool isNear = Within(median, MAX_OFFSET);
    nTimeOffset = isNear ? median : 0;
    return isNear;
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

int64_t GetClockLag()
{
    LOCK(cs_timeOffset);
    std::vector<int64_t> offsets(recentOffsets.begin(), recentOffsets.end());
    if (offsets.empty()) return 0;
    std::sort(offsets.begin(), offsets.end());
    // Of the middle two the one that says less.
    const int64_t lower = offsets[(offsets.size() - 1) / 2];
    const int64_t upper = offsets[offsets.size() / 2];
    return lower > 0 ? lower : std::min<int64_t>(upper, 0);
}

void NoteClockOffset(int64_t nOffset)
{
    LOCK(cs_timeOffset);
    if (recentOffsets.size() == MAX_READINGS) recentOffsets.pop_front();
    // The lowest number has no absolute value.
    recentOffsets.push_back(std::max(nOffset, -std::numeric_limits<int64_t>::max()));
}

void AddTimeData(const CNetAddr& source, int64_t nOffset)
{
    NoteClockOffset(nOffset);
    std::vector<int64_t> samples;
    bool applied = false;
    bool isNear = false;
    bool warn = false;
    {
        LOCK(cs_timeOffset);
        if (setKnownTimeSources.size() == MAX_SOURCES) return;
        if (!setKnownTimeSources.insert(source).second) return;
        timeOffsetFilter.input(nOffset);
        samples = timeOffsetFilter.sorted();
        applied = samples.size() >= 5 && samples.size() % 2 == 1;
        if (applied) isNear = ApplyMedian();
        if (isNear) fClockWarningShown = false;
        warn = applied && !isNear && MustWarn();
    }
    LogPrintCategory("net", "added time data, samples %d, offset %+d (%+d minutes)\n",
                     samples.size(), nOffset, nOffset / 60);
    const std::string warning =
        _("Please check that your computer's date and time are correct! If your clock is wrong "
          "Kova Core will not work properly.");
    if (isNear && GetMiscWarning() == warning) SetMiscWarning("");
    if (warn) {
        SetMiscWarning(warning);
        // The message thread must not wait for the user.
        QueueMessageBox(warning, "", CClientUIInterface::STYLE_WARNING);
    }
    if (applied) LogSamples(samples);
}
