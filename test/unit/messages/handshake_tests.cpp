/*
 * Checks the exchange of version and verack between a node and its peers, in both directions. A
 * test plays the remote side by hand, either connecting to the node as a TestPeer or accepting the
 * node's own connection through a TestListener, and then compares the replies with the fields of
 * the matching CNode. An inbound peer has to speak first, while the node greets first on
 * connections it opens. Refusals are read as reject messages, most of them followed by a
 * disconnect.
 */
#include "support/testpeer.h"

#include <gmock/gmock.h>

#include "connections/local.h"
#include "support/heights.h"
#include "support/reject.h"
#include "util/time.h"

using testing::HasSubstr;
using testing::StartsWith;

namespace
{
class HandshakeTest : public testing::Test
{
protected:
    TestNode node;
};
}  // namespace

TEST_F(HandshakeTest, AnswersAnInboundPeer)
{
    TestPeer peer(node.address);
    // The newline in the name must be gone from strCleanSubVer below, and fRelay = false must
    // arrive as fRelayTxes.
    peer.SendVersion({.strSubVer = "/Evil\n:1.0/", .nStartingHeight = 7, .fRelay = false});
    CDataStream version = peer.Receive("version");
    int32_t nVersion, nStartingHeight;
    uint64_t nServices, nNonce;
    int64_t nTime;
    CAddress addrYou, addrMe;
    std::string strSubVer;
    bool fRelay;
    // The fields are read in wire order; the check for an empty stream afterwards shows that
    // nothing follows fRelay.
    version >> nVersion >> nServices >> nTime >> addrYou >> addrMe >> nNonce >> strSubVer >>
        nStartingHeight >> fRelay;
    EXPECT_EQ(nVersion, 70210);
    EXPECT_EQ(nServices, NODE_NETWORK | NODE_BLOOM);
    EXPECT_EQ(nTime, GetTime());
    EXPECT_EQ(static_cast<CService&>(addrYou), CService()) << "it is not routable";
    EXPECT_EQ(addrMe.nServices, NODE_NETWORK | NODE_BLOOM);
    EXPECT_TRUE(fRelay);
    EXPECT_TRUE(version.empty());
    peer.Receive("verack");

    const CNodeRef remote = node.NodeOf(peer);
    EXPECT_FALSE(remote->fSuccessfullyConnected);
    peer.Send("verack");
    peer.Receive("sendheaders");
    // The node can send sendheaders before the flag is seen to change, so this waits instead of
    // reading once.
    EXPECT_TRUE(WaitUntil([&] { return remote->fSuccessfullyConnected.load(); }));
    EXPECT_EQ(remote->nStartingHeight, 7);
    EXPECT_FALSE(remote->fRelayTxes);
    EXPECT_FALSE(remote->fClient);
    CNodeStats stats;
    remote->copyStats(stats);
    EXPECT_EQ(stats.strCleanSubVer, "/Evil:1.0/");
    EXPECT_FALSE(peer.TryReceive("getaddr")) << "only outbound peers are asked";
}

TEST_F(HandshakeTest, FillsInWhatOlderPeersLeaveAway)
{
    TestPeer peer(node.address);
    // The message stops after the receiver's address. The missing height becomes -1 and the
    // missing relay flag true, while services of 0 make the peer a client.
    peer.Send("version", int32_t{70210}, uint64_t{0}, GetTime(), CAddress());
    peer.Receive("verack");
    const CNodeRef remote = node.NodeOf(peer);
    EXPECT_TRUE(WaitUntil([&] { return remote->nVersion == 70210; }));
    EXPECT_EQ(remote->nStartingHeight, -1);
    EXPECT_TRUE(remote->fRelayTxes);
    EXPECT_TRUE(remote->fClient);
}

TEST_F(HandshakeTest, RefusesPeers)
{
    const struct {
        PeerVersion version;
        std::string reason;
    } cases[] = {
        {{.nVersion = 70209}, "Version must be 70210 or greater"},
        {{.nVersion = INT32_MIN}, "Version must be 70210 or greater"},
    };
    // Each case needs its own connection, because the refusal closes it.
    for (const auto& [version, reason] : cases) {
        TestPeer peer(node.address);
        peer.SendVersion(version);
        const Reject reject = ReceiveReject(peer);
        EXPECT_EQ(reject.command, "version");
        EXPECT_EQ(reject.code, 0x11);
        EXPECT_EQ(reject.reason, reason);
        EXPECT_TRUE(peer.WaitForDisconnect());
    }

    // A name of 257 characters fails to parse but neither closes the connection nor counts as the
    // version, so the same peer can still greet with 256.
    TestPeer longName(node.address);
    longName.SendVersion({.strSubVer = std::string(257, 'a')});
    EXPECT_EQ(ReceiveReject(longName).reason, "error parsing message");
    longName.SendVersion({.strSubVer = std::string(256, 'a')});
    longName.Receive("verack");
}

TEST(HandshakeHeightTest, RefusesOldVersionsFromAHeightOn)
{
    SwitchHeights heights;
    heights.forbidOldVersion = 2;
    // Declared before the node, so the changed heights outlast it.
    const ScopedHeights scoped(heights);
    TestNode node;
    node.chain.Mine();
    const PeerVersion old{.strSubVer = "/Kova Core:2.5.1/"};
    // The tip is at height 1, one below the limit, so the old version still gets in; the next
    // block brings the rule into force.
    node.Connect(old);

    node.chain.Mine();
    TestPeer peer(node.address);
    peer.SendVersion(old);
    const Reject reject = ReceiveReject(peer);
    EXPECT_EQ(reject.code, 0x11);
    EXPECT_THAT(reject.reason, StartsWith("Sub version(/Kova Core:2.5.1/) must be "));
    EXPECT_TRUE(peer.WaitForDisconnect());
    // At the same height and with the same number, a name in lower case is not refused, so the
    // rule depends on the exact spelling.
    node.Connect({.strSubVer = "/kova core:2.5.1/"});
}

TEST_F(HandshakeTest, ScoresMessagesOutOfTurn)
{
    TestPeer peer(node.address);
    // A message before version costs one point, and the second version below another, which makes
    // 2. That second version must not overwrite the height of 5.
    peer.Send("ping", uint64_t{1});
    EXPECT_TRUE(WaitUntil([&] { return node.ScoreOf(peer) == 1; }));
    peer.Handshake({.nStartingHeight = 5});
    peer.SendVersion({.nStartingHeight = 6});
    EXPECT_EQ(ReceiveReject(peer).reason, "Duplicate version message");
    peer.Sync();
    EXPECT_EQ(node.ScoreOf(peer), 2);
    EXPECT_EQ(node.NodeOf(peer)->nStartingHeight, 5);
}

TEST_F(HandshakeTest, APeerWithoutVerackQueuesLittleAndCanBeDropped)
{
    node.chain.Mine(50);
    TestPeer peer(node.address);
    peer.SendVersion();
    peer.Receive("verack");
    // An empty locator asks for blocks from the start of the chain, so 50 requests for up to 50
    // blocks could queue 2500 hashes; the queue stops at 1000.
    for (int i = 0; i < 50; ++i) peer.Send("getblocks", CBlockLocator(), uint256());
    peer.Sync();
    {
        const CNodeRef seen = node.NodeOf(peer);
        LOCK(seen->cs_inventory);
        EXPECT_EQ(seen->vInventoryToSend.size(), 1000u);
    }
    // One byte over the 520 allowed for a filter element, which gets the peer dropped even though
    // it never sent verack.
    peer.Send("filteradd", std::vector<unsigned char>(521));
    EXPECT_TRUE(peer.WaitForDisconnect());
}

TEST_F(HandshakeTest, AnyClockIsHarmless)
{
    const int64_t now = GetTime();
    for (const int64_t nTime : {INT64_MIN, INT64_MAX, now - 100}) {
        const auto peer = node.Connect({.nTime = nTime});
        const int64_t nOffset = node.NodeOf(*peer)->nTimeOffset;
        // The offset is the peer's time minus ours. INT64_MIN minus now would overflow, so it
        // stays at INT64_MIN, while INT64_MAX minus now still fits.
        EXPECT_EQ(nOffset, nTime == INT64_MIN   ? INT64_MIN
                           : nTime == INT64_MAX ? INT64_MAX - now
                                                : -100);
    }
}

TEST_F(HandshakeTest, AsksOutboundPeersForAddresses)
{
    TestListener listener;
    const CNodeRef remote = node.connman.ConnectNode(CAddress(listener.address, NODE_NETWORK));
    ASSERT_TRUE(remote);
    const auto peer = listener.Accept();
    EXPECT_EQ(peer->Receive<int32_t>("version"), 70210) << "before the peer says anything";
    peer->SendVersion();
    peer->Receive("verack");
    peer->Send("verack");
    peer->Receive("getaddr");
    peer->Sync();
    EXPECT_TRUE(remote->fSuccessfullyConnected);
    EXPECT_TRUE(remote->fGetAddr);

    TestListener other;
    ASSERT_TRUE(node.connman.ConnectNode(CAddress(other.address, NODE_NETWORK)));
    const auto client = other.Accept();
    // Inbound peers may offer no services, as an earlier test shows, but a peer the node chose to
    // call must have the NODE_NETWORK bit, printed in hexadecimal.
    client->SendVersion({.nServices = 0});
    EXPECT_EQ(ReceiveReject(*client).reason, "Expected to offer services 00000001");
    EXPECT_TRUE(client->WaitForDisconnect());
}

TEST_F(HandshakeTest, NoticesConnectionsToItself)
{
    // The greeting is read before the side that connects has got any further.
    struct Slow : CNodeHandler {
        // Taken when the object is built, which must happen before it is installed; otherwise
        // usual would point to this object and each call would recurse without end.
        CNodeHandler* const usual = GetNodeSignals().handler;
        bool ProcessMessages(CNode* peer, CConnman& connman, std::atomic<bool>& fInterrupt) override
        {
            return usual->ProcessMessages(peer, connman, fInterrupt);
        }
        bool SendMessages(CNode* peer, CConnman& connman, std::atomic<bool>& fInterrupt) override
        {
            return usual->SendMessages(peer, connman, fInterrupt);
        }
        void InitializeNode(CNode* peer, CConnman& connman) override
        {
            usual->InitializeNode(peer, connman);
            // Only the connecting side is delayed, so the accepting side of the same node handles
            // the greeting first.
            MilliSleep(peer->fInbound ? 0 : 500);
        }
        void FinalizeNode(NodeId id, bool& fUpdate) override { usual->FinalizeNode(id, fUpdate); }
    };
    // Static, so that the handler still exists if a node thread is inside one of its calls after
    // the usual one is put back.
    static Slow slow;
    GetNodeSignals().handler = &slow;
    EXPECT_TRUE(node.connman.ConnectNode(CAddress(node.address, NODE_NETWORK)));
    GetNodeSignals().handler = slow.usual;
    // Both ends belong to this node, so a count of 0 means that each of them was closed.
    EXPECT_TRUE(
        WaitUntil([&] { return node.connman.GetNodeCount(CConnman::CONNECTIONS_ALL) == 0; }));
}
