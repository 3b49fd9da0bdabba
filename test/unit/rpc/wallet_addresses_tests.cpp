#include "keys/message_signer.h"
#include "masternode/broadcast.h"
#include "masternode/verification.h"
#include "messages/mixingbroadcast.h"
#include "mixwell/records.h"
#include "net/netbase.h"
#include "quicklock/records.h"
#include "util/random.h"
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
    EXPECT_FALSE(wallet->addressBook.Find(CQuenaryAddress(change).Get()));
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

// Every record that peers read by the signature of a text. Any of them may come from a stranger.
static std::vector<std::string> NetworkTexts(const CKey& key)
{
    constexpr int64_t NOW = 1'700'000'000;
    const COutPoint outpoint(GetRandHash(), 1);
    const CPubKey pubKey = key.GetPubKey();
    std::vector<std::string> texts;

    CMasternodeVerification verification;
    verification.vinMasternode1 = verification.vinMasternode2 = CTxIn(outpoint);
    for (const char* address :
         {"8.8.8.8:1", "[2a00:1450::1]:65535", "aaaaaaaaaaaaaaaa.onion:8233"}) {
        CService service;
        EXPECT_TRUE(Lookup(address, service, 0, false)) << address;
        CMasternodeBroadcast announcement(service, outpoint, pubKey, pubKey, PROTOCOL_VERSION);
        announcement.sigTime = NOW;
        texts.push_back(announcement.GetSignedText());
        verification.addr = service;
        texts.push_back(verification.GetReplyText(service, GetRandHash()));
        texts.push_back(verification.GetBroadcastText(GetRandHash()));
    }

    CMasternodePing ping;
    ping.vin = CTxIn(outpoint);
    ping.blockHash = GetRandHash();
    ping.sigTime = NOW;
    texts.push_back(ping.GetSignedText());
    texts.push_back(CUmbrixQueue(1, outpoint, NOW, true).GetSignedText());
    CUmbrixBroadcastTx mixed;
    mixed.sigTime = NOW;
    texts.push_back(mixed.GetSignedText());

    texts.push_back(outpoint.ToStringShort() + "7OP_DUP OP_HASH160 " + pubKey.GetID().ToString());
    texts.push_back(CTxLockVote(GetRandHash(), outpoint, outpoint).GetSignedText());
    const std::string hash = GetRandHash().ToString();
    texts.push_back(outpoint.ToStringShort() + "|" + hash + "|1|1|1700000000");
    texts.push_back(hash + "|1|1700000000|" + std::string(10'000, 'a') + "|0-0|0");
    for (const char* spork : {"1000501700000000", "10005-11700000000"}) texts.push_back(spork);
    texts.push_back("jpos block " + hash);
    texts.push_back(std::string("kovajpos\1\0", 10) + std::string(20, 'k'));
    return texts;
}

TEST_F(WalletCommandTest, NoStrangerGetsARecordOfTheNetworkSigned)
{
    const std::string address = NewAddress();
    const auto sign = [&](const std::string& text) {
        UniValue params(UniValue::VARR);
        params.push_back(address);
        params.push_back(text);
        const std::string list = params.write();
        return Call("signmessage", list.substr(1, list.size() - 2));
    };
    CKeyID id;
    CKey key;
    ASSERT_TRUE(CQuenaryAddress(address).GetKeyID(id) && wallet->GetKey(id, key));
    for (const std::string& text : NetworkTexts(key)) {
        EXPECT_TRUE(sign(text).starts_with("-8 This text is not signed: the network")) << text;
    }

    const std::string txid = GetRandHash().ToString();
    const std::string ordinary[] = {
        "",      "8.8.8.8:8233", "I run 8.8.8.8:8233 since 1700000000 " + txid,
        txid,    txid + "-0",    HexStr(key.GetPubKey()),
        "10005", "jpos block 7", std::string(1'000'000, '7'),
    };
    for (const std::string& text : ordinary)
        EXPECT_EQ(sign(text).size(), 90u) << text.substr(0, 99);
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
    while (wallet->keyPool.KeypoolCountExternalKeys() > 0) NewAddress();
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
