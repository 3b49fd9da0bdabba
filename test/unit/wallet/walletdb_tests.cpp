#include "chain/chain.h"
#include "keys/address.h"
#include "log_capture.h"
#include "primitives/block.h"
#include "util/paths.h"
#include "wallet_fixture.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <numeric>
#include <random>

namespace
{

using testing::HasSubstr;

const std::string FILE_NAME = "records.dat";

CKey NewKey()
{
    CKey key;
    key.MakeNewKey(true);
    return key;
}

CWalletTx Payment(int number, uint32_t timeReceived = 0, int64_t orderPos = -1)
{
    CMutableTransaction tx;
    tx.vin.emplace_back(uint256S("aa"), number);
    tx.vout.emplace_back(COIN, CScript() << OP_1);
    CWalletTx wtx(nullptr, tx);
    wtx.nTimeReceived = timeReceived;
    wtx.nOrderPos = orderPos;
    return wtx;
}

// A wallet file beside the fixture's own.
class WalletDBTest : public ChainTest
{
protected:
    ~WalletDBTest() override { CWallet::Flush(true); }

    static WalletLoadResult Load(CWallet& wallet)
    {
        return CWalletDB(FILE_NAME, "cr+").LoadWallet(&wallet);
    }

    template <typename K, typename V>
    static void Store(const K& key, const V& value)
    {
        ASSERT_TRUE(CDB(FILE_NAME, "cr+", false).Write(key, value));
    }
};

TEST_F(WalletDBTest, EveryRecordIsReadBack)
{
    const CKey key = NewKey();
    const CPubKey pubkey = key.GetPubKey();
    const CPubKey poolKey = NewKey().GetPubKey(), changeKey = NewKey().GetPubKey();
    const CTxDestination address = pubkey.GetID();
    const std::string text = CQuenaryAddress(address).ToString();
    const CScript watched = CScript() << 5 << OP_DROP, redeem = CScript() << 6 << OP_DROP;
    CWalletTx wtx = Payment(1, 77, 3);
    wtx.mapValue["comment"] = "rent";
    CHDChain chain;
    chain.SetSeed(SecureVector(32, 7), true);
    CExtKey extKey;
    chain.DeriveChildExtKey(0, false, 0, extKey);
    CHDPubKey hdPubKey;
    hdPubKey.extPubKey = extKey.Neuter();
    hdPubKey.hdchainID = chain.GetID();
    CAccountingEntry entry;
    entry.strAccount = "home";
    entry.nCreditDebit = -12;
    entry.nOrderPos = 4;
    {
        CWalletDB db(FILE_NAME, "cr+");
        const unsigned int before = nWalletDBUpdated;
        EXPECT_TRUE(db.WriteName(text, "label"));
        EXPECT_TRUE(db.WritePurpose(text, "receive"));
        EXPECT_TRUE(db.WriteDestData(text, "rr1", "request"));
        EXPECT_TRUE(db.WriteTx(wtx.GetHash(), wtx));
        EXPECT_TRUE(db.WriteKey(pubkey, key.GetPrivKey(), CKeyMetadata(1000)));
        EXPECT_FALSE(db.WriteKey(pubkey, key.GetPrivKey(), CKeyMetadata(2000)));
        EXPECT_TRUE(db.WriteCScript(CScriptID(redeem), redeem));
        EXPECT_TRUE(db.WriteWatchOnly(watched));
        EXPECT_TRUE(db.WriteDefaultKey(pubkey));
        EXPECT_TRUE(db.WritePool(5, CKeyPool(poolKey, false)));
        EXPECT_TRUE(db.WritePool(6, CKeyPool(changeKey, true)));
        EXPECT_TRUE(db.WriteOrderPosNext(9));
        EXPECT_TRUE(db.WriteHDChain(chain));
        EXPECT_TRUE(db.WriteHDPubKey(hdPubKey, CKeyMetadata(3000)));
        EXPECT_EQ(nWalletDBUpdated - before, 14u);
        EXPECT_TRUE(db.WriteMinVersion(FEATURE_LATEST));
        EXPECT_TRUE(db.WriteAccountingEntry_Backend(entry));
        CAccount account;
        account.vchPubKey = pubkey;
        EXPECT_TRUE(db.WriteAccount("home", account));
        EXPECT_EQ(nWalletDBUpdated - before, 14u);

        EXPECT_TRUE(db.ReadAccount("home", account));
        EXPECT_EQ(account.vchPubKey, pubkey);
        EXPECT_FALSE(db.ReadAccount("office", account));
        EXPECT_FALSE(account.vchPubKey.IsValid());
        CBlockLocator locator;
        EXPECT_FALSE(db.ReadBestBlock(locator));
        EXPECT_TRUE(db.WriteBestBlock(CBlockLocator({uint256S("ab")})));
        EXPECT_TRUE(db.ReadBestBlock(locator));
        EXPECT_EQ(locator.vHave, std::vector<uint256>{uint256S("ab")});
    }

    CWallet wallet(FILE_NAME);
    ASSERT_EQ(Load(wallet), WALLET_LOAD_OK);
    const CAddressBookData& entryOfAddress = *wallet.addressBook.Find(address);
    EXPECT_EQ(entryOfAddress.name, "label");
    EXPECT_EQ(entryOfAddress.purpose, "receive");
    EXPECT_EQ(entryOfAddress.destdata.at("rr1"), "request");
    EXPECT_EQ(wallet.mapWallet.at(wtx.GetHash()).mapValue, wtx.mapValue);
    CKey found;
    EXPECT_TRUE(wallet.GetKey(pubkey.GetID(), found));
    EXPECT_EQ(found, key);
    EXPECT_EQ(wallet.mapKeyMetadata.at(pubkey.GetID()).nCreateTime, 1000);
    EXPECT_TRUE(wallet.HaveCScript(CScriptID(redeem)));
    EXPECT_TRUE(wallet.HaveWatchOnly(watched));
    EXPECT_EQ(wallet.nTimeFirstKey, 1);
    EXPECT_EQ(wallet.vchDefaultKey, pubkey);
    EXPECT_EQ(NumbersOf(wallet.keyPool.External()), std::set<int64_t>{5});
    EXPECT_EQ(NumbersOf(wallet.keyPool.Internal()), std::set<int64_t>{6});
    EXPECT_EQ(wallet.keyPool.nKeysLeftSinceAutoBackup, 1);
    EXPECT_EQ(wallet.nOrderPosNext, 9);
    EXPECT_EQ(wallet.nWalletVersion, FEATURE_LATEST);
    CHDChain readChain;
    EXPECT_TRUE(wallet.GetHDChain(readChain));
    EXPECT_EQ(readChain.GetSeed(), chain.GetSeed());
    EXPECT_TRUE(wallet.GetKey(hdPubKey.extPubKey.pubkey.GetID(), found));
    EXPECT_EQ(found, extKey.key);
    ASSERT_EQ(wallet.listAccountingEntries.size(), 1u);
    EXPECT_EQ(wallet.listAccountingEntries.front().nCreditDebit, -12);
    EXPECT_EQ(wallet.mapOrderedTx.size(), 2u);

    CWalletDB db(FILE_NAME);
    EXPECT_TRUE(db.EraseName(text) && db.ErasePurpose(text) && db.EraseDestData(text, "rr1"));
    EXPECT_TRUE(db.EraseTx(wtx.GetHash()) && db.EraseWatchOnly(watched) && db.ErasePool(5));
    CWallet again(FILE_NAME);
    ASSERT_EQ(db.LoadWallet(&again), WALLET_LOAD_OK);
    EXPECT_TRUE(again.addressBook.size() == 0 && again.mapWallet.empty());
    EXPECT_FALSE(again.HaveWatchOnly());
    EXPECT_TRUE(again.keyPool.External().empty());
}

TEST_F(WalletDBTest, AnEncryptedKeyTakesThePlaceOfThePlainOne)
{
    const CKey key = NewKey();
    const CPubKey pubkey = key.GetPubKey();
    CHDChain chain;
    chain.SetSeed(SecureVector(32, 7), true);
    CWalletDB db(FILE_NAME, "cr+");
    EXPECT_TRUE(db.WriteKey(pubkey, key.GetPrivKey(), CKeyMetadata(1000)));
    EXPECT_TRUE(db.WriteHDChain(chain));
    chain.SetCrypted(true);
    EXPECT_TRUE(db.WriteCryptedKey(pubkey, std::vector<unsigned char>(48), CKeyMetadata(500)));
    EXPECT_TRUE(db.WriteCryptedHDChain(chain));
    EXPECT_TRUE(db.WriteMasterKey(2, CMasterKey()));
    EXPECT_FALSE(db.Exists(std::pair(std::string("key"), pubkey)));
    EXPECT_FALSE(db.Exists(std::string("hdchain")));

    CWallet wallet(FILE_NAME);
    ASSERT_EQ(db.LoadWallet(&wallet), WALLET_LOAD_OK);
    EXPECT_TRUE(wallet.IsCrypted());
    EXPECT_TRUE(wallet.HaveKey(pubkey.GetID()));
    EXPECT_EQ(wallet.mapKeyMetadata.at(pubkey.GetID()).nCreateTime, 500);
    EXPECT_EQ(wallet.nMasterKeyMaxID, 2u);
}

TEST_F(WalletDBTest, VersionsDecideWhatIsLoaded)
{
    const struct {
        int version;
        int minVersion;
        bool encrypted;
        WalletLoadResult result;
        int versionAfter;
    } cases[] = {
        {10300, 60000, false, WALLET_LOAD_OK, CLIENT_VERSION},
        {40000, 60000, false, WALLET_LOAD_OK, CLIENT_VERSION},
        {40000, 60000, true, WALLET_LOAD_NEED_REWRITE, 40000},
        {50000, 60000, true, WALLET_LOAD_NEED_REWRITE, 50000},
        {50001, 60000, true, WALLET_LOAD_OK, CLIENT_VERSION},
        {CLIENT_VERSION, CLIENT_VERSION, false, WALLET_LOAD_OK, CLIENT_VERSION},
        {10300, CLIENT_VERSION + 1, false, WALLET_LOAD_TOO_NEW, 10300},
    };
    const CKey key = NewKey();
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.version << " " << c.minVersion << " " << c.encrypted);
        CWalletDB db(FILE_NAME, "cr+", false);
        db.Write(std::string("version"), c.version);
        db.Write(std::string("minversion"), c.minVersion);
        if (c.encrypted) {
            db.WriteCryptedKey(key.GetPubKey(), std::vector<unsigned char>(48), CKeyMetadata(5));
        } else {
            db.WriteKey(key.GetPubKey(), key.GetPrivKey(), CKeyMetadata(5));
        }
        CWallet wallet(FILE_NAME);
        EXPECT_EQ(db.LoadWallet(&wallet), c.result);
        EXPECT_EQ(wallet.HaveKey(key.GetPubKey().GetID()), c.result != WALLET_LOAD_TOO_NEW);
        int version = 0;
        db.Read(std::string("version"), version);
        EXPECT_EQ(version, c.versionAfter);
        if (c.result == WALLET_LOAD_OK) {
            EXPECT_EQ(wallet.nWalletMaxVersion, c.minVersion);
        }
        for (const char* type : {"key", "ckey", "keymeta"}) {
            db.Erase(std::pair(std::string(type), key.GetPubKey()));
        }
    }
}

// Each damaged record alone in a file, beside a good key.
TEST_F(WalletDBTest, DamageToKeysIsToldFromOtherDamage)
{
    const CKey good = NewKey(), key = NewKey();
    const CPubKey pubkey = key.GetPubKey();
    const CPrivKey secret = key.GetPrivKey();
    std::vector<unsigned char> wrongKind(pubkey.begin(), pubkey.end());
    wrongKind[0] = 5;
    using Type = std::string;
    const uint256 noHash, wrongHash = uint256S("ab");
    const struct {
        const char* name;
        std::function<bool(CDB&)> write;
        WalletLoadResult result;
        const char* logged;
    } cases[] = {
        {"no hash", [&](CDB& db) { return db.Write(std::pair(Type("key"), pubkey), secret); },
         WALLET_LOAD_OK, ""},
        {"null hash",
         [&](CDB& db) {
             return db.Write(std::pair(Type("key"), pubkey), std::pair(secret, noHash));
         },
         WALLET_LOAD_OK, ""},
        {"wrong hash",
         [&](CDB& db) {
             return db.Write(std::pair(Type("key"), pubkey), std::pair(secret, wrongHash));
         },
         WALLET_LOAD_OK, ""},
        {"another key's secret",
         [&](CDB& db) { return db.Write(std::pair(Type("key"), pubkey), good.GetPrivKey()); },
         WALLET_LOAD_OK, "Error reading wallet database: CPrivKey corrupt\n"},
        {"no public key",
         [&](CDB& db) { return db.Write(std::pair(Type("key"), wrongKind), secret); },
         WALLET_LOAD_OK, "The wallet's key of ? is damaged"},
        {"empty key", [&](CDB& db) { return db.Write(std::pair(Type("key"), pubkey), 'x'); },
         WALLET_LOAD_OK, " is damaged"},
        {"master key", [](CDB& db) { return db.Write(std::pair(Type("mkey"), 1), 'x'); },
         WALLET_LOAD_CORRUPT, ""},
        {"encrypted beside plain",
         [&](CDB& db) {
             return db.Write(std::pair(Type("ckey"), pubkey), std::vector<unsigned char>(48));
         },
         WALLET_LOAD_CORRUPT, "Error reading wallet database: LoadCryptedKey failed\n"},
        {"HD chain", [](CDB& db) { return db.Write(Type("hdchain"), 'x'); }, WALLET_LOAD_CORRUPT,
         ""},
        {"HD key of another",
         [&](CDB& db) {
             CHDPubKey hdPubKey;
             hdPubKey.extPubKey.pubkey = good.GetPubKey();
             return db.Write(std::pair(Type("hdpubkey"), pubkey), hdPubKey);
         },
         WALLET_LOAD_NONCRITICAL_ERROR, "Error reading wallet database: CHDPubKey corrupt\n"},
        {"label", [](CDB& db) { return db.Write(std::pair(Type("name"), Type("x")), uint8_t{9}); },
         WALLET_LOAD_NONCRITICAL_ERROR, ""},
        {"entry", [](CDB& db) { return db.Write(std::pair(Type("acentry"), Type("x")), 1); },
         WALLET_LOAD_NONCRITICAL_ERROR, ""},
        {"unknown", [](CDB& db) { return db.Write(Type("another program's"), 1); }, WALLET_LOAD_OK,
         ""},
        {"transaction",
         [](CDB& db) { return db.Write(std::pair(Type("tx"), uint256S("ab")), Payment(1)); },
         WALLET_LOAD_NONCRITICAL_ERROR, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::filesystem::remove(GetDataDir() / FILE_NAME);
        std::string log;
        {
            CWalletDB db(FILE_NAME, "cr+", false);
            ASSERT_TRUE(db.WriteKey(good.GetPubKey(), good.GetPrivKey(), CKeyMetadata(5)));
            ASSERT_TRUE(db.WriteAccountingEntry_Backend(CAccountingEntry()));
            ASSERT_TRUE(c.write(db));
            CWallet wallet(FILE_NAME);
            log = LogOf([&] { EXPECT_EQ(db.LoadWallet(&wallet), c.result); });
            EXPECT_TRUE(wallet.HaveKey(good.GetPubKey().GetID()));
            EXPECT_EQ(wallet.listAccountingEntries.size(), c.result != WALLET_LOAD_CORRUPT);

            // Only a damaged payment may come back with a scan, and that is tried once.
            CBlockLocator best;
            EXPECT_EQ(db.ReadBestBlock(best), c.name == std::string("transaction"));
            EXPECT_TRUE(best.IsNull());
            CWallet again(FILE_NAME);
            EXPECT_EQ(db.LoadWallet(&again),
                      c.result == WALLET_LOAD_NONCRITICAL_ERROR ? WALLET_LOAD_OK : c.result);
        }
        EXPECT_THAT(log, HasSubstr(c.logged));
        CWallet::Flush(false);
    }
}

TEST_F(WalletDBTest, KeysOfUnknownAgeMakeAScanLookAtEveryBlock)
{
    CWalletDB db(FILE_NAME, "cr+");
    for (int i = 0; i < 3; ++i) {
        const CKey key = NewKey();
        ASSERT_TRUE(db.WriteKey(key.GetPubKey(), key.GetPrivKey(), CKeyMetadata(1000 + i)));
        CWallet wallet(FILE_NAME);
        ASSERT_EQ(db.LoadWallet(&wallet), WALLET_LOAD_OK);
        EXPECT_EQ(wallet.nTimeFirstKey, 1000);
        if (i == 2) db.Erase(std::pair(std::string("keymeta"), key.GetPubKey()));
    }
    CWallet wallet(FILE_NAME);
    const std::string log = LogOf([&] { EXPECT_EQ(db.LoadWallet(&wallet), WALLET_LOAD_OK); });
    EXPECT_THAT(log, HasSubstr("Keys: 3 plaintext, 0 encrypted, 2 w/ metadata, 3 total\n"));
    EXPECT_EQ(wallet.nTimeFirstKey, 1);

    db.Write(std::pair(std::string("tx"), uint256S("ab")), std::string("damaged"));
    CWallet incomplete(FILE_NAME);
    EXPECT_EQ(db.LoadWallet(&incomplete), WALLET_LOAD_NONCRITICAL_ERROR);
    EXPECT_EQ(incomplete.nTimeFirstKey, 1);
}

TEST_F(WalletDBTest, TransactionsOfOldProgramsAreRepaired)
{
    CWalletTx bare = Payment(1, 0, 1), full = Payment(2, 0, 2);
    bare.fTimeReceivedIsTxTime = full.fTimeReceivedIsTxTime = 31500;
    Store(std::pair(std::string("tx"), bare.GetHash()), bare);
    Store(std::pair(std::string("tx"), full.GetHash()),
          std::pair(full, std::pair(std::pair(char{1}, char{0}), std::string("home"))));
    {
        CWallet wallet(FILE_NAME);
        const std::string log = LogOf([&] { EXPECT_EQ(Load(wallet), WALLET_LOAD_OK); });
        EXPECT_THAT(log, HasSubstr("LoadWallet() repairing tx ver=31500 " +
                                   bare.GetHash().ToString() + "\n"));
        EXPECT_THAT(log, HasSubstr("LoadWallet() upgrading tx ver=31500 1 'home' " +
                                   full.GetHash().ToString() + "\n"));
    }
    CWallet wallet(FILE_NAME);
    ASSERT_EQ(Load(wallet), WALLET_LOAD_OK);
    EXPECT_EQ(wallet.mapWallet.at(bare.GetHash()).fTimeReceivedIsTxTime, 0u);
    EXPECT_EQ(wallet.mapWallet.at(full.GetHash()).fTimeReceivedIsTxTime, 1u);
    EXPECT_EQ(wallet.mapWallet.at(full.GetHash()).strFromAccount, "home");
}

TEST_F(WalletDBTest, WhatHasNoPositionGetsOneByTime)
{
    CWalletTx old = Payment(1, 5), one = Payment(2, 10), two = Payment(3, 10);
    if (two.GetHash() < one.GetHash()) std::swap(one, two);
    CAccountingEntry entry;
    entry.nTime = 10;
    {
        CWalletDB db(FILE_NAME, "cr+");
        for (const CWalletTx* wtx : {&old, &one, &two}) db.WriteTx(wtx->GetHash(), *wtx);
        ASSERT_TRUE(db.WriteAccountingEntry_Backend(entry));
    }
    const auto positions = [&](std::initializer_list<const CWalletTx*> txs) {
        CWallet wallet(FILE_NAME);
        EXPECT_EQ(Load(wallet), WALLET_LOAD_OK);
        std::vector<int64_t> found;
        for (const CWalletTx* wtx : txs)
            found.push_back(wallet.mapWallet.at(wtx->GetHash()).nOrderPos);
        found.push_back(wallet.listAccountingEntries.front().nOrderPos);
        found.push_back(wallet.nOrderPosNext);
        // The order in which they are shown.
        std::vector<int64_t> shown;
        for (const auto& [position, item] : wallet.mapOrderedTx) shown.push_back(position);
        std::vector<int64_t> expected(shown.size());
        std::iota(expected.begin(), expected.end(), 0);
        EXPECT_EQ(shown, expected);
        return found;
    };
    EXPECT_EQ(positions({&old, &one, &two}), (std::vector<int64_t>{0, 1, 2, 3, 4}));
    const CWalletTx older = Payment(4, 3);
    CWalletDB(FILE_NAME).WriteTx(older.GetHash(), older);
    EXPECT_EQ(positions({&older, &old, &one, &two}), (std::vector<int64_t>{0, 1, 2, 3, 4, 5}));
    EXPECT_EQ(positions({&older, &old, &one, &two}), (std::vector<int64_t>{0, 1, 2, 3, 4, 5}));
}

// In the order of their hashes some come before it, and some behind it.
TEST_F(WalletDBTest, WhatSpendsARuledOutPaymentIsRuledOut)
{
    CWalletTx ruledOut = Payment(0, 0, 0);
    ruledOut.hashBlock = chainActive.Tip()->GetBlockHash();
    Store(std::pair(std::string("tx"), ruledOut.GetHash()), ruledOut);
    for (int i = 1; i < 9; ++i) {
        CMutableTransaction tx;
        tx.vin.emplace_back(ruledOut.GetHash(), 0);
        tx.vout.emplace_back(i, CScript() << OP_1);
        CWalletTx spend(nullptr, tx);
        spend.nOrderPos = i;
        Store(std::pair(std::string("tx"), spend.GetHash()), spend);
    }
    CWallet wallet;
    ASSERT_EQ(Load(wallet), WALLET_LOAD_OK);
    EXPECT_EQ(wallet.mapWallet.size(), 9u);
    for (const auto& [hash, wtx] : wallet.mapWallet) EXPECT_TRUE(wtx.IsMarkedConflicted());
}

TEST_F(WalletDBTest, AccountingEntriesAreListedByAccount)
{
    CWalletDB db(FILE_NAME, "cr+");
    CAccountingEntry entry;
    entry.nOrderPos = 1;
    for (const char* account : {"", "", "home", "homes"}) {
        entry.strAccount = account;
        entry.nCreditDebit += 100;
        ASSERT_TRUE(db.WriteAccountingEntry_Backend(entry));
    }
    EXPECT_EQ(db.GetAccountCreditDebit(""), 300);
    EXPECT_EQ(db.GetAccountCreditDebit("home"), 300);
    EXPECT_EQ(db.GetAccountCreditDebit("ho"), 0);
    EXPECT_EQ(db.GetAccountCreditDebit("*"), 1000);

    entry.strComment.assign(70000, 'x');
    EXPECT_FALSE(db.WriteAccountingEntry_Backend(entry));
    nAccountingEntrySeq = 0;
    CWallet wallet(FILE_NAME);
    EXPECT_EQ(db.LoadWallet(&wallet), WALLET_LOAD_OK);
    EXPECT_GE(nAccountingEntrySeq, 4u);
}

TEST_F(WalletDBTest, ZappingTakesAllTransactionsOut)
{
    CWalletDB db(FILE_NAME, "cr+");
    CWallet wallet(FILE_NAME);
    std::vector<CWalletTx> taken;
    EXPECT_EQ(db.ZapWalletTx(&wallet, taken), WALLET_LOAD_OK);
    EXPECT_TRUE(taken.empty());
    for (int i = 0; i < 3; ++i) db.WriteTx(Payment(i).GetHash(), Payment(i));
    db.Write(std::pair(std::string("tx"), uint256S("ab")), std::string("damaged"));
    db.WriteName("x", "y");
    CBlockLocator best;
    best.vHave.push_back(uint256S("ab"));
    db.WriteBestBlock(best);
    EXPECT_EQ(db.ZapWalletTx(&wallet, taken), WALLET_LOAD_OK);
    EXPECT_TRUE(db.ReadBestBlock(best));
    EXPECT_TRUE(best.IsNull());  // if the scan for them never ends, the next start makes up for it
    EXPECT_EQ(taken.size(), 3u);
    EXPECT_EQ(db.LoadWallet(&wallet), WALLET_LOAD_NONCRITICAL_ERROR);
    EXPECT_TRUE(wallet.mapWallet.empty());
    EXPECT_EQ(wallet.addressBook.size(), 1u);
    EXPECT_EQ(db.ReadTxsAside().size(), 3u);
    db.WriteMinVersion(CLIENT_VERSION + 1);
    EXPECT_EQ(db.ZapWalletTx(&wallet, taken), WALLET_LOAD_TOO_NEW);
}

class RecoverTest : public WalletDBTest
{
protected:
    RecoverTest()
    {
        CWalletDB db(FILE_NAME, "cr+");
        // The keys decide what stands on which page. With these, encrypting leaves a half
        // overwritten record in the free space.
        std::mt19937 random(111);
        for (CKey& key : keys) {
            std::vector<unsigned char> secret(32);
            std::ranges::generate(secret, std::ref(random));
            key.Set(secret.begin(), secret.end(), true);
            db.WriteKey(key.GetPubKey(), key.GetPrivKey(), CKeyMetadata(5));
            db.WritePool(1 + &key - keys, CKeyPool(key.GetPubKey(), false));
        }
        db.WriteTx(Payment(1, 5, 1).GetHash(), Payment(1, 5, 1));
        CBlockLocator best;
        best.vHave.push_back(uint256S("ab"));
        db.WriteBestBlock(best);
    }

    // How many of the keys a wallet of the file has.
    int KeysLeft()
    {
        wallet = std::make_unique<CWallet>(FILE_NAME);
        EXPECT_EQ(Load(*wallet), WALLET_LOAD_OK);
        int left = 0;
        for (const CKey& key : keys) left += wallet->HaveKey(key.GetPubKey().GetID());
        return left;
    }

    // Puts a new wallet with a seed and a few keys in the place of the file.
    static std::unique_ptr<CWallet> MakeHDWallet()
    {
        CWallet::Flush(true);
        std::filesystem::remove(GetDataDir() / FILE_NAME);
        auto made = std::make_unique<CWallet>(FILE_NAME);
        Load(*made);
        made->GenerateNewHDChain();
        EXPECT_TRUE(made->TopUpKeyPool(3));
        return made;
    }

    static void Damage(int offset, const std::string& bytes)
    {
        CWallet::Flush(true);
        std::fstream file(GetDataDir() / FILE_NAME,
                          std::ios::binary | std::ios::in | std::ios::out);
        file.seekp(offset);
        file << bytes;
    }

    static int FilesSetAside()
    {
        int found = 0;
        for (const auto& entry : std::filesystem::directory_iterator(GetDataDir())) {
            const std::string name = entry.path().filename();
            found += name.starts_with("wallet.") && name.ends_with(".bak");
        }
        return found;
    }

    CKey keys[100];
    std::unique_ptr<CWallet> wallet;
};

TEST_F(RecoverTest, ADamagedFileIsReplacedAtTheStart)
{
    Damage(5 * 4096, std::string(4096, '\x5a'));
    std::string warning, error;
    CWallet::Verify(FILE_NAME, warning, error);
    EXPECT_THAT(warning, HasSubstr("data salvaged"));
    EXPECT_EQ(error, "");
    EXPECT_EQ(FilesSetAside(), 1);
    const int left = KeysLeft();
    EXPECT_GE(left, 80);
    EXPECT_GE(wallet->keyPool.External().size(), 80u);
    CBlockLocator best;
    EXPECT_FALSE(CWalletDB(FILE_NAME).ReadBestBlock(best));  // a scan finds what is lost
}

TEST_F(RecoverTest, TheFirstPageIsNotMissed)
{
    const std::string damages[] = {std::string(4096, '\x5a'), std::string(4096, '\xff'),
                                   std::string(100, '\x5a')};
    for (const std::string& damage : damages) {
        Damage(0, damage);
        std::string warning, error;
        CWallet::Verify(FILE_NAME, warning, error);
        EXPECT_THAT(warning, HasSubstr("data salvaged"));
        EXPECT_EQ(error, "");
        EXPECT_EQ(KeysLeft(), 100);
    }
}

TEST_F(RecoverTest, TheKeysOfASalvagedSeedMayBeOld)
{
    MakeHDWallet();
    CWallet::Flush(false);
    ASSERT_TRUE(CWalletDB::Recover(bitdb, FILE_NAME, true));
    CWallet salvaged(FILE_NAME);
    ASSERT_EQ(Load(salvaged), WALLET_LOAD_OK);
    ASSERT_TRUE(salvaged.TopUpKeyPool(3));
    EXPECT_EQ(salvaged.mapHdPubKeys.size(), 12u);
    EXPECT_EQ(salvaged.nTimeFirstKey, 1);
}

// Its keys all follow from one record.
TEST_F(RecoverTest, AMissingSeedIsNotPassedOver)
{
    for (const bool fUnreadable : {false, true}) {
        SCOPED_TRACE(fUnreadable);
        {
            const std::unique_ptr<CWallet> made = MakeHDWallet();
            CKey imported = NewKey();
            made->AddKey(imported);
            CWalletDB file(FILE_NAME);
            const std::string name = "hdchain";
            ASSERT_TRUE(fUnreadable ? file.Write(name, 'x') : file.Erase(name));
        }
        CWallet::Flush(false);
        {
            CWallet incomplete(FILE_NAME);
            EXPECT_EQ(Load(incomplete), WALLET_LOAD_CORRUPT);
        }
        // The user settles for the rest.
        CWallet::Flush(false);
        ASSERT_TRUE(CWalletDB::Recover(bitdb, FILE_NAME, true));
        CWallet rest(FILE_NAME);
        ASSERT_EQ(Load(rest), WALLET_LOAD_OK);
        std::set<CKeyID> ids;
        rest.GetKeys(ids);
        EXPECT_EQ(ids.size(), 1u);
    }
}

TEST_F(RecoverTest, AHopelessFileStaysWhereItIs)
{
    const std::filesystem::path file = GetDataDir() / FILE_NAME;
    CWallet::Flush(true);
    const std::string junk(100000, '\x5a');
    std::ofstream(file, std::ios::binary) << junk;
    for (int start = 0; start < 2; ++start) {
        std::string warning, error;
        CWallet::Verify(FILE_NAME, warning, error);
        EXPECT_EQ(error, "wallet.dat corrupt, salvage failed");
        EXPECT_EQ(std::filesystem::file_size(file), junk.size());
        EXPECT_FALSE(CWalletDB::Recover(bitdb, "missing.dat", true));
    }
}

TEST_F(RecoverTest, OnlyKeysAreKeptOnDemand)
{
    CWallet::Flush(true);
    SetArg("-salvagewallet", "1");
    for (int start = 0; start < 2; ++start) {  // in the same second
        std::string warning, error;
        CWallet::Verify(FILE_NAME, warning, error);
        EXPECT_EQ(warning + error, "");
    }
    EraseArg("-salvagewallet");
    EXPECT_EQ(FilesSetAside(), 2);
    {
        CWalletDB db(FILE_NAME);
        for (const CKey& key : keys) {
            EXPECT_TRUE(db.Exists(std::pair(std::string("key"), key.GetPubKey())));
            EXPECT_FALSE(db.Exists(std::pair(std::string("keymeta"), key.GetPubKey())));
        }
    }
    EXPECT_EQ(KeysLeft(), 100);
    EXPECT_TRUE(wallet->mapWallet.empty());
    EXPECT_TRUE(wallet->keyPool.External().empty());
}

TEST_F(RecoverTest, AnUnfinishedCopyIsNotPassedOver)
{
    CWallet::Flush(true);
    const std::filesystem::path file = GetDataDir() / FILE_NAME;
    std::filesystem::rename(file, file.string() + ".rewrite");
    std::string warning, error;
    CWallet::Verify(FILE_NAME, warning, error);
    EXPECT_THAT(error, HasSubstr("there is an unfinished copy of it"));
}

// The pages still hold keys from before the encryption, and an old master key.
TEST_F(RecoverTest, LeftoversDoNotComeBack)
{
    CMasterKey masterKey;
    masterKey.vchSalt.assign(8, 1);
    {
        CWalletDB db(FILE_NAME);
        db.WriteMasterKey(1, masterKey);
        masterKey.vchSalt.assign(8, 2);
        db.WriteMasterKey(1, masterKey);
        for (const CKey& key : keys) {
            db.WriteCryptedKey(key.GetPubKey(), std::vector<unsigned char>(48), CKeyMetadata(5));
        }
    }
    Damage(7 * 4096, std::string(4096, '\x5a'));
    std::string warning, error;
    CWallet::Verify(FILE_NAME, warning, error);
    EXPECT_THAT(warning, HasSubstr("data salvaged"));
    EXPECT_GE(KeysLeft(), 60);
    EXPECT_TRUE(wallet->IsCrypted());
    EXPECT_EQ(wallet->mapMasterKeys.at(1).vchSalt, masterKey.vchSalt);
}

}  // namespace
