// The time on which the network agrees: the system's clock, unless the median of the clocks that
// were read last is a minute or more away from it. The steady clock carries on what was read, so it
// still holds when the system's clock is set. What the steady one missed while the machine was
// paused, the next readings put right. Any thread may call.
#pragma once

#include <cstdint>
#include <string>

// Seconds to add to the system's clock; 0 as well when that would be over an hour.
int64_t GetTimeOffset();
int64_t GetAdjustedTime();
// How many seconds the system's clock is behind that median, however few or many.
int64_t GetClockLag();
// What is to be said when that is a minute or more, either way; else empty.
std::string DescribeWrongClock();

// A clock that a peer announces minus ours. Peers announce any number: the result is the nearest
// one that fits.
int64_t GetPeerClockOffset(int64_t nPeerTime);
// Adds the reading of a clock that strangers cannot choose. Of each the last one counts, so the
// name must cost something. Warns the user once when the system's clock seems to be far off.
void AddTimeData(const std::string& clock, int64_t nOffset);
