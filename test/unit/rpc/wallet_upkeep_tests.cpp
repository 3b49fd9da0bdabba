#include "mempool/txmempool.h"
#include "rpc/util.h"
#include "script/hex_text.h"
#include "util/paths.h"
#include "util/strencodings.h"
#include "wallet/fees.h"
#include "wallet_commands.h"

#include <filesystem>

TEST_F(WalletCommandTest, DescribeTheWallet)
{
    MineFor(NewAddress());
    const std::string coin = ValueFromAmount(chain.Coinbase(1).vout[0].nValue).getValStr();
    const UniValue info = Run("getwalletinfo");
    EXPECT_EQ(Keys(info),
              "walletversion balance unconfirmed_balance immature_balance locked_balance txcount "
              "keypoololdest keypoolsize keys_left paytxfee ");
    EXPECT_EQ(Member(info, "balance"), coin);
    EXPECT_EQ(Member(info, "txcount"), "1");

    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    EXPECT_EQ(Member(Run("getwalletinfo"), "unlocked_until"), "0");
}

TEST_F(WalletCommandTest, DescribeTheHDChain)
{
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->NewKeyPool());
    const UniValue info = Run("getwalletinfo");
    EXPECT_THAT(Keys(info), testing::HasSubstr("keypoolsize keypoolsize_hd_internal keys_left "));
    EXPECT_THAT(Keys(info), testing::EndsWith("paytxfee hdchainid hdaccountcount hdaccounts "));
    EXPECT_EQ(Member(info, "hdaccounts"),
              "[{\"hdaccountindex\":0,\"hdexternalkeyindex\":3,\"hdinternalkeyindex\":3}]");
    EXPECT_EQ(Call("keypoolrefill", "5"), "null");
    EXPECT_EQ(Member(Run("getwalletinfo"), "keypoolsize_hd_internal"), "5");
}

TEST_F(WalletCommandTest, SetTheFee)
{
    EXPECT_EQ(Call("settxfee", "0.0002"), "true");
    EXPECT_EQ(Member(Run("getwalletinfo"), "paytxfee"), "0.00020000");
    EXPECT_EQ(Call("settxfee", "-1"), "-3 Kova amount out of range");
    EXPECT_EQ(Call("settxfee", "0.20000001"),
              "-8 The fee per kB is above the most that a payment may cost (-maxtxfee): 0.20");
    EXPECT_EQ(Call("settxfee", "0"), "true");
    EXPECT_EQ(payTxFee.Get(), CFeeRate());
}

TEST_F(WalletCommandTest, BackUpTheFile)
{
    const std::filesystem::path directory = GetDataDir() / "copies";
    std::filesystem::create_directory(directory);
    EXPECT_EQ(Call("backupwallet", '"' + directory.string() + '"'), "null");
    EXPECT_TRUE(std::filesystem::exists(directory / "wallet.dat"));
    EXPECT_EQ(Call("backupwallet", '"' + (directory / "second").string() + '"'), "null");
    EXPECT_TRUE(std::filesystem::exists(directory / "second"));
    const std::string failure = "-4 Error: Wallet backup failed!";
    EXPECT_EQ(Call("backupwallet", '"' + (directory / "none" / "a").string() + '"'), failure);
    EXPECT_EQ(Call("backupwallet", '"' + GetDataDir().string() + '"'), failure);
}

TEST_F(WalletCommandTest, AbandonAndResend)
{
    MineFor(NewAddress());
    const std::string balance = Call("getbalance");
    const std::string payment = '"' + StrangeAddress() + "\", 1";
    const std::string sent = Call("sendtoaddress", payment);
    EXPECT_EQ(Call("resendwallettransactions"), "[" + sent + "]");
    EXPECT_THAT(Call("abandontransaction", sent), testing::HasSubstr("-walletbroadcast=0"));
    EXPECT_EQ(Call("abandontransaction", "\"00\""), "-5 Invalid or non-wallet transaction id");

    mempool.clear();
    EXPECT_EQ(Call("resendwallettransactions"), "[" + sent + "]");
    mempool.clear();
    EXPECT_EQ(Call("abandontransaction", sent), "null");
    EXPECT_EQ(Call("resendwallettransactions"), "[]");
    EXPECT_EQ(Call("getbalance"), balance);

    wallet->SetBroadcastTransactions(false);
    EXPECT_THAT(Call("resendwallettransactions"), testing::StartsWith("-4 "));
    g_connman.reset();
    EXPECT_THAT(Call("resendwallettransactions"), testing::StartsWith("-31 "));
}

TEST_F(WalletCommandTest, ListCoins)
{
    const std::string own = NewAddress("mine");
    MineFor(own);
    const std::string txid = chain.Coinbase(1).GetHash().GetHex();
    const UniValue coins = Run("listunspent");
    ASSERT_EQ(coins.size(), 1u);
    EXPECT_EQ(Keys(coins[0]),
              "txid vout address account scriptPubKey amount confirmations mw_rounds spendable "
              "solvable ");
    EXPECT_EQ(Member(coins, "txid"), txid);
    EXPECT_EQ(Member(coins, "address"), own);
    EXPECT_EQ(Member(coins, "confirmations"), "101");
    EXPECT_EQ(Member(coins, "spendable"), "true");

    const std::string quoted = '"' + own + '"';
    const std::string all = coins.write();
    const CallCase cases[] = {
        {"listunspent", "101, 101", all},
        {"listunspent", "102", "[]"},
        {"listunspent", "1, 100", "[]"},
        {"listunspent", "2, 1", "[]"},
        {"listunspent", "1, 999, []", all},
        {"listunspent", "1, 999, [" + quoted + "]", all},
        {"listunspent", "1, 999, [\"" + StrangeAddress() + "\"]", "[]"},
        {"listunspent", "1, 999, [" + quoted + "," + quoted + "]",
         "-8 Invalid parameter, duplicated address: " + own},
        {"listunspent", "1, 999, [\"x\"]", "-5 Invalid Kova address: x"},
        {"listunspent", "\"1\"", "-3 Expected type number, got string"},
        {"listunspent", "99999999999", "-1 JSON integer out of range"},
    };
    for (const CallCase& c : cases) {
        EXPECT_EQ(Call(c.method, c.params), c.answer) << c.params;
    }
    wallet->setFrozenCoins.insert(COutPoint(uint256S(txid), 0));
    EXPECT_EQ(Call("listunspent"), "[]");

    // An address that stands for a script shows it.
    wallet->setFrozenCoins.clear();
    const CScript redeemScript = ScriptOf(NewAddress());
    wallet->AddCScript(redeemScript);
    const std::string script = CQuenaryAddress(CScriptID(redeemScript)).ToString();
    Run("sendtoaddress", '"' + script + "\", 1");
    const UniValue paid = Run("listunspent", "0, 0, [\"" + script + "\"]");
    EXPECT_EQ(Member(paid, "redeemScript"), HexStr(redeemScript));
}

TEST_F(WalletCommandTest, PayForARawTransaction)
{
    MineFor(NewAddress());
    CMutableTransaction tx;
    tx.vout.emplace_back(2 * COIN, chain.script);
    tx.vout[0].nUnlockedHeight = 1000000;
    const auto hex = [&] { return '"' + EncodeHexTx(CTransaction(tx)) + '"'; };
    const UniValue result = Run("fundrawtransaction", hex());
    CTransaction funded;
    ASSERT_TRUE(DecodeHexTx(funded, find_value(result, "hex").get_str()));
    const int change = find_value(result, "changepos").get_int();
    ASSERT_EQ(funded.vout.size(), 2u);
    EXPECT_EQ(funded.vout[1 - change], tx.vout[0]);
    EXPECT_EQ(ValueFromAmount(chain.Coinbase(1).vout[0].nValue - funded.GetValueOut(false)).write(),
              Member(result, "fee"));

    tx.vout[0].nValue = 36000000 * COIN;
    EXPECT_EQ(Call("fundrawtransaction", hex()), "-32603 Insufficient funds.");
    tx.vout.clear();
    EXPECT_EQ(Call("fundrawtransaction", hex()), "-8 TX must have at least one output");
    EXPECT_EQ(Call("fundrawtransaction", "\"00\""), "-22 TX decode failed");
    EXPECT_EQ(Call("fundrawtransaction", "5"), "-3 Expected type string, got number");
}
