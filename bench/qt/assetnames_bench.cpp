#include "qt/widgets/assetnamebox.h"

#include <benchmark/benchmark.h>

#include <cstdlib>

namespace
{
// The assets that the wallet issued come to a form, and again with the next change. Goal: four
// times as long with four times as many.
void ListIssuedAssets(benchmark::State& state)
{
    QByteArrayList names;
    for (int i = 0; i < state.range(0); ++i) names.append("Asset " + QByteArray::number(i));
    for (auto _ : state) {
        AssetNameBox box;
        box.addNames(names);
        box.addNames(names);
        if (box.count() != names.size()) std::abort();
    }
}
BENCHMARK(ListIssuedAssets)->Arg(5000)->Arg(20000)->Unit(benchmark::kMillisecond);
}  // namespace
