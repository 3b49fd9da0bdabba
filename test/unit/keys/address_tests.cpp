#include "keys/address.h"

#include "consensus/chainparams.h"
#include "keys/extkey.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>

namespace
{

// The public key of the secret 1.
constexpr const char* ID = "751e76e8199196d454941c45d1b3a323f1433bd6";

template <typename Id>
Id IdFrom(const char* hex)
{
    return Id(uint160(ParseHex(hex)));
}

CKey KeyOne(bool fCompressed)
{
    const auto one = ParseHex("0000000000000000000000000000000000000000000000000000000000000001");
    CKey key;
    key.Set(one.begin(), one.end(), fCompressed);
    return key;
}

TEST(Address, NamesKeysAndScripts)
{
    const struct {
        const char* text;
        CTxDestination dest;
        int type;
    } cases[] = {
        {"XmN7PQYWKn5MJFna5fRYgP6mxT2F7xpekE", IdFrom<CKeyID>(ID), 1},
        {"7d5vJtfDixGnEFRNcVSRarmaCBZeScHACn", IdFrom<CScriptID>(ID), 2},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(CQuenaryAddress(c.dest).ToString(), c.text);
        const CQuenaryAddress address(c.text);
        EXPECT_TRUE(address.IsValid());
        EXPECT_FALSE(address.IsValid(&Params("test")));
        EXPECT_EQ(address.Get(), c.dest);
        EXPECT_EQ(address, CQuenaryAddress(c.dest));

        CKeyID keyID;
        EXPECT_EQ(address.GetKeyID(keyID), c.type == 1);
        EXPECT_EQ(HexStr(keyID), c.type == 1 ? ID : std::string(40, '0'));
        uint160 hash;
        int type = 0;
        ASSERT_TRUE(address.GetIndexKey(hash, type));
        EXPECT_EQ(HexStr(hash), ID);
        EXPECT_EQ(type, c.type);
    }
}

TEST(Address, RefusesOtherTexts)
{
    const std::string good = "XmN7PQYWKn5MJFna5fRYgP6mxT2F7xpekE";
    EXPECT_TRUE(CQuenaryAddress(std::string(200, ' ') + good + "\n").IsValid());
    for (const std::string& text : {
             std::string(),
             std::string("XmN7PQYWKn5MJFna5fRYgP6mxT2F7xpekF"),    // damaged
             std::string("yWziQMcwmKjRdzi7eWjwiQX8EjWcd6dSg6"),    // of another network
             std::string("3LnpBBtv4RsxCbAG91abLppYVRjrUri2TahL"),  // 21 bytes
             std::string("7qYrzJZWqnyCWMYswFcqaRJypGdVceudXPSxmZKsngN7fyo7aAV"),  // a secret
             good + std::string("\0x", 2),
             std::string(1000000, 'z'),
         }) {
        const CQuenaryAddress address(text);
        EXPECT_FALSE(address.IsValid()) << text.substr(0, 100);
        EXPECT_EQ(address.Get(), CTxDestination());
        CKeyID keyID;
        uint160 hash;
        int type;
        EXPECT_FALSE(address.GetKeyID(keyID));
        EXPECT_FALSE(address.GetIndexKey(hash, type));
    }
}

TEST(Address, KeepsItsValueWhenThereIsNoDestination)
{
    CQuenaryAddress address(IdFrom<CKeyID>(ID));
    const CQuenaryAddress before = address;
    EXPECT_FALSE(address.Set(CTxDestination()));
    EXPECT_EQ(address, before);
    EXPECT_FALSE(address.SetString("nonsense"));
    EXPECT_EQ(address, CQuenaryAddress());
}

TEST(Address, DestinationsAreOrderedByKindThenBytes)
{
    const char* low = "0100000000000000000000000000000000000000";
    const char* high = "0200000000000000000000000000000000000000";
    const std::vector<CTxDestination> ordered = {CNoDestination(), IdFrom<CKeyID>(low),
                                                 IdFrom<CKeyID>(high), IdFrom<CScriptID>(low),
                                                 IdFrom<CScriptID>(high)};
    for (size_t i = 0; i < ordered.size(); ++i) {
        for (size_t j = 0; j < ordered.size(); ++j) {
            EXPECT_EQ(ordered[i] < ordered[j], i < j);
            EXPECT_EQ(ordered[i] == ordered[j], i == j);
        }
    }
}

TEST(Address, ComparesVersionsBeforePayloads)
{
    const auto data = [](std::vector<unsigned char> version, unsigned char payload) {
        CBase58Data result;
        result.SetData(version, &payload, &payload + 1);
        return result;
    };
    EXPECT_EQ(data({1}, 9).CompareTo(data({1, 0}, 1)), -1);
    EXPECT_EQ(data({200}, 1).CompareTo(data({1}, 2)), 1);
    EXPECT_EQ(data({1}, 1).CompareTo(data({1}, 200)), -1);
    EXPECT_EQ(data({1}, 1).CompareTo(data({1}, 1)), 0);
}

TEST(Secret, KeepsTheKeyAndItsForm)
{
    const struct {
        bool fCompressed;
        const char* text;
    } cases[] = {
        {true, "XBHddvWWiMu3nZhhpTXBQWJMmdz5JNKJD85b9fgKAckCT2coW3Y4"},
        {false, "7qYrzJZWqnyCWMYswFcqaRJypGdVceudXPSxmZKsngN7fyo7aAV"},
    };
    for (const auto& c : cases) {
        const CKey key = KeyOne(c.fCompressed);
        EXPECT_EQ(CQuenarySecret(key).ToString(), c.text);
        CQuenarySecret secret;
        ASSERT_TRUE(secret.SetString(std::string(" ") + c.text + " "));
        EXPECT_EQ(secret.GetKey(), key);
    }
}

TEST(Secret, RefusesOtherPayloads)
{
    CQuenarySecret secret;
    for (const char* text : {
             "XBHddvWWiMu3nZhhpTXBQWJMmdz5JNKJD85b9fgKAckCT2m9Ms4Y",    // ends in 2
             "3JCQQhyBG9ZEjJ7LfAU4CvkKcg2Euyf5kxWFFjFiXBSmfXsxDwWciY",  // 34 bytes
             "XmN7PQYWKn5MJFna5fRYgP6mxT2F7xpekE",                      // an address
             "",
         }) {
        EXPECT_FALSE(secret.SetString(text)) << text;
    }
    // The text is in order, the zero key in it is not.
    ASSERT_TRUE(secret.SetString("XBHddvWWiMu3nZhhpTXBQWJMmdz5JNKJD85b9fgKAckCSXm5sTAV"));
    EXPECT_FALSE(secret.GetKey().IsValid());
}

// The wallet dump shows the master keys like this.
TEST(Address, ExtendedKeysFitTheText)
{
    CExtKey master;
    const unsigned char seed[16] = {};
    master.SetMaster(seed, sizeof(seed));
    unsigned char code[BIP32_EXTKEY_SIZE];
    master.Encode(code);
    CBase58Data data;
    data.SetData(Params().Base58Prefix(Base58Kind::EXT_SECRET), code, code + sizeof(code));
    EXPECT_EQ(data.ToString().substr(0, 4), "xprv");
    CBase58Data read;
    EXPECT_TRUE(read.SetString(data.ToString(), 4));
    EXPECT_EQ(read, data);
}

}  // namespace
