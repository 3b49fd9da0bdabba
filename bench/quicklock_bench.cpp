// What a lock costs a node: its votes, and the records that each mined transaction is looked up in.

#include "chain/chain.h"
#include "crypto/hash.h"
#include "quicklock/quicklock.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/quicklock.h"
#include "validation/activate.h"
#include "yardstick.h"

#include <benchmark/benchmark.h>

#include <optional>
#include <vector>

namespace
{
constexpr int INPUTS = 10;

struct Network {
    explicit Network(int entries)
    {
        fCheckBlockIndex = false;
        chain.Mine(INPUTS + 10);
        masternodes.emplace(chain, entries);
        peer.nVersion = PROTOCOL_VERSION;
    }
    ~Network() { quicklock.Clear(); }

    static COutPoint AddCoin(int height)
    {
        LOCK(cs_main);
        const COutPoint outpoint(SerializeHash(height), 0);
        auto coins = pcoinsTip->ModifyCoins(outpoint.hash);
        coins->nHeight = height;
        coins->vout.assign(1, CTxOut(COIN, CScript()));
        return outpoint;
    }

    void Receive(const CTxLockVote& vote)
    {
        CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
        payload << vote;
        quicklock.ProcessMessage(&peer, NetMsgType::TXLOCKVOTE, payload, masternodes->connman);
    }

    const bool keysReady = (UseKeys(), true);
    TestChain chain;
    std::optional<TestMasternodes> masternodes;
    CNode peer{1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", true};
};

// One of the hundred votes on ten inputs of different heights, with 5,000 masternodes. The list has
// its orders for these heights; MasternodeRanking tells what the first vote on each adds.
void QuicklockVote(benchmark::State& state)
{
    Network network(5000);
    CMutableTransaction tx;
    tx.vout.emplace_back(COIN, CScript());
    for (int height = 1; height <= INPUTS; ++height) tx.vin.emplace_back(Network::AddCoin(height));
    const CTransaction request(tx);
    std::vector<CTxLockVote> votes;
    for (int height = 1; height <= INPUTS; ++height) {
        for (int rank = 1; rank <= QUICKLOCK_VOTERS; ++rank) {
            votes.push_back(MakeLockVote(network.masternodes->AtRank(rank, height + 4),
                                         request.GetHash(), tx.vin[height - 1].prevout));
        }
    }
    while (state.KeepRunningBatch(votes.size())) {
        quicklock.Clear();
        quicklock.ProcessTxLockRequest(request, network.masternodes->connman);
        for (const CTxLockVote& vote : votes) network.Receive(vote);
    }
    if (!quicklock.IsLockedQuicklockTransaction(request.GetHash())) state.SkipWithError("no lock");
    CompareWithVerification(state);
}
BENCHMARK(QuicklockVote)->Iterations(2000)->Unit(benchmark::kMicrosecond);

// All that Quicklock adds to one transaction of a block, beside so many candidates and as many
// orphan votes. Connecting the transaction costs at least one verification.
void QuicklockMinedTransaction(benchmark::State& state)
{
    Network network(QUICKLOCK_VOTERS);
    const COutPoint coin = Network::AddCoin(1);
    for (int64_t number = 0; number < state.range(0); ++number) {
        const TestMasternode& voter = (*network.masternodes)[number % QUICKLOCK_VOTERS];
        network.Receive(MakeLockVote(voter, SerializeHash(number), coin));
    }
    const CBlock block = network.chain.MakeBlock();
    std::vector<CTransaction> txs;
    for (uint32_t index = 0; index < 2000; ++index) {
        CMutableTransaction tx;
        tx.vin.emplace_back(COutPoint(coin.hash, index));
        txs.emplace_back(tx);
    }
    while (state.KeepRunningBatch(txs.size())) {
        for (const CTransaction& tx : txs) {
            uint256 owner;
            benchmark::DoNotOptimize(quicklock.GetLockedOutPointTxHash(tx.vin[0].prevout, owner));
            quicklock.SyncTransaction(tx, &block);
        }
    }
    state.SetLabel(quicklock.ToString());
    CompareWithVerification(state);
}
BENCHMARK(QuicklockMinedTransaction)->Arg(0)->Arg(10000)->Iterations(200000);
}  // namespace
