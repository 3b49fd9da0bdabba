#include "chain/chain.h"
#include "keys/key.h"
#include "support/testchain.h"
#include "util/log.h"
#include "wallet/wallet.h"
#include "yardstick.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <set>
#include <thread>

namespace
{
using Clock = std::chrono::steady_clock;

// A key comes in that each block paid a thousand times. Goals: others wait 0.1 s at most for the
// locks, however long it takes, and four times as many blocks take at most 4.5 times as long. On a
// busy machine they also wait for a processor.
void Rescan(benchmark::State& state)
{
    UseKeys();
    fPrintToDebugLog = false;
    TestChain chain;
    chain.Mine(100);
    for (int i = 1; i <= state.range(0); ++i) {
        chain.Mine(1, {chain.Spend(chain.Coinbase(i), COIN, 0, 1000)});
    }
    std::set<CKeyID> ids;
    chain.keys.GetKeys(ids);
    CKey key;
    chain.keys.GetKey(*ids.begin(), key);
    double longestWait = 0;
    for (auto _ : state) {
        CWallet wallet;
        {
            LOCK(wallet.cs_wallet);
            wallet.LoadKey(key, key.GetPubKey());
        }
        std::atomic<bool> done{false};
        std::thread other([&] {
            while (!done) {
                const auto start = Clock::now();
                {
                    LOCK2(cs_main, wallet.cs_wallet);
                }
                const std::chrono::duration<double, std::milli> wait = Clock::now() - start;
                longestWait = std::max(longestWait, wait.count());
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
        });
        const int found = wallet.ScanForWalletTransactions(chainActive.Genesis(), true);
        done = true;
        other.join();
        if (found < state.range(0)) std::abort();
    }
    state.counters["longest_wait_ms"] = longestWait;
    CompareWithVerification(state);
}
BENCHMARK(Rescan)->Arg(250)->Arg(1000)->Iterations(1)->Unit(benchmark::kMillisecond);
}  // namespace
