/*
 * Checks private keys: which secrets they accept, the public keys they give, their two kinds of
 * signature and their DER form. KeyOf supplies repeatable keys, and many tests run for compressed
 * and uncompressed keys because the form belongs to a key's identity. DER is read once by OpenSSL,
 * as an independent judge, and once by Load, which is also fed damaged input. A key that fails to
 * load or set must end up invalid and empty and must not keep its old secret.
 */
#include "keys/key.h"

#include "keys/ecc_context.h"
#include "test_keys.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>
#include <openssl/bn.h>
#include <openssl/core_names.h>
#include <openssl/evp.h>

namespace
{

const uint256 HASH = uint256S("0123456789abcdef");

// A secret is a 32-byte number from 1 to the group order minus 1. The value ending in 4140 is the
// highest allowed one, and 4141 is the order itself. Numbers of 31 or 33 bytes are refused even
// where their value would fit.
TEST(Key, TakesOnlySecretsOfTheGroup)
{
    const struct {
        const char* hex;
        bool valid;
    } cases[] = {
        {"0000000000000000000000000000000000000000000000000000000000000000", false},
        {"0000000000000000000000000000000000000000000000000000000000000001", true},
        {"fffffffffffffffffffffffffffffffebaaedce6af48a03bbfd25e8cd0364140", true},
        {"fffffffffffffffffffffffffffffffebaaedce6af48a03bbfd25e8cd0364141", false},
        {"00000000000000000000000000000000000000000000000000000000000001", false},
        {"000000000000000000000000000000000000000000000000000000000000000001", false},
        {"", false},
    };
    for (const auto& c : cases) {
        // Starting from a valid key shows that a refused Set clears what was there.
        CKey key = KeyOf("old value");
        const auto bytes = ParseHex(c.hex);
        key.Set(bytes.begin(), bytes.end(), true);
        EXPECT_EQ(key.IsValid(), c.valid) << c.hex;
        EXPECT_EQ(key.size(), c.valid ? 32 : 0) << c.hex;
    }
}

TEST(Key, PublicKeyHasTheFormOfTheKey)
{
    const auto one = ParseHex("0000000000000000000000000000000000000000000000000000000000000001");
    CKey key;
    // Secret 1 gives the generator of the curve, whose coordinates are published. Its y ends in b8
    // and is even, so the compressed form starts with 02.
    key.Set(one.begin(), one.end(), true);
    EXPECT_EQ(HexStr(key.GetPubKey()),
              "0279be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798");
    EXPECT_EQ(HexStr(key.GetPubKey().GetID()), "751e76e8199196d454941c45d1b3a323f1433bd6");
    // The same secret in the long form: 04, then x, then y, 65 bytes in all.
    key.Set(one.begin(), one.end(), false);
    EXPECT_EQ(HexStr(key.GetPubKey()),
              "0479be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798"
              "483ada7726a3c4655da4fbfc0e1108a8fd17b448a68554199c47d08ffb10d4b8");
}

TEST(Key, SignsForItsPublicKeyOnly)
{
    for (bool fCompressed : {true, false}) {
        const CKey key = KeyOf("signer", fCompressed);
        std::vector<unsigned char> sig, again, other;
        ASSERT_TRUE(key.Sign(HASH, sig));
        ASSERT_TRUE(key.Sign(HASH, again));
        // Signing is deterministic, so equal input gives equal bytes. The extra argument alters
        // the nonce and with it the signature, yet both are valid.
        ASSERT_TRUE(key.Sign(HASH, other, 1));
        EXPECT_EQ(sig, again);
        EXPECT_NE(sig, other);
        EXPECT_TRUE(key.GetPubKey().Verify(HASH, sig));
        EXPECT_TRUE(key.GetPubKey().Verify(HASH, other));
        EXPECT_TRUE(CPubKey::CheckLowS(sig));
        EXPECT_FALSE(key.GetPubKey().Verify(uint256(), sig));
        EXPECT_FALSE(KeyOf("other").GetPubKey().Verify(HASH, sig));

        EXPECT_TRUE(key.VerifyPubKey(key.GetPubKey()));
        // The same secret in the other form does not count as a match, since the serialized public
        // keys and hence their ids differ.
        EXPECT_FALSE(key.VerifyPubKey(KeyOf("signer", !fCompressed).GetPubKey()));
        EXPECT_FALSE(key.VerifyPubKey(KeyOf("other", fCompressed).GetPubKey()));
    }
    std::vector<unsigned char> sig;
    EXPECT_FALSE(CKey().Sign(HASH, sig));
    EXPECT_FALSE(CKey().SignCompact(HASH, sig));
}

TEST(Key, CompactSignatureGivesThePublicKeyBack)
{
    for (bool fCompressed : {true, false}) {
        const CKey key = KeyOf("signer", fCompressed);
        std::vector<unsigned char> sig;
        ASSERT_TRUE(key.SignCompact(HASH, sig));
        ASSERT_EQ(sig.size(), 65u);
        // The first byte is 27 plus a recovery number from 0 to 3, plus 4 for a compressed key. A
        // first byte of 32 gives 5 / 4 = 1, and 28 gives 1 / 4 = 0.
        EXPECT_EQ((sig[0] - 27) / 4, fCompressed ? 1 : 0);
        CPubKey recovered;
        ASSERT_TRUE(recovered.RecoverCompact(HASH, sig));
        EXPECT_EQ(recovered, key.GetPubKey());

        auto shorter = sig, longer = sig, zeroR = sig;
        shorter.pop_back();
        longer.push_back(0);
        // Bytes 1 to 32 hold r, and no valid signature has r = 0.
        std::fill(zeroR.begin() + 1, zeroR.begin() + 33, 0);
        for (const auto& bad : {shorter, longer, zeroR}) {
            EXPECT_FALSE(recovered.RecoverCompact(HASH, bad));
            // A failed recovery leaves the earlier result in place, so callers have to look at the
            // return value.
            EXPECT_EQ(recovered, key.GetPubKey());
        }
    }
}

TEST(Key, DerFormIsReadByOthersAndByUs)
{
    for (bool fCompressed : {true, false}) {
        const CKey key = KeyOf("stored", fCompressed);
        const CPrivKey der = key.GetPrivKey();
        // Both forms of a key take the same length here.
        ASSERT_EQ(der.size(), 214u);

        const unsigned char* pos = der.data();
        EVP_PKEY* parsed = d2i_PrivateKey(EVP_PKEY_EC, nullptr, &pos, der.size());
        ASSERT_NE(parsed, nullptr);
        // OpenSSL moves the pointer past what it read, so standing at the end proves that no stray
        // bytes follow the structure.
        EXPECT_EQ(pos, der.data() + der.size());
        BIGNUM* secret = nullptr;
        ASSERT_EQ(EVP_PKEY_get_bn_param(parsed, OSSL_PKEY_PARAM_PRIV_KEY, &secret), 1);
        unsigned char bytes[32];
        // Padding keeps leading zero bytes, without which a small secret would come out shorter
        // than 32 bytes.
        BN_bn2binpad(secret, bytes, 32);
        EXPECT_EQ(HexStr(bytes, bytes + 32), HexStr(key.begin(), key.end()));
        EVP_PKEY_CTX* context = EVP_PKEY_CTX_new(parsed, nullptr);
        // This compares the public key stored in the DER with the secret beside it.
        EXPECT_EQ(EVP_PKEY_pairwise_check(context), 1);
        EVP_PKEY_CTX_free(context);
        BN_free(secret);
        EVP_PKEY_free(parsed);

        CKey loaded;
        ASSERT_TRUE(loaded.Load(der, key.GetPubKey()));
        EXPECT_EQ(loaded, key);
        // Load compares the secret with the given public key unless its last argument tells it to
        // skip that, as in the next line.
        EXPECT_FALSE(loaded.Load(der, KeyOf("other", fCompressed).GetPubKey()));
        EXPECT_TRUE(loaded.Load(der, KeyOf("other", fCompressed).GetPubKey(), true));
    }
}

TEST(Key, RefusesDamagedDer)
{
    const CKey key = KeyOf("stored");
    const CPubKey pubkey = key.GetPubKey();
    const CPrivKey der = key.GetPrivKey();
    // 31 bytes of 0x11. In the first case the sequence length 0x24 is 36: three bytes of version,
    // two of tag and length, and these 31.
    const std::string secret31(62, '1');
    const struct {
        const char* name;
        std::string hex;
        bool loads;
    } cases[] = {
        {"31 key bytes", "308124020101041f" + secret31, true},
        {"two length bytes", "30820024020101041f" + secret31, true},
        {"short length form", "3024020101041f" + secret31, false},
        {"three length bytes", "3083000024020101041f" + secret31, false},
        {"no length byte", "3080020101041f" + secret31, false},
        {"other version", "308124020102041f" + secret31, false},
        {"33 key bytes", "3081260201010421" + secret31 + "1111", false},
        {"sequence beyond the end", "308126020101041f" + secret31, false},
        {"key beyond the end", "3081240201010420" + secret31, false},
        {"no key bytes",
         "30810502010104"
         "00",
         false},
        {"zero key", "3081250201010420" + std::string(64, '0'), false},
        {"head alone", "3081", false},
        {"nothing", "", false},
    };
    for (const auto& c : cases) {
        const auto bytes = ParseHex(c.hex);
        CKey loaded = key;
        // The comparison with the public key is skipped, so it is the structure alone that
        // decides.
        EXPECT_EQ(loaded.Load(CPrivKey(bytes.begin(), bytes.end()), pubkey, true), c.loads)
            << c.name;
        EXPECT_EQ(loaded.IsValid(), c.loads) << c.name;
        // A short secret is filled up with zeros on the left, which makes 31 bytes into "00" and
        // the same 31 bytes.
        EXPECT_EQ(HexStr(loaded.begin(), loaded.end()), c.loads ? "00" + secret31 : "") << c.name;
    }
    // However many bytes are cut from the end, the rest must not load.
    for (size_t length = 0; length < der.size(); ++length) {
        CKey loaded;
        EXPECT_FALSE(loaded.Load(CPrivKey(der.begin(), der.begin() + length), pubkey)) << length;
    }
}

TEST(EccContext, LivesAsLongAsItsHandles)
{
    secp256k1_context* const context = secp256k1_context_verify;
    ASSERT_NE(context, nullptr);
    {
        // A further handle must neither replace the shared context nor take it away when it goes
        // out of scope, because others still use it.
        ECCVerifyHandle second;
        EXPECT_EQ(secp256k1_context_verify, context);
    }
    EXPECT_EQ(secp256k1_context_verify, context);
    EXPECT_TRUE(ECC_InitSanityCheck());
}

}  // namespace
