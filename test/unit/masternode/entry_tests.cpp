#include "masternode/entry.h"

#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "crypto/hash.h"
#include "listfixture.h"
#include "primitives/payload_class.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/sporks.h"
#include "util/endian.h"
#include "util/strencodings.h"
#include "validation/activate.h"
#include "validation/disk/flush.h"
#include "validation/globals.h"
#include "validation/reach.h"

namespace
{
using EntryTest = ListTest;

CTxOut WithPayload(CTxOut out, uint32_t payloadClass)
{
    out.vReserve.resize(PAYLOAD_HEADER_BYTES);
    WriteLE(out.vReserve.data() + PAYLOAD_HEADER_BYTES - sizeof(payloadClass), payloadClass);
    return out;
}

TEST_F(EntryTest, CollateralIsAThousandPlainCoinsLockedIntoTheSixthMonth)
{
    const TestMasternode& mn = masternodes.Make();
    const CTxOut good = masternodes.Collateral(mn);
    constexpr int FIVE_MONTHS = 5 * 86400;
    const std::pair<CTxOut, CMasternode::CollateralStatus> cases[] = {
        {good, CMasternode::COLLATERAL_OK},
        {WithPayload(good, PAYLOAD_COIN_REMARK), CMasternode::COLLATERAL_OK},
        {WithPayload(good, PAYLOAD_ADD_ISSUE), CMasternode::COLLATERAL_UTXO_MISSING},
        {{1000 * COIN - 1, mn.Payee(), good.nUnlockedHeight}, CMasternode::COLLATERAL_WRONG_AMOUNT},
        {{1000 * COIN, mn.Payee(), 0}, CMasternode::COLLATERAL_LOCK_TOO_SHORT},
        {{1000 * COIN, mn.Payee(), 3 + FIVE_MONTHS}, CMasternode::COLLATERAL_LOCK_TOO_SHORT},
        {{1000 * COIN, mn.Payee(), 4 + FIVE_MONTHS}, CMasternode::COLLATERAL_OK},
    };
    for (const auto& [out, status] : cases) {
        masternodes.SetCollateral(mn, out, 3);
        int height = -1;
        EXPECT_EQ(CMasternode::CheckCollateral(mn.outpoint, height), status) << out.ToString();
        EXPECT_EQ(height, status == CMasternode::COLLATERAL_OK ? 3 : -1);
    }
    EXPECT_EQ(CMasternode::CheckCollateral({mn.outpoint.hash, 7}),
              CMasternode::COLLATERAL_UTXO_MISSING);

    // Strangers name any coin, and its payment may be a large one.
    for (const CAmount value : {1000 * COIN, COIN}) {
        masternodes.SetCollateral(mn, {value, mn.Payee(), good.nUnlockedHeight}, 3);
        FlushStateToDisk();
        CMasternode::CheckCollateral(mn.outpoint);
        EXPECT_EQ(pcoinsTip->HaveCoinsInCache(mn.outpoint.hash), value == 1000 * COIN);
    }
}

TEST_F(EntryTest, StateFollowsTheAgeOfTheLastPing)
{
    const TestMasternode& young = masternodes.Make();
    ASSERT_TRUE(masternodes.Announce(young.Broadcast(-599)));
    EXPECT_EQ(Checked(young), "PRE_ENABLED");

    const TestMasternode& mn = masternodes.Add();
    const int64_t start = GetTime();
    for (const auto& [age, state] : {std::pair{3899, "ENABLED"},
                                     {3900, "EXPIRED"},
                                     {10799, "EXPIRED"},
                                     {10800, "NEW_START_REQUIRED"}}) {
        SetMockTime(start + age);
        EXPECT_EQ(Checked(mn), state) << age;
    }
    EXPECT_EQ(CMasternode::StateToString(8), "UNKNOWN");
}

TEST_F(EntryTest, NobodyExpiresOrRecoversWhileTheListIsStillArriving)
{
    const TestMasternode& expired = masternodes.Add();
    const TestMasternode& enabled = masternodes.Add();
    PassTime(4000);
    ASSERT_EQ(Checked(expired), "EXPIRED");
    PassTime(20000);
    SetSyncStage(MASTERNODE_SYNC_LIST);
    EXPECT_EQ(Checked(expired), "EXPIRED");
    EXPECT_EQ(Checked(enabled), "ENABLED");
}

TEST_F(EntryTest, SilenceProvesNothingUntilTwoPingsAfterAnAbsence)
{
    const TestMasternode &alive = masternodes.Add(), &silent = masternodes.Add();
    mnodeman.NoteContact(true);
    PassTime(4 * 3600);
    mnodeman.NoteContact(false);
    EXPECT_EQ(Checked(alive), "EXPIRED");

    // That peer may have been cut off as well.
    mnodeman.NoteContact(true);
    PassTime(MN_RETURN_SECONDS);
    EXPECT_EQ(Checked(alive), "EXPIRED");

    peer.Send("mnp", alive.Ping());
    EXPECT_EQ(alive.Entry().GetStatus(), "ENABLED");
    mnodeman.NoteContact(true);
    PassTime(MN_RETURN_SECONDS - 1);
    EXPECT_EQ(Checked(silent), "EXPIRED");
    PassTime(1);
    EXPECT_EQ(Checked(silent), "NEW_START_REQUIRED");
}

TEST_F(EntryTest, UnforcedChecksAreFiveSecondsApart)
{
    const TestMasternode& mn = masternodes.Add();
    PassTime(1000);
    mnodeman.Check();
    masternodes.Spend(mn);
    PassTime(4);
    mnodeman.Check();
    EXPECT_EQ(mn.Entry().GetStatus(), "ENABLED");
    PassTime(1);
    mnodeman.Check();
    EXPECT_EQ(mn.Entry().GetStatus(), "OUTPOINT_SPENT");
}

// On another branch it may be unspent, and all nodes must have the same list by then.
TEST_F(EntryTest, ASpentOneStaysWithoutASayAndAReorganisationGivesItBack)
{
    TestMasternode& mn = masternodes.Make();
    std::set<CKeyID> ids;
    chain.keys.GetKeys(ids);
    ASSERT_TRUE(chain.keys.GetKey(*ids.begin(), mn.collateralKey));
    const CTransaction spend = masternodes.TakeBack(mn);
    CBlockIndex* const block = chain.Mine(1, {spend});
    ASSERT_TRUE(masternodes.Announce(mn.Broadcast())) << "a node that comes later";
    mnodeman.CheckAndRemove(masternodes.connman);
    EXPECT_EQ(mn.Entry().GetStatus(), "OUTPOINT_SPENT");
    EXPECT_FALSE(mnodeman.Has(mn.outpoint));
    int rank;
    EXPECT_FALSE(mnodeman.GetMasternodeRank(mn.outpoint, rank));

    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), block));
    EXPECT_EQ(Checked(mn), "PRE_ENABLED");
    ASSERT_TRUE(ReconsiderBlock(state, block));
    ASSERT_TRUE(ActivateBestChain(state, Params()));
    chain.Mine(MAX_BRANCH_DEPTH - 1);
    mnodeman.CheckAndRemove(masternodes.connman);
    EXPECT_EQ(mn.Entry().GetStatus(), "OUTPOINT_SPENT");
    chain.Mine();
    mnodeman.CheckAndRemove(masternodes.connman);
    EXPECT_EQ(mnodeman.size(), 0);
}

// Where the exact rules begin later, a lock that ended too early counts no more. A masternode that
// was listed by then must not stay, since new nodes would not list it.
TEST_F(EntryTest, WhoseCollateralCountsNoMoreLeaves)
{
    const TestMasternode& mn = masternodes.Add();
    CTxOut shortLock = masternodes.Collateral(mn);
    shortLock.nUnlockedHeight = 16130;
    masternodes.SetCollateral(mn, shortLock);
    chain.Mine();
    EXPECT_EQ(Checked(mn), "OUTPOINT_SPENT");
}

TEST_F(EntryTest, BanLastsAsManyBlocksAsTheListIsLong)
{
    const TestMasternode& mn = masternodes.Add();
    masternodes.Add();
    masternodes.Add();
    ASSERT_TRUE(mnodeman.PoSeBan(mn.outpoint));
    EXPECT_TRUE(masternodes.Announce(mn.Broadcast(-1)));
    EXPECT_EQ(Checked(mn), "POSE_BAN") << "nor does one before the next check prevent it";
    chain.Mine(2);
    EXPECT_EQ(Checked(mn), "POSE_BAN");
    PassTime(30);
    EXPECT_TRUE(masternodes.Announce(mn.Broadcast()));
    EXPECT_EQ(Checked(mn), "POSE_BAN") << "a new start ends no ban";
    chain.Mine();
    EXPECT_EQ(Checked(mn), "PRE_ENABLED");
    EXPECT_EQ(mn.Entry().nPoSeScore, 0);
}

TEST_F(EntryTest, WatchdogBitesOnlyWhenTheSporkAsksAndSomebodyFeedsIt)
{
    ScopedSpork required(SPORK_14_REQUIRE_SENTINEL_FLAG, 0);
    const TestMasternode& silent = masternodes.Add();
    const TestMasternode& other = masternodes.Add();
    PassTime(7200 - 600);
    peer.Send("mnp", silent.Ping());
    mnodeman.UpdateWatchdogVoteTime(other.outpoint);
    EXPECT_EQ(Checked(silent), "ENABLED");
    PassTime(1);
    EXPECT_EQ(Checked(silent), "WATCHDOG_EXPIRED");
    required.Set(ScopedSpork::OFF);
    EXPECT_EQ(Checked(silent), "ENABLED");
    required.Set(0);
    PassTime(7199);
    EXPECT_TRUE(mnodeman.IsWatchdogActive());
    PassTime(1);
    EXPECT_EQ(Checked(silent), "EXPIRED");
}

TEST_F(EntryTest, OldProtocolNeedsAnUpdateByTheSporkOrWhenItIsOurs)
{
    TestMasternode& mn = masternodes.Add();
    const auto makeOld = [](CMasternode& entry) { entry.nProtocolVersion = 70209; };
    mn.Edit(makeOld);
    EXPECT_EQ(Checked(mn), "ENABLED");
    {
        const ScopedSpork on(SPORK_10_MASTERNODE_PAY_UPDATED_NODES, 0);
        EXPECT_EQ(Checked(mn), "UPDATE_REQUIRED");
        EXPECT_EQ(mnodeman.CountMasternodes(), 0);
        EXPECT_EQ(mnodeman.CountMasternodes(0), 1);
    }
    TestMasternode& ours = masternodes.Add();
    masternodes.RunAs(ours, masternodes.connman);
    ours.Edit(makeOld);
    EXPECT_EQ(Checked(ours), "UPDATE_REQUIRED");
}

TEST_F(EntryTest, ExtremeTimesCountAsVeryOld)
{
    const TestMasternode& mn = masternodes.Add();
    mn.Edit([](CMasternode& entry) { entry.sigTime = INT64_MIN; });
    EXPECT_EQ(Checked(mn), "ENABLED");
    EXPECT_FALSE(mn.Entry().IsBroadcastedWithin(300));
    mn.Edit([](CMasternode& entry) { entry.lastPing.sigTime = INT64_MIN; });
    EXPECT_EQ(Checked(mn), "NEW_START_REQUIRED");
}

// The expected values were computed apart from this program.
TEST_F(EntryTest, ScoresUnderBothRules)
{
    CMasternode mn;
    mn.vin = CTxIn(COutPoint(uint256S(std::string(62, '1') + "ff"), 2));
    mn.collateralConfBlockHash = uint256S("22");
    const uint256 block = uint256S("33");
    EXPECT_EQ(mn.CalculateScore(block).GetHex(),
              "6de25176c70b1a21fd02f2ebb9499f1f1f093e9ce3696df438c9cb8f1477bf6c");
    fVIP0001WasLockedIn = true;
    EXPECT_EQ(mn.CalculateScore(block).GetHex(),
              "e1bc25af4003ff407d2cdeb8663e06a0beb7db2a835fcafdc5caa81a66a6c268");
    fVIP0001WasLockedIn = false;
}

TEST_F(EntryTest, MessagesHaveTheFormAndTextsThatPeersExpect)
{
    CMasternodePing ping;
    ping.vin = CTxIn(COutPoint(uint256S("01"), 2));
    ping.blockHash = uint256S("03");
    ping.sigTime = -4;
    ping.vchSig = {5};
    ping.fSentinelCurrent = true;
    ping.nPingSentinelVersion = 6;
    const std::string zeros(62, '0');
    EXPECT_EQ(ping.GetSignedText(),
              "CTxIn(COutPoint(" + zeros + "01, 2), scriptSig=)" + zeros + "03-4");

    const TestMasternode& mn = masternodes.Make();
    CMasternodeBroadcast mnb(Address("1.2.3.4:258"), ping.vin.prevout, mn.collateralKey.GetPubKey(),
                             mn.PubKey(), 70210);
    mnb.sigTime = 7;
    mnb.vchSig = {8};
    mnb.lastPing = ping;
    EXPECT_EQ(mnb.GetSignedText(), "1.2.3.4:2587" + mnb.pubKeyCollateralAddress.GetID().ToString() +
                                       mn.PubKey().GetID().ToString() + "70210");

    const auto hex = [](const auto& bytes) { return HexStr(bytes.begin(), bytes.end()); };
    const std::string input = "01" + zeros + "0200000000ffffffff";
    const std::string shortForm = input + "00000000000000000000ffff010203040102" + "21" +
                                  hex(mnb.pubKeyCollateralAddress) + "21" + hex(mn.PubKey()) +
                                  "0108" + "0700000000000000" + "42120100" + input + "03" + zeros +
                                  "fcffffffffffffff" + "0105";
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << mnb;
    EXPECT_EQ(hex(stream), shortForm + "0106000000");

    const auto bytes = ParseHex(shortForm);
    CDataStream old(SER_NETWORK, PROTOCOL_VERSION);
    old.write(bytes.data(), bytes.size());
    old >> mnb;
    EXPECT_FALSE(mnb.lastPing.fSentinelCurrent);
    EXPECT_EQ(mnb.lastPing.nPingSentinelVersion, 0x010001u);

    const auto hashed =
        ParseHex(input + "21" + hex(mnb.pubKeyCollateralAddress) + "0700000000000000");
    EXPECT_EQ(mnb.GetHash(), Hash(hashed.begin(), hashed.end()));
    const auto hashedPing = ParseHex(input + "fcffffffffffffff");
    EXPECT_EQ(ping.GetHash(), Hash(hashedPing.begin(), hashedPing.end()));
}
}  // namespace
