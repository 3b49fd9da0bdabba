#include "assets.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "consensus/validation_state.h"
#include "crypto/hash.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "signatures.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/heights.h"
#include "support/scriptcheckers.h"
#include "support/testchain.h"
#include "validation/accept.h"
#include "validation/activate.h"
#include "validation/connect.h"
#include "validation/inputs.h"
#include "yardstick.h"

#include <chrono>
#include <cstdlib>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace
{
// A test chain that does not check itself after every step.
class FastChain
{
public:
    FastChain()
    {
        fCheckBlockIndex = false;
        mempool.setSanityCheck(0);
    }
    TestChain& operator*() { return chain; }
    TestChain* operator->() { return &chain; }

private:
    const bool keysReady = (UseKeys(), true);
    TestChain chain;
};

double Seconds(const std::function<void()>& work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// A stored block that can be connected to the tip again and again.
class NextBlock
{
public:
    NextBlock(TestChain& chain, const std::vector<CTransaction>& txs) : block(chain.MakeBlock(txs))
    {
        LOCK(cs_main);
        CValidationState state;
        if (!AcceptBlock(block, state, Params(), &index, true, nullptr, nullptr)) std::abort();
    }

    double Connect()
    {
        LOCK(cs_main);
        const double seconds = Seconds([&] {
            CCoinsViewCache view(pcoinsTip.get());
            CValidationState result;
            if (!ConnectBlock(block, result, index, view)) std::abort();
        });
        pblocktree->UndoBlockRecords(block.GetHash());
        block.fBlockChecked = false;
        return seconds;
    }

    double TakeBack()
    {
        LOCK(cs_main);
        CCoinsViewCache view(pcoinsTip.get());
        CValidationState result;
        if (!ConnectBlock(block, result, index, view)) std::abort();
        block.fBlockChecked = false;
        return Seconds([&] {
            if (!DisconnectBlock(block, result, index, view)) std::abort();
        });
    }

private:
    const CBlock block;
    CBlockIndex* index = nullptr;
};

constexpr int TXS_IN_BLOCK = 2000;

// A block of payments with one signature each. The counter says which share it reaches of the rate
// at which as many threads verify the same signatures and do nothing else. The goal is 0.8.
void ConnectPayments(benchmark::State& state)
{
    const int threads = state.range(0);
    FastChain chain;
    chain->Mine(101);
    const CTransaction source = chain->Spend(chain->Coinbase(1), 100000, 0, TXS_IN_BLOCK);
    chain->Mine(1, {source});
    std::vector<CTransaction> payments;
    for (int i = 0; i < TXS_IN_BLOCK; ++i) payments.push_back(chain->Spend(source, 1000, i));
    const PaymentSignatures signatures(payments);
    NextBlock block(*chain, payments);

    const ScriptCheckers checkers(threads);
    double connecting = 0, verifying = 0;
    for (auto _ : state) {
        const double seconds = block.Connect();
        state.SetIterationTime(seconds);
        connecting += seconds;
        verifying += signatures.Verify(threads);
    }
    state.counters["share"] = verifying / connecting;
}
BENCHMARK(ConnectPayments)->Arg(1)->Arg(4)->Arg(8)->Unit(benchmark::kMillisecond)->UseManualTime();

// The same block taken back, whose payments spend what one payout of so many outputs made. The goal
// is the same for all.
void DisconnectPayments(benchmark::State& state)
{
    FastChain chain;
    chain->Mine(101);
    const CTransaction source = chain->Spend(chain->Coinbase(1), 1000000, 0, state.range(0));
    chain->Mine(1, {source});
    std::vector<CTransaction> payments;
    for (int i = 0; i < TXS_IN_BLOCK; ++i) payments.push_back(chain->Spend(source, 1000, i));
    NextBlock block(*chain, payments);
    for (auto _ : state) state.SetIterationTime(block.TakeBack());
}
BENCHMARK(DisconnectPayments)
    ->Arg(TXS_IN_BLOCK)
    ->Arg(4 * TXS_IN_BLOCK)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();

// A block in which every holder passes units of an asset on to a new address. The counter compares
// it with payments of the same shape, two coins in and two out.
void ConnectTransfers(benchmark::State& state)
{
    const ScopedHeights heights(MinedHeights());
    FastChain chain;
    chain->Mine(140);
    CAssetData asset{"LEAF", "Leaf", "Grows", "piece", 100000000, 100000000, 100000000, 4};
    const CTransaction units = SpreadAsset(*chain, asset, TXS_IN_BLOCK);
    const CTransaction coins = chain->Spend(chain->Coinbase(38), 100000, 0, TXS_IN_BLOCK);
    const CTransaction others = chain->Spend(chain->Coinbase(39), 100000, 0, TXS_IN_BLOCK);
    chain->Mine(1, {coins, others});

    std::vector<CTransaction> transfers, payments;
    for (uint32_t n = 0; n < TXS_IN_BLOCK; ++n) {
        const std::string name = std::to_string(n);
        const CScript script = GetScriptForDestination(CKeyID(Hash160(name.begin(), name.end())));
        CMutableTransaction tx;
        tx.vin = {CTxIn(coins.GetHash(), n), CTxIn(others.GetHash(), n)};
        tx.vout = {CTxOut(others.vout[n].nValue, script),
                   CTxOut(coins.vout[n].nValue - 100000, chain->script)};
        payments.push_back(chain->Sign(tx));
        tx.vin[1] = CTxIn(units.GetHash(), n);
        tx.vout[0].nValue = units.vout[n].nValue;
        tx.vout[0].vReserve = units.vout[n].vReserve;
        transfers.push_back(chain->Sign(tx));
    }
    NextBlock transferBlock(*chain, transfers);
    NextBlock paymentBlock(*chain, payments);

    const ScriptCheckers checkers(state.range(0));
    double transferring = 0, paying = 0;
    for (auto _ : state) {
        const double seconds = transferBlock.Connect();
        state.SetIterationTime(seconds);
        transferring += seconds;
        paying += paymentBlock.Connect();
    }
    state.counters["times_payments"] = transferring / paying;
}
BENCHMARK(ConnectTransfers)->Arg(1)->Arg(4)->Unit(benchmark::kMillisecond)->UseManualTime();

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
