#include "util/arith_uint256.h"

#include <gtest/gtest.h>

#include <random>

#include "util/uint256.h"

namespace
{

arith_uint256 Number(const char* hex)
{
    return UintToArith256(uint256S(hex));
}

const arith_uint256 MAX = ~arith_uint256();

}  // namespace

TEST(ArithUint256, ConvertsCompactForms)
{
    const struct {
        uint32_t nCompact;
        arith_uint256 value;
        bool negative;
        bool overflow;
        uint32_t back;
    } cases[] = {
        {0x00123456, 0, false, false, 0},
        {0x01003456, 0, false, false, 0},
        {0x01123456, 0x12, false, false, 0x01120000},
        {0x01FEDCBA, 0x7E, true, false, 0x01FE0000},
        {0x02123456, 0x1234, false, false, 0x02123400},
        {0x03123456, 0x123456, false, false, 0x03123456},
        {0x04123456, 0x12345600, false, false, 0x04123456},
        {0x04923456, 0x12345600, true, false, 0x04923456},
        {0x05009234, 0x92340000, false, false, 0x05009234},
        {0x20123456, arith_uint256(0x123456) << 232, false, false, 0x20123456},
        {0x21010000, 0, false, true, 0},
        {0x22000100, 0, false, true, 0},
        {0x23000001, 0, false, true, 0},
        {0xFF123456, 0, false, true, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.nCompact);
        arith_uint256 value;
        bool negative, overflow;
        EXPECT_EQ(value.SetCompact(c.nCompact, &negative, &overflow), c.value);
        EXPECT_EQ(negative, c.negative);
        EXPECT_EQ(overflow, c.overflow);
        EXPECT_EQ(value.GetCompact(negative), c.back);
    }
    EXPECT_EQ(arith_uint256(0x80).GetCompact(), 0x02008000u);
    EXPECT_EQ(arith_uint256(0x800000).GetCompact(), 0x04008000u);
    EXPECT_EQ(MAX.GetCompact(), 0x2100FFFFu);
}

TEST(ArithUint256, CalculatesModulo256Bits)
{
    const arith_uint256 a =
        Number("f23456789abcdef0fedcba9876543210ffffffffffffffff0000000000000001");
    const arith_uint256 b = Number("fedcba98765432100123456789abcdef");
    const struct {
        arith_uint256 result;
        const char* hex;
    } cases[] = {
        {a + (b << 130), "eda740da740da7310369d0369d0369ccffffffffffffffff0000000000000001"},
        {b - a, "0dcba9876543210f0123456789abcdeffedcba98765432110123456789abcdee"},
        {a * b, "c94941f9d7409c61247d635ef8b928cffdb97530eca864210123456789abcdef"},
        {a / b, "00000000000000000000000000000000f349249249249238db4029cbc14e5e0d"},
        {a - a / b * b, "00000000000000000000000000000000c7a5a7ff123a4824296b6911fed6c8de"},
        {a << 77, "97530eca86421fffffffffffffffe00000000000000020000000000000000000"},
        {a >> 77, "0000000000000000000791a2b3c4d5e6f787f6e5d4c3b2a19087ffffffffffff"},
    };
    for (const auto& c : cases) EXPECT_EQ(c.result.GetHex(), c.hex);

    EXPECT_EQ(MAX + 1, 0);
    EXPECT_EQ(-arith_uint256(1), MAX);
    EXPECT_EQ(MAX * MAX, 1);
    for (unsigned int shift : {256u, 257u, 288u, 4294967295u}) {
        EXPECT_EQ(MAX << shift, 0) << shift;
        EXPECT_EQ(MAX >> shift, 0) << shift;
    }
    arith_uint256 product = a;
    product *= 1209600;
    EXPECT_EQ(product, a * 1209600);
    product = a;
    product *= int64_t(1) << 33;
    EXPECT_EQ(product, a << 33);
}

TEST(ArithUint256, DividesAndRefusesZero)
{
    EXPECT_EQ(arith_uint256(5) / 7, 0);
    EXPECT_EQ((arith_uint256(1) << 255) / 2, arith_uint256(1) << 254);
    arith_uint256 number = 5;
    try {
        number /= 0;
        FAIL();
    } catch (const uint_error& error) {
        EXPECT_STREQ(error.what(), "Division by zero");
    }
    EXPECT_EQ(number, 0);
}

TEST(ArithUint256, QuotientAndRestMakeTheDividend)
{
    // Words at the edges make the estimated digits wrong in every possible way.
    const uint32_t edges[] = {0, 1, 2, 0x7fffffff, 0x80000000, 0x80000001, 0xfffffffe, 0xffffffff};
    std::mt19937 random(1);
    const auto number = [&] {
        arith_uint256 result;
        for (int words = random() % 8 + 1; words > 0; --words) {
            result = (result << 32) + (random() % 4 ? edges[random() % 8] : random());
        }
        return result;
    };
    for (int i = 0; i < 20000; ++i) {
        const arith_uint256 a = number(), b = number();
        if (b == 0) continue;
        const arith_uint256 quotient = a / b;
        ASSERT_LT(a - quotient * b, b) << a.GetHex() << " / " << b.GetHex();
        if (quotient == 0) continue;
        ASSERT_LE(quotient.bits() + b.bits(), a.bits() + 1) << a.GetHex() << " / " << b.GetHex();
    }
    arith_uint256 same = 7;
    const arith_uint256& alias = same;
    same /= alias;
    EXPECT_EQ(same, 1);
}

TEST(ArithUint256, MeasuresAndCompares)
{
    EXPECT_EQ(arith_uint256().bits(), 0u);
    EXPECT_EQ(arith_uint256(1).bits(), 1u);
    EXPECT_EQ((arith_uint256(1) << 255).bits(), 256u);
    EXPECT_EQ(MAX.getdouble(), 0x1p256);
    EXPECT_EQ((arith_uint256(3) << 100).getdouble(), 0x3p100);

    const arith_uint256 large = arith_uint256(1) << 64;
    EXPECT_GT(large, 5);
    EXPECT_LT(arith_uint256(5), large);
    EXPECT_FALSE(large.EqualTo(0));
    EXPECT_TRUE(arith_uint256(0x123456789ABC).EqualTo(0x123456789ABC));
}
