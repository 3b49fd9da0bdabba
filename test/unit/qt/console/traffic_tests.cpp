#include "qt/console/trafficgraphdata.h"
#include "qt/console/trafficgraphwidget.h"
#include "qt/console/traffictab.h"

#include <gtest/gtest.h>

#include <QImage>

namespace
{
using Data = TrafficGraphData;

// Against sums taken straight from the totals, through more than a day of samples.
TEST(TrafficData, EveryRangeShowsTheSumsOfItsPeriods)
{
    Data data(Data::Range5Min);
    std::vector<uint64_t> totals = {0};
    for (size_t count = 1; count <= 240000; ++count) {
        totals.push_back(totals.back() + count * count % 1009);
        data.update(totals.back(), 2 * totals.back());
        // The first samples, where the finest range overflows, and now and then.
        if (count > 8 && (count < 798 || count > 812) && count % 3989 != 0) continue;

        for (int range = 0; range < Data::RangeCount; ++range) {
            const auto points = data.getRangeQueue(static_cast<Data::GraphRange>(range));
            const size_t period = Data::RangeMinutes[range] / 5;
            const size_t complete = count / period;
            ASSERT_GE(points.size(), std::min<size_t>(complete, 799)) << count << " " << range;
            ASSERT_LE(points.size(), std::min<size_t>(complete, 802)) << count << " " << range;
            for (size_t age = 0; age < points.size(); ++age) {
                const size_t end = (complete - age) * period;
                const float sum = totals[end] - totals[end - period];
                ASSERT_EQ(points[age].in, sum) << count << " " << range << " " << age;
                ASSERT_EQ(points[age].out, 2 * sum);
            }
        }
    }
}

TEST(TrafficData, ReportsEachCompletePointInKilobytesASecond)
{
    Data data(Data::Range30Min);
    data.update(5000, 5000);
    data.clear();
    data.setLastBytes(9000, 0);
    for (int count = 1; count <= 12; ++count) {
        EXPECT_EQ(data.update(9000 + 384 * count, 768 * count), count % 6 == 0);
    }
    for (const auto& [range, size] : {std::pair(Data::Range30Min, 2u), {Data::Range5Min, 12u}}) {
        data.switchRange(range);
        const auto points = data.getCurrentRangeQueueWithAverageBandwidth();
        ASSERT_EQ(points.size(), size);
        EXPECT_FLOAT_EQ(points.back().in, 1);
        EXPECT_FLOAT_EQ(points.back().out, 2);
    }
}

TEST(TrafficGraph, DrawsSentOverReceivedFromTheRight)
{
    TrafficGraphWidget graph;
    graph.resize(820, 220);
    graph.setGraphRange(Data::Range5Min);
    for (quint64 count = 1; count <= 400; ++count)
        graph.addSample(384 * 8 * count, 384 * 4 * count);
    const auto at = [&](int x, int y) { return graph.grab().toImage().pixelColor(x, y); };
    EXPECT_EQ(at(600, 50), QColor(0, 128, 0));
    EXPECT_EQ(at(600, 150), QColor(128, 64, 0));
    EXPECT_EQ(at(400, 150), QColor(Qt::black));
    EXPECT_EQ(at(400, 185), QColor(Qt::gray));
    graph.clear();
    EXPECT_EQ(at(600, 150), QColor(Qt::black));
}

TEST(TrafficTotals, AreRoundedDown)
{
    const std::pair<quint64, const char*> cases[] = {
        {1023, "1023 B"},  {1536, "1 KB"},       {1048575, "1023 KB"},
        {1048576, "1 MB"}, {1073741824, "1 GB"}, {quint64{1} << 42, "4096 GB"}};
    for (const auto& [bytes, text] : cases) EXPECT_EQ(TrafficTab::FormatBytes(bytes), text);
}
}  // namespace
