#include "rpc/util.h"
#include "wallet_commands.h"

// A wallet with one coin of the account "mine", to be shared out between two shops.
class WalletAccountsTest : public WalletCommandTest
{
protected:
    WalletAccountsTest()
    {
        MineFor(NewAddress("mine"));
        CKey key;
        key.MakeNewKey(true);
        market = CQuenaryAddress(key.GetPubKey().GetID()).ToString();
    }
    CAmount PaidTo(const std::string& txid, const std::string& address) const
    {
        CAmount paid = 0;
        for (const CTxOut& out : wallet->GetWalletTx(uint256S(txid))->vout) {
            if (out.scriptPubKey == ScriptOf(address)) paid += out.nValue;
        }
        return paid;
    }
    // What the account spent on the payment.
    static CAmount Fee(const std::string& txid)
    {
        const std::string fee = Member(Run("gettransaction", '"' + txid + '"'), "fee");
        return AmountFromValue(fee.substr(1));
    }

    const std::string shop = StrangeAddress();
    std::string market;
};

TEST_F(WalletAccountsTest, SendFromAnAccount)
{
    const CAmount before = AmountFromValue(Run("getbalance", "\"mine\""));
    const std::string txid =
        Run("sendfrom", "\"mine\", \"" + shop + "\", 2, 1, false, null, \"the shop\"").get_str();
    EXPECT_EQ(PaidTo(txid, shop), 2 * COIN);
    EXPECT_EQ(wallet->GetWalletTx(uint256S(txid))->mapValue.count("comment"), 0u);
    EXPECT_EQ(wallet->GetWalletTx(uint256S(txid))->mapValue.at("to"), "the shop");
    EXPECT_EQ(AmountFromValue(Run("getbalance", "\"mine\"")), before - 2 * COIN - Fee(txid));

    const std::string to = ", \"" + shop + "\", ";
    const CallCase refused[] = {
        {"sendfrom", "\"*\"" + to + "1", "-11 Invalid account name"},
        {"sendfrom", "\"mine\", \"nonsense\", 1", "-5 Invalid Kova address"},
        {"sendfrom", "\"mine\"" + to + "0", "-3 Invalid amount for send"},
        {"sendfrom", "\"empty\"" + to + "1", "-6 Account has insufficient funds"},
        {"sendfrom", "\"mine\"" + to + "1, 1000", "-6 Account has insufficient funds"},
    };
    for (const CallCase& c : refused) {
        EXPECT_EQ(Call(c.method, c.params), c.answer) << c.params;
    }
    // The account has it by its own sums, the wallet does not.
    Run("move", "\"\", \"mine\", 10000000");
    EXPECT_EQ(Call("sendfrom", "\"mine\"" + to + "10000000"), "-6 Insufficient funds");
}

// Its lock time keeps the payment out of the pool until the chain has grown again. Meanwhile the
// account must not pay a second time.
TEST_F(WalletAccountsTest, APaymentStaysChargedWhileBlocksAreTakenBack)
{
    const CBlockIndex* tip = chain.Mine(2);
    Run("sendfrom", "\"mine\", \"" + shop + "\", 2");
    const std::string charged = Call("getbalance", "\"mine\"");
    Run("invalidateblock", Quote(tip->GetBlockHash()));
    EXPECT_EQ(Call("getbalance", "\"mine\""), charged);
}

TEST_F(WalletAccountsTest, AnAccountCannotPayWithLockedCoins)
{
    chain.Mine();
    CMutableTransaction tx(chain.Spend(chain.Coinbase(2), 100000, 0, 2));
    const int64_t unlockedHeight = chainActive.Height() + 1 + 6 * 17280;
    for (CTxOut& out : tx.vout) out.scriptPubKey = ScriptOf(NewAddress("customer"));
    tx.vout[0].nUnlockedHeight = unlockedHeight;
    const CTransaction deposit = chain.Sign(tx);
    const CAmount half = tx.vout[0].nValue;
    ASSERT_TRUE(chain.Send(deposit)) << chain.RejectReason();
    chain.Mine(1, {deposit});

    const std::string refused = "-6 Account has insufficient funds";
    const std::string more = ValueFromAmount(half + 1).getValStr();
    EXPECT_EQ(AmountFromValue(Run("getbalance", "\"customer\"")), 2 * half);
    EXPECT_EQ(Call("sendfrom", "\"customer\", \"" + shop + "\", " + more), refused);
    EXPECT_EQ(Call("sendmany", "\"customer\", {\"" + shop + "\":" + more + "}"), refused);
    EXPECT_EQ(Call("move", "\"customer\", \"mine\", " + more),
              "-6 Account has insufficient funds that are not locked");
    Run("move", "\"customer\", \"mine\", 1");
    Run("move", "\"mine\", \"customer\", 1");
    Run("sendfrom", "\"customer\", \"" + shop + "\", " + ValueFromAmount(half).getValStr());

    const UniValue entries = Run("gettransaction", Quote(deposit.GetHash()))["details"];
    ASSERT_EQ(entries.size(), 2u);
    EXPECT_EQ(entries[0]["unlockedHeight"].getValStr(), std::to_string(unlockedHeight));
    EXPECT_FALSE(entries[1].exists("unlockedHeight"));
}

TEST_F(WalletAccountsTest, SendToMany)
{
    const auto both = [&](const std::string& first, const std::string& second) {
        return "\"mine\", {\"" + shop + "\": " + first + ", \"" + market + "\": " + second + "}";
    };
    std::string txid = Run("sendmany", both("1", "\"2.5\"")).get_str();
    EXPECT_EQ(PaidTo(txid, shop), COIN);
    EXPECT_EQ(PaidTo(txid, market), 5 * COIN / 2);

    txid = Run("sendmany", both("1", "2") + ", 0, false, \"food\", [\"" + market + "\", \"else\"]")
               .get_str();
    EXPECT_EQ(PaidTo(txid, shop), COIN);
    EXPECT_EQ(PaidTo(txid, market), 2 * COIN - Fee(txid));
    EXPECT_EQ(wallet->GetWalletTx(uint256S(txid))->mapValue.at("comment"), "food");

    const std::string rest = ", 0, false, \"\", ";
    const CallCase refused[] = {
        {"sendmany", "\"mine\", {}", "-6 Transaction amounts must be positive"},
        {"sendmany", "\"mine\", {\"nonsense\": 1}", "-5 Invalid Kova address: nonsense"},
        {"sendmany", "\"mine\", {\"" + shop + "\": 1, \"" + shop + "\": true}",
         "-8 Invalid parameter, duplicated address: " + shop},
        {"sendmany", both("1", "0"), "-3 Invalid amount for send"},
        {"sendmany", both("20000000", "20000000"), "-6 Account has insufficient funds"},
        {"sendmany", both("1", "1") + rest + "null, true",
         "-1 JSON value is not an array as expected"},
        {"sendmany", both("1", "1") + rest + "[], false, true",
         "-6 Unable to locate enough Mixwell denominated funds for this transaction. Mixwell uses "
         "exact denominated amounts to send funds, you might simply need to anonymize some more "
         "coins."},
    };
    const size_t known = wallet->mapWallet.size();
    for (const CallCase& c : refused) {
        EXPECT_EQ(Call(c.method, c.params), c.answer) << c.params;
    }
    g_connman.reset();
    EXPECT_EQ(Call("sendmany", both("1", "1")),
              "-31 Error: Peer-to-peer functionality missing or disabled");
    masternodeSync.Reset();
    EXPECT_EQ(Call("sendmany", both("1", "1")), "-527 Synchronizing block data");
    EXPECT_EQ(Call("sendfrom", "\"mine\", \"\", 1"), "-527 Synchronizing block data");
    EXPECT_EQ(wallet->mapWallet.size(), known);
}

// Their sum does not fit into 64 bits, and would pass for a small one.
TEST_F(WalletAccountsTest, SumsNeverOverflow)
{
    std::string amounts;
    for (int i = 0; i < 5000; ++i) {
        CKeyID id;
        std::memcpy(id.begin(), &i, sizeof(i));
        amounts += (i ? ",\"" : "\"") + CQuenaryAddress(id).ToString() + "\":37000000";
    }
    EXPECT_EQ(Call("sendmany", "\"mine\", {" + amounts + "}"), "-6 Account has insufficient funds");
}

TEST_F(WalletAccountsTest, LockPaymentsForMonths)
{
    const auto payment = [](const std::string& address, const std::string& rest) {
        return "{\"kovaaddress\":\"" + address + "\"," + rest + "}";
    };
    const std::string own = NewAddress();
    const std::string txid =
        Run("sendmanywithlock", "[" + payment(own, "\"amount\":2,\"month\":6") + "," +
                                    payment(shop, "\"amount\":\"0.5\",\"month\":1") + "]")
            .get_str();
    const CTransaction tx = *wallet->GetWalletTx(uint256S(txid));
    const int height = chainActive.Height();
    const auto info = [&](const std::string& id, const std::string& address) {
        const UniValue result = Run("getlockedtxinfo", '"' + id + "\", \"" + address + '"');
        EXPECT_EQ(Keys(result), "txid address exist n locked unlockedHeight ");
        EXPECT_EQ(Member(result, "txid") + Member(result, "address"), id + address);
        return Member(result, "exist") + " " + Member(result, "locked") + " " +
               Member(result, "unlockedHeight");
    };
    EXPECT_EQ(info(txid, own), "1 0 0");
    chain.Mine(1, {tx});
    EXPECT_EQ(info(txid, own), "1 1 " + std::to_string(height + 1 + 6 * 17280));
    EXPECT_EQ(info(txid, shop), "1 1 " + std::to_string(height + 1 + 17280));
    EXPECT_EQ(info(txid, market), "0 0 0");
    EXPECT_EQ(info(uint256().GetHex(), own), "0 0 0");
    // The wallet does not know this one.
    EXPECT_EQ(info(chain.Coinbase(2).GetHash().GetHex(), shop), "1 0 0");
    EXPECT_EQ(Call("getlockedtxinfo", "\"00\", \"nonsense\""), "-5 Invalid Kova address");

    const std::string most = "\"amount\":" + Call("getbalance") + ",\"month\":1";
    const std::string month = "-8 Invalid locked month, minimum: 1 month, maximum: 120 months";
    const CallCase refused[] = {
        {"", "null", "-8 Invalid parameter, arguments 1 must be non-null"},
        {"", "{}", "-1 JSON value is not an array as expected"},
        {"", "[1]", "-1 JSON value is not an object as expected"},
        {"", "[]", "-4 Transaction amounts must be positive"},
        {"", "[{}]", "-8 Invalid parameter, missing kovaaddress key"},
        {"", "[" + payment("nonsense", "\"amount\":1") + "]", "-5 Invalid Kova address"},
        {"", "[" + payment(shop, "\"month\":1") + "]", "-3 Amount is not a number or string"},
        {"", "[" + payment(shop, "\"amount\":0,\"month\":1") + "]",
         "-8 Invalid locked amount, minimum: 0.00000001 KOVA, maximum: 37000000 KOVA"},
        {"", "[" + payment(shop, "\"amount\":1,\"month\":\"6\"") + "]",
         "-8 Invalid parameter, missing month key"},
        {"", "[" + payment(shop, "\"amount\":1,\"month\":0") + "]", month},
        {"", "[" + payment(shop, "\"amount\":1,\"month\":121") + "]", month},
        {"", "[" + payment(shop, "\"amount\":20000000,\"month\":0") + "]", "-6 Insufficient funds"},
        {"", "[" + payment(shop, most) + "," + payment(shop, most) + "]", "-6 Insufficient funds"},
    };
    for (const CallCase& c : refused) {
        EXPECT_EQ(Call("sendmanywithlock", c.params), c.answer) << c.params;
    }
}

TEST_F(WalletAccountsTest, FreezeCoins)
{
    const UniValue coins = Run("listunspent");
    ASSERT_EQ(coins.size(), 1u);
    const std::string id = Member(coins, "txid");
    const std::string coin = "{\"txid\":\"" + id + "\",\"vout\":0}";
    // An output that the wallet does not know.
    const std::string other = "{\"txid\":\"" + std::string(64, 'f') + "\",\"vout\":7}";
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(Call("freezeunspent", "false, [" + other + "," + coin + "]"), "true");
    }
    EXPECT_EQ(Run("listfrozenunspent").size(), 2u);
    EXPECT_EQ(Call("listunspent"), "[]");
    EXPECT_THAT(Call("sendtoaddress", '"' + shop + "\", 1"), testing::StartsWith("-4 "));
    EXPECT_EQ(Call("freezeunspent", "false"), "true");
    EXPECT_EQ(Call("freezeunspent", "true, [" + coin + "," + coin + "]"), "true");
    EXPECT_EQ(Call("listfrozenunspent"), "[" + other + "]");
    EXPECT_EQ(Run("listunspent").size(), 1u);
    EXPECT_EQ(Call("freezeunspent", "true"), "true");
    EXPECT_EQ(Call("listfrozenunspent"), "[]");

    const CallCase refused[] = {
        {"", "1", "-3 Expected type bool, got number"},
        {"", "true, {}", "-3 Expected type array, got object"},
        {"", "true, [1]", "-8 Invalid parameter, expected object"},
        {"", "true, [{\"vout\":1}]", "-3 Missing txid"},
        {"", "true, [{\"txid\":\"abc\",\"vout\":1}]", "-8 Invalid parameter, expected hex txid"},
        {"", "true, [{\"txid\":\"ab\",\"vout\":-1}]",
         "-8 Invalid parameter, vout must be positive"},
        {"", "true, [{\"txid\":\"ab\",\"vout\":0.5}]", "-1 JSON integer out of range"},
    };
    for (const CallCase& c : refused) {
        EXPECT_EQ(Call("freezeunspent", c.params), c.answer) << c.params;
    }
}

TEST_F(WalletAccountsTest, AddressesOfSeveralKeys)
{
    const std::string keys = "2, [\"" + NewAddress() + "\", \"" + NewAddress() + "\"]";
    const std::string address = Member(Run("createmultisig", keys), "address");
    // It may have been paid before the wallet knows it.
    const std::string txid = Run("sendtoaddress", '"' + address + "\", 2").get_str();
    chain.Mine(1, {*wallet->GetWalletTx(uint256S(txid))});
    const CAmount before = AmountFromValue(Run("getbalance"));
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(Call("addmultisigaddress", keys + ", \"both\""), '"' + address + '"');
    }
    EXPECT_EQ(AmountFromValue(Run("getbalance")), before + 2 * COIN);
    EXPECT_EQ(Call("getaccount", '"' + address + '"'), "\"both\"");
    EXPECT_EQ(Call("getreceivedbyaccount", "\"both\""), "2.00000000");
    EXPECT_EQ(Member(Run("listunspent", "1, 9, [\"" + address + "\"]"), "spendable"), "true");

    EXPECT_EQ(Call("addmultisigaddress", "0, [], \"*\""), "-11 Invalid account name");
    EXPECT_THAT(Call("addmultisigaddress", "0, []"),
                testing::StartsWith("-1 a multisignature address must require at least one key"));
    EXPECT_EQ(Call("addmultisigaddress", "1, [\"" + shop + "\"]"),
              "-1 no full public key for address " + shop);
    const std::string one = "1, [\"" + NewAddress() + "\"]";
    const std::string file = std::exchange(wallet->strWalletFile, "missing.dat");
    EXPECT_EQ(Call("addmultisigaddress", one),
              "-4 Error: The address could not be stored in the wallet");
    wallet->strWalletFile = file;
    EXPECT_EQ(Call("addmultisigaddress", one).size(), address.size() + 2);
}
