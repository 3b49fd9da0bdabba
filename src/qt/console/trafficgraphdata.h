#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>

struct TrafficSample {
    float in = 0;
    float out = 0;

    TrafficSample operator+(const TrafficSample& other) const
    {
        return {in + other.in, out + other.out};
    }
};

// The traffic of the last 5 minutes to 24 hours, 800 points for each range. The samples of a day
// take 2 MB.
class TrafficGraphData
{
public:
    enum GraphRange {
        Range5Min,
        Range10Min,
        Range15Min,
        Range30Min,
        Range1Hour,
        Range2Hours,
        Range3Hours,
        Range6Hours,
        Range12Hours,
        Range24Hours,
        RangeCount
    };
    // Newest first.
    using SampleQueue = std::deque<TrafficSample>;

    static constexpr int RangeMinutes[RangeCount] = {5, 10, 15, 30, 60, 120, 180, 360, 720, 1440};
    static constexpr int DESIRED_DATA_SAMPLES = 800;
    // In milliseconds.
    static constexpr int SMALLEST_SAMPLE_PERIOD = RangeMinutes[0] * 60000 / DESIRED_DATA_SAMPLES;

    explicit TrafficGraphData(GraphRange range) : currentRange(range) {}

    // Adds a raw sample from the running totals. True when it completes a point of the range.
    bool update(uint64_t totalBytesIn, uint64_t totalBytesOut);
    // The next sample counts from these totals.
    void setLastBytes(uint64_t in, uint64_t out);
    void switchRange(GraphRange range);
    // Forgets the samples and the last totals.
    void clear() { *this = TrafficGraphData(currentRange); }

    // In bytes for each sample of that range.
    SampleQueue getRangeQueue(GraphRange range) const;
    // At most 800 points, in kilobytes a second.
    SampleQueue getCurrentRangeQueueWithAverageBandwidth() const;

private:
    SampleQueue samples;
    GraphRange currentRange;
    size_t sampleCounter = 0;
    uint64_t lastBytesIn = 0;
    uint64_t lastBytesOut = 0;
};
