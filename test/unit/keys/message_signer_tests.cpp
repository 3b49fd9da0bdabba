/*
 * Checks how text messages are signed, verified and reported on, and how a key is read from its
 * text form. A signature is compact: the signer's public key is recovered from it and its id
 * compared with the expected one. A wrong signer and an unreadable signature therefore give
 * different errors.
 */
#include "keys/message_signer.h"

#include "keys/address.h"
#include "test_keys.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>

namespace
{

using Bytes = std::vector<unsigned char>;

// Every peer must compute the same bytes. The expected ones were computed independently.
TEST(MessageSigner, MakesTheKnownSignature)
{
    const Bytes secret =
        ParseHex("2c70e12b7a0646f92279f427c7b38e7334d8e5389cff167a1dc30e73f826b683");
    CKey key;
    key.Set(secret.begin(), secret.end(), true);
    Bytes sig;
    ASSERT_TRUE(CMessageSigner::SignMessage("message", sig, key));
    // The first byte 1f is 31, that is 27 + 4 + 0: a compressed key with recovery number 0.
    EXPECT_EQ(HexStr(sig),
              "1f818af4b65701c49bd9a306db315278f14a98626fbc00303cdefa5c1831c75d1f"
              "46cc05fd2c02434634ec7dac8c4fd17c5bce7f16994369b8b88d1bc2bfbad666");
    EXPECT_FALSE(CMessageSigner::SignMessage("message", sig, CKey()));
}

TEST(MessageSigner, TellsWhoDidNotSign)
{
    const CPubKey signer = KeyOf("signer").GetPubKey();
    // The same secret in its long form has another id and so counts as another signer.
    const CPubKey uncompressed = KeyOf("signer", false).GetPubKey();
    Bytes sig;
    ASSERT_TRUE(CMessageSigner::SignMessage("", sig, KeyOf("signer")));

    std::string error = "untouched";
    EXPECT_TRUE(CMessageSigner::VerifyMessage(signer, sig, "", error));
    EXPECT_TRUE(CMessageSigner::VerifyMessage(signer.GetID(), sig, "", error));
    // Success leaves the error text alone, so it says nothing about the outcome.
    EXPECT_EQ(error, "untouched");

    // What is hashed: the length byte 0x19 for the 25 characters up to and including the line
    // break, those characters, then a length byte of zero for the empty message. That zero is
    // added as a string of its own because a literal would end at it.
    const std::string magic =
        "\x19"
        "Morvanta Signed Message:\n" +
        std::string(1, '\0');
    const std::string rest = ", pubkeyFromSig=" + signer.GetID().ToString() +
                             ", hash=" + Hash(magic.begin(), magic.end()).ToString() +
                             ", vchSig=" + EncodeBase64(sig.data(), sig.size());
    EXPECT_FALSE(CMessageSigner::VerifyMessage(uncompressed, sig, "", error));
    EXPECT_EQ(error, "Keys don't match: pubkey=" + uncompressed.GetID().ToString() + rest);
    EXPECT_FALSE(CMessageSigner::VerifyMessage(uncompressed.GetID(), sig, "", error));
    EXPECT_EQ(error, "Keys don't match: keyid=" + uncompressed.GetID().ToString() + rest);
    EXPECT_FALSE(CMessageSigner::VerifyMessage(signer, sig, "other text", error));

    // With 64 of 65 bytes no key can be recovered, so the error names no ids.
    sig.pop_back();
    EXPECT_FALSE(CMessageSigner::VerifyMessage(signer, sig, "", error));
    EXPECT_EQ(error, "Error recovering public key.");
}

TEST(MessageSigner, ReadsKeysFromTheirText)
{
    for (bool fCompressed : {true, false}) {
        const CKey expected = KeyOf("configured", fCompressed);
        CKey key;
        CPubKey pubkey;
        ASSERT_TRUE(
            CMessageSigner::GetKeysFromSecret(CQuenarySecret(expected).ToString(), key, pubkey));
        EXPECT_EQ(key, expected);
        EXPECT_EQ(pubkey, expected.GetPubKey());

        // The second text holds a key of zeros.
        for (const char* text :
             {"nonsense", "XBHddvWWiMu3nZhhpTXBQWJMmdz5JNKJD85b9fgKAckCSXm5sTAV"}) {
            // A text that is refused must leave both results as the successful call above set
            // them.
            EXPECT_FALSE(CMessageSigner::GetKeysFromSecret(text, key, pubkey));
            EXPECT_EQ(key, expected);
            EXPECT_EQ(pubkey, expected.GetPubKey());
        }
    }
}

}  // namespace
