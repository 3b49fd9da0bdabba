#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "storage/coinsdb.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"

#include <optional>
#include <random>

namespace
{
uint256 CoinsHash(TestChain& chain)
{
    CValidationState state;
    EXPECT_TRUE(FlushStateToDisk(state, FLUSH_MODE_ALWAYS));
    CCoinsStats stats;
    EXPECT_TRUE(chain.CoinsDatabase().GetStats(stats));
    return stats.hashSerialized;
}

std::vector<CBlock> ActiveBlocks()
{
    std::vector<CBlock> blocks(chainActive.Height());
    for (int height = 1; height <= chainActive.Height(); ++height) {
        EXPECT_TRUE(
            ReadBlockFromDisk(blocks[height - 1], chainActive[height], Params().GetConsensus()));
    }
    return blocks;
}

// Blocks come on any branch and late, are invalidated and reconsidered, and the node is killed now
// and then.
class Wanderer
{
public:
    Wanderer(TestChain& chain, unsigned int seed) : chain(chain), random(seed) {}

    void Step()
    {
        switch (Below(20)) {
            case 0:
                Kill();
                break;
            case 1:
                Judge();
                break;
            case 2:
            case 3:
            case 4:
                Pay();
                break;
            default:
                AddBlock();
                break;
        }
        CValidationState state;
        EXPECT_TRUE(ActivateBestChain(state, Params())) << state.GetRejectReason();
    }

private:
    int Below(int limit) { return std::uniform_int_distribution<int>(0, limit - 1)(random); }

    // Mostly one near the tip, whichever branch it is on.
    CBlockIndex* PickEntry()
    {
        const int lowest = std::max(1, chainActive.Height() - Below(6));
        std::vector<CBlockIndex*> found;
        for (CBlockIndex& index : mapBlockIndex) {
            if (index.nHeight >= lowest) found.push_back(&index);
        }
        std::sort(found.begin(), found.end(), [](const CBlockIndex* a, const CBlockIndex* b) {
            return a->GetBlockHash() < b->GetBlockHash();
        });
        return found[Below(found.size())];
    }

    void AddBlock()
    {
        CBlockIndex* prev = PickEntry();
        if (prev->nStatus & BLOCK_FAILED_MASK) return;
        std::vector<CTransaction> txs;
        if (prev == chainActive.Tip()) {
            for (const CTxMemPoolEntry& entry : mempool.mapTx) {
                if (mempool.HasNoInputsOf(entry.GetTx())) txs.push_back(entry.GetTx());
            }
        }
        chain.activeTime = 900 + Below(4) * 900;
        const CBlock block = Below(10) ? chain.MakeBlock(txs, prev) : chain.MakeGreedyBlock(prev);
        if (Below(5) || late.size() == 2) {
            chain.Submit(block);
        } else {
            chain.SubmitHeader(block);
            late.push_back(block);
        }
        if (!late.empty() && !Below(4)) {
            chain.Submit(late.back());
            late.pop_back();
        }
    }

    void Pay()
    {
        const int height = chainActive.Height() - 101 - Below(8);
        if (height > 0) chain.Send(chain.Spend(chain.Coinbase(height), 100000 + Below(1000)));
    }

    void Judge()
    {
        CBlockIndex* index = PickEntry();
        CValidationState state;
        LOCK(cs_main);
        if (Below(2)) {
            EXPECT_TRUE(InvalidateBlock(state, Params().GetConsensus(), index));
            judged = index->GetBlockHash();
        } else if (CBlockIndex* last = LookupBlockIndex(judged)) {
            ReconsiderBlock(state, last);
        }
    }

    void Kill()
    {
        CValidationState state;
        if (Below(2)) FlushStateToDisk(state, FLUSH_MODE_ALWAYS);
        if (Below(2)) return;
        ASSERT_TRUE(chain.Restart());
    }

    TestChain& chain;
    std::mt19937 random;
    std::vector<CBlock> late;
    uint256 judged;
};

class RandomChain : public testing::TestWithParam<std::tuple<int, bool>>
{
};
}  // namespace

TEST_P(RandomChain, EndsWithTheCoinsOfItsBlocks)
{
    const auto [seed, produced] = GetParam();
    SwitchHeights heights;
    if (produced) heights.startJpos = 125;
    const ScopedHeights scope(heights);

    std::vector<CBlock> blocks;
    uint256 coins;
    {
        TestChain chain;
        chain.Mine(115);
        CValidationState state;
        ASSERT_TRUE(FlushStateToDisk(state, FLUSH_MODE_ALWAYS));
        Wanderer wanderer(chain, seed);
        for (int i = 0; i < 150; ++i) wanderer.Step();
        blocks = ActiveBlocks();
        coins = CoinsHash(chain);
    }
    TestChain fresh;
    for (const CBlock& block : blocks) ASSERT_TRUE(fresh.Submit(block)) << fresh.RejectReason();
    EXPECT_EQ(CoinsHash(fresh), coins);
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomChain,
                         testing::Combine(testing::Range(0, 4), testing::Bool()));
