#include "governance/cache.h"
#include "serialize/streams.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>

namespace
{

std::string Contents(const CacheMap<char, char>& cache)
{
    std::string text;
    for (const auto& item : cache.Items()) {
        EXPECT_EQ(cache.Find(item.key), &item.value);
        text += {item.key, item.value};
    }
    return text;
}

TEST(GovernanceCache, DropsTheOldestAndAnUpdateMakesNothingNewer)
{
    CacheMap<char, char> cache(3);
    for (const char* item : {"a1", "b1", "c1", "a2"}) cache.Insert(item[0], item[1]);
    EXPECT_EQ(Contents(cache), "c1b1a2");
    cache.Insert('d', '1');
    const CacheMap<char, char> copy = cache;
    cache.Erase('c');
    EXPECT_EQ(Contents(cache), "d1b1");
    EXPECT_EQ(Contents(copy), "d1c1b1");
    EXPECT_FALSE(copy.Contains('a'));
}

TEST(GovernanceCache, AKeyKeepsItsFirstOrphanAndARefusedOneCostsNoOther)
{
    CacheMultiMap<char, char> cache(2);
    EXPECT_TRUE(cache.Insert('a', '1'));
    EXPECT_TRUE(cache.Insert('b', '1'));
    EXPECT_FALSE(cache.Insert('b', '2'));
    EXPECT_EQ(Contents(cache), "b1a1");
    cache.EraseIf([](const auto& item) { return item.key == 'b'; });
    EXPECT_TRUE(cache.Insert('b', '2'));
}

TEST(GovernanceCache, AFileDecidesNeitherBoundNorCount)
{
    // No bound, a count of 9, and the items a1 b1 a2 c1.
    const std::vector<unsigned char> bytes = ParseHex("00000000 09000000 04 6131 6231 6132 6331");
    CDataStream stream(bytes.begin(), bytes.end(), SER_DISK, 0);
    CacheMap<char, char> cache(2);
    stream >> cache;
    EXPECT_EQ(Contents(cache), "b1a2");
    stream << cache;
    EXPECT_EQ(HexStr(stream), "02000000020000000262316132");
}

}  // namespace
