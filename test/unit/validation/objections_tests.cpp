// What a node holds against a block, how long, and which chain it follows meanwhile.
#include "validation/objections.h"

#include "given_blocks.h"
#include "support/sporks.h"
#include "validation/choice.h"
#include "validation/signers.h"

#include <deque>

namespace
{
constexpr int TURN_SECONDS = 105;
constexpr int MONEY_SECONDS = 900;

class ObjectionsTest : public GivenBlocksTest
{
protected:
    static std::string ObjectionTo(const CBlock& block)
    {
        LOCK(cs_main);
        return GetObjection(*EntryOf(block));
    }
    // As two other masternodes do out of turn, so that it is not one's alone.
    CBlockIndex* BuildOn(CBlockIndex* index) { return GiveBranch(index, 2, {10, 11}, 28); }
    // Whose slot that is not.
    int OutOfTurn(int seconds = SLOT)
    {
        const JposLoop loop = GetCurrentLoop();
        const JposProducer& next = loop.producers[loop.SeatOf(loop.SlotAt(Tip()->nTime + seconds))];
        return NumberOf(next) == 0 ? 1 : 0;
    }
};
}  // namespace

TEST_F(ObjectionsTest, ABlockOutOfTurnIsHeldBackUntilTheNetworkHasDecided)
{
    ProduceUpTo(200);
    const CBlockIndex* tip = Tip();
    const CBlock wrong = ProduceBy(masternodes[OutOfTurn()].key, tip);
    CBlockIndex* index = Give(wrong);
    EXPECT_EQ(Tip(), tip);
    EXPECT_EQ(chain.RejectReason(), "bad-blockaddress");
    EXPECT_EQ(ObjectionTo(wrong), "bad-blockaddress");
    BuildOn(index);

    SetMockTime(wrong.nTime + TURN_SECONDS - 1);
    Activate();
    EXPECT_EQ(Tip(), tip);
    SetMockTime(wrong.nTime + TURN_SECONDS);
    Activate();
    EXPECT_EQ(Tip(), index);
}

TEST_F(ObjectionsTest, ADamagedCopyDoesNotStandInForAStoredBlock)
{
    ProduceUpTo(200);
    const CBlock wrong = ProduceBy(masternodes[OutOfTurn()].key, Tip());
    CBlockIndex* index = Give(wrong);
    EXPECT_NE(Tip(), index);
    BuildOn(index);
    SetMockTime(wrong.nTime + TURN_SECONDS);
    const CBlockHeader header = wrong;
    chain.Submit(CBlock(header));
    EXPECT_EQ(Tip(), index);
}

TEST_F(ObjectionsTest, AChangeCountsThatComesWhileABlockIsJudged)
{
    ProduceUpTo(200);
    ReviewObjections();
    EXPECT_FALSE(TakeReview()) << "nothing is held back";
    Give(ProduceBy(masternodes[OutOfTurn()].key, Tip()));
    EXPECT_TRUE(TakeReview());
    EXPECT_FALSE(TakeReview());
    Activate();
    EXPECT_FALSE(TakeReview()) << "no change since";
    ReviewObjections();
    EXPECT_TRUE(TakeReview());
}

TEST_F(ObjectionsTest, ANodeGoesOnAboveWhatItHoldsBack)
{
    ProduceUpTo(200);
    const CBlockIndex* tip = Tip();
    CBlockIndex* wrong = Give(ProduceBy(masternodes[OutOfTurn()].key, tip));
    Give(ProduceBy(masternodes[2].key, wrong));
    EXPECT_EQ(Tip(), tip);
    ProduceUpTo(201);
    EXPECT_EQ(Tip()->pprev, tip);
}

// Else every block of a deep rewind would be chosen anew among all that follow.
TEST_F(ObjectionsTest, AfterARewindTheWholeChainIsTakenBackAtOnce)
{
    ProduceUpTo(203);
    CBlockIndex* top = MutableTip();
    CBlockIndex* first = top->GetAncestor(201);
    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), first));
    ASSERT_TRUE(ReconsiderBlock(state, first));
    LOCK(cs_main);
    EXPECT_EQ(FindMostWorkChain(), top);
}

TEST_F(ObjectionsTest, OfTwoBranchesTheHigherOneWinsUpToItsFirstObjection)
{
    ProduceUpTo(200);
    const CBlockIndex* fork = Tip();
    const JposLoop loop = GetCurrentLoop();
    ProduceUpTo(202);

    // One block came late, so the branch has other slots.
    const CBlockIndex* rival = Give(Produce(fork, loop, 2 * SLOT));
    rival = Give(Produce(rival, loop));
    EXPECT_NE(Tip(), rival);
    rival = Give(Produce(rival, loop));
    EXPECT_EQ(Tip(), rival);
    const CBlockIndex* wrong = Give(Produce(rival, loop, SLOT, 1));
    Give(Produce(wrong, loop));
    EXPECT_EQ(Tip(), rival);
}

TEST_F(ObjectionsTest, ActiveTimeDoesNotWeighAgainstHeight)
{
    ProduceUpTo(200);
    const CBlockIndex* fork = Tip();
    const JposLoop loop = GetCurrentLoop();
    ProduceUpTo(203);
    collateralHeight = 180;
    const CBlockIndex* rival = fork;
    // Those whose turns both sides had stand behind the higher one, until this one is.
    for (int i = 0; i < 6; ++i) rival = Give(Produce(rival, loop, i == 0 ? 2 * SLOT : SLOT));
    EXPECT_EQ(Tip(), rival);
}

// They would push out the honest block before them, fill its slot themselves, and take its reward.
TEST_F(ObjectionsTest, TwoNeighboursDoNotTakeTheSlotBeforeTheirs)
{
    ProduceUpTo(200);
    const CBlockIndex* fork = Tip();
    const JposLoop loop = GetCurrentLoop();
    const CBlockIndex* honest = Give(Produce(fork, loop));
    const CBlockIndex* theirs = Give(Produce(fork, loop, 28, 2));
    theirs = Give(Produce(theirs, loop, SLOT + 2));
    theirs = Give(Produce(theirs, loop));
    // Just before the next turn, and in it.
    SetMockTime(fork->nTime + 4 * SLOT - 1);
    Activate();
    EXPECT_EQ(Tip(), honest);
    honest = Give(Produce(honest, loop, 3 * SLOT));
    EXPECT_EQ(Tip(), honest);
    SetMockTime(fork->nTime + 5 * SLOT - 1);
    Activate();
    EXPECT_EQ(Tip(), honest);
}

TEST_F(ObjectionsTest, SignersOfAnImportDoNotStayInMemory)
{
    const CBlock block = ProduceBy(masternodes[0].key, Tip());
    std::deque<CBlockIndex> imported(30000);
    for (CBlockIndex& index : imported) {
        index.nHeight = 1'000'000;
        NoteSigner(block, index);
    }
    EXPECT_TRUE(GetSigner(imported.front()).IsNull()) << "neither there nor on the disk";
    EXPECT_EQ(GetSigner(imported.back()), GetSigner(block));
    ForgetSigners();
}

TEST_F(ObjectionsTest, AMissingPaymentIsHeldBackUntilTheVotesChangeOrFifteenMinutesPass)
{
    ProduceUpTo(200);
    const ScopedSpork enforcement(SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT, 0);
    const CBlockIndex* tip = Tip();
    VoteFor(masternodes[0], 201);
    const CBlock unpaid = Produce(tip, GetCurrentLoop());
    const CBlockIndex* index = Give(unpaid);
    EXPECT_EQ(chain.RejectReason(), "bad-cb-payee");
    EXPECT_EQ(ObjectionTo(unpaid), "bad-cb-payee");
    EXPECT_EQ(Tip(), tip);

    const ScopedSpork off(SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT, ScopedSpork::OFF);
    EXPECT_EQ(ObjectionTo(unpaid), "");
    Activate();
    EXPECT_EQ(Tip(), index);

    const ScopedSpork again(SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT, 0);
    VoteFor(masternodes[0], 202);
    const CBlock next = Produce(Tip(), GetCurrentLoop());
    Give(next);
    SetMockTime(next.nTime + MONEY_SECONDS - 1);
    Activate();
    EXPECT_EQ(Tip(), index);
    SetMockTime(next.nTime + MONEY_SECONDS);
    Activate();
    EXPECT_EQ(Tip(), EntryOf(next));

    // Nor is it judged by what the node holds later.
    SetMockTime(next.nTime);
    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), EntryOf(next)));
    ASSERT_TRUE(ReconsiderBlock(state, EntryOf(next)));
    Activate();
    EXPECT_EQ(Tip(), EntryOf(next));
}

TEST_F(ObjectionsTest, TheSporkLetsEveryBlockPassThatIsHere)
{
    ProduceUpTo(200);
    const CBlockIndex* tip = Tip();
    const CBlock wrong = ProduceBy(masternodes[OutOfTurn()].key, tip);
    CBlockIndex* last = BuildOn(Give(wrong));
    EXPECT_EQ(Tip(), tip);
    sporkManager.ExecuteSpork(SPORK_12_RECONSIDER_BLOCKS, 1);
    const CBlockIndex* passed = Tip();
    EXPECT_GE(passed->nHeight, last->nHeight - 1);
    Give(ProduceBy(masternodes[OutOfTurn()].key, passed));
    EXPECT_EQ(Tip(), passed);
}
