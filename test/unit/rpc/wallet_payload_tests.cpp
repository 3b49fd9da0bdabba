#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "mempool/txmempool.h"
#include "rpc/util.h"
#include "support/heights.h"
#include "wallet_commands.h"

#include <chrono>
#include <future>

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
    EXPECT_LT(Balance(), before - spent);

    Run("abandontransaction", '"' + late.GetHash().GetHex() + '"');
    EXPECT_EQ(Balance(), before - spent);
    chain.Mine(1);
    EXPECT_FALSE(late.InMempool());
    EXPECT_EQ(Balance(), before - spent);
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

    // Whoever holds the lock meanwhile does not keep the answer waiting.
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
