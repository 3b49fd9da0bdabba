// How far back a node may go.
#include "validation/reach.h"

#include "given_blocks.h"
#include "support/sporks.h"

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
