/*
 * Checks how the message handlers treat connected peers: relaying addresses and answering with
 * them, leaving seeds, timing pings, announcing blocks and banning. Most tests start a TestNode,
 * talk to it through TestPeer or TestListener, then read the node's own state, usually after a
 * Sync so that the messages sent have been handled. Queues stay readable because their sending is
 * postponed or cs_main, which the message thread needs, is held. The last two tests build CNode
 * objects without sockets and call the handlers directly.
 */
#include <gmock/gmock.h>

#include "chain/chain.h"
#include "log_capture.h"
#include "messages/handlers.h"
#include "messages/peerlogic.h"
#include "messages/peerstate.h"
#include "support/testpeer.h"
#include "util/time.h"

using testing::AllOf;
using testing::Ge;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Le;
using testing::SizeIs;

namespace
{
// Each index has its own address, so a repeated range repeats addresses and separate ranges share
// none: index 250 gives 70 and 2 as the first two numbers. A negative age puts nTime in the
// future.
std::vector<CAddress> Addresses(int count, int64_t age, int first = 1)
{
    std::vector<CAddress> addresses;
    for (int i = first; i < first + count; ++i) {
        const std::string ip = tinyformat::format("%d.%d.8.8", 20 + i % 100, i / 100);
        addresses.emplace_back(LookupNumeric(ip.c_str(), 9999), NODE_NETWORK);
        addresses.back().nTime = GetTime() - age;
    }
    return addresses;
}

class GossipTest : public testing::Test
{
protected:
    // How many addresses wait to be told to each peer.
    std::vector<size_t> Queued()
    {
        LOCK(cs_main);  // the message thread sends them under this lock
        std::vector<size_t> sizes;
        for (const CNodeRef& peer : node.connman.CopyNodeVector()) {
            // Peers with nothing waiting are left out, so the length of the result is the number
            // of peers chosen.
            if (!peer->vAddrToSend.empty()) sizes.push_back(peer->vAddrToSend.size());
        }
        return sizes;
    }

    // INT64_MAX holds a queue back so that it can be counted; 0 makes it due at once.
    static void SendAddressesAt(CNode& peer, int64_t time)
    {
        LOCK(cs_main);
        peer.nNextAddrSend = time;
    }

    TestNode node;
};
}  // namespace

TEST_F(GossipTest, PassesFewFreshAddressesToTwoPeers)
{
    std::vector<std::unique_ptr<TestPeer>> peers;
    for (int i = 0; i < 5; ++i) {
        peers.push_back(node.Connect());
        // The sender may be chosen too, but knows the address.
        SendAddressesAt(*node.NodeOf(*peers.back()), INT64_MAX);
    }
    const auto send = [&](const std::vector<CAddress>& addresses) {
        peers[0]->Send("addr", addresses);
        peers[0]->Sync();
    };
    send(Addresses(11, 0));
    EXPECT_THAT(Queued(), IsEmpty()) << "too many at once";
    // Ages of 601 and -601 seconds probe both sides of now, and fresh indices rule out that an
    // address is ignored merely as a repeat.
    send(Addresses(1, 601, 50));
    EXPECT_THAT(Queued(), IsEmpty()) << "too old";
    send(Addresses(1, -601, 51));
    EXPECT_THAT(Queued(), IsEmpty()) << "from the future";
    // Without NODE_NETWORK this address is not stored either: the earlier sends, 11 + 1 + 1,
    // already make up the upper bound of 13 below.
    std::vector<CAddress> client = Addresses(1, 0, 52);
    client[0].nServices = NODE_BLOOM;
    send(client);
    EXPECT_THAT(Queued(), IsEmpty()) << "of no use to anybody";
    // The address book may have put one in the place of another.
    EXPECT_THAT(node.connman.GetAddressCount(), AllOf(Ge(10), Le(13)));

    send(Addresses(1, 0, 60));
    // Two peers are picked, but if the sender is one of them its queue stays empty, hence one or
    // two.
    const size_t chosen = Queued().size();
    EXPECT_THAT(chosen, AllOf(Ge(1), Le(2)));
    send(Addresses(1, 0, 60));
    EXPECT_EQ(Queued().size(), chosen) << "the same ones for a day";
}

TEST_F(GossipTest, TellsAddressesToWhoeverConnects)
{
    const auto peer = node.Connect();
    peer->Send("addr", Addresses(1000, 100));
    peer->Send("getaddr");
    peer->Sync();
    const auto asking = node.Connect();
    SendAddressesAt(*node.NodeOf(*asking), INT64_MAX);
    asking->Send("getaddr");
    asking->Sync();
    EXPECT_THAT(Queued(), IsEmpty()) << "gathered for each request";
    SendAddressesAt(*node.NodeOf(*asking), 0);
    const auto told = asking->Receive<std::vector<CAddress>>("addr");
    EXPECT_THAT(told.size(), AllOf(Ge(1), Le(1000)));

    TestListener listener;
    const CNodeRef outbound = node.connman.ConnectNode(CAddress(listener.address, NODE_NETWORK));
    const auto server = listener.Accept();
    server->Handshake();
    SendAddressesAt(*outbound, INT64_MAX);
    server->Send("getaddr");
    // A full message of 1000 leaves fGetAddr set, while 999 is taken for the end of the answer and
    // clears it.
    server->Send("addr", Addresses(1000, 100));
    server->Sync();
    EXPECT_TRUE(outbound->fGetAddr) << "more may follow";
    EXPECT_THAT(Queued(), IsEmpty());
    server->Send("addr", Addresses(999, 100));
    server->Sync();
    EXPECT_FALSE(outbound->fGetAddr);
}

TEST_F(GossipTest, ASeedIsLeftOnlyWhenItHasToldAddresses)
{
    TestListener listener;
    // Returns a seed that has told one address and is still connected, which shows that a single
    // one does not end the connection.
    const auto call = [&] {
        EXPECT_TRUE(WaitUntil([&] {
            return node.connman.OpenNetworkConnection(CAddress(listener.address, NODE_NETWORK),
                                                      nullptr, nullptr, true);
        }));
        auto seed = listener.Accept();
        seed->Handshake();
        seed->Send("addr", Addresses(1, 0));  // its own
        seed->Sync();
        EXPECT_FALSE(node.NodeOf(*seed)->fDisconnect);
        return seed;
    };
    const auto answering = call();
    answering->Send("addr", Addresses(2, 100, 50));
    EXPECT_TRUE(answering->WaitForDisconnect());
    EXPECT_THAT(node.connman.GetAddressCount(), Ge(2));

    const auto young = call();
    // This is one address again, but the second this seed has told, and that is enough.
    young->Send("addr", Addresses(1, 200, 50));
    EXPECT_TRUE(young->WaitForDisconnect()) << "it knows one more";

    const auto ignorant = call();
    // Makes the connection an hour older, in microseconds. Nothing more is sent, so age alone must
    // end it.
    node.NodeOf(*ignorant)->nTimeConnected -= int64_t{3600} * 1000000;
    EXPECT_TRUE(ignorant->WaitForDisconnect()) << "it knows nobody";
}

TEST_F(GossipTest, MeasuresPings)
{
    const auto peer = node.Connect();
    const CNodeRef remote = node.NodeOf(*peer);
    const uint64_t nonce = peer->Receive<uint64_t>("ping");
    EXPECT_EQ(remote->nPingNonceSent, nonce);
    // A wrong nonce must leave the ping outstanding, so that the right answer still counts
    // afterwards.
    peer->Send("pong", nonce + 1);
    peer->Sync();
    EXPECT_EQ(remote->nPingNonceSent, nonce);
    peer->Send("pong", nonce);
    peer->Sync();
    EXPECT_EQ(remote->nPingNonceSent, 0);
    EXPECT_GT(remote->nPingUsecTime, 0);
    EXPECT_EQ(remote->nMinPingUsecTime, remote->nPingUsecTime);

    // Asks for another ping at once. Four bytes cannot hold the eight-byte nonce, yet they end the
    // wait.
    remote->fPingQueued = true;
    peer->Receive("ping");
    peer->Send("pong", uint32_t{1});
    peer->Sync();
    EXPECT_EQ(remote->nPingNonceSent, 0) << "a short answer is an answer";
}

TEST_F(GossipTest, AnnouncesOnlyTheNewestBlocksOfADeepChange)
{
    // The fork is at height 1 and the tip ends at 12, so 11 blocks are new, but only the newest 8,
    // heights 5 to 12, are announced.
    const CBlockIndex* fork = node.chain.Mine(5)->GetAncestor(1);
    const auto peer = node.Connect();
    // This height is 2000 above the final tip of 12, and a peer so far ahead is told nothing.
    const auto ahead = node.Connect({.nStartingHeight = 2012});
    const CNodeRef remote = node.NodeOf(*peer), remoteAhead = node.NodeOf(*ahead);
    node.chain.Mine(7);
    const CBlockIndex* tip = chainActive.Tip();
    LOCK(cs_main);  // nothing is sent meanwhile
    // Mining may have queued announcements already; clearing them leaves only what the direct call
    // adds.
    remote->vBlockHashesToAnnounce.clear();
    remoteAhead->vBlockHashesToAnnounce.clear();
    PeerLogicValidation(&node.connman).UpdatedBlockTip(tip, fork, false);
    ASSERT_THAT(remote->vBlockHashesToAnnounce, SizeIs(8));
    EXPECT_EQ(remote->vBlockHashesToAnnounce.front(), tip->GetAncestor(5)->GetBlockHash());
    EXPECT_EQ(remote->vBlockHashesToAnnounce.back(), tip->GetBlockHash());
    EXPECT_THAT(remoteAhead->vBlockHashesToAnnounce, IsEmpty());
    // With true as the last argument nothing is added, or the queue would hold 16.
    PeerLogicValidation(&node.connman).UpdatedBlockTip(tip, fork, true);
    EXPECT_THAT(remote->vBlockHashesToAnnounce, SizeIs(8));
    EXPECT_EQ(node.connman.GetBestHeight(), 12);
}

TEST_F(GossipTest, BansWhoeverCrossedTheThreshold)
{
    // Gives back whether the peer was disconnected and whether its address was banned. The node
    // state must be added before scoring and removed before the peer goes out of scope.
    const auto punish = [&](const char* ip, bool fWhitelisted) {
        static NodeId id = 1000;
        CNode peer(++id, NODE_NETWORK, 0, INVALID_SOCKET,
                   CAddress(LookupNumeric(ip, 9999), NODE_NETWORK));
        peer.fWhitelisted = fWhitelisted;
        peer.fSuccessfullyConnected = true;
        LOCK(cs_main);
        AddNodeState(peer);
        Misbehaving(peer.id, 100);
        // Acts on the flag raised by the score of 100 and clears it.
        SendMessages(&peer, node.connman);
        EXPECT_FALSE(GetNodeState(peer.id).fShouldBan);
        RemoveNodeState(peer.id);
        return std::pair(peer.fDisconnect.load(), node.connman.IsBanned(peer.addr));
    };
    EXPECT_EQ(punish("8.8.8.8", false), std::pair(true, true));
    // Loopback, private and carrier-shared ranges may stand for many peers, so the offender is
    // dropped without a ban.
    for (const char* shared : {"127.0.0.9", "10.0.0.1", "172.17.0.1", "100.64.0.1", "fd00::1"}) {
        EXPECT_EQ(punish(shared, false), std::pair(true, false)) << shared;
    }
    EXPECT_EQ(punish("9.9.9.9", true), std::pair(false, false));
}

TEST(MisbehaviourTest, RaisesTheFlagOnceWhenTheThresholdIsCrossed)
{
    SelectParams("regtest");
    LOCK(cs_main);
    CNode peer(5, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "somebody");
    AddNodeState(peer);
    CNodeState& state = GetNodeState(5);
    const std::string log = LogOf([&] {
        // The totals run 50, 90, 90, 110: a score of 0 logs nothing, and crossing from 90 to 110
        // raises the flag. It is cleared here to show that the step to 111 does not raise it
        // again. Id 6 has no state and is passed over.
        for (const int score : {50, 40, 0, 20}) Misbehaving(5, score);
        EXPECT_TRUE(std::exchange(state.fShouldBan, false));
        Misbehaving(5, 1);
        Misbehaving(6, 100);
    });
    EXPECT_EQ(log,
              "Misbehaving: somebody (0 -> 50)\n"
              "Misbehaving: somebody (50 -> 90)\n"
              "Misbehaving: somebody (90 -> 110) BAN THRESHOLD EXCEEDED\n"
              "Misbehaving: somebody (110 -> 111)\n");
    EXPECT_FALSE(state.fShouldBan);
    RemoveNodeState(5);
    SelectParams("main");
}
