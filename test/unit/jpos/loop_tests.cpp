// Whom a selection seats, and when one is made.
#include "support/producers.h"
#include "support/sporks.h"

using testing::Each;
using testing::Ge;
using testing::IsEmpty;
using testing::IsSubsetOf;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace
{
bool Reselect(int64_t tipAge)
{
    LOCK(cs_main);
    SetMockTime(chainActive.Tip()->GetBlockTime() + tipAge);
    return ReselectIfDue();
}
}  // namespace

TEST_F(LoopTest, OnlyWhoWasPaidLatelyAndHasAnOldCollateralIsSeated)
{
    constexpr int HEIGHT = 198;
    Pay(masternodes[0], HEIGHT - g_nCanSelectMasternodeHeight);
    Pay(masternodes[1], HEIGHT - g_nCanSelectMasternodeHeight + 1);
    const int youngest = HEIGHT - g_nMasternodeCanBeSelectedTime / SLOT - 1;
    masternodes.SetCollateral(masternodes[2], masternodes.Collateral(masternodes[2]), youngest + 1);
    masternodes.SetCollateral(masternodes[3], masternodes.Collateral(masternodes[3]), youngest);
    masternodes.SetCollateral(masternodes[4], CTxOut(999 * COIN, masternodes[4].Payee()));
    gAllPayeeInfoMap.erase(masternodes[5].collateralKey.GetPubKey().GetID().ToString());
    // The state is not looked at.
    masternodes[6].Edit([](CMasternode& mn) { mn.nState = CMasternode::MASTERNODE_EXPIRED; });
    // Of two with one collateral key the greater outpoint counts.
    const size_t kept = masternodes[7].outpoint < masternodes[8].outpoint ? 8 : 7;
    const CMasternode seventh = masternodes[7].Entry();
    masternodes[8].Edit([&](CMasternode& mn) {
        mn.pubKeyCollateralAddress = seventh.pubKeyCollateralAddress;
        mn.collateralKeyID = seventh.collateralKeyID;
    });
    chain.Mine();
    EXPECT_THAT(Seated(), UnorderedElementsAre(1, 3, 6, kept, 9, 10, 11));

    // Official masternodes need neither.
    ASSERT_TRUE(Reselect(1800));
    EXPECT_THAT(Seated(), UnorderedElementsAre(0, 1, 2));
}

TEST_F(LoopTest, ALoopLastsUntilTheNextNinthBlock)
{
    ProduceUpTo(198);
    const JposLoop first = GetCurrentLoop();
    EXPECT_THAT(first.producers, SizeIs(9));
    EXPECT_EQ(first.SlotStartMS(0), (Tip()->GetBlockTime() + SLOT) * 1000);
    ProduceUpTo(206);
    EXPECT_EQ(GetCurrentLoop(), first);
    ProduceUpTo(207);
    EXPECT_NE(GetCurrentLoop(), first);

    // From here on it starts with an earlier block, which comes to the same.
    ProduceUpTo(225);
    EXPECT_EQ(GetCurrentLoop().nPushForwardTime, 540);
    EXPECT_EQ(GetCurrentLoop().SlotStartMS(0), (Tip()->GetBlockTime() + SLOT) * 1000);
}

TEST_F(LoopTest, TooFewCandidatesLeaveNoLoopAndAnUnfinishedSyncNoJudgement)
{
    ProduceUpTo(206);
    const CBlock last = Produce(Tip(), GetCurrentLoop());
    for (size_t i = 2; i < masternodes.size(); ++i) Pay(masternodes[i], 0);
    ASSERT_TRUE(chain.Submit(last));
    EXPECT_THAT(Seated(), IsEmpty());
    EXPECT_FALSE(chain.Submit(chain.MakeBlock()));
    EXPECT_EQ(chain.RejectReason(), "bad-mnSize");

    for (const TestMasternode& mn : masternodes) Pay(mn, 207);
    ASSERT_TRUE(Reselect(601));
    EXPECT_THAT(Seated(), SizeIs(9));
    SetSyncStage(MASTERNODE_SYNC_LIST);
    ASSERT_TRUE(Reselect(1200));
    EXPECT_THAT(Seated(), IsEmpty());
    EXPECT_EQ(GetCurrentLoop().nResult, g_nSelectMasterNodeReset);
}

TEST_F(LoopTest, EachTimeoutSelectsOnce)
{
    // The first selection is missed, as by a node that was not synchronised then.
    SetSyncStage(MASTERNODE_SYNC_LIST);
    chain.Mine();
    EXPECT_FALSE(Reselect(601));
    SetSyncStage(MASTERNODE_SYNC_FINISHED);

    std::set<std::vector<size_t>> loops;
    for (const auto& [age, due] : {std::pair{600, false},
                                   {601, true},
                                   {1199, false},
                                   {1200, true},
                                   {1799, false},
                                   {1800, true}}) {
        EXPECT_EQ(Reselect(age), due) << age;
        if (due) loops.insert(Seated());
    }
    EXPECT_THAT(loops, SizeIs(3));
    EXPECT_THAT(Seated(), UnorderedElementsAre(0, 1, 2));

    ASSERT_TRUE(chain.Submit(Produce(Tip(), GetCurrentLoop(), 1800)));
    EXPECT_EQ(GetTimeoutCount(), 0);
}

// A network that names none has nobody else after a night without blocks.
TEST_F(LoopTest, WithoutOfficialMasternodesTheOthersGoOnAfterEveryTimeout)
{
    ProduceUpTo(200);
    g_vRegTestOfficialMasternodes.clear();
    SelectParams("regtest");
    ASSERT_TRUE(Reselect(8 * 3600));
    ASSERT_THAT(Seated(), SizeIs(9));
    EXPECT_TRUE(chain.Submit(Produce(Tip(), GetCurrentLoop(), 8 * 3600 + SLOT)));
}

TEST_F(LoopTest, ALoopThatWasSelectedForATimeoutEndsWithIt)
{
    ProduceUpTo(200);
    const JposLoop regular = GetCurrentLoop();
    // The clock runs ahead for a while.
    ASSERT_TRUE(Reselect(1200));
    EXPECT_NE(GetCurrentLoop(), regular);
    EXPECT_FALSE(Reselect(SLOT));
    EXPECT_EQ(GetCurrentLoop(), regular);

    ASSERT_TRUE(Reselect(601));
    ASSERT_TRUE(chain.Submit(Produce(Tip(), GetCurrentLoop(), 630)));
    EXPECT_EQ(GetCurrentLoop(), regular);
}

TEST_F(LoopTest, OnlyARealTimeoutGivesALoopToANodeWithout)
{
    // So it is after a start.
    SetSyncStage(MASTERNODE_SYNC_LIST);
    chain.Mine();
    SetSyncStage(MASTERNODE_SYNC_FINISHED);
    // The clock runs ahead for a while.
    ASSERT_TRUE(Reselect(1200));
    EXPECT_THAT(Seated(), SizeIs(9));
    EXPECT_FALSE(Reselect(SLOT));
    EXPECT_EQ(GetCurrentLoop(), JposLoop());
    // The line was down.
    ASSERT_TRUE(Reselect(610));
    ASSERT_TRUE(chain.Submit(Produce(Tip(), GetCurrentLoop())));
    EXPECT_EQ(GetCurrentLoop(), JposLoop());

    ASSERT_TRUE(Reselect(601));
    const JposLoop rescue = GetCurrentLoop();
    ASSERT_TRUE(chain.Submit(Produce(Tip(), rescue, 630)));
    EXPECT_EQ(GetCurrentLoop(), rescue);
}

TEST_F(LoopTest, TheSporkSeatsOfficialMasternodesFirstFromItsHeightOn)
{
    const ScopedSpork spork(SPORK_6_JPOS_ENABLED, 2082);
    ProduceUpTo(198);
    const JposLoop general = GetCurrentLoop();
    SelectMasterNodeForSpork();
    EXPECT_EQ(GetCurrentLoop(), general);

    ProduceUpTo(207);
    const std::vector<size_t> seated = Seated();
    ASSERT_THAT(seated, SizeIs(9));
    EXPECT_THAT(std::vector(seated.begin(), seated.begin() + 2), IsSubsetOf({0, 1, 2}));
    EXPECT_THAT(std::vector(seated.begin() + 2, seated.end()), Each(Ge(3u)));
}

TEST_F(LoopTest, ANodeSelectsOnlyWithEnoughHistoryAndAfterItsGracePeriod)
{
    g_nLocalStartSavePayeeHeight = 198 - g_nCanSelectMasternodeHeight + 1;
    chain.Mine();
    EXPECT_THAT(Seated(), IsEmpty());

    g_nAllowMasterNodeSyncErrorTime = 9 * SLOT;
    for (const size_t seats : {0, 0, 9}) {
        for (const TestMasternode& mn : masternodes) Pay(mn, chainActive.Height());
        chain.Mine(9);
        EXPECT_THAT(Seated(), SizeIs(seats)) << chainActive.Height();
    }
    g_nAllowMasterNodeSyncErrorTime = 0;
    g_nLocalStartSavePayeeHeight = 0;
}
