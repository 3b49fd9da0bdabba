// Payment votes and the list command, with 5,000 masternodes.

#include "masternode/votes.h"
#include "rpc/commands/masternode/masternode_common.h"
#include "support/masternodes.h"
#include "validation/activate.h"
#include "yardstick.h"

#include <benchmark/benchmark.h>

#include <optional>

namespace
{
constexpr int ENTRIES = 5000;
// Greater than ENTRIES, so the oldest voted height, 5100 - 4999 = 101, is still a block of the
// chain.
constexpr int TIP = 5100;
// The timed votes are for the heights above the tip, 5101 to 5120.
constexpr int OPEN_HEIGHTS = 20;

// Ten votes for each of the last 5,000 heights.
struct VotingNetwork {
    VotingNetwork()
    {
        fCheckBlockIndex = false;
        const CBlockIndex* tip = chain.Mine(TIP);
        masternodes.emplace(chain, ENTRIES);
        mnpayments.UpdatedBlockTip(tip, masternodes->connman);
        for (int age = 0; age < ENTRIES; ++age) {
            // Masternode 0 is voted for at height 5100, masternode 4999 at 101.
            const CScript payee = (*masternodes)[age].Payee();
            for (int voter = 0; voter < PAYMENT_VOTERS_TOTAL; ++voter) {
                CMasternodePaymentVote vote((*masternodes)[voter].outpoint, TIP - age, payee);
                // Filler, not a signature: these votes go straight to AddPaymentVote and not
                // through ProcessMessage as the timed ones do.
                vote.vchSig.assign(65, 1);
                mnpayments.AddPaymentVote(vote);
            }
        }
    }

    // Members are initialised in this order, so UseKeys has run before the chain is constructed.
    const bool keysReady = (UseKeys(), true);
    TestChain chain;
    // Filled in by the constructor, as the entries are made from a chain that has its blocks
    // already.
    std::optional<TestMasternodes> masternodes;
};

// The ten votes of one coming height after the other; the first of each pays for the ranking.
void PaymentVote(benchmark::State& state)
{
    VotingNetwork network;
    // Signed and serialised beforehand, so that the loop pays for receiving alone.
    std::vector<CDataStream> messages;
    for (int height = TIP + 1; height <= TIP + OPEN_HEIGHTS; ++height) {
        for (int rank = 1; rank <= PAYMENT_VOTERS_TOTAL; ++rank) {
            const auto& voter = network.masternodes->AtRank(rank, height - PAYMENT_SCORE_DEPTH);
            CMasternodePaymentVote vote(voter.outpoint, height, network.chain.script);
            vote.Sign(voter.key, voter.PubKey());
            messages.emplace_back(SER_NETWORK, PROTOCOL_VERSION) << vote;
        }
    }
    CNode peer(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", true);
    peer.nVersion = PROTOCOL_VERSION;

    auto message = messages.begin();
    for (auto _ : state) {
        mnpayments.ProcessMessage(&peer, "mnw", *message++, network.masternodes->connman);
    }
    if (mnpayments.GetVotes(TIP + OPEN_HEIGHTS).size() != PAYMENT_VOTERS_TOTAL) {
        state.SkipWithError("a vote was refused");
    }
    CompareWithVerification(state);
}
// The loop does not check the iterator for the end: 20 heights with 10 votes make 200 messages,
// and as many iterations use each of them once.
BENCHMARK(PaymentVote)
    ->Iterations(OPEN_HEIGHTS* PAYMENT_VOTERS_TOTAL)
    ->Unit(benchmark::kMicrosecond);

// No block has paid its voted payee, so every call reads them all.
void MasternodeListFull(benchmark::State& state)
{
    const VotingNetwork network;
    UniValue params(UniValue::VARR);
    params.push_back("full");
    // Writing the reply as text is timed along with the command.
    for (auto _ : state) benchmark::DoNotOptimize(masternodelist(params, false).write());
}
BENCHMARK(MasternodeListFull)->Iterations(3)->Unit(benchmark::kMillisecond);
}  // namespace
