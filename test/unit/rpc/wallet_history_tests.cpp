#include "chain/chain.h"
#include "mempool/txmempool.h"
#include "rpc/util.h"
#include "util/time.h"
#include "wallet_commands.h"

// A wallet with one mined coin of the account "mine".
class WalletHistoryTest : public WalletCommandTest
{
protected:
    WalletHistoryTest()
    {
        MineFor(NewAddress("mine"));
        coin = chain.Coinbase(1).vout[0].nValue;
    }

    // A stranger pays the wallet.
    CTransaction Receive(const std::string& address, CAmount amount, int height = 2)
    {
        CMutableTransaction tx(chain.Spend(chain.Coinbase(height)));
        tx.vout[0].nValue -= amount;
        tx.vout.emplace_back(amount, ScriptOf(address));
        return chain.Sign(tx);
    }
    static std::string Amount(CAmount amount) { return ValueFromAmount(amount).getValStr(); }
    // The categories and amounts of the entries.
    static std::string Summary(const UniValue& entries)
    {
        std::string summary;
        for (const UniValue& entry : entries.getValues()) {
            summary += Member(entry, "category") + " " + Member(entry, "amount") + "\n";
        }
        return summary;
    }

    CAmount coin;
};

TEST_F(WalletHistoryTest, CountWhatCameIn)
{
    chain.Mine();
    const std::string shop = NewAddress("shop");
    const CTransaction payment = Receive(shop, 3 * COIN);
    ASSERT_TRUE(chain.Send(payment));
    const std::string address = '"' + shop + '"';
    const auto received = [&](const std::string& options) {
        return Call("getreceivedbyaddress", address + options) + " " +
               Call("getreceivedbyaccount", "\"shop\"" + options) + " " +
               Call("getbalance", "\"shop\"" + (options.empty() ? ", 1" : options));
    };
    const std::string nothing = "0.00000000 0.00000000 0.00000000";
    const std::string all = "3.00000000 3.00000000 3.00000000";
    EXPECT_EQ(received(""), nothing);
    EXPECT_EQ(received(", 0"), all);
    EXPECT_EQ(Call("getunconfirmedbalance"), "3.00000000");
    EXPECT_EQ(Call("getbalance"), Amount(coin));
    mempool.clear();
    EXPECT_EQ(received(", 0"), nothing) << "nobody will mine what no pool has";
    EXPECT_EQ(Call("getbalance", "\"*\", 0"), Amount(coin));
    EXPECT_EQ(Member(Run("listaccounts", "0"), "shop"), "0.00000000");
    EXPECT_EQ(Call("listreceivedbyaddress", "0"), "[]");

    chain.Mine(1, {payment});
    EXPECT_EQ(received(""), all);
    EXPECT_EQ(received(", 2"), nothing);
    EXPECT_EQ(Call("getunconfirmedbalance"), "0.00000000");
    EXPECT_EQ(Call("getbalance"), Amount(coin + 3 * COIN));
    EXPECT_EQ(Call("getbalance", "\"*\""), Amount(coin + 3 * COIN));
    EXPECT_EQ(Call("getbalance", "\"*\", 2"), Amount(coin));
    // The coins of new blocks do not count as received.
    EXPECT_EQ(Call("getreceivedbyaccount", "\"mine\""), "0.00000000");
    EXPECT_EQ(Call("listaccounts"),
              "{\"\":0.00000000,\"mine\":" + Amount(coin) + ",\"shop\":3.00000000}");
}

TEST_F(WalletHistoryTest, APaymentToTheBareKeyIsOneToItsAddress)
{
    chain.Mine();
    const std::string shop = NewAddress("shop");
    CMutableTransaction tx(Receive(shop, 3 * COIN));
    CPubKey key;
    ASSERT_TRUE(wallet->GetPubKey(std::get<CKeyID>(CQuenaryAddress(shop).Get()), key));
    tx.vout.back().scriptPubKey = GetScriptForRawPubKey(key);
    chain.Mine(1, {chain.Sign(tx)});
    EXPECT_EQ(Call("getreceivedbyaddress", '"' + shop + '"'), "3.00000000");
}

TEST_F(WalletHistoryTest, CountWatchedCoinsOnlyWhenAsked)
{
    wallet->AddWatchOnly(chain.script);
    chain.Mine();
    const CTransaction payment = Receive(StrangeAddress(), 3 * COIN);
    chain.Mine(1, {payment});
    const CAmount change = payment.vout[0].nValue;
    const std::string txid = '"' + payment.GetHash().GetHex() + '"';
    EXPECT_EQ(Call("getbalance", "\"*\", 1, false"), Amount(coin));
    EXPECT_EQ(Call("listtransactions", "\"*\", 1"), Call("listtransactions", "\"*\", 1, 0, false"));
    EXPECT_EQ(Member(Run("listtransactions", "\"*\", 1, 0, true"), "involvesWatchonly"), "true");
    EXPECT_EQ(Member(Run("gettransaction", txid), "amount"), "0.00000000");
    EXPECT_EQ(Call("getbalance", "\"\", 1, false, true"), Amount(change + 3 * COIN));
}

TEST_F(WalletHistoryTest, TellAPaymentFromOneAccountToAnother)
{
    const std::string own = NewAddress("savings");
    const std::string txid = Run("sendtoaddress", '"' + own + "\", 2, \"rent\", \"me\"").get_str();
    const std::string quoted = '"' + txid + '"';
    const UniValue unconfirmed = Run("gettransaction", quoted);
    EXPECT_EQ(Keys(unconfirmed),
              "amount fee confirmations instantlock trusted unsent txid walletconflicts time "
              "timereceived "
              "bip125-replaceable comment to details hex ");
    EXPECT_EQ(Member(unconfirmed, "amount"), "0.00000000");
    EXPECT_EQ(Member(unconfirmed, "trusted"), "true");
    EXPECT_EQ(Member(unconfirmed, "bip125-replaceable"), "no");
    EXPECT_EQ(Summary(find_value(unconfirmed, "details")),
              "send -2.00000000\nreceive 2.00000000\n");

    chain.Mine(1, {*wallet->GetWalletTx(uint256S(txid))});
    const UniValue mined = Run("gettransaction", quoted);
    EXPECT_EQ(Keys(mined),
              "amount fee confirmations instantlock blockhash blockindex blocktime txid "
              "walletconflicts time timereceived bip125-replaceable comment to details hex ");
    EXPECT_EQ(Member(mined, "blockhash"), chainActive.Tip()->GetBlockHash().GetHex());
    EXPECT_EQ(Member(mined, "blockindex"), "1");

    const UniValue entries = Run("listtransactions", "\"*\", 2");
    EXPECT_EQ(Summary(entries), "receive 2.00000000\nsend -2.00000000\n");
    EXPECT_THAT(
        Keys(entries[1]),
        testing::StartsWith("account address category amount label vout fee confirmations "));
    EXPECT_THAT(Keys(entries[1]), testing::EndsWith("comment to abandoned "));
    EXPECT_EQ(Member(entries[0], "account"), "savings");
    EXPECT_EQ(Member(entries[1], "account"), "");
    EXPECT_EQ(Summary(Run("listtransactions", "\"savings\"")), "receive 2.00000000\n");
    EXPECT_EQ(Summary(Run("listtransactions", "\"\"")), "send -2.00000000\n");

    // Mixed coins have a name of their own.
    wallet->mapWallet.at(uint256S(txid)).mapValue["UB"] = "1";
    EXPECT_EQ(Summary(Run("listtransactions", "\"\"")), "mixwell -2.00000000\n");
}

// Who makes a block can change the signatures. A shop would pay again what the chain rules out, and
// credit a deposit twice whose old id is confirmed, too.
TEST_F(WalletHistoryTest, WhatGotIntoABlockUnderAnotherIdIsNeitherRuledOutNorConfirmed)
{
    const std::string sent = Run("sendtoaddress", '"' + StrangeAddress() + "\", 2").get_str();
    const CTransaction deposit = Receive(NewAddress(), 3 * COIN);
    ASSERT_TRUE(chain.Send(deposit));
    const auto copyOf = [](const CTransaction& tx) {
        CMutableTransaction copy(tx);
        copy.vin[0].scriptSig.insert(copy.vin[0].scriptSig.begin(), OP_0);
        return CTransaction(copy);
    };
    const CTransaction copy = copyOf(*wallet->GetWalletTx(uint256S(sent)));
    chain.Mine(1, {copy, copyOf(deposit)});
    const UniValue answer = Run("gettransaction", '"' + sent + '"');
    EXPECT_EQ(Member(answer, "confirmations"), "0");
    EXPECT_EQ(Member(answer, "txid"), sent);
    EXPECT_EQ(Member(answer, "walletconflicts"), "[\"" + copy.GetHash().GetHex() + "\"]");
    EXPECT_EQ(Call("abandontransaction", '"' + sent + '"'),
              "-5 Transaction not eligible for abandonment");
    const std::string received = '"' + deposit.GetHash().GetHex() + '"';
    EXPECT_EQ(Member(Run("gettransaction", received), "confirmations"), "-1");
}

TEST_F(WalletHistoryTest, PageThroughTheHistory)
{
    for (const char* comment : {"a", "b", "c"}) {
        Run("sendtoaddress", '"' + StrangeAddress() + "\", 1, \"" + comment + '"');
    }
    const auto comments = [](const std::string& params) {
        std::string text;
        const UniValue list = Run("listtransactions", params);
        for (const UniValue& entry : list.getValues()) {
            const UniValue comment = find_value(entry, "comment");
            text += comment.isNull() ? "-" : comment.get_str();
        }
        return text;
    };
    EXPECT_EQ(comments(""), "-abc");
    EXPECT_EQ(comments("\"*\", 2"), "bc");
    EXPECT_EQ(comments("\"*\", 2, 1"), "ab");
    EXPECT_EQ(comments("\"*\", 2, 3"), "-");
    EXPECT_EQ(comments("\"*\", 2, 4"), "");
    EXPECT_EQ(comments("\"*\", 0"), "");
    EXPECT_EQ(comments("\"*\", 2147483647, 2147483647"), "");
    EXPECT_EQ(comments("\"*\", 2147483647, 2"), "-a");
    EXPECT_EQ(Call("listtransactions", "\"*\", -1, -1"), "-8 Negative count");
    EXPECT_EQ(Call("listtransactions", "\"*\", 1, -1"), "-8 Negative from");
}

TEST_F(WalletHistoryTest, MovesBetweenAccounts)
{
    SetMockTime(1700000000);
    EXPECT_EQ(Call("move", "\"mine\", \"savings\", 1, 6, \"aside\""), "true");
    EXPECT_EQ(Call("listtransactions", "\"savings\""),
              "[{\"account\":\"savings\",\"category\":\"move\",\"time\":1700000000,"
              "\"amount\":1.00000000,\"otheraccount\":\"mine\",\"comment\":\"aside\"}]");
    EXPECT_EQ(Summary(Run("listtransactions", "\"*\", 2")), "move -1.00000000\nmove 1.00000000\n");
    EXPECT_EQ(Call("getbalance", "\"savings\""), "1.00000000");
    EXPECT_EQ(Call("getbalance", "\"mine\""), Amount(coin - COIN));
    EXPECT_EQ(Call("listaccounts"),
              "{\"\":0.00000000,\"mine\":" + Amount(coin - COIN) + ",\"savings\":1.00000000}");

    const CallCase refused[] = {
        {"move", "\"mine\", \"*\", 1", "-11 Invalid account name"},
        {"move", "\"mine\", \"savings\", 0", "-3 Invalid amount for send"},
        {"move", "\"mine\", \"savings\", -1", "-3 Kova amount out of range"},
        {"move", "\"mine\", \"savings\", 1, \"1\"", "-1 JSON value is not an integer as expected"},
        // The wallet could not read the second entry back.
        {"move", "\"mine\", \"" + std::string(70000, 'a') + "\", 1", "-20 database error"},
        {"move", "\"" + std::string(70000, 'a') + "\", \"mine\", 1", "-20 database error"},
    };
    const std::string history = Call("listtransactions", "\"*\", 100");
    const std::string accounts = Call("listaccounts");
    for (const CallCase& c : refused) EXPECT_EQ(Call(c.method, c.params), c.answer);
    const std::string file = std::exchange(wallet->strWalletFile, "missing.dat");
    EXPECT_EQ(Call("move", "\"mine\", \"savings\", 1"), "-20 database error");
    wallet->strWalletFile = file;
    EXPECT_EQ(Call("listtransactions", "\"*\", 100"), history);
    EXPECT_EQ(Call("listaccounts"), accounts);
    EXPECT_EQ(Call("getbalance", "\"savings\""), "1.00000000");
}

TEST_F(WalletHistoryTest, ListWhatCameIn)
{
    chain.Mine();
    const std::string shop = NewAddress("shop");
    const std::string watched = StrangeAddress();
    NewAddress("empty");
    CMutableTransaction twice(Receive(shop, 3 * COIN));
    twice.vout[0].nValue -= COIN;
    twice.vout.emplace_back(COIN, ScriptOf(shop));
    const CTransaction payment = chain.Sign(twice);
    ASSERT_TRUE(chain.Send(payment));
    const std::string id = '"' + payment.GetHash().GetHex() + '"';
    const auto line = [&](const std::string& confirmations) {
        return "[{\"address\":\"" + shop +
               "\",\"account\":\"shop\",\"amount\":4.00000000,\"confirmations\":" + confirmations +
               ",\"label\":\"shop\",\"txids\":[" + id + "," + id + "]}]";
    };
    EXPECT_EQ(Call("listreceivedbyaddress"), "[]");
    EXPECT_EQ(Call("listreceivedbyaddress", "0"), line("0"));
    chain.Mine(2, {payment});
    EXPECT_EQ(Call("listreceivedbyaddress"), line("2"));
    EXPECT_EQ(Call("listreceivedbyaddress", "3"), "[]");
    const std::string received = "{\"account\":\"shop\",\"amount\":4.00000000,\"confirmations\":2}";
    EXPECT_EQ(Call("listreceivedbyaccount"), "[" + received + "]");
    EXPECT_EQ(Call("listreceivedbyaccount", "1, false, true"),
              "[{\"account\":\"empty\",\"amount\":0.00000000,\"confirmations\":0},"
              "{\"account\":\"mine\",\"amount\":0.00000000,\"confirmations\":0}," +
                  received + "]");

    // One watched address is enough, whatever else the account holds.
    wallet->AddWatchOnly(chain.script);
    for (const char* purpose : {"send", "receive"}) {
        wallet->SetAddressBook(CQuenaryAddress(watched).Get(), "shop", purpose);
    }
    EXPECT_EQ(Call("listreceivedbyaccount"), "[" + received + "]");
    const UniValue all = Run("listreceivedbyaccount", "1, false, false, true");
    EXPECT_EQ(Keys(all[0]), "involvesWatchonly account amount confirmations ");
    EXPECT_EQ(Member(all, "amount"), Amount(payment.GetValueOut(false)));
}

TEST_F(WalletHistoryTest, ListWhatIsNewSinceABlock)
{
    const auto hash = [](int height) { return chainActive[height]->GetBlockHash(); };
    const int tip = chainActive.Height();
    const auto since = [](const std::string& params) {
        const UniValue result = Run("listsinceblock", params);
        return Summary(find_value(result, "transactions")) + Member(result, "lastblock");
    };
    const std::string generated = "generate " + Amount(coin) + "\n";
    EXPECT_EQ(since(""), generated + hash(tip).GetHex());
    EXPECT_EQ(since(Quote(hash(0)) + ", 6"), generated + hash(tip - 5).GetHex());
    EXPECT_EQ(since(Quote(hash(1))), hash(tip).GetHex());
    EXPECT_EQ(since(Quote(hash(tip)) + ", 100000"), hash(0).GetHex()) << "it can be asked with";
    Run("sendtoaddress", '"' + StrangeAddress() + "\", 1");
    EXPECT_EQ(since(Quote(hash(tip))), "send -1.00000000\n" + hash(tip).GetHex());

    EXPECT_EQ(Call("listsinceblock", "\"00\""), "-8 Invalid blockhash");
    EXPECT_EQ(Call("listsinceblock", Quote(hash(1)) + ", 0"), "-8 Invalid parameter");
    EXPECT_EQ(Call("gettransaction", Quote(hash(1))), "-5 Invalid or non-wallet transaction id");
}

TEST_F(WalletHistoryTest, NewCoinsMature)
{
    const std::string own = NewAddress("new");
    const CScript other = std::exchange(chain.script, ScriptOf(own));
    const CBlockIndex* block = chain.Mine();
    chain.script = other;
    EXPECT_EQ(Summary(Run("listtransactions", "\"new\"")), "immature " + Amount(coin) + "\n");
    EXPECT_EQ(Call("getbalance", "\"new\""), "0.00000000");
    chain.MineOn(block->pprev, 2);
    EXPECT_EQ(Summary(Run("listtransactions", "\"new\"")), "orphan " + Amount(coin) + "\n");
}
