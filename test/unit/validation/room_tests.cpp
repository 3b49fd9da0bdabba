// What strangers may store, and what always finds room.
#include "validation/room.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "util/paths.h"
#include "util/random.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/globals.h"

#include <sys/stat.h>

#include <algorithm>
#include <filesystem>

namespace
{
class RoomTest : public testing::Test
{
protected:
    RoomTest() { chain.Mine(g_nStartJPOSHeight + 10); }

    static bool IsStored(const CBlock& block)
    {
        LOCK(cs_main);
        return LookupBlockIndex(block.GetHash())->nStatus & BLOCK_HAVE_DATA;
    }
    static uint64_t BytesOnDisk()
    {
        uint64_t bytes = 0;
        for (const auto& file : std::filesystem::directory_iterator(GetDataDir() / "blocks")) {
            struct stat status;
            if (stat(file.path().c_str(), &status) == 0) bytes += status.st_blocks * 512;
        }
        return bytes;
    }

    const ScopedHeights heights{LowHeights()};
    TestChain chain;
};
}  // namespace

TEST_F(RoomTest, AProducerHasTwoPlacesOnOneParentUnlessItsBranchIsBetter)
{
    const CBlockIndex* parent = chainActive.Tip()->pprev;
    for (const bool hasPlace : {true, true, false, false}) {
        const CBlock rival = chain.MakeBlock({}, parent);
        EXPECT_TRUE(chain.Submit(rival));
        EXPECT_EQ(IsStored(rival), hasPlace);
    }
    const CBlock better = chain.MakeBlock({}, parent);
    chain.SubmitHeader(chain.MakeBlock({}, chain.SubmitHeader(better)));
    EXPECT_TRUE(chain.Submit(better));
    EXPECT_TRUE(IsStored(better));
    EXPECT_EQ(chainActive.Height(), parent->nHeight + 1);
}

TEST_F(RoomTest, BlocksThatWereNeverConnectedTakeLittleOfTheDisk)
{
    const uint64_t before = BytesOnDisk();
    std::vector<CTransaction> filling;
    for (int i = 0; i < 9; ++i) {
        CMutableTransaction tx;
        CScript script;
        script.resize(99000);
        std::ranges::fill(script, OP_NOP);
        tx.vin.emplace_back(GetRandHash(), 0, script);
        tx.vout.emplace_back(COIN, CScript() << OP_1);
        filling.push_back(tx);
    }
    const auto flood = [&](int blocks) {
        // They would lead to a better chain, if only the block below them came.
        const CBlockIndex* missing = chain.SubmitHeader(chain.MakeBlock());
        uint256 first;
        for (int i = 0; i < blocks; ++i) {
            const CBlock block = chain.MakeBlock(filling, missing);
            EXPECT_TRUE(chain.Submit(block)) << chain.RejectReason();
            EXPECT_TRUE(IsStored(block));
            if (i == 0) first = block.GetHash();
        }
        EXPECT_LT(BytesOnDisk() - before, 200'000'000u);
        return first;
    };
    const uint256 first = flood(260);
    {
        LOCK(cs_main);
        const CBlockIndex* index = LookupBlockIndex(first);
        EXPECT_FALSE(index->nStatus & BLOCK_HAVE_DATA);
        EXPECT_FALSE(blockRoom.IsWorthFetching(*index));
    }
    chain.Mine();
    ASSERT_TRUE(chain.Restart());
    flood(100);
    chain.Mine();
    FlushStateToDisk();
    ASSERT_TRUE(chain.Restart());
    for (const CBlockIndex* index = chainActive.Tip(); index->pprev; index = index->pprev) {
        CBlock block;
        ASSERT_TRUE(ReadBlockFromDisk(block, index, Params().GetConsensus())) << index->nHeight;
    }
}
