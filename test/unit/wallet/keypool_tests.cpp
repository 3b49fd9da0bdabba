#include "wallet/keys/keypool.h"

#include "wallet/storage/backup.h"
#include "wallet_fixture.h"

namespace
{

CPubKey NewPubKey()
{
    CKey key;
    key.MakeNewKey(true);
    return key.GetPubKey();
}

// A pool without a file, filled with three keys to be paid at and two for change.
class KeyPoolTest : public testing::Test
{
protected:
    KeyPoolTest()
    {
        for (const bool fInternal : {false, true, false, true, false}) {
            entries.emplace_back(NewPubKey(), fInternal);
        }
        pool.Add(entries);
    }

    CKeyID IdOf(size_t i) const { return entries[i].vchPubKey.GetID(); }

    WalletFile file;
    KeyPool pool{file};
    std::vector<CKeyPool> entries;
};

TEST_F(KeyPoolTest, TheOldestKeyOfItsKindComesFirst)
{
    EXPECT_EQ(NumbersOf(pool.External()), (std::set<int64_t>{1, 3, 5}));
    EXPECT_EQ(NumbersOf(pool.Internal()), (std::set<int64_t>{2, 4}));
    const auto change = pool.Reserve(true);
    const auto first = pool.Reserve(false);
    ASSERT_TRUE(change && first);
    EXPECT_EQ(change->first, 2);
    EXPECT_EQ(first->second.vchPubKey, entries[0].vchPubKey);
    EXPECT_EQ(pool.Reserve(false)->first, 3);

    // A returned key comes first again, and a kept one never.
    pool.ReturnKey(first->first);
    pool.KeepKey(change->first);
    pool.ReturnKey(change->first);
    EXPECT_EQ(pool.Reserve(false)->first, 1);
    EXPECT_EQ(pool.Reserve(true)->first, 4);
    EXPECT_FALSE(pool.Reserve(true));
    std::set<CKeyID> left;
    pool.GetAllReserveKeys(left);
    EXPECT_EQ(left, std::set{IdOf(4)});

    pool.Add({CKeyPool(NewPubKey(), true)});
    EXPECT_EQ(NumbersOf(pool.Internal()), std::set<int64_t>{6}) << "no number is used twice";
}

TEST_F(KeyPoolTest, AKeyKeepsItsNumberUntilItIsGivenOut)
{
    KeyPool loaded(file);
    std::vector<CKeyID> ids;
    for (int64_t i = 1; i <= 8; ++i) {
        const CKeyPool entry(NewPubKey(), false);
        ids.push_back(entry.vchPubKey.GetID());
        i < 8 ? loaded.Load(i, entry) : loaded.Add({entry});
    }
    EXPECT_EQ(loaded.NumberOf(IdOf(0)), -1);
    EXPECT_EQ(loaded.NumberOf(ids[7]), 8);

    loaded.NoteBackup();
    loaded.Erase({1, 2, 3, 4});
    EXPECT_EQ(loaded.nKeysLeftSinceAutoBackup, 4);
    EXPECT_EQ(loaded.NumberOf(ids[2]), 3) << "a payment to it still tells something";
    loaded.Reserve(false);
    EXPECT_EQ(loaded.NumberOf(ids[4]), -1);
}

TEST_F(WalletTest, ThePoolKeepsItsRecordsInStep)
{
    ASSERT_TRUE(wallet->TopUpKeyPool());
    wallet->keyPool.NoteBackup();
    const int64_t kept = wallet->keyPool.Reserve(false)->first;
    wallet->keyPool.KeepKey(kept);
    EXPECT_EQ(wallet->keyPool.nKeysLeftSinceAutoBackup, 2);
    wallet->keyPool.Reserve(false);  // the program ends before it is used
    Load();
    EXPECT_EQ(NumbersOf(wallet->keyPool.External()), (std::set<int64_t>{2, 3}));
    wallet->keyPool.Clear();
    EXPECT_EQ(wallet->keyPool.nKeysLeftSinceAutoBackup, 0);
    Load();
    EXPECT_TRUE(wallet->keyPool.External().empty());
}

}  // namespace
