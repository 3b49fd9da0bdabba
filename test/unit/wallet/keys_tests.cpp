#include "wallet_fixture.h"

#include "chain/chain.h"
#include "keys/address.h"
#include "log_capture.h"
#include "util/strencodings.h"
#include "util/time.h"

#include <gmock/gmock.h>

#include <stdexcept>

namespace
{

const SecureString WORDS =
    "abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon about";

class KeysTest : public WalletTest
{
protected:
    void MakeHD(const std::string& option = "", const std::string& value = "")
    {
        if (!option.empty()) SetArg(option, value);
        EXPECT_EQ(wallet->GenerateNewHDChain(), !option.empty());
        EXPECT_FALSE(IsArgSet("-hdseed") || IsArgSet("-mnemonic"));
    }

    std::string PathOf(const CKeyPool& entry)
    {
        return wallet->mapHdPubKeys.at(entry.vchPubKey.GetID()).GetKeyPath();
    }
};

TEST_F(KeysTest, RandomKeysFillTheExternalPool)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    EXPECT_EQ(NumbersOf(wallet->keyPool.External()), (std::set<int64_t>{1, 2, 3}));
    EXPECT_EQ(wallet->keyPool.KeypoolCountInternalKeys(), 0u);

    // A key for change comes from the same pool.
    CPubKey pubkey;
    ASSERT_TRUE(wallet->GetKeyFromPool(pubkey, true));
    CKey key;
    ASSERT_TRUE(wallet->GetKey(pubkey.GetID(), key));
    EXPECT_EQ(key.GetPubKey(), pubkey);

    Load();
    EXPECT_TRUE(wallet->HaveKey(pubkey.GetID()));
    EXPECT_EQ(NumbersOf(wallet->keyPool.External()), (std::set<int64_t>{2, 3}));
    EXPECT_GT(wallet->nTimeFirstKey, 1);
}

TEST_F(KeysTest, HDKeysFillBothPools)
{
    MakeHD();
    ASSERT_TRUE(wallet->TopUpKeyPool());
    EXPECT_EQ(NumbersOf(wallet->keyPool.External()), (std::set<int64_t>{1, 2, 3}));
    EXPECT_EQ(NumbersOf(wallet->keyPool.Internal()), (std::set<int64_t>{4, 5, 6}));
    EXPECT_EQ(PathOf(wallet->keyPool.External().at(1)), "m/44'/1'/0'/0/0");
    EXPECT_EQ(PathOf(wallet->keyPool.External().at(3)), "m/44'/1'/0'/0/2");
    EXPECT_EQ(PathOf(wallet->keyPool.Internal().at(4)), "m/44'/1'/0'/1/0");
    EXPECT_GT(wallet->nTimeFirstKey, 1);

    CPubKey pubkey;
    ASSERT_TRUE(wallet->GetKeyFromPool(pubkey, true));
    Load();
    CHDChain chain;
    CHDAccount account;
    ASSERT_TRUE(wallet->GetDecryptedHDChain(chain) && chain.GetAccount(0, account));
    EXPECT_EQ(account.nExternalChainCounter, 3u);
    EXPECT_EQ(account.nInternalChainCounter, 3u);

    const CWallet::SigningRun run(*wallet);
    for (int i = 0; i < 2; ++i) {
        CKey key;
        ASSERT_TRUE(wallet->GetKey(pubkey.GetID(), key));
        EXPECT_EQ(key.GetPubKey(), pubkey);
    }
}

TEST_F(KeysTest, AFilledPoolTellsHowFarItIs)
{
    std::string told;
    const boost::signals2::scoped_connection listener = uiInterface.InitMessage.connect(
        [&](const std::string& message) { told += message + "\n"; });
    ASSERT_TRUE(wallet->TopUpKeyPool(250));
    EXPECT_EQ(told, "Loading wallet... (40.00 %)\nLoading wallet... (80.00 %)\n");
    CPubKey pubkey;
    ASSERT_TRUE(wallet->GetKeyFromPool(pubkey, false) && wallet->TopUpKeyPool(250));
    EXPECT_EQ(std::ranges::count(told, '\n'), 2) << "a payment is none of its business";
}

TEST_F(KeysTest, DerivationSkipsKnownKeys)
{
    MakeHD();
    CHDChain chain;
    ASSERT_TRUE(wallet->GetDecryptedHDChain(chain));
    CExtKey first;
    chain.DeriveChildExtKey(0, false, 0, first);
    ASSERT_TRUE(wallet->AddKey(first.key));
    LOCK(wallet->cs_wallet);
    const CPubKey pubkey = wallet->GenerateNewKey(0, false);
    EXPECT_EQ(wallet->mapHdPubKeys.at(pubkey.GetID()).GetKeyPath(), "m/44'/1'/0'/0/1");
}

// A wallet that is made from the words looks no further than its pool reaches.
TEST_F(KeysTest, ADamagedCounterLeadsToNoKeyFarAway)
{
    MakeHD();
    ASSERT_TRUE(wallet->TopUpKeyPool());
    for (const int bit : {11, 17, 24, 31}) {
        CHDChain chain;
        CHDAccount account;
        ASSERT_TRUE(wallet->GetHDChain(chain) && chain.GetAccount(0, account));
        account.nExternalChainCounter ^= 1u << bit;
        account.nInternalChainCounter ^= 1u << bit;
        chain.SetAccount(0, account);
        ASSERT_TRUE(CWalletDB(wallet->strWalletFile).WriteHDChain(chain));
        Load();
        ASSERT_TRUE(wallet->TopUpKeyPool(wallet->keyPool.External().size() + 1));
        for (const auto& [id, key] : wallet->mapHdPubKeys) ASSERT_LT(key.extPubKey.nChild, 999u);
    }
}

TEST_F(KeysTest, ARestoredChainMayBeOld)
{
    MakeHD("-mnemonic", std::string(WORDS.begin(), WORDS.end()));
    SecureString words, passphrase;
    CHDChain chain;
    ASSERT_TRUE(wallet->GetDecryptedHDChain(chain) && chain.GetMnemonic(words, passphrase));
    EXPECT_EQ(words, WORDS);
    // Also when the program ended before there were keys.
    Load();
    ASSERT_TRUE(wallet->TopUpKeyPool());
    EXPECT_EQ(wallet->nTimeFirstKey, 1);
}

TEST_F(KeysTest, ASeedIsHexOrIgnored)
{
    SetArg("-hdseed", "000102030405060708090a0b0c0d0e0f1");
    EXPECT_FALSE(wallet->GenerateNewHDChain());
    MakeHD("-hdseed", "000102030405060708090a0b0c0d0e0f");
    CHDChain chain;
    ASSERT_TRUE(wallet->GetDecryptedHDChain(chain));
    EXPECT_EQ(HexStr(chain.GetSeed()), "000102030405060708090a0b0c0d0e0f");
}

// Keys of a failed write must not be handed out, nor move the counters.
TEST_F(KeysTest, KeysThatCannotBeStoredDoNotExist)
{
    for (const bool hd : {false, true}) {
        if (hd) MakeHD();
        CHDChain chain;
        CHDAccount before, after;
        if (hd) {
            ASSERT_TRUE(wallet->GetHDChain(chain) && chain.GetAccount(0, before));
        }
        const size_t known = wallet->mapKeyMetadata.size();
        {
            const BrokenFile broken(*wallet);
            EXPECT_THROW(wallet->TopUpKeyPool(), std::runtime_error);
            LOCK(wallet->cs_wallet);
            EXPECT_THROW(wallet->GenerateNewKey(0, false), std::runtime_error);
        }
        EXPECT_EQ(
            wallet->keyPool.KeypoolCountExternalKeys() + wallet->keyPool.KeypoolCountInternalKeys(),
            0u);
        EXPECT_EQ(wallet->mapKeyMetadata.size(), known);
        std::set<CKeyID> keys;
        wallet->GetKeys(keys);
        EXPECT_TRUE(keys.empty());
        if (hd) {
            ASSERT_TRUE(wallet->GetHDChain(chain) && chain.GetAccount(0, after));
        }
        EXPECT_EQ(after.nExternalChainCounter, before.nExternalChainCounter);
    }
}

TEST_F(KeysTest, ReservedKeysAreKeptOrReturned)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    CPubKey first, again, next;
    {
        CReserveKey reserved(wallet.get());
        ASSERT_TRUE(reserved.GetReservedKey(first, false));
        ASSERT_TRUE(reserved.GetReservedKey(again, false));
        EXPECT_EQ(first, again);
        EXPECT_EQ(wallet->keyPool.External().count(1), 0u);
    }
    EXPECT_EQ(wallet->keyPool.External().count(1), 1u);

    const int64_t left = wallet->keyPool.nKeysLeftSinceAutoBackup;
    CReserveKey reserved(wallet.get());
    ASSERT_TRUE(reserved.GetReservedKey(again, false));
    EXPECT_EQ(first, again);
    reserved.KeepKey();
    EXPECT_EQ(wallet->keyPool.nKeysLeftSinceAutoBackup, left - 1);
    ASSERT_TRUE(reserved.GetReservedKey(next, false));
    EXPECT_NE(first, next);

    std::shared_ptr<CReserveScript> script;
    GetMainSignals().GetScriptForMining(script);
    ASSERT_TRUE(script);
    CTxDestination dest;
    ASSERT_TRUE(ExtractDestination(script->reserveScript, dest));
    EXPECT_TRUE(wallet->HaveKey(std::get<CKeyID>(dest)));
}

// Entries whose keys are lost, and those that an older program has left there although their
// address was given out.
TEST_F(KeysTest, ThePoolDropsUselessEntries)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    const KeyPool::Entries pool = wallet->keyPool.External();
    const CKeyPool &lost = pool.at(1), &used = pool.at(2), &good = pool.at(3);
    {
        CWalletDB walletdb(wallet->strWalletFile);
        ASSERT_TRUE(walletdb.Erase(std::pair(std::string("key"), lost.vchPubKey)));
        ASSERT_TRUE(
            walletdb.WriteName(CQuenaryAddress(used.vchPubKey.GetID()).ToString(), "customer"));
    }
    const std::string log = LogOf([this] { Load(); });
    EXPECT_THAT(log, testing::HasSubstr(CQuenaryAddress(lost.vchPubKey.GetID()).ToString()));
    std::set<CKeyID> ids;
    wallet->keyPool.GetAllReserveKeys(ids);
    EXPECT_EQ(ids, std::set<CKeyID>{good.vchPubKey.GetID()});
    Load();
    EXPECT_EQ(NumbersOf(wallet->keyPool.External()), std::set<int64_t>{3});
    CPubKey next;
    ASSERT_TRUE(wallet->GetKeyFromPool(next, false));
    EXPECT_EQ(next, good.vchPubKey);
}

// Otherwise a dump would hide the payments of the first hours.
TEST_F(KeysTest, AFastClockMakesNoKeyYounger)
{
    chain.Mine();
    SetMockTime(GetTime() + 100000);
    for (const bool hd : {false, true}) {
        if (hd) MakeHD();
        LOCK(wallet->cs_wallet);
        const CKeyID id = wallet->GenerateNewKey(0, false).GetID();
        EXPECT_EQ(wallet->mapKeyMetadata.at(id).nCreateTime, chainActive.Tip()->GetBlockTime());
    }
}

TEST_F(KeysTest, WatchedScriptsGiveWayToKeys)
{
    CKey key;
    key.MakeNewKey(true);
    const CScript script = GetScriptForDestination(key.GetPubKey().GetID());
    std::vector<bool> watching;
    wallet->NotifyWatchonlyChanged.connect([&](bool have) { watching.push_back(have); });
    ASSERT_TRUE(wallet->AddWatchOnly(script));
    EXPECT_EQ(wallet->nTimeFirstKey, 1);
    Load();
    EXPECT_TRUE(wallet->HaveWatchOnly(script));
    wallet->NotifyWatchonlyChanged.connect([&](bool have) { watching.push_back(have); });
    ASSERT_TRUE(wallet->AddKey(key));
    EXPECT_FALSE(wallet->HaveWatchOnly());
    EXPECT_EQ(watching, (std::vector<bool>{true, false}));
}

TEST_F(KeysTest, OversizedScriptsAreSkipped)
{
    CScript script;
    for (int i = 0; i < 521; ++i) script << OP_NOP;
    EXPECT_FALSE(wallet->AddCScript(script));
    EXPECT_TRUE(wallet->LoadCScript(script));
    EXPECT_FALSE(wallet->HaveCScript(CScriptID(script)));
    script.pop_back();
    EXPECT_TRUE(wallet->AddCScript(script));
    Load();
    EXPECT_TRUE(wallet->HaveCScript(CScriptID(script)));
}

TEST_F(KeysTest, VersionsOnlyRise)
{
    EXPECT_TRUE(wallet->SetMinVersion(FEATURE_ENCRYPTION, nullptr, true));
    EXPECT_EQ(wallet->nWalletVersion, FEATURE_LATEST);
    EXPECT_EQ(wallet->nWalletMaxVersion, FEATURE_LATEST);
    EXPECT_TRUE(wallet->SetMinVersion(FEATURE_BASE));
    EXPECT_FALSE(wallet->SetMaxVersion(FEATURE_COMPRESSED_KEYS));
    Load();
    EXPECT_EQ(wallet->nWalletVersion, FEATURE_LATEST);
    EXPECT_TRUE(wallet->CanSupportFeature(FEATURE_COMPRESSED_KEYS));
}

}  // namespace
