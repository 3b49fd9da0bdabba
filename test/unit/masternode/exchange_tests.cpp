#include "connections/role.h"
#include "consensus/chainparams.h"
#include "listfixture.h"
#include "messages/itemrequests.h"
#include "net/timedata.h"
#include "support/testpeer.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{
using PingTest = ListTest;
using ExchangeTest = ListTest;

TEST_F(PingTest, IsTakenAfterNineMinutesForARecentBlock)
{
    const TestMasternode& mn = masternodes.Add();
    const auto taken = [&](const CMasternodePing& ping) {
        EXPECT_EQ(peer.Send("mnp", ping), 0);
        EXPECT_EQ(Seen(ping), mn.Entry().lastPing.vchSig == ping.vchSig);
        return Seen(ping);
    };
    EXPECT_EQ(mn.Ping().blockHash, chainActive.Genesis()->GetBlockHash());
    EXPECT_FALSE(taken(mn.Ping(539)));
    EXPECT_TRUE(taken(mn.Ping(540)));

    const CMasternodePing second = mn.Ping(1200), third = mn.Ping(1800);
    chain.Mine(12);
    EXPECT_TRUE(taken(second));
    chain.Mine();
    EXPECT_FALSE(taken(third));
    EXPECT_TRUE(taken(mn.Ping(3600)));
    EXPECT_FALSE(peer.Got("ubeg"));
}

TEST_F(PingTest, ForgeriesChangeNothingAndTheTrueOneStillPasses)
{
    const TestMasternode& mn = masternodes.Add();
    const TestMasternode& thief = masternodes.Make();
    PassTime(600);
    CMasternodePing ping = mn.Ping();
    ping.fSentinelCurrent = true;
    const int64_t lastTime = mn.Entry().lastPing.sigTime;

    CMasternodePing forged = ping;
    forged.blockHash = uint256S("01");
    EXPECT_EQ(peer.Send("mnp", forged), 0);
    forged = ping;
    thief.Sign(forged);
    EXPECT_EQ(peer.Send("mnp", forged), 0) << "it may be a new key";
    EXPECT_TRUE(peer.Got("ubeg"));
    forged.vchSig.assign(65, 0);
    EXPECT_EQ(peer.Send("mnp", forged), 33);
    EXPECT_EQ(peer.Send("mnp", mn.Ping(3601)), 0);
    EXPECT_EQ(mn.Entry().lastPing.sigTime, lastTime);
    EXPECT_FALSE(mnodeman.IsWatchdogActive());

    EXPECT_EQ(peer.Send("mnp", ping), 0);
    EXPECT_EQ(mn.Entry().lastPing.sigTime, ping.sigTime);
    EXPECT_EQ(mn.Entry().nTimeLastWatchdogVote, ping.sigTime);
    EXPECT_TRUE(mnodeman.IsWatchdogActive());
}

// Those that come with the list are old, and would make a right clock seem fast.
TEST_F(PingTest, TellsTheTimeUntilTheNextBlock)
{
    ReadClocks(0);
    while (masternodes.size() < 9) masternodes.Add();
    for (const bool isOld : {true, false}) {
        PassTime(1201);
        std::vector<CMasternodePing> pings;
        for (const TestMasternode& mn : masternodes) pings.push_back(mn.Ping(-300));
        if (isOld) chain.Mine();
        for (const CMasternodePing& ping : pings) peer.Send("mnp", ping);
        EXPECT_EQ(GetClockLag(), isOld ? 0 : -300);
    }
    ReadClocks(0);
}

TEST_F(PingTest, RevivesAnExpiredEntryButOnlyABroadcastOneThatNeedsANewStart)
{
    const TestMasternode& mn = masternodes.Add();
    PassTime(4000);
    ASSERT_EQ(Checked(mn), "EXPIRED");
    peer.Send("mnp", mn.Ping());
    EXPECT_EQ(mn.Entry().GetStatus(), "ENABLED");

    PassTime(10800);
    ASSERT_EQ(Checked(mn), "NEW_START_REQUIRED");
    peer.Send("mnp", mn.Ping());
    EXPECT_EQ(Checked(mn), "NEW_START_REQUIRED");
    EXPECT_TRUE(peer.Got("ubeg")) << "it may have had one";
    peer.Send("mnb", mn.Broadcast());
    EXPECT_EQ(mn.Entry().GetStatus(), "PRE_ENABLED");
}

TEST_F(ExchangeTest, NothingIsTakenBeforeTheChainIsThereOrInLiteMode)
{
    const CMasternodeBroadcast mnb = masternodes.Make().Broadcast();
    const CInv item(MSG_MASTERNODE_ANNOUNCE, mnb.GetHash());
    itemRequests.Add(peer.node, item);
    SetSyncStage(MASTERNODE_SYNC_WAITING);
    peer.Send("mnb", mnb);
    EXPECT_FALSE(itemRequests.Finish(peer.node.id, item));
    SetSyncStage(MASTERNODE_SYNC_LIST);
    fLiteMode = true;
    peer.Send("mnb", mnb);
    fLiteMode = false;
    EXPECT_EQ(mnodeman.size(), 0);

    peer.Send("mnb", mnb);
    EXPECT_EQ(mnodeman.size(), 1);
    peer.Send("ubeg", CTxIn());
    EXPECT_FALSE(peer.Got("ssc"));
}

TEST_F(ExchangeTest, UnknownMasternodeIsAskedForEveryMinute)
{
    const TestMasternode& mn = masternodes.Make();
    const auto asks = [&](StubPeer& sender) {
        sender.Send("mnp", mn.Ping());
        return sender.Got("ubeg");
    };
    EXPECT_TRUE(asks(peer));
    PassTime(59);
    EXPECT_FALSE(asks(peer));
    StubPeer other(masternodes.connman, Address("12.0.0.2"));
    EXPECT_TRUE(asks(other));
    PassTime(1);
    EXPECT_TRUE(asks(peer));

    PassTime(61);
    mnodeman.CheckAndRemove(masternodes.connman);
    EXPECT_THAT(mnodeman.ToString(), HasSubstr("entries in Masternode list we asked for: 0,"));
}

TEST_F(ExchangeTest, AFloodOfMissingMasternodesIsForgotten)
{
    for (uint32_t n = 0; n < 60000; ++n) {
        mnodeman.AskForMN(&peer.node, COutPoint(uint256S("01"), n), masternodes.connman);
    }
    const std::string text = mnodeman.ToString();
    const std::string label = "we asked for: ";
    EXPECT_LE(std::stoi(text.substr(text.find(label) + label.size())), 50000) << text;
}

TEST_F(ExchangeTest, ADoubtedEntryIsFetchedAgain)
{
    TestMasternode& mn = masternodes.Add();
    const CMasternodeBroadcast known = mn.Broadcast(-MN_MIN_PING_SECONDS);
    ASSERT_TRUE(Seen(known));
    PassTime(600);
    mn.key.MakeNewKey(true);
    EXPECT_EQ(peer.Send("mnp", mn.Ping()), 0);
    EXPECT_TRUE(peer.Got("ubeg"));
    EXPECT_FALSE(Seen(known)) << "it may have a rival of the same hash";
    peer.Send("mnb", known);
    EXPECT_TRUE(Seen(known));
}

TEST_F(ExchangeTest, AMissingPingIsNeitherOfferedNorAskedAbout)
{
    const TestMasternode& mn = masternodes.Add();
    mn.Edit([](CMasternode& entry) { entry.lastPing = {}; });
    peer.Send("ubeg", CTxIn(mn.outpoint));
    EXPECT_EQ(peer.TakeInventory(), 1u);
    peer.Send("mnp", CMasternodePing());
    EXPECT_FALSE(peer.Got("ubeg"));
}

TEST_F(ExchangeTest, SingleRequestNamesAnEntryExactly)
{
    const TestMasternode& mn = masternodes.Add();
    masternodes.Add();
    peer.Send("ubeg", CTxIn(mn.outpoint));
    EXPECT_EQ(peer.TakeInventory(), 2u);
    peer.Send("ubeg", CTxIn(mn.outpoint, CScript(), 1));
    peer.Send("ubeg", CTxIn(COutPoint(), CScript(), 1));
    EXPECT_EQ(peer.TakeInventory(), 0u);
    EXPECT_FALSE(peer.Got("ssc"));
}

TEST_F(ExchangeTest, WholeListIsRationedForPublicPeersOfTheMainNetwork)
{
    StubPeer neighbour(masternodes.connman, Address("192.168.0.2"));
    const auto answered = [](StubPeer& asker) {
        EXPECT_EQ(asker.Send("ubeg", CTxIn()), 0);
        return asker.Got("ssc");
    };
    const auto asked = [&](StubPeer& source) {
        mnodeman.UbegUpdate(&source.node, masternodes.connman);
        return source.Got("ubeg");
    };
    EXPECT_TRUE(answered(peer) && answered(peer));

    SelectParams("main");
    EXPECT_TRUE(answered(neighbour) && answered(neighbour));
    EXPECT_TRUE(asked(neighbour) && asked(neighbour));
    EXPECT_TRUE(answered(peer) && asked(peer));
    PassTime(10799);
    EXPECT_FALSE(answered(peer));
    EXPECT_FALSE(asked(peer));
    StubPeer again(masternodes.connman);
    EXPECT_TRUE(answered(again)) << "it may have been restarted";
    PassTime(1);
    EXPECT_TRUE(asked(peer));
    SelectParams("regtest");
}

TEST_F(ExchangeTest, ConnectionsToMasternodesAreClosedOnThePublicNetworks)
{
    const TestListener masternode, other;
    CConnman& connman = masternodes.connman;
    const CNodeRef special = connman.ConnectNode({masternode.address, NODE_NETWORK}, nullptr, true);
    const CNodeRef plain = connman.ConnectNode({other.address, NODE_NETWORK});
    ASSERT_TRUE(special && plain);
    mnodeman.ProcessMasternodeConnections(connman);
    EXPECT_FALSE(special->fDisconnect);
    SelectParams("test");
    mnodeman.ProcessMasternodeConnections(connman);
    SelectParams("regtest");
    EXPECT_TRUE(special->fDisconnect);
    EXPECT_FALSE(plain->fDisconnect);
}

class ConnectedListTest : public testing::Test
{
protected:
    ConnectedListTest() { RegisterMasternodeListHandlers(); }

    // The next item of that type that the peer is told of.
    static CInv Offered(TestPeer& peer, int type)
    {
        for (;;) {
            for (const CInv& inv : peer.Receive<std::vector<CInv>>("inv")) {
                if (inv.type == type) return inv;
            }
        }
    }

    TestNode node;
    TestMasternodes masternodes{node.chain};
};

TEST_F(ConnectedListTest, AnnouncementsAndPingsTravelFromPeerToPeer)
{
    const auto source = node.Connect(), listener = node.Connect({}, true);
    const TestMasternode& mn = masternodes.Make();
    const CMasternodeBroadcast mnb = mn.Broadcast();
    const std::vector<CInv> item{{MSG_MASTERNODE_ANNOUNCE, mnb.GetHash()}};
    source->Send("inv", item);
    EXPECT_EQ(source->Receive<std::vector<CInv>>("getdata").at(0).hash, mnb.GetHash());
    source->Send("mnb", mnb);
    EXPECT_EQ(Offered(*listener, MSG_MASTERNODE_ANNOUNCE).hash, mnb.GetHash());

    const CMasternodePing ping = mn.Ping(600);
    source->Send("mnp", ping);
    listener->Send("getdata", std::vector<CInv>{Offered(*listener, MSG_MASTERNODE_PING)});
    EXPECT_EQ(listener->Receive<CMasternodePing>("mnp").vchSig, ping.vchSig);

    listener->Send("getdata", item);
    const auto served = listener->Receive<CMasternodeBroadcast>("mnb");
    EXPECT_TRUE(served.IsSigned());
    EXPECT_EQ(served.lastPing.sigTime, ping.sigTime);
}

TEST_F(ConnectedListTest, TheRivalOfABroadcastIsFoundByItsPingsAndPassedOn)
{
    TestMasternode& mn = masternodes.Make();
    std::vector<std::pair<CMasternodeBroadcast, TestMasternode>> rivals{{mn.Broadcast(-600), mn}};
    mn.key.MakeNewKey(true);
    rivals.emplace_back(mn.Broadcast(-600), mn);
    if (rivals[0].first.GetSignedText() > rivals[1].first.GetSignedText()) {
        std::swap(rivals[0], rivals[1]);
    }
    ASSERT_TRUE(masternodes.Announce(rivals[0].first));

    const auto source = node.Connect(), listener = node.Connect();
    source->Send("mnp", rivals[1].second.Ping());
    EXPECT_EQ(source->Receive<CTxIn>("ubeg").prevout, mn.outpoint);
    const std::vector<CInv> item{{MSG_MASTERNODE_ANNOUNCE, rivals[1].first.GetHash()}};
    source->Send("inv", item);
    EXPECT_EQ(source->Receive<std::vector<CInv>>("getdata"), item);
    PassTime(30);
    source->Send("mnb", rivals[1].first);
    EXPECT_EQ(listener->Receive<CMasternodeBroadcast>("mnb").pubKeyMasternode,
              rivals[1].second.PubKey());
    EXPECT_EQ(mn.Entry().pubKeyMasternode, rivals[1].second.PubKey());
    EXPECT_EQ(node.ScoreOf(*source), 0);
}

// Recoveries and verifications ask right behind their "version", without waiting for an answer.
TEST_F(ConnectedListTest, MasternodeAnswersBeforeTheHandshakeIsComplete)
{
    TestMasternode& mn = masternodes.Add();
    masternodes.RunAs(mn, node.connman);
    TestPeer peer(node.address);
    peer.SendVersion();
    peer.Send("getdata",
              std::vector<CInv>{{MSG_MASTERNODE_ANNOUNCE, mn.Entry().GetBroadcastHash()}});
    peer.Send("mnv", CMasternodeVerification());
    EXPECT_EQ(peer.Receive<CMasternodeBroadcast>("mnb").vin.prevout, mn.outpoint);
    EXPECT_FALSE(peer.Receive<CMasternodeVerification>("mnv").vchSigMasternode1.empty());
}

TEST_F(ConnectedListTest, WholeListLeavesOutPrivateAndOutdatedEntries)
{
    masternodes.Add().Edit([](CMasternode& entry) { entry.addr = Address("10.0.0.1"); });
    masternodes.Add().Edit(
        [](CMasternode& entry) { entry.nState = CMasternode::MASTERNODE_UPDATE_REQUIRED; });
    const TestMasternode& mn = masternodes.Add();

    const auto peer = node.Connect({}, true);
    peer->Send("ubeg", CTxIn());
    EXPECT_EQ((peer->Receive<std::pair<int32_t, int32_t>>("ssc")), std::pair(2, 1));
    peer->Send("getdata", std::vector<CInv>{Offered(*peer, MSG_MASTERNODE_ANNOUNCE)});
    EXPECT_EQ(peer->Receive<CMasternodeBroadcast>("mnb").vin.prevout, mn.outpoint);
}
}  // namespace
