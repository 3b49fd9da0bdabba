#include "util/random.h"

#include "util/sanity.h"
#include "util/uint256.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <numeric>
#include <set>
#include <vector>

TEST(Random, StaysBelowTheBound)
{
    EXPECT_EQ(GetRand(0), 0u);
    EXPECT_EQ(GetRandInt(0), 0);
    std::set<int> seen;
    for (int i = 0; i < 500; ++i) {
        EXPECT_EQ(GetRand(1), 0u);
        EXPECT_LE(GetRand((uint64_t{1} << 63) + 1), uint64_t{1} << 63);
        seen.insert(GetRandInt(5));
    }
    EXPECT_EQ(seen, (std::set<int>{0, 1, 2, 3, 4}));
}

TEST(Random, FillsEveryByte)
{
    std::array<unsigned char, 40> all{}, bytes;
    for (int i = 0; i < 20; ++i) {
        bytes.fill(0);
        GetRandBytes(bytes.data() + 1, 38);
        for (size_t j = 0; j < bytes.size(); ++j) all[j] |= bytes[j];
    }
    EXPECT_EQ(all.front(), 0);
    EXPECT_EQ(all.back(), 0);
    EXPECT_EQ(std::count(all.begin(), all.end(), 0), 2);
    EXPECT_NE(GetRandHash(), GetRandHash());
}

TEST(InsecureRandom, DeterministicSequence)
{
    seed_insecure_rand(true);
    InsecureRand own(true);
    for (uint32_t expected : {91632771u, 1889679809u, 3842137544u}) {
        EXPECT_EQ(insecure_rand(), expected);
        EXPECT_EQ(own(int64_t{1} << 32), expected);
    }
    EXPECT_LT(own(7), 7);
    seed_insecure_rand();
}

TEST(InsecureRandom, Shuffles)
{
    std::vector<int> sorted(100);
    std::iota(sorted.begin(), sorted.end(), 0);
    std::vector<int> mixed = sorted;
    std::shuffle(mixed.begin(), mixed.end(), InsecureRand());
    EXPECT_NE(mixed, sorted);
    EXPECT_TRUE(std::is_permutation(mixed.begin(), mixed.end(), sorted.begin()));
}

TEST(Sanity, HoldsOnThisMachine)
{
    EXPECT_TRUE(glibc_sanity_test());
    EXPECT_TRUE(glibcxx_sanity_test());
}
