#include "net/banentry.h"

#include <gmock/gmock.h>

#include <arpa/inet.h>

#include "net/netbase.h"
#include "util/tinyformat.h"

using testing::SizeIs;

namespace
{
void Ban(banmap_t& bans, const std::string& address, int64_t end, BanReason reason)
{
    CBanEntry entry;
    entry.nBanUntil = end;
    entry.banReason = reason;
    const CNetAddr addr = LookupNumeric(address.c_str());
    bans[CSubNet(addr)] = entry;
    if (reason == BanReasonNodeMisbehaving) BoundBans(bans, addr);
}

std::string Hex(int number)
{
    return tinyformat::format("%x", number);
}
}  // namespace

TEST(BanListTest, OneNetworkTakesOneEntryInTheEnd)
{
    banmap_t bans, unbounded;
    Ban(bans, "2a02:db8::1234", 5, BanReasonManuallyAdded);
    Ban(bans, "2a02:db9::1", 5, BanReasonNodeMisbehaving);
    size_t most = 0;
    for (int i = 0; i < 16 * 16 * 16 * 16; ++i) {
        const std::string address =
            "2a02:db8:" + Hex(i >> 8) + ":" + Hex(i >> 4 & 15) + "::" + Hex(i & 15);
        // A banned peer does not connect again.
        if (std::ranges::any_of(bans, [addr = LookupNumeric(address.c_str())](const auto& ban) {
                return ban.first.Match(addr);
            })) {
            continue;
        }
        Ban(bans, address, 1000 + i, BanReasonNodeMisbehaving);
        most = std::max(most, bans.size());
    }
    EXPECT_LT(most, 60);
    EXPECT_THAT(bans, SizeIs(3));
    const CSubNet network(LookupNumeric("2a02:db8::"), 32);
    EXPECT_GT(bans.at(network).nBanUntil, 1000);
    EXPECT_STREQ(bans.at(network).ReasonText(), "node misbehaving");
}

TEST(BanListTest, StrangersDoNotShutOutTheirProvider)
{
    banmap_t bans;
    for (int i = 0; i < 100; ++i) {
        Ban(bans, "2a02:db8:" + Hex(i) + "::1", 5, BanReasonNodeMisbehaving);
    }
    EXPECT_THAT(bans, SizeIs(100));
}

TEST(BanListTest, ForgetsTheBanThatEndsFirst)
{
    banmap_t bans;
    CBanEntry entry;
    entry.banReason = BanReasonNodeMisbehaving;
    for (int i = 0; i < 10100; ++i) {
        entry.nBanUntil = 5000 + i;
        bans[CSubNet(CNetAddr(in_addr{htonl(0x01000000 + i)}))] = entry;
    }
    BoundBans(bans, LookupNumeric("1.0.0.1"));
    EXPECT_THAT(bans, SizeIs(10000));
    EXPECT_FALSE(bans.contains(CSubNet(LookupNumeric("1.0.0.99"))));
    EXPECT_TRUE(bans.contains(CSubNet(LookupNumeric("1.0.0.100"))));
}
