#include "net/protocol.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <stdexcept>

#include "log_capture.h"
#include "net/netbase.h"
#include "serialize/streams.h"
#include "util/strencodings.h"

using namespace std::string_literals;

constexpr CMessageHeader::MessageStart START = {0xf9, 0xbe, 0xb4, 0xd9};

TEST(MessageHeader, HasItsPlaceForEverything)
{
    CDataStream stream(SER_NETWORK, INIT_PROTO_VERSION);
    stream << CMessageHeader(START, "version", 0x010203);
    EXPECT_EQ(HexStr(stream), "f9beb4d976657273696f6e00000000000302010000000000");

    CMessageHeader header({});
    stream >> header;
    EXPECT_TRUE(header.IsValid(START));
    EXPECT_EQ(header.GetCommand(), "version");
    EXPECT_EQ(header.nMessageSize, 0x010203u);
    EXPECT_FALSE(header.IsValid({1, 2, 3, 4}));
    EXPECT_EQ(CMessageHeader(START, "thirteen chars", 0).GetCommand(), "thirteen cha");
}

TEST(MessageHeader, ChecksTheCommand)
{
    struct {
        std::string command;
        bool valid;
    } const cases[] = {
        {"version", true},  {"twelve chars", true}, {"", true},          {"a~ b", true},
        {"ver\0x"s, false}, {"ver\x7f", false},     {"\x80", false},     {"ver\n", false},
        {"\0"s, true},      {"\0a"s, false},        {"\xff\xff", false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(CMessageHeader(START, c.command, 0).IsValid(START), c.valid) << c.command;
    }
}

TEST(MessageHeader, BoundsTheSize)
{
    EXPECT_TRUE(CMessageHeader(START, "tx", 33554432).IsValid(START));
    EXPECT_EQ(LogOf([] { EXPECT_FALSE(CMessageHeader(START, "tx", 33554433).IsValid(START)); }),
              "CMessageHeader::IsValid(): (tx, 33554433 bytes) nMessageSize > MAX_SIZE\n");
}

TEST(Inventory, NamesKnownTypes)
{
    const uint256 hash = uint256S("ab");
    const char* texts[] = {"tx",    "block",  "filtered block", "ix",    "txlvote",
                           "spork", "mnw",    "mnwb",           "mvote", "mprop",
                           "fbs",   "fbvote", "mn quorum",      "mnb",   "mnp",
                           "ubtx",  "govobj", "govobjvote",     "mnv"};
    int type = 1;
    for (const char* text : texts) EXPECT_EQ(CInv(type++, hash).GetCommand(), text);

    for (const int unknown : {0, 20, -1}) {
        const CInv inv(unknown, hash);
        EXPECT_FALSE(inv.IsKnownType());
        EXPECT_THROW(inv.GetCommand(), std::out_of_range);
    }
    EXPECT_EQ(CInv(20, hash).ToString(), "0x00000014 " + hash.ToString());
    EXPECT_EQ(CInv(-1, hash).ToString(), "0xffffffff " + hash.ToString());
    EXPECT_EQ(CInv(MSG_TX, hash).ToString(), "tx " + hash.ToString());
    EXPECT_LT(CInv(MSG_TX, hash), CInv(MSG_BLOCK, uint256()));
}

TEST(MessageTypes, AreEachListedOnce)
{
    const std::vector<std::string>& types = getAllNetMessageTypes();
    const std::set<std::string> distinct(types.begin(), types.end());
    EXPECT_EQ(types.size(), 44u);
    EXPECT_EQ(distinct.size(), 44u);
    EXPECT_TRUE(distinct.count(NetMsgType::MNVERIFY));
    EXPECT_FALSE(distinct.count(NetMsgType::MASTERNODEPAYMENTBLOCK));
}

TEST(Address, CarriesWhatItsStreamAsksFor)
{
    CAddress address(LookupNumeric("1.2.3.4", 0x1234),
                     static_cast<ServiceFlags>(NODE_NETWORK | 1ull << 40));
    address.nTime = 0x05060708;
    const std::string time = "08070605";
    const std::string rest =
        "0100000000010000"
        "00000000000000000000ffff010203041234";
    struct {
        int type, version;
        std::string hex;
        uint32_t time;
    } const cases[] = {
        {SER_NETWORK, PROTOCOL_VERSION, time + rest, address.nTime},
        {SER_NETWORK, INIT_PROTO_VERSION, rest, CAddress::TIME_UNKNOWN},
        {SER_GETHASH, PROTOCOL_VERSION, rest, CAddress::TIME_UNKNOWN},
        {SER_DISK, 1, "01000000" + time + rest, address.nTime},
    };
    for (const auto& c : cases) {
        CDataStream stream(c.type, c.version);
        stream << address;
        EXPECT_EQ(HexStr(stream), c.hex);
        CAddress back;
        back.nTime = 1;
        stream >> back;
        EXPECT_EQ(back, address);
        EXPECT_EQ(back.nServices, address.nServices);
        EXPECT_EQ(back.nTime, c.time);
    }
}
