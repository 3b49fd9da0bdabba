#include "rpc/caller.h"
#include "rpc/util.h"
#include "support/heights.h"
#include "wallet_commands.h"

TEST_F(WalletCommandTest, PayAnAddress)
{
    MineFor(NewAddress());
    const CAmount coin = chain.Coinbase(1).vout[0].nValue;
    const std::string shop = StrangeAddress();
    const std::string txid =
        Run("sendtoaddress", '"' + shop + "\", \"1.5\", null, \"the shop\"").get_str();
    const CWalletTx* wtx = wallet->GetWalletTx(uint256S(txid));
    ASSERT_NE(wtx, nullptr);
    EXPECT_TRUE(wtx->InMempool());
    EXPECT_EQ(wtx->mapValue.count("comment"), 0u);
    EXPECT_EQ(wtx->mapValue.at("to"), "the shop");

    const UniValue details = Run("gettransaction", '"' + txid + '"');
    const CAmount fee = -AmountFromValue(find_value(details, "fee").getValStr().substr(1));
    EXPECT_EQ(Member(details, "amount"), "-1.50000000");
    EXPECT_EQ(Run("getbalance").getValStr(), ValueFromAmount(coin - 150000000 + fee).getValStr());

    // With the fee taken out of the amount, everything can go.
    const std::string rest = Run("getbalance").getValStr();
    EXPECT_THAT(Call("sendtoaddress", '"' + shop + "\", " + rest),
                testing::StartsWith("-4 Error: This transaction requires a transaction fee of at "
                                    "least 0.00"));
    Run("sendtoaddress", '"' + shop + "\", " + rest + ", \"all\", \"\", true");
    EXPECT_EQ(Call("getbalance"), "0.00000000");
}

TEST_F(WalletCommandTest, RefuseWrongPayments)
{
    MineFor(NewAddress());
    const std::string shop = '"' + StrangeAddress() + '"';
    const std::string month = "-8 Invalid locked month, minimum: 1 month, maximum: 120 months";
    const CallCase cases[] = {
        {"sendtoaddress", "\"nonsense\", 1", "-5 Invalid Kova address"},
        {"sendtoaddress", shop + ", 0", "-3 Invalid amount for send"},
        {"sendtoaddress", shop + ", -1", "-3 Kova amount out of range"},
        {"sendtoaddress", shop + ", 0.000000001", "-3 Invalid amount"},
        {"sendtoaddress", shop + ", 37000000.1", "-3 Kova amount out of range"},
        {"sendtoaddress", shop + ", true", "-3 Amount is not a number or string"},
        {"sendtoaddress", shop + ", 1, 5", "-1 JSON value is not a string as expected"},
        {"sendtoaddress", shop + ", 1, \"\", \"\", 1",
         "-1 JSON value is not a boolean as expected"},
        {"sendtoaddress", shop + ", 36000000", "-6 Insufficient funds"},
        {"sendtoaddress", shop + ", 1, \"\", \"\", false, false, true",
         "-4 Unable to locate enough Mixwell denominated funds for this transaction. Mixwell uses "
         "exact denominated amounts to send funds, you might simply need to anonymize some more "
         "coins."},
        {"quicklocktoaddress", shop + ", 0", "-3 Invalid amount for send"},
        {"sendwithlock", "\"nonsense\", 1, 1", "-5 Invalid Kova address"},
        {"sendwithlock", shop + ", 0, 1",
         "-8 Invalid locked amount, minimum: 0.00000001 KOVA, maximum: 37000000 KOVA"},
        {"sendwithlock", shop + ", 1, 0", month},
        {"sendwithlock", shop + ", 1, 121", month},
        {"sendwithlock", shop + ", 1, \"1\"", "-1 JSON value is not an integer as expected"},
        {"sendwithlock", shop + ", 36000000, 1", "-6 Insufficient funds"},
    };
    const size_t keys = wallet->keyPool.KeypoolCountExternalKeys();
    for (const CallCase& c : cases) {
        EXPECT_EQ(Call(c.method, c.params), c.answer) << c.method << " " << c.params;
    }
    g_connman.reset();
    EXPECT_EQ(Call("sendtoaddress", shop + ", 1"),
              "-31 Error: Peer-to-peer functionality missing or disabled");
    masternodeSync.Reset();
    EXPECT_EQ(Call("sendtoaddress", "\"nonsense\", 1"), "-527 Synchronizing block data");
    EXPECT_EQ(Call("sendwithlock", "\"nonsense\", 1, 1"), "-527 Synchronizing block data");
    EXPECT_EQ(wallet->mapWallet.size(), 1u);
    EXPECT_EQ(wallet->keyPool.KeypoolCountExternalKeys(), keys);
}

TEST_F(WalletCommandTest, AClientThatHasLeftPaysNothing)
{
    MineFor(NewAddress());
    const std::string shop = '"' + StrangeAddress() + '"';
    const char* const left = "-9 The client has left";
    const size_t keys = wallet->keyPool.KeypoolCountExternalKeys();
    {
        const RPCCaller caller([] { return true; });
        const std::pair<const char*, std::string> payments[] = {
            {"sendtoaddress", shop + ", 1"},
            {"sendfrom", R"("", )" + shop + ", 1"},
            {"sendmany", R"("", {)" + shop + ": 1}"},
            {"sendwithlock", shop + ", 1, 6"},
            {"sendmanywithlock", R"([{"kovaaddress": )" + shop + R"(, "amount": 1, "month": 6}])"},
            {"move", R"("", "tabby", 1)"},
            {"registerapp", R"("Notes", "Keeps notes", 2, "Grace")"},
        };
        for (const auto& [method, params] : payments) EXPECT_EQ(Call(method, params), left);
    }
    EXPECT_EQ(wallet->mapWallet.size(), 1u);
    EXPECT_EQ(wallet->keyPool.KeypoolCountExternalKeys(), keys);
    EXPECT_EQ(Call("getbalance", "\"tabby\""), "0.00000000");
    // One that leaves while the payment is built.
    int asked = 0;
    const RPCCaller caller([&] { return ++asked > 1; });
    EXPECT_EQ(Call("sendtoaddress", shop + ", 1"), left);
    EXPECT_EQ(wallet->mapWallet.size(), 1u);
}

TEST_F(WalletCommandTest, LockedWalletsPayNobody)
{
    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    const std::string locked =
        "-13 Error: Please enter the wallet passphrase with walletpassphrase first.";
    EXPECT_EQ(Call("sendtoaddress", '"' + StrangeAddress() + "\", 1"), locked);
    EXPECT_EQ(Call("sendtoaddress", "\"nonsense\", 1"), "-5 Invalid Kova address");
    EXPECT_EQ(Call("sendwithlock", "\"nonsense\", 1, 1"), locked);
}

TEST_F(WalletCommandTest, LockAPaymentForMonths)
{
    MineFor(NewAddress());
    const std::string own = NewAddress();
    const UniValue txid = Run("sendwithlock", '"' + own + "\", 2, 12");
    const CWalletTx& wtx = *wallet->GetWalletTx(uint256S(txid.get_str()));
    const int64_t unlockHeight = chainActive.Height() + 1 + 12 * 17280;
    size_t locked = 0;
    for (const CTxOut& out : wtx.vout) {
        if (out.scriptPubKey != ScriptOf(own)) continue;
        ++locked;
        EXPECT_EQ(out.nUnlockedHeight, unlockHeight);
    }
    EXPECT_EQ(locked, 1u);
    chain.Mine(1, {wtx});
    EXPECT_EQ(Member(Run("getwalletinfo"), "locked_balance"), "2.00000000");
    EXPECT_EQ(Call("listunspent", "0, 9999999, [\"" + own + "\"]"), "[]");
}

TEST_F(WalletCommandTest, RefusedPaymentsAreGivenUp)
{
    const std::string own = NewAddress();
    MineFor(own);
    const std::string balance = Call("getbalance");
    const std::string payment = '"' + StrangeAddress() + "\", 1";

    // Another wallet with the key spends the coin, and this one is not told.
    CKeyID id;
    CQuenaryAddress(own).GetKeyID(id);
    CKey key;
    wallet->GetKey(id, key);
    chain.keys.AddKey(key);
    const CScript other = std::exchange(chain.script, ScriptOf(own));
    chain.ForceIntoPool(chain.Spend(chain.Coinbase(1)));
    chain.script = other;

    EXPECT_THAT(Call("sendtoaddress", payment),
                testing::StartsWith("-4 Error: The transaction was rejected! This might happen"));
    EXPECT_EQ(Call("getbalance"), balance);
    const UniValue history = Run("listtransactions", "\"*\", 1");
    EXPECT_EQ(Member(history, "category"), "send");
    EXPECT_EQ(Member(history, "abandoned"), "true");
    for (const char* account : {"\"*\"", "\"\""}) {
        EXPECT_EQ(Call("getbalance", account), balance);
    }
    EXPECT_EQ(Call("listaccounts"), "{\"\":" + balance + "}");
}

TEST_F(WalletCommandTest, PaymentsThatCannotBeStoredAreNotSent)
{
    MineFor(NewAddress());
    // Without change, no key is needed beforehand.
    const std::string all =
        '"' + StrangeAddress() + "\", " + Call("getbalance") + ", \"\", \"\", true";
    const std::string file = std::exchange(wallet->strWalletFile, "missing.dat");
    const std::string answer = Call("sendtoaddress", all);
    wallet->strWalletFile = file;
    EXPECT_EQ(answer,
              "-4 Error: The transaction could not be stored in the wallet and was not sent. Make "
              "sure that there is room on the disk.");
    EXPECT_EQ(wallet->mapWallet.size(), 1u);
    Run("sendtoaddress", all);
}

// The next block is the first that must not spend coins from before the fork block.
class HeightsOfSealedCoins
{
    static SwitchHeights Heights()
    {
        SwitchHeights heights;
        heights.protocolV2 = 102;
        return heights;
    }
    ScopedHeights scoped{Heights()};
};
class SealedCoinsTest : private HeightsOfSealedCoins, public WalletCommandTest
{
};

TEST_F(SealedCoinsTest, AreNamedAsTheReason)
{
    MineFor(NewAddress());
    const std::string shop = '"' + StrangeAddress() + '"';
    EXPECT_EQ(Call("sendtoaddress", shop + ", 1"),
              "-4 Error: The transaction was rejected! The transaction (partial) amount has been "
              "sealed.");
    EXPECT_THAT(Call("sendwithlock", shop + ", 1, 1"),
                testing::StartsWith("-4 Error: The transaction was rejected! This might happen"));
}
