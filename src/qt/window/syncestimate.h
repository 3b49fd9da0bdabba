// How long a synchronisation will still take, from what the node has announced so far.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>

// The speed of the last 500 seconds.
class SyncEstimate
{
public:
    struct Rate {
        double progressPerHour;              // never negative
        std::optional<int64_t> secondsLeft;  // nothing unless the progress grew
    };

    // Progress runs from 0 to 1. There is no rate before it has grown, nor before time has passed.
    std::optional<Rate> add(int64_t milliseconds, double progress);

private:
    struct Sample {
        int64_t milliseconds;
        double progress;
    };

    std::deque<Sample> samples;  // the newest first
};

// How many blocks the network makes in that time, at the spacing that holds at the height.
int64_t BlocksExpectedIn(int64_t seconds, int height);
