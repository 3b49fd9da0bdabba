// A node that does not follow a better branch, because that leaves its chain too far below the tip.
#include "chain/chain.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/activate.h"
#include "validation/globals.h"
#include "yardstick.h"

#include <benchmark/benchmark.h>

#include <cstring>

namespace
{
// Made-up entries.
CBlockIndex* Grow(CBlockIndex* tip, int count, int status)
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
        tip = index;
    }
    return tip;
}

// What each block costs that such a node receives, by the blocks of the branch above its tip. The
// goal is that four times as many take at most 4.5 times as long.
void HoldBackDeepBranch(benchmark::State& state)
{
    constexpr int DEPTH = 5000;
    UseKeys();
    const ScopedHeights heights(LowHeights());
    TestChain chain;
    fCheckBlockIndex = false;
    fPrintToDebugLog = false;
    chain.Mine(g_nStartJPOSHeight - 2);
    CBlockIndex* const fork = chainActive.Tip();
    {
        LOCK(cs_main);
        CBlockIndex* const tip = Grow(fork, DEPTH, BLOCK_VALID_SCRIPTS);  // pruned
        chainActive.SetTip(tip);
        g_nChainHeight = tip->nHeight;
        CBlockIndex* index =
            Grow(fork, DEPTH + int(state.range(0)), BLOCK_VALID_TRANSACTIONS | BLOCK_HAVE_DATA);
        for (; index->nHeight > tip->nHeight; index = index->pprev) {
            setBlockIndexCandidates.insert(index);
        }
        setBlockIndexCandidates.insert(tip);
        SetMockTime(tip->GetBlockTime());
    }
    const CBlockIndex* const tip = chainActive.Tip();
    for (auto _ : state) {
        CValidationState result;
        if (!ActivateBestChain(result, Params())) state.SkipWithError("failed");
    }
    if (chainActive.Tip() != tip) state.SkipWithError("it followed the branch");
    LOCK(cs_main);
    chainActive.SetTip(fork);
}
BENCHMARK(HoldBackDeepBranch)->Arg(250)->Arg(1000)->Unit(benchmark::kMillisecond);
}  // namespace
