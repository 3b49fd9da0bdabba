// What a node holds against a block, how long, and which chain it follows meanwhile.
#include "validation/objections.h"

#include "consensus/validation_state.h"
#include "masternode/votes.h"
#include "support/producers.h"
#include "support/sporks.h"
#include "validation/activate.h"
#include "validation/signers.h"
#include "validation/warnings.h"

#include <deque>
#include <numeric>

namespace
{
constexpr int TURN_SECONDS = 300;
constexpr int MONEY_SECONDS = 900;
constexpr int MAX_DEPTH = 18;

class ObjectionsTest : public LoopTest
{
protected:
    static void Activate()
    {
        CValidationState state;
        EXPECT_TRUE(ActivateBestChain(state, Params()));
    }
    static CBlockIndex* EntryOf(const CBlock& block) { return LookupBlockIndex(block.GetHash()); }
    static std::string ObjectionTo(const CBlock& block)
    {
        LOCK(cs_main);
        return GetObjection(*EntryOf(block));
    }
    static CKey NewKey()
    {
        CKey key;
        key.MakeNewKey(true);
        return key;
    }

    // Gives the node a block. It is stored and not marked, whether the node follows it or not.
    CBlockIndex* Give(const CBlock& block)
    {
        chain.Submit(block);
        CBlockIndex* index = EntryOf(block);
        EXPECT_TRUE(index && index->nStatus & BLOCK_HAVE_DATA) << chain.RejectReason();
        EXPECT_FALSE(index->nStatus & BLOCK_FAILED_MASK);
        return index;
    }
    // A branch of blocks by the given masternodes in rotation.
    CBlockIndex* GiveBranch(CBlockIndex* prev, int count, const std::vector<int>& signers,
                            int seconds = SLOT)
    {
        for (int i = 0; i < count; ++i) {
            prev = Give(ProduceBy(masternodes[signers[i % signers.size()]].key, prev, seconds));
        }
        return prev;
    }
    CBlockIndex* MutableTip() { return chainActive.Tip(); }
    // Whose slot that is not.
    int OutOfTurn(int seconds = SLOT)
    {
        const JposLoop loop = GetCurrentLoop();
        const JposProducer& next = loop.producers[loop.SeatOf(loop.SlotAt(Tip()->nTime + seconds))];
        return NumberOf(next) == 0 ? 1 : 0;
    }
};
}  // namespace

TEST_F(ObjectionsTest, ABlockOutOfTurnIsHeldBackForFiveMinutes)
{
    ProduceUpTo(200);
    const CBlockIndex* tip = Tip();
    const CBlock wrong = ProduceBy(masternodes[OutOfTurn()].key, tip);
    const CBlockIndex* index = Give(wrong);
    EXPECT_EQ(Tip(), tip);
    EXPECT_EQ(chain.RejectReason(), "bad-blockaddress");
    EXPECT_EQ(ObjectionTo(wrong), "bad-blockaddress");

    SetMockTime(wrong.nTime + TURN_SECONDS - 1);
    Activate();
    EXPECT_EQ(Tip(), tip);
    SetMockTime(wrong.nTime + TURN_SECONDS);
    EXPECT_EQ(ObjectionTo(wrong), "");
    Activate();
    EXPECT_EQ(Tip(), index);
}

TEST_F(ObjectionsTest, ADamagedCopyDoesNotStandInForAStoredBlock)
{
    ProduceUpTo(200);
    const CBlock wrong = ProduceBy(masternodes[OutOfTurn()].key, Tip());
    const CBlockIndex* index = Give(wrong);
    EXPECT_NE(Tip(), index);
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
    for (int i = 0; i < 4; ++i) rival = Give(Produce(rival, loop, i == 0 ? 2 * SLOT : SLOT));
    EXPECT_EQ(Tip(), rival);
}

TEST_F(ObjectionsTest, OnlyKeysThatTheChainKnowsEndAnObjection)
{
    SwitchHeights few;
    few.knownSignerBlocks = 21;
    const ScopedHeights scope(few);
    ProduceUpTo(221);
    // By the blocks of one loop, so that they differ.
    std::vector<CKey> known;
    for (const CBlockIndex* index = Tip(); known.size() < 4; index = index->pprev) {
        for (const TestMasternode& mn : masternodes) {
            if (mn.PubKey().GetID() == GetSigner(*index)) known.push_back(mn.key);
        }
    }
    const auto giveOld = [this](const CKey& key, const CBlockIndex* prev) {
        CBlockIndex* index = Give(ProduceBy(key, prev));
        SetMockTime(std::max(GetTime(), index->GetBlockTime() + TURN_SECONDS));
        Activate();
        return index;
    };

    // On the tip one of them is enough.
    CBlockIndex* last = giveOld(NewKey(), Tip());
    EXPECT_EQ(Tip()->nHeight, 221);
    last = giveOld(known[0], last);
    EXPECT_EQ(Tip(), last);

    // Against blocks of this node's own it takes as many as these have, or one for every four.
    CBlockIndex* fork = last;
    for (int i = 0; i < 4; ++i) last = giveOld(known[i], last);
    const CBlockIndex* own = last;
    ASSERT_EQ(Tip(), own);
    last = fork;
    for (int i = 0; i < 11; ++i) last = giveOld(NewKey(), last);
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(Tip(), own);
        last = giveOld(known[i], last);
    }
    EXPECT_EQ(Tip(), last);
}

TEST_F(ObjectionsTest, ASynchronisedNodeGoesBackTwoLoopsAtMost)
{
    ProduceUpTo(200);
    for (const int depth : {MAX_DEPTH + 1, MAX_DEPTH}) {
        CBlockIndex* fork = MutableTip();
        ProduceUpTo(fork->nHeight + depth);
        const CBlockIndex* own = Tip();
        std::vector<int> all(12);
        std::iota(all.begin(), all.end(), 0);
        SetMockTime(GetTime() + 3600);
        const CBlockIndex* rival = GiveBranch(fork, depth + 1, all, 2 * SLOT);
        EXPECT_EQ(Tip(), depth > MAX_DEPTH ? own : rival) << depth;
    }
}

TEST_F(ObjectionsTest, TheOwnerHearsHowToFollowANetworkThatHasLeftHisChain)
{
    ProduceUpTo(200);
    std::vector<int> all(12);
    std::iota(all.begin(), all.end(), 0);
    const auto leaveBehind = [&](CBlockIndex* fork, const CBlockIndex* own) {
        const CBlockIndex* rival =
            GiveBranch(fork, own->nHeight - fork->nHeight + 1, all, SLOT + 1);
        EXPECT_EQ(Tip(), own);
        EXPECT_THAT(GetWarnings("gui"),
                    testing::HasSubstr("after block " + std::to_string(fork->nHeight)));
        EXPECT_EQ(GetWarnings("rpc"), "") << "safe mode would keep him from his coins";
        EXPECT_TRUE(IsLeftBehind());
        return rival;
    };
    CBlockIndex* fork = MutableTip();
    ProduceUpTo(fork->nHeight + MAX_DEPTH + 1);
    const CBlockIndex* rival = leaveBehind(fork, Tip());
    EXPECT_THAT(GetWarnings("gui"), testing::HasSubstr("Restart"));
    ForgetObjections();
    SetSyncStage(MASTERNODE_SYNC_INITIAL);
    Activate();
    EXPECT_EQ(Tip(), rival);
    EXPECT_EQ(GetWarnings("gui"), "");
    EXPECT_FALSE(IsLeftBehind());

    fork = MutableTip();
    rival = leaveBehind(fork, GiveBranch(fork, 101, all));
    CBlockIndex* left = chainActive.Next(fork);
    EXPECT_THAT(GetWarnings("gui"),
                testing::EndsWith("invalidateblock " + left->GetBlockHash().ToString()));
    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), left));
    Activate();
    EXPECT_EQ(Tip(), rival);
}

// Else anybody could hide the network from its owner.
TEST_F(ObjectionsTest, AStrangersHigherBranchHidesNoNetworkThatHasLeft)
{
    SwitchHeights few;
    few.knownSignerBlocks = 21;
    const ScopedHeights scope(few);
    ProduceUpTo(221);
    std::vector<int> known;
    for (const size_t number : Seated()) known.push_back(int(number));
    CBlockIndex* fork = MutableTip();
    ProduceUpTo(fork->nHeight + MAX_DEPTH + 1);
    const CBlockIndex* own = Tip();
    const auto expectWarning = [&] {
        EXPECT_EQ(Tip(), own);
        EXPECT_TRUE(IsLeftBehind());
        EXPECT_THAT(GetWarnings("gui"), testing::HasSubstr("after block 221"));
    };
    GiveBranch(fork, MAX_DEPTH + 3, known, SLOT + 1);
    expectWarning();
    CBlockIndex* strangers = fork;
    for (int i = 0; i < MAX_DEPTH + 5; ++i) strangers = Give(ProduceBy(NewKey(), strangers));
    expectWarning();
    // Nor does the next block of this node's own chain.
    ProduceUpTo(own->nHeight + 1);
    own = Tip();
    expectWarning();
    // Nor does one that is held back for a while.
    Give(ProduceBy(NewKey(), Tip()));
    expectWarning();
}

TEST_F(ObjectionsTest, WithoutAListAStrangersBlockNeedsThreeByKnownKeysAboveIt)
{
    SwitchHeights few;
    few.knownSignerBlocks = 30;
    const ScopedHeights scope(few);
    ProduceUpTo(230);
    SetSyncStage(MASTERNODE_SYNC_LIST);
    const CBlockIndex* tip = Tip();
    const int known = NumberOf(GetCurrentLoop().producers[0]);
    CBlockIndex* last = Give(ProduceBy(NewKey(), tip));
    for (int i = 0; i < 3; ++i) {
        last = Give(ProduceBy(NewKey(), last));
        EXPECT_EQ(Tip(), tip);
        last = Give(ProduceBy(masternodes[known].key, last));
    }
    EXPECT_EQ(Tip()->nHeight, last->nHeight - 4) << "the later strangers have fewer above them";

    // A network whose masternodes all have new keys is followed in the end.
    tip = Tip();
    CBlockIndex* next = Give(ProduceBy(NewKey(), tip, 2 * SLOT));
    for (int i = 1; i < 30; ++i) {
        EXPECT_EQ(Tip(), tip);
        next = Give(ProduceBy(NewKey(), next));
    }
    next = Give(ProduceBy(NewKey(), next));
    EXPECT_GT(Tip()->nHeight, tip->nHeight);
}

TEST_F(ObjectionsTest, SignersOfAnImportDoNotStayInMemory)
{
    const CBlock block = ProduceBy(masternodes[0].key, Tip());
    std::deque<CBlockIndex> imported(10000);
    for (CBlockIndex& index : imported) {
        index.nHeight = 1'000'000;
        NoteSigner(block, index);
    }
    EXPECT_TRUE(GetSigner(imported.front()).IsNull()) << "neither there nor on the disk";
    EXPECT_EQ(GetSigner(imported.back()), GetSigner(block));
    ForgetSigners();
}

TEST_F(ObjectionsTest, WithoutAListOneMasternodeLeadsNobodyAwayFromTheNetwork)
{
    ProduceUpTo(200);
    CBlockIndex* fork = MutableTip();
    ProduceUpTo(210);
    const CBlockIndex* own = Tip();
    SetMockTime(own->GetBlockTime() + 120);
    SetSyncStage(MASTERNODE_SYNC_LIST);
    const CBlockIndex* privateChain = GiveBranch(fork, 12, {3});
    EXPECT_EQ(Tip(), own);
    // The first loop comes later than the list.
    ForgetLoops();
    SetSyncStage(MASTERNODE_SYNC_FINISHED);
    Activate();
    EXPECT_EQ(Tip(), own);

    SetSyncStage(MASTERNODE_SYNC_LIST);
    const CBlockIndex* sound = GiveBranch(fork, 11, {3, 4, 5}, SLOT + 1);
    EXPECT_EQ(Tip(), sound);

    // Nobody else goes on.
    SetMockTime(sound->GetBlockTime() + 3600);
    Activate();
    EXPECT_EQ(Tip(), privateChain);
}

TEST_F(ObjectionsTest, AMissingPaymentIsHeldBackUntilTheVotesChangeOrFifteenMinutesPass)
{
    ProduceUpTo(200);
    const ScopedSpork enforcement(SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT, 0);
    auto vote = [voter = 0u](int height, const CScript& payee, int votes) mutable {
        while (votes-- > 0) {
            CMasternodePaymentVote vote(COutPoint(uint256S("ab"), ++voter), height, payee);
            vote.vchSig.assign(65, 1);
            ASSERT_TRUE(mnpayments.AddPaymentVote(vote));
        }
    };
    const CBlockIndex* tip = Tip();
    vote(201, masternodes[0].Payee(), 6);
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
    vote(202, masternodes[0].Payee(), 6);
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
    const CBlockIndex* index = Give(wrong);
    EXPECT_EQ(Tip(), tip);
    sporkManager.ExecuteSpork(SPORK_12_RECONSIDER_BLOCKS, 1);
    EXPECT_EQ(Tip(), index);
    Give(ProduceBy(masternodes[OutOfTurn()].key, index));
    EXPECT_EQ(Tip(), index);
}
