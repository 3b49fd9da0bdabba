#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "support/testchain.h"
#include "validation/accept.h"
#include "validation/connect.h"
#include "validation/globals.h"
#include "validation/inputs.h"
#include "yardstick.h"

#include <boost/thread/thread.hpp>

#include <chrono>
#include <cstdlib>
#include <functional>
#include <optional>

namespace
{
// A test chain that does not check itself after every step.
class FastChain
{
public:
    FastChain()
    {
        ecc.emplace();
        chain.emplace();
        fCheckBlockIndex = false;
        mempool.setSanityCheck(0);
    }
    ~FastChain()
    {
        chain.reset();
        ecc.reset();
    }
    TestChain& operator*() { return *chain; }
    TestChain* operator->() { return &*chain; }

private:
    struct Ecc {
        Ecc() { ECC_Start(); }
        ~Ecc() { ECC_Stop(); }
        ECCVerifyHandle handle;
    };
    std::optional<Ecc> ecc;
    std::optional<TestChain> chain;
};

double Seconds(const std::function<void()>& work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// A block of payments with one signature each. The counter says which share it reaches of the rate
// at which as many threads only verify signatures.
void ConnectPayments(benchmark::State& state)
{
    constexpr int PAYMENTS = 2000;
    const int threads = state.range(0);
    FastChain chain;
    chain->Mine(101);
    const CTransaction source = chain->Spend(chain->Coinbase(1), 100000, 0, PAYMENTS);
    chain->Mine(1, {source});
    std::vector<CTransaction> payments;
    for (int i = 0; i < PAYMENTS; ++i) payments.push_back(chain->Spend(source, 1000, i));
    const CBlock block = chain->MakeBlock(payments);
    CValidationState headerState;
    CBlockIndex* index = nullptr;
    LOCK(cs_main);
    if (!AcceptBlock(block, headerState, Params(), &index, true, nullptr, nullptr)) std::abort();

    boost::thread_group workers;
    for (int i = 1; i < threads; ++i) workers.create_thread(ThreadScriptCheck);
    nScriptCheckThreads = threads > 1 ? threads : 0;
    double connecting = 0, verifying = 0;
    for (auto _ : state) {
        const double seconds = Seconds([&] {
            CCoinsViewCache view(pcoinsTip.get());
            CValidationState result;
            if (!ConnectBlock(block, result, index, view)) std::abort();
        });
        state.SetIterationTime(seconds);
        connecting += seconds;
        pblocktree->UndoBlockRecords(block.GetHash());
        block.fBlockChecked = false;
        verifying += Seconds([&] {
            boost::thread_group verifiers;
            for (int i = 0; i < threads; ++i) {
                verifiers.create_thread([&] { VerifySignatures(PAYMENTS / threads); });
            }
            verifiers.join_all();
        });
    }
    workers.interrupt_all();
    workers.join_all();
    nScriptCheckThreads = 0;
    state.counters["share"] = verifying / connecting;
}
BENCHMARK(ConnectPayments)->Arg(1)->Arg(2)->Arg(4)->Unit(benchmark::kMillisecond)->UseManualTime();

// Blocks with nothing but a coinbase, as they come from a peer.
void ConnectEmptyBlocks(benchmark::State& state)
{
    FastChain chain;
    for (auto _ : state) {
        state.PauseTiming();
        const CBlock block = chain->MakeBlock();
        state.ResumeTiming();
        if (!chain->Submit(block)) std::abort();
    }
    CompareWithVerification(state);
}
BENCHMARK(ConnectEmptyBlocks)->Unit(benchmark::kMicrosecond)->UseRealTime();
}  // namespace
