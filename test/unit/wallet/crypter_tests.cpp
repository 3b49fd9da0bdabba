#include "wallet/keys/crypter.h"

#include "ecc_environment.h"
#include "serialize/streams.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>

namespace
{

using Bytes = std::vector<unsigned char>;

const Bytes SALT = {1, 2, 3, 4, 5, 6, 7, 8};
const SecureVector MASTER(32, 0x4D);
const SecureVector WRONG(32, 0x57);

CKey NewKey(bool fCompressed = true)
{
    CKey key;
    key.MakeNewKey(fCompressed);
    return key;
}

CHDChain NewHDChain(bool fWithWords = true)
{
    CHDChain chain;
    if (fWithWords) {
        chain.SetMnemonic(SecureString(), "pass", true);
    } else {
        chain.SetSeed(SecureVector(16, 0x11), true);
    }
    return chain;
}

// Gives access to what the wallet's file code sees.
class Store : public CCryptoKeyStore
{
public:
    CKeyID DamageKey(size_t place)
    {
        auto& [id, entry] = *std::next(mapCryptedKeys.begin(), place);
        entry.second[0] ^= 1;
        return id;
    }
};

TEST(Crypter, DerivesTheKeyOfAPassphrase)
{
    CCrypter crypter;
    const SecureVector plain(32, 0x11);
    Bytes cipher;
    EXPECT_FALSE(crypter.Encrypt(plain, cipher));
    ASSERT_TRUE(crypter.SetKeyFromPassphrase("correct horse", SALT, 3, 0));
    ASSERT_TRUE(crypter.Encrypt(plain, cipher));
    // Computed independently: wallet files depend on it.
    EXPECT_EQ(HexStr(cipher),
              "72b4b1c935c477a1b857c23be163289b46700c26208656b26a0fd2c98071a97397949761c51ee672d417"
              "5bd863ed229b");

    SecureVector opened;
    ASSERT_TRUE(crypter.Decrypt(cipher, opened));
    EXPECT_EQ(opened, plain);
    cipher.back() ^= 1;
    EXPECT_FALSE(crypter.Decrypt(cipher, opened));
    EXPECT_FALSE(crypter.Decrypt({}, opened));
    EXPECT_FALSE(crypter.Decrypt(Bytes(15), opened));
}

TEST(Crypter, RefusesOtherDerivations)
{
    const struct {
        Bytes salt;
        uint32_t rounds;
        uint32_t method;
        bool usableAfter;
    } cases[] = {
        {SALT, 0, 0, true},
        {Bytes(7), 3, 0, true},
        {Bytes(9), 3, 0, true},
        // Never encrypts under the wiped key.
        {SALT, 3, 1, false},
        {SALT, 0xFFFFFFFF, 0, false},
    };
    for (const auto& c : cases) {
        CCrypter crypter;
        Bytes before, after;
        ASSERT_TRUE(crypter.SetKeyFromPassphrase("first", SALT, 1, 0));
        ASSERT_TRUE(crypter.Encrypt(MASTER, before));
        EXPECT_FALSE(crypter.SetKeyFromPassphrase("second", c.salt, c.rounds, c.method));
        EXPECT_EQ(crypter.Encrypt(MASTER, after), c.usableAfter);
        if (c.usableAfter) {
            EXPECT_EQ(after, before);
        }
    }
    CCrypter crypter;
    EXPECT_FALSE(crypter.SetKey(SecureVector(31), Bytes(32)));
    EXPECT_FALSE(crypter.SetKey(SecureVector(32), Bytes(16)));
    EXPECT_TRUE(crypter.SetKey(SecureVector(32), Bytes(32)));
}

TEST(Crypter, EncryptsTexts)
{
    // The first block of a published AES-256-CBC example; the second is padding.
    const auto text = [](const char* hex) {
        const Bytes bytes = ParseHex(hex);
        return std::string(bytes.begin(), bytes.end());
    };
    const SecureString key(
        text("603deb1015ca71be2b73aef0857d77811f352c073b6108d72d9810a30914dff4"));
    const std::string iv = text("000102030405060708090a0b0c0d0e0f");
    const SecureString plain(text("6bc1bee22e409f96e93d7e117393172a"));
    std::string cipher;
    ASSERT_TRUE(EncryptAES256(key, plain, iv, cipher));
    ASSERT_EQ(cipher.size(), 32u);
    EXPECT_EQ(HexStr(cipher.begin(), cipher.begin() + 16), "f58c4c04d6e5f1ba779eabfb5f7bfbd6");
    SecureString opened;
    ASSERT_TRUE(DecryptAES256(key, cipher, iv, opened));
    EXPECT_EQ(opened, plain);

    EXPECT_FALSE(DecryptAES256(key, cipher.substr(0, 16), iv, opened));
    EXPECT_FALSE(EncryptAES256(key.substr(1), plain, iv, cipher));
    EXPECT_FALSE(EncryptAES256(key, plain, iv + iv, cipher));
    EXPECT_FALSE(DecryptAES256(key.substr(1), cipher, iv, opened));
    EXPECT_FALSE(DecryptAES256(key, cipher, iv + iv, opened));
    ASSERT_TRUE(EncryptAES256(key, SecureString(), iv, cipher));
    EXPECT_EQ(cipher.size(), 16u);
}

TEST(MasterKey, KeepsItsRecord)
{
    CMasterKey key;
    EXPECT_EQ(key.nDerivationMethod, 0u);
    EXPECT_EQ(key.nDeriveIterations, 25000u);
    key.vchCryptedKey = {9, 8};
    key.vchSalt = SALT;
    CDataStream stream(SER_DISK, 0);
    stream << key;
    EXPECT_EQ(HexStr(stream.begin(), stream.end()),
              "020908"
              "080102030405060708"
              "00000000"
              "a8610000"
              "00");
}

TEST(CryptoKeyStore, EncryptsItsKeysForGood)
{
    for (bool fCompressed : {true, false}) {
        Store store;
        int changes = 0;
        store.NotifyStatusChanged.connect([&](CCryptoKeyStore* changed) {
            EXPECT_EQ(changed, &store);
            ++changes;
        });
        const CKey key = NewKey(fCompressed);
        const CKeyID id = key.GetPubKey().GetID();
        CKey found;
        CPubKey pubkey;
        std::set<CKeyID> ids;

        ASSERT_TRUE(store.AddKey(key));
        EXPECT_FALSE(store.IsLocked());
        EXPECT_FALSE(store.Lock());
        EXPECT_FALSE(store.Unlock(MASTER));
        EXPECT_TRUE(store.GetKey(id, found));

        ASSERT_TRUE(store.EncryptKeys(MASTER));
        EXPECT_FALSE(store.EncryptKeys(MASTER));
        EXPECT_TRUE(store.IsLocked());
        EXPECT_TRUE(store.HaveKey(id));
        EXPECT_FALSE(store.GetKey(id, found));
        EXPECT_TRUE(store.GetPubKey(id, pubkey));
        EXPECT_EQ(pubkey, key.GetPubKey());
        store.GetKeys(ids);
        EXPECT_EQ(ids, std::set<CKeyID>{id});
        EXPECT_FALSE(store.AddKey(NewKey()));
        EXPECT_EQ(changes, 0);

        EXPECT_FALSE(store.Unlock(WRONG));
        EXPECT_FALSE(store.Unlock(SecureVector()));
        EXPECT_TRUE(store.IsLocked());
        ASSERT_TRUE(store.Unlock(MASTER));
        EXPECT_EQ(changes, 1);
        EXPECT_FALSE(store.IsLocked());
        found = CKey();
        ASSERT_TRUE(store.GetKey(id, found));
        EXPECT_EQ(found, key);
        EXPECT_TRUE(store.AddKey(NewKey()));
        EXPECT_FALSE(store.Unlock(WRONG));
        EXPECT_FALSE(store.IsLocked());

        ASSERT_TRUE(store.Lock());
        EXPECT_EQ(changes, 2);
        EXPECT_FALSE(store.GetKey(id, found));
    }
}

TEST(CryptoKeyStore, MayStayOpenForMixingOnly)
{
    Store store;
    const CKey key = NewKey();
    store.AddKey(key);
    ASSERT_TRUE(store.EncryptKeys(MASTER));
    ASSERT_TRUE(store.Lock(true));
    EXPECT_TRUE(store.IsLocked(true)) << "a locked store stays locked";
    ASSERT_TRUE(store.Unlock(MASTER, true));
    const auto expectMixingOnly = [&] {
        EXPECT_TRUE(store.IsLocked(false));
        EXPECT_FALSE(store.IsLocked(true));
        CKey found;
        EXPECT_TRUE(store.GetKey(key.GetPubKey().GetID(), found));
        EXPECT_TRUE(store.AddKey(NewKey()));
    };
    expectMixingOnly();
    ASSERT_TRUE(store.Unlock(MASTER));
    EXPECT_FALSE(store.IsLocked(false));
    ASSERT_TRUE(store.Lock(true));
    expectMixingOnly();
    ASSERT_TRUE(store.Lock());
    EXPECT_TRUE(store.IsLocked(true));
}

TEST(CryptoKeyStore, EmptyStoreEntersCryptedMode)
{
    Store store;
    EXPECT_FALSE(store.Unlock(MASTER)) << "nothing tells whether the master key is right";
    EXPECT_TRUE(store.IsCrypted());
    EXPECT_FALSE(store.AddKey(NewKey()));
}

// Wherever the damaged one stands.
TEST(CryptoKeyStore, OpensWhatIsSound)
{
    for (const size_t place : {0, 1, 2}) {
        Store store;
        for (int i = 0; i < 3; ++i) store.AddKey(NewKey());
        ASSERT_TRUE(store.EncryptKeys(MASTER));
        const CKeyID damaged = store.DamageKey(place);
        EXPECT_FALSE(store.Unlock(WRONG));
        ASSERT_TRUE(store.Unlock(MASTER));
        std::set<CKeyID> ids;
        store.GetKeys(ids);
        for (const CKeyID& id : ids) {
            CKey key;
            EXPECT_EQ(store.GetKey(id, key), id != damaged);
        }
        ASSERT_TRUE(store.Lock() && store.Unlock(MASTER));
    }
}

TEST(CryptoKeyStore, EncryptsTheSeedAndItsWords)
{
    for (bool fWithWords : {true, false}) {
        Store store;
        const CHDChain chain = NewHDChain(fWithWords);
        CHDChain found;
        EXPECT_FALSE(store.GetHDChain(found));
        ASSERT_TRUE(store.SetHDChain(chain));
        EXPECT_FALSE(store.EncryptHDChain(MASTER)) << "still plain";
        ASSERT_TRUE(store.SetCrypted());
        EXPECT_FALSE(store.SetHDChain(chain));
        ASSERT_TRUE(store.EncryptHDChain(MASTER));
        EXPECT_TRUE(store.EncryptHDChain(WRONG)) << "done already";

        ASSERT_TRUE(store.GetHDChain(found));
        EXPECT_TRUE(found.IsCrypted());
        EXPECT_EQ(found.GetID(), chain.GetID());
        EXPECT_NE(found.GetSeed(), chain.GetSeed());
        SecureString words, passphrase, plainWords, plainPassphrase;
        EXPECT_EQ(found.GetMnemonic(words, passphrase), fWithWords);
        chain.GetMnemonic(plainWords, plainPassphrase);
        if (fWithWords) {
            EXPECT_NE(words, plainWords);
            EXPECT_NE(passphrase, plainPassphrase);
        }

        CHDChain opened;
        EXPECT_FALSE(store.DecryptHDChain(opened));
        EXPECT_FALSE(store.Unlock(WRONG));
        EXPECT_TRUE(store.IsLocked());
        ASSERT_TRUE(store.Unlock(MASTER));
        ASSERT_TRUE(store.DecryptHDChain(opened));
        EXPECT_FALSE(opened.IsCrypted());
        EXPECT_EQ(opened.GetSeed(), chain.GetSeed());
        EXPECT_EQ(opened.GetMnemonic(words, passphrase), fWithWords);
        EXPECT_EQ(words, plainWords);
        EXPECT_EQ(passphrase, plainPassphrase);

        // What the wallet file gives back at the next start.
        Store loaded;
        EXPECT_FALSE(loaded.SetCryptedHDChain(chain));
        ASSERT_TRUE(loaded.SetCryptedHDChain(found));
        EXPECT_FALSE(loaded.Unlock(WRONG));
        EXPECT_TRUE(loaded.Unlock(MASTER));
    }
}

TEST(CryptoKeyStore, PlainStoreLeavesTheChainToItsCaller)
{
    Store store;
    CHDChain chain = NewHDChain();
    const uint256 id = chain.GetID();
    EXPECT_TRUE(store.DecryptHDChain(chain));
    EXPECT_EQ(chain.GetID(), id);
}

// Its keys would be out of reach.
TEST(CryptoKeyStore, APlainHDChainCannotBeLocked)
{
    Store store;
    ASSERT_TRUE(store.SetHDChain(NewHDChain()));
    EXPECT_FALSE(store.Lock());
    CHDChain chain;
    EXPECT_TRUE(store.GetHDChain(chain));
    EXPECT_FALSE(store.IsCrypted());
}

}  // namespace
