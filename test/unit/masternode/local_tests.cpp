#include "masternode/local.h"

#include "connections/local.h"
#include "connections/role.h"
#include "net/netbase.h"
#include "node/maintenance.h"
#include "util/time.h"
#include "validation/payeehooks.h"
#include "voters.h"

#include <gmock/gmock.h>

using testing::EndsWith;
using testing::HasSubstr;

namespace
{
constexpr const char* STARTED = "Masternode successfully started";

class LocalMasternodeTest : public VotersTest
{
protected:
    LocalMasternodeTest() { fListen = true; }
    ~LocalMasternodeTest() override
    {
        fListen = listenedBefore;
        LOCK(cs_mapLocalHost);
        mapLocalHost.clear();
    }

    // Others would not take a loopback address, but here the node must be able to connect to it.
    static void HaveAddress(const CService& address)
    {
        LOCK(cs_mapLocalHost);
        mapLocalHost[address] = {LOCAL_MANUAL, address.GetPort()};
    }

    static void Become(const CKey& key)
    {
        fMasterNode = true;
        activeMasternode.privKeyMasternode = key;
        activeMasternode.pubKeyMasternode = key.GetPubKey();
    }

    const TestMasternode& BecomeListed()
    {
        const TestMasternode& own = masternodes.Add();
        own.Edit([&](CMasternode& entry) { entry.addr = self.address; });
        Become(own.key);
        HaveAddress(self.address);
        return own;
    }

    std::string Pass()
    {
        activeMasternode.ManageState(node.connman);
        return activeMasternode.GetStatus();
    }

    const bool listenedBefore = fListen;
    TestListener self;
};

TEST_F(LocalMasternodeTest, SaysWhyItCannotBeReached)
{
    EXPECT_EQ(Pass(), "Node just started, not yet activated");
    Become(NewKey());
    fListen = false;
    EXPECT_THAT(Pass(), HasSubstr("Not capable masternode: Masternode must accept connections"));
    fListen = true;
    EXPECT_THAT(Pass(), HasSubstr("Will retry when there are some connections available."));
    const auto peer = node.Connect();
    EXPECT_THAT(Pass(), HasSubstr("Please consider using the externalip"));
    HaveAddress(LookupNumeric("127.0.0.1", 5555));
    EXPECT_THAT(Pass(), HasSubstr("Invalid port: 5555 - 5555 is only supported on mainnet."));
    HaveAddress(LookupNumeric("127.0.0.1", 1));
    EXPECT_THAT(Pass(), HasSubstr("Could not connect to 127.0.0.1:1"));
    HaveAddress(self.address);
    EXPECT_THAT(Pass(), HasSubstr("Masternode not in masternode list"));
}

TEST_F(LocalMasternodeTest, StartsOnlyFromAnEntryThatFits)
{
    const TestMasternode& elsewhere = masternodes.Add();
    Become(elsewhere.key);
    HaveAddress(self.address);
    EXPECT_THAT(Pass(), HasSubstr("Its key is listed for " + elsewhere.addr.ToString() +
                                  ", and this node is at " + self.address.ToString()));
    BecomeListed().Edit([](CMasternode& entry) { entry.nProtocolVersion = 70209; });
    EXPECT_THAT(Pass(), HasSubstr("Invalid protocol version"));
    BecomeListed().Edit([](CMasternode& entry) { entry.sigTime += 7200; });
    EXPECT_THAT(Pass(), HasSubstr("not in masternode list")) << "nobody else lists it";
    Become(masternodes.Add().key);
    EXPECT_THAT(Pass(),
                testing::AllOf(HasSubstr("Broadcasted IP doesn't match"),
                               HasSubstr("this node is at " + self.address.ToString() + ". " +
                                         self.address.ToString() + " is listed with another key")));
    BecomeListed();
    SetMockTime(GetTime() + MN_NEW_START_REQUIRED_SECONDS);
    EXPECT_THAT(Pass(), HasSubstr("Masternode in NEW_START_REQUIRED state"));

    COutPoint collateral;
    CKeyID owner;
    EXPECT_FALSE(GetOwnCollateral(collateral, owner));
    const TestMasternode& fitting = BecomeListed();
    EXPECT_EQ(Pass(), STARTED);
    EXPECT_TRUE(GetOwnCollateral(collateral, owner));
    EXPECT_EQ(collateral, fitting.outpoint);

    mnodeman.Clear();
    EXPECT_THAT(Pass(), testing::EndsWith("Masternode not in masternode list"));
    masternodes.Spend(fitting);
    EXPECT_THAT(Pass(), HasSubstr("not in masternode list. Its collateral " +
                                  collateral.ToStringShort() + " is spent"));
}

TEST_F(LocalMasternodeTest, PingsEveryTenMinutesWithWhatTheSentinelSaid)
{
    const TestMasternode& own = BecomeListed();
    const int64_t start = GetTime();
    SetMockTime(start + 599);
    ASSERT_EQ(Pass(), STARTED);
    EXPECT_EQ(own.Entry().lastPing.sigTime, start);

    SetMockTime(start + 600);
    RunMasternodeMaintenance(614, node.connman);
    EXPECT_EQ(own.Entry().lastPing.sigTime, start);
    RunMasternodeMaintenance(615, node.connman);
    EXPECT_EQ(own.Entry().lastPing.sigTime, start + 600);
    EXPECT_TRUE(own.Entry().lastPing.IsSignedBy(activeMasternode.pubKeyMasternode));
    EXPECT_FALSE(own.Entry().lastPing.fSentinelCurrent);
    EXPECT_EQ(own.Entry().lastPing.nPingSentinelVersion, 0u);

    activeMasternode.UpdateSentinelPing(0x010002);
    SetMockTime(start + 1200);
    Pass();
    EXPECT_TRUE(own.Entry().lastPing.fSentinelCurrent);
    EXPECT_EQ(own.Entry().lastPing.nPingSentinelVersion, 0x010002u);

    // The clock is two hours fast for a moment.
    for (const int64_t time : {start + 9000, start + 1800}) {
        SetMockTime(time);
        Pass();
        EXPECT_EQ(own.Entry().lastPing.sigTime, time);
    }
}

TEST_F(LocalMasternodeTest, EntriesOfOthersWithItsKeyChangeNothing)
{
    const TestMasternode& own = BecomeListed();
    TestMasternode* thief;
    do thief = &masternodes.Make();
    while (own.outpoint < thief->outpoint);
    thief->key = own.key;  // whose public half is known to all
    CMasternodeBroadcast borrowed = thief->Broadcast();
    borrowed.lastPing = {};
    EXPECT_FALSE(masternodes.Announce(borrowed));
    ASSERT_TRUE(mnodeman.Add(CMasternode(borrowed)));  // as earlier versions did, and stored it
    EXPECT_EQ(Pass(), STARTED);
    EXPECT_EQ(activeMasternode.GetCollateralOutpoint(), own.outpoint);
}

TEST_F(LocalMasternodeTest, SaysThatItsAddressIsListedWithAnotherKey)
{
    const TestMasternode& own = BecomeListed();
    ASSERT_EQ(Pass(), STARTED);
    own.Edit([](CMasternode& entry) { entry.pubKeyMasternode = NewKey().GetPubKey(); });
    EXPECT_THAT(Pass(), HasSubstr("is listed with another key"));
}

TEST_F(LocalMasternodeTest, SaysThatItsClockIsWrong)
{
    BecomeListed();
    ReadClocks(14);
    EXPECT_EQ(Pass(), STARTED);
    ReadClocks(-45);
    EXPECT_THAT(Pass(), HasSubstr("clock is 45 seconds ahead of"));
}

TEST_F(LocalMasternodeTest, RunsBesideAnotherOneAtItsAddressAndSaysThatItIsBanned)
{
    const TestMasternode& own = BecomeListed();
    const TestMasternode& other = masternodes.Add();
    other.Edit([&](CMasternode& entry) { entry.addr = self.address; });
    ASSERT_EQ(Pass(), STARTED);
    ASSERT_TRUE(mnodeman.PoSeBan(own.outpoint));
    EXPECT_THAT(Pass(), EndsWith("in POSE_BAN state"));
}

TEST_F(LocalMasternodeTest, SaysThatAnotherOneIsPaidAtItsAddress)
{
    const TestMasternode& own = BecomeListed();
    TestMasternode& rival = masternodes.Make();
    rival.collateralKey = own.collateralKey;
    masternodes.SetCollateral(rival, masternodes.Collateral(rival));
    ASSERT_TRUE(masternodes.Announce(rival.Broadcast()));
    EXPECT_THAT(Pass(), HasSubstr("at the same address as that of " + rival.addr.ToString()));
    masternodes.Spend(rival);
    mnodeman.Check();
    EXPECT_EQ(Pass(), STARTED);
}

TEST_F(LocalMasternodeTest, FollowsItsLastAnnouncementToAnotherCollateral)
{
    TestMasternode moved = BecomeListed();
    ASSERT_EQ(Pass(), STARTED);
    const TestMasternode& other = masternodes.Make();
    moved.outpoint = other.outpoint;
    moved.collateralKey = other.collateralKey;
    masternodes.SetCollateral(moved, masternodes.Collateral(moved));
    moved.addr = self.address;
    ASSERT_TRUE(masternodes.Announce(moved.Broadcast()));
    EXPECT_EQ(Pass(), STARTED);
    EXPECT_EQ(activeMasternode.GetCollateralOutpoint(), moved.outpoint);
}

TEST_F(LocalMasternodeTest, SaysThatItNeedsANewStartWhenNobodyHeardItForThreeHours)
{
    AddMasternodes(1);
    const TestMasternode& own = BecomeListed();
    ASSERT_EQ(Pass(), STARTED);
    node.connman.SetNetworkActive(false);
    ASSERT_TRUE(
        WaitUntil([&] { return node.connman.GetNodeCount(CConnman::CONNECTIONS_ALL) == 0; }));
    for (int pass = 0; pass < 21; ++pass) {
        SetMockTime(GetTime() + 600);
        RunMasternodeMaintenance(15, node.connman);
    }
    EXPECT_THAT(activeMasternode.GetStatus(), HasSubstr("NEW_START_REQUIRED"));

    node.connman.SetNetworkActive(true);
    const auto peer = node.Connect();
    RunMasternodeMaintenance(15, node.connman);
    EXPECT_THAT(activeMasternode.GetStatus(), HasSubstr("NEW_START_REQUIRED"));
    ASSERT_TRUE(masternodes.Announce([&] {
        TestMasternode anew = own;
        anew.addr = self.address;
        return anew.Broadcast();
    }()));
    EXPECT_EQ(activeMasternode.GetStatus(), STARTED);
}

TEST_F(LocalMasternodeTest, NamesASecondMachineWithTheSameKey)
{
    TestMasternode own = BecomeListed();
    own.addr = self.address;
    const auto peer = node.Connect();
    ASSERT_EQ(Pass(), STARTED);
    SetMockTime(GetTime() + 600);
    mnodeman.SetMasternodeLastPing(own.outpoint, own.Ping());
    EXPECT_THAT(Pass(), HasSubstr("another machine runs with the same masternodeprivkey"));
    SetMockTime(GetTime() + 600);
    EXPECT_EQ(Pass(), STARTED);
    // The wallet that starts it anew has the key too.
    SetMockTime(GetTime() + 300);
    ASSERT_TRUE(masternodes.Announce(own.Broadcast()));
    EXPECT_EQ(Pass(), STARTED);
}

TEST_F(LocalMasternodeTest, ItsPingsFromBeforeARestartAreItsOwnThoughItsClockWasFast)
{
    BecomeListed();
    const auto peer = node.Connect();
    const int64_t start = GetTime();
    SetMockTime(start + 610);
    ASSERT_EQ(Pass(), STARTED);
    activeMasternode.Clear();
    SetMockTime(start + 600);
    EXPECT_EQ(Pass(), STARTED);
}

TEST_F(LocalMasternodeTest, SaysThatItIsCutOffThoughANeighbourHearsIt)
{
    BecomeListed();
    AddMasternodes(3);
    const auto neighbour = node.Connect();
    RunMasternodeMaintenance(15, node.connman);
    for (int pass = 0; pass < 7; ++pass) {
        EXPECT_EQ(activeMasternode.GetStatus(), STARTED);
        SetMockTime(GetTime() + 600);
        RunMasternodeMaintenance(15, node.connman);
    }
    EXPECT_THAT(activeMasternode.GetStatus(), HasSubstr("seems to be cut off"));
}

TEST_F(LocalMasternodeTest, SaysThatItNeedsANewStartWhenItsPeersDoNotTakeItsPings)
{
    RegisterMasternodeListHandlers();
    TestMasternode own = BecomeListed();
    own.addr = self.address;
    ASSERT_EQ(Pass(), STARTED);
    TestListener other;
    ASSERT_TRUE(node.connman.ConnectNode(CAddress(other.address, NODE_NETWORK), nullptr, true));
    const auto chosen = other.Accept();
    chosen->Handshake();
    const auto stranger = node.Connect();

    const auto ping = [&] {
        SetMockTime(GetTime() + 600);
        Pass();
    };
    const auto ask = [&](TestPeer& peer) {
        peer.Send("ubeg", CTxIn(own.outpoint));
        peer.Sync();
        return activeMasternode.GetStatus();
    };
    // It may have started only just, and gets the entry now.
    ping();
    EXPECT_EQ(ask(*chosen), STARTED);
    EXPECT_EQ(ask(*chosen), STARTED);
    ping();
    EXPECT_EQ(activeMasternode.GetStatus(), STARTED);
    EXPECT_EQ(ask(*stranger), STARTED);
    ping();
    EXPECT_EQ(ask(*stranger), STARTED);
    EXPECT_EQ(ask(*chosen), STARTED);
    ping();
    EXPECT_THAT(ask(*chosen), HasSubstr("do not take its pings"));
    ASSERT_TRUE(masternodes.Announce(own.Broadcast()));
    EXPECT_EQ(activeMasternode.GetStatus(), STARTED);
}

TEST_F(LocalMasternodeTest, VotesTenBlocksAheadWhenItIsAmongTheBestTen)
{
    AddMasternodes(19);
    const COutPoint own = BecomeListed().outpoint;
    ASSERT_EQ(Pass(), STARTED);
    for (int height = TIP + 11; height < TIP + 40; ++height) {
        Mine(1);
        int rank = 0;
        ASSERT_TRUE(mnodeman.GetMasternodeRank(own, rank, height - PAYMENT_SCORE_DEPTH));
        const auto votes = mnpayments.GetVotes(height);
        ASSERT_EQ(votes.size(), rank <= 10 ? 1u : 0u);
        if (votes.empty()) continue;
        int points;
        EXPECT_TRUE(votes[0].CheckSignature(activeMasternode.pubKeyMasternode, points));
        masternode_info_t payee;
        EXPECT_TRUE(mnodeman.GetMasternodeInfo(votes[0].payee, payee));
    }
}
}  // namespace
