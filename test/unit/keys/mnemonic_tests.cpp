/*
 * Checks the making of mnemonic sentences from entropy, their validation and the seed they yield.
 * Fixed inputs pin the word list, the checksum and the seed derivation, on which the recovery of
 * wallets from written words rests. Generate and Check differ in the lengths they take.
 */
#include "keys/mnemonic.h"

#include "keys/mnemonic_words.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{

const std::string ABOUT =
    "abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon about";

std::string FromHex(const char* hex)
{
    const auto bytes = ParseHex(hex);
    return std::string(
        CMnemonic::FromData(SecureVector(bytes.begin(), bytes.end()), bytes.size()).view());
}

// Replaces the first occurrence only. The text must contain what is looked for, otherwise replace
// throws.
std::string Replaced(std::string text, std::string_view from, std::string_view to)
{
    return text.replace(text.find(from), from.size(), to);
}

// Each word carries 11 bits. 128 bits of entropy and 4 of checksum make 132, or 12 words, and 256
// + 8 make 264, or 24. With zeros alone the last word holds 7 zero bits and the checksum 3, which
// is "about".
TEST(Mnemonic, EncodesKnownEntropy)
{
    EXPECT_EQ(FromHex("00000000000000000000000000000000"), ABOUT);
    EXPECT_EQ(FromHex("7f7f7f7f7f7f7f7f7f7f7f7f7f7f7f7f"),
              "legal winner thank year wave sausage worth useful legal winner thank yellow");
    EXPECT_EQ(FromHex("ffffffffffffffffffffffffffffffff"),
              "zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo wrong");
    EXPECT_EQ(FromHex("ffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff"),
              "zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo "
              "zoo zoo vote");
    EXPECT_EQ(mnemonicWords[445], "kova");
}

TEST(Mnemonic, GeneratesValidSentences)
{
    const struct {
        int strength;
        int words;
        bool accepted;
    } cases[] = {{128, 12, true}, {160, 15, false}, {192, 18, true}, {224, 21, false},
                 {256, 24, true}, {96, 0, false},   {100, 0, false}, {288, 0, false}};
    for (const auto& c : cases) {
        const SecureString mnemonic = CMnemonic::Generate(c.strength);
        const auto spaces = std::count(mnemonic.begin(), mnemonic.end(), ' ');
        EXPECT_EQ(mnemonic.empty() ? 0 : spaces + 1, c.words) << c.strength;
        EXPECT_EQ(CMnemonic::Check(mnemonic), c.accepted) << c.strength;
    }
    EXPECT_NE(CMnemonic::Generate(128), CMnemonic::Generate(128));
}

TEST(Mnemonic, ChecksWordsAndChecksum)
{
    EXPECT_TRUE(CMnemonic::Check(SecureString(ABOUT)));
    // "ability" is a listed word with the number 1 where the checksum asks for 3. The others break
    // the spelling, the number of words or the rule of exactly one space between words and none
    // around them.
    for (const std::string& text : {
             std::string(),
             Replaced(ABOUT, "about", "ability"),
             Replaced(ABOUT, "about", "About"),
             Replaced(ABOUT, "about", "abouttabout"),
             Replaced(ABOUT, "abandon ", "abandon  "),
             Replaced(ABOUT, "abandon ", ""),
             Replaced(ABOUT, "abandon ", " "),
             Replaced(ABOUT, " ", "\t"),
             ABOUT + " ",
             " " + ABOUT,
         }) {
        EXPECT_FALSE(CMnemonic::Check(SecureString(text))) << text;
    }
}

TEST(Mnemonic, SeedDependsOnThePassphrase)
{
    const struct {
        const char* passphrase;
        const char* seed;
    } cases[] = {
        {"",
         "5eb00bbddcf069084889a8ab9155568165f5c453ccb85e70811aaed6f6da5fc1"
         "9a5ac40b389cd370d086206dec8aa6c43daea6690f20ad3d8d48b2d2ce9e38e4"},
        {"pass word",
         "26c162169a3a434ad5634c1d791dd77a693c36dc45501e9f4b063489e277eebd"
         "faa8f7fb9694b78ddefb144e7e501c9394e37ef33d22ce74d51e0830b091ead1"},
    };
    for (const auto& c : cases) {
        SecureVector seed;
        // No passphrase is wrong: each leads to a seed of its own, so a typing error shows up as a
        // different wallet and not as a failure.
        CMnemonic::ToSeed(SecureString(ABOUT), c.passphrase, seed);
        EXPECT_EQ(HexStr(seed), c.seed);
    }
}

}  // namespace
