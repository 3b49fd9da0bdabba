#include <gmock/gmock.h>
#include <sys/socket.h>

#include "connections/local.h"
#include "fixture.h"
#include "log_capture.h"
#include "support/fewfiles.h"
#include "util/time.h"

using testing::HasSubstr;
using testing::Not;

namespace
{
constexpr auto ALL = CConnman::CONNECTIONS_ALL;
constexpr int64_t SECOND = 1000000;
char buffer[1000];

class ConnmanTest : public ConnectionTest
{
protected:
    // The managers call the fixture as long as they run.
    void TearDown() override
    {
        toClient.reset();
        toServer.reset();
        client.reset();
        server.reset();
    }

    // Two managers with one connection between them.
    void Connect()
    {
        server = StartManager(listen);
        client = StartManager();
        toServer = client->ConnectNode(CAddress(listen, NODE_NETWORK));
        ASSERT_TRUE(toServer);
        toClient = OnlyPeer(*server);
    }

    // The same, when the client only asks for addresses.
    void CallSeed()
    {
        server = StartManager(listen);
        client = std::make_unique<CConnman>();
        client->AddOneShot(listen.ToString());
        std::string error;
        ASSERT_TRUE(client->Start(scheduler, error, DefaultOptions()));
        toServer = OnlyPeer(*client);
    }

    const CService listen = [] {
        static const CService reserved = FreeService();  // one for all tests, as it stays reserved
        return reserved;
    }();
    std::unique_ptr<CConnman> server;
    std::unique_ptr<CConnman> client;
    CNodeRef toServer;
    CNodeRef toClient;
};
}  // namespace

TEST_F(ConnmanTest, CarriesMessagesBothWays)
{
    Connect();
    EXPECT_TRUE(toClient->fInbound);
    EXPECT_FALSE(toServer->fInbound);
    EXPECT_EQ(toServer->nServicesExpected, NODE_NETWORK);
    EXPECT_EQ(toServer->nMyStartingHeight, 77);

    // Far more than fits into the buffers of a socket.
    std::vector<unsigned char> large(3000000);
    for (size_t i = 0; i < large.size(); ++i) large[i] = i * 7 >> 3;
    client->PushMessageWithVersionAndFlag(toServer.get(), INIT_PROTO_VERSION, 0, "block", large);
    client->PushMessageWithVersionAndFlag(toServer.get(), INIT_PROTO_VERSION, 0, "ping",
                                          uint64_t{0x1122334455667788});
    server->PushMessageWithVersionAndFlag(toClient.get(), INIT_PROTO_VERSION, 0, "verack");
    ASSERT_TRUE(Eventually([&] { return !ReceivedPayload(*server, "ping").empty(); }));
    EXPECT_EQ(ReceivedPayload(*server, "ping"), "\x88\x77\x66\x55\x44\x33\x22\x11");
    EXPECT_EQ(ReceivedPayload(*server, "block").substr(5), std::string(large.begin(), large.end()));

    const size_t nBytes = large.size() + 5 + 24 + 8 + 24;
    EXPECT_TRUE(Eventually([&] { return client->GetTotalBytesSent() == nBytes; }));
    EXPECT_EQ(server->GetTotalBytesRecv(), nBytes);
    EXPECT_TRUE(Eventually([&] { return client->GetTotalBytesRecv() == 24; }));
    std::vector<CNodeStats> stats;
    client->GetNodeStats(stats);
    ASSERT_EQ(stats.size(), 1);
    EXPECT_EQ(stats[0].mapBytesSentPerMsg["ping"], 32);
    EXPECT_EQ(stats[0].nBytesSent, nBytes);
    EXPECT_EQ(stats[0].strAddrName, listen.ToString());
    LOCK(toServer->cs_vSend);
    EXPECT_EQ(toServer->nSendSize, 0);
    EXPECT_FALSE(toServer->fPauseSend);
}

TEST_F(ConnmanTest, StopsReadingFromPeersWhoseMessagesWait)
{
    CConnman::Options options = DefaultOptions();
    options.nReceiveFloodSize = 1000;
    fHandleMessages = false;
    server = StartManager(listen, options);
    RawSocket peer(listen);
    toClient = OnlyPeer(*server);
    peer.Send(Frame("tx", std::string(2000, 'a')));
    ASSERT_TRUE(Eventually([&] { return toClient->fPauseRecv.load(); }));
    peer.Send(Frame("ping", "12345678"));
    std::this_thread::sleep_for(std::chrono::milliseconds(120));
    EXPECT_EQ(toClient->nRecvBytes, 2024);

    fHandleMessages = true;
    EXPECT_TRUE(Eventually([&] { return ReceivedPayload(*server, "ping") == "12345678"; }));
}

TEST_F(ConnmanTest, StopsReadingWhenTooManySmallMessagesWait)
{
    fHandleMessages = false;
    server = StartManager(listen);
    RawSocket peer(listen);
    toClient = OnlyPeer(*server);
    std::string flood;
    for (int i = 0; i < 20000; ++i) flood += Frame("x", "");
    peer.Send(flood);
    EXPECT_TRUE(Eventually([&] { return toClient->fPauseRecv.load(); }));
    LOCK(toClient->cs_vProcessMsg);
    EXPECT_LT(toClient->vProcessMsg.size(), 15000);
}

TEST_F(ConnmanTest, AllPeersTogetherHoldALimitedAmount)
{
    CConnman::Options options = DefaultOptions();
    options.nMaxWaitingBytes = 10000000;
    fHandleMessages = false;
    server = StartManager(listen, options);
    RawSocket modest(listen);
    modest.Send(Frame("tx", std::string(1000, 'a')));
    std::vector<std::unique_ptr<RawSocket>> strangers;
    for (int i = 0; i < 8; ++i) {
        strangers.push_back(std::make_unique<RawSocket>(listen));
        // The last message never ends.
        const std::string large = Frame("tx", std::string(1500000, 'a'));
        strangers.back()->Send(large + large.substr(0, 1400000));
    }
    const auto waiting = [&] {
        size_t total = 0;
        for (const CNodeRef& node : server->CopyNodeVector()) {
            LOCK(node->cs_vProcessMsg);
            total += node->nProcessQueueSize;
        }
        return total;
    };
    EXPECT_TRUE(Eventually([&] { return server->GetNodeCount(ALL) < 5 && waiting() > 3000000; }));
    EXPECT_LE(waiting(), options.nMaxWaitingBytes);
    fHandleMessages = true;
    EXPECT_TRUE(Eventually([&] { return ReceivedPayload(*server, "tx").size() >= 1000; }));
}

TEST_F(ConnmanTest, OtherThreadsSendWhileAHandlerWorks)
{
    std::atomic<bool> fSent{false};
    onSendMessages = [&](CNode* node, CConnman& connman) {
        if (fSent) return;
        std::thread([&] {
            connman.PushMessageWithVersionAndFlag(node, INIT_PROTO_VERSION, 0, "ping", uint64_t{1});
            fSent = true;
        }).join();
    };
    server = StartManager(listen);
    RawSocket peer(listen);
    EXPECT_EQ(peer.Receive(32).size(), 32);
    server.reset();  // calls the handler until then
}

TEST_F(ConnmanTest, SurvivesDisconnectionsAtAnyByte)
{
    server = StartManager(listen);
    const std::string bytes = Frame("ping", "12345678") + Frame("verack", "");
    for (size_t length = 0; length <= bytes.size(); ++length) {
        RawSocket(listen).Send(bytes.substr(0, length));
    }
    RawSocket last(listen);
    last.Send(Frame("tx", "last"));
    EXPECT_TRUE(Eventually([&] { return ReceivedPayload(*server, "tx") == "last"; }));
    EXPECT_TRUE(Eventually([&] { return server->GetNodeCount(ALL) == 1; }));
    // One is connected, and one stands for the node itself.
    EXPECT_TRUE(Eventually([&] { return nInitialized - nFinalized == 2; }));
}

TEST_F(ConnmanTest, DropsPeersThatSendGarbage)
{
    server = StartManager(listen);
    RawSocket peer(listen);
    peer.Send(std::string(100, '\xff'));
    EXPECT_TRUE(peer.IsClosed());
    EXPECT_TRUE(Eventually([&] { return server->GetNodeCount(ALL) == 0; }));
}

TEST_F(ConnmanTest, KeepsADisconnectedPeerWhileSomebodyRefersToIt)
{
    Connect();
    EXPECT_FALSE(client->DisconnectNode(99));
    EXPECT_FALSE(client->DisconnectNode("nobody"));
    EXPECT_TRUE(client->DisconnectNode(listen.ToString()));
    ASSERT_TRUE(Eventually([&] { return client->GetNodeCount(ALL) == 0; }));
    ASSERT_TRUE(Eventually([&] { return server->GetNodeCount(ALL) == 0; }));
    std::this_thread::sleep_for(std::chrono::milliseconds(150));
    EXPECT_EQ(nFinalized, 0);
    // A message to it is dropped.
    client->PushMessageWithVersionAndFlag(toServer.get(), INIT_PROTO_VERSION, 0, "ping");
    toServer.reset();
    toClient.reset();
    // Those that stand for the nodes themselves stay.
    EXPECT_TRUE(Eventually([&] { return nInitialized - nFinalized == 2; }));
}

TEST_F(ConnmanTest, ReusesAConnectionWithoutChangingIt)
{
    Connect();
    const CAddress address(listen, NODE_NETWORK);
    const std::string name = listen.ToString();
    EXPECT_EQ(client->ConnectNode(address), toServer);
    EXPECT_FALSE(client->OpenNetworkConnection(address));
    EXPECT_FALSE(client->OpenNetworkConnection(CAddress(CService(listen, 1), NODE_NETWORK)));

    // Another name for it is found out only after connecting.
    CSemaphore slots(1);
    CSemaphoreGrant slot(slots);
    const std::string otherName = "127.0.0.1:0" + listen.ToStringPort();
    EXPECT_FALSE(client->OpenNetworkConnection(CAddress(), &slot, otherName.c_str(), true, true));
    EXPECT_TRUE(slot);
    EXPECT_FALSE(toServer->fOneShot);
    EXPECT_FALSE(toServer->fFeeler);

    EXPECT_EQ(client->ConnectNode(address, nullptr, true), toServer);
    EXPECT_EQ(client->ConnectNode(address, nullptr, true), toServer);
    EXPECT_TRUE(toServer->fMasternode);
    EXPECT_EQ(client->GetNodeCount(ALL), 1);

    // Other threads refer to it now and then, but not after the end, when only ours is left.
    client->DisconnectNode(toServer->id);
    EXPECT_TRUE(Eventually([&] { return toServer->GetRefCount() == 1; }));
}

TEST_F(ConnmanTest, GivesANewPeerItsSlotAndPurpose)
{
    server = StartManager(listen);
    client = StartManager();
    CSemaphore slots(1);
    {
        CSemaphoreGrant slot(slots);
        ASSERT_TRUE(client->OpenNetworkConnection(CAddress(listen, NODE_NETWORK), &slot, nullptr,
                                                  false, true));
        EXPECT_FALSE(slot);
    }
    toServer = OnlyPeer(*client);
    EXPECT_TRUE(toServer->fFeeler);
    EXPECT_FALSE(toServer->fOneShot);
    EXPECT_FALSE(slots.try_wait());
    client->DisconnectNode(toServer->id);
    EXPECT_TRUE(Eventually([&] { return slots.try_wait(); }));
    toServer.reset();
    client.reset();  // has still to do with the slots
}

TEST_F(ConnmanTest, FailsToConnectWhereNobodyListens)
{
    client = StartManager();
    EXPECT_EQ(client->ConnectNode(CAddress(listen, NODE_NETWORK)), nullptr);
    EXPECT_FALSE(client->OpenNetworkConnection(CAddress(), nullptr, listen.ToString().c_str()));
}

TEST_F(ConnmanTest, SwitchingNetworkingOffClosesConnectionsInUse)
{
    Connect();
    std::atomic<bool> fStop{false};
    std::vector<std::thread> senders;
    for (int i = 0; i < 3; ++i) {
        senders.emplace_back([&] {
            while (!fStop) {
                client->ForEachNode([&](CNode* node) {
                    client->PushMessageWithVersionAndFlag(node, INIT_PROTO_VERSION, 0, "tx",
                                                          std::string(10000, 'x'));
                });
            }
        });
    }
    for (int i = 0; i < 10; ++i) {
        client->SetNetworkActive(false);
        EXPECT_EQ(client->ConnectNode(CAddress(listen, NODE_NETWORK)), nullptr);
        EXPECT_TRUE(Eventually([&] { return client->GetNodeCount(ALL) == 0; }));
        client->SetNetworkActive(true);
        EXPECT_TRUE(client->ConnectNode(CAddress(listen, NODE_NETWORK)));
    }
    fStop = true;
    for (std::thread& sender : senders) sender.join();

    server->SetNetworkActive(false);
    EXPECT_TRUE(RawSocket(listen).IsClosed());
}

TEST_F(ConnmanTest, DisconnectsSilentPeers)
{
    struct Case {
        const char* log;  // null: the peer stays
        int64_t nConnectedAgo;
        int64_t nSendAgo;
        int64_t nRecvAgo;
        int64_t nPingAgo;
        int nVersion = 70210;
        bool fHandshake = true;
        int64_t nBlockAgo = 5000;
    };
    constexpr Case CASES[] = {
        {"socket no message in first 60 seconds, 0 1 from", 62, 10, -1, 0},
        {nullptr, 50, 10, -1, 0},
        {nullptr, 5000, 1190, 1190, 1190},
        {"socket sending timeout: 12", 5000, 1202, 10, 0},
        {"socket receive timeout: 12", 5000, 10, 1202, 0},
        {"socket receive timeout: 12", 5000, 10, 1202, 0, 60001},
        {nullptr, 9000, 10, 5390, 0, 60000},
        {"socket receive timeout: 54", 9000, 10, 5402, 0, 60000},
        {"ping timeout: 12", 5000, 10, 10, 1202},
        {nullptr, 5000, 10, 10, 3000, 70210, true, 60},
        {nullptr, 1190, 10, 10, 0, 0, false},
        {"handshake timeout: 12", 1202, 10, 10, 0, 0, false},
    };
    server = StartManager(listen);
    SetDebugCategories({"net"});
    for (const Case& c : CASES) {
        SCOPED_TRACE(c.log ? c.log : "stays");
        RawSocket peer(listen);
        toClient = OnlyPeer(*server);
        const std::string log = LogOf([&] {
            const int64_t now = GetSteadyMicros();
            toClient->nVersion = c.nVersion;
            toClient->fSuccessfullyConnected = c.fHandshake;
            toClient->nLastSend = now - c.nSendAgo * SECOND;
            toClient->nLastRecv = c.nRecvAgo < 0 ? 0 : now - c.nRecvAgo * SECOND;
            toClient->nPingUsecStart = now - c.nPingAgo * SECOND;
            toClient->nPingNonceSent = c.nPingAgo;
            toClient->nLastBlockTime = now - c.nBlockAgo * SECOND;
            toClient->nTimeConnected =
                now - c.nConnectedAgo * SECOND;  // last: then the checks begin
            if (c.log) {
                EXPECT_TRUE(Eventually([&] { return toClient->fDisconnect.load(); }));
            } else {
                std::this_thread::sleep_for(std::chrono::milliseconds(120));
                EXPECT_FALSE(toClient->fDisconnect);
            }
        });
        EXPECT_THAT(log, HasSubstr(c.log ? c.log : ""));
        peer.Close();
        EXPECT_TRUE(Eventually([&] { return server->GetNodeCount(ALL) == 0; }));
    }
    SetDebugCategories({});
}

TEST_F(ConnmanTest, RefusesAndEvictsWhenFull)
{
    CConnman::Options options = DefaultOptions();
    options.nMaxConnections = 31;  // 22 inbound
    server = StartManager(listen, options);
    std::vector<std::unique_ptr<RawSocket>> peers;
    for (size_t i = 0; i < 22; ++i) peers.push_back(std::make_unique<RawSocket>(listen));
    ASSERT_TRUE(Eventually([&] { return server->GetNodeCount(ALL) == 22; }));

    // One of the peers is disconnected, but not the new one.
    RawSocket newcomer(listen);
    newcomer.Send(Frame("tx", "new"));
    EXPECT_TRUE(Eventually([&] { return ReceivedPayload(*server, "tx") == "new"; }));
    EXPECT_TRUE(Eventually([&] { return server->GetNodeCount(ALL) == 22; }));

    options.nMaxConnections = 12;  // 3, all of them spared
    const CService small = FreeService();
    client = StartManager(small, options);
    peers.clear();
    for (size_t i = 0; i < 3; ++i) peers.push_back(std::make_unique<RawSocket>(small));
    ASSERT_TRUE(Eventually([&] { return client->GetNodeCount(ALL) == 3; }));
    EXPECT_TRUE(RawSocket(small).IsClosed());
    EXPECT_EQ(client->GetNodeCount(ALL), 3);
}

TEST_F(ConnmanTest, PeersLeaveFilesForTheNode)
{
    server = StartManager(listen);
    const FewFiles few(70);
    const RawSocket first(listen);
    EXPECT_TRUE(Eventually([&] { return server->GetNodeCount(ALL) == 1; }));
    std::vector<std::unique_ptr<RawSocket>> others;
    for (size_t i = 0; i < 20; ++i) others.push_back(std::make_unique<RawSocket>(listen));
    EXPECT_TRUE(others.back()->IsClosed());
    EXPECT_LT(server->GetNodeCount(ALL), 10);
}

TEST_F(ConnmanTest, NoticesConnectionsToItself)
{
    server = StartManager(listen);
    toServer = server->ConnectNode(CAddress(listen, NODE_NETWORK));
    ASSERT_TRUE(Eventually([&] { return server->GetNodeCount(ALL) == 2; }));
    const uint64_t nonce = toServer->nLocalHostNonce;
    EXPECT_FALSE(server->CheckIncomingNonce(nonce));
    EXPECT_TRUE(server->CheckIncomingNonce(nonce + 1));
    toServer->fSuccessfullyConnected = true;
    EXPECT_TRUE(server->CheckIncomingNonce(nonce));
}

TEST_F(ConnmanTest, TellsWhyItCannotListen)
{
    server = StartManager(listen);
    CConnman other;
    std::string error;
    EXPECT_FALSE(other.BindListenPort(listen, error));
    EXPECT_EQ(error, "Unable to bind to " + listen.ToString() +
                         " on this computer. Kova Core is probably already running.");
    EXPECT_FALSE(other.BindListenPort(LookupNumeric("8.8.8.8:1"), error));
    EXPECT_THAT(error, HasSubstr("(bind returned error "));
    EXPECT_FALSE(other.BindListenPort(LookupNumeric("aaaaaaaaaaaaaaaa.onion:1"), error));
    EXPECT_EQ(error, "Error: Bind address family for aaaaaaaaaaaaaaaa.onion:1 not supported");
}

TEST_F(ConnmanTest, KeepsAddedNodesConnected)
{
    SetArgs("-addnode", {listen.ToString()});
    server = StartManager(listen);
    client = StartManager();
    EXPECT_TRUE(client->AddNode("somebody.invalid"));
    EXPECT_FALSE(client->AddNode("somebody.invalid"));
    toServer = OnlyPeer(*client);
    EraseArg("-addnode");

    std::vector<AddedNodeInfo> infos = client->GetAddedNodeInfo();
    ASSERT_EQ(infos.size(), 2);
    std::ranges::sort(infos, {}, &AddedNodeInfo::strAddedNode);
    EXPECT_EQ(infos[0].resolvedAddress, listen);
    EXPECT_TRUE(infos[0].fConnected);
    EXPECT_FALSE(infos[0].fInbound);
    EXPECT_FALSE(infos[1].fConnected);
    EXPECT_TRUE(client->RemoveAddedNode("somebody.invalid"));
    EXPECT_FALSE(client->RemoveAddedNode("somebody.invalid"));
}

TEST_F(ConnmanTest, ConnectsOnlyWhereTheUserSays)
{
    SetArgs("-connect", {listen.ToString()});
    server = StartManager(listen);
    client = StartManager();
    EXPECT_EQ(OnlyPeer(*client)->addrName, listen.ToString());
    EraseArg("-connect");
}

// Past Tor its owner would show who he is.
TEST_F(ConnmanTest, CallsNoMasternodeOnAnExcludedNetwork)
{
    SetProxy(NET_IPV4, proxyType(listen));  // nobody is there
    SetDebugCategories({"net"});
    SetLimited(NET_IPV4);
    client = StartManager();
    const CAddress address(CService(LookupNumeric("9.2.3.4"), 5555), NODE_NETWORK);
    for (const bool fMasternode : {false, true}) {
        const std::string log =
            LogOf([&] { EXPECT_FALSE(client->ConnectNode(address, nullptr, fMasternode)); });
        EXPECT_EQ(log.find("trying connection 9.2.3.4") == log.npos, fMasternode);
    }
    SetLimited(NET_IPV4, false);
    SetDebugCategories({});
}

TEST_F(ConnmanTest, AsksNoSeedForAddressesOfExcludedNetworks)
{
    SetArg("-dnsseed", "1");
    for (const bool fLimited : {true, false}) {
        for (const Network net : {NET_IPV4, NET_IPV6}) SetLimited(net, fLimited);
        const std::string log = LogOf([&] {
            client = StartManager();
            client.reset();
        });
        EXPECT_EQ(log.find("DNS seeds") == log.npos, fLimited);
    }
}

TEST_F(ConnmanTest, FindsPeersAmongTheKnownAddresses)
{
    Listener proxy;
    SetProxy(NET_IPV4, proxyType(proxy.service));
    client = std::make_unique<CConnman>();
    const uint16_t port = Params().DefaultPort();
    const auto add = [&](const char* ip, ServiceFlags services) {
        CAddress addr(CService(LookupNumeric(ip), port), services);
        addr.nTime = GetTime();
        // Where another address has the place already, it is forgotten. Each source has its places.
        const size_t nKnown = client->GetAddressCount();
        for (int i = 0; client->GetAddressCount() == nKnown; ++i) {
            const std::string source = "5." + std::to_string(i) + ".7.8";
            client->AddNewAddress(addr, CAddress(LookupNumeric(source.c_str()), NODE_NETWORK));
        }
    };
    CConnman::Options options = DefaultOptions();
    options.nMaxOutbound = 2;
    std::string error;
    ASSERT_TRUE(client->Start(scheduler, error, options));
    add("1.2.3.4", NODE_NONE);  // does not serve blocks
    add("9.2.3.4", NODE_NETWORK);

    RawSocket peer(proxy.Accept());
    peer.Receive(3);
    peer.Send({5, 0});
    const std::string request = peer.Receive(5 + 7 + 2);
    EXPECT_EQ(request.substr(5, 7), "9.2.3.4");
    peer.Send({5, 0, 0, 1, 0, 0, 0, 0, 0, 0});
    toServer = OnlyPeer(*client);
    EXPECT_EQ(toServer->addr, CService(LookupNumeric("9.2.3.4"), port));

    // The second peer is of another network group. Every other try, two a second, ends at the first
    // of these addresses.
    add("9.2.9.9", NODE_NETWORK);
    add("8.2.3.4", NODE_NETWORK);
    RawSocket second(proxy.Accept());
    second.Receive(3);
    second.Send({5, 0});
    EXPECT_EQ(second.Receive(5 + 7 + 2).substr(5, 7), "8.2.3.4");
}

TEST_F(ConnmanTest, CallsASeedNodeOnce)
{
    CallSeed();
    EXPECT_TRUE(toServer->fOneShot);
    client->DisconnectNode(toServer->id);
    ASSERT_TRUE(Eventually([&] { return server->GetNodeCount(ALL) == 0; }));
    Listener next;
    client->AddOneShot(next.service.ToString());
    const RawSocket called(next.Accept());
    EXPECT_EQ(server->GetNodeCount(ALL), 0) << "it had its turn before the next one";
}

TEST_F(ConnmanTest, CallsASeedNodeUntilOneTellsAddresses)
{
    CallSeed();
    Listener silent;
    client->AddOneShot(silent.service.ToString());
    ASSERT_TRUE(Eventually([&] { return client->GetNodeCount(ALL) == 2; }));
    toServer->nTimeConnected = 0;  // at most one call a minute
    toServer->fDisconnect = true;
    EXPECT_TRUE(Eventually([&] {
        const std::vector<CNodeRef> peers = client->CopyNodeVector();
        return peers.size() == 2 && peers[1]->addrName == toServer->addrName;
    }));
}

TEST_F(ConnmanTest, StartsAgainAfterAStop)
{
    Connect();
    toServer.reset();
    toClient.reset();
    client->AddNewAddress(CAddress(LookupNumeric("1.2.3.4:5"), NODE_NETWORK),
                          CAddress(listen, NODE_NETWORK));
    client->Interrupt();
    client->Stop();
    std::string error;
    ASSERT_TRUE(client->Start(scheduler, error, DefaultOptions()));
    EXPECT_TRUE(client->ConnectNode(CAddress(listen, NODE_NETWORK)));
    EXPECT_GE(client->GetAddressCount(), 1);
}

TEST_F(ConnmanTest, ActsOnAPeerByItsAddress)
{
    Connect();
    const auto disconnect = [](CNode* node) { return node->fDisconnect = true; };
    EXPECT_FALSE(client->ForNode(LookupNumeric("1.2.3.4:5"), CConnman::AllNodes, disconnect));
    EXPECT_FALSE(client->ForNode(listen, CConnman::NodeFullyConnected, disconnect));
    EXPECT_FALSE(toServer->fDisconnect);
    EXPECT_TRUE(client->ForNode(listen, CConnman::AllNodes, disconnect));
    EXPECT_TRUE(toServer->fDisconnect);
}

TEST_F(ConnmanTest, LimitsWhatItSendsInADay)
{
    Connect();
    SetMockTime(1500000000);
    EXPECT_FALSE(client->OutboundTargetReached(true));
    EXPECT_EQ(client->GetMaxOutboundTimeLeftInCycle(), 0);
    EXPECT_THAT(
        LogOf([&] { client->SetMaxOutboundTarget(1000); }),
        HasSubstr("target is very small (1000 bytes) and will be overshot. Recommended minimum "
                  "is 288000000 bytes."));
    EXPECT_EQ(client->GetMaxOutboundTimeLeftInCycle(), 86400);
    EXPECT_TRUE(client->OutboundTargetReached(true));
    EXPECT_FALSE(client->OutboundTargetReached(false));

    const auto send = [&](size_t count) {
        const uint64_t nBefore = client->GetTotalBytesSent();
        client->PushMessageWithVersionAndFlag(toServer.get(), INIT_PROTO_VERSION, 0, "tx",
                                              CFlatData(buffer, buffer + count));
        EXPECT_TRUE(
            Eventually([&] { return client->GetTotalBytesSent() == nBefore + count + 24; }));
    };
    send(576);
    EXPECT_EQ(client->GetOutboundTargetBytesLeft(), 400);
    SetMockTime(1500086400);
    EXPECT_EQ(client->GetMaxOutboundTimeLeftInCycle(), 0);
    send(376);
    EXPECT_TRUE(client->OutboundTargetReached(false));
    SetMockTime(1500086401);
    send(0);
    EXPECT_EQ(client->GetOutboundTargetBytesLeft(), 976);

    // At the end of a cycle old blocks may be sent, too.
    client->SetMaxOutboundTarget(300000000);
    EXPECT_FALSE(client->OutboundTargetReached(true));
    SetMockTime(0);
}
