// Every message in every shape: nothing stops the node, and only what no honest peer would send is
// charged.
#include <gmock/gmock.h>

#include "log_capture.h"
#include "messages/extensions.h"
#include "support/reject.h"
#include "support/testpeer.h"
#include "util/args.h"
#include "util/random.h"

#include <bit>

using testing::HasSubstr;

namespace
{
CDataStream Bytes(size_t count, unsigned char value = 0)
{
    CDataStream bytes(SER_NETWORK, PROTOCOL_VERSION);
    bytes.resize(count);
    std::fill(bytes.begin(), bytes.end(), value);
    return bytes;
}

template <typename... Args>
CDataStream Payload(const Args&... args)
{
    CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
    (void)(payload << ... << args);
    return payload;
}

// A count without the items that it promises.
CDataStream Promise(uint64_t count)
{
    CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
    WriteCompactSize(payload, count);
    return payload;
}

class MessagesTest : public testing::Test
{
protected:
    TestNode node;
};
}  // namespace

TEST_F(MessagesTest, SurvivesAnyPayloadOfAnyCommand)
{
    const auto other = node.Connect();
    for (const std::string& command : getAllNetMessageTypes()) {
        SCOPED_TRACE(command);
        for (const CDataStream& payload :
             {Bytes(0), Bytes(1), Bytes(3), Bytes(40), Bytes(1000), Bytes(1000, 0xff),
              Bytes(200, 1), Promise(0x1ffffff), Promise(0x2000001), Promise(UINT64_MAX)}) {
            const auto peer = node.Connect();
            peer->SendRaw(command, payload);
            peer->Send("ping", uint64_t{99});
            // An answer, or the end of the connection.
            try {
                peer->Receive("pong");
            } catch (const std::runtime_error& e) {
                EXPECT_THAT(e.what(), HasSubstr("disconnected"));
            }
        }
    }
    other->Sync();
}

TEST_F(MessagesTest, CorruptsThemWhenAsked)
{
    const auto peer = node.Connect();
    SetArg("-fuzzmessagestest", "1");
    peer->Send("ping", uint64_t{0});
    EXPECT_EQ(std::popcount(peer->Receive<uint64_t>("pong")), 1);
    EraseArg("-fuzzmessagestest");
}

TEST_F(MessagesTest, ChargesWhatNoHonestPeerSends)
{
    const CInv item(MSG_TX, uint256());
    const struct {
        const char* command;
        CDataStream payload;
        int score;
    } cases[] = {
        {"inv", Payload(std::vector<CInv>(50001, item)), 20},
        {"inv", Payload(std::vector<CInv>(50000, item)), 0},
        {"inv", Payload(std::vector{CInv(77, uint256())}), 0},
        {"getdata", Payload(std::vector<CInv>(50001, item)), 20},
        {"addr", Payload(std::vector<CAddress>(1001)), 20},
        {"addr", Payload(std::vector<CAddress>(1000)), 0},
        {"headers", Promise(2001), 20},
        {"headers", Promise(2000), 0},
        {"headers", Promise(0), 0},
        {"filteradd", Payload(std::vector<unsigned char>(521)), 100},
        {"filteradd", Payload(std::vector<unsigned char>(520)), 0},
        {"filterload",
         Payload(std::vector<unsigned char>(36001), uint32_t{1}, uint32_t{0}, uint8_t{0}), 100},
        {"filterload",
         Payload(std::vector<unsigned char>(10), uint32_t{51}, uint32_t{0}, uint8_t{0}), 100},
        {"filterload",
         Payload(std::vector<unsigned char>(10), uint32_t{5}, uint32_t{0}, uint8_t{0}), 0},
        {"alert", Payload(std::vector<unsigned char>(5), std::vector<unsigned char>(70)), 0},
        {"mnwb", Bytes(5), 0},
        {"notfound", Bytes(5), 0},
        {"garbage", Bytes(5), 0},
    };
    for (const auto& [command, payload, score] : cases) {
        SCOPED_TRACE(std::string(command) + " of " + std::to_string(payload.size()));
        const auto peer = node.Connect();
        const CNodeRef remote = node.NodeOf(*peer);
        peer->SendRaw(command, payload);
        if (score >= 100) {
            EXPECT_TRUE(peer->WaitForDisconnect());
            EXPECT_FALSE(node.connman.IsBanned(remote->addr)) << "it is on this machine";
        } else {
            peer->Sync();
            EXPECT_EQ(node.ScoreOf(*peer), score);
        }
    }
}

TEST(MessagesWithoutFiltersTest, RefusesFiltersThatItDoesNotOffer)
{
    TestNode node(NODE_NETWORK);
    for (const char* command : {"filterload", "filteradd", "filterclear"}) {
        const auto peer = node.Connect();
        peer->Send(command);
        EXPECT_TRUE(peer->WaitForDisconnect()) << command;
    }
}

TEST(MessagesWithoutFiltersTest, MayDropWhoeverAsksForFiltersFirst)
{
    TestNode node(NODE_NETWORK);
    TestPeer scored(node.address);
    scored.Send("filterclear");
    EXPECT_TRUE(WaitUntil([&] { return node.ScoreOf(scored) == 1; }));
    SetArg("-enforcenodebloom", "1");
    TestPeer dropped(node.address);
    dropped.Send("filterclear");
    EXPECT_TRUE(dropped.WaitForDisconnect());
    EraseArg("-enforcenodebloom");
}

TEST_F(MessagesTest, TellsThePeerWhatItCouldNotRead)
{
    const auto peer = node.Connect();
    const std::string log = LogOf([&] {
        peer->SendRaw("ping", Bytes(7));
        const Reject reject = ReceiveReject(*peer);
        EXPECT_EQ(reject.command, "ping");
        EXPECT_EQ(reject.code, 1);
        EXPECT_EQ(reject.reason, "error parsing message");
        EXPECT_TRUE(reject.hash.IsNull());
        peer->Sync();
    });
    EXPECT_THAT(log, HasSubstr("ProcessMessages(ping, 7 bytes): Exception '"));
    EXPECT_THAT(log,
                HasSubstr("normally caused by a message being shorter than its stated length"));
    EXPECT_THAT(log, HasSubstr("ProcessMessages(ping, 7 bytes) FAILED peer="));
    // A complaint that cannot be read is not answered with another one.
    peer->SendRaw("reject", Bytes(1, 100));
    EXPECT_FALSE(peer->TryReceive("reject"));
}

TEST_F(MessagesTest, OnePeerFillsOnlyAPartOfTheLog)
{
    const auto flooder = node.Connect();
    const auto other = node.Connect();
    const auto sendEmptyPings = [](TestPeer& peer, int count) {
        return LogOf([&] {
            for (int i = 0; i < count; ++i) peer.Send("ping");
            peer.Sync();
        });
    };
    EXPECT_LT(sendEmptyPings(*flooder, 1500).size(), 70000u);
    EXPECT_THAT(sendEmptyPings(*other, 1), testing::HasSubstr("FAILED"));
}

TEST_F(MessagesTest, DropsWhatWasDamagedOnTheWay)
{
    const auto peer = node.Connect();
    CMessageHeader header(Params().MessageStart(), "getaddr", 0);
    const auto send = [&] {
        CDataStream bytes(SER_NETWORK, PROTOCOL_VERSION);
        bytes << header;
        peer->SendBytes(std::string(bytes.begin(), bytes.end()));
    };
    const std::string log = LogOf([&] {
        send();
        header = CMessageHeader(Params().MessageStart(), "get\naddr", 0);
        send();
        peer->Sync();
    });
    EXPECT_THAT(log,
                HasSubstr("ProcessMessages(getaddr, 0 bytes): CHECKSUM ERROR expected 5df6e0e2 "
                          "was 00000000"));
    EXPECT_THAT(log, HasSubstr("PROCESSMESSAGE: ERRORS IN HEADER getaddr peer="));
    EXPECT_EQ(node.ScoreOf(*peer), 0);

    header = CMessageHeader({1, 2, 3, 4}, "getaddr", 0);
    send();
    EXPECT_TRUE(peer->WaitForDisconnect());
}

TEST(ServicesTest, GetTheirMessagesInOrder)
{
    std::vector<std::string> calls;
    const auto handler = [&](const std::string& name) {
        return [&calls, name](CNode*, const std::string& command, CDataStream& payload, CConnman&) {
            uint32_t value;
            payload >> value;
            calls.push_back(name + " " + command + " " + std::to_string(value));
        };
    };
    RegisterMessageHandler(PeerService::MIXING_SERVER, {"uba", "ubq"}, handler("server"));
    RegisterMessageHandler(PeerService::MIXING_CLIENT, {"ubq"}, handler("client"));
    RegisterInventoryType(MSG_SPORK, {.have = [](const CInv& inv) { return inv.hash.IsNull(); },
                                      .serve =
                                          [](const CInv& inv, CNode* to, CConnman& connman) {
                                              if (!inv.hash.IsNull()) return false;
                                              connman.PushMessageWithVersionAndFlag(
                                                  to, 0, 0, "spork", uint32_t{5});
                                              return true;
                                          }});
    TestNode node;
    const auto peer = node.Connect();
    peer->Send("ubq", uint32_t{7});
    peer->Send("uba", uint32_t{8});
    peer->Send("ubi", uint32_t{9});
    peer->Sync();
    EXPECT_EQ(calls, (std::vector<std::string>{"client ubq 7", "server ubq 7", "server uba 8"}));

    const uint256 unknown = GetRandHash();
    peer->Send("inv", std::vector{CInv(MSG_SPORK, uint256()), CInv(MSG_SPORK, unknown),
                                  CInv(MSG_GOVERNANCE_OBJECT, unknown)});
    EXPECT_EQ(peer->Receive<std::vector<CInv>>("getdata"), std::vector{CInv(MSG_SPORK, unknown)});
    peer->Send("getdata", std::vector{CInv(MSG_SPORK, unknown), CInv(MSG_SPORK, uint256()),
                                      CInv(MSG_BUDGET_VOTE, unknown), CInv(MSG_TX, unknown)});
    EXPECT_EQ(peer->Receive<uint32_t>("spork"), 5);
    EXPECT_EQ(peer->Receive<std::vector<CInv>>("notfound"),
              (std::vector{CInv(MSG_SPORK, unknown), CInv(MSG_BUDGET_VOTE, unknown),
                           CInv(MSG_TX, unknown)}));
}
