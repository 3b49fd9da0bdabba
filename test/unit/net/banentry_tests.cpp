/*
 * Checks that BoundBans cuts a map of 10100 bans to 10000 and drops those that end earliest.
 */
#include "net/banentry.h"

#include <gmock/gmock.h>

#include <arpa/inet.h>

#include "net/netbase.h"

using testing::SizeIs;

TEST(BanListTest, ForgetsTheBanThatEndsFirst)
{
    banmap_t bans;
    CBanEntry entry;
    entry.banReason = BanReasonNodeMisbehaving;
    for (int i = 0; i < 10100; ++i) {
        entry.nBanUntil = 5000 + i;
        bans[CSubNet(CNetAddr(in_addr{htonl(0x01000000 + i)}))] = entry;
    }
    BoundBans(bans);
    EXPECT_THAT(bans, SizeIs(10000));
    EXPECT_FALSE(bans.contains(CSubNet(LookupNumeric("1.0.0.99"))));
    EXPECT_TRUE(bans.contains(CSubNet(LookupNumeric("1.0.0.100"))));
}
