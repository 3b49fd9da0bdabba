#include "masternode/list.h"

#include "connections/servicehooks.h"
#include "listfixture.h"
#include "messages/mixinghooks.h"
#include "script/standard.h"
#include "validation/payeehooks.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{
void Load(const std::string& body)
{
    CDataStream stream(SER_DISK, 0);
    stream.write(body.data(), body.size());
    stream >> mnodeman;
}

TEST_F(ListTest, LooksUpByPayeeAndPrefersTheLowestOutpoint)
{
    const TestMasternode& mn = masternodes.Add();
    masternodes.Add();
    CMasternode twin = mn.Entry();
    EXPECT_FALSE(mnodeman.Add(twin));
    twin.vin = CTxIn(COutPoint(uint256(), 0));
    twin.nProtocolVersion = 70208;
    ASSERT_TRUE(mnodeman.Add(twin));

    masternode_info_t info;
    ASSERT_TRUE(mnodeman.GetMasternodeInfo(mn.Payee(), info));
    EXPECT_EQ(info.vin, twin.vin);
    EXPECT_EQ(info.nLastPingTime, GetTime());
    int version = 0;
    EXPECT_TRUE(GetPayeeProtocolVersion(mn.Payee(), version));
    EXPECT_EQ(version, 70208);
    EXPECT_FALSE(
        mnodeman.GetMasternodeInfo(GetScriptForRawPubKey(twin.pubKeyCollateralAddress), info));
    EXPECT_EQ(mnodeman.CountEnabled(70210), 2);
}

TEST_F(ListTest, EachQueueEarnsOneMixingTransaction)
{
    const TestMasternode& mn = masternodes.Add();
    CPubKey key;
    bool allowed = true;
    DisallowMixing(mn.outpoint);
    ASSERT_TRUE(GetMixingPermission(mn.outpoint, key, allowed));
    EXPECT_FALSE(allowed);

    EXPECT_FALSE(mnodeman.AllowMixing(masternodes.Make().outpoint));
    EXPECT_TRUE(mnodeman.AllowMixing(masternodes.Add().outpoint));
    EXPECT_TRUE(mnodeman.AllowMixing(mn.outpoint));
    ASSERT_TRUE(GetMixingPermission(mn.outpoint, key, allowed));
    EXPECT_TRUE(allowed);
    EXPECT_EQ(key, mn.PubKey());
    EXPECT_EQ(mn.Entry().nLastUbq, 2);
}

TEST_F(ListTest, SpentEntryLeavesWithItsBroadcastAndItsRank)
{
    const TestMasternode& mn = masternodes.Add();
    const TestMasternode& other = masternodes.Add();
    const CMasternodeBroadcast mnb(mn.Entry());
    CMasternodeMan::rank_pair_vec_t ranks;
    mnodeman.GetMasternodeRanks(ranks, 1);
    ASSERT_EQ(ranks.size(), 2u);
    masternodes.Spend(mn);

    SetSyncStage(MASTERNODE_SYNC_LIST);
    mnodeman.CheckAndRemove(masternodes.connman);
    EXPECT_TRUE(mnodeman.Has(mn.outpoint));
    SetSyncStage(MASTERNODE_SYNC_MNW);
    mnodeman.CheckAndRemove(masternodes.connman);
    EXPECT_FALSE(mnodeman.Has(mn.outpoint));
    EXPECT_FALSE(Seen(mnb));
    int rank;
    EXPECT_TRUE(mnodeman.GetMasternodeRank(other.outpoint, rank, 1));
    mnodeman.GetMasternodeRanks(ranks, 1);
    EXPECT_EQ(ranks.size(), 1u);
}

// Its transaction is in no block for a moment, and then in another one than before.
TEST_F(ListTest, AnEntryOutlivesAReorganisationBelowItsCollateral)
{
    const TestMasternode& mn = masternodes.Add();
    const uint256 confirmation = mn.Entry().collateralConfBlockHash;
    const CBlockIndex* left = chain.MineOn(chainActive[11], 1);
    masternodes.Spend(mn);
    mn.Edit([&](auto& entry) { entry.collateralConfBlockHash = left->GetBlockHash(); });
    mnodeman.CheckAndRemove(masternodes.connman);
    EXPECT_EQ(mn.Entry().GetStatus(), "OUTPOINT_SPENT");

    masternodes.SetCollateral(mn, masternodes.Collateral(mn));
    EXPECT_EQ(Checked(mn), "ENABLED");
    EXPECT_EQ(mn.Entry().collateralConfBlockHash, confirmation);
}

TEST_F(ListTest, CacheBodyBringsEverythingBack)
{
    EXPECT_EQ(Stored(),
              "\x18"
              "CMasternodeMan-Version-7" +
                  std::string(24, '\0'));

    const TestMasternode& mn = masternodes.Add();
    const uint256 kept = uint256S("01"), dropped = uint256S("02");
    mnodeman.AddGovernanceVote(mn.outpoint, kept);
    mnodeman.AddGovernanceVote(mn.outpoint, dropped);
    mnodeman.RemoveGovernanceObject(dropped);
    mnodeman.AllowMixing(mn.outpoint);
    mnodeman.UbegUpdate(&peer.node, masternodes.connman);
    peer.Send("mnp", mn.Ping(600));
    peer.Send("mnp", masternodes.Make().Ping());
    std::string body = Stored();

    mnodeman.Clear();
    Load(body);
    EXPECT_EQ(Stored(), body);
    EXPECT_EQ(mnodeman.ToString(),
              "Masternodes: 1, peers we asked for Masternode list: 1, entries in Masternode list "
              "we asked for: 1, nUbqCount: 1");
    masternode_info_t info;
    EXPECT_TRUE(mnodeman.GetMasternodeInfo(mn.Payee(), info));

    const std::string half = body.substr(0, body.size() / 2);
    EXPECT_THROW(Load(half), std::ios_base::failure);
    std::string otherVersion = half;
    otherVersion[24] = '6';
    Load(otherVersion);
    EXPECT_EQ(mnodeman.size(), 0);
}

TEST_F(ListTest, LocalAnnouncementReplacesTheOneSeenBefore)
{
    const TestMasternode& mn = masternodes.Make();
    const auto enter = [&](const CMasternodeBroadcast& mnb) {
        return mnodeman.UpdateMasternodeList(mnb, masternodes.connman);
    };
    const CMasternodeBroadcast first = mn.Broadcast();
    EXPECT_EQ(enter(first), "");
    EXPECT_TRUE(Seen(first) && Seen(first.lastPing));
    PassTime(300);
    const CMasternodeBroadcast second = mn.Broadcast();
    EXPECT_EQ(enter(second), "");
    EXPECT_EQ(enter(second), "");
    EXPECT_EQ(mn.Entry().sigTime, second.sigTime);
    EXPECT_TRUE(Seen(second));
    EXPECT_FALSE(Seen(first));

    PassTime(10801);
    mnodeman.CheckAndRemove(masternodes.connman);
    EXPECT_FALSE(Seen(first.lastPing));
}

TEST_F(ListTest, LocalAnnouncementIsEnteredOnlyWhenPeersWouldTakeIt)
{
    const TestMasternode& mn = masternodes.Make();
    const auto enter = [&] {
        return mnodeman.UpdateMasternodeList(mn.Broadcast(), masternodes.connman);
    };
    ASSERT_EQ(enter(), "");
    const int64_t listed = mn.Entry().sigTime;
    PassTime(100);
    EXPECT_EQ(enter(), "The masternode was started just now, try again in 200 seconds");
    PassTime(200);
    const auto redate = [&](int64_t seconds) {
        mn.Edit([&](CMasternode& entry) { entry.sigTime += seconds; });
    };
    redate(1800);  // by a clock that was fast
    EXPECT_EQ(enter(), "The masternode was started just now, try again in 1800 seconds");
    redate(-1800);
    mnodeman.PoSeBan(mn.outpoint);
    EXPECT_EQ(enter(), "The masternode is banned, try again in 150 seconds");
    EXPECT_EQ(mn.Entry().sigTime, listed);
    chain.Mine();
    EXPECT_EQ(enter(), "");
    EXPECT_EQ(mn.Entry().sigTime, GetTime());

    mn.Edit([](CMasternode& entry) { entry.sigTime = entry.lastPing.sigTime += 7200; });
    PassTime(1);  // else it has the same signature, and counts as listed
    EXPECT_EQ(enter(), "") << "peers never took that one";
    EXPECT_EQ(mn.Entry().sigTime, GetTime());
    EXPECT_EQ(mn.Entry().lastPing.sigTime, GetTime());

    PassTime(-5400);  // now the clock is slow
    EXPECT_EQ(enter(), "The masternode was started just now, try again in 5700 seconds");
}

// This node has missed three hours of one masternode's pings.
class RecoveryTest : public ListTest
{
protected:
    RecoveryTest()
    {
        PassTime(10800);
        for (int i = 0; i < 12; ++i) masternodes.Add();
        known.lastPing = lost.Ping();
        mnodeman.CheckAndRemove(masternodes.connman);
        CService address;
        for (std::set<uint256> hashes; PopScheduledMnbRequestConnection(address, hashes);) {
            EXPECT_THAT(hashes, ElementsAre(known.GetHash()));
            asked.push_back(address);
        }
    }

    void Reply(const CService& from, const CMasternodeBroadcast& mnb)
    {
        EXPECT_EQ(StubPeer(masternodes.connman, from).Send("mnb", mnb), 0);
    }
    std::string StateAfter(int seconds)
    {
        PassTime(seconds);
        mnodeman.CheckAndRemove(masternodes.connman);
        return lost.Entry().GetStatus();
    }

    const TestMasternode& lost = masternodes.Add();
    CMasternodeBroadcast known{lost.Entry()};  // as the others have it
    std::vector<CService> asked;
};

TEST_F(RecoveryTest, SixGoodRepliesBringTheEntryBackAfterTheDeadline)
{
    ASSERT_EQ(asked.size(), 10u);
    EXPECT_TRUE(std::ranges::is_sorted(asked));
    EXPECT_FALSE(Seen(known));

    CMasternodeBroadcast forged = known;
    forged.lastPing.sigTime += 1;
    Reply(asked[0], forged);
    for (int i = 1; i <= 6; ++i) Reply(asked[i], known);
    EXPECT_EQ(StateAfter(60), "NEW_START_REQUIRED");
    EXPECT_EQ(StateAfter(1), "ENABLED");
}

TEST_F(RecoveryTest, OnlyOneTimelyNewerReplyOfEachAskedPeerCounts)
{
    for (int i = 0; i < 5; ++i) Reply(asked.at(i), known);
    Reply(asked[0], known);
    Reply(Address("12.0.0.9"), known);
    Reply(asked.at(5), CMasternodeBroadcast(lost.Entry()));
    PassTime(60);
    Reply(asked.at(6), known);
    EXPECT_EQ(StateAfter(1), "NEW_START_REQUIRED");

    // It is not tried again for three hours.
    EXPECT_TRUE(mnodeman.PopScheduledMnbRequestConnection().second.empty());
    EXPECT_TRUE(mnodeman.HasOpenRecoveryRequest(known.GetHash()));
    StateAfter(10800);
    EXPECT_FALSE(mnodeman.HasOpenRecoveryRequest(known.GetHash()));
}

TEST_F(RecoveryTest, AtMostTenStartInOneRun)
{
    StateAfter(10800);
    EXPECT_EQ(std::ranges::count_if(masternodes,
                                    [](const TestMasternode& mn) {
                                        return mnodeman.HasOpenRecoveryRequest(
                                            mn.Entry().GetBroadcastHash());
                                    }),
              1 + 10);
    EXPECT_EQ(mnodeman.PopScheduledMnbRequestConnection().second.size(), 10u);
}
}  // namespace
