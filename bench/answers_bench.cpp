// Questions whose answers grow with the chain, as they come by RPC.
#include "assets.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "payload/payload.h"
#include "rpc/server.h"
#include "script/standard.h"
#include "storage/databases.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "util/process.h"
#include "validation/activate.h"
#include "yardstick.h"

#include <cstdlib>
#include <string>

namespace
{
// A chain that answers commands.
class AnsweringChain
{
public:
    // The chain comes with what a command needs before it answers. The RPC warmup flag is global
    // and outlives this object, while each benchmark run makes a new chain, so the warmup is ended
    // only where it is still on.
    AnsweringChain()
    {
        SetupEnvironment();
        fCheckBlockIndex = false;
        mempool.setSanityCheck(0);
        if (RPCIsInWarmup(nullptr)) SetRPCWarmupFinished();
    }
    TestChain* operator->() { return &chain; }
    TestChain& operator*() { return chain; }

    std::string Address() const
    {
        CTxDestination destination;
        ExtractDestination(chain.script, destination);
        return CQuenaryAddress(destination).ToString();
    }

    // The reply to a caller on the other side of a connection.
    static std::string Ask(const std::string& method, const UniValue& params)
    {
        // The request runs through Execute, so the reply is finished text and the cost of writing
        // it out is part of what is measured.
        JSONRequest request;
        request.method = method;
        request.params = params;
        return request.Execute();
    }

private:
    // Members are initialised in the order they are declared, so this one has to stand before the
    // chain: the comma expression calls UseKeys() first and only then is TestChain built.
    const bool keysReady = (UseKeys(), true);
    TestChain chain;
};

// The unspent outputs of an address. The counter says how many times the answer's length it takes
// to make it; the goal is 3.
void LongAnswer(benchmark::State& state)
{
    AnsweringChain chain;
    // Switched on before the first block is mined, so that all the blocks below are connected with
    // it. It is global, hence the reset after the loop.
    fAddressIndex = true;
    chain->Mine(101);
    chain->Mine(1, {chain->Spend(chain->Coinbase(1), 1000000, 0, 5000)});
    UniValue addresses(UniValue::VARR);
    // One address stands in the list 8 or 32 times: the request grows while the chain stays the
    // same.
    for (int i = 0; i < state.range(0); ++i) addresses.push_back(chain.Address());
    UniValue request(UniValue::VOBJ), params(UniValue::VARR);
    request.pushKV("addresses", addresses);
    params.push_back(request);

    double share = 0;
    size_t bytes = 0;
    for (auto _ : state) {
        state.PauseTiming();
        // The peak is reset and read right before the call, with the clock stopped, so that
        // neither the setup nor earlier rounds count.
        ForgetPeak();
        const double before = PeakBytes();
        state.ResumeTiming();
        const std::string answer = chain.Ask("getaddressutxos", params);
        state.PauseTiming();
        bytes += answer.size();
        // The worst round is kept. If the peak rises from 100 MB to 130 MB for an answer of 10 MB,
        // the share is 3.
        share = std::max(share, (PeakBytes() - before) / answer.size());
        state.ResumeTiming();
    }
    fAddressIndex = false;
    state.SetBytesProcessed(bytes);
    state.counters["times_answer"] = share;
}
BENCHMARK(LongAnswer)->Arg(8)->Arg(32)->Unit(benchmark::kMillisecond);

// What an address has of an asset after so many transfers. The goal is one verification for each.
void AssetBalance(benchmark::State& state)
{
    // Only full blocks are mined in the loop below, so the benchmark's argument must be a multiple
    // of this: 1500 would leave 500 transfers out of the chain.
    constexpr int TRANSFERS_IN_BLOCK = 1000;
    const ScopedHeights heights(MinedHeights());
    AnsweringChain chain;
    chain->Mine(140);
    const CAssetData asset{"LEAF", "Leaf", "Grows", "piece", 100000000, 100000000, 100000000, 4};
    const int transfers = state.range(0);
    const CTransaction units = SpreadAsset(*chain, asset, transfers);
    // SpreadAsset takes coinbases from block 1 upwards, so this one comes from the far end of
    // those that can be spent.
    const CTransaction coins = chain->Spend(chain->Coinbase(38), 100000, 0, transfers);
    chain->Mine(1, {coins});
    std::vector<CTransaction> block;
    for (int n = 0; n < transfers; ++n) {
        CMutableTransaction tx;
        tx.vin = {CTxIn(coins.GetHash(), n), CTxIn(units.GetHash(), n)};
        // The units return to the same script with their asset data, and only the coin input pays
        // the fee. However many transfers there are, the balance stays the same.
        tx.vout = {units.vout[n], CTxOut(coins.vout[n].nValue - 100000, chain->script)};
        block.push_back(chain->Sign(tx));
        if (block.size() == TRANSFERS_IN_BLOCK) chain->Mine(1, std::exchange(block, {}));
    }
    UniValue params(UniValue::VARR);
    params.push_back(chain.Address());
    params.push_back(asset.GetId().GetHex());
    for (auto _ : state) {
        const std::string answer = chain.Ask("getaddrassetbalance", params);
        // The 100000000 units issued, with 4 decimals, read as 10000.0000. Another total means the
        // setup or the answer is wrong, and its time would be worthless.
        if (answer.find("\"totalAmount\":\"10000.0000\"") == std::string::npos) std::abort();
    }
    // Inverted, the rate becomes time per round divided by this value. With 50 microseconds for a
    // verification, 4000 transfers make 0.2 s, and an answer in 0.1 s shows as 0.5.
    state.counters["verifications"] = benchmark::Counter(
        VerificationSeconds() * transfers,
        benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(AssetBalance)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond);
}  // namespace
