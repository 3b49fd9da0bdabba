#include "chain/chain.h"
#include "keys/address.h"
#include "rpc/util.h"
#include "util/strencodings.h"
#include "validation/disk/blockfiles.h"
#include "wallet/balances.h"
#include "wallet/storage/walletdb.h"
#include "wallet_commands.h"

#include <utility>

namespace
{
class ImportTest : public WalletCommandTest
{
protected:
    ImportTest()
    {
        key.MakeNewKey(true);
        address = CQuenaryAddress(key.GetPubKey().GetID()).ToString();
        secret = CQuenarySecret(key).ToString();
        pubkey = HexStr(key.GetPubKey());
    }
    static std::string Quoted(const std::string& text) { return '"' + text + '"'; }
    std::string Label() const { return Call("getaccount", Quoted(address)); }
    // The block that the next start would scan from.
    static int KnownHeight()
    {
        CBlockLocator locator;
        EXPECT_TRUE(CWalletDB("wallet.dat").ReadBestBlock(locator));
        return FindForkInGlobalIndex(chainActive, locator)->nHeight;
    }

    CKey key;
    std::string address;
    std::string secret;
    std::string pubkey;
};
}  // namespace

TEST_F(ImportTest, AKeyComesWithItsPayments)
{
    MineFor(address);
    const std::string coin = ValueFromAmount(chain.Coinbase(1).vout[0].nValue).getValStr();
    EXPECT_EQ(Call("getbalance"), "0.00000000");
    EXPECT_EQ(Call("importprivkey", Quoted(secret) + ", \"old\""), "null");
    EXPECT_EQ(Call("getbalance"), coin);
    EXPECT_EQ(Label(), Quoted("old"));
    EXPECT_EQ(Call("dumpprivkey", Quoted(address)), Quoted(secret));

    // One that is there gets the label, and nothing else happens. Without one it keeps its own.
    for (const char* label : {"new", ""}) {
        EXPECT_EQ(Call("importprivkey", Quoted(secret) + ", " + Quoted(label) + ", false"), "null");
        EXPECT_EQ(Label(), Quoted("new"));
    }
    EXPECT_EQ(Call("importaddress", Quoted(address)),
              "-4 The wallet already contains the private key for this address or script");
    EXPECT_EQ(Call("importpubkey", Quoted(pubkey)),
              "-4 The wallet already contains the private key for this address or script");
}

// Many keys are checked behind the user's back, and until then a damaged one passes for sound.
TEST_F(ImportTest, ADamagedKeyIsReplaced)
{
    const SecureString passphrase = "secret";
    ASSERT_TRUE(wallet->AddKey(key));
    ASSERT_TRUE(wallet->EncryptWallet(passphrase));
    ASSERT_TRUE(wallet->LoadCryptedKey(key.GetPubKey(), std::vector<unsigned char>(48, 7)));
    ASSERT_TRUE(wallet->Unlock(passphrase));
    EXPECT_EQ(Call("importprivkey", Quoted(secret) + ", \"\", false"), "null");
    wallet->CheckKeys();
    EXPECT_EQ(Call("dumpprivkey", Quoted(address)), Quoted(secret));
}

TEST_F(ImportTest, PaymentsCanBeLookedForLater)
{
    MineFor(address);
    EXPECT_EQ(Call("importprivkey", Quoted(secret) + ", \"\", false"), "null");
    EXPECT_EQ(GetBalance(*wallet), 0);
    EXPECT_EQ(Call("importprivkey", Quoted(secret)), "null");
    EXPECT_GT(GetBalance(*wallet), 0);
}

TEST_F(ImportTest, WatchWhatOthersSpend)
{
    MineFor(address);
    const std::string coin = ValueFromAmount(chain.Coinbase(1).vout[0].nValue).getValStr();
    EXPECT_EQ(Call("importaddress", Quoted(address) + ", \"a\", false"), "null");
    EXPECT_EQ(Call("getbalance", "\"*\", 1, false, true"), "0.00000000");
    EXPECT_EQ(Call("importpubkey", Quoted(pubkey) + ", \"b\""), "null");
    EXPECT_EQ(Call("getbalance", "\"*\", 1, false, true"), coin);
    EXPECT_EQ(Call("getbalance"), "0.00000000");
    EXPECT_EQ(Label(), Quoted("b"));
    EXPECT_TRUE(wallet->HaveWatchOnly(GetScriptForRawPubKey(key.GetPubKey())));

    EXPECT_EQ(Call("importaddress", Quoted(address) + ", \"\", false"), "null");
    EXPECT_EQ(Label(), Quoted("b"));

    EXPECT_EQ(Call("importprivkey", Quoted(secret) + ", \"\", false"), "null");
    EXPECT_EQ(Call("getbalance"), coin);
    EXPECT_EQ(Label(), Quoted("b"));
}

TEST_F(ImportTest, WatchScripts)
{
    const CScript script = GetScriptForRawPubKey(key.GetPubKey());
    const CScriptID id(script);
    EXPECT_EQ(Call("importaddress", Quoted(HexStr(script)) + ", \"a\""), "null");
    EXPECT_TRUE(wallet->HaveWatchOnly(script));
    EXPECT_FALSE(wallet->HaveCScript(id));
    EXPECT_FALSE(wallet->addressBook.Find(id));

    EXPECT_EQ(Call("importaddress", Quoted(HexStr(script)) + ", \"a\", true, true"), "null");
    EXPECT_TRUE(wallet->HaveCScript(id));
    EXPECT_TRUE(wallet->HaveWatchOnly(GetScriptForDestination(id)));
    EXPECT_EQ(wallet->addressBook.AccountOf(id), "a");
}

TEST_F(ImportTest, Refuse)
{
    const std::string hybrid = "04" + pubkey.substr(2);
    const CallCase cases[] = {
        {"importprivkey", "", "-1 importprivkey \"kovaprivkey\" ( \"label\" rescan )"},
        {"importprivkey", Quoted(address), "-5 Invalid private key encoding"},
        {"importprivkey", Quoted(secret) + ", 5", "-1 JSON value is not a string as expected"},
        {"importaddress", "\"\"", "-5 Invalid Kova address or script"},
        {"importaddress", "\"abc\"", "-5 Invalid Kova address or script"},
        {"importaddress", Quoted(address) + ", \"\", false, true",
         "-5 Cannot use the p2sh flag with an address - use a script instead"},
        {"importaddress", Quoted(std::string(1042, '0')) + ", \"\", false, true",
         "-4 Error adding p2sh redeemScript to wallet"},
        {"importpubkey", "\"x\"", "-5 Pubkey must be a hex string"},
        {"importpubkey", Quoted(hybrid), "-5 Pubkey is not a valid public key"},
    };
    for (const CallCase& c : cases) {
        EXPECT_EQ(Call(c.method, c.params), c.answer) << c.method << c.params;
    }
    EXPECT_FALSE(wallet->HaveWatchOnly(ScriptOf(address)));

    fPruneMode = true;
    for (const char* method : {"importprivkey", "importaddress", "importpubkey"}) {
        EXPECT_EQ(Call(method, "\"x\""), "-4 Rescan is disabled in pruned mode");
    }
    EXPECT_EQ(Call("importprivkey", Quoted(secret) + ", \"\", false"), "null");
    fPruneMode = false;

    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    EXPECT_THAT(Call("importprivkey", "5"), testing::StartsWith("-13 "));
}

// The next start goes on with a scan that has failed.
TEST_F(ImportTest, AScanThatBreaksOffIsMadeUpFor)
{
    MineFor(address);
    wallet->SetBestChain(chainActive.GetLocator());
    CBlockIndex* damaged = chainActive[30];
    const unsigned int position = std::exchange(damaged->nBlockFilePos, 1);
    int duringScan = -1;
    const boost::signals2::scoped_connection progress =
        wallet->ShowProgress.connect([&](const std::string&, int percent) {
            if (percent == 0) duringScan = KnownHeight();
        });
    EXPECT_THAT(Call("importprivkey", Quoted(secret)),
                testing::StartsWith("-4 A block cannot be read"));
    damaged->nBlockFilePos = position;
    EXPECT_EQ(duringScan, 0);
    EXPECT_EQ(KnownHeight(), 29);
    wallet->SetBestChain(chainActive.GetLocator());
    EXPECT_EQ(KnownHeight(), 29);
}

// Nothing of the key is left that would keep a second attempt from working.
TEST_F(ImportTest, AKeyThatCannotBeStored)
{
    ASSERT_EQ(Call("importaddress", Quoted(address)), "null");
    const std::pair record(std::string("key"), key.GetPubKey());
    ASSERT_TRUE(CWalletDB("wallet.dat").Write(record, 0));  // is never overwritten
    EXPECT_EQ(Call("importprivkey", Quoted(secret)), "-4 Error adding key to wallet");
    EXPECT_FALSE(wallet->HaveKey(key.GetPubKey().GetID()));
    EXPECT_TRUE(wallet->HaveWatchOnly(ScriptOf(address)));

    ASSERT_TRUE(CWalletDB("wallet.dat").Erase(record));
    EXPECT_EQ(Call("importprivkey", Quoted(secret)), "null");
    EXPECT_TRUE(wallet->HaveKey(key.GetPubKey().GetID()));
}

TEST_F(ImportTest, AnEncryptedWalletKeepsTheKeyEncrypted)
{
    ASSERT_TRUE(wallet->NewKeyPool());
    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    ASSERT_TRUE(wallet->Unlock("secret"));
    ASSERT_EQ(Call("importprivkey", Quoted(secret)), "null");
    CWallet copy("wallet.dat");
    bool firstRun;
    ASSERT_EQ(copy.LoadWallet(firstRun), WALLET_LOAD_OK);
    CKey found;
    EXPECT_FALSE(copy.GetKey(key.GetPubKey().GetID(), found));
    ASSERT_TRUE(copy.Unlock("secret"));
    ASSERT_TRUE(copy.GetKey(key.GetPubKey().GetID(), found));
    EXPECT_EQ(found, key);
}
