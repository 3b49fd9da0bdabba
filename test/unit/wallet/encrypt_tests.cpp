#include "wallet_fixture.h"

#include "keys/address.h"
#include "log_capture.h"
#include "support/killatwrite.h"
#include "support/tempdir.h"
#include "util/misc_warning.h"
#include "util/paths.h"
#include "wallet/storage/backup.h"

#include <gmock/gmock.h>

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <fstream>
#include <thread>
#include <tuple>

namespace
{

const SecureString PASSPHRASE = "correct horse";
const SecureString OTHER = "battery staple";

class EncryptTest : public WalletTest
{
protected:
    // Files of the data directory that hold the bytes.
    static std::vector<std::string> FilesWith(const std::string& bytes)
    {
        std::vector<std::string> found;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(GetDataDir())) {
            if (!entry.is_regular_file()) continue;
            std::string content(entry.file_size(), '\0');
            std::ifstream(entry.path(), std::ios::binary).read(content.data(), content.size());
            if (content.find(bytes) != std::string::npos) found.push_back(entry.path().string());
        }
        return found;
    }
    // In the file, as what the next start reads.
    void Store(const CHDChain& chain)
    {
        CWalletDB file(wallet->strWalletFile);
        EXPECT_TRUE(chain.IsCrypted() ? file.WriteCryptedHDChain(chain) : file.WriteHDChain(chain));
    }
    // A key to which the seed leads, and which the user has imported as well.
    CPubKey ImportFromPool()
    {
        CPubKey pubkey;
        CKey key;
        EXPECT_TRUE(wallet->GetKeyFromPool(pubkey, false) && wallet->GetKey(pubkey.GetID(), key));
        const CPrivKey secret = key.GetPrivKey();
        EXPECT_TRUE(CWalletDB(wallet->strWalletFile)
                        .Write(std::pair(std::string("key"), pubkey),
                               std::pair(secret, KeyCheckHash(pubkey, secret))));
        Load();
        return pubkey;
    }
};

TEST_F(EncryptTest, EveryKeyIsBehindThePassphrase)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    const std::set<int64_t> oldPool = NumbersOf(wallet->keyPool.External());
    CPubKey pubkey;
    ASSERT_TRUE(wallet->GetKeyFromPool(pubkey, false));
    CKey key;
    ASSERT_TRUE(wallet->GetKey(pubkey.GetID(), key));

    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    EXPECT_FALSE(wallet->EncryptWallet(PASSPHRASE));
    for (const int64_t index : oldPool) EXPECT_EQ(wallet->keyPool.External().count(index), 0u);
    EXPECT_EQ(wallet->keyPool.KeypoolCountExternalKeys(), 3u);

    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(wallet->IsLocked());
        CKey found;
        EXPECT_FALSE(wallet->GetKey(pubkey.GetID(), found));
        EXPECT_FALSE(wallet->TopUpKeyPool());
        EXPECT_FALSE(wallet->Unlock(OTHER));
        ASSERT_TRUE(wallet->Unlock(PASSPHRASE, true));
        EXPECT_TRUE(wallet->IsLocked());
        ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
        EXPECT_FALSE(wallet->IsLocked());
        ASSERT_TRUE(wallet->GetKey(pubkey.GetID(), found));
        EXPECT_EQ(found, key);
        Load();
    }
    EXPECT_EQ(wallet->nWalletVersion, FEATURE_LATEST);
}

TEST_F(EncryptTest, TheWordsAloneOpenWhatWasEncryptedWithALineBreak)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    ASSERT_TRUE(wallet->EncryptWallet("correct horse\n"));
    EXPECT_TRUE(wallet->Unlock(PASSPHRASE));
    for (const char* pasted :
         {"battery staple\r\n", "battery staple\n\n", "\nbattery staple", "\nbattery staple\n"}) {
        ASSERT_TRUE(wallet->ChangeWalletPassphrase(PASSPHRASE, pasted));
        ASSERT_TRUE(wallet->ChangeWalletPassphrase(OTHER, PASSPHRASE));
    }
}

// As after a sleep of the computer, when the timer that locks the wallet is late.
TEST_F(EncryptTest, AnUnlockEndsInTimeAlsoWhenNobodyLocks)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    CPubKey pubkey;
    ASSERT_TRUE(wallet->GetKeyFromPool(pubkey, false));
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    CKey key;
    for (const bool mixing : {false, true}) {
        ASSERT_TRUE(wallet->Unlock(PASSPHRASE, mixing));
        wallet->SetUnlockEnd(BootClock::in(std::chrono::hours(1)));
        EXPECT_FALSE(wallet->IsLocked(true));
        EXPECT_TRUE(wallet->GetKey(pubkey.GetID(), key));
        wallet->SetUnlockEnd(BootClock::now());
        EXPECT_TRUE(wallet->IsLocked(true));
        EXPECT_FALSE(wallet->GetKey(pubkey.GetID(), key));
        EXPECT_FALSE(wallet->TopUpKeyPool(50));
        EXPECT_FALSE(wallet->Unlock(OTHER));
        EXPECT_TRUE(wallet->IsLocked(true));
    }
    ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
    EXPECT_TRUE(wallet->GetKey(pubkey.GetID(), key));

    wallet->SetUnlockEnd(BootClock::in(std::chrono::hours(1)));
    wallet->Lock();
    ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
    EXPECT_EQ(wallet->GetUnlockEnd(), BootClock::time_point::max()) << "that was another unlock's";

    // The timer comes while the passphrase is being changed.
    wallet->SetUnlockEnd(BootClock::in(std::chrono::hours(1)));
    const boost::signals2::scoped_connection timer = wallet->NotifyStatusChanged.connect(
        [&](CCryptoKeyStore*) { wallet->SetUnlockEnd(BootClock::time_point::max()); });
    ASSERT_TRUE(wallet->ChangeWalletPassphrase(PASSPHRASE, OTHER));
    EXPECT_TRUE(wallet->IsLocked(true));
}

TEST_F(EncryptTest, NoSecretIsLeftInAnyFile)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    CPubKey pubkey;
    ASSERT_TRUE(wallet->GetKeyFromPool(pubkey, false));
    CKey key;
    ASSERT_TRUE(wallet->GetKey(pubkey.GetID(), key));
    const std::string secret(key.begin(), key.end());
    CWallet::Flush(false);
    EXPECT_FALSE(FilesWith(secret).empty());
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    Close();
    CWallet::Flush(true);
    EXPECT_TRUE(FilesWith(secret).empty());
}

TEST_F(EncryptTest, AMissedRewriteIsMadeUpFor)
{
    const std::string pending = "rewritepending";
    ASSERT_TRUE(wallet->TopUpKeyPool());
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    EXPECT_FALSE(CWalletDB(wallet->strWalletFile).Exists(pending));
    ASSERT_TRUE(CWalletDB(wallet->strWalletFile).Write(pending, true));
    Load();
    EXPECT_FALSE(CWalletDB(wallet->strWalletFile).Exists(pending));
}

// The wallet is encrypted or it is not, and when it is, the next start removes what is left over.
TEST_F(EncryptTest, AKillAtAnyMomentLosesNoKeyAndLeavesNone)
{
    ASSERT_TRUE(wallet->TopUpKeyPool(50));
    CPubKey pubkey;
    ASSERT_TRUE(wallet->GetKeyFromPool(pubkey, false));
    CKey key;
    ASSERT_TRUE(wallet->GetKey(pubkey.GetID(), key));
    const std::string secret(key.begin(), key.end());
    Close();
    CWallet::Flush(true);
    const std::filesystem::path file = GetDataDir() / "wallet.dat";
    const TemporaryDirectory elsewhere;
    const std::filesystem::path plain = elsewhere.path / "plain";
    std::filesystem::copy_file(file, plain);

    int before = 0, after = 0;
    bool killed = true;
    // One of the first writes decides.
    for (int write = 1; killed; write *= 2) {
        std::filesystem::copy_file(plain, file, std::filesystem::copy_options::overwrite_existing);
        killed = RunAndKill([&] {
            Load();
            KillAtWrite(write);
            wallet->EncryptWallet(PASSPHRASE);
        });

        std::string warning, error;
        CWallet::Verify("wallet.dat", warning, error);
        ASSERT_EQ(warning + error, "");
        Load();
        const bool crypted = wallet->IsCrypted();
        ++(crypted ? after : before);
        ASSERT_TRUE(!crypted || wallet->Unlock(PASSPHRASE)) << write;
        CKey found;
        ASSERT_TRUE(wallet->GetKey(pubkey.GetID(), found)) << write;
        EXPECT_EQ(found, key);
        Close();
        CWallet::Flush(true);
        EXPECT_EQ(FilesWith(secret).empty(), crypted) << write;
    }
    EXPECT_GT(before, 0);
    EXPECT_GT(after, 1);
}

TEST_F(EncryptTest, AFullDiskLeavesTheWalletAsItWas)
{
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->TopUpKeyPool());
    CPubKey pubkey;
    ASSERT_TRUE(wallet->GetKeyFromPool(pubkey, false));
    Close();
    CWallet::Flush(true);
    // What the log can take before it is full.
    for (const rlim_t room : {0, 1500}) {
        const pid_t child = fork();
        if (child == 0) {
            Load();
            std::signal(SIGXFSZ, SIG_IGN);
            const rlimit full{room, RLIM_INFINITY};
            setrlimit(RLIMIT_FSIZE, &full);
            CKey key;
            const bool failed = !wallet->EncryptWallet(PASSPHRASE);
            const bool whole = !wallet->IsCrypted() && wallet->GetKey(pubkey.GetID(), key);
            const bool told = !chain.messages.empty();
            _exit(failed + 2 * whole + 4 * told);
        }
        int status;
        ASSERT_EQ(waitpid(child, &status, 0), child);
        EXPECT_EQ(WEXITSTATUS(status), 7) << room << ' ' << status;
        Load();
        CKey key;
        EXPECT_TRUE(wallet->GetKey(pubkey.GetID(), key)) << room;
        Close();
        CWallet::Flush(true);
    }
}

TEST_F(EncryptTest, AnHDChainIsEncryptedAsAWhole)
{
    wallet->GenerateNewHDChain();
    EXPECT_FALSE(wallet->ChangeWalletPassphrase(PASSPHRASE, OTHER));  // there is none
    ASSERT_TRUE(wallet->TopUpKeyPool());
    CPubKey pubkey;
    ASSERT_TRUE(wallet->GetKeyFromPool(pubkey, true));
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    Load();
    CHDChain chain;
    EXPECT_FALSE(wallet->GetDecryptedHDChain(chain));
    CKey key;
    EXPECT_THROW(wallet->GetKey(pubkey.GetID(), key), std::runtime_error);
    EXPECT_TRUE(wallet->keyPool.External().count(1));  // its keys follow from the seed anyway

    nWalletBackups = -2;
    ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
    EXPECT_EQ(nWalletBackups, 10);
    EXPECT_TRUE(wallet->GetDecryptedHDChain(chain));
    ASSERT_TRUE(wallet->GetKey(pubkey.GetID(), key));
    EXPECT_EQ(key.GetPubKey(), pubkey);
}

TEST_F(EncryptTest, ThePassphraseChangesForGood)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    EXPECT_FALSE(wallet->ChangeWalletPassphrase(OTHER, PASSPHRASE));
    ASSERT_TRUE(wallet->ChangeWalletPassphrase(PASSPHRASE, OTHER));
    EXPECT_TRUE(wallet->IsLocked(true));
    EXPECT_FALSE(wallet->Unlock(PASSPHRASE));
    ASSERT_TRUE(wallet->ChangeWalletPassphrase(OTHER, PASSPHRASE));
    Load();
    EXPECT_TRUE(wallet->Unlock(PASSPHRASE));
}

TEST_F(EncryptTest, AChangeLeavesTheWalletAsOpenAsItWas)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    const auto state = [this] { return std::pair(wallet->IsLocked(true), wallet->IsLocked()); };
    const std::pair<bool, bool> locked(true, true), mixing(false, true), open(false, false);
    for (const auto& before : {locked, mixing, open}) {
        wallet->Lock();
        if (before != locked) {
            ASSERT_TRUE(wallet->Unlock(PASSPHRASE, before == mixing));
        }
        EXPECT_FALSE(wallet->ChangeWalletPassphrase(OTHER, PASSPHRASE));
        EXPECT_EQ(state(), before);
        EXPECT_TRUE(wallet->ChangeWalletPassphrase(PASSPHRASE, PASSPHRASE));
        EXPECT_EQ(state(), before);
    }
}

// The other keys open, and the lost one can be brought again.
TEST_F(EncryptTest, ADamagedKeyIsNamedAndNotUsed)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    CPubKey pubkey, other;
    ASSERT_TRUE(wallet->GetKeyFromPool(pubkey, false) && wallet->GetKeyFromPool(other, false));
    CKey key;
    ASSERT_TRUE(wallet->GetKey(pubkey.GetID(), key));
    wallet->SetAddressBook(pubkey.GetID(), "shop", "receive");
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    const std::pair record(std::string("ckey"), pubkey);
    const std::vector<unsigned char> damaged(48, 7);
    ASSERT_TRUE(CWalletDB(wallet->strWalletFile).Write(record, damaged));

    const std::string address = CQuenaryAddress(pubkey.GetID()).ToString();
    Load();
    EXPECT_FALSE(wallet->Unlock(OTHER));
    EXPECT_TRUE(chain.messages.empty());
    ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
    CKey found;
    EXPECT_FALSE(wallet->GetKey(pubkey.GetID(), found));
    bool fOwn = true;
    wallet->NotifyAddressBookChanged.connect(
        [&](auto, const auto&, const auto&, bool fMine, const auto&, auto) { fOwn = fMine; });
    const std::string log = LogOf([&] { wallet->CheckKeys(); });
    EXPECT_FALSE(fOwn) << "the windows show it as before";
    EXPECT_THAT(log, testing::HasSubstr(address));
    EXPECT_THAT(chain.messages.back(), testing::HasSubstr(address));
    EXPECT_THAT(GetMiscWarning(), testing::HasSubstr(address));
    EXPECT_FALSE(wallet->HaveKey(pubkey.GetID()) || wallet->GetKey(pubkey.GetID(), found));
    EXPECT_TRUE(wallet->GetKey(other.GetID(), found));
    std::vector<unsigned char> stored;
    ASSERT_TRUE(CWalletDB(wallet->strWalletFile).Read(record, stored));
    EXPECT_EQ(stored, damaged);

    {
        LOCK(wallet->cs_wallet);
        ASSERT_TRUE(wallet->ImportKeys({{key, 1, std::nullopt}}));
    }
    EXPECT_EQ(GetMiscWarning(), "");
    Load();
    ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
    ASSERT_TRUE(wallet->GetKey(pubkey.GetID(), found));
    EXPECT_EQ(found, key);
}

// Many keys take longer than some unlocks last.
TEST_F(EncryptTest, TheCheckOfTheKeysGoesOnWithTheNextUnlock)
{
    constexpr int KEYS = 450;
    std::vector<CPubKey> pubkeys;
    for (int i = 0; i < KEYS; ++i) {
        CKey key;
        key.MakeNewKey(true);
        pubkeys.push_back(key.GetPubKey());
        ASSERT_TRUE(wallet->LoadKey(key, pubkeys.back()));
    }
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    const std::vector<unsigned char> damaged(48, 7);
    for (const CPubKey& pubkey : {pubkeys.front(), pubkeys.back()}) {
        ASSERT_TRUE(CWalletDB(wallet->strWalletFile)
                        .Write(std::pair(std::string("ckey"), pubkey), damaged));
    }
    Load();
    wallet->CheckKeys();
    EXPECT_TRUE(wallet->damagedKeys.Get().empty()) << "it is locked";
    // Locked by another thread after the first part.
    ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
    std::thread check([&] { wallet->CheckKeys(); });
    wallet->Lock();
    check.join();
    EXPECT_LT(wallet->damagedKeys.Get().size(), 3u) << "a locked wallet says nothing about keys";
    ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
    wallet->CheckKeys();
    EXPECT_EQ(wallet->damagedKeys.Get(),
              (std::set<CKeyID>{pubkeys.front().GetID(), pubkeys.back().GetID()}));
    SetMiscWarning("");
}

// The keys of the seed are lost, those that were imported are not.
TEST_F(EncryptTest, ADamagedSeedLocksNoOtherKeyAway)
{
    SetArg("-hdseed", std::string(64, '7'));
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->TopUpKeyPool());
    CPubKey derived;
    ASSERT_TRUE(wallet->GetKeyFromPool(derived, false));
    CKey imported;
    imported.MakeNewKey(true);
    ASSERT_TRUE(wallet->AddKey(imported));
    const CPubKey both = ImportFromPool();
    for (const bool fCrypted : {false, true}) {
        SCOPED_TRACE(fCrypted);
        if (fCrypted) wallet->EncryptWallet(PASSPHRASE);
        ASSERT_EQ(wallet->IsCrypted(), fCrypted);
        CHDChain sound;
        ASSERT_TRUE(wallet->GetHDChain(sound));
        CHDChain damaged = sound;
        SecureVector seed = sound.GetSeed();
        seed[0] ^= 1;
        damaged.SetSeed(seed, false);
        Store(damaged);
        Load();
        ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
        CKey found;
        EXPECT_TRUE(wallet->GetKey(imported.GetPubKey().GetID(), found));
        EXPECT_TRUE(wallet->GetKey(both.GetID(), found));
        EXPECT_FALSE(wallet->HaveKey(derived.GetID()));
        EXPECT_TRUE(wallet->damagedKeys.Contains(derived.GetID()));
        EXPECT_FALSE(wallet->damagedKeys.Contains(both.GetID()));
        CPubKey pubkey;
        EXPECT_THROW(wallet->GetKeyFromPool(pubkey, false), std::runtime_error);
        EXPECT_FALSE(wallet->EncryptWallet(PASSPHRASE));
        EXPECT_EQ(wallet->IsCrypted(), fCrypted);
        CHDChain stored;
        ASSERT_TRUE(wallet->GetHDChain(stored));
        EXPECT_EQ(stored.GetSeed(), seed) << "somebody may still make sense of it";

        Store(sound);
        Load();
        ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
        EXPECT_TRUE(wallet->GetKey(derived.GetID(), found));
    }
    SetMiscWarning("");
}

// The user must not think that he has forgotten the passphrase.
TEST_F(EncryptTest, ARightPassphraseThatOpensNoKeyTellsOfTheDamage)
{
    SetArg("-hdseed", std::string(64, '7'));
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->TopUpKeyPool());
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    CHDChain damaged;
    ASSERT_TRUE(wallet->GetHDChain(damaged));
    damaged.SetSeed(SecureVector(48, 1), false);
    Store(damaged);
    Load();
    EXPECT_FALSE(wallet->Unlock(OTHER));
    EXPECT_EQ(GetMiscWarning(), "");
    EXPECT_FALSE(wallet->Unlock(PASSPHRASE));
    EXPECT_THAT(GetMiscWarning(), testing::HasSubstr(DescribeLostSeed()));
    SetMiscWarning("");
}

// The words tell the seed, and the seed its id.
TEST_F(EncryptTest, ADamagedSeedIsMadeAnew)
{
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->TopUpKeyPool());
    CPubKey derived;
    CKey key, found;
    ASSERT_TRUE(wallet->GetKeyFromPool(derived, false) && wallet->GetKey(derived.GetID(), key));
    for (const bool fCrypted : {false, true}) {
        if (fCrypted) wallet->EncryptWallet(PASSPHRASE);
        ASSERT_EQ(wallet->IsCrypted(), fCrypted);
        CHDChain sound;
        ASSERT_TRUE(wallet->GetHDChain(sound));
        CDataStream record(SER_DISK, CLIENT_VERSION);
        record << sound;
        // Behind the version stand the id, whether it is encrypted, the seed and the words.
        const size_t nSeed = 38, nWords = nSeed + sound.GetSeed().size() + 1;
        for (const size_t at : {size_t{4}, nSeed, nWords - 2, nWords + 5}) {
            SCOPED_TRACE(testing::Message() << fCrypted << " " << at);
            CDataStream damaged = record;
            damaged[at] ^= 1;
            CHDChain chain;
            damaged >> chain;
            Store(chain);
            Load();
            ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
            EXPECT_TRUE(wallet->GetKey(derived.GetID(), found) && found == key);
            EXPECT_TRUE(wallet->damagedKeys.Get().empty());

            ASSERT_TRUE(wallet->GetDecryptedHDChain(chain));
            SecureString words, passphrase;
            EXPECT_EQ(chain.GetMnemonic(words, passphrase), at < nWords) << "wrong words";
            ASSERT_TRUE(wallet->GetHDChain(chain));
            CDataStream now(SER_DISK, CLIENT_VERSION);
            now << chain;
            EXPECT_EQ(std::ranges::equal(now, record), at < nWords);
        }
        Store(sound);
        Load();
    }
}

// Put there by an attacker who could write to a copy of the file.
TEST_F(EncryptTest, AddressesToWhichTheSeedDoesNotLeadAreTakenOut)
{
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->TopUpKeyPool());
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    CKey thief;
    thief.MakeNewKey(true);
    const CPubKey foreign = thief.GetPubKey();
    CKeyPool entry;
    {
        CWalletDB file(wallet->strWalletFile);
        int64_t next;
        std::tie(next, entry) = *wallet->keyPool.External().begin();
        CHDPubKey place = wallet->mapHdPubKeys.at(entry.vchPubKey.GetID());
        ASSERT_TRUE(file.Erase(std::pair(std::string("hdpubkey"), entry.vchPubKey)));
        place.extPubKey.pubkey = foreign;
        ASSERT_TRUE(file.WriteHDPubKey(place, CKeyMetadata(1)));
        ASSERT_TRUE(file.WritePool(next, CKeyPool(foreign, false)));
    }
    Load();
    ASSERT_TRUE(wallet->HaveKey(foreign.GetID()));
    const CHDPubKey place = wallet->mapHdPubKeys.at(foreign.GetID());
    ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
    EXPECT_FALSE(wallet->HaveKey(foreign.GetID()));
    EXPECT_THAT(GetMiscWarning(), testing::HasSubstr(CQuenaryAddress(foreign.GetID()).ToString()));
    CPubKey given;
    ASSERT_TRUE(wallet->GetKeyFromPool(given, false));
    EXPECT_NE(given, foreign);
    CKey key;
    EXPECT_TRUE(wallet->GetKey(entry.vchPubKey.GetID(), key)) << "its own key is derived again";

    wallet->LoadHDPubKey(place);
    EXPECT_FALSE(wallet->GetKey(foreign.GetID(), key));
    SetMiscWarning("");
}

// Its record is whole, hash and all. The check may be over, or the owner is quicker than that.
TEST_F(EncryptTest, AKeyThatIsNotThatOfItsAddressIsTakenOut)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    CPubKey own;
    ASSERT_TRUE(wallet->GetKeyFromPool(own, false));
    CKey foreign;
    foreign.MakeNewKey(true);
    const CPrivKey secret = foreign.GetPrivKey();
    const auto forge = [&](const CPubKey& pubkey) {
        return CWalletDB(wallet->strWalletFile)
            .Write(std::pair(std::string("key"), pubkey),
                   std::pair(secret, KeyCheckHash(pubkey, secret)));
    };
    const auto [next, entry] = *wallet->keyPool.External().begin();
    ASSERT_TRUE(forge(own) && forge(entry.vchPubKey));
    for (const bool fQuick : {false, true}) {
        Load();
        EXPECT_FALSE(wallet->keyPool.External().contains(next)) << "it would be given out";
        CKey key;
        CPubKey pubkey;
        EXPECT_FALSE(wallet->GetKey(own.GetID(), key) || wallet->GetPubKey(own.GetID(), pubkey));
        fQuick ? void(wallet->EncryptWallet(PASSPHRASE)) : wallet->CheckKeys();
        EXPECT_FALSE(wallet->HaveKey(own.GetID()));
        EXPECT_TRUE(wallet->damagedKeys.Contains(own.GetID()));
        EXPECT_THAT(GetMiscWarning(), testing::HasSubstr(CQuenaryAddress(own.GetID()).ToString()));
        SetMiscWarning("");
    }
    Close();
    CWallet::Flush(true);
    EXPECT_TRUE(FilesWith(std::string(foreign.begin(), foreign.end())).empty());
}

// An attacker who could write to a copy of an encrypted wallet has made a plain one of it.
TEST_F(EncryptTest, ASeedThatDoesNotLeadToTheAddressesIsNotTheWallets)
{
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->TopUpKeyPool());
    CPubKey own;
    ASSERT_TRUE(wallet->GetKeyFromPool(own, false));
    const CPubKey both = ImportFromPool();
    Load();
    wallet->CheckKeys();
    EXPECT_TRUE(wallet->HaveKey(own.GetID()));
    EXPECT_TRUE(wallet->damagedKeys.Get().empty());

    CHDChain seed;
    ASSERT_TRUE(wallet->GetHDChain(seed));
    ASSERT_TRUE(seed.SetSeed(SecureVector(64, 7), true));
    ASSERT_TRUE(CWalletDB(wallet->strWalletFile).WriteHDChain(seed));
    Load();
    EXPECT_FALSE(wallet->IsCrypted());
    wallet->CheckKeys();
    EXPECT_FALSE(wallet->HaveKey(own.GetID()));
    CKey found;
    EXPECT_TRUE(wallet->GetKey(both.GetID(), found));
    EXPECT_THAT(GetMiscWarning(), testing::HasSubstr(CQuenaryAddress(own.GetID()).ToString()));
    SetMiscWarning("");
}

// Such as one that the shop only watches, since its key is in the safe.
TEST_F(EncryptTest, AnAddressToBePaidAtStaysOneWithoutItsKey)
{
    const CKeyID watched(uint160(std::vector<unsigned char>(20, 1)));
    ASSERT_TRUE(wallet->AddWatchOnly(GetScriptForDestination(watched)));
    wallet->SetAddressBook(watched, "shop", "receive");
    ASSERT_TRUE(wallet->TopUpKeyPool());
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    Load();
    ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
    wallet->CheckKeys();
    EXPECT_EQ(wallet->addressBook.Find(watched)->purpose, "receive");
}

TEST_F(EncryptTest, AnUnstoredPassphraseIsNotInForce)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    {
        const BrokenFile broken(*wallet);
        EXPECT_FALSE(wallet->EncryptWallet(PASSPHRASE));
    }
    EXPECT_FALSE(wallet->IsCrypted());
    EXPECT_TRUE(wallet->mapMasterKeys.empty());
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    {
        const BrokenFile broken(*wallet);
        EXPECT_FALSE(wallet->ChangeWalletPassphrase(PASSPHRASE, OTHER));
    }
    EXPECT_TRUE(wallet->IsLocked(true));
    EXPECT_FALSE(wallet->Unlock(OTHER));
    EXPECT_TRUE(wallet->Unlock(PASSPHRASE));
}

TEST_F(EncryptTest, EveryMasterKeyIsTried)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    ASSERT_TRUE(wallet->EncryptWallet(PASSPHRASE));
    const CMasterKey first = wallet->mapMasterKeys.at(1);
    ASSERT_TRUE(wallet->ChangeWalletPassphrase(PASSPHRASE, OTHER));
    wallet->mapMasterKeys[2] = first;
    ASSERT_TRUE(wallet->Unlock(PASSPHRASE));
    wallet->Lock();
    ASSERT_TRUE(wallet->ChangeWalletPassphrase(PASSPHRASE, "third"));
    EXPECT_TRUE(wallet->Unlock(OTHER));
}

}  // namespace
