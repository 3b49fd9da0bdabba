// How far back a node may go.
#include "validation/reach.h"

#include "given_blocks.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "support/sporks.h"
#include "util/args.h"

// Old blocks settle nothing, and nor does a restart.
TEST_F(GivenBlocksTest, OnlyNewBlocksOfMasternodesSettleTheChain)
{
    EXPECT_LT(GetFinalHeight(), 0);
    ProduceUpTo(220);
    EXPECT_EQ(GetFinalHeight(), 220 - MAX_BRANCH_DEPTH);
    SetMockTime(GetTime() + 7200);
    GiveBranch(MutableTip(), 24, {0, 1, 2, 3});
    EXPECT_GT(Tip()->nHeight, 240);
    EXPECT_EQ(GetFinalHeight(), 220 - MAX_BRANCH_DEPTH);
    ForgetSettledHeight();
    EXPECT_EQ(GetFinalHeight(), -MAX_BRANCH_DEPTH);
    LoadSettledHeight();
    EXPECT_EQ(GetFinalHeight(), 220 - MAX_BRANCH_DEPTH);
}

// A node that was off for some hours, or is parted from the others, may hear of few for a while.
TEST_F(GivenBlocksTest, AMinoritySettlesNothing)
{
    SwitchHeights few;
    few.knownSignerBlocks = 24;
    const ScopedHeights scope(few);
    ProduceUpTo(230);
    const int final = GetFinalHeight();
    EXPECT_GT(final, 220 - MAX_BRANCH_DEPTH);
    SetMockTime(GetTime() + 7200);
    GiveBranch(MutableTip(), 24, {0, 1, 2});
    SetMockTime(Tip()->nTime);
    ProduceUpTo(Tip()->nHeight + 1);
    EXPECT_GT(Tip()->nHeight, 250);
    EXPECT_EQ(GetFinalHeight(), final) << "nor does a block that came in turn";
    SetMockTime(GetTime() + 7200);
    GiveBranch(MutableTip(), 24, {3, 4, 5});
    EXPECT_EQ(GetFinalHeight(), final);
    GiveBranch(MutableTip(), 24, {6, 7, 8});
    EXPECT_GT(GetFinalHeight(), 280 - MAX_BRANCH_DEPTH) << "together they are most";
}

TEST_F(GivenBlocksTest, TheChainSettlesAgainWhenAllMasternodesHaveGotNewKeys)
{
    SwitchHeights few;
    few.knownSignerBlocks = 24;
    const ScopedHeights scope(few);
    ProduceUpTo(230);
    SetSyncStage(MASTERNODE_SYNC_INITIAL);
    SetMockTime(GetTime() + 7200);
    CBlockIndex* last = MutableTip();
    for (int i = 0; i < 25; ++i) {
        CKey key;
        key.MakeNewKey(true);
        last = Give(ProduceBy(key, last));
    }
    ASSERT_EQ(Tip(), last);
    pblocktree->WriteSettledHeight(last->nHeight);
    LoadSettledHeight();
    SetSyncStage(MASTERNODE_SYNC_FINISHED);
    SetMockTime(last->nTime);
    ProduceUpTo(last->nHeight + 100);
    EXPECT_EQ(GetFinalHeight(), last->nHeight + 10 - MAX_BRANCH_DEPTH);
    ProduceUpTo(last->nHeight + 200);
    EXPECT_GT(GetFinalHeight(), last->nHeight + 150 - MAX_BRANCH_DEPTH);
}

// Without the list each block of a known producer would raise it.
TEST_F(GivenBlocksTest, AChainThatIsBuiltUpAnewSettlesNothing)
{
    SwitchHeights few;
    few.knownSignerBlocks = 24;
    const ScopedHeights scope(few);
    ProduceUpTo(230);
    SetArg("-litemode", "1");
    SetSyncStage(MASTERNODE_SYNC_INITIAL);
    pblocktree->WriteSettledHeight(400);
    LoadSettledHeight();
    GiveBranch(MutableTip(), 20, {0, 1});
    int settled = 0;
    pblocktree->ReadSettledHeight(settled);
    EXPECT_EQ(settled, 400);
    SetArg("-litemode", "0");
}
