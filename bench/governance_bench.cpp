// Governance with 5,000 masternodes and 100 objects.
#include <chrono>

#include "crypto/hash.h"
#include "governance/manager.h"
#include "masternode/governancehooks.h"
#include "net/bloom.h"
#include "support/governance.h"
#include "support/heights.h"
#include "util/version.h"
#include "yardstick.h"

namespace
{
constexpr int MASTERNODES = 5000;
constexpr int OBJECTS = 100;
constexpr int HEIGHT = 1500;

// All sign with one key, and are listed without their broadcasts: that costs seconds, not minutes.
struct Network {
    explicit Network(int objects)
    {
        const CMasternode model = mns[0].Entry();
        for (uint32_t i = 0; i < MASTERNODES; ++i) {
            voters.push_back(mns[0]);
            voters.back().outpoint = COutPoint(SerializeHash(i), 0);
            CMasternode entry = model;
            entry.vin = CTxIn(voters.back().outpoint);
            mnodeman.Add(entry);
        }
        for (int i = 0; i < objects; ++i) {
            const auto trigger = SignedObject(voters[i], TriggerData(HEIGHT, TestAddress(1), "1"));
            governance.AddGovernanceObject(trigger, mns.connman);
            hashes.push_back(trigger.GetHash());
        }
    }

    // As a peer would send them: nothing is known about their signatures yet.
    std::vector<CGovernanceVote> Votes(const uint256& object, int count, int outcome) const
    {
        std::vector<CGovernanceVote> votes;
        for (int i = 0; i < count; ++i) {
            const CGovernanceVote vote =
                SignedVote(voters[i], object, VOTE_SIGNAL_FUNDING, outcome);
            votes.push_back(OverTheWire<CGovernanceVote>(vote));
        }
        return votes;
    }
    bool Accept(const CGovernanceVote& vote)
    {
        CGovernanceException exception;
        return governance.ProcessVote(nullptr, vote, exception, mns.connman);
    }
    // One trigger leads but none is funded, so that the search for one looks at all of them.
    void VoteOnAll(int count)
    {
        for (const uint256& object : hashes) {
            for (int i = 0; i < count; ++i) {
                Accept(SignedVote(voters[i], object, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_ABSTAIN));
            }
        }
        // In the same second the abstention would stand.
        Accept(SignedVote(voters[0], hashes[0], VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_YES,
                          GetAdjustedTime() + 1));
    }

    const bool keysReady = (UseKeys(), fPrintToDebugLog = false, true);
    ScopedHeights heights{MinedHeights()};
    ScopedGovernance scope;
    TestChain chain;
    TestMasternodes mns{chain, 1};
    std::vector<TestMasternode> voters;
    std::vector<uint256> hashes;
};

// The unit of the goals below.
void GovernanceRecoverSigner(benchmark::State& state)
{
    Network network(0);
    const CGovernanceVote vote = SignedVote(network.voters[0], uint256S("1"));
    for (auto _ : state) {
        benchmark::DoNotOptimize(CPubKey().RecoverCompact(vote.GetHash(), vote.GetSignature()));
    }
}
BENCHMARK(GovernanceRecoverSigner);

// The goal is 1.5 signature recoveries.
void GovernanceAcceptVote(benchmark::State& state)
{
    Network network(1);
    const auto votes = network.Votes(network.hashes[0], MASTERNODES, VOTE_OUTCOME_YES);
    auto vote = votes.begin();
    for (auto _ : state) {
        if (!network.Accept(*vote++)) state.SkipWithError("refused");
    }
}
BENCHMARK(GovernanceAcceptVote)->Iterations(MASTERNODES);

// The goal is a tenth of verifying the 5,000 votes.
void GovernanceAnswerSync(benchmark::State& state)
{
    Network network(1);
    for (const auto& vote : network.Votes(network.hashes[0], MASTERNODES, VOTE_OUTCOME_YES)) {
        network.Accept(vote);
    }
    CNode peer(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress());
    peer.SetSendVersion(PROTOCOL_VERSION);
    peer.fSuccessfullyConnected = true;
    CBloomFilter filter(20000, 0.001, 0, BLOOM_UPDATE_ALL);
    filter.insert(uint256());
    for (auto _ : state) {
        governance.Sync(&peer, network.hashes[0], filter, network.mns.connman);
        if (peer.vInventoryToSend.size() != 1 + MASTERNODES) state.SkipWithError("votes missing");
        peer.vInventoryToSend.clear();
    }
}
BENCHMARK(GovernanceAnswerSync)->Unit(benchmark::kMillisecond);

// With so many votes on each object. What "gobject list" asks of governance and what a block asks
// take at most twice as long with 5,000 as with 50; the file loads in under 5 seconds.
void GovernanceWithVotes(benchmark::State& state)
{
    Network network(OBJECTS);
    network.VoteOnAll(state.range(0));
    CDataStream file(SER_DISK, CLIENT_VERSION);
    file << governance;

    const auto measure = [&](const char* name, int repeats, const auto& work) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < repeats; ++i) work();
        const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
        state.counters[name] = taken.count() / repeats;
    };
    measure("list_s", 1000, [] {
        LOCK(governance.cs);
        for (const CGovernanceObject* object : governance.GetAllNewerThan(0)) {
            benchmark::DoNotOptimize(object->GetAbsoluteYesCount(VOTE_SIGNAL_FUNDING));
            benchmark::DoNotOptimize(object->GetDataAsString());
            benchmark::DoNotOptimize(object->IsValidLocally(false));
        }
    });
    measure("triggered_s", 20, [] { benchmark::DoNotOptimize(IsSuperblockTriggered(HEIGHT)); });

    ScopedGovernance::Renew();
    for (auto _ : state) {
        file >> governance;
        governance.UpdateCachesAndClean();
        governance.InitOnLoad();
    }
    if (governance.GetVoteCount() <= OBJECTS * state.range(0)) state.SkipWithError("votes missing");
}
BENCHMARK(GovernanceWithVotes)
    ->Arg(50)
    ->Arg(MASTERNODES)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
}  // namespace
