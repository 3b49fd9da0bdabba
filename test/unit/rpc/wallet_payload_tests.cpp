#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "mempool/txmempool.h"
#include "primitives/payload_class.h"
#include "rpc/caller.h"
#include "rpc/util.h"
#include "support/heights.h"
#include "wallet_commands.h"

#include <chrono>
#include <cmath>
#include <future>
#include <set>

namespace
{
constexpr int MINED_MONTH = 17280;
constexpr int COINS = 30;
constexpr int START = COINS + 100;

// The burn is lowered for the first time with the block after the start.
class HeightsOfLowerBurn
{
    static SwitchHeights Heights()
    {
        SwitchHeights heights = MinedHeights();
        heights.protocolV2 = START + 1 - MINED_MONTH;
        return heights;
    }
    ScopedHeights scoped{Heights()};
};

class PayloadCommandTest : private HeightsOfLowerBurn, public WalletCommandTest
{
protected:
    PayloadCommandTest() { MineFor(NewAddress(), COINS); }

    static CAmount Balance() { return AmountFromValue(Run("getbalance")); }
    const CWalletTx& TxOf(const UniValue& result) const
    {
        return *wallet->GetWalletTx(uint256S(Member(result, "txId")));
    }
    CAmount BurntBy(const CTransaction& tx) const
    {
        CAmount burnt = 0;
        for (const CTxOut& out : tx.vout) {
            const bool burns =
                out.scriptPubKey == ScriptOf(OnSelectedNetwork(g_strCancelledKovaAddress));
            if (burns) burnt += out.nValue;
        }
        return burnt;
    }
};
}  // namespace

TEST_F(PayloadCommandTest, BurnWhatTheNextBlockAsksFor)
{
    ASSERT_GT(GetCancelledAmount(START), GetCancelledAmount(START + 1));
    const UniValue app = Run("registerapp", R"("Notes", "Keeps notes", 2, "Grace")");
    const UniValue asset =
        Run("issueasset", R"("LEAF", "Leaf", "Grows", "piece", 10000, 5000, 4, true, false)");
    for (const UniValue& result : {app, asset}) {
        EXPECT_TRUE(TxOf(result).InMempool());
        EXPECT_EQ(BurntBy(TxOf(result)), GetCancelledAmount(START + 1));
    }
    chain.Mine(1, {TxOf(app), TxOf(asset)});
    EXPECT_EQ(Member(Run("getappinfo", '"' + Member(app, "appId") + '"'), "adminKovaAddress"),
              Member(app, "adminKovaAddress"));
}

TEST_F(PayloadCommandTest, AClientThatLeavesWhileThePaymentIsBuiltPaysNothing)
{
    const size_t before = wallet->mapWallet.size();
    int asked = 0;
    const RPCCaller caller([&] { return ++asked > 1; });
    EXPECT_EQ(Call("registerapp", R"("Notes", "Keeps notes", 2, "Grace")"),
              "-9 The client has left");
    EXPECT_EQ(wallet->mapWallet.size(), before);
}

// The shop has no other coins than those of the customer's address, so all change returns there.
TEST_F(PayloadCommandTest, ChangeIsNoDepositOfTheCustomerWhoseCoinsWereSpent)
{
    const std::string customer = '"' + Member(Run("listunspent"), "address") + '"';
    Run("setaccount", customer + ", \"customer\"");
    const CAmount deposit = Balance();
    const size_t entries = Run("listtransactions", "\"*\", 1000").size();
    const auto figures = [&] {
        return Call("getbalance", "\"customer\"") + " " + Member(Run("listaccounts"), "customer") +
               " " + Call("getreceivedbyaddress", customer + ", 0") + " " +
               Call("getreceivedbyaccount", "\"customer\", 0") + " " +
               Member(Run("listreceivedbyaddress", "0, false, true"), "amount") + " " +
               std::to_string(Run("listtransactions", "\"customer\", 1000").size());
    };
    const std::string amount = ValueFromAmount(deposit).getValStr();
    const std::string before =
        amount + " " + amount + " 0.00000000 0.00000000 0.00000000 " + std::to_string(entries);
    ASSERT_EQ(figures(), before);

    const UniValue issue =
        Run("issueasset", R"("LEAF", "Leaf", "Grows", "piece", 10000, 5000, 4, true, false)");
    EXPECT_EQ(figures(), before);
    chain.Mine(1, {TxOf(issue)});
    const std::string id = '"' + Member(issue, "assetId") + '"';
    const UniValue app = Run("registerapp", R"("Notes", "Keeps notes", 2, "Grace")");
    chain.Mine(1, {TxOf(app)});
    const UniValue operations[] = {
        Run("addissueasset", id + ", 100"),
        Run("putcandy", id + ", 50, 3, \"hello\""),
        Run("transferasset", '"' + StrangeAddress() + "\"," + id + ",1200"),
        Run("setappauth", "1, \"" + Member(app, "appId") + "\", \"ALL_USER\", 1"),
    };
    EXPECT_EQ(figures(), before);
    for (const UniValue& operation : operations) chain.Mine(1, {TxOf(operation)});
    EXPECT_EQ(figures(), before);
    EXPECT_EQ(std::llround(Run("getbalance", "\"\"").get_real() * COIN), Balance() - deposit);

    // A payment that the user asked for counts as received, whichever coins it spends.
    Run("sendtoaddress", customer + ", 7");
    EXPECT_EQ(Run("getbalance", "\"customer\", 0").getValStr(),
              ValueFromAmount(deposit + 7 * COIN).getValStr());
    EXPECT_EQ(Call("getreceivedbyaddress", customer + ", 0"), "7.00000000");
    EXPECT_EQ(Run("listtransactions", "\"customer\", 1000").size(), entries + 1);
}

TEST_F(PayloadCommandTest, WhatLostItsNameGivesItsCoinsBack)
{
    const CAmount before = Balance();
    const CWalletTx& late = TxOf(Run("registerapp", R"("Notes", "Keeps notes", 2, "Grace")"));
    // The node forgets it, so that the name is free for another.
    mempool.clear();
    const CWalletTx& first = TxOf(Run("registerapp", R"("notes", "Takes notes", 2, "Alan")"));
    chain.Mine(1, {first});
    EXPECT_FALSE(late.InMempool());
    const CAmount spent = first.GetDebit(MINE_ALL) - first.GetCredit(MINE_ALL);
    EXPECT_EQ(Balance(), before - spent);
    chain.Mine(1);
    EXPECT_FALSE(late.InMempool());
    EXPECT_EQ(Balance(), before - spent);

    // The name is free again, but its coins have been spent.
    const std::string everything = Call("getbalance") + R"(, "", "", true)";
    const uint256 payment =
        uint256S(Run("sendtoaddress", '"' + StrangeAddress() + "\", " + everything).get_str());
    chain.MineOn(chainActive[chainActive.Height() - 2], 3);
    mempool.clear();
    wallet->ReacceptWalletTransactions();
    EXPECT_FALSE(late.InMempool());
    chain.Mine(1, {first});  // its change needs a block before it can be spent
    EXPECT_TRUE(mempool.exists(payment));
}

TEST_F(PayloadCommandTest, WhatAddressesHoldOfAnAssetIsTheSameBeforeTheBlock)
{
    const UniValue issue =
        Run("issueasset", R"("LEAF", "Leaf", "Grows", "piece", 10000, 5000, 4, true, false)");
    chain.Mine(1, {TxOf(issue)});
    const std::string id = '"' + Member(issue, "assetId") + '"';
    // The wallet's last units are those that it has just sent itself, so their change has a new
    // key.
    const std::vector<std::string> payments = {NewAddress() + "\"," + id + ",5000",
                                               StrangeAddress() + "\"," + id + ",1",
                                               StrangeAddress() + "\"," + id + ",525"};
    std::set<std::string> holders = {Member(Run("getassetinfo", id), "adminKovaAddress")};
    std::vector<CTransaction> waiting;
    for (const std::string& payment : payments) {
        waiting.push_back(TxOf(Run("transferasset", '"' + payment)));
        for (const CTxOut& out : waiting.back().vout) {
            CTxDestination holder;
            if (!IsAssetOutput(out) || !ExtractDestination(out.scriptPubKey, holder)) continue;
            holders.insert(CQuenaryAddress(holder).ToString());
        }
    }
    ASSERT_EQ(holders.size(), 5u);
    const auto held = [&] {
        std::string amounts;
        for (const std::string& holder : holders) {
            amounts +=
                Member(Run("getaddrassetbalance", '"' + holder + "\"," + id), "totalAmount") + " ";
        }
        return amounts;
    };
    const std::string before = held();
    EXPECT_THAT(before, testing::HasSubstr("4474.0000 "));
    EXPECT_THAT(before, testing::HasSubstr("526.0000 "));
    chain.Mine(1, waiting);
    EXPECT_EQ(held(), before);
}

TEST_F(PayloadCommandTest, AmountsOfAnAssetAreReadWhileTheChainIsBusy)
{
    const UniValue issue =
        Run("issueasset", R"("LEAF", "Leaf", "Grows", "piece", 10000, 5000, 4, true, false)");
    chain.Mine(1, {TxOf(issue)});
    const std::string id = '"' + Member(issue, "assetId") + '"';
    const std::string issuer = Member(Run("getassetinfo", id), "adminKovaAddress");
    const std::string receiver = NewAddress();
    const UniValue transfer = Run("transferasset", '"' + receiver + "\"," + id + ",1200");
    chain.Mine(1, {TxOf(transfer)});

    // The answer does not wait for a thread that holds the lock.
    const auto ask = [&](const std::string& address) {
        return Call("getaddrassetbalance", '"' + address + "\"," + id);
    };
    std::future<std::string> answers[2];
    {
        LOCK(cs_main);
        answers[0] = std::async(std::launch::async, ask, issuer);
        answers[1] = std::async(std::launch::async, ask, receiver);
        for (const auto& answer : answers) {
            EXPECT_EQ(answer.wait_for(std::chrono::seconds(60)), std::future_status::ready);
        }
    }
    // The change came back to the issuer.
    EXPECT_EQ(answers[0].get(),
              R"({"ReceiveAmount":"8800.0000","SendAmount":"5000.0000","totalAmount":"3800.0000",)"
              R"("lockAmount":"0.0000"})");
    EXPECT_EQ(answers[1].get(),
              R"({"ReceiveAmount":"1200.0000","SendAmount":"0.0000","totalAmount":"1200.0000",)"
              R"("lockAmount":"0.0000"})");
}
