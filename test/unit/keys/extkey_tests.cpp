#include "keys/extkey.h"

#include "keys/base58.h"
#include "serialize/streams.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>

namespace
{

template <typename ExtKey>
std::string Text(const char* version, const ExtKey& key)
{
    std::vector<unsigned char> bytes = ParseHex(version);
    bytes.resize(4 + BIP32_EXTKEY_SIZE);
    key.Encode(&bytes[4]);
    return EncodeBase58Check(bytes);
}

CExtKey Master()
{
    const auto seed = ParseHex("000102030405060708090a0b0c0d0e0f");
    CExtKey key;
    key.SetMaster(seed.data(), seed.size());
    return key;
}

TEST(ExtKey, DerivesThePublishedTree)
{
    CExtKey key = Master();
    EXPECT_EQ(Text("0488ade4", key),
              "xprv9s21ZrQH143K3QTDL4LXw2F7HEK3wJUD2nW2nRk4stbPy6cq3jPPqjiChkVvvNKmPGJxWUtg6LnF5kej"
              "MRNNU3TGtRBeJgk33yuGBxrMPHi");
    EXPECT_EQ(Text("0488b21e", key.Neuter()),
              "xpub661MyMwAqRbcFtXgS5sYJABqqG9YLmC4Q1Rdap9gSE8NqtwybGhePY2gZ29ESFjqJoCu1Rupje8YtGqs"
              "efD265TMg7usUDFdp6W1EGMcet8");
    const struct {
        unsigned int nChild;
        const char* text;
    } path[] = {
        {0 | BIP32_HARDENED,
         "xprv9uHRZZhk6KAJC1avXpDAp4MDc3sQKNxDiPvvkX8Br5ngLNv1TxvUxt4cV1rGL5hj6KCesnDYUhd7oWgT11eZG"
         "7XnxHrnYeSvkzY7d2bhkJ7"},
        {1,
         "xprv9wTYmMFdV23N2TdNG573QoEsfRrWKQgWeibmLntzniatZvR9BmLnvSxqu53Kw1UmYPxLgboyZQaXwTCg8MSY3"
         "H2EU4pWcQDnRnrVA1xe8fs"},
        {2 | BIP32_HARDENED,
         "xprv9z4pot5VBttmtdRTWfWQmoH1taj2axGVzFqSb8C9xaxKymcFzXBDptWmT7FwuEzG3ryjH4ktypQSAewRiNMjA"
         "NTtpgP4mLTj34bhnZX7UiM"},
        {2,
         "xprvA2JDeKCSNNZky6uBCviVfJSKyQ1mDYahRjijr5idH2WwLsEd4Hsb2Tyh8RfQMuPh7f7RtyzTtdrbdqqsunu5M"
         "m3wDvUAKRHSC34sJ7in334"},
        {1000000000,
         "xprvA41z7zogVVwxVSgdKUHDy1SKmdb533PjDz7J6N6mV6uS3ze1ai8FHa8kmHScGpWmj4WggLyQjgPie1rFSruoU"
         "ihUZREPSL39UNdE3BBDu76"},
    };
    for (const auto& step : path) {
        CExtKey child;
        ASSERT_TRUE(key.Derive(child, step.nChild));
        EXPECT_EQ(Text("0488ade4", child), step.text);
        ASSERT_TRUE(key.Derive(key, step.nChild, key.key.GetPubKey()));
        EXPECT_EQ(Text("0488ade4", key), step.text) << "in place";
    }
}

TEST(ExtKey, InvalidKeyHasInvalidChildren)
{
    CExtKey child = Master();
    EXPECT_FALSE(CExtKey().Derive(child, 0));
    EXPECT_FALSE(child.key.IsValid());
}

TEST(ExtPubKey, SurvivesItsRecord)
{
    CExtKey key = Master();
    ASSERT_TRUE(key.Derive(key, 7 | BIP32_HARDENED));
    const CExtPubKey pubkey = key.Neuter();
    CDataStream stream(SER_DISK, 0);
    stream << pubkey;
    EXPECT_EQ(stream.size(), 75u);
    CExtPubKey read;
    stream >> read;
    EXPECT_EQ(read, pubkey);
    EXPECT_EQ(read.nChild, 7 | BIP32_HARDENED);

    unsigned char code[BIP32_EXTKEY_SIZE];
    pubkey.Encode(code);
    code[41] = 4;
    read.Decode(code);
    EXPECT_FALSE(read.pubkey.IsValid());
    EXPECT_EQ(read.chaincode, pubkey.chaincode);

    stream << std::vector<unsigned char>(75);
    try {
        stream >> read;
        FAIL() << "a record of 75 bytes was read";
    } catch (const std::runtime_error& error) {
        EXPECT_STREQ(error.what(), "Invalid extended key size\n");
    }
}

}  // namespace
