#include "rpc/commands/wallet/dumpformat.h"

#include "chain/chain.h"
#include "keys/address.h"
#include "rpc/util.h"
#include "support/fulldisk.h"
#include "util/paths.h"
#include "util/time.h"
#include "validation/disk/blockfiles.h"
#include "wallet/balances.h"
#include "wallet/storage/walletdb.h"
#include "wallet_commands.h"

#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <sstream>

namespace fs = std::filesystem;

namespace
{
class DumpTest : public WalletCommandTest
{
protected:
    DumpTest() { key.MakeNewKey(true); }
    static std::string Path(const std::string& name) { return (GetDataDir() / name).string(); }
    static std::string File(const std::string& name) { return '"' + Path(name) + '"'; }
    static std::string Content(const std::string& name)
    {
        std::ostringstream text;
        text << std::ifstream(Path(name)).rdbuf();
        return text.str();
    }
    static void Write(const std::string& name, const std::string& text)
    {
        std::ofstream(Path(name)) << text;
    }
    static std::string Secret(const CKey& key) { return CQuenarySecret(key).ToString(); }
    static CKeyID Id(const CKey& key) { return key.GetPubKey().GetID(); }

    // Another wallet in the place of this one, or the same after a restart.
    void Replace(const std::string& name = "other.dat")
    {
        pwalletMain = nullptr;
        UnregisterValidationInterface(wallet.get());
        wallet = std::make_unique<CWallet>(name);
        bool firstRun;
        ASSERT_EQ(wallet->LoadWallet(firstRun), WALLET_LOAD_OK);
        RegisterValidationInterface(wallet.get());
        pwalletMain = wallet.get();
    }

    CKey key;
};
}  // namespace

TEST(WalletDumpTest, LabelsSurvive)
{
    EXPECT_EQ(EncodeDumpLabel("my label 5%"), "my%20label%205%25");
    EXPECT_EQ(EncodeDumpLabel("\xc3\xa4"), "%c3%a4");
    std::string all;
    for (int c = 0; c < 256; ++c) all += static_cast<char>(c);
    EXPECT_EQ(DecodeDumpString(EncodeDumpLabel(all)), all);
    EXPECT_EQ(DecodeDumpString("abc%4"), "abc%4");
    EXPECT_EQ(DecodeDumpString("%41%62"), "Ab");
}

TEST(WalletDumpTest, Times)
{
    EXPECT_EQ(EncodeDumpTime(1525167000), "2018-05-01T09:30:00Z");
    EXPECT_EQ(DecodeDumpTime("2018-05-01T09:30:00Z"), 1525167000);
    for (const char* text : {"", "yesterday", "2018-05-01", "0001-01-01T00:00:00Z"}) {
        EXPECT_EQ(DecodeDumpTime(text), 0) << text;
    }
}

TEST_F(DumpTest, LinesOfKeys)
{
    const std::string time = " 2018-05-01T09:30:00Z";
    const std::pair<std::string, std::optional<std::string>> cases[] = {
        {time, ""},
        {time + " label=my%20label # addr=x label=y", "my label"},
        {time + " reserve=1", std::nullopt},
        {time + " change=1 label=x", "x"},
        {time + " label=x change=1", std::nullopt},
    };
    for (const auto& [rest, label] : cases) {
        const auto imported = ParseDumpLine(Secret(key) + rest);
        ASSERT_TRUE(imported) << rest;
        EXPECT_EQ(imported->key, key);
        EXPECT_EQ(imported->nCreateTime, 1525167000);
        EXPECT_EQ(imported->label, label) << rest;
    }
    EXPECT_EQ(ParseDumpLine(Secret(key) + " " + time)->nCreateTime, 0);
    for (const std::string& line :
         {"#" + Secret(key) + time, Secret(key), "x" + time, std::string(), std::string(" ")}) {
        EXPECT_FALSE(ParseDumpLine(line)) << line;
    }
}

TEST_F(DumpTest, AllKeysMoveToAnotherWallet)
{
    const std::string own = NewAddress("my label");
    MineFor(own);
    const std::string balance = Call("getbalance");
    ASSERT_EQ(Call("dumpwallet", File("dump")), "null");
    EXPECT_EQ(fs::status(Path("dump")).permissions(),
              fs::perms::owner_read | fs::perms::owner_write);
    const std::string text = Content("dump");
    EXPECT_THAT(text, testing::StartsWith("# Wallet dump created by Kova Core v"));
    EXPECT_THAT(text, testing::EndsWith("\n\n# End of dump\n"));
    EXPECT_THAT(text, testing::HasSubstr(" label=my%20label # addr=" + own + "\n"));
    EXPECT_THAT(text, testing::HasSubstr(" reserve=1 # addr="));
    std::set<CKeyID> keys;
    wallet->GetKeys(keys);

    Replace();
    ASSERT_EQ(Call("importwallet", File("dump")), "null");
    EXPECT_EQ(Call("getbalance"), balance);
    EXPECT_EQ(Call("getaccount", '"' + own + '"'), "\"my label\"");
    EXPECT_EQ(wallet->addressBook.size(), 1u);
    for (const CKeyID& id : keys) EXPECT_TRUE(wallet->HaveKey(id));
}

TEST_F(DumpTest, AnHDWalletShowsItsSeed)
{
    EXPECT_EQ(Call("dumphdinfo"), "null");
    SetArg("-mnemonic",
           "abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon "
           "abandon about");
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->NewKeyPool());
    const UniValue info = Run("dumphdinfo");
    EXPECT_EQ(Keys(info), "hdseed mnemonic mnemonicpassphrase ");
    EXPECT_THAT(Member(info, "mnemonic"), testing::EndsWith("abandon about"));

    ASSERT_EQ(Call("dumpwallet", File("dump")), "null");
    const std::string text = Content("dump");
    for (const std::string& part :
         {"\n# mnemonic: " + Member(info, "mnemonic") + "\n# mnemonic passphrase: \n\n",
          "# HD seed: " + Member(info, "hdseed") + "\n\n# extended private masterkey: tprv",
          std::string("\n# extended public masterkey: tpub"),
          std::string("\n\n# external chain counter: 3\n# internal chain counter: 3\n\n"),
          std::string(" hdkeypath=m/44'/1'/0'/1/2\n")}) {
        EXPECT_THAT(text, testing::HasSubstr(part));
    }
    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    for (const char* method : {"dumphdinfo", "dumpwallet", "dumpprivkey", "importwallet"}) {
        const std::string params = method == std::string("dumphdinfo") ? "" : File("second");
        EXPECT_THAT(Call(method, params), testing::StartsWith("-13 ")) << method;
    }
    EXPECT_FALSE(fs::exists(Path("second")));
}

// The words bring back the first keys, the file also the later ones: these are no gap in the chain.
TEST_F(DumpTest, AnHDWalletThatReadItsOwnDump)
{
    const auto fromWords = [this] {
        SetArg("-mnemonic",
               "abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon "
               "abandon about");
        wallet->GenerateNewHDChain();
        ASSERT_TRUE(wallet->NewKeyPool());
    };
    fromWords();
    for (int i = 0; i < 5; ++i) NewAddress("used");
    ASSERT_EQ(Call("dumpwallet", File("dump")), "null");

    Replace();
    fromWords();
    ASSERT_EQ(Call("importwallet", File("dump")), "null");
    for (int i = 0; i < 15; ++i) NewAddress();
    wallet->SetBestChain(chainActive.GetLocator());
    const size_t keys = wallet->mapHdPubKeys.size();
    CWallet copy("other.dat");
    bool firstRun;
    ASSERT_EQ(copy.LoadWallet(firstRun), WALLET_LOAD_OK);
    EXPECT_EQ(copy.mapHdPubKeys.size(), keys);
    CBlockLocator locator;
    ASSERT_TRUE(CWalletDB("other.dat").ReadBestBlock(locator));
    EXPECT_FALSE(locator.IsNull());
}

TEST_F(DumpTest, WhatIsKnownAlreadyCounts)
{
    MineFor(NewAddress());
    const std::string address = CQuenaryAddress(Id(key)).ToString();
    const CAmount before = GetBalance(*wallet);
    ASSERT_EQ(Call("sendtoaddress", '"' + address + "\", 5").size(), 66u);
    EXPECT_LT(GetBalance(*wallet), before - 5 * COIN);
    Write("dump", Secret(key) + " " + EncodeDumpTime(GetTime()) + " label=x\n");
    ASSERT_EQ(Call("importwallet", File("dump")), "null");
    EXPECT_GT(GetBalance(*wallet), before - 5 * COIN);
}

TEST_F(DumpTest, WhatWasNotImportedIsNoSuccess)
{
    MineFor(CQuenaryAddress(Id(key)).ToString());
    const std::string line = Secret(key) + " 0 change=1\n";
    const std::string start = "# Wallet dump created by Kova Core\n", end = "\n# End of dump\n";
    const std::string none = "-4 The file has no key that can be read";
    const std::string damaged =
        "-4 The file is damaged. The wallet has the 1 keys that could be read, but others may be "
        "missing.";
    const std::pair<std::string, std::string> cases[] = {
        {"", none},
        {start + end, none},
        {"x" + line, none},
        {start + line, damaged + " The last line is missing."},
        {start + line + Secret(key).substr(0, 20),
         damaged + " 1 entries are neither comments nor keys. The last line is missing."},
        {start + line + "x\n\n#\n" + Secret(key) + end,
         damaged + " 2 entries are neither comments nor keys."},
        {start + "\r\n" + line + "\r\n# End of dump", "null"},
        {line, "null"},  // written by hand
    };
    for (const auto& [text, answer] : cases) {
        Write("dump", text);
        EXPECT_EQ(Call("importwallet", File("dump")), answer) << text;
        EXPECT_EQ(GetBalance(*wallet) > 0, answer != none);  // the good keys have had their scan
    }
}

// The wallet is an old copy of the one that the dump comes from.
TEST_F(DumpTest, KeysThatWereInUseElsewhereLeaveThePool)
{
    ASSERT_TRUE(wallet->TopUpKeyPool(5));
    std::set<CKeyID> pool;
    wallet->keyPool.GetAllReserveKeys(pool);
    std::vector<std::string> addresses;
    std::string dump;
    for (const char* flag :
         {"label=customer", "change=1", "reserve=1", "label=other", "label=empty"}) {
        CKey pooled;
        ASSERT_TRUE(wallet->GetKey(*std::next(pool.begin(), addresses.size()), pooled));
        addresses.push_back(CQuenaryAddress(Id(pooled)).ToString());
        dump += Secret(pooled) + " 0 " + flag + "\n";
    }
    wallet->SetAddressBook(CQuenaryAddress(addresses[3]).Get(), "mine", "receive");
    wallet->SetAddressBook(CQuenaryAddress(addresses[4]).Get(), "", "receive");
    Write("dump", dump);
    ASSERT_EQ(Call("importwallet", File("dump")), "null");
    const auto label = [&](int i) {
        return wallet->addressBook.Find(CQuenaryAddress(addresses[i]).Get())->name;
    };
    EXPECT_EQ(label(0), "customer");
    EXPECT_EQ(label(3), "mine");
    EXPECT_EQ(label(4), "empty");
    std::set<std::string> given;
    for (int i = 0; i < 10; ++i) given.insert(NewAddress());
    for (int i = 0; i < 5; ++i) EXPECT_EQ(given.count(addresses[i]), i == 2) << i;
}

// Its clock ran fast when the keys were made.
TEST_F(DumpTest, DatesFromTheFutureHideNoPayment)
{
    MineFor(CQuenaryAddress(Id(key)).ToString());
    const int64_t later = chainActive.Tip()->GetBlockTime() + 10000;
    Write("dump", Secret(key) + " " + EncodeDumpTime(later) + " change=1\n");
    ASSERT_EQ(Call("importwallet", File("dump")), "null");
    EXPECT_GT(GetBalance(*wallet), 0);
}

TEST_F(DumpTest, ALostKeyKeepsNoOtherFromBeingSaved)
{
    const std::string lost = NewAddress(), kept = NewAddress();
    CPubKey pubkey;
    ASSERT_TRUE(wallet->GetPubKey(std::get<CKeyID>(CQuenaryAddress(lost).Get()), pubkey));
    ASSERT_TRUE(CWalletDB("wallet.dat").Erase(std::pair(std::string("key"), pubkey)));
    Replace("wallet.dat");
    EXPECT_THAT(Call("dumpwallet", File("dump")), testing::HasSubstr(lost));
    EXPECT_THAT(Content("dump"), testing::HasSubstr(kept));
    EXPECT_THAT(Content("dump"), testing::EndsWith("\n# End of dump\n"));
}

TEST_F(DumpTest, AKeyThatCannotBeStoredKeepsNoOtherOut)
{
    std::string dump;
    std::vector<CKey> keys(5);
    for (CKey& each : keys) {
        each.MakeNewKey(true);
        dump += Secret(each) + " 0 label=x\n";
    }
    const std::pair record(std::string("key"), keys[2].GetPubKey());
    ASSERT_TRUE(CWalletDB("wallet.dat").Write(record, 0));  // is never overwritten
    Write("dump", dump);
    EXPECT_EQ(Call("importwallet", File("dump")), "-4 Error adding some keys to wallet");
    for (const CKey& each : keys) EXPECT_EQ(wallet->HaveKey(Id(each)), !(each == keys[2]));
    ASSERT_TRUE(CWalletDB("wallet.dat").Erase(record));
}

TEST_F(DumpTest, NothingIsReplacedAndNoPartIsLeft)
{
    const std::string exists =
        "-8 Cannot open wallet dump file: a file of that name exists already";
    Write("notes", "mine");
    fs::create_symlink(Path("elsewhere"), Path("link"));
    for (const char* name : {"wallet.dat", "notes", "link"}) {
        EXPECT_EQ(Call("dumpwallet", File(name)), exists) << name;
    }
    EXPECT_EQ(Content("notes"), "mine");
    EXPECT_EQ(Call("dumpwallet", File("none/dump")), "-8 Cannot open wallet dump file");
    Write("cut", "");
    EXPECT_EQ(Call("dumpwallet", File("cut\\u0000.txt")), "-8 Cannot open wallet dump file");

    EXPECT_EQ(Call("dumpwallet", "\"/dev/full\""), exists);
    {
        const FullDisk full(100);
        EXPECT_EQ(Call("dumpwallet", File("dump")), "-4 The wallet dump file could not be written");
    }
    EXPECT_FALSE(fs::exists(Path("dump")));
}

TEST_F(DumpTest, ANewerDumpReplacesTheOlderOneOfTheSameWallet)
{
    Write("dump", "");
    ASSERT_EQ(Call("dumpwallet", File("dump")), "null");
    const std::string older = Content("dump");
    NewAddress("later");
    fs::create_symlink(Path("dump"), Path("link"));
    Write("dump.unfinished", "left by a kill");
    {
        const FullDisk full(100);
        EXPECT_EQ(Call("dumpwallet", File("dump")), "-4 The wallet dump file could not be written");
    }
    EXPECT_EQ(Content("dump"), older);
    EXPECT_EQ(Call("dumpwallet", File("link")), "null");
    EXPECT_THAT(Content("dump"), testing::HasSubstr(" label=later "));
    EXPECT_FALSE(fs::exists(Path("dump.unfinished")));
    Replace();
    EXPECT_THAT(Call("dumpwallet", File("dump")), testing::HasSubstr("exists already"));
}

// It may hold what was damaged since, the seed of the wallet that its keys come from, or what its
// owner has added.
TEST_F(DumpTest, ADumpWithSecretsThatTheWalletLacksStays)
{
    ASSERT_EQ(Call("dumpwallet", File("more")), "null");
    std::ofstream(Path("more"), std::ios::app) << Secret(key) + " 0 label=x\n";
    EXPECT_THAT(Call("dumpwallet", File("more")), testing::HasSubstr("exists already"));

    ASSERT_TRUE(wallet->AddKey(key));
    ASSERT_EQ(Call("dumpwallet", File("dump")), "null");
    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    ASSERT_TRUE(wallet->LoadCryptedKey(key.GetPubKey(), std::vector<unsigned char>(48, 7)));
    ASSERT_TRUE(wallet->Unlock("secret"));
    EXPECT_THAT(Call("dumpwallet", File("dump")), testing::HasSubstr("exists already"));

    Replace();
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->NewKeyPool());
    ASSERT_EQ(Call("dumpwallet", File("seed")), "null");
    Replace("third.dat");
    ASSERT_EQ(Call("importwallet", File("seed")), "null");
    EXPECT_THAT(Call("dumpwallet", File("seed")), testing::HasSubstr("exists already"));
}

// What a key's date says decides how far back its payments are looked for, also after a restart.
TEST_F(DumpTest, DatesAreKept)
{
    const int64_t made = GetTime() - 100000;
    Write("dump", Secret(key) + " " + EncodeDumpTime(made) + " change=1\n");
    ASSERT_EQ(Call("importwallet", File("dump")), "null");
    CKey ageless;
    ageless.MakeNewKey(true);
    CWallet copy("wallet.dat");
    bool firstRun;
    ASSERT_EQ(copy.LoadWallet(firstRun), WALLET_LOAD_OK);
    EXPECT_EQ(copy.mapKeyMetadata[Id(key)].nCreateTime, made);
    EXPECT_EQ(copy.nTimeFirstKey, made);

    Write("export.csv", "address,private_key\nx," + Secret(ageless));
    ASSERT_EQ(Call("importelectrumwallet", File("export.csv")), "null");
    CWallet second("wallet.dat");
    ASSERT_EQ(second.LoadWallet(firstRun), WALLET_LOAD_OK);
    EXPECT_EQ(second.nTimeFirstKey, 1);
}

TEST_F(DumpTest, FilesThatAreNoDumps)
{
    const std::string failure = "-8 Cannot open wallet dump file";
    EXPECT_EQ(Call("importwallet", File("none")), failure);
    EXPECT_EQ(Call("importwallet", File("")), failure);
    EXPECT_EQ(Call("importwallet", "\"/dev/zero\""), failure);
    ASSERT_EQ(mkfifo(Path("pipe").c_str(), 0600), 0);
    EXPECT_EQ(Call("importwallet", File("pipe")), failure);

    // A long line is no reason to lose its key, or those behind it.
    CKey second;
    second.MakeNewKey(false);
    Write("long", std::string(3 << 20, 'x') + "\n" + Secret(key) +
                      " 0 label=" + std::string(3 << 20, 'y') + "\n\n" + Secret(second) + " 0");
    EXPECT_THAT(Call("importwallet", File("long")), testing::StartsWith("-4 The file is damaged"));
    EXPECT_TRUE(wallet->HaveKey(Id(key)));
    EXPECT_TRUE(wallet->HaveKey(Id(second)));

    fPruneMode = true;
    EXPECT_EQ(Call("importwallet", File("long")),
              "-4 Importing wallets is disabled in pruned mode");
    fPruneMode = false;
}

TEST_F(DumpTest, SingleKeys)
{
    const std::string script = CQuenaryAddress(CScriptID(chain.script)).ToString();
    const std::string strange = StrangeAddress();
    EXPECT_EQ(Call("dumpprivkey", "\"x\""), "-5 Invalid Kova address");
    EXPECT_EQ(Call("dumpprivkey", '"' + script + '"'), "-3 Address does not refer to a key");
    EXPECT_EQ(Call("dumpprivkey", '"' + strange + '"'),
              "-4 Private key for address " + strange + " is not known");
}

TEST_F(DumpTest, ExportsOfAnotherProgram)
{
    CKey second;
    second.MakeNewKey(true);
    MineFor(CQuenaryAddress(Id(key)).ToString());
    const std::string coin = ValueFromAmount(chain.Coinbase(1).vout[0].nValue).getValStr();
    Write("keys.csv", "address,private_key\r\na," + Secret(key) + ",more\r\n");
    Write("keys.json", "{\"a\": 5, \"b\": {}, \"c\": \"" + Secret(second) + "\", \"d\": \"x\"}");
    Write("none.json", "{}");
    Write("empty.csv", "address,private_key\nonly\na,\n");
    Write("empty.json", "");
    Write("list.json", "[\"" + Secret(second) + "\"]");
    const std::string unparsed = "-3 Cannot parse Electrum wallet export file";
    const CallCase cases[] = {
        {"importelectrumwallet", "\"keys\"", "-8 File has no extension, should be .json or .csv"},
        {"importelectrumwallet", File("keys.CSV"),
         "-8 File has wrong extension, should be .json or .csv"},
        {"importelectrumwallet", File("none.json"), "-4 The file has no key that can be read"},
        {"importelectrumwallet", File("empty.csv"), "-4 The file has no key that can be read"},
        {"importelectrumwallet", File("none.csv"), "-8 Cannot open Electrum wallet export file"},
        {"importelectrumwallet", File("list.json"), unparsed},
        {"importelectrumwallet", File("empty.json"), unparsed},
        {"importelectrumwallet", File("keys.json") + ", \"1\"",
         "-1 JSON value is not an integer as expected"},
        {"importelectrumwallet", File("keys.json") + ", -1", "-8 Block height out of range"},
    };
    for (const CallCase& c : cases) EXPECT_EQ(Call(c.method, c.params), c.answer) << c.params;
    EXPECT_FALSE(wallet->HaveKey(Id(second)));

    EXPECT_EQ(Call("importelectrumwallet", File("keys.csv")), "null");
    EXPECT_EQ(Call("getbalance"), coin);
    EXPECT_THAT(Call("importelectrumwallet", File("keys.json") + ", 99999"),
                testing::EndsWith(" 3 entries are neither comments nor keys."));
    EXPECT_TRUE(wallet->HaveKey(Id(second)));
}
