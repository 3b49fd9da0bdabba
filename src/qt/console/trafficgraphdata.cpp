#include "qt/console/trafficgraphdata.h"

#include <numeric>

namespace
{
using Data = TrafficGraphData;

constexpr size_t POINTS = Data::DESIRED_DATA_SAMPLES;

constexpr size_t SamplesInPoint(Data::GraphRange range)
{
    return Data::RangeMinutes[range] / Data::RangeMinutes[Data::Range5Min];
}
}  // namespace

bool TrafficGraphData::update(uint64_t totalBytesIn, uint64_t totalBytesOut)
{
    samples.push_front({static_cast<float>(totalBytesIn - lastBytesIn),
                        static_cast<float>(totalBytesOut - lastBytesOut)});
    // Whole points go, so that those of every range can be counted from the oldest sample.
    constexpr size_t LARGEST_POINT = SamplesInPoint(Range24Hours);
    if (samples.size() == (POINTS + 1) * LARGEST_POINT) samples.resize(POINTS * LARGEST_POINT);
    setLastBytes(totalBytesIn, totalBytesOut);
    sampleCounter = (sampleCounter + 1) % SamplesInPoint(currentRange);
    return sampleCounter == 0;
}

void TrafficGraphData::setLastBytes(uint64_t in, uint64_t out)
{
    lastBytesIn = in;
    lastBytesOut = out;
}

void TrafficGraphData::switchRange(GraphRange range)
{
    currentRange = range;
    sampleCounter = 0;
}

TrafficGraphData::SampleQueue TrafficGraphData::getRangeQueue(GraphRange range) const
{
    const size_t size = SamplesInPoint(range);
    SampleQueue points;
    // The newest samples are left out until their point is complete.
    auto newest = samples.begin() + samples.size() % size;
    for (; newest != samples.end() && points.size() < POINTS; newest += size) {
        points.push_back(std::accumulate(newest, newest + size, TrafficSample()));
    }
    return points;
}

TrafficGraphData::SampleQueue TrafficGraphData::getCurrentRangeQueueWithAverageBandwidth() const
{
    const auto bandwidth = [this](float bytes) {
        return bytes / RangeMinutes[currentRange] * RangeMinutes[Range5Min] * 1000 /
               SMALLEST_SAMPLE_PERIOD / 1024;
    };
    SampleQueue points = getRangeQueue(currentRange);
    for (TrafficSample& point : points) point = {bandwidth(point.in), bandwidth(point.out)};
    return points;
}
