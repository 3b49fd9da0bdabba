// The masternode list at 5,000 entries.

#include "chain/chain.h"
#include "consensus/subsidy.h"
#include "masternode/votes.h"
#include "support/masternodes.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/activate.h"
#include "yardstick.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

namespace
{
constexpr int ENTRIES = 5000;
constexpr int BLOCKS = 120;

struct Network {
    Network()
    {
        // Spares the check of the whole block index, which would slow the mining of long chains.
        fCheckBlockIndex = false;
        chain.Mine(BLOCKS);
        masternodes.emplace(chain, ENTRIES);
    }

    // Members are initialised in the order of their declaration, so the keys are ready before the
    // chain needs them.
    const bool keysReady = (UseKeys(), true);
    TestChain chain;
    // Optional because the entries are made only after the constructor's body has mined the
    // blocks.
    std::optional<TestMasternodes> masternodes;
};

// Every block in turn, which is more than the list keeps orders for.
void MasternodeRanking(benchmark::State& state)
{
    Network network;
    const COutPoint voter = (*network.masternodes)[0].outpoint;
    int height = 0, rank;
    for (auto _ : state) {
        // The height runs through 1 to 119, then 0, and starts over; 240 iterations ask for each
        // of the 120 heights twice.
        benchmark::DoNotOptimize(mnodeman.GetMasternodeRank(voter, rank, ++height % BLOCKS));
    }
}
BENCHMARK(MasternodeRanking)->Iterations(240)->Unit(benchmark::kMillisecond);

// What each further vote for a height pays for its voter's rank.
void MasternodeKeptRank(benchmark::State& state)
{
    Network network;
    const COutPoint voter = network.masternodes->AtRank(10, 1).outpoint;
    int rank;
    for (auto _ : state) benchmark::DoNotOptimize(mnodeman.GetMasternodeRank(voter, rank, 1));
}
BENCHMARK(MasternodeKeptRank)->Iterations(100000)->Unit(benchmark::kMicrosecond);

// The check of every second, while the tip stands.
void MasternodeListCheck(benchmark::State& state)
{
    const Network network;
    // Does the work left over from the setup, so that the loop times only the repeated checks.
    mnodeman.Check();
    for (auto _ : state) {
        // Once set, the mock clock moves only here, so every check comes exactly one second after
        // the last.
        SetMockTime(GetTime() + 1);
        mnodeman.Check();
    }
}
BENCHMARK(MasternodeListCheck)->Iterations(500)->Unit(benchmark::kMillisecond);

// The first look for last payments, when each of 5,000 blocks has paid another masternode.
void MasternodeLastPaid(benchmark::State& state)
{
    Network network;
    for (const TestMasternode& mn : *network.masternodes) {
        const int height = chainActive.Height() + 1;
        // The two votes for a height name the same payee and differ in the index of the voter's
        // outpoint.
        for (uint32_t voter = 0; voter < 2; ++voter) {
            CMasternodePaymentVote vote(COutPoint(uint256S("01"), voter), height, mn.Payee());
            vote.vchSig.assign(65, 1);
            mnpayments.AddPaymentVote(vote);
        }
        CBlock block = network.chain.MakeBlock();
        CMutableTransaction coinbase(block.vtx[0]);
        const CAmount share = GetMasternodePayment(height, coinbase.vout[0].nValue);
        // The share moves from the miner's output to the masternode's, so the coinbase total stays
        // the same: 100 with a share of 40 becomes 60 and 40.
        coinbase.vout[0].nValue -= share;
        coinbase.vout.emplace_back(share, mn.Payee());
        block.vtx[0] = coinbase;
        // Must follow the change of the coinbase, which alters the merkle root and so the hash
        // that needs the proof of work.
        TestChain::Solve(block);
        network.chain.Submit(block);
    }
    for (auto _ : state) mnodeman.UpdateLastPaid(chainActive.Tip());
    // The first masternode was paid in the first block after the 120 mined ones, at 121. That
    // payment lies deepest below the tip, so a search that stops early is noticed here.
    if ((*network.masternodes)[0].Entry().nLastPaidBlock != BLOCKS + 1) {
        state.SkipWithError("a payment was not found");
    }
}
// One iteration, since a second would find the payments already recorded.
BENCHMARK(MasternodeLastPaid)->Iterations(1)->Unit(benchmark::kMillisecond);

// A forged broadcast, ping and verification for an invented collateral, and the memory that all of
// them leave behind.
void MasternodeForgeries(benchmark::State& state)
{
    Network network;
    const TestMasternode& model = (*network.masternodes)[0];
    CMasternodeBroadcast mnb = model.Broadcast();
    CMasternodeVerification mnv{{}, CTxIn(model.outpoint), model.addr, 0, BLOCKS, {1}, {1}};
    CNode peer(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", true);
    peer.SetSendVersion(PROTOCOL_VERSION);
    // Serialises a message and passes it to the handler as if it had come from the peer, so the
    // time includes both.
    const auto send = [&](const char* command, const auto& message) {
        CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
        payload << message;
        mnodeman.ProcessMessage(&peer, command, payload, network.masternodes->connman);
    };

    // Keeps log writing out of the time and the memory figure; the old setting returns at the end.
    const bool logged = fPrintToDebugLog.exchange(false);
    // Bytes that malloc has handed out. As a double, the difference below can turn negative
    // instead of wrapping around.
    const double before = mallinfo2().uordblks;
    uint32_t index = 0;
    for (auto _ : state) {
        // All three messages name the same collateral, and the rising index makes it a new one in
        // each iteration, so nothing kept for an earlier one matches.
        mnb.vin = mnb.lastPing.vin = mnv.vinMasternode1 = CTxIn(uint256S("01"), ++index);
        send(NetMsgType::MNANNOUNCE, mnb);
        send(NetMsgType::MNPING, mnb.lastPing);
        send(NetMsgType::MNVERIFY, mnv);
    }
    state.counters["kept_MB"] = (mallinfo2().uordblks - before) / 1e6;
    fPrintToDebugLog = logged;
}
BENCHMARK(MasternodeForgeries)->Iterations(100000)->Unit(benchmark::kMicrosecond);

// One masternode that announces itself again and again, each time with another key.
void MasternodeFlood(benchmark::State& state)
{
    Network network;
    TestMasternode& mn = (*network.masternodes)[0];
    std::vector<CMasternodeBroadcast> flood;
    // Made beforehand, so that creating keys and broadcasts is not timed. There is one for each
    // iteration, which keeps the iterator below within the vector.
    for (int64_t i = 0; i < state.max_iterations; ++i) {
        // Replaces the key of the network's own entry, as mn is a reference, so the next broadcast
        // carries the new one.
        mn.key.MakeNewKey(true);
        flood.push_back(mn.Broadcast(i));
    }
    auto next = flood.begin();
    for (auto _ : state) network.masternodes->Announce(*next++);
    CompareWithVerification(state);
}
BENCHMARK(MasternodeFlood)->Iterations(3000)->Unit(benchmark::kMicrosecond);
}  // namespace
