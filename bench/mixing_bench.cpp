// The mixing client in a wallet of 10,000 denominated coins, with the usual rounds and with those
// of a liquidity provider.
#include "support/mixing.h"
#include "yardstick.h"

namespace
{
struct LargeWallet : MixingWallet {
    explicit LargeWallet(int rounds)
    {
        Fund({MIXING_MAX_COLLATERAL});
        for (int i = 0; i < 50; ++i) {
            mine = NewScript();
            Fund(std::vector<CAmount>(200, SMALLEST));
        }
        mixwellClient.nMixwellRounds = rounds;
    }

    // As after a block: nothing is tallied.
    void Rest()
    {
        mixwellClient.ResetPool();
        wallet.MarkDirty();
    }
};

void MixingAutomaticStep(benchmark::State& state)
{
    UseKeys();
    LargeWallet test(state.range(0));
    for (auto _ : state) {
        if (!test.Step()) std::abort();
        state.PauseTiming();
        test.ReceiveRequest();
        test.Rest();
        state.ResumeTiming();
    }
}
BENCHMARK(MixingAutomaticStep)->Arg(2)->Arg(99999)->Iterations(5)->Unit(benchmark::kMillisecond);

// From the masternode's call to the arrival of the entry.
void MixingPrepareEntry(benchmark::State& state)
{
    UseKeys();
    LargeWallet test(state.range(0));
    for (auto _ : state) {
        state.PauseTiming();
        test.Rest();
        const int nDenom = test.TakeSeat();
        state.ResumeTiming();
        test.AskForEntry(nDenom);
    }
}
BENCHMARK(MixingPrepareEntry)
    ->Arg(2)
    ->Arg(99999)
    ->Iterations(5)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
}  // namespace
