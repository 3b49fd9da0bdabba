#include "messages/netfulfilled.h"

#include <gtest/gtest.h>

#include "connections/node.h"
#include "consensus/chainparams.h"
#include "net/netbase.h"
#include "net/protocol.h"
#include "storage/flatdb.h"
#include "support/tempdir.h"
#include "util/time.h"

namespace
{
class NetFulfilledTest : public testing::Test
{
protected:
    static constexpr int64_t NOW = 1500000000;

    NetFulfilledTest()
    {
        SelectParams("main");
        SetMockTime(NOW);
    }
    ~NetFulfilledTest() override { SetMockTime(0); }

    static CAddress At(const char* ip, uint16_t port = 1)
    {
        return CAddress(LookupNumeric(ip, port), NODE_NETWORK);
    }
    static std::string Count(int n)
    {
        return "Nodes with fulfilled requests: " + std::to_string(n);
    }

    CNetFulfilledRequestManager requests;
    const CAddress peer = At("1.2.3.4");
};
}  // namespace

TEST_F(NetFulfilledTest, RemembersForAnHour)
{
    requests.AddFulfilledRequest(peer, "mnget");
    EXPECT_TRUE(requests.HasFulfilledRequest(At("1.2.3.4", 77), "mnget"));
    EXPECT_FALSE(requests.HasFulfilledRequest(peer, "govsync"));
    EXPECT_FALSE(requests.HasFulfilledRequest(At("1.2.3.5"), "mnget"));
    SetMockTime(NOW + 3599);
    EXPECT_TRUE(requests.HasFulfilledRequest(peer, "mnget"));
    SetMockTime(NOW + 3600);
    EXPECT_FALSE(requests.HasFulfilledRequest(peer, "mnget"));
    requests.CheckAndRemove();
    EXPECT_EQ(requests.ToString(), Count(1));
    SetMockTime(NOW + 3601);
    requests.CheckAndRemove();
    EXPECT_EQ(requests.ToString(), Count(0));
}

TEST_F(NetFulfilledTest, AConnectionIsGivenAListOnceInAWhile)
{
    CNode node(1, NODE_NETWORK, 0, INVALID_SOCKET, peer);
    EXPECT_TRUE(MayGive(node, "mnget", 3600));
    EXPECT_TRUE(MayGive(node, "govsync", 3600));
    SetMockTime(NOW + 3599);
    EXPECT_FALSE(MayGive(node, "mnget", 3600));
    CNode again(2, NODE_NETWORK, 0, INVALID_SOCKET, peer);
    EXPECT_TRUE(MayGive(again, "mnget", 3600));
    SetMockTime(NOW + 3600);
    EXPECT_TRUE(MayGive(node, "mnget", 3600));
    EXPECT_FALSE(MayGive(node, "mnget", 3600));
}

TEST_F(NetFulfilledTest, ForgetsWhatItIsTold)
{
    requests.AddFulfilledRequest(peer, "mnget");
    requests.RemoveFulfilledRequest(peer, "mnget");
    requests.RemoveFulfilledRequest(At("1.1.1.1"), "mnget");
    EXPECT_FALSE(requests.HasFulfilledRequest(peer, "mnget"));
    EXPECT_EQ(requests.ToString(), Count(1));
    requests.Clear();
    EXPECT_EQ(requests.ToString(), Count(0));
}

TEST_F(NetFulfilledTest, DropsOldEntriesWhileItRuns)
{
    requests.AddFulfilledRequest(peer, "mnget");
    SetMockTime(NOW + 3700);
    requests.AddFulfilledRequest(At("1.1.1.1"), "mnget");
    EXPECT_EQ(requests.ToString(), Count(1));
}

TEST_F(NetFulfilledTest, SurvivesARestart)
{
    const TemporaryDataDir dir;
    const CFlatDB<CNetFulfilledRequestManager> file("netfulfilled.dat", "magicFulfilledCache",
                                                    &CNetFulfilledRequestManager::CheckAndRemove);
    requests.AddFulfilledRequest(peer, "mnget");
    SetMockTime(NOW + 1000);
    requests.AddFulfilledRequest(peer, "govsync");
    ASSERT_TRUE(file.Dump(requests));
    SetMockTime(NOW + 3700);
    CNetFulfilledRequestManager loaded;
    ASSERT_TRUE(file.Load(loaded));
    EXPECT_FALSE(loaded.HasFulfilledRequest(peer, "mnget"));
    EXPECT_TRUE(loaded.HasFulfilledRequest(peer, "govsync"));
}
