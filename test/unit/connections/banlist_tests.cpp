#include <gmock/gmock.h>

#include <fstream>

#include "fixture.h"
#include "log_capture.h"
#include "net/addrdb.h"
#include "util/paths.h"
#include "util/time.h"

namespace
{
constexpr int64_t NOW = 1500000000;

CSubNet Subnet(const char* text)
{
    CSubNet subnet;
    EXPECT_TRUE(LookupSubNet(text, subnet));
    return subnet;
}

CNetAddr Address(const char* text)
{
    return LookupNumeric(text);
}

class BanTest : public ConnectionTest
{
protected:
    BanTest() { SetMockTime(NOW); }
    ~BanTest() override { SetMockTime(0); }

    banmap_t Banned() const
    {
        banmap_t bans;
        connman.GetBanned(bans);
        return bans;
    }
    static banmap_t Stored()
    {
        banmap_t bans;
        EXPECT_TRUE(CBanDB().Read(bans));
        return bans;
    }

    CConnman connman;
};
}  // namespace

TEST_F(BanTest, LastsAsLongAsAsked)
{
    SetArg("-bantime", "500");
    const struct {
        int64_t offset;
        bool absolute;
        int64_t end;
    } CASES[] = {
        {0, false, NOW + 500},      {-5, true, NOW + 500}, {60, false, NOW + 60},
        {NOW + 70, true, NOW + 70}, {50, true, 50},        {INT64_MAX, false, INT64_MAX},
    };
    for (const auto& c : CASES) {
        connman.SetBanned({});
        connman.Ban(Subnet("1.2.3.0/24"), BanReasonNodeMisbehaving, c.offset, c.absolute);
        EXPECT_EQ(Banned().begin()->second.nBanUntil, c.end);
        EXPECT_EQ(connman.IsBanned(Address("1.2.3.4")), c.end > NOW);
    }
    EraseArg("-bantime");
}

TEST_F(BanTest, IsNeverShortened)
{
    const CSubNet subnet = Subnet("1.2.3.0/24");
    connman.Ban(subnet, BanReasonManuallyAdded, 100);
    connman.Ban(subnet, BanReasonNodeMisbehaving, 50);
    EXPECT_STREQ(Banned()[subnet].ReasonText(), "manually added");
    connman.Ban(subnet, BanReasonNodeMisbehaving, 150);
    EXPECT_STREQ(Banned()[subnet].ReasonText(), "node misbehaving");
    EXPECT_EQ(Banned()[subnet].nBanUntil, NOW + 150);
}

TEST_F(BanTest, CoversAddressesButNotSubnets)
{
    connman.Ban(Subnet("1.2.3.0/24"), BanReasonNodeMisbehaving);
    EXPECT_TRUE(connman.IsBanned(Address("1.2.3.4")));
    EXPECT_FALSE(connman.IsBanned(Address("1.2.4.4")));
    EXPECT_TRUE(connman.IsBanned(Subnet("1.2.3.0/24")));
    EXPECT_FALSE(connman.IsBanned(Subnet("1.2.3.4/32")));
    EXPECT_FALSE(connman.Unban(Address("1.2.3.4")));
    EXPECT_TRUE(connman.Unban(Subnet("1.2.3.0/24")));
    EXPECT_FALSE(connman.IsBanned(Address("1.2.3.4")));
}

TEST_F(BanTest, ExpiresAndIsSweptASecondLater)
{
    connman.Ban(Address("1.2.3.4"), BanReasonNodeMisbehaving, 10);
    SetMockTime(NOW + 10);
    EXPECT_FALSE(connman.IsBanned(Address("1.2.3.4")));
    connman.SweepBanned();
    EXPECT_EQ(Banned().size(), 1);
    SetMockTime(NOW + 11);
    connman.SweepBanned();
    EXPECT_TRUE(Banned().empty());
}

TEST_F(BanTest, IsWrittenAtOnceWhenTheUserChangesIt)
{
    connman.ClearBanned();
    EXPECT_TRUE(Stored().empty());
    connman.Ban(Address("1.2.3.4"), BanReasonNodeMisbehaving);
    EXPECT_TRUE(Stored().empty());
    EXPECT_TRUE(connman.BannedSetIsDirty());
    connman.Ban(Address("1.2.3.5"), BanReasonManuallyAdded);
    EXPECT_EQ(Stored().size(), 2);
    EXPECT_FALSE(connman.BannedSetIsDirty());
    connman.Unban(Address("1.2.3.5"));
    EXPECT_EQ(Stored().size(), 1);
}

TEST_F(BanTest, TheNewestListIsTheLastToBeWritten)
{
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t) {
        threads.emplace_back([&, t] {
            for (int i = 0; i < 10; ++i) {
                const std::string address = "9.9." + std::to_string(t) + "." + std::to_string(i);
                connman.Ban(Address(address.c_str()), BanReasonManuallyAdded);
            }
        });
    }
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(Stored().size(), 40);
}

TEST_F(BanTest, SurvivesARestart)
{
    const CService listen = FreeService();
    {
        const auto first = StartManager(listen);
        EXPECT_TRUE(Stored().empty());  // written although there was no file
        RawSocket peer(listen);
        OnlyPeer(*first);
        first->Ban(Address("127.0.0.1"), BanReasonNodeMisbehaving);
        EXPECT_TRUE(peer.IsClosed());
    }
    const auto second = StartManager(listen);
    EXPECT_FALSE(second->BannedSetIsDirty());
    EXPECT_TRUE(second->IsBanned(Address("127.0.0.1")));
    EXPECT_TRUE(RawSocket(listen).IsClosed());
    EXPECT_FALSE(second->OpenNetworkConnection(CAddress(listen, NODE_NETWORK)));

    second->AddWhitelistedRange(Subnet("127.0.0.0/8"));
    RawSocket spared(listen);
    EXPECT_TRUE(OnlyPeer(*second)->fWhitelisted);

    const CService open = FreeService();
    const auto third = StartManager(open, DefaultOptions(), true);
    third->Ban(Address("127.0.0.1"), BanReasonNodeMisbehaving);
    RawSocket welcome(open);
    EXPECT_TRUE(OnlyPeer(*third)->fWhitelisted);
}

TEST_F(BanTest, DamagedFilesAreReplaced)
{
    for (const char* name : {"banlist.dat", "peers.dat"}) {
        std::ofstream(GetDataDir() / name) << "damaged";
    }
    std::unique_ptr<CConnman> started;
    const std::string log = LogOf([&] { started = StartManager(); });
    EXPECT_THAT(log, testing::HasSubstr("Invalid or missing peers.dat; recreating\n"));
    EXPECT_THAT(log, testing::HasSubstr("Invalid or missing banlist.dat; recreating\n"));
    EXPECT_TRUE(Stored().empty());
}
