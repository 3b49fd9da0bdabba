#include "qt/console/trafficgraphdata.h"

#include <algorithm>
#include <numeric>
#include <optional>

namespace
{
using Data = TrafficGraphData;
using GraphRange = Data::GraphRange;
using SampleQueue = Data::SampleQueue;

constexpr size_t POINTS = Data::DESIRED_DATA_SAMPLES;
// The range whose samples each one sums; the finest has none.
constexpr GraphRange FINER[Data::RangeCount] = {
    Data::RangeCount, Data::Range5Min,  Data::Range5Min,   Data::Range15Min,  Data::Range30Min,
    Data::Range1Hour, Data::Range1Hour, Data::Range3Hours, Data::Range6Hours, Data::Range12Hours};

// 2 or 3.
size_t GroupSize(GraphRange range)
{
    return Data::RangeMinutes[range] / Data::RangeMinutes[FINER[range]];
}

// The points that the finer range does not cover.
size_t DesiredQueueSize(GraphRange range)
{
    return range == Data::Range5Min ? POINTS : POINTS * (GroupSize(range) - 1) / GroupSize(range);
}

std::optional<GraphRange> Coarser(GraphRange range, size_t groupSize)
{
    for (int number = range + 1; number < Data::RangeCount; ++number) {
        const auto other = static_cast<GraphRange>(number);
        if (FINER[other] == range && GroupSize(other) == groupSize) return other;
    }
    return std::nullopt;
}

// Groups are counted from the oldest sample; the newest are left out until theirs is complete.
SampleQueue SumGroups(const SampleQueue& samples, size_t groupSize)
{
    SampleQueue sums;
    auto first = samples.rbegin();
    for (size_t left = samples.size(); left >= groupSize; left -= groupSize, first += groupSize) {
        sums.push_front(std::accumulate(first, first + groupSize, TrafficSample()));
    }
    return sums;
}
}  // namespace

bool TrafficGraphData::update(uint64_t totalBytesIn, uint64_t totalBytesOut)
{
    add(Range5Min, {static_cast<float>(totalBytesIn - lastBytesIn),
                    static_cast<float>(totalBytesOut - lastBytesOut)});
    setLastBytes(totalBytesIn, totalBytesOut);
    sampleCounter = (sampleCounter + 1) % (RangeMinutes[currentRange] / RangeMinutes[Range5Min]);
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

void TrafficGraphData::add(GraphRange range, const TrafficSample& sample)
{
    SampleQueue& queue = rangeQueues[range];
    const size_t kept = DesiredQueueSize(range);
    queue.push_front(sample);
    if (queue.size() <= kept) return;

    if (const auto triples = Coarser(range, 3)) stashFor(*triples, queue[kept]);
    if (const auto pairs = Coarser(range, 2)) {
        if (queue.size() < kept + 2) return;
        add(*pairs, queue[kept + 1] + queue[kept]);
    }
    queue.resize(kept);
}

void TrafficGraphData::stashFor(GraphRange coarser, const TrafficSample& sample)
{
    SampleQueue& stash = stashQueues[coarser];
    stash.push_front(sample);
    if (stash.size() < 3) return;
    add(coarser, SumGroups(stash, 3).front());
    stash.clear();
}

TrafficGraphData::SampleQueue TrafficGraphData::getRangeQueue(GraphRange range) const
{
    if (range == Range5Min) return rangeQueues[range];
    if (range >= RangeCount) return {};

    SampleQueue finer = getRangeQueue(FINER[range]);
    if (GroupSize(range) == 3) {
        // A sample that waits there for its pair is in the stash already.
        if (rangeQueues[FINER[range]].size() > DesiredQueueSize(FINER[range])) finer.pop_back();
        finer.insert(finer.end(), stashQueues[range].begin(), stashQueues[range].end());
    }
    SampleQueue samples = SumGroups(finer, GroupSize(range));
    samples.insert(samples.end(), rangeQueues[range].begin(), rangeQueues[range].end());
    return samples;
}

TrafficGraphData::SampleQueue TrafficGraphData::getCurrentRangeQueueWithAverageBandwidth() const
{
    const auto bandwidth = [this](float bytes) {
        return bytes / RangeMinutes[currentRange] * RangeMinutes[Range5Min] * 1000 /
               SMALLEST_SAMPLE_PERIOD / 1024;
    };
    SampleQueue points = getRangeQueue(currentRange);
    points.resize(std::min(points.size(), POINTS));
    for (TrafficSample& point : points) point = {bandwidth(point.in), bandwidth(point.out)};
    return points;
}
