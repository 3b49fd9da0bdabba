#include "support/fulldisk.h"
#include "util/misc_warning.h"
#include "util/paths.h"
#include "util/time.h"
#include "wallet/storage/backup.h"
#include "wallet/storage/backupdir.h"
#include "wallet_fixture.h"

#include <boost/thread/thread.hpp>

#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

// As on network shares and some sticks.
static bool fRefusePermissions = false;
extern "C" int fchmod(int descriptor, mode_t mode) noexcept
{
    if (!fRefusePermissions) return static_cast<int>(syscall(SYS_fchmod, descriptor, mode));
    errno = EPERM;
    return -1;
}

namespace
{

class BackupTest : public WalletTest
{
protected:
    BackupTest()
    {
        wallet->TopUpKeyPool();
        wallet->GetKeyFromPool(pubkey, false);
        nWalletBackups = 10;
        ClearBackupsDirCache();
    }
    ~BackupTest() override { nWalletBackups = 10; }

    // Whether the file, in the place of the wallet's, has the key.
    bool HasKey(const fs::path& backup)
    {
        const std::string name = "restored.dat";
        fs::copy_file(backup, GetDataDir() / name, fs::copy_options::overwrite_existing);
        bool found;
        {
            CWallet restored(name);
            bool firstRun;
            found =
                restored.LoadWallet(firstRun) == WALLET_LOAD_OK && restored.HaveKey(pubkey.GetID());
        }
        CWallet::Flush(false);
        return found;
    }

    static std::set<std::string> Names(const fs::path& directory)
    {
        std::set<std::string> names;
        for (const auto& entry : fs::directory_iterator(directory)) {
            names.insert(entry.path().filename());
        }
        return names;
    }

    CPubKey pubkey;
    const fs::path backups = GetDataDir() / "backups";
    std::string warning, error;
};

TEST_F(BackupTest, ABackupIsWhole)
{
    const fs::path file = GetDataDir() / "copy";
    std::ofstream(file) << "something older";
    EXPECT_TRUE(BackupWallet(*wallet, file.string()));
    EXPECT_TRUE(HasKey(file));

    const fs::path directory = GetDataDir() / "stick";
    fs::create_directory(directory);
    EXPECT_TRUE(BackupWallet(*wallet, directory.string()));
    EXPECT_EQ(Names(directory), std::set<std::string>{"wallet.dat"});
    EXPECT_TRUE(HasKey(directory / "wallet.dat"));

    EXPECT_FALSE(BackupWallet(*wallet, (GetDataDir() / "missing" / "copy").string()));
    EXPECT_FALSE(BackupWallet(CWallet(), file.string()));
}

TEST_F(BackupTest, OnlyItsOwnerCanReadABackupAlsoWherePermissionsCannotBeSet)
{
    const fs::path file = GetDataDir() / "copy";
    std::ofstream(file.string() + ".unfinished") << "open to all";
    fRefusePermissions = true;
    EXPECT_TRUE(BackupWallet(*wallet, file));
    fRefusePermissions = false;
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_TRUE(HasKey(file));
}

TEST_F(BackupTest, OnAFullDiskNoPartOfTheWalletPassesForABackup)
{
    ASSERT_TRUE(CWalletDB("wallet.dat").WriteName("x", std::string(3 << 20, 'x')));
    Close();
    CWallet::Flush(true);
    const FullDisk full(1 << 20);
    EXPECT_FALSE(AutoBackupWallet(nullptr, "wallet.dat", warning, error));
    EXPECT_EQ(warning, "Failed to create backup, error: File too large");
    EXPECT_TRUE(Names(backups).empty());
}

// Those of a wallet whose copy lies there, and those that an older copy of this one lacks.
TEST_F(BackupTest, ABackupReplacesNoKeysThatTheWalletLacks)
{
    const fs::path file = GetDataDir() / "wallet.dat";
    const fs::path older = GetDataDir() / "older";
    const fs::path stick = GetDataDir() / "stick";
    for (const bool encrypted : {false, true}) {
        if (encrypted) {
            ASSERT_TRUE(wallet->EncryptWallet("passphrase"));
            ASSERT_TRUE(wallet->Unlock("passphrase"));
        }
        ASSERT_TRUE(BackupWallet(*wallet, older) && BackupWallet(*wallet, stick));
        ASSERT_TRUE(wallet->TopUpKeyPool(10));
        ASSERT_TRUE(wallet->GetKeyFromPool(pubkey, false));
        EXPECT_TRUE(BackupWallet(*wallet, stick));
        Close();
        CWallet::Flush(true);
        const fs::path newer = file.string() + ".newer";
        fs::copy_file(file, newer, fs::copy_options::overwrite_existing);
        for (const bool empty : {false, true}) {
            fs::copy_file(older, file, fs::copy_options::overwrite_existing);
            if (empty) fs::remove(file);
            Load();
            std::string refusal;
            EXPECT_FALSE(BackupWallet(*wallet, stick, &refusal)) << encrypted << empty;
            EXPECT_EQ(refusal.find(stick), 0u) << refusal;
            Close();
            CWallet::Flush(true);
        }
        fs::copy_file(newer, file, fs::copy_options::overwrite_existing);
        Load();
        EXPECT_TRUE(BackupWallet(*wallet, stick)) << "it was replaced after all";
    }
}

// As after a slip in the first passphrase.
TEST_F(BackupTest, AWalletThatWasEncryptedAgainReplacesItsFormerCopy)
{
    wallet->GenerateNewHDChain();
    const fs::path plain = GetDataDir() / "plain";
    const fs::path stick = GetDataDir() / "stick";
    ASSERT_TRUE(BackupWallet(*wallet, plain));
    for (const char* passphrase : {"pasphrase", "passphrase"}) {
        Close();
        CWallet::Flush(true);
        fs::copy_file(plain, GetDataDir() / "wallet.dat", fs::copy_options::overwrite_existing);
        Load();
        ASSERT_TRUE(wallet->EncryptWallet(passphrase));
        EXPECT_TRUE(BackupWallet(*wallet, stick)) << passphrase;
    }
}

// The copy only has the seed that it follows from.
TEST_F(BackupTest, AKeyThatWasAlsoImportedEndsNoBackups)
{
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->EncryptWallet("passphrase"));
    ASSERT_TRUE(wallet->Unlock("passphrase"));
    const fs::path stick = GetDataDir() / "stick";
    ASSERT_TRUE(BackupWallet(*wallet, stick));
    CKey key;
    ASSERT_TRUE(wallet->GetKey(wallet->mapHdPubKeys.begin()->first, key));
    ASSERT_TRUE(wallet->AddKeyPubKey(key, key.GetPubKey()));
    EXPECT_TRUE(BackupWallet(*wallet, stick));
}

// The wallet does not hold it, but each copy of the file has its record. A sound one is worth more.
TEST_F(BackupTest, ADamagedKeyEndsNoBackups)
{
    CKey key;
    ASSERT_TRUE(wallet->GetKey(pubkey.GetID(), key));
    ASSERT_TRUE(wallet->EncryptWallet("passphrase"));
    const fs::path sound = GetDataDir() / "sound";
    const fs::path stick = GetDataDir() / "stick";
    ASSERT_TRUE(BackupWallet(*wallet, sound));
    const std::pair name(std::string("ckey"), pubkey);
    ASSERT_TRUE(CWalletDB(wallet->strWalletFile).Write(name, std::vector<unsigned char>(48)));
    Load();
    ASSERT_TRUE(wallet->Unlock("passphrase"));
    wallet->CheckKeys();
    ASSERT_FALSE(wallet->HaveKey(pubkey.GetID()));
    for (int night = 0; night < 3; ++night) EXPECT_TRUE(BackupWallet(*wallet, stick)) << night;
    EXPECT_FALSE(BackupWallet(*wallet, sound));
    ASSERT_TRUE(wallet->AddKeyPubKey(key, pubkey));
    for (const fs::path& copy : {sound, stick}) EXPECT_TRUE(BackupWallet(*wallet, copy)) << copy;
    SetMiscWarning("");
}

// Another process reads the copy there, and the system may have no room for one.
TEST_F(BackupTest, ACopyThatCannotBeReadNowStays)
{
    const fs::path copy = GetDataDir() / "copy";
    ASSERT_TRUE(BackupWallet(*wallet, copy));
    rlimit usual;
    getrlimit(RLIMIT_AS, &usual);
    rlim_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    const rlimit tight{pages * getpagesize() + (32 << 20), usual.rlim_max};
    setrlimit(RLIMIT_AS, &tight);
    std::string refusal;
    EXPECT_NO_THROW(EXPECT_FALSE(BackupWallet(*wallet, copy, &refusal)));
    setrlimit(RLIMIT_AS, &usual);
    EXPECT_EQ(refusal, "Cannot start a process: Cannot allocate memory");
}

TEST_F(BackupTest, TheWalletIsNeverItsOwnBackup)
{
    const fs::path file = GetDataDir() / "wallet.dat";
    const fs::path link = GetDataDir() / "link";
    fs::create_symlink(file, link);
    for (const fs::path& target : {GetDataDir(), file, link}) {
        EXPECT_FALSE(BackupWallet(*wallet, target.string())) << target;
    }
    Load();
    EXPECT_TRUE(wallet->HaveKey(pubkey.GetID()));
}

TEST_F(BackupTest, ABackupReplacesNoDevice)
{
    const fs::path pipe = GetDataDir() / "pipe";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    EXPECT_FALSE(BackupWallet(*wallet, pipe.string()));
    EXPECT_TRUE(fs::is_fifo(pipe));
}

TEST_F(BackupTest, ABackupWaitsForTheUsersOfTheFile)
{
    auto walletdb = std::make_unique<CWalletDB>(wallet->strWalletFile);
    std::atomic<bool> done = false;
    const fs::path file = GetDataDir() / "copy";
    boost::thread copier([&] { done = BackupWallet(*wallet, file.string()); });
    boost::this_thread::sleep_for(boost::chrono::milliseconds(20));
    EXPECT_FALSE(done);
    walletdb.reset();
    copier.join();
    EXPECT_TRUE(done);
}

TEST_F(BackupTest, OnlyTheNewestBackupsStay)
{
    fs::create_directory(backups);
    fs::create_directory(backups / "wallet.dat.directory");
    const std::set<std::string> others = {
        "other.dat.2018-03-05-14-07", "wallet.dat.2018-03-05-14-07.old", "wallet.dat.directory"};
    for (const std::string& name : others) std::ofstream(backups / name) << "x";
    // The dates of the files are those of the copying, as on a new computer.
    for (const char* day : {"05-14-06", "04-00-00", "03-00-00", "02-00-00"}) {
        ASSERT_TRUE(BackupWallet(*wallet, backups / (std::string("wallet.dat.2018-03-") + day)));
    }
    // Without a date in its name that of the file counts, so this one is the newest.
    ASSERT_TRUE(BackupWallet(*wallet, backups / "wallet.dat.mine"));
    SetMockTime(1520258820);  // 2018-03-05 14:07 UTC
    nWalletBackups = 4;
    wallet->keyPool.nKeysLeftSinceAutoBackup = 0;
    EXPECT_TRUE(AutoBackupWallet(wallet.get(), "", warning, error));
    EXPECT_EQ(warning + error, "");
    EXPECT_EQ(wallet->keyPool.nKeysLeftSinceAutoBackup, 2);
    std::set<std::string> expected = others;
    expected.insert({"wallet.dat.mine", "wallet.dat.2018-03-05-14-07",
                     "wallet.dat.2018-03-05-14-06", "wallet.dat.2018-03-04-00-00"});
    EXPECT_EQ(Names(backups), expected);
    EXPECT_TRUE(HasKey(backups / "wallet.dat.2018-03-05-14-07"));
    EXPECT_TRUE(AutoBackupWallet(wallet.get(), "", warning, error));  // in the same minute
    EXPECT_EQ(Names(backups).count("wallet.dat.2018-03-05-14-07-2"), 1u);
}

// Once the oldest is gone, its name is free for the next one.
TEST_F(BackupTest, OfOneMinuteTooOnlyTheNewestBackupsStay)
{
    SetMockTime(1520258820);
    nWalletBackups = 2;
    for (int i = 0; i < 5; ++i) EXPECT_TRUE(AutoBackupWallet(wallet.get(), "", warning, error));
    EXPECT_EQ(Names(backups), (std::set<std::string>{"wallet.dat.2018-03-05-14-07",
                                                     "wallet.dat.2018-03-05-14-07-2"}));
}

// Whether its keys or the master key that opens them.
TEST_F(BackupTest, WhatTheWalletHasLostStaysInTheBackups)
{
    for (const bool encrypted : {false, true}) {
        if (encrypted) {
            Load();
            ASSERT_TRUE(wallet->EncryptWallet("passphrase"));
        }
        const std::string kept =
            encrypted ? "wallet.dat.2001-02-01-00-00" : "wallet.dat.2001-01-01-00-00";
        fs::create_directories(backups);
        ASSERT_TRUE(BackupWallet(*wallet, backups / kept));
        Close();
        CWallet::Flush(true);
        if (encrypted) {
            ASSERT_TRUE(CWalletDB("wallet.dat").Erase(std::pair(std::string("mkey"), uint32_t{1})));
        } else {
            fs::remove(GetDataDir() / "wallet.dat");
            Load();
            wallet->TopUpKeyPool();
        }
        for (int start = 1; start <= 12; ++start) {
            SetMockTime(1520258820 + 60 * start + 3600 * encrypted);
            EXPECT_TRUE(AutoBackupWallet(nullptr, "wallet.dat", warning, error)) << warning;
        }
        EXPECT_TRUE(HasKey(backups / kept) || encrypted);
        EXPECT_TRUE(fs::exists(backups / kept));
        EXPECT_LE(Names(backups).size(), encrypted ? 22u : 11u);
    }
}

// It goes by the same name as the sound one.
TEST_F(BackupTest, TheLastSoundCopyOfADamagedSecretStays)
{
    nWalletBackups = 1;
    const fs::path sound = backups / "wallet.dat.2001-02-01-00-00";
    fs::create_directories(backups);
    for (const bool fSeed : {false, true}) {
        SCOPED_TRACE(fSeed);
        if (fSeed) {
            Close();
            CWallet::Flush(true);
            fs::remove(GetDataDir() / "wallet.dat");
            fs::remove(sound);
            Load();
            wallet->GenerateNewHDChain();
            ASSERT_TRUE(wallet->TopUpKeyPool());
        }
        ASSERT_TRUE(fSeed || wallet->EncryptWallet("passphrase"));
        ASSERT_TRUE(BackupWallet(*wallet, sound));
        CHDChain chain;
        wallet->GetHDChain(chain);
        chain.SetSeed(SecureVector(64, 7), false);
        const std::pair name(std::string("ckey"), pubkey);
        EXPECT_TRUE(fSeed ? CWalletDB("wallet.dat").WriteHDChain(chain)
                          : CWalletDB("wallet.dat").Write(name, std::vector<unsigned char>(48)));
        EXPECT_TRUE(AutoBackupWallet(nullptr, "wallet.dat", warning, error)) << warning;
        EXPECT_TRUE(fs::exists(sound));
    }
}

// The present one may not be what the owner meant to type.
TEST_F(BackupTest, CopiesFromBeforeANewPassphraseStay)
{
    nWalletBackups = 1;
    fs::create_directories(backups);
    const fs::path clear = backups / "wallet.dat.2001-01-01-00-00";
    const fs::path former = backups / "wallet.dat.2001-01-02-00-00";
    ASSERT_TRUE(BackupWallet(*wallet, clear));
    ASSERT_TRUE(wallet->EncryptWallet("passphrase"));
    ASSERT_TRUE(BackupWallet(*wallet, former));
    ASSERT_TRUE(wallet->ChangeWalletPassphrase("passphrase", "pasphrase"));
    EXPECT_TRUE(AutoBackupWallet(nullptr, "wallet.dat", warning, error)) << warning;
    EXPECT_TRUE(fs::exists(clear));
    EXPECT_TRUE(fs::exists(former));
}

// The lost part may have held other keys.
TEST_F(BackupTest, ADamagedBackupStays)
{
    fs::create_directory(backups);
    const fs::path damaged = backups / "wallet.dat.2001-01-01-00-00";
    const fs::path sound = backups / "wallet.dat.2001-01-02-00-00";
    for (const fs::path& backup : {damaged, sound}) ASSERT_TRUE(BackupWallet(*wallet, backup));
    std::fstream file(damaged, std::ios::binary | std::ios::in | std::ios::out);
    file.seekp(2 * 4096);  // of four pages
    file << std::string(4096, 'Z') << std::flush;
    nWalletBackups = 1;
    EXPECT_TRUE(AutoBackupWallet(wallet.get(), "", warning, error)) << warning;
    EXPECT_TRUE(fs::exists(damaged));
    EXPECT_FALSE(fs::exists(sound));
}

TEST_F(BackupTest, TheFileIsCopiedBeforeItIsOpened)
{
    Close();
    CWallet::Flush(true);
    EXPECT_TRUE(AutoBackupWallet(nullptr, "none.dat", warning, error));
    EXPECT_TRUE(Names(backups).empty());

    fs::create_symlink(GetDataDir() / "wallet.dat", backups / "wallet.dat.link");  // is no copy
    EXPECT_TRUE(AutoBackupWallet(nullptr, "wallet.dat", warning, error));
    fs::remove(backups / "wallet.dat.link");
    ASSERT_EQ(Names(backups).size(), 1u);
    EXPECT_TRUE(HasKey(backups / *Names(backups).begin()));
}

TEST_F(BackupTest, ARestartWithinAMinuteIsBackedUpWithoutAWarning)
{
    SetMockTime(1520258820);
    const auto restart = [&] {
        Close();
        CWallet::Flush(true);
        EXPECT_TRUE(AutoBackupWallet(nullptr, "wallet.dat", warning, error));
        EXPECT_EQ(warning + error, "");
        return Names(backups).size();
    };
    EXPECT_EQ(restart(), 1u);
    EXPECT_EQ(restart(), 1u) << "nothing has changed";
    Load();
    wallet->GetKeyFromPool(pubkey, false);
    EXPECT_EQ(restart(), 2u);
    EXPECT_TRUE(HasKey(backups / *Names(backups).rbegin()));
    // As if it had been damaged, or cut off.
    fs::resize_file(backups / *Names(backups).rbegin(), 4096);
    EXPECT_EQ(restart(), 3u);
}

// The file could not be rewritten after the encryption.
TEST_F(BackupTest, NoBackupShowsErasedKeys)
{
    const std::string secret(100, 's');
    {
        CWalletDB db("wallet.dat");
        db.Write(REWRITE_PENDING, true);
        db.Write(std::string("secret"), secret);
        db.Erase(std::string("secret"));
    }
    const auto shows = [&](const fs::path& file) {
        std::ifstream stream(file, std::ios::binary);
        const std::string bytes((std::istreambuf_iterator<char>(stream)), {});
        return bytes.find(secret) != std::string::npos;
    };
    const fs::path copy = GetDataDir() / "copy";
    EXPECT_TRUE(BackupWallet(*wallet, copy));
    EXPECT_TRUE(shows(GetDataDir() / "wallet.dat"));
    EXPECT_FALSE(shows(copy));
    EXPECT_TRUE(HasKey(copy));
}

TEST_F(BackupTest, FailuresSwitchBackupsOff)
{
    nWalletBackups = 0;
    EXPECT_FALSE(AutoBackupWallet(wallet.get(), "", warning, error));
    EXPECT_EQ(warning + error, "");
    EXPECT_FALSE(fs::exists(backups));

    nWalletBackups = 10;
    fs::create_symlink("/missing/directory", backups);
    EXPECT_FALSE(AutoBackupWallet(wallet.get(), "", warning, error));
    EXPECT_EQ(error, "Wasn't able to create wallet backup folder " + backups.string() + "!");
    EXPECT_EQ(nWalletBackups, -1);
    EXPECT_FALSE(AutoBackupWallet(wallet.get(), "", warning, error));
    EXPECT_EQ(warning + error, "");

    nWalletBackups = 10;
    fs::remove(backups);
    std::ofstream(backups) << "no directory";
    EXPECT_FALSE(AutoBackupWallet(wallet.get(), "", warning, error));
    EXPECT_EQ(warning.find("Failed to create backup "), 0u);
    EXPECT_EQ(error, "");
    EXPECT_EQ(nWalletBackups, -1);
    fs::remove(backups);

    nWalletBackups = 10;
    ASSERT_TRUE(wallet->EncryptWallet("passphrase"));
    EXPECT_FALSE(AutoBackupWallet(wallet.get(), "", warning, error));
    EXPECT_EQ(warning.find("Wallet is locked, can't replenish keypool!"), 0u);
    EXPECT_EQ(nWalletBackups, -2);
    EXPECT_EQ(Names(backups).size(), 1u);
}

TEST_F(BackupTest, TheFileIsFlushedWhenWritingPauses)
{
    SetMockTime(1000);
    boost::thread flusher([] { ThreadFlushWalletDB("wallet.dat"); });
    const auto idle = [] {
        LOCK(bitdb.cs_env);
        return bitdb.mapFileUseCount.count("wallet.dat") == 0;
    };
    boost::this_thread::sleep_for(boost::chrono::milliseconds(100));
    EXPECT_TRUE(CWalletDB("wallet.dat").WriteName("x", "y"));
    boost::this_thread::sleep_for(boost::chrono::milliseconds(700));
    EXPECT_FALSE(idle());
    // It counts from when it noticed the change, and notices none from before its start.
    for (int i = 1; i <= 1000 && !idle(); ++i) {
        if (i % 100 == 0) CWalletDB("wallet.dat").WriteName("x", std::to_string(i));
        SetMockTime(1000 + 2 * i);
        boost::this_thread::sleep_for(boost::chrono::milliseconds(50));
    }
    EXPECT_TRUE(idle());

    // The logs have room, the file has none.
    EXPECT_TRUE(CWalletDB("wallet.dat").WriteName("x", std::string(3 << 20, 'x')));
    {
        const FullDisk full(2 << 20);
        EXPECT_TRUE(CWalletDB("wallet.dat").WriteName("y", std::string(1 << 20, 'y')));
        for (int i = 0; i < 4; ++i) {
            SetMockTime(GetTime() + 3);
            boost::this_thread::sleep_for(boost::chrono::milliseconds(600));
        }
        EXPECT_FALSE(idle());
    }
    for (int i = 0; i < 100 && !idle(); ++i) {
        SetMockTime(GetTime() + 10);
        boost::this_thread::sleep_for(boost::chrono::milliseconds(100));
    }
    EXPECT_TRUE(idle());
    flusher.interrupt();
    flusher.join();
    ThreadFlushWalletDB("wallet.dat");  // there is only one in a process
}

}  // namespace
