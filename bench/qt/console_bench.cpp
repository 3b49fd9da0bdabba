/*
 * Measures how long a console transcript holds up the window thread when it takes in a very long
 * reply. A helper times each action together with the events that it leaves pending, and the
 * longest of these times becomes a counter beside the total.
 */
#include "qt/console/transcript.h"

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QTextBlock>

#include <algorithm>

namespace
{
// A reply of 2 MB enters; then the window is resized and its font changed.
void LongReply(benchmark::State& state, const QString& part)
{
    QString reply;
    while (reply.size() < 2000000) reply += part;
    // Lives outside the loop, so it is the maximum over all iterations.
    qint64 longestStall = 0;
    const auto step = [&](const auto& work) {
        QElapsedTimer clock;
        clock.start();
        work();
        QApplication::processEvents();
        longestStall = std::max(longestStall, clock.elapsed());
    };
    Transcript transcript;
    transcript.show();
    for (auto _ : state) {
        transcript.setFontSize(10);
        transcript.resize(740, 360);
        transcript.startOver("");
        step([&] { transcript.addRow({ConsoleCategory::Reply, reply}); });
        // Marks the end: once this row is the last block, the whole reply before it has been laid
        // in.
        transcript.addRow({ConsoleCategory::Reply, "end"});
        while (transcript.document()->lastBlock().text() != "end") step([] {});
        step([&] { transcript.resize(900, 500); });
        step([&] { transcript.setFontSize(11); });
    }
    state.counters["longest_stall_ms"] = static_cast<double>(longestStall);
}
BENCHMARK_CAPTURE(LongReply, OneWord, "0123456789abcdef")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LongReply, Lines, "    \"confirmations\": 12345,\n")
    ->Unit(benchmark::kMillisecond);
}  // namespace
