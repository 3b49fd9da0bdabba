// What strangers may store, and what always finds room.
#include "validation/room.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "util/paths.h"
#include "util/random.h"
#include "util/time.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/globals.h"
#include "validation/reach.h"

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

    // Nine tenths of a megabyte that looks sound until it is connected.
    static std::vector<CTransaction> MakeFilling()
    {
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
        return filling;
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

TEST_F(RoomTest, APrunedBlockGivesItsPlaceBack)
{
    const CBlockIndex* parent = chainActive.Tip()->pprev;
    const auto submit = [&] {
        const CBlock rival = chain.MakeBlock({}, parent);
        EXPECT_TRUE(chain.Submit(rival));
        return rival;
    };
    const CBlock rivals[] = {submit(), submit()};
    EXPECT_FALSE(IsStored(submit()));
    {
        LOCK(cs_main);
        fHavePruned = true;
        for (const CBlock& rival : rivals) {
            LookupBlockIndex(rival.GetHash())->nStatus &= ~BLOCK_HAVE_MASK;
        }
    }
    EXPECT_TRUE(IsStored(submit()));
    fHavePruned = false;
}

TEST_F(RoomTest, BlocksThatWereNeverConnectedTakeLittleOfTheDisk)
{
    const uint64_t before = BytesOnDisk();
    const std::vector<CTransaction> filling = MakeFilling();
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

// A node that was away for an hour takes blocks as they come. A peer that withholds the first of
// them must not fill its disk with the others, nor keep the real ones away.
TEST_F(RoomTest, ADownloadStoresLittleAheadOfTheChain)
{
    const uint64_t before = BytesOnDisk();
    const std::vector<CTransaction> filling = MakeFilling();
    const CBlockIndex* tip = chainActive.Tip();
    SetMockTime(GetTime() + 3600);
    const CBlockIndex* parent = chain.SubmitHeader(chain.MakeBlock());
    int stored = 0;
    for (int i = 0; i < 260; ++i) {
        const CBlock block = chain.MakeBlock(filling, parent);
        EXPECT_TRUE(chain.Submit(block)) << chain.RejectReason();
        stored += IsStored(block);
        if (i % 3 == 0) parent = LookupBlockIndex(block.GetHash());
    }
    EXPECT_LT(BytesOnDisk() - before, 200'000'000u);
    EXPECT_GT(stored, 100);
    EXPECT_TRUE(blockRoom.IsFull());

    const CBlock real = chain.MakeBlock({}, tip);
    EXPECT_TRUE(chain.Submit(real));
    EXPECT_EQ(chainActive.Tip()->GetBlockHash(), real.GetHash());
    chain.Mine();
    EXPECT_FALSE(blockRoom.IsFull());
}

TEST_F(RoomTest, BranchesThatWereNeverFollowedGoOnceTheyCannotBe)
{
    const CBlockIndex* fork = chainActive.Tip()->pprev;
    const auto header = [&](const CBlockIndex* prev) {
        return chain.SubmitHeader(chain.MakeBlock({}, prev));
    };
    // One that was replaced, which listsinceblock knows.
    CBlockIndex* replaced = chain.Mine();
    {
        LOCK(cs_main);
        CValidationState state;
        ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), replaced));
    }
    const CBlockIndex* shared = header(fork);
    const CBlockIndex* sprout = header(shared);
    const CBlockIndex* late = header(header(shared));
    const CBlockIndex* bare = header(fork);
    // As a replaced one looks after a rebuilding.
    const CBlock whole = chain.MakeBlock({}, fork);
    ASSERT_TRUE(chain.Submit(whole) && IsStored(whole));
    const CBlock loose = chain.MakeBlock({}, bare);
    ASSERT_TRUE(chain.Submit(loose) && IsStored(loose));
    std::vector<uint256> stay = {replaced->GetBlockHash(), shared->GetBlockHash(),
                                 late->GetBlockHash(), whole.GetHash()};
    std::vector<uint256> go = {sprout->GetBlockHash(), bare->GetBlockHash(), loose.GetHash()};

    chain.Mine(late->nHeight + MAX_BRANCH_DEPTH - chainActive.Height());
    LOCK(cs_main);
    pblocktree->WriteSettledHeight(chainActive.Height());
    LoadSettledHeight();
    ASSERT_EQ(GetFinalHeight(), late->nHeight);
    FlushStateToDisk();
    const int height = chainActive.Height();
    pblocktree->WriteReindexing(true);
    ASSERT_TRUE(chain.Restart());
    EXPECT_TRUE(fReindex.exchange(false));
    ASSERT_EQ(chainActive.Height(), height) << "a rebuilding goes on where it was";
    pblocktree->WriteReindexing(false);
    ASSERT_TRUE(chain.Restart());
    EXPECT_FALSE(EraseLostBranches()) << "the restart has seen to it";
    for (const uint256& hash : stay) EXPECT_TRUE(LookupBlockIndex(hash));
    for (const uint256& hash : go) EXPECT_FALSE(LookupBlockIndex(hash));
}
