#include <gmock/gmock.h>
#include <sys/socket.h>

#include "fixture.h"
#include "log_capture.h"
#include "util/endian.h"
#include "util/time.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{
class NodeTest : public testing::Test
{
protected:
    NodeTest() { SelectParams(CBaseChainParams::REGTEST); }

    bool Receive(const std::string& bytes)
    {
        return node.ReceiveMsgBytes(bytes.data(), bytes.size(), fComplete);
    }
    std::vector<std::string> Received()
    {
        std::vector<std::string> result;
        for (const CNetMessage& msg : node.vRecvMsg) {
            if (msg.complete()) {
                result.push_back(msg.hdr.GetCommand() + ":" +
                                 std::string(msg.vRecv.begin(), msg.vRecv.end()));
            }
        }
        return result;
    }

    const CAddress address{LookupNumeric("1.2.3.4:5"), NODE_NETWORK};
    CNode node{7, NODE_NETWORK, 0, INVALID_SOCKET, address};
    bool fComplete = false;
};

// A header that announces a payload of that size.
std::string HeaderFor(uint32_t size)
{
    std::string header = Frame("tx", "");
    WriteLE(header.data() + CMessageHeader::MESSAGE_SIZE_OFFSET, size);
    return header;
}
}  // namespace

TEST_F(NodeTest, FramesSeveralMessagesAndAPartOfTheNext)
{
    ASSERT_TRUE(Receive(Frame("ping", "12345678") + Frame("verack", "") +
                        Frame("tx", "abc").substr(0, 10)));
    EXPECT_TRUE(fComplete);
    EXPECT_THAT(Received(), ElementsAre("ping:12345678", "verack:"));
    EXPECT_EQ(node.vRecvMsg.back().nHdrPos, 10);

    ASSERT_TRUE(Receive(Frame("tx", "abc").substr(10)));
    EXPECT_THAT(Received(), ElementsAre("ping:12345678", "verack:", "tx:abc"));
    EXPECT_EQ(node.nRecvBytes, 3 * 24 + 8 + 3);
}

TEST_F(NodeTest, FramesMessagesThatComeByteByByte)
{
    const std::string bytes = Frame("ping", "12345678") + Frame("nonsense", "x");
    for (const char c : bytes) ASSERT_TRUE(Receive(std::string(1, c)));
    EXPECT_THAT(Received(), ElementsAre("ping:12345678", "nonsense:x"));

    CNodeStats stats;
    node.copyStats(stats);
    EXPECT_EQ(stats.mapBytesRecvPerMsg["ping"], 32);
    EXPECT_EQ(stats.mapBytesRecvPerMsg["*other*"], 25);
    EXPECT_EQ(stats.mapBytesRecvPerMsg["tx"], 0);
}

TEST_F(NodeTest, RefusesImpossibleSizes)
{
    EXPECT_TRUE(Receive(HeaderFor(MAX_PROTOCOL_MESSAGE_LENGTH)));
    // Memory is taken only for the bytes received.
    ASSERT_TRUE(Receive("x"));
    EXPECT_LT(node.vRecvMsg.back().vRecv.size(), 300000);

    node.vRecvMsg.clear();
    SetDebugCategories({"net"});
    const std::string log =
        LogOf([&] { EXPECT_FALSE(Receive(HeaderFor(MAX_PROTOCOL_MESSAGE_LENGTH + 1))); });
    SetDebugCategories({});
    EXPECT_THAT(log, HasSubstr("Oversized message from peer=7, disconnecting\n"));

    node.vRecvMsg.clear();
    EXPECT_FALSE(Receive(HeaderFor(0x2000001)));
    node.vRecvMsg.clear();
    EXPECT_FALSE(Receive(std::string(24, '\xff')));
}

TEST_F(NodeTest, KeepsItsFirstSendVersion)
{
    EXPECT_THAT(LogOf([&] { EXPECT_EQ(node.GetSendVersion(), INIT_PROTO_VERSION); }),
                HasSubstr("Requesting unset send version for node: 7. Using 209"));
    node.SetSendVersion(70210);
    EXPECT_THAT(LogOf([&] { node.SetSendVersion(209); }),
                HasSubstr("Refusing to change from 70210 to 209"));
    EXPECT_EQ(node.GetSendVersion(), 70210);
}

TEST_F(NodeTest, AnnouncesNoTransactionThatThePeerKnows)
{
    const uint256 hash = uint256S("11");
    node.AddInventoryKnown(CInv(MSG_TX, hash));
    node.PushInventory(CInv(MSG_TX, hash));
    node.PushInventory(CInv(MSG_BLOCK, hash));
    node.PushInventory(CInv(MSG_TX, uint256S("12")));
    EXPECT_THAT(node.vInventoryToSend,
                ElementsAre(CInv(MSG_BLOCK, hash), CInv(MSG_TX, uint256S("12"))));
}

TEST_F(NodeTest, QueuesABoundedNumberOfNewAddresses)
{
    node.PushAddress(CAddress());
    node.addrKnown.insert(address.GetKey());
    node.PushAddress(address);
    EXPECT_TRUE(node.vAddrToSend.empty());

    for (uint16_t port = 1; port <= MAX_ADDR_TO_SEND + 5; ++port) {
        node.PushAddress(CAddress(CService(address, port + 100), NODE_NETWORK));
    }
    EXPECT_EQ(node.vAddrToSend.size(), MAX_ADDR_TO_SEND);
}

TEST_F(NodeTest, TellsItsStatistics)
{
    node.nPingUsecTime = 1500000;
    node.nPingNonceSent = 1;
    node.nPingUsecStart = GetSteadyMicros() - 3000000;
    CNodeStats stats;
    node.copyStats(stats);
    EXPECT_EQ(stats.strAddrName, "1.2.3.4:5");
    EXPECT_EQ(stats.strAddrLocal, "");
    EXPECT_EQ(stats.dPingSeconds, 1.5);
    EXPECT_NEAR(stats.dPingWaitSeconds, 3, 1);
    EXPECT_GT(stats.dMinPingSeconds, 1e12);

    node.addrLocal = LookupNumeric("5.6.7.8:9");
    node.nPingNonceSent = 0;
    node.copyStats(stats);
    EXPECT_EQ(stats.strAddrLocal, "5.6.7.8:9");
    EXPECT_EQ(stats.dPingWaitSeconds, 0);
}
