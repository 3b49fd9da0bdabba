/*
 * Tests the address manager through its public calls and, by a subclass, through its tables.
 * Addresses go in with Add, move to the tried table with Good and come out through Select and
 * GetAddr, while the subclass reads stored entries and counters. The bucket key is fixed, and so
 * are the random choices unless a test asks for chance. When a fixture is destroyed, the slots,
 * the map and the random list are compared with one another, whatever the test itself asserted.
 */
#include "net/addrman.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "net/timedata.h"

namespace
{

constexpr int64_t DAY = 86400;

CNetAddr Ip(uint32_t address)
{
    in_addr raw;
    raw.s_addr = htonl(address);
    return CNetAddr(raw);
}

CAddress Address(uint32_t ip, uint16_t port = 9999, int64_t age = 100)
{
    CAddress addr(CService(Ip(ip), port), NODE_NETWORK);
    addr.nTime = GetAdjustedTime() - age;
    return addr;
}

// With a known key and the first of all choices, and able to check itself.
class TestAddrMan : public CAddrMan
{
public:
    TestAddrMan() { nBucketKey = uint256S("1"); }
    void ContinueFrom(Id id) { nNextId = id; }

    int RandomInt(int n) override { return random ? CAddrMan::RandomInt(n) : 0; }

    const CAddrInfo* Info(const CService& addr) { return Find(addr); }
    int NewCount() const { return nNew; }
    int TriedCount() const { return nTried; }

    // Counts the slots that name each id, then holds every entry against these counts. It returns
    // void because a failed ASSERT leaves by a plain return, and it is a function of its own
    // because a destructor cannot contain those macros.
    void Check() const
    {
        ASSERT_EQ(vRandom.size(), mapInfo.size());
        ASSERT_EQ(vRandom.size(), size_t(nNew + nTried));
        std::map<Id, int> newSlots, triedSlots;
        for (int bucket = 0; bucket < NEW_BUCKETS; ++bucket) {
            for (int pos = 0; pos < BUCKET_SIZE; ++pos) {
                const Id id = vvNew[bucket][pos];
                if (id == -1) continue;
                ++newSlots[id];
                // A slot must name a known id, or at() throws, and the entry must agree that this
                // is its position.
                ASSERT_EQ(mapInfo.at(id).GetBucketPosition(nBucketKey, true, bucket), pos);
            }
        }
        for (int bucket = 0; bucket < TRIED_BUCKETS; ++bucket) {
            for (int pos = 0; pos < BUCKET_SIZE; ++pos) {
                const Id id = vvTried[bucket][pos];
                if (id == -1) continue;
                ++triedSlots[id];
                ASSERT_EQ(mapInfo.at(id).GetTriedBucket(nBucketKey), bucket);
                ASSERT_EQ(mapInfo.at(id).GetBucketPosition(nBucketKey, false, bucket), pos);
            }
        }
        int tried = 0;
        for (const auto& [id, info] : mapInfo) {
            ASSERT_EQ(vRandom.at(info.nRandomIndex), id);
            ASSERT_EQ(mapAddrToId.at(info), id);
            // An id without slots reads as 0 here, so an entry in neither table fails below.
            ASSERT_EQ(info.nRefCount, newSlots[id]);
            ASSERT_EQ(triedSlots[id], info.fInTried ? 1 : 0);
            ASSERT_TRUE(info.fInTried ? info.nRefCount == 0
                                      : info.nRefCount >= 1 && info.nRefCount <= 8);
            tried += info.fInTried;
        }
        ASSERT_EQ(tried, nTried);
    }

    bool random = false;
};

class AddrManTest : public testing::Test
{
protected:
    ~AddrManTest() override { addrman.Check(); }

    TestAddrMan addrman;
    const CNetAddr source = Ip(0xFC010101);
};

}  // namespace

TEST_F(AddrManTest, AWrongPortHidesNoNode)
{
    EXPECT_FALSE(addrman.Add(Address(0x0A000001), source));  // 10.0.0.1 is private
    const CAddress wrong = Address(0x08080808, 1000);
    CAddress right = Address(0x08080808, 2000, 0);
    EXPECT_TRUE(addrman.Add(wrong, source));
    // Entries are told apart by port too, so one address can be held twice.
    EXPECT_TRUE(addrman.Add(right, Ip(0xFD010101)));
    right.nServices = NODE_BLOOM;
    EXPECT_FALSE(addrman.Add(right, source));
    EXPECT_EQ(addrman.size(), 2u);
    EXPECT_EQ(addrman.Info(right)->nServices, NODE_NETWORK | NODE_BLOOM);

    const int64_t now = GetAdjustedTime();
    addrman.Attempt(wrong, now);
    addrman.Good(right, now);
    // Unlike Add this replaces the services, so NODE_BLOOM is gone below.
    addrman.SetServices(right, NODE_NETWORK);
    EXPECT_EQ(addrman.Info(wrong)->nAttemptCount, 1);
    EXPECT_FALSE(addrman.Info(wrong)->fInTried);
    EXPECT_TRUE(addrman.Info(right)->fInTried);
    EXPECT_EQ(addrman.Info(right)->nServices, NODE_NETWORK);
}

TEST_F(AddrManTest, AgesWhatOthersSay)
{
    const CAddress addr = Address(0x08080808, 1, 5000);
    EXPECT_TRUE(addrman.Add(addr, source, 1000));
    const CAddrInfo& info = *addrman.Info(addr);
    EXPECT_EQ(info.nTime, addr.nTime - 1000);

    // Refreshed when it is more than an hour younger, penalty included.
    CAddress fresh = addr;
    // Less the penalty of 200 this is exactly 3600 newer than the stored time, which is not
    // enough; one second more is.
    fresh.nTime = info.nTime + 3600 + 200;
    EXPECT_FALSE(addrman.Add(fresh, source, 200));
    EXPECT_EQ(info.nTime, addr.nTime - 1000);
    ++fresh.nTime;
    EXPECT_FALSE(addrman.Add(fresh, source, 200));
    EXPECT_EQ(info.nTime, fresh.nTime - 200);

    const int64_t seen = info.nTime;
    addrman.Connected(addr, seen + 1200);
    EXPECT_EQ(info.nTime, seen);
    addrman.Connected(addr, seen + 1201);
    EXPECT_EQ(info.nTime, seen + 1201);
}

TEST_F(AddrManTest, OneSourceReachesFewBuckets)
{
    int added = 0;
    // A step of 4097 spreads the addresses over some 625 groups of two leading bytes. One source
    // still reaches at most 64 buckets of 64 slots, 4096 places, so at least 5904 of the 10000 are
    // pushed out again though Add reported true. Even chance would fill about 3740 places.
    for (uint32_t i = 0; i < 10000; ++i)
        added += addrman.Add(Address(0x20000000 + i * 0x1001), source);
    EXPECT_EQ(added, 10000);
    EXPECT_EQ(addrman.size(), size_t(addrman.NewCount()));
    EXPECT_LE(addrman.size(), 64u * 64);
    EXPECT_GT(addrman.size(), 3000u);
}

TEST_F(AddrManTest, AnyNumberOfAddressesMayBeTold)
{
    // The fifth address gets 2^32 - 1, which 32 bits would read as -1, the mark of an empty slot,
    // and the sixth needs a 33rd bit.
    addrman.ContinueFrom((1LL << 32) - 5);
    for (uint32_t i = 0; i < 10; ++i) addrman.Add(Address(0x05010101 + i), source);
    addrman.Check();
}

TEST_F(AddrManTest, AnEntryHoldsAtMostEightSlots)
{
    const CAddress addr = Address(0x08080808, 1, 100000);
    for (uint32_t i = 0; i < 300; ++i) {
        CAddress later = addr;
        later.nTime += i;
        // Each report comes from another group and is newer than the last, so it can earn the
        // entry a further slot.
        addrman.Add(later, Ip(0x09000000 + (i << 16)), 10);
    }
    EXPECT_EQ(addrman.Info(addr)->nRefCount, 8);
    EXPECT_EQ(addrman.NewCount(), 1);
    addrman.Good(addr, GetAdjustedTime());
    EXPECT_EQ(addrman.NewCount(), 0);
    EXPECT_EQ(addrman.TriedCount(), 1);
}

TEST_F(AddrManTest, AFullSlotOfTheTriedTableGivesItsEntryBack)
{
    // One group of addresses reaches eight buckets.
    std::vector<CAddress> all;
    for (uint32_t i = 0; i < 1500; ++i) {
        all.push_back(Address(0x08080000 + i));
        addrman.Add(all.back(), Ip(0x09000000 + (i << 16)));
    }
    const size_t count = addrman.size();
    for (const CAddress& addr : all) addrman.Good(addr, GetAdjustedTime());
    addrman.Check();
    EXPECT_LE(addrman.TriedCount(), 8 * 64);
    EXPECT_GT(addrman.TriedCount(), 400);
    // An entry pushed out of a tried slot returns to the new table, so both tables stay populated
    // and the total cannot grow.
    EXPECT_GT(addrman.NewCount(), 500);
    EXPECT_LE(addrman.size(), count);
}

TEST_F(AddrManTest, SelectsFromBothTables)
{
    EXPECT_EQ(addrman.Select(), CAddrInfo());
    addrman.random = true;
    const CAddress tried = Address(0x08080808), fresh = Address(0x08080909);
    addrman.Add(tried, source);
    addrman.Good(tried, GetAdjustedTime() - DAY);
    EXPECT_EQ(addrman.Select(), tried);
    EXPECT_EQ(addrman.Select(true), CAddrInfo());
    addrman.Add(fresh, source);
    EXPECT_EQ(addrman.Select(true), fresh);
    int ofTried = 0;
    for (int i = 0; i < 200; ++i) ofTried += addrman.Select() == tried;
    // An even choice gives about 100 of 200 with a standard deviation near 7, so these limits lie
    // seven deviations away.
    EXPECT_GT(ofTried, 50);
    EXPECT_LT(ofTried, 150);
}

TEST_F(AddrManTest, GivesASampleOfFitAddresses)
{
    addrman.random = true;
    const auto add = [&](uint32_t from, uint32_t to, int64_t age) {
        for (uint32_t i = from; i < to; ++i) {
            addrman.Add(Address(0x08000000 + (i << 12), 1, age), Ip(0x09000000 + (i << 16)));
        }
    };
    add(0, 4, 0);
    // 23 percent of four entries rounds down to none.
    EXPECT_TRUE(addrman.GetAddr().empty());
    add(4, 500, 0);
    const size_t expected = addrman.size() * 23 / 100;
    std::vector<CAddress> sample = addrman.GetAddr();
    EXPECT_EQ(sample.size(), expected);
    std::sort(sample.begin(), sample.end());
    EXPECT_EQ(std::adjacent_find(sample.begin(), sample.end()), sample.end());

    add(500, 4000, 40 * DAY);
    for (const CAddress& addr : addrman.GetAddr()) EXPECT_GT(addr.nTime, GetAdjustedTime() - DAY);
    add(4000, 20000, 0);
    EXPECT_EQ(addrman.GetAddr().size(), 2500u);
}

TEST(AddrInfo, KnowsWhenItIsUnfit)
{
    constexpr int64_t NOW = 1700000000;
    // The rows stand on both sides of each limit: 600 seconds into the future, 30 days of age,
    // three attempts without any success, ten attempts with the last success over 7 days ago. An
    // attempt within the last 60 seconds excuses even a time of 0 with nine attempts.
    const struct {
        int64_t seen, lastAttempt, lastGood;
        int attempts;
        bool unfit;
    } cases[] = {
        {NOW, 0, 0, 0, false},
        {NOW + 600, 0, 0, 0, false},
        {NOW + 601, 0, 0, 0, true},
        {0, 0, 0, 0, true},
        {NOW - 30 * DAY, 0, 0, 0, false},
        {NOW - 30 * DAY - 1, 0, 0, 0, true},
        {NOW, NOW - 61, 0, 3, true},
        {NOW, NOW - 60, 0, 3, false},
        {0, NOW - 60, 0, 9, false},
        {NOW, NOW - 61, NOW - 7 * DAY, 10, false},
        {NOW, NOW - 61, NOW - 7 * DAY - 1, 10, true},
        {NOW, NOW - 61, NOW - 7 * DAY - 1, 9, false},
    };
    for (const auto& c : cases) {
        CAddrInfo info;
        info.nTime = c.seen;
        info.nLastAttempt = c.lastAttempt;
        info.nLastGood = c.lastGood;
        info.nAttemptCount = c.attempts;
        EXPECT_EQ(info.IsUnfit(NOW), c.unfit) << &c - cases;
    }

    CAddrInfo info;
    EXPECT_DOUBLE_EQ(info.GetSelectChance(NOW), 1);
    info.nLastAttempt = NOW - 599;
    EXPECT_DOUBLE_EQ(info.GetSelectChance(NOW), 0.01);
    // Ten minutes after an attempt the factor 0.01 is gone, and 100 failures weigh as 8: 0.66 to
    // the 8th is about 0.036.
    info.nLastAttempt = NOW - 600;
    info.nAttemptCount = 100;
    EXPECT_DOUBLE_EQ(info.GetSelectChance(NOW), std::pow(0.66, 8));
}
