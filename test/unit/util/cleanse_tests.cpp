#include "util/cleanse.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

TEST(Cleanse, WipesExactlyTheGivenBytes)
{
    std::array<unsigned char, 64> bytes;
    bytes.fill(0x5a);
    memory_cleanse(bytes.data() + 1, 62);
    EXPECT_EQ(bytes.front(), 0x5a);
    EXPECT_EQ(bytes.back(), 0x5a);
    EXPECT_TRUE(std::none_of(bytes.begin() + 1, bytes.end() - 1,
                             [](unsigned char byte) { return byte == 0x5a; }));
}
