/*
 * Checks public keys: their length rules, their record on a stream, the test for a point on the
 * curve and the reading of signatures in DER. Validity has two levels. IsValid looks at the first
 * byte and the length, while IsFullyValid also needs a real point. Verify accepts loosely encoded
 * signatures, and CheckLowS tells separately whether one can be parsed and has a low s.
 */
#include "keys/pubkey.h"

#include "keys/extkey.h"
#include "serialize/streams.h"
#include "test_keys.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>

namespace
{

using Bytes = std::vector<unsigned char>;

const uint256 HASH = uint256S("0123456789abcdef");

// The filling of 0x11 is no point of the curve in the long form, so such keys can be well formed
// without being usable.
Bytes PubKeyBytes(unsigned char header, size_t length)
{
    Bytes bytes(length, 0x11);
    if (length > 0) bytes[0] = header;
    return bytes;
}

TEST(PubKey, FirstByteDecidesTheLength)
{
    const struct {
        unsigned char header;
        unsigned int size;
    } cases[] = {{0, 0}, {1, 0},  {2, 33}, {3, 33}, {4, 65},
                 {5, 0}, {6, 65}, {7, 65}, {8, 0},  {255, 0}};
    for (const auto& c : cases) {
        for (size_t length : {0, 1, 32, 33, 34, 64, 65, 66}) {
            // Unknown headers have the size 0 in the table. Without the first condition an empty
            // input would match that and count as valid.
            const bool valid = length > 0 && length == c.size;
            const CPubKey key(PubKeyBytes(c.header, length));
            EXPECT_EQ(key.IsValid(), valid) << int(c.header) << " " << length;
            EXPECT_EQ(key.size(), valid ? length : 0);
        }
    }
}

// The key never holds bytes that were not in the record, even if that claims a greater length.
TEST(PubKey, RecordMustHaveTheLengthOfItsKey)
{
    for (bool fCompressed : {true, false}) {
        const CPubKey key = KeyOf("recorded", fCompressed).GetPubKey();
        CDataStream stream(SER_DISK, 0);
        stream << key << CPubKey() << key;
        // A record is a length byte and the key, and an invalid key is the length 0 alone. Two
        // compressed keys and an empty one take 2 * 34 + 1 = 69 bytes.
        EXPECT_EQ(stream.size(), 2 * (1 + key.size()) + 1);
        // The second one starts out valid, so reading the empty record has to clear it.
        CPubKey first, none = key, last;
        stream >> first >> none >> last;
        EXPECT_EQ(first, key);
        EXPECT_FALSE(none.IsValid());
        EXPECT_EQ(last, key);
    }
    const CPubKey old = KeyOf("old value", false).GetPubKey();
    // The first byte and the length of each record disagree, as with 4 announcing 65 bytes where
    // one is present.
    for (const Bytes& record : {Bytes{4}, PubKeyBytes(4, 33), PubKeyBytes(2, 65),
                                PubKeyBytes(2, 66), PubKeyBytes(4, 1000)}) {
        CDataStream stream(SER_DISK, 0);
        stream << record << uint8_t(0x55);
        CPubKey key = old;
        uint8_t next = 0;
        stream >> key >> next;
        EXPECT_FALSE(key.IsValid()) << record.size();
        // The marker behind the record is still read correctly, so a bad record is consumed to its
        // end and does not shift what follows.
        EXPECT_EQ(next, 0x55) << record.size();
    }
}

TEST(PubKey, KnowsPointsOfTheCurve)
{
    CPubKey key = KeyOf("point").GetPubKey();
    const CPubKey full = KeyOf("point", false).GetPubKey();
    EXPECT_TRUE(key.IsFullyValid());
    ASSERT_TRUE(key.Decompress());
    EXPECT_EQ(key, full);
    // Decompressing a long key succeeds and changes nothing.
    EXPECT_TRUE(key.Decompress());
    EXPECT_EQ(key, full);

    Bytes hybrid(full.begin(), full.end());
    hybrid[0] = 6 + (full[64] & 1);
    Bytes sig;
    ASSERT_TRUE(KeyOf("point").Sign(HASH, sig));
    EXPECT_TRUE(CPubKey(hybrid).Verify(HASH, sig));
    // Now the header claims the wrong parity of y. The length still fits, but the key no longer
    // verifies.
    hybrid[0] ^= 1;
    EXPECT_TRUE(CPubKey(hybrid).IsValid());
    EXPECT_FALSE(CPubKey(hybrid).Verify(HASH, sig));

    CPubKey off(PubKeyBytes(4, 65));
    EXPECT_TRUE(off.IsValid());
    EXPECT_FALSE(off.IsFullyValid());
    EXPECT_FALSE(off.Decompress());
    EXPECT_FALSE(CPubKey().IsFullyValid());
    EXPECT_FALSE(CPubKey().Verify(HASH, sig));
}

// Signatures in old blocks are encoded in many ways that all must verify.
TEST(PubKey, ReadsLooseSignatures)
{
    const CKey key = KeyOf("loose");
    Bytes sig;
    ASSERT_TRUE(key.Sign(HASH, sig));
    // Reads the number whose tag stands at the given place: tag, length, then the bytes, as hex.
    const auto number = [](const Bytes& der, size_t at) {
        return HexStr(der.begin() + at + 2, der.begin() + at + 2 + der[at + 1]);
    };
    // r starts after the two bytes of the sequence head. For an r of 32 bytes s starts at 4 + 32 =
    // 36.
    const std::string r = number(sig, 2), s = number(sig, 4 + sig[3]);
    // Length is a single byte, so the numbers built here must stay below 128 bytes.
    const auto part = [](const std::string& hex) {
        const unsigned char length = hex.size() / 2;
        return "02" + HexStr(&length, &length + 1) + hex;
    };
    const auto longPart = [](const std::string& lengthBytes, const std::string& hex) {
        return "02" + lengthBytes + hex;
    };
    const unsigned char rSize = r.size() / 2;
    const std::string rLength = HexStr(&rSize, &rSize + 1);
    const std::string zeros(20, '0');

    // The two results differ where a number is too big: the signature can be parsed and so passes
    // CheckLowS, yet it verifies for no key. The sequence length is ignored, but lengths of the
    // numbers must fit the data. In "8a", ten length bytes follow, nine of them zero.
    const struct {
        const char* name;
        std::string hex;
        bool verifies;
        bool parses;
    } cases[] = {
        {"as made", HexStr(sig), true, true},
        {"bytes after the end", HexStr(sig) + "abcd", true, true},
        {"wrong sequence length", "3000" + part(r) + part(s), true, true},
        {"long sequence length", "3084ffffffff" + part(r) + part(s), true, true},
        {"padded numbers", "3000" + part(zeros + r) + part(zeros + s), true, true},
        {"long number length", "3000" + longPart("81" + rLength, r) + part(s), true, true},
        {"zeros before a length", "3000" + longPart("8a" + zeros.substr(2) + rLength, r) + part(s),
         true, true},
        {"33 significant bytes", "3000" + part("01" + std::string(64, '0')) + part(s), false, true},
        {"r not below the order", "3000" + part(std::string(64, 'f')) + part(s), false, true},
        {"eight length bytes",
         "3000"
         "02880100000000000000" +
             r + part(s),
         false, false},
        {"other tag", "3100" + part(r) + part(s), false, false},
        {"r has another tag",
         "3000"
         "03" +
             part(r).substr(2) + part(s),
         false, false},
        {"s missing", "3000" + part(r), false, false},
        {"s has no length", "3000" + part(r) + "02", false, false},
        {"s beyond the end", "3000" + part(r) + "0220aa", false, false},
        {"length bytes beyond the end", "3082", false, false},
        {"nothing", "", false, false},
    };
    for (const auto& c : cases) {
        const Bytes bytes = ParseHex(c.hex);
        EXPECT_EQ(key.GetPubKey().Verify(HASH, bytes), c.verifies) << c.name;
        EXPECT_EQ(CPubKey::CheckLowS(bytes), c.parses) << c.name;
    }
}

TEST(PubKey, HighSVerifiesButIsNoticed)
{
    const CKey key = KeyOf("high");
    Bytes compact;
    ASSERT_TRUE(key.SignCompact(HASH, compact));
    // s becomes order - s
    const Bytes order =
        ParseHex("fffffffffffffffffffffffffffffffebaaedce6af48a03bbfd25e8cd0364141");
    // Subtracts byte by byte from the low end. If the order has 0x41 and s has 0x50, the digit is
    // -15: it is stored as 0xf1 and 1 is borrowed from the next byte.
    for (int i = 31, borrow = 0; i >= 0; --i) {
        const int digit = order[i] - compact[33 + i] - borrow;
        borrow = digit < 0;
        compact[33 + i] = digit;
    }
    // Each number gets a leading zero, so that a high first bit does not make it negative. The
    // content is 2 * (2 + 33) = 70 bytes.
    Bytes der = {0x30, 70, 0x02, 33, 0};
    der.insert(der.end(), compact.begin() + 1, compact.begin() + 33);
    der.insert(der.end(), {0x02, 33, 0});
    der.insert(der.end(), compact.begin() + 33, compact.end());
    EXPECT_TRUE(key.GetPubKey().Verify(HASH, der));
    EXPECT_FALSE(CPubKey::CheckLowS(der));
}

}  // namespace
