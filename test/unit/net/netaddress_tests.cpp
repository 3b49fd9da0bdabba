/*
 * Tests addresses, services and subnets from text to internal form and back. Addr and SubNet parse
 * the text of a case without resolving names and fail the test when it is refused, so the tables
 * can be written as strings. Compared are then the network and group, the rating between two
 * addresses, the order, the socket form and which addresses a subnet takes.
 */
#include "net/netaddress.h"

#include <gtest/gtest.h>
#include <netinet/in.h>

#include "net/netbase.h"
#include "serialize/streams.h"
#include "util/strencodings.h"

namespace
{
CNetAddr Addr(const std::string& text)
{
    CNetAddr addr;
    // EXPECT, since ASSERT cannot leave a function that returns a value; the caller goes on with
    // whatever addr holds.
    EXPECT_TRUE(LookupHost(text.c_str(), addr, false)) << text;
    return addr;
}

CSubNet SubNet(const std::string& text)
{
    CSubNet subnet;
    EXPECT_TRUE(LookupSubNet(text.c_str(), subnet)) << text;
    return subnet;
}

const std::string ONION = "5wyqrzbvrdsumnok.onion";
}  // namespace

TEST(NetAddress, BelongsToItsNetworkAndGroup)
{
    struct {
        std::string text;
        Network network;
        // The first byte stands for the kind: 0 unroutable, 1 IPv4, 2 IPv6, 3 Tor. An IPv6 address
        // that carries an IPv4 one groups as that: in the row with 9999 the last four bytes are
        // inverted, so fefd:fcfb is 1.2.3.4. Partly used bytes are filled with ones: 0x12 becomes
        // 0x1F where 36 bits count, and the onion name's first byte 0xED becomes 0xEF.
        std::vector<unsigned char> group;
        // Unroutable addresses may still be valid; rows mark only those that are not.
        bool valid = true;
    } const cases[] = {
        {"0.0.0.0", NET_UNROUTABLE, {0}, false},
        {"255.255.255.255", NET_UNROUTABLE, {0}, false},
        {"::", NET_UNROUTABLE, {0}, false},
        {"2001:db8::1", NET_UNROUTABLE, {0}, false},
        {"0:0:0:ff:ff01:203:400:0", NET_UNROUTABLE, {0}, false},  // read three bytes out of step
        {"127.0.0.1", NET_UNROUTABLE, {0}},
        {"0.1.2.3", NET_UNROUTABLE, {0}},
        {"::1", NET_UNROUTABLE, {0}},
        {"10.1.2.3", NET_UNROUTABLE, {0}},
        {"192.168.1.1", NET_UNROUTABLE, {0}},
        {"172.31.1.1", NET_UNROUTABLE, {0}},
        {"172.32.1.1", NET_IPV4, {1, 172, 32}},
        {"198.19.1.1", NET_UNROUTABLE, {0}},
        {"169.254.1.1", NET_UNROUTABLE, {0}},
        {"100.127.1.1", NET_UNROUTABLE, {0}},
        {"100.128.1.1", NET_IPV4, {1, 100, 128}},
        {"203.0.113.7", NET_UNROUTABLE, {0}},
        {"fe80::1", NET_UNROUTABLE, {0}},
        {"fd00::1", NET_UNROUTABLE, {0}},
        {"2001:10::1", NET_UNROUTABLE, {0}},
        {"1.2.3.4", NET_IPV4, {1, 1, 2}},
        {"::ffff:0:102:304", NET_IPV6, {1, 1, 2}},
        {"64:ff9b::102:304", NET_IPV6, {1, 1, 2}},
        {"2002:102:304::", NET_IPV6, {1, 1, 2}},
        {"2001:0:9999:9999:9999:9999:fefd:fcfb", NET_IPV6, {1, 1, 2}},
        {"2001:470:1234:5678::", NET_IPV6, {2, 0x20, 0x01, 0x04, 0x70, 0x1F}},
        {"2a00:1450:4001::8", NET_IPV6, {2, 0x2a, 0x00, 0x14, 0x50}},
        {ONION, NET_TOR, {3, 0xEF}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        const CNetAddr addr = Addr(c.text);
        EXPECT_EQ(addr.IsValid(), c.valid);
        EXPECT_EQ(addr.GetNetwork(), c.network);
        EXPECT_EQ(addr.GetGroup(), c.group);
    }
}

TEST(NetAddress, RatesItsReachability)
{
    const CNetAddr ipv4 = Addr("1.2.3.4"), ipv6 = Addr("2a00::1"), tor = Addr(ONION);
    const CNetAddr teredo = Addr("2001::1"), tunnel = Addr("2002:102:304::"),
                   lan = Addr("10.0.0.1");
    // The ratings below follow this order. A null partner is an unknown one and rates like the
    // private address.
    const CNetAddr* partners[] = {&ipv4, &ipv6, &tor, &teredo, &lan, nullptr};
    struct {
        const CNetAddr& ours;
        std::vector<int> ratings;
    } const cases[] = {
        {ipv4, {4, 4, 4, 4, 4, 4}}, {ipv6, {1, 5, 1, 3, 3, 3}},   {tunnel, {1, 3, 1, 3, 3, 3}},
        {tor, {1, 1, 6, 1, 6, 6}},  {teredo, {1, 2, 1, 2, 2, 2}}, {lan, {0, 0, 0, 0, 0, 0}},
    };
    for (const auto& c : cases) {
        std::vector<int> ratings;
        for (const CNetAddr* partner : partners)
            ratings.push_back(c.ours.GetReachabilityFrom(partner));
        EXPECT_EQ(ratings, c.ratings) << c.ours.ToString();
    }
}

TEST(NetAddress, TakesOnionNamesOnly)
{
    CNetAddr addr;
    // A name needs 16 base32 digits, 80 bits, and the ending in lower case; 15 and 18 digits are
    // refused.
    for (const char* name : {".onion", "5wyqrzbvrdsumnok.ONION", "5wyqrzbvrdsumno.onion",
                             "5wyqrzbvrdsumnokaa.onion", "5wyqrzbvrdsumnok"}) {
        EXPECT_FALSE(addr.SetSpecial(name)) << name;
    }
    // The failures have left the address as it was.
    EXPECT_EQ(addr, CNetAddr());
    EXPECT_TRUE(addr.SetSpecial(ONION));
    EXPECT_TRUE(addr.IsTor());
    EXPECT_EQ(addr.ToString(), ONION);
}

TEST(NetAddress, TextForms)
{
    EXPECT_EQ(CService(Addr("1.2.3.4"), 80).ToString(), "1.2.3.4:80");
    EXPECT_EQ(CService(Addr("2a00::1"), 80).ToString(), "[2a00::1]:80");
    EXPECT_EQ(CService(Addr("2a00::1"), 80).ToString(false), "[2a00:0:0:0:0:0:0:1]:80");
    EXPECT_EQ(CService(Addr(ONION), 80).ToString(), ONION + ":80");
}

TEST(Service, ConvertsToAndFromSocketAddresses)
{
    sockaddr_storage storage;
    auto* address = reinterpret_cast<sockaddr*>(&storage);
    for (const char* text : {"1.2.3.4", "2a00::1"}) {
        const CService service(Addr(text), 8333);
        // Goes in as the room available and comes out as the size used. One byte less must fail.
        socklen_t length = sizeof(storage);
        ASSERT_TRUE(service.GetSockAddr(address, &length));
        CService back;
        EXPECT_TRUE(back.SetSockAddr(address));
        EXPECT_EQ(back, service);
        EXPECT_EQ(length, service.IsIPv4() ? sizeof(sockaddr_in) : sizeof(sockaddr_in6));
        length -= 1;
        EXPECT_FALSE(service.GetSockAddr(address, &length));
    }
    socklen_t length = sizeof(storage);
    // A Tor address has no socket form.
    EXPECT_FALSE(CService(Addr(ONION), 1).GetSockAddr(address, &length));
    address->sa_family = AF_UNIX;
    EXPECT_FALSE(CService().SetSockAddr(address));
}

TEST(Service, OrdersByAddressThenPort)
{
    // Ports 2 and 256 tell a numeric order from one by little-endian bytes, where 00 01 would come
    // before 02 00.
    const CService low(Addr("1.2.3.4"), 2), high(Addr("1.2.3.4"), 256), next(Addr("1.2.3.5"), 1);
    EXPECT_LT(low, high);
    EXPECT_LT(high, next);
    EXPECT_NE(low, high);
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << low;
    // An IPv4 address lies behind ten zero bytes and ffff; the port follows with its high byte
    // first.
    EXPECT_EQ(HexStr(stream), "00000000000000000000ffff010203040002");
    EXPECT_EQ(HexStr(stream), HexStr(low.GetKey()));
}

TEST(SubNet, MatchesAndPrints)
{
    struct {
        std::string subnet, text;
        std::vector<std::string> in, out;
    } const cases[] = {
        {"1.2.3.4/24", "1.2.3.0/24", {"1.2.3.0", "1.2.3.255"}, {"1.2.4.0", "::102:304"}},
        {"1.2.3.4/255.255.255.0", "1.2.3.0/24", {"1.2.3.9"}, {"1.2.4.0"}},
        {"1.2.3.4/255.0.255.0", "1.0.3.0/255.0.255.0", {"1.99.3.9"}, {"1.2.4.0"}},
        {"1.2.3.4", "1.2.3.4/32", {"1.2.3.4"}, {"1.2.3.5"}},
        {"1.2.3.4/0", "0.0.0.0/0", {"9.9.9.9"}, {"2a00::1", "0.0.0.0"}},
        {"2a00::1", "2a00::1/128", {"2a00::1"}, {"2a00::2"}},
        {"2a00::1/17", "2a00::/17", {"2a00:7fff::"}, {"2a00:8000::"}},
        {"2a00::1/ffff:0:ffff::", "2a00::/ffff:0:ffff:0:0:0:0:0", {"2a00:5::"}, {"2a00:5:1::"}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.subnet);
        const CSubNet subnet = SubNet(c.subnet);
        EXPECT_EQ(subnet.ToString(), c.text);
        EXPECT_EQ(SubNet(c.text), subnet);
        for (const std::string& addr : c.in) EXPECT_TRUE(subnet.Match(Addr(addr))) << addr;
        for (const std::string& addr : c.out) EXPECT_FALSE(subnet.Match(Addr(addr))) << addr;
    }
}

TEST(SubNet, RefusesWhatIsNone)
{
    CSubNet subnet;
    EXPECT_FALSE(subnet.Match(Addr("1.2.3.4")));
    for (const char* text : {"1.2.3.4/33", "1.2.3.4/-1", "1.2.3.4/abc", "2a00::/129",
                             "localhost/24", "", "/8", "0.0.0.0"}) {
        EXPECT_FALSE(LookupSubNet(text, subnet)) << text;
    }
    // A length beyond 32 gives a subnet that does not even match its own address.
    EXPECT_FALSE(CSubNet(Addr("1.2.3.4"), 33).Match(Addr("1.2.3.4")));
}
