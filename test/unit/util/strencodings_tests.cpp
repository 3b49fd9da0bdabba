#include "util/strencodings.h"

#include <gtest/gtest.h>

#include <optional>

#include "util/money.h"

using Bytes = std::vector<unsigned char>;

namespace
{
Bytes bytesOf(const std::string& text)
{
    return Bytes(text.begin(), text.end());
}
}  // namespace

TEST(StrEncodings, Hex)
{
    EXPECT_EQ(HexStr(Bytes{0x00, 0x0a, 0xff}), "000aff");
    EXPECT_TRUE(IsHex("0aBc"));
    for (const char* text : {"", "abc", "0g", " 0a"}) EXPECT_FALSE(IsHex(text)) << text;

    const std::pair<const char*, Bytes> cases[] = {
        {" 0a 1B", {0x0a, 0x1b}}, {"0 a", {}}, {"abc", {0xab}},
        {"12xx34", {0x12}},       {"  ", {}},  {"", {}},
    };
    for (const auto& [text, bytes] : cases) EXPECT_EQ(ParseHex(text), bytes) << text;
}

TEST(StrEncodings, Base64AndBase32EncodeAndDecode)
{
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"", "", ""},
        {"a", "YQ==", "me======"},
        {"ab", "YWI=", "mfra===="},
        {"abc", "YWJj", "mfrgg==="},
        {"abcd", "YWJjZA==", "mfrggza="},
        {"\xff\xfe\xfd\xfc\xfb", "//79/Ps=", "777p37h3"},
    };
    for (const auto& [plain, base64, base32] : cases) {
        const Bytes bytes = bytesOf(plain);
        EXPECT_EQ(EncodeBase64(plain), base64);
        EXPECT_EQ(EncodeBase32(bytes.data(), bytes.size()), base32);
        bool invalid = true;
        EXPECT_EQ(DecodeBase64(base64, &invalid), bytes);
        EXPECT_FALSE(invalid) << base64;
        invalid = true;
        EXPECT_EQ(DecodeBase32(base32, &invalid), bytes);
        EXPECT_FALSE(invalid) << base32;
    }
    EXPECT_EQ(DecodeBase32("ME======"), bytesOf("a"));
    EXPECT_EQ(DecodeBase64(std::string("YWJj")), "abc");
}

TEST(StrEncodings, MalformedBase64AndBase32)
{
    struct Case {
        const char* text;
        const char* decoded;
        bool invalid;
    };
    const Case base64[] = {
        {"YQ=", "a", true},  {"YQ==Y", "a", true},   {"YWJj!!", "abc", false},
        {"YR==", "a", true}, {"YWJjY", "abc", true}, {"YWI", "ab", true},
    };
    for (const Case& c : base64) {
        bool invalid = false;
        EXPECT_EQ(DecodeBase64(c.text, &invalid), bytesOf(c.decoded)) << c.text;
        EXPECT_EQ(invalid, c.invalid) << c.text;
    }
    const Case base32[] = {
        {"me=====", "a", true},
        {"me======m", "a", true},
        {"mf======", "a", true},
        {"mfr=====", "a", true},
    };
    for (const Case& c : base32) {
        bool invalid = false;
        EXPECT_EQ(DecodeBase32(c.text, &invalid), bytesOf(c.decoded)) << c.text;
        EXPECT_EQ(invalid, c.invalid) << c.text;
    }
}

TEST(StrEncodings, SanitizeString)
{
    EXPECT_EQ(SanitizeString("a<b>c\n%"), "abc");
    EXPECT_EQ(SanitizeString("x/:()y?@"), "x/:()y?@");
    EXPECT_EQ(SanitizeString("x/:()y?@", SANITIZE_UA_COMMENT), "xy?@");
}

TEST(StrEncodings, ParseInt32)
{
    const std::pair<std::string, std::optional<int32_t>> cases[] = {
        {"+12", 12},
        {"-2147483648", std::numeric_limits<int32_t>::min()},
        {"2147483647", 2147483647},
        {"2147483648", {}},
        {"99999999999999999999", {}},
        {" 1", {}},
        {"1 ", {}},
        {"0x10", {}},
        {"1e3", {}},
        {"", {}},
        {"-", {}},
        {std::string("1\0", 2), {}},
    };
    for (const auto& [text, expected] : cases) {
        int32_t number = 0;
        ASSERT_EQ(ParseInt32(text, &number), expected.has_value()) << text;
        EXPECT_EQ(number, expected.value_or(number));
    }
    EXPECT_EQ(atoi64("  10abc"), 10);
    EXPECT_EQ(atoi64("abc"), 0);
    EXPECT_EQ(atoi64("-99999999999999999999"), std::numeric_limits<int64_t>::min());
}

TEST(StrEncodings, ParseFixedPointWithEightDecimals)
{
    const std::pair<const char*, std::optional<int64_t>> cases[] = {
        {"1", 100000000},
        {"-1.5", -150000000},
        {"1e-8", 1},
        {"0.00000001000", 1},
        {"1.20E+1", 1200000000},
        {"-0", 0},
        {"0.0000000000", 0},
        {"20000000000", 2000000000000000000},
        {"-20000000000", -2000000000000000000},
        {"0.000000001", {}},
        {"01", {}},
        {".5", {}},
        {"1.", {}},
        {"+1", {}},
        {"1e", {}},
        {"1e+-1", {}},
        {" 1", {}},
        {"1 ", {}},
        {"", {}},
        {"-", {}},
        {"30000000000", {}},
        {"1e999999999999999999999", {}},
    };
    for (const auto& [text, expected] : cases) {
        int64_t number = 0;
        bool outOfRange = false;
        ASSERT_EQ(ParseFixedPoint(text, 8, &number, &outOfRange), expected.has_value()) << text;
        EXPECT_EQ(number, expected.value_or(number)) << text;
        EXPECT_FALSE(outOfRange) << text;
    }
    bool outOfRange = false;
    EXPECT_FALSE(ParseFixedPoint("20000000000.00000001", 8, nullptr, &outOfRange));
    EXPECT_TRUE(outOfRange);
}

TEST(StrEncodings, FormatParagraph)
{
    EXPECT_EQ(FormatParagraph("aaa bbb ccc", 7, 2), "aaa bbb\n  ccc");
    EXPECT_EQ(FormatParagraph("  a   b  ", 7, 2), "a b");
    EXPECT_EQ(FormatParagraph("a longerthanthat b", 7, 0), "a\nlongerthanthat\nb");
    EXPECT_EQ(FormatParagraph(""), "");
}

TEST(Money, Format)
{
    const std::pair<int64_t, const char*> cases[] = {
        {0, "0.00"},
        {1, "0.00000001"},
        {10, "0.0000001"},
        {100000000, "1.00"},
        {-150000000, "-1.50"},
        {123456789, "1.23456789"},
        {std::numeric_limits<int64_t>::min(), "-92233720368.54775808"},
    };
    for (const auto& [amount, text] : cases) EXPECT_EQ(FormatMoney(amount), text);
}

TEST(Money, Parse)
{
    const std::pair<const char*, std::optional<int64_t>> cases[] = {
        {" 12.5 ", 1250000000},
        {"12.", 1200000000},
        {".5", 50000000},
        {".", 0},
        {"", 0},
        {"  ", 0},
        {"0.12345678", 12345678},
        {"9999999999.99999999", 999999999999999999},
        {"-1", {}},
        {"+1", {}},
        {"1,5", {}},
        {"1 5", {}},
        {"1.123456789", {}},
        {"10000000000", {}},
        {"00000000001", {}},
    };
    for (const auto& [text, expected] : cases) {
        int64_t amount = -7;
        ASSERT_EQ(ParseMoney(text, amount), expected.has_value()) << text;
        EXPECT_EQ(amount, expected.value_or(-7)) << text;
    }
}
