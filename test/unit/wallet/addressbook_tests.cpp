#include "wallet_fixture.h"

#include "chain/chain.h"
#include "wallet/keys/birthtimes.h"

#include <tuple>

namespace
{

const CTxDestination ALICE = CKeyID(uint160(std::vector<unsigned char>(20, 1)));
const CTxDestination BOB = CScriptID(uint160(std::vector<unsigned char>(20, 2)));

TEST_F(WalletTest, LabelsAreStoredAndAnnounced)
{
    using Change = std::tuple<std::string, std::string, ChangeType>;
    std::vector<Change> changes;
    wallet->NotifyAddressBookChanged.connect(
        [&](CWallet*, const CTxDestination&, const std::string& label, bool,
            const std::string& purpose,
            ChangeType change) { changes.emplace_back(label, purpose, change); });
    EXPECT_TRUE(wallet->SetAddressBook(ALICE, "friend", "send"));
    EXPECT_TRUE(wallet->SetAddressBook(ALICE, "best friend", ""));
    EXPECT_TRUE(wallet->SetAddressBook(BOB, "shop", "send"));
    EXPECT_TRUE(wallet->DelAddressBook(BOB));
    EXPECT_EQ(changes, (std::vector<Change>{{"friend", "send", CHANGE_NEW},
                                            {"best friend", "", CHANGE_UPDATED},
                                            {"shop", "send", CHANGE_NEW},
                                            {"", "", CHANGE_DELETED}}));
    Load();
    ASSERT_EQ(wallet->addressBook.size(), 1u);
    EXPECT_EQ(wallet->addressBook.Find(ALICE)->purpose, "send");
    EXPECT_EQ(wallet->addressBook.AccountOf(ALICE), "best friend");
    EXPECT_EQ(wallet->addressBook.AccountOf(BOB), "");
    EXPECT_EQ(wallet->addressBook.GetAccountAddresses("best friend"),
              std::set<CTxDestination>{ALICE});
    EXPECT_TRUE(wallet->addressBook.GetAccountAddresses("friend").empty());
}

TEST_F(WalletTest, DataIsAttachedToAddresses)
{
    AddressBook& book = wallet->addressBook;
    EXPECT_FALSE(book.AddDestData(CNoDestination(), "key", "value"));
    EXPECT_TRUE(book.AddDestData(ALICE, "rr1", "old"));
    EXPECT_TRUE(book.AddDestData(ALICE, "rr1", "new"));
    EXPECT_EQ(book.Find(ALICE)->destdata.at("rr1"), "old");
    EXPECT_TRUE(book.AddDestData(ALICE, "rr2", "other"));
    EXPECT_TRUE(book.EraseDestData(ALICE, "rr2"));
    EXPECT_FALSE(book.EraseDestData(ALICE, "rr2"));
    Load();
    using Data = std::map<std::string, std::string>;
    EXPECT_EQ(wallet->addressBook.Find(ALICE)->destdata, (Data{{"rr1", "new"}}));
    wallet->DelAddressBook(ALICE);
    Load();
    EXPECT_EQ(wallet->addressBook.size(), 0u);
}

TEST_F(WalletTest, AFirstRunFindsNoKeys)
{
    const auto isFirstRun = [&] {
        CWallet again(wallet->strWalletFile);
        bool firstRun = false;
        EXPECT_EQ(again.LoadWallet(firstRun), WALLET_LOAD_OK);
        EXPECT_EQ(again.vchDefaultKey, wallet->vchDefaultKey);
        return firstRun;
    };
    EXPECT_TRUE(isFirstRun());
    CKey key;
    key.MakeNewKey(true);
    EXPECT_TRUE(wallet->SetDefaultKey(key.GetPubKey()));
    {
        const BrokenFile broken(*wallet);
        EXPECT_FALSE(wallet->SetDefaultKey(CPubKey()));
    }
    EXPECT_EQ(wallet->vchDefaultKey, key.GetPubKey());
    EXPECT_TRUE(isFirstRun());
    EXPECT_TRUE(wallet->AddKeyPubKey(key, key.GetPubKey()));
    EXPECT_FALSE(isFirstRun());
}

TEST_F(WalletTest, KeysAreAsOldAsTheirFirstPayment)
{
    chain.Mine(160);
    const int64_t payment = chainActive[5]->GetBlockTime();
    CKey created, young, ahead, paid, unused, shared;
    for (CKey* key : {&created, &young, &ahead, &paid, &unused, &shared}) key->MakeNewKey(true);
    wallet->LoadKeyMetadata(created.GetPubKey(), CKeyMetadata(77));
    wallet->LoadKeyMetadata(young.GetPubKey(), CKeyMetadata(payment));
    wallet->LoadKeyMetadata(ahead.GetPubKey(), CKeyMetadata(payment + 1));
    for (const CKey* key : {&created, &young, &ahead, &paid, &unused, &shared}) {
        ASSERT_TRUE(wallet->AddKey(*key));
    }
    CKey stranger;
    stranger.MakeNewKey(true);
    const CScript multisig = GetScriptForMultisig(1, {shared.GetPubKey(), stranger.GetPubKey()});
    ASSERT_TRUE(wallet->AddCScript(multisig));

    CMutableTransaction tx;
    for (const CKey* key : {&young, &ahead, &paid}) {
        tx.vout.emplace_back(1, GetScriptForRawPubKey(key->GetPubKey()));
    }
    tx.vout.emplace_back(1, GetScriptForDestination(CScriptID(multisig)));
    LOCK2(cs_main, wallet->cs_wallet);
    for (const int height : {9, 5}) {
        tx.nLockTime = height;
        CWalletTx wtx(wallet.get(), tx);
        wtx.hashBlock = chainActive[height]->GetBlockHash();
        wtx.nIndex = 0;
        ASSERT_TRUE(wallet->AddToWallet(wtx, false, nullptr));
    }
    const auto timeOf = [](int height) { return chainActive[height]->GetBlockTime() - 7200; };
    EXPECT_EQ(GetKeyBirthTimes(*wallet),
              (std::map<CKeyID, int64_t>{{created.GetPubKey().GetID(), 77},
                                         {young.GetPubKey().GetID(), payment},
                                         {ahead.GetPubKey().GetID(), timeOf(5)},
                                         {paid.GetPubKey().GetID(), timeOf(5)},
                                         {shared.GetPubKey().GetID(), timeOf(5)},
                                         {unused.GetPubKey().GetID(), timeOf(16)}}));
}

}  // namespace
