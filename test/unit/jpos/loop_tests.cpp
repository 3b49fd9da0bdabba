// Whom a selection seats, and when one is made.
#include "consensus/validation_state.h"
#include "support/producers.h"
#include "support/sporks.h"
#include "validation/loophooks.h"

#include <set>

using testing::Each;
using testing::Ge;
using testing::IsEmpty;
using testing::IsSubsetOf;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace
{
JposLoop GetLoopAt(int64_t tipAge)
{
    LOCK(cs_main);
    SetMockTime(chainActive.Tip()->GetBlockTime() + tipAge);
    return GetCurrentLoop();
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
    // But not one that nobody may select.
    const size_t young = masternodes[9].outpoint < masternodes[10].outpoint ? 10 : 9;
    const size_t old = 19 - young;
    const CMasternode other = masternodes[old].Entry();
    masternodes[young].Edit([&](CMasternode& mn) {
        mn.pubKeyCollateralAddress = other.pubKeyCollateralAddress;
        mn.collateralKeyID = other.collateralKeyID;
    });
    masternodes.SetCollateral(masternodes[young], masternodes.Collateral(masternodes[young]),
                              youngest + 1);
    chain.Mine();
    EXPECT_THAT(Seated(), UnorderedElementsAre(1, 3, 6, kept, old, 11));

    // Official masternodes need neither.
    GetLoopAt(1800);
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
    std::map<std::string, CMasternodePayee_IndexValue> payees;
    std::swap(payees, gAllPayeeInfoMap);
    for (size_t i = 0; i < 2; ++i) Pay(masternodes[i], 206);
    ASSERT_TRUE(chain.Submit(last));
    EXPECT_THAT(Seated(), IsEmpty());
    EXPECT_FALSE(chain.Submit(chain.MakeBlock()));
    EXPECT_EQ(chain.RejectReason(), "bad-mnSize");

    for (const TestMasternode& mn : masternodes) Pay(mn, 207);
    EXPECT_THAT(GetLoopAt(601).producers, SizeIs(9));
    SetSyncStage(MASTERNODE_SYNC_LIST);
    EXPECT_THAT(Seated(), IsEmpty());
    EXPECT_EQ(GetCurrentLoop().nResult, g_nSelectMasterNodeReset);
}

TEST_F(LoopTest, EachTimeoutGivesAnotherLoop)
{
    chain.Mine();
    std::vector<std::vector<size_t>> loops;
    for (const int64_t age : {600, 601, 1199, 1200, 1799, 1800}) {
        GetLoopAt(age);
        loops.push_back(Seated());
    }
    EXPECT_EQ(loops[1], loops[2]);
    EXPECT_EQ(loops[3], loops[4]);
    EXPECT_THAT(std::set(loops.begin(), loops.end()), SizeIs(4));
    EXPECT_THAT(Seated(), UnorderedElementsAre(0, 1, 2));
}

// A network without official masternodes has no other producers after a night without blocks.
TEST_F(LoopTest, WithoutOfficialMasternodesTheOthersGoOnAfterEveryTimeout)
{
    ProduceUpTo(200);
    g_vRegTestOfficialMasternodes.clear();
    SelectParams("regtest");
    ASSERT_THAT(GetLoopAt(8 * 3600).producers, SizeIs(9));
    EXPECT_TRUE(chain.Submit(Produce(Tip(), GetCurrentLoop(), 8 * 3600 + SLOT)));
}

TEST_F(LoopTest, ALoopFollowsFromTheChainAndNotFromWhatTheNodeHasSeen)
{
    ProduceUpTo(200);
    const JposLoop regular = GetCurrentLoop();
    // The clock runs ahead for a while.
    EXPECT_NE(GetLoopAt(1200), regular);
    EXPECT_EQ(GetLoopAt(SLOT), regular);

    // After a real standstill its loop lasts until the next regular one.
    const JposLoop rescue = GetLoopAt(630);
    ASSERT_TRUE(chain.Submit(Produce(Tip(), rescue, 630)));
    for (int height = 201; height < 207; ++height) {
        EXPECT_EQ(GetCurrentLoop(), rescue);
        ForgetLoops();  // as a restart does
        EXPECT_EQ(GetCurrentLoop(), rescue);
        ProduceUpTo(height + 1);
    }
    EXPECT_NE(GetCurrentLoop(), rescue);
}

// Two out of three that come back after a long absence are not enough, and nobody is paid without
// a block.
TEST_F(LoopTest, TheLastPaymentMayBeOldWhereTooFewWerePaidLately)
{
    for (size_t i = 0; i < masternodes.size(); ++i) Pay(masternodes[i], i < 3 ? 198 : 100);
    chain.Mine();
    EXPECT_THAT(Seated(), UnorderedElementsAre(0, 1, 2));
    Pay(masternodes[2], 100);
    ForgetLoops();
    EXPECT_THAT(Seated(), SizeIs(9));
}

// Else its owner could take it back on one of two branches, and they would never agree again.
TEST_F(LoopTest, ASpentCollateralCountsForAnother100Blocks)
{
    ProduceUpTo(206);
    const CBlockIndex* const fork = Tip();
    const JposLoop before = GetCurrentLoop();
    const CBlock rival = Produce(fork, before);
    ASSERT_TRUE(chain.Submit(rival));
    const JposLoop loop = GetCurrentLoop();
    const TestMasternode& mn = masternodes[Seated()[0]];

    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), chainActive.Tip()));
    const CTransaction spend = masternodes.TakeBack(mn);
    const CKey& signer =
        masternodes[NumberOf(before.producers[before.SeatOf(before.SlotAt(fork->nTime + SLOT))])]
            .key;
    ASSERT_TRUE(chain.Submit(ProduceBy(signer, fork, SLOT, {spend}))) << chain.RejectReason();
    ASSERT_EQ(CMasternode::CheckCollateral(mn.outpoint), CMasternode::COLLATERAL_UTXO_MISSING);
    EXPECT_EQ(GetCurrentLoop(), loop);

    const auto isCandidate = [&](int height) {
        LOCK(cs_main);
        const auto entries = GetFullMasternodeData(*chainActive[height]).entries;
        return std::ranges::count(entries, mn.outpoint, &JposCandidate::outpoint) != 0;
    };
    ProduceUpTo(307);
    EXPECT_TRUE(isCandidate(306));
    EXPECT_FALSE(isCandidate(307));
}

// Other nodes may have heard of it a moment sooner.
TEST_F(LoopTest, ANewKeyCountsInTheLoopThatHasBegun)
{
    ProduceUpTo(200);
    TestMasternode& mn = masternodes[Seated()[0]];
    mn.key.MakeNewKey(true);
    SetMockTime(GetTime() + 60);
    ASSERT_TRUE(masternodes.Announce(mn.Broadcast()));
    EXPECT_EQ(GetCurrentLoop().producers[0].GetKeyID(), mn.PubKey().GetID());
}

TEST_F(LoopTest, ATurnTakesTheKeyOfTheNewestAnnouncement)
{
    ProduceUpTo(200);
    const JposLoop loop = GetCurrentLoop();
    const int seat = loop.SeatOf(loop.SlotAt(Tip()->nTime + SLOT));
    TestMasternode& mn = masternodes[NumberOf(loop.producers[seat])];
    const CKey first = mn.key;
    const auto mayProduce = [&](const CKey& key) {
        const CBlock block = ProduceBy(key, Tip());
        LOCK(cs_main);
        return !FindTurnFault(key.GetPubKey().GetID(), block, *Tip());
    };
    const CMasternodeBroadcast older = mn.Broadcast(1);
    mn.key.MakeNewKey(true);
    EXPECT_TRUE(mayProduce(first));
    EXPECT_FALSE(mayProduce(mn.key));
    ASSERT_TRUE(masternodes.Announce(mn.Broadcast(2)));
    EXPECT_FALSE(masternodes.Announce(older));
    EXPECT_FALSE(mayProduce(first));
    EXPECT_TRUE(mayProduce(mn.key));
}

TEST_F(LoopTest, ASlotGivesOneBlock)
{
    ProduceUpTo(200);
    const CBlockIndex* tip = Tip();
    chain.Submit(Produce(tip, GetCurrentLoop(), g_nAdjacentBlockInterval));
    EXPECT_EQ(Tip(), tip);
    EXPECT_EQ(chain.RejectReason(), "bad-index");
    ProduceUpTo(201);
    EXPECT_EQ(Tip()->pprev, tip);
}

// Else the producer of the block that a loop is drawn from could choose among 30 orders.
TEST_F(LoopTest, ASlotHasOneTime)
{
    ProduceUpTo(200);
    const CBlockIndex* tip = Tip();
    for (const int late : {1, SLOT - 1}) {
        chain.Submit(Produce(tip, GetCurrentLoop(), SLOT + late));
        EXPECT_EQ(Tip(), tip);
        EXPECT_EQ(chain.RejectReason(), "bad-time");
    }
    ProduceUpTo(201);
    EXPECT_EQ(Tip()->pprev, tip);
}

TEST_F(LoopTest, EachBranchHasItsOwnLoops)
{
    ProduceUpTo(206);
    const CBlock rival = Produce(Tip(), GetCurrentLoop(), 2 * SLOT);
    ProduceUpTo(207);
    const JposLoop own = GetCurrentLoop();
    chain.Submit(rival);
    CBlockIndex* const tip = chainActive.Tip();
    const CBlockIndex* const other = LookupBlockIndex(rival.GetHash());
    ASSERT_NE(tip, other);
    const auto getLoop = [&] {
        LOCK(cs_main);
        return jposTurns.GetLoop(*other, other->GetBlockTime());
    };
    const JposLoop loop = getLoop();
    EXPECT_NE(loop, own);

    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), tip));
    ASSERT_TRUE(ActivateBestChain(state, Params()));
    ASSERT_EQ(Tip(), other);
    ForgetLoops();
    EXPECT_EQ(getLoop(), loop);
}

TEST_F(LoopTest, StrangersBesideTheTipAndBlocksFarBelowItCauseNoSelection)
{
    SetSyncStage(MASTERNODE_SYNC_LIST);
    chain.Mine(310 - chainActive.Height());
    SetSyncStage(MASTERNODE_SYNC_FINISHED);
    LOCK(cs_main);
    CBlockHeader header;
    header.nTime = Tip()->nTime;
    const CKeyID listed = masternodes[0].PubKey().GetID();
    EXPECT_STREQ(FindTurnFault(CKeyID(), header, *chainActive[300]), "unknown-signer");
    EXPECT_STREQ(FindTurnFault(listed, header, *chainActive[209]), "too-deep");
}

TEST_F(LoopTest, TheSporkSeatsOfficialMasternodesFirstFromItsHeightOn)
{
    const ScopedSpork spork(SPORK_6_JPOS_ENABLED, 2082);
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

    g_nAllowMasterNodeSyncErrorTime = 20 * SLOT;
    chain.Mine(9);
    EXPECT_THAT(Seated(), IsEmpty());
    SetMockTime(GetTime() + 20 * SLOT);
    EXPECT_THAT(Seated(), SizeIs(9));
    g_nAllowMasterNodeSyncErrorTime = 0;
    g_nLocalStartSavePayeeHeight = 0;
}
