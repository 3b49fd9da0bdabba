#include "keys/base58.h"

#include "util/strencodings.h"

#include <gtest/gtest.h>

#include <random>

namespace
{

TEST(Base58, EncodesKnownBytes)
{
    const struct {
        const char* hex;
        const char* text;
    } cases[] = {
        {"", ""},
        {"00", "1"},
        {"000001", "112"},
        {"61", "2g"},
        {"39", "z"},
        {"3a", "21"},
        {"00000000000000000000", "1111111111"},
        {"ffffffffffffffff", "jpXCZedGfVQ"},
    };
    for (const auto& c : cases) {
        const auto bytes = ParseHex(c.hex);
        EXPECT_EQ(EncodeBase58(bytes.data(), bytes.data() + bytes.size()), c.text);
        std::vector<unsigned char> decoded = {1, 2, 3};
        EXPECT_TRUE(DecodeBase58(c.text, decoded));
        EXPECT_EQ(decoded, bytes) << c.text;
    }
}

TEST(Base58, ReadsBackWhatItWrote)
{
    std::mt19937 random(1);
    for (int length = 0; length < 100; ++length) {
        std::vector<unsigned char> bytes(length);
        for (int i = length % 4; i < length; ++i) bytes[i] = random();
        std::vector<unsigned char> decoded;
        ASSERT_TRUE(DecodeBase58(EncodeBase58(bytes.data(), bytes.data() + length), decoded));
        EXPECT_EQ(decoded, bytes);
        ASSERT_TRUE(DecodeBase58Check(EncodeBase58Check(bytes), decoded));
        EXPECT_EQ(decoded, bytes);
    }
}

TEST(Base58, TakesSpaceOnlyAroundTheText)
{
    using namespace std::string_view_literals;
    std::vector<unsigned char> decoded;
    for (auto text : {" 112\n"sv, "\t\v\f\r112  "sv}) {
        EXPECT_TRUE(DecodeBase58(text, decoded)) << text;
        EXPECT_EQ(HexStr(decoded), "000001");
    }
    EXPECT_TRUE(DecodeBase58(" \n ", decoded));
    EXPECT_TRUE(decoded.empty());
    for (auto text : {"11 2"sv, "112 x"sv, "0"sv, "O"sv, "I"sv, "l"sv, "1\xff"sv, "112\0"sv}) {
        EXPECT_FALSE(DecodeBase58(text, decoded)) << text;
    }
}

TEST(Base58, RefusesDamagedChecksums)
{
    const std::string text = EncodeBase58Check({1, 2, 3, 4, 5});
    std::vector<unsigned char> decoded;
    for (size_t i = 0; i < text.size(); ++i) {
        std::string damaged = text;
        damaged[i] = damaged[i] == 'z' ? 'y' : 'z';
        decoded = {1};
        EXPECT_FALSE(DecodeBase58Check(damaged, decoded)) << damaged;
        EXPECT_TRUE(decoded.empty());
    }
    decoded = {1};
    EXPECT_FALSE(DecodeBase58Check("111", decoded));
    EXPECT_TRUE(decoded.empty());
}

}  // namespace
