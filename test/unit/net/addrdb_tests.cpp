/*
 * Checks how the address manager and the ban list are stored in peers.dat and banlist.dat inside a
 * temporary folder. Some tests write and read back through CAddrDB and CBanDB; others build the
 * bytes by hand, so that damaged or unusual contents reach the reader. WithChecksum makes altered
 * contents pass the checksum, which leaves the refusal to the parser, while Contents goes straight
 * to the stream reader, which expects no checksum. Expected sizes are sums of the stored fields
 * and change with the format.
 */
#include "net/addrdb.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>

#include <functional>

#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "crypto/hash.h"
#include "net/addrman.h"
#include "net/timedata.h"
#include "serialize/streams.h"
#include "unit/util/temp_datadir.h"
#include "util/version.h"

namespace
{

CNetAddr Ip(uint32_t address)
{
    in_addr raw;
    raw.s_addr = htonl(address);
    return CNetAddr(raw);
}

CDataStream DiskStream()
{
    return CDataStream(SER_DISK, CLIENT_VERSION);
}

// Two managers with equal bytes here hold the same entries in the same order and slots.
std::string Stored(const CAddrMan& addrman)
{
    CDataStream s = DiskStream();
    addrman.Serialize(s);
    return std::string(s.begin(), s.end());
}

class AddrDBTest : public TempDataDir
{
protected:
    AddrDBTest()
    {
        SelectParams(CBaseChainParams::REGTEST);
        SetNetworkDataSubdir("");
    }

    std::string WithChecksum(const std::string& contents) const
    {
        const uint256 checksum = Hash(contents.begin(), contents.end());
        return contents + std::string(checksum.begin(), checksum.end());
    }

    // Steps of 0x2001 put about eight addresses into each /16 network, and the fifty sources lie
    // in /16 networks of their own, so the entries spread over many buckets. Every third one is
    // marked good, which gives the tried table entries as well.
    static void Fill(CAddrMan& addrman)
    {
        for (uint32_t i = 0; i < 3000; ++i) {
            CAddress addr(CService(Ip(0x08000000 + i * 0x2001), i), NODE_NETWORK);
            addr.nTime = GetAdjustedTime() - i;
            addrman.Add(addr, Ip(0x09000000 + (i % 50 << 16)), i);
            if (i % 3 == 0) addrman.Good(addr, 1000 + i);
            if (i % 5 == 0) addrman.Attempt(addr, 2000 + i);
        }
    }

    // An entry as it is stored.
    static CAddrInfo Entry(uint32_t ip)
    {
        CAddress addr(CService(Ip(ip), 1), NODE_NETWORK);
        addr.nTime = GetAdjustedTime();
        return CAddrInfo(addr, Ip(0x09010101));
    }

    // The contents of a file with the given entries and the slots of the first buckets.
    static CDataStream Contents(uint8_t format, int buckets, const std::vector<CAddrInfo>& fresh,
                                const std::vector<CAddrInfo>& tried,
                                const std::vector<std::vector<int32_t>>& slots)
    {
        CDataStream s = DiskStream();
        const auto& network = Params().MessageStart();
        s.write(network.data(), network.size());
        // After the four network bytes come format, key size, key, both counts and the number of
        // buckets, 46 bytes in all. From format 1 on, the bucket number has one bit flipped: 1024
        // is stored as 0x40000400.
        s << format << uint8_t(32) << uint256S("1") << int32_t(fresh.size())
          << int32_t(tried.size()) << int32_t(format == 0 ? buckets : buckets ^ 0x40000000);
        for (const CAddrInfo& info : fresh) s << info;
        for (const CAddrInfo& info : tried) s << info;
        for (int bucket = 0; bucket < buckets; ++bucket) {
            // Buckets beyond the given slots are written as empty lists, since the reader expects
            // a count for each. The positions refer to the order of the fresh entries.
            const std::vector<int32_t> list =
                bucket < int(slots.size()) ? slots[bucket] : std::vector<int32_t>();
            s << int32_t(list.size());
            for (const int32_t position : list) s << position;
        }
        return s;
    }
};

}  // namespace

TEST_F(AddrDBTest, AddressesOutliveTheProcess)
{
    CAddrMan addrman;
    ASSERT_TRUE(CAddrDB().Write(addrman));
    // Four network bytes, a header of 46, 1024 empty buckets of four bytes each and a checksum of
    // 32.
    EXPECT_EQ(Read("peers.dat").size(), 4178u);

    Fill(addrman);
    ASSERT_TRUE(CAddrDB().Write(addrman));
    CAddrMan loaded;
    ASSERT_TRUE(CAddrDB().Read(loaded));
    EXPECT_EQ(loaded.size(), addrman.size());
    // The ids were given anew in the file's order, so what is written next is settled.
    const std::string stored = Stored(loaded);
    // Just the sizes are compared, because the new ids may change the order of the entries. An
    // equal size shows that no entry or slot was lost.
    EXPECT_EQ(stored.size(), Stored(addrman).size());
    ASSERT_TRUE(CAddrDB().Write(loaded));
    CAddrMan again;
    ASSERT_TRUE(CAddrDB().Read(again));
    EXPECT_EQ(Stored(again), stored);
    // One file in the folder: no temporary file has stayed behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(dir), {}), 1);
}

TEST_F(AddrDBTest, BansOutliveTheProcess)
{
    banmap_t bans;
    ASSERT_TRUE(CBanDB().Write(bans));
    // Four network bytes, one byte for the count of zero and a checksum of 32.
    EXPECT_EQ(Read("banlist.dat").size(), 37u);

    CBanEntry entry(1000);
    entry.nBanUntil = 2000;
    entry.banReason = BanReasonManuallyAdded;
    bans[CSubNet(Ip(0x08080800), 24)] = entry;
    bans[CSubNet(Ip(0x01020304))] = CBanEntry(5);
    ASSERT_TRUE(CBanDB().Write(bans));
    // A ban takes 33 bytes for the subnet (address, mask and a flag) and 21 for the entry
    // (version, two times and the reason).
    EXPECT_EQ(Read("banlist.dat").size(), 37u + 2 * 54);

    banmap_t loaded;
    // Must be gone after reading, which replaces the map instead of adding to it; otherwise there
    // would be three.
    loaded[CSubNet(Ip(0x05050505))];
    ASSERT_TRUE(CBanDB().Read(loaded));
    ASSERT_EQ(loaded.size(), 2u);
    const CBanEntry& read = loaded.at(CSubNet(Ip(0x08080800), 24));
    EXPECT_EQ(read.nCreateTime, 1000);
    // This time is long past, and the ban is still there: reading does not sort out bans that have
    // ended.
    EXPECT_EQ(read.nBanUntil, 2000);
    EXPECT_EQ(read.banReason, BanReasonManuallyAdded);
}

TEST_F(AddrDBTest, RefusesDamagedFilesAndEmptiesTheManager)
{
    CAddrMan addrman;
    Fill(addrman);
    ASSERT_TRUE(CAddrDB().Write(addrman));
    const std::string good = Read("peers.dat");
    const std::string contents = good.substr(0, good.size() - 32);
    std::string flipped = good, otherNetwork = contents, keySize = contents, negative = contents;
    flipped[good.size() / 2] ^= 1;
    otherNetwork[0] ^= 1;
    // Behind four network bytes and the format byte lies the key size, which should be 32.
    keySize[5] = 31;
    // Four network bytes and 34 of format, key size and key precede the count of new entries. Its
    // highest byte comes last, so 0x80 there makes the count negative.
    negative[4 + 34 + 3] = char(0x80);

    for (const std::string& bad :
         {std::string(), good.substr(0, 31), good.substr(0, good.size() - 1), flipped,
          WithChecksum(""), WithChecksum(otherNetwork), WithChecksum(keySize),
          WithChecksum(negative), WithChecksum(contents.substr(0, contents.size() - 1)),
          WithChecksum(contents.substr(0, contents.size() / 2))}) {
        Write("peers.dat", bad);
        // Filled anew for each case, so that a size of zero shows that the failed read emptied the
        // manager.
        Fill(addrman);
        EXPECT_FALSE(CAddrDB().Read(addrman)) << bad.size();
        EXPECT_EQ(addrman.size(), 0u);
    }
    std::filesystem::remove(dir / "peers.dat");
    EXPECT_FALSE(CAddrDB().Read(addrman));

    // Bytes between the data and the checksum are ignored.
    Write("peers.dat", WithChecksum(contents + "more"));
    EXPECT_TRUE(CAddrDB().Read(addrman));
    // Not all 3000 addresses find a place, as some fall on slots already taken, so just a lower
    // bound is checked.
    EXPECT_GT(addrman.size(), 1000u);
}

TEST_F(AddrDBTest, AFailedWriteLeavesNothingBehind)
{
    // A folder of that name cannot be replaced.
    std::filesystem::create_directories(dir / "peers.dat" / "inside");
    EXPECT_FALSE(CAddrDB().Write(CAddrMan()));
    // The one thing left is the folder itself; a temporary file would make it two.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(dir), {}), 1);
}

TEST_F(AddrDBTest, RebuildsTheTablesWhileReading)
{
    const std::vector<CAddrInfo> two = {Entry(0x08080808), Entry(0x08090808)};
    // Entry 0 in each of nine buckets, one more than an entry may be in; entry 1 is in none.
    const std::vector<std::vector<int32_t>> nine(9, {0});
    // With usable slots, an entry listed in no bucket is dropped: of {-1, 2, 1} just the 1 is a
    // valid index, so entry 1 stays and entry 0 goes. In the first format or with 512 buckets the
    // slots do not count and both entries are placed afresh. The repeated tried entry is kept
    // once, which leaves two of three.
    const struct {
        const char* what;
        CDataStream contents;
        size_t expected;
    } cases[] = {
        {"both are listed", Contents(1, 1024, two, {}, {{0}, {}, {1}}), 2},
        {"one is listed nowhere", Contents(1, 1024, two, {}, {{0}}), 1},
        {"indexes outside the file", Contents(1, 1024, two, {}, {{-1, 2, 1}}), 1},
        {"listed in nine buckets", Contents(1, 1024, two, {}, nine), 1},
        {"first format: placed by the sources", Contents(0, 1024, two, {}, {{0}}), 2},
        {"another number of buckets", Contents(1, 512, two, {}, {{0}}), 2},
        {"a tried entry twice", Contents(1, 1024, {}, {two[0], two[0], two[1]}, {}), 2},
    };
    for (const auto& c : cases) {
        CAddrMan addrman;
        // Reading uses the stream up, and the table is const, so each case reads a copy.
        CDataStream contents = c.contents;
        EXPECT_TRUE(CAddrDB::Read(addrman, contents)) << c.what;
        EXPECT_EQ(addrman.size(), c.expected) << c.what;
    }

    CAddrMan addrman;
    CDataStream contents = Contents(1, 1024, two, {}, nine);
    ASSERT_TRUE(CAddrDB::Read(addrman, contents));
    // Header, one entry, the bucket lists with eight slots.
    EXPECT_EQ(Stored(addrman).size(), 46u + 62 + 1024 * 4 + 8 * 4);
}
