#include "keys/message_signer.h"
#include "util/strencodings.h"
#include "wallet_commands.h"

TEST_F(WalletCommandTest, AddressesBelongToAccounts)
{
    const std::string savings = NewAddress("savings");
    const std::string plain = NewAddress();
    EXPECT_NE(savings, plain);
    EXPECT_EQ(Call("getaccount", '"' + savings + '"'), "\"savings\"");
    EXPECT_EQ(Call("getaccount", '"' + plain + '"'), "\"\"");
    EXPECT_EQ(Call("getaccount", '"' + StrangeAddress() + '"'), "\"\"");
    EXPECT_EQ(Call("getaddressesbyaccount", "\"savings\""), "[\"" + savings + "\"]");
    EXPECT_EQ(Call("getaddressesbyaccount", "\"none\""), "[]");

    EXPECT_EQ(Call("setaccount", '"' + savings + "\", \"travel\""), "null");
    EXPECT_EQ(Call("getaccount", '"' + savings + '"'), "\"travel\"");
    EXPECT_EQ(Call("setaccount", '"' + savings + '"'), "null");
    EXPECT_EQ(Call("getaccount", '"' + savings + '"'), "\"\"");

    const std::string change = Run("getrawchangeaddress", "\"ignored\"").get_str();
    EXPECT_NE(IsMine(*wallet, ScriptOf(change)), MINE_NO);
    EXPECT_EQ(wallet->mapAddressBook.count(CQuenaryAddress(change).Get()), 0u);
}

TEST_F(WalletCommandTest, AccountsShowOneAddressUntilItIsPaid)
{
    const std::string first = Run("getaccountaddress", "\"shop\"").get_str();
    EXPECT_EQ(Run("getaccountaddress", "\"shop\"").get_str(), first);
    MineFor(first);
    const std::string second = Run("getaccountaddress", "\"shop\"").get_str();
    EXPECT_NE(second, first);

    // Given to another account, it leaves the old one with a new address.
    Run("setaccount", '"' + second + "\", \"other\"");
    EXPECT_NE(Run("getaccountaddress", "\"shop\"").get_str(), second);
    EXPECT_EQ(Call("getaddressesbyaccount", "\"other\""), "[\"" + second + "\"]");
}

TEST_F(WalletCommandTest, RefuseWrongAddressesAndAccounts)
{
    const std::string own = '"' + NewAddress() + '"';
    const std::string strange = '"' + StrangeAddress() + '"';
    const std::string script = '"' + CQuenaryAddress(CScriptID(chain.script)).ToString() + '"';
    const CallCase cases[] = {
        {"getnewaddress", "\"*\"", "-11 Invalid account name"},
        {"getnewaddress", "5", "-1 JSON value is not a string as expected"},
        {"getaccountaddress", "\"*\"", "-11 Invalid account name"},
        {"getaddressesbyaccount", "\"*\"", "-11 Invalid account name"},
        {"setaccount", own + ", \"*\"", "-11 Invalid account name"},
        {"setaccount", "\"nonsense\"", "-5 Invalid Kova address"},
        {"setaccount", strange, "-1 setaccount can only be used with own address"},
        {"getaccount", "\"nonsense\"", "-5 Invalid Kova address"},
        {"signmessage", "\"nonsense\", \"hello\"", "-3 Invalid address"},
        {"signmessage", script + ", \"hello\"", "-3 Address does not refer to key"},
        {"signmessage", strange + ", \"hello\"", "-4 Private key not available"},
    };
    for (const CallCase& c : cases) {
        EXPECT_EQ(Call(c.method, c.params), c.answer) << c.method << " " << c.params;
    }
    wallet->AddWatchOnly(chain.script);
    EXPECT_EQ(Call("setaccount", strange + ", \"watched\""), "null");
    EXPECT_EQ(Call("signmessage", strange + ", \"hello\""), "-4 Private key not available");
}

TEST_F(WalletCommandTest, SignMessages)
{
    const std::string address = NewAddress();
    const std::string signature =
        Run("signmessage", '"' + address + "\", \"h\xc3\xa9llo\"").get_str();
    CKeyID id;
    ASSERT_TRUE(CQuenaryAddress(address).GetKeyID(id));
    std::string error;
    EXPECT_TRUE(
        CMessageSigner::VerifyMessage(id, DecodeBase64(signature.c_str()), "h\xc3\xa9llo", error));
}

TEST_F(WalletCommandTest, LockedWalletsGiveTheKeysThatTheyHave)
{
    const std::string address = NewAddress();
    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    const std::string params = '"' + address + "\", \"hello\"";
    const std::string locked =
        "-13 Error: Please enter the wallet passphrase with walletpassphrase first.";
    EXPECT_EQ(Call("signmessage", params), locked);
    EXPECT_EQ(Call("keypoolrefill", "5"), locked);
    EXPECT_EQ(Call("keypoolrefill", "-1"), "-8 Invalid parameter, expected valid size.");

    const std::string empty = "-12 Error: Keypool ran out, please call keypoolrefill first";
    while (wallet->KeypoolCountExternalKeys() > 0) NewAddress();
    for (const char* method : {"getnewaddress", "getrawchangeaddress"}) {
        EXPECT_EQ(Call(method), empty);
    }
    EXPECT_EQ(Call("getaccountaddress", "\"new\""), empty);

    // Unlocked for mixing only, it makes keys but signs nothing.
    ASSERT_TRUE(wallet->Unlock("secret", true));
    NewAddress();
    EXPECT_EQ(Call("signmessage", params), locked);
    ASSERT_TRUE(wallet->Unlock("secret"));
    EXPECT_EQ(Run("signmessage", params).get_str().size(), 88u);
}

TEST_F(WalletCommandTest, AddressesThatCannotBeStoredAreNotGivenOut)
{
    const std::string file = std::exchange(wallet->strWalletFile, "missing.dat");
    const std::string answer = Call("getnewaddress", "\"shop\"");
    wallet->strWalletFile = file;
    EXPECT_EQ(answer[0], '-') << answer;
}

TEST_F(WalletCommandTest, GroupAddressesOfOneOwner)
{
    const std::string first = NewAddress("first");
    const std::string second = NewAddress();
    const std::string third = NewAddress();
    MineFor(first);
    MineFor(second);
    MineFor(third);
    EXPECT_EQ(Run("listaddressgroupings").size(), 3u);

    // Spending two of them together shows that they have one owner.
    const std::string balance = Run("getbalance").getValStr();
    const UniValue txid =
        Run("sendtoaddress", '"' + StrangeAddress() + "\", " + balance + ", \"\", \"\", true");
    chain.Mine(1, {*wallet->GetWalletTx(uint256S(txid.get_str()))});
    const UniValue groups = Run("listaddressgroupings");
    ASSERT_EQ(groups.size(), 1u);
    ASSERT_EQ(groups[0].size(), 3u);
    for (const UniValue& address : groups[0].getValues()) {
        EXPECT_EQ(address[1].getValStr(), "0.00000000");
        EXPECT_EQ(address.size(), 3u);
    }
}
