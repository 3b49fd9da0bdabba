#include "connections/local.h"

#include <gmock/gmock.h>

#include <boost/thread/thread.hpp>

#include "fixture.h"

namespace
{
CService Service(const char* text)
{
    return LookupNumeric(text, 10);
}

class LocalTest : public testing::Test
{
protected:
    LocalTest() { SelectParams(CBaseChainParams::REGTEST); }
    ~LocalTest() override
    {
        mapLocalHost.clear();
        fDiscover = fListen = true;
        for (const Network net : {NET_IPV4, NET_IPV6, NET_TOR}) SetLimited(net, false);
    }
};
}  // namespace

TEST_F(LocalTest, TakesReachableAddresses)
{
    EXPECT_FALSE(AddLocal(Service("10.0.0.1"), LOCAL_MANUAL));
    EXPECT_FALSE(AddLocal(Service("127.0.0.1"), LOCAL_MANUAL));
    EXPECT_TRUE(AddLocal(Service("1.2.3.4"), LOCAL_IF));
    EXPECT_TRUE(IsLocal(Service("1.2.3.4:99")));

    fDiscover = false;
    EXPECT_FALSE(AddLocal(Service("1.2.3.5"), LOCAL_UPNP));
    EXPECT_TRUE(AddLocal(Service("1.2.3.5"), LOCAL_MANUAL));

    SetLimited(NET_IPV4);
    SetLimited(NET_UNROUTABLE);
    EXPECT_FALSE(AddLocal(Service("1.2.3.6"), LOCAL_MANUAL));
    EXPECT_FALSE(IsReachable(Service("1.2.3.6")));
    EXPECT_TRUE(IsReachable(Service("10.0.0.1")));

    EXPECT_TRUE(RemoveLocal(Service("1.2.3.4:99")));
    EXPECT_FALSE(IsLocal(Service("1.2.3.4")));
}

TEST_F(LocalTest, ScoresGrowWithConfirmations)
{
    const CService addr = Service("1.2.3.4:5");
    EXPECT_FALSE(SeenLocal(addr));
    AddLocal(addr, LOCAL_IF);
    EXPECT_EQ(GetnScore(addr), 1);
    AddLocal(Service("1.2.3.4:6"), LOCAL_IF);
    EXPECT_EQ(GetnScore(addr), 2);
    EXPECT_TRUE(AddLocal(addr, LOCAL_NONE));
    EXPECT_EQ(GetnScore(addr), 2);
    EXPECT_TRUE(SeenLocal(addr));
    EXPECT_EQ(GetnScore(addr), 3);
    CService best;
    EXPECT_TRUE(GetLocal(best));
    EXPECT_EQ(best, Service("1.2.3.4:6"));
}

TEST_F(LocalTest, ChoosesTheAddressThatAPartnerReachesBest)
{
    const CService onion = Service("aaaaaaaaaaaaaaaa.onion:1");
    AddLocal(Service("1.2.3.4"), LOCAL_MANUAL);
    AddLocal(Service("1.2.3.5"), LOCAL_IF);
    AddLocal(onion, LOCAL_MANUAL);
    const CService torPeer = Service("bbbbbbbbbbbbbbbb.onion");
    const CService ipv4Peer = Service("5.6.7.8");
    CService best;
    EXPECT_TRUE(GetLocal(best, &torPeer));
    EXPECT_EQ(best, onion);
    EXPECT_TRUE(GetLocal(best, &ipv4Peer));
    EXPECT_EQ(best, Service("1.2.3.4"));
    const CNode peer(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(ipv4Peer, NODE_NONE));
    EXPECT_EQ(GetLocalAddress(peer).nServices, NODE_NETWORK);

    fListen = false;
    const CAddress none = GetLocalAddress(peer);
    EXPECT_FALSE(none.IsRoutable());
    EXPECT_EQ(none.GetPort(), GetListenPort());
}

// Where its own address is too long to be told, the public one was all that there is.
TEST_F(LocalTest, VisitorsOfTheOnionServiceDoNotLearnWhereItIs)
{
    AddLocal(Service("1.2.3.4"), LOCAL_MANUAL);
    CNode visitor(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(Service("127.0.0.1"), NODE_NONE), "",
                  true);
    visitor.fSuccessfullyConnected = true;
    visitor.addrLocal = Service("1.2.3.4");
    AdvertiseLocal(&visitor);
    EXPECT_TRUE(visitor.vAddrToSend.empty());

    const CService onion = Service("aaaaaaaaaaaaaaaa.onion:1");
    AddLocal(onion, LOCAL_MANUAL);
    AdvertiseLocal(&visitor);
    ASSERT_EQ(visitor.vAddrToSend.size(), 1);
    EXPECT_EQ(visitor.vAddrToSend[0], onion);
}

// A node that calls only a neighbour on its own network is found by others through him alone.
TEST_F(LocalTest, NeighboursThatItCallsLearnThePublicAddress)
{
    AddLocal(Service("1.2.3.4"), LOCAL_MANUAL);
    const auto tells = [](const CService& addr) {
        CNode peer(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(addr, NODE_NONE));
        return GetLocalAddress(peer).IsRoutable();
    };
    EXPECT_TRUE(tells(Service("192.168.1.2")));
    EXPECT_FALSE(tells(CService())) << "called by an onion name";
}

TEST_F(LocalTest, AdvertisesWhatThePeerSeesNowAndThen)
{
    CNode node(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(Service("5.6.7.8"), NODE_NETWORK));
    AdvertiseLocal(&node);
    node.fSuccessfullyConnected = true;
    AdvertiseLocal(&node);
    EXPECT_TRUE(node.vAddrToSend.empty());

    node.addrLocal = Service("1.2.3.9:77");
    AdvertiseLocal(&node);
    ASSERT_EQ(node.vAddrToSend.size(), 1);
    EXPECT_EQ(node.vAddrToSend[0], CService(node.addrLocal, GetListenPort()));
    EXPECT_EQ(node.vAddrToSend[0].nServices, NODE_NETWORK) << "peers pass over all others";

    AddLocal(Service("1.2.3.4"), LOCAL_IF);
    node.vAddrToSend.clear();
    for (int i = 0; i < 100; ++i) AdvertiseLocal(&node);
    const auto seen = std::ranges::count(node.vAddrToSend, std::string("1.2.3.9"),
                                         [](const CAddress& a) { return a.ToStringIP(); });
    EXPECT_GT(seen, 10);
    EXPECT_LT(seen, 90);
}

TEST_F(LocalTest, DiscoversNothingOnTheLoopback)
{
    boost::thread_group threads;
    Discover(threads);
    for (const auto& [addr, info] : mapLocalHost) EXPECT_TRUE(addr.IsRoutable());
}
