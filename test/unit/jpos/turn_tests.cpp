// When a block is asked for its turn, and by which loop.
#include "validation/turn.h"

#include "consensus/validation_state.h"
#include "fixture.h"
#include "validation/activate.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
class TurnTest : public LoopTest
{
protected:
    static bool Activate()
    {
        CValidationState state;
        return ActivateBestChain(state, Params());
    }
    static const CBlockIndex* EntryOf(const CBlock& block)
    {
        return LookupBlockIndex(block.GetHash());
    }
    static bool IsStored(const CBlock& block) { return EntryOf(block)->nStatus & BLOCK_HAVE_DATA; }
};
}  // namespace

TEST_F(TurnTest, ARefusalMarksNothingAndDoesNotLast)
{
    ProduceUpTo(200);
    const CBlock wrong = Produce(Tip(), GetCurrentLoop(), SLOT, 1);
    const auto refuse = [&] {
        EXPECT_FALSE(chain.Submit(wrong));
        EXPECT_EQ(chain.RejectReason(), "bad-blockaddress");
        EXPECT_THAT(GetBlocksOutOfTurn(), ElementsAre(EntryOf(wrong)));
    };
    refuse();
    EXPECT_FALSE(EntryOf(wrong)->nStatus & (BLOCK_FAILED_MASK | BLOCK_HAVE_DATA));
    SetMockTime(GetTime() + 30);
    EXPECT_THAT(GetBlocksOutOfTurn(), IsEmpty());
    refuse();
    ProduceUpTo(201);
    EXPECT_THAT(GetBlocksOutOfTurn(), IsEmpty());
}

TEST_F(TurnTest, ABlockAheadIsAskedWhenItIsConnected)
{
    ProduceUpTo(200);
    const JposLoop loop = GetCurrentLoop();
    const CBlock parent = Produce(Tip(), loop);
    const CBlock wrong = Produce(chain.SubmitHeader(parent), loop, SLOT, 1);
    EXPECT_TRUE(chain.Submit(wrong));
    EXPECT_TRUE(IsStored(wrong));
    chain.Submit(parent);
    EXPECT_EQ(Tip(), EntryOf(parent));
    EXPECT_FALSE(EntryOf(wrong)->nStatus & BLOCK_FAILED_MASK);
    EXPECT_FALSE(TakeStoredBlockRetry());

    // It was this node whose loop was wrong.
    JposSelection right;
    right.producers = loop.producers;
    std::rotate(right.producers.begin(), right.producers.begin() + 1, right.producers.end());
    UpdateMasternodeGlobalData(right);
    EXPECT_TRUE(TakeStoredBlockRetry());
    EXPECT_FALSE(TakeStoredBlockRetry());
    EXPECT_TRUE(Activate());
    EXPECT_EQ(Tip(), EntryOf(wrong));
}

TEST_F(TurnTest, AForkBelowTheLastSelectionIsAskedByTheLoopBefore)
{
    ProduceUpTo(206);
    const CBlockIndex* fork = Tip();
    const JposLoop before = GetCurrentLoop();
    ProduceUpTo(207);
    const JposLoop replaced = GetCurrentLoop();

    EXPECT_FALSE(chain.Submit(Produce(fork, before, 2 * SLOT, 1)));
    const CBlock rival = Produce(fork, before, 2 * SLOT);
    EXPECT_TRUE(chain.Submit(rival));
    const CBlock next = Produce(EntryOf(rival), replaced);
    EXPECT_TRUE(chain.Submit(next));
    EXPECT_EQ(Tip(), EntryOf(next));
    // Its block of that height has selected anew.
    EXPECT_EQ(GetCurrentLoop().nStartTimeMS, rival.nTime * int64_t{1000});
    EXPECT_EQ(GetLoopForHeight(207), before);

    ASSERT_TRUE(DisconnectBlocks(2));
    EXPECT_EQ(GetCurrentLoop(), before);
}

TEST_F(TurnTest, OnlyAnOldBlockOnAnOldTipGoesUnasked)
{
    ProduceUpTo(200);
    const int64_t tipTime = Tip()->GetBlockTime();
    SetMockTime(tipTime + 600);
    EXPECT_FALSE(chain.Submit(chain.MakeBlock()));

    // The node notices the timeout by the block itself.
    SetMockTime(tipTime + 690);
    CBlock stranger = chain.MakeBlock();
    stranger.nTime = tipTime + 630;
    TestChain::Solve(stranger);
    EXPECT_FALSE(chain.Submit(stranger));
    EXPECT_EQ(GetTimeoutCount(), 1);

    SetMockTime(tipTime + 691);
    EXPECT_TRUE(chain.Submit(stranger));
    EXPECT_EQ(GetTimeoutCount(), 0);
    EXPECT_THAT(Seated(), IsEmpty());
    chain.Mine(6);
    EXPECT_FALSE(chain.Submit(chain.MakeBlock())) << "the next loop judges again";
}
