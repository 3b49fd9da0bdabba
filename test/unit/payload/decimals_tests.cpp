#include "payload/decimals.h"

#include <gtest/gtest.h>

TEST(Decimals, Arithmetic)
{
    EXPECT_EQ(plusstring("0", "0"), "");
    EXPECT_EQ(plusstring("", "7"), "7");
    EXPECT_EQ(plusstring("999", "1"), "1000");
    EXPECT_EQ(plusstring("9223372036854775807", "9223372036854775807"), "18446744073709551614");

    EXPECT_EQ(minusstring("5", "5"), "0");
    EXPECT_EQ(minusstring("10", "3"), "7");
    EXPECT_EQ(minusstring("3", "10"), "-7");
    EXPECT_EQ(minusstring("1000", "1"), "999");
    EXPECT_EQ(minusstring("007", "7"), "");

    EXPECT_EQ(mulstring("123", "45"), "5535");
    EXPECT_EQ(mulstring("123", "0"), "");
    EXPECT_EQ(mulstring("0", "5"), "");
    EXPECT_EQ(mulstring("9999999999999999999", "9999999999999999999"),
              "99999999999999999980000000000000000001");
}

TEST(Decimals, PointPlacement)
{
    EXPECT_EQ(numtofloatstring("123456", 3), "123.456");
    EXPECT_EQ(numtofloatstring("15", 1), "1.5");
    EXPECT_EQ(numtofloatstring("123", 0), "123.");
    EXPECT_EQ(numtofloatstring("5", 1), "");
    EXPECT_EQ(numtofloatstring("123", 3), "");
    EXPECT_EQ(numtofloatstring("", 0), "");
}

TEST(Decimals, Comparison)
{
    EXPECT_EQ(comparestring("10", "9"), 1);
    EXPECT_EQ(comparestring("123", "124"), -1);
    EXPECT_EQ(compareFloatString("12.9", "12.1", true), 0);
    EXPECT_EQ(compareFloatString("12", "3.5", true), 1);
    EXPECT_EQ(compareFloatString("99", "100.0", true), -1);
    EXPECT_EQ(compareFloatString(".5", "0.7", true), 1);
    EXPECT_EQ(compareFloatString("5", "", true), 1);
    EXPECT_EQ(compareFloatString("1.5", "2.05", false), 1);
    EXPECT_EQ(compareFloatString("1.5", "2.50", false), 0);
}

// The amount of a candy must lie between a thousandth and a tenth of the asset's total.
TEST(Decimals, CandyRange)
{
    const auto inRange = [](const std::string& candy, const std::string& total) {
        return compareFloatString(candy, numtofloatstring(total, 3), true) >= 0 &&
               compareFloatString(candy, numtofloatstring(total, 1), true) <= 0;
    };
    EXPECT_FALSE(inRange("4", "5000"));
    EXPECT_TRUE(inRange("5", "5000"));
    EXPECT_TRUE(inRange("500", "5000"));
    EXPECT_FALSE(inRange("501", "5000"));
    EXPECT_TRUE(inRange("0", "500"));
}
