/*
 * Measures the two halves of refreshing the masternode page: building rows from the global list,
 * and putting them into a visible table. A scoped fixture fills that list with made-up entries and
 * empties it again.
 */
#include "masternode/list.h"
#include "net/netbase.h"
#include "qt/pages/masternodes/masternodetable.h"
#include "support/testchain.h"
#include "util/random.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>

#include <string>

namespace
{
// A list of so many, while it lives.
struct Listed {
    explicit Listed(int64_t count)
    {
        for (int64_t i = 0; i < count; ++i) {
            // The quotient and the remainder keep the addresses apart: entry 4999 ends in 19.135,
            // as 19 * 256 + 135 = 4999.
            const std::string address =
                "240.0." + std::to_string(i / 256) + "." + std::to_string(i % 256) + ":19994";
            mnodeman.Add({LookupNumeric(address.c_str()), {GetRandHash(), 0}, {}, {}, 70210});
        }
    }
    // The list is global; without this the run with 20,000 would start with the 5,000 of the one
    // before.
    ~Listed() { mnodeman.Clear(); }

    TestChain chain;
};

// The share of the page's worker.
void MasternodeRows(benchmark::State& state)
{
    const Listed listed(state.range(0));
    for (auto _ : state) benchmark::DoNotOptimize(ListedMasternodeRows({}));
}
BENCHMARK(MasternodeRows)->Arg(5000)->Arg(20000)->Unit(benchmark::kMillisecond);

// The share of the window thread.
void MasternodeTableRefresh(benchmark::State& state)
{
    const Listed listed(state.range(0));
    const std::vector<MasternodeRow> rows = ListedMasternodeRows({});
    // One column for each field of a row, which needs at least one listed entry.
    MasternodeTable table(std::vector<MasternodeTable::Column>(rows.front().size()));
    table.resize(940, 500);
    table.show();
    for (auto _ : state) {
        table.setRows(rows);
        // Handles the events that setRows leaves pending, so that drawing is timed too.
        QCoreApplication::processEvents();
    }
}
BENCHMARK(MasternodeTableRefresh)->Arg(5000)->Arg(20000)->Unit(benchmark::kMillisecond);
}  // namespace
