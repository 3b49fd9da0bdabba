#include "wallet/keys/usedkeys.h"

#include "support/fulldisk.h"
#include "util/paths.h"
#include "util/time.h"
#include "wallet/storage/backup.h"
#include "wallet_fixture.h"

#include <filesystem>
#include <fstream>

namespace
{
namespace fs = std::filesystem;

CKeyID NewId()
{
    CKey key;
    key.MakeNewKey(true);
    return key.GetPubKey().GetID();
}

class UsedKeysTest : public ChainTest
{
protected:
    UsedKeysTest()
    {
        list.Open(path);
        list.Add(ids);
    }

    const fs::path path = GetDataDir() / "list";
    const std::vector<CKeyID> ids{NewId(), NewId(), NewId()};
    UsedKeys list;
};

TEST_F(UsedKeysTest, OnlyTheOriginalKeepsItsName)
{
    const fs::path copy = GetDataDir() / "copy";
    fs::copy_file(path, copy);
    const auto overwrite = fs::copy_options::overwrite_existing;
    const auto restoreInPlace = [&](const std::vector<fs::path>& files) {
        for (const fs::path& file : files) fs::copy_file(file, file.string() + ".old", overwrite);
        MilliSleep(20);  // the births of files made within one tick of the system are the same
        list.Add({NewId()});
        for (const fs::path& file : files) fs::copy_file(file.string() + ".old", file, overwrite);
    };
    const struct {
        const char* name;
        std::function<void()> change;
        bool same = false;
        size_t lost = 0;
    } cases[] = {
        {"started again", [] {}, true},
        {"moved",
         [&] { fs::rename(path, path.string() + "2"), fs::rename(path.string() + "2", path); },
         true},
        {"after a power failure", [&] { fs::resize_file(path.string() + ".size", 0); }, true},
        {"restored", [&] { fs::remove(path), fs::copy_file(copy, path); }},
        {"restored into the file that it was copied from", [&] { restoreInPlace({path}); }},
        {"with all files beside it",
         [&] {
             restoreInPlace({path, path.string() + ".size"});
         }},
        {"damaged",
         [&] {
             std::fstream(path, std::ios::in | std::ios::out).seekp(-9, std::ios::end).put('x');
         },
         false, 1},
        {"cut off", [&] { fs::resize_file(path, fs::file_size(path) - 2); }, false, 1},
        {"deleted", [&] { fs::remove(path); }, false, 3},
        {"unreadable", [&] { fs::remove(path), fs::create_symlink(path, path); }, false, 3},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const uint256 name = list.Name();
        c.change();
        list = {};
        list.Open(path);
        EXPECT_EQ(list.Name() == name, c.same);
        EXPECT_EQ(std::ranges::count_if(ids, [&](auto& id) { return !list.Contains(id); }), c.lost);
        list.Add(ids);
    }
}

TEST_F(UsedKeysTest, AKeyThatCannotBeWrittenIsNotUsed)
{
    const CKeyID late = NewId();
    {
        const FullDisk full(0);
        EXPECT_THROW(list.Add({late}), std::runtime_error);
        EXPECT_THROW(UsedKeys().Open(GetDataDir() / "another"), std::runtime_error);
    }
    EXPECT_FALSE(list.Contains(late));
    list.Add({late});
    const uint256 name = list.Name();
    list = {};
    list.Open(path);
    EXPECT_EQ(list.Name(), name);
    EXPECT_TRUE(list.Contains(late));
}

// Its words and old backups lead to so many keys only.
TEST_F(WalletTest, AWalletThatMovesPassesOverFewKeys)
{
    const struct {
        unsigned int ready;
        size_t passed;
    } cases[] = {{9, 0}, {50, 5}, {1100, 100}};
    for (const auto& [ready, passed] : cases) {
        ASSERT_TRUE(wallet->TopUpKeyPool(ready));
        const std::set<int64_t> before = NumbersOf(wallet->keyPool.External());
        fs::remove(GetDataDir() / "usedkeys.dat");
        Load();
        EXPECT_EQ(*NumbersOf(wallet->keyPool.External()).begin(),
                  *std::next(before.begin(), passed));
    }
}

// The key of a miner, say, who keeps it until he finds a block.
TEST_F(WalletTest, ACopyFromBeforeAKillLacksNoUsedKey)
{
    for (const bool fHD : {false, true}) {
        SCOPED_TRACE(fHD);
        if (fHD) {
            Close();
            CWallet::Flush(true);
            fs::remove(GetDataDir() / "wallet.dat");
            Load();
            wallet->GenerateNewHDChain();
        }
        ASSERT_TRUE(wallet->TopUpKeyPool());
        ASSERT_TRUE(BackupWallet(*wallet, (GetDataDir() / "copy").string()));
        CReserveKey held(wallet.get());
        CPubKey pubkey;
        ASSERT_TRUE(held.GetReservedKey(pubkey, false));
        std::set<CScript> given;
        for (int i = 0; i < 9; ++i) given.insert(NewScript());
        held.ReturnKey();
        Close();
        CWallet::Flush(true);
        fs::rename(GetDataDir() / "copy", GetDataDir() / "wallet.dat");
        Load();
        for (int i = 0; i < 9; ++i) EXPECT_FALSE(given.contains(NewScript()));
    }
}
}  // namespace
