// The time on which the network agrees: the system's clock, corrected by the median of what those
// peers report that this node chose itself. When the system's clock is set, all that was read of
// others still counts. Any thread may call.
#pragma once

#include <algorithm>
#include <cassert>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <string>
#include <vector>

class CNetAddr;

// The median of the last values.
template <typename T>
class CMedianFilter
{
public:
    CMedianFilter(size_t capacity, T initial) : nCapacity(capacity), vWindow{initial} {}

    void input(T value)
    {
        if (vWindow.size() == nCapacity) vWindow.pop_front();
        vWindow.push_back(value);
    }

    // Of an even number of values the mean of the middle two, rounded towards zero.
    T median() const
    {
        const std::vector<T> values = sorted();
        const size_t size = values.size();
        assert(size > 0);
        if (size % 2 == 1) return values[size / 2];
        return static_cast<T>((__int128{values[size / 2 - 1]} + values[size / 2]) / 2);
    }

    void shift(T distance)
    {
        for (T& value : vWindow) value += distance;
    }

    size_t size() const { return vWindow.size(); }

    std::vector<T> sorted() const
    {
        std::vector<T> values(vWindow.begin(), vWindow.end());
        std::sort(values.begin(), values.end());
        return values;
    }

private:
    size_t nCapacity;
    std::deque<T> vWindow;  // in the order of arrival
};

// Seconds to add to the system's clock.
int64_t GetTimeOffset();
int64_t GetAdjustedTime();

// The clock that a peer announces minus ours. Peers announce any number: the result is the nearest
// one that fits.
int64_t GetPeerClockOffset(int64_t nPeerTime);
// Takes the clock offset of a peer into account, once for each address. Warns the user when the
// system's clock seems to be wrong.
void AddTimeData(const CNetAddr& source, int64_t nOffset);

// How many seconds the system's clock is behind others that were read lately, where most of them
// agree; 0 with fewer of them than that.
int64_t GetClockLag(size_t nLeastClocks = 1);
// Adds the reading of one that strangers cannot choose. Of each address the last one counts. Peers
// that go through AddTimeData count too.
void NoteClockOffset(const CNetAddr& source, int64_t nOffset);
// What is to be said when the system's clock is over a minute wrong; else empty.
std::string DescribeWrongClock();
