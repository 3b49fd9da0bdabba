#include "crypto/hash.h"

#include <gtest/gtest.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <string>

#include "crypto/hmac.h"
#include "crypto/murmur3.h"
#include "crypto/sha1.h"
#include "crypto/sha256_compress.h"

namespace
{

using Bytes = std::vector<unsigned char>;

Bytes Message(size_t length)
{
    Bytes message(length);
    for (size_t i = 0; i < length; ++i) message[i] = i * 7 + (i >> 8);
    return message;
}

// What an independent implementation gives.
Bytes Expected(const EVP_MD* digest, const Bytes& message)
{
    Bytes result(EVP_MAX_MD_SIZE);
    unsigned int size = 0;
    if (!EVP_Digest(message.data(), message.size(), result.data(), &size, digest, nullptr))
        size = 0;
    result.resize(size);
    return result;
}

Bytes ExpectedHmac(const EVP_MD* digest, const Bytes& key, const Bytes& message)
{
    Bytes result(EVP_MAX_MD_SIZE);
    unsigned int size = 0;
    HMAC(digest, key.data(), key.size(), message.data(), message.size(), result.data(), &size);
    result.resize(size);
    return result;
}

template <typename Hasher>
Bytes Finish(Hasher& hasher)
{
    Bytes result(Hasher::OUTPUT_SIZE);
    hasher.Finalize(result.data());
    return result;
}

// Every length up to several blocks, in one piece, byte by byte, and in pieces of all sizes.
template <typename Hasher>
void CompareDigests(const EVP_MD* digest)
{
    for (size_t length = 0; length <= 300; ++length) {
        const Bytes message = Message(length);
        const Bytes expected = Expected(digest, message);
        ASSERT_EQ(expected.size(), Hasher::OUTPUT_SIZE);
        for (size_t piece :
             {size_t(1), size_t(63), size_t(64), size_t(65), length / 2 + 1, length + 1}) {
            Hasher hasher;
            for (size_t at = 0; at < length; at += piece) {
                hasher.Write(message.data() + at, std::min(piece, length - at));
            }
            ASSERT_EQ(Finish(hasher), expected) << length << " bytes in pieces of " << piece;
        }
    }
}

}  // namespace

TEST(Hash, GivesTheStandardDigests)
{
    CompareDigests<CSHA1>(EVP_sha1());
    CompareDigests<CSHA256>(EVP_sha256());
    CompareDigests<CSHA512>(EVP_sha512());
    CompareDigests<CRIPEMD160>(EVP_ripemd160());
}

TEST(Hash, AllFormsOfSha256Agree)
{
    const Bytes blocks = Message(64 * 5);
    const auto forms = AvailableSha256Compress();
    uint32_t expected[8] = {1, 2, 3, 4, 5, 6, 7, 0xFFFFFFFF};
    forms.back()(expected, blocks.data(), 5);
    for (size_t i = 0; i < forms.size(); ++i) {
        uint32_t state[8] = {1, 2, 3, 4, 5, 6, 7, 0xFFFFFFFF};
        forms[i](state, blocks.data(), 5);
        EXPECT_TRUE(std::equal(state, state + 8, expected)) << "form " << i;
    }
}

TEST(Hash, KeyedHashesTakeKeysOfAnyLength)
{
    for (size_t keyLength : {0, 1, 32, 63, 64, 65, 127, 128, 129, 500}) {
        const Bytes key = Message(keyLength), message = Message(200);
        CHMAC_SHA256 hmac256(key.data(), key.size());
        EXPECT_EQ(Finish(hmac256.Write(message.data(), 50).Write(message.data() + 50, 150)),
                  ExpectedHmac(EVP_sha256(), key, message));
        CHMAC_SHA512 hmac512(key.data(), key.size());
        EXPECT_EQ(Finish(hmac512.Write(message.data(), 200)),
                  ExpectedHmac(EVP_sha512(), key, message));
    }
}

TEST(Hash, CompositeHashes)
{
    const Bytes message = Message(100);
    const uint256 twice(Expected(EVP_sha256(), Expected(EVP_sha256(), message)));
    EXPECT_EQ(Hash(message.begin(), message.end()), twice);
    for (size_t split : {0, 1, 64, 100}) {
        const auto middle = message.begin() + split;
        EXPECT_EQ(Hash(message.begin(), middle, middle, message.end()), twice) << split;
    }
    EXPECT_EQ(Hash160(message.begin(), message.end()),
              uint160(Expected(EVP_ripemd160(), Expected(EVP_sha256(), message))));

    const Bytes empty;
    const uint256 ofNothing(Expected(EVP_sha256(), Expected(EVP_sha256(), empty)));
    EXPECT_EQ(Hash(empty.begin(), empty.end()), ofNothing);
    EXPECT_EQ(CHashWriter(SER_GETHASH, 0).GetHash(), ofNothing);

    const std::string text = "text";
    EXPECT_EQ(SerializeHash(text), Hash(&"\4text"[0], &"\4text"[5]));
}

TEST(Hash, Murmur3)
{
    const struct {
        uint32_t seed;
        Bytes data;
        uint32_t expected;
    } cases[] = {
        {0, {}, 0},
        {1, {}, 0x514E28B7},
        {0xFFFFFFFF, {}, 0x81F16F39},
        {0, {0}, 0x514E28B7},
        {0, {'a', 'b', 'c'}, 0xB3DD93FA},
        {0x9747B28C, {'H', 'e', 'l', 'l', 'o', ',', ' ', 'w', 'o', 'r', 'l', 'd', '!'}, 0x24884CBA},
    };
    for (const auto& c : cases) EXPECT_EQ(MurmurHash3(c.seed, c.data), c.expected);
}

TEST(Hash, ChildKeysHashTheirNumberLast)
{
    const Bytes data = Message(32), chainCode = Message(32);
    Bytes message = {3};
    message.insert(message.end(), data.begin(), data.end());
    message.insert(message.end(), {0x80, 0, 0, 1});
    Bytes result(64);
    BIP32Hash(uint256(chainCode), 0x80000001, 3, data.data(), result.data());
    EXPECT_EQ(result, ExpectedHmac(EVP_sha512(), chainCode, message));
}
