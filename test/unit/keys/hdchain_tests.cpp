/*
 * Checks that a chain of wallet keys takes its seed from words, holds ciphertext without losing
 * its id, derives the keys of a fixed path and keeps counters per account. Tests compare whole
 * chains through Record, the hex of the disk form, so a saved field cannot change unnoticed.
 * ReadRecord goes the other way and also takes records written by hand. A chain must be null to
 * take words that give it a new id, and must already have a seed before ciphertext can replace it.
 */
#include "keys/hdchain.h"

#include "serialize/streams.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>

namespace
{

const SecureString ABOUT =
    "abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon about";

std::string Record(const CHDChain& chain)
{
    CDataStream stream(SER_DISK, 0);
    stream << chain;
    return HexStr(stream.begin(), stream.end());
}

CHDChain ReadRecord(const std::string& hex)
{
    const auto bytes = ParseHex(hex);
    CDataStream stream(bytes.begin(), bytes.end(), SER_DISK, 0);
    CHDChain chain;
    stream >> chain;
    // Bytes left over would mean that writer and reader disagree about the layout.
    EXPECT_TRUE(stream.empty());
    return chain;
}

// What an empty chain's record holds before its account count. Tests append one count byte and
// then twelve bytes per account: index, external counter and internal counter, four bytes each
// with the low byte first, so "02000000" is 2.
const std::string NULL_RECORD = "01000000" + std::string(64, '0') +
                                "00"
                                "000000";

TEST(HDChain, StartsNullWithOneAccount)
{
    const CHDChain chain;
    EXPECT_TRUE(chain.IsNull());
    EXPECT_EQ(chain.CountAccounts(), 1u);
    // Values other than zero, so that the zeros below must have been written by GetAccount.
    CHDAccount account{5, 6};
    EXPECT_FALSE(chain.GetAccount(1, account));
    ASSERT_TRUE(chain.GetAccount(0, account));
    EXPECT_EQ(account.nExternalChainCounter, 0u);
    EXPECT_EQ(account.nInternalChainCounter, 0u);
    EXPECT_EQ(Record(chain), NULL_RECORD + "01" + std::string(24, '0'));
}

TEST(HDChain, MakesItsSeedFromWordsOnce)
{
    CHDChain chain;
    ASSERT_TRUE(chain.SetMnemonic(SecureString(), SecureString(), true));
    SecureString words, passphrase;
    ASSERT_TRUE(chain.GetMnemonic(words, passphrase));
    // 23 spaces separate 24 words, the length that a chain makes up when it is given no words.
    EXPECT_EQ(std::count(words.begin(), words.end(), ' '), 23);
    EXPECT_TRUE(passphrase.empty());
    EXPECT_EQ(chain.GetSeed().size(), 64u);
    EXPECT_EQ(chain.GetID(), chain.GetSeedHash());

    const std::string before = Record(chain);
    // A chain that has its seed refuses another one, and a refusal must leave the record as it
    // was.
    EXPECT_FALSE(chain.SetMnemonic(ABOUT, SecureString(), true));
    EXPECT_EQ(Record(chain), before);

    // The same words and passphrase must lead to the same id and seed, otherwise a written-down
    // sentence could not bring a wallet back.
    CHDChain restored;
    ASSERT_TRUE(restored.SetMnemonic(words, passphrase, true));
    EXPECT_EQ(Record(restored), before);
}

TEST(HDChain, RefusesWrongWordsWithoutShowingThem)
{
    CHDChain chain;
    try {
        // Thirteen words are no valid length. The message is compared in full, so no word of the
        // sentence can slip into it.
        chain.SetMnemonic(ABOUT + " about", SecureString(), true);
        FAIL() << "wrong words were taken";
    } catch (const std::runtime_error& error) {
        EXPECT_STREQ(error.what(), "SetMnemonic: invalid mnemonic");
    }
    EXPECT_TRUE(chain.IsNull());
    SecureVector words, passphrase;
    EXPECT_FALSE(chain.GetMnemonic(words, passphrase));
}

// The wallet puts ciphertext in place and takes it out again; the id stays that of the plain seed.
TEST(HDChain, StoresCiphertextAsItIs)
{
    CHDChain chain;
    const SecureVector cipher = {1, 2, 3};
    // With false as last argument the bytes are stored unchecked and the id stays. A null chain
    // has no id to keep, so it refuses both calls.
    EXPECT_FALSE(chain.SetSeed(cipher, false));
    EXPECT_FALSE(chain.SetMnemonic(cipher, cipher, false));
    EXPECT_TRUE(chain.IsNull());

    chain.SetNull();
    ASSERT_TRUE(chain.SetMnemonic(ABOUT, "pass", true));
    const uint256 id = chain.GetID();
    EXPECT_TRUE(chain.SetSeed(cipher, false));
    EXPECT_TRUE(chain.SetMnemonic(cipher, SecureVector(), false));
    chain.SetCrypted(true);
    EXPECT_EQ(chain.GetID(), id);
    // The hash is taken over the stored bytes, now ciphertext, and therefore no longer matches the
    // id.
    EXPECT_NE(chain.GetSeedHash(), id);

    const CHDChain read = ReadRecord(Record(chain));
    EXPECT_TRUE(read.IsCrypted());
    EXPECT_EQ(read.GetID(), id);
    EXPECT_EQ(read.GetSeed(), cipher);
}

TEST(HDChain, DerivesTheKeysOfItsPath)
{
    CHDChain chain;
    ASSERT_TRUE(chain.SetMnemonic(ABOUT, SecureString(), true));
    // m/44'/5'/0'/1/3, computed independently
    const std::string expected =
        "056df0c452000000030090d94054cd04a86708f50e245698fafdf75410ecbf1608774a8ad06c1e48ae00"
        "9627c7ff1933d28dae2613cfcf98efd536176ad1b38ac4b0fe686b063d2c9867";
    CExtKey key;
    unsigned char code[BIP32_EXTKEY_SIZE];
    // Account 0, internal chain, child 3. The expected bytes start with depth 05 for the five
    // steps of the path, and after the four-byte fingerprint comes the child number 00000003.
    chain.DeriveChildExtKey(0, true, 3, key);
    key.Encode(code);
    EXPECT_EQ(HexStr(code, code + sizeof(code)), expected);

    CExtKey parent;
    // This key lies one step above, so deriving child 3 from it by hand must end at the same
    // bytes.
    chain.DeriveChangeExtKey(0, true, parent);
    ASSERT_TRUE(parent.Derive(key, 3));
    key.Encode(code);
    EXPECT_EQ(HexStr(code, code + sizeof(code)), expected);

    CHDPubKey record;
    record.extPubKey = key.Neuter();
    record.hdchainID = chain.GetID();
    record.nChangeIndex = 1;
    // The 3 was never set in the record itself: it is the child number inside the extended public
    // key.
    EXPECT_EQ(record.GetKeyPath(), "m/44'/5'/0'/1/3");
    CDataStream stream(SER_DISK, 0);
    stream << record;
    EXPECT_EQ(stream.size(), 119u);
    CHDPubKey read;
    stream >> read;
    EXPECT_EQ(read.extPubKey, record.extPubKey);
    EXPECT_EQ(read.hdchainID, chain.GetID());
    EXPECT_EQ(read.GetKeyPath(), "m/44'/5'/0'/1/3");
}

TEST(HDChain, CountsInItsAccounts)
{
    CHDChain chain;
    EXPECT_TRUE(chain.SetAccount(0, {7, 8}));
    // SetAccount changes accounts that exist and does not add account 1.
    EXPECT_FALSE(chain.SetAccount(1, {7, 8}));
    const CHDChain copy = ReadRecord(Record(chain));
    CHDAccount account;
    ASSERT_TRUE(copy.GetAccount(0, account));
    EXPECT_EQ(account.nExternalChainCounter, 7u);
    EXPECT_EQ(account.nInternalChainCounter, 8u);

    CHDChain assigned;
    assigned = chain;
    EXPECT_EQ(Record(assigned), Record(chain));
}

TEST(HDChain, ReadsDamagedAccounts)
{
    CHDAccount account;
    // An index that occurs twice keeps its first counters.
    const CHDChain twice = ReadRecord(NULL_RECORD + "02" +
                                      "00000000"
                                      "01000000"
                                      "02000000" +
                                      "00000000"
                                      "03000000"
                                      "04000000");
    EXPECT_EQ(twice.CountAccounts(), 1u);
    ASSERT_TRUE(twice.GetAccount(0, account));
    EXPECT_EQ(account.nExternalChainCounter, 1u);

    // A missing first account comes back with its first key.
    CHDChain none = ReadRecord(NULL_RECORD + "00");
    EXPECT_EQ(none.CountAccounts(), 0u);
    EXPECT_FALSE(none.SetAccount(1, account));
    // Account 0 can be read although the count is 0. The argument still held the counter 1 from
    // above, so the zero is freshly written.
    ASSERT_TRUE(none.GetAccount(0, account));
    EXPECT_EQ(account.nExternalChainCounter, 0u);
    EXPECT_TRUE(none.SetAccount(0, account));
    EXPECT_EQ(none.CountAccounts(), 1u);
}

}  // namespace
