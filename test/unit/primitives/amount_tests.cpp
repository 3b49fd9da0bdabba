#include <gtest/gtest.h>

#include <limits>

#include "primitives/feerate.h"

TEST(Amount, RangeOfMoney)
{
    EXPECT_TRUE(MoneyRange(0));
    EXPECT_TRUE(MoneyRange(3'700'000'000'000'000));
    EXPECT_FALSE(MoneyRange(3'700'000'000'000'001));
    EXPECT_FALSE(MoneyRange(-1));
}

TEST(FeeRate, RateOfAPaidFee)
{
    EXPECT_EQ(CFeeRate(1000, 250).GetFeePerK(), 4000);
    EXPECT_EQ(CFeeRate(1000, 0).GetFeePerK(), 0);
    EXPECT_LT(CFeeRate(1000, 250), CFeeRate(4001));
}

TEST(FeeRate, FeeForASize)
{
    const struct {
        CAmount rate;
        size_t size;
        CAmount fee;
    } cases[] = {
        {1000, 250, 250},
        {1000, 0, 1000},  // a positive rate never gives a zero fee
        {3, 100, 3},
        {0, 250, 0},
        {0, 0, 0},
        // Rates come from users: a large one must not wrap around to a small or negative fee.
        {std::numeric_limits<CAmount>::max(), 500, std::numeric_limits<CAmount>::max() / 2},
        {std::numeric_limits<CAmount>::max(), 100'000, std::numeric_limits<CAmount>::max()},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(CFeeRate(test.rate).GetFee(test.size), test.fee)
            << test.rate << " for " << test.size;
    }
}

TEST(FeeRate, Text)
{
    EXPECT_EQ(CFeeRate(10'000).ToString(), "0.00010000 KOVA/KB");
    EXPECT_EQ(CFeeRate(150'000'000).ToString(), "1.50000000 KOVA/KB");
}
