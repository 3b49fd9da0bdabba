// The choice of a branch on a living chain, which is made for every block.
#include "chain/chain.h"
#include "consensus/heights.h"
#include "jpos/loop.h"
#include "jpos/signature.h"
#include "masternode/sync.h"
#include "primitives/block.h"
#include "support/heights.h"
#include "support/masternodes.h"
#include "support/testchain.h"
#include "util/time.h"
#include "validation/activate.h"
#include "validation/choice.h"
#include "validation/globals.h"
#include "validation/signers.h"
#include "yardstick.h"

#include <benchmark/benchmark.h>

#include <cstring>

namespace
{
constexpr int MASTERNODES = 60;

// Made-up entries, signed in turn by some blocks' signers.
CBlockIndex* Grow(CBlockIndex* tip, int count, int status, const std::vector<CBlock>& signedBlocks)
{
    static uint64_t number = 0;
    for (int i = 0; i < count; ++i) {
        uint256 hash;
        std::memcpy(hash.begin(), &++number, sizeof(number));
        CBlockHeader header;
        header.hashPrevBlock = tip->GetBlockHash();
        header.nTime = tip->nTime + 30;
        CBlockIndex* index = AddToBlockIndex(header, hash);
        index->nTx = 1;
        index->nChainTx = tip->nChainTx + 1;
        index->nStatus = status;
        index->nSequenceId = nNextSequenceId++;
        NoteSigner(signedBlocks[index->nHeight % signedBlocks.size()], *index);
        tip = index;
    }
    return tip;
}

// A new block comes to a chain where so many of the last thousand have a rival. The rivals are
// stale blocks of all masternodes, or a flood that one of them or a stranger has made.
void ChooseAmongRivals(benchmark::State& state, int signers)
{
    UseKeys();
    SwitchHeights low = LowHeights();
    low.knownSignerBlocks = g_nKnownSignerBlocks;
    const ScopedHeights heights(low);
    TestChain chain;
    fCheckBlockIndex = false;
    chain.Mine(g_nStartJPOSHeight - 1);
    CBlockIndex* const fork = chainActive.Tip();
    TestMasternodes masternodes(chain, MASTERNODES);
    std::vector<CBlock> signedBlocks;
    for (int i = 0; i <= MASTERNODES; ++i) {
        CKey key;
        key.MakeNewKey(true);
        if (i < MASTERNODES) key = masternodes[i].key;
        JposProducer producer;
        producer.strKeyID = key.GetPubKey().GetID().ToString();
        CBlock& block = signedBlocks.emplace_back(chain.MakeBlock());
        CMutableTransaction coinbase(block.vtx[0]);
        coinbase.vout[0].vReserve.resize(4);
        block.vtx[0] = coinbase;
        if (!CoinBaseAddJPosExtraData(block, *fork, producer, key)) state.SkipWithError("unsigned");
    }
    std::vector<CBlock> signedRivals{signedBlocks.back()};
    signedBlocks.pop_back();
    if (signers > 0) signedRivals.assign(signedBlocks.begin(), signedBlocks.begin() + signers);

    LOCK(cs_main);
    chainActive.SetTip(Grow(fork, 2000, BLOCK_VALID_SCRIPTS | BLOCK_HAVE_DATA, signedBlocks));
    SetSyncStage(MASTERNODE_SYNC_FINISHED);
    CBlockIndex* const next =
        Grow(chainActive.Tip(), 1, BLOCK_VALID_SCRIPTS | BLOCK_HAVE_DATA, signedBlocks);
    SetMockTime(next->GetBlockTime());
    std::vector<CBlockIndex*> ends{next};
    for (int i = 0; i < state.range(0); ++i) {
        CBlockIndex* from = chainActive[chainActive.Height() - 1 - i * 1000 / int(state.range(0))];
        // A flood is just long enough to be looked at.
        const int depth = chainActive.Height() - from->nHeight;
        const int length = signers == MASTERNODES ? 1 : 1 + depth / 10;
        // As if each had been the tip for a moment: what came in turn is never held back.
        ends.push_back(Grow(from, length, BLOCK_VALID_SCRIPTS | BLOCK_HAVE_DATA, signedRivals));
    }
    for (auto _ : state) {
        if (ChooseTip(ends) != next) state.SkipWithError("it left its chain");
    }
    CompareWithVerification(state);
    chainActive.SetTip(fork);
}
BENCHMARK_CAPTURE(ChooseAmongRivals, Stale, MASTERNODES)
    ->Arg(0)
    ->Arg(1)
    ->Arg(20)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(ChooseAmongRivals, OneMasternode, 1)->Arg(500)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(ChooseAmongRivals, Strangers, 0)->Arg(500)->Unit(benchmark::kMicrosecond);
}  // namespace
