#include "util/uint256.h"

#include <gtest/gtest.h>

#include <stdexcept>

TEST(Uint256, ReadsHexTextLeniently)
{
    const std::string digits64(62, 'a');
    const struct {
        std::string text;
        std::string hex;  // without leading zeros
    } cases[] = {
        {"", ""},
        {"0x", ""},
        {"xyz", ""},
        {"-12", ""},
        {"0x0x12", ""},
        {"  0x1", "1"},
        {"\t\n\v\f\r0X1", "1"},
        {"123", "123"},
        {"12g4", "12"},
        {"aBcDeF", "abcdef"},
        {"77" + digits64 + "12", digits64 + "12"},
        {"0x" + digits64 + "12 and more", digits64 + "12"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(uint256S(c.text).GetHex(), std::string(64 - c.hex.size(), '0') + c.hex) << c.text;
    }
    const uint256 number = uint256S("123");
    EXPECT_EQ(number.data[0], 0x23);
    EXPECT_EQ(number.data[1], 0x01);
    EXPECT_EQ(uint160().GetHex(), std::string(40, '0'));
}

TEST(Uint256, OrdersByTheFirstByte)
{
    uint256 low, high;
    low.data[31] = 9;
    high.data[0] = 1;
    EXPECT_LT(low, high);
    EXPECT_NE(low, high);
    EXPECT_FALSE(low.IsNull());
    low.SetNull();
    EXPECT_TRUE(low.IsNull());
    EXPECT_EQ(low, uint256());
}

TEST(Uint256, TakesOnlyVectorsOfItsWidth)
{
    std::vector<unsigned char> bytes(32);
    bytes[0] = 7;
    EXPECT_EQ(uint256(bytes), uint256S("7"));
    for (size_t size : {0, 20, 31, 33}) {
        EXPECT_THROW(uint256(std::vector<unsigned char>(size)), std::invalid_argument) << size;
    }
    EXPECT_THROW(uint160{bytes}, std::invalid_argument);
}

// The values come from the published hash function, run over the eight words of value ^ salt.
TEST(Uint256, HashesWithASalt)
{
    const uint256 value =
        uint256S("0123456789abcdef0123456789abcdef0123456789abcdef0123456789abcdef");
    EXPECT_EQ(value.GetHash(value), 0x326594f32abe6f50u);
    EXPECT_EQ(value.GetHash(uint256S("1")), 0x1859060eeea6e7b9u);
}
