#include "spend_fixture.h"

#include "chain/chain.h"
#include "connections/role.h"
#include "consensus/sporkhooks.h"
#include "keys/address.h"
#include "mempool/settings.h"
#include "mempool/txmempool.h"
#include "wallet/fees.h"
#include "wallet/mixing/denominations.h"
#include "wallet/spend/coinchoice.h"
#include "wallet/spend/poolroom.h"

#include <numeric>
#include <set>

namespace
{

constexpr CAmount DENOMINATION = CMixwell::vecStandardDenominations[1];

class SelectTest : public SpendTest
{
protected:
    using Amounts = std::multiset<CAmount>;

    static Amounts ValuesOf(const std::vector<COutput>& coins)
    {
        Amounts values;
        for (const COutput& coin : coins) values.insert(coin.tx->vout[coin.i].nValue);
        return values;
    }
    Amounts Listed(AvailableCoinsType type = ALL_COINS, bool onlyConfirmed = true,
                   const CCoinControl* control = nullptr, bool quicklock = false,
                   bool locked = false) const
    {
        std::vector<COutput> coins;
        wallet->AvailableCoins(coins, {.type = type, .quicklock = quicklock, .control = control},
                               {.unconfirmed = !onlyConfirmed, .timeLocked = locked});
        return ValuesOf(coins);
    }
    Amounts ListedUnits(const uint256& asset, bool onlyConfirmed = true) const
    {
        std::vector<COutput> coins;
        wallet->AvailableCoins(coins, {.currency = asset}, {.unconfirmed = !onlyConfirmed});
        return ValuesOf(coins);
    }

    // What is selected for the target; empty when it fails.
    Amounts Selected(CAmount target, const CCoinControl* control = nullptr,
                     AvailableCoinsType type = ALL_COINS) const
    {
        LOCK2(cs_main, wallet->cs_wallet);
        CoinSet coins;
        CAmount total = 0;
        const CoinWishes wishes{.type = type, .control = control};
        PoolRoom room(1000);
        if (!CoinChoice(*wallet, wishes).Select(target, room, coins, total)) return {};
        Amounts values;
        for (const auto& [tx, n] : coins) values.insert(tx->vout[n].nValue);
        EXPECT_EQ(total, std::accumulate(values.begin(), values.end(), CAmount(0)));
        return values;
    }
    void FundEach(const std::vector<CAmount>& amounts)
    {
        std::vector<CTxOut> outputs;
        for (const CAmount amount : amounts) outputs.push_back(Coins(amount));
        Insert(outputs);
    }
};

TEST_F(SelectTest, EachTypeListsItsOwnAmounts)
{
    const CAmount collateral = 1000 * COIN;
    FundEach({100000, 200000, 400000, 500000, DENOMINATION, collateral});
    const int month = 86400;
    Insert({Coins(collateral, g_nChainHeight + 6 * month)});
    Insert({Coins(3 * COIN, g_nChainHeight + month)});

    const Amounts plain = {100000, 500000, collateral};
    EXPECT_EQ(Listed(), (Amounts{100000, 200000, 400000, 500000, DENOMINATION, collateral}));
    EXPECT_EQ(Listed(ONLY_DENOMINATED), (Amounts{DENOMINATION}));
    EXPECT_EQ(Listed(ONLY_NONDENOMINATED_NOT1000IFMN), plain);
    EXPECT_EQ(Listed(ONLY_1000), (Amounts{collateral}));
    EXPECT_EQ(Listed(ONLY_MIXWELL_COLLATERAL), (Amounts{200000, 400000}));

    // Listings may show locked coins. A masternode never spends its collateral, locked or not.
    EXPECT_EQ(Listed(ALL_COINS, true, nullptr, false, true).size(), 8u);
    EXPECT_EQ(Listed(ONLY_NOT1000IFMN, true, nullptr, false, true).count(collateral), 2u);
    fMasterNode = true;
    EXPECT_EQ(Listed(ONLY_NOT1000IFMN, true, nullptr, false, true).count(collateral), 1u);
    fMasterNode = false;
}

TEST_F(SelectTest, SpentFrozenForeignAndEmptyOutputsAreNotListed)
{
    const CWalletTx& wtx = Insert({Coins(1 * COIN), Coins(2 * COIN), Coins(0),
                                   CTxOut(4 * COIN, chain.script), Coins(8 * COIN)});
    Insert({CTxOut(COIN, chain.script)}, {CTxIn(wtx.GetHash(), 0)});
    LOCK2(cs_main, wallet->cs_wallet);
    const COutPoint frozen(wtx.GetHash(), 1);
    wallet->setFrozenCoins.insert(frozen);
    EXPECT_EQ(Listed(), Amounts{8 * COIN});
    wallet->setFrozenCoins.erase(frozen);
    EXPECT_EQ(Listed(), (Amounts{2 * COIN, 8 * COIN}));

    CCoinControl control;
    control.Select(frozen);
    EXPECT_EQ(Listed(ALL_COINS, true, &control), Amounts{2 * COIN});
    control.fAllowOtherInputs = true;
    EXPECT_EQ(Listed(ALL_COINS, true, &control).size(), 2u);
}

TEST_F(SelectTest, UnconfirmedCoinsMustBeInThePool)
{
    const CTransaction payment = Payment({COIN});
    ASSERT_TRUE(chain.Send(payment));
    Insert({Coins(2 * COIN)}, {}, false);
    EXPECT_EQ(Listed(), Amounts());
    EXPECT_EQ(Listed(ALL_COINS, false), Amounts{COIN});

    // Quicklock wants six confirmations.
    chain.Mine(1, {payment});
    chain.Mine(4);
    EXPECT_EQ(Listed(ALL_COINS, true, nullptr, true), Amounts());
    chain.Mine();
    EXPECT_EQ(Listed(ALL_COINS, true, nullptr, true), Amounts{COIN});
}

TEST_F(SelectTest, AnAssetIsSelectedByItsId)
{
    const uint256 asset = uint256S("a1");
    const std::vector<CTxOut> outputs = {Units(1, asset),
                                         Units(2, asset, PAYLOAD_CHANGE_ASSET),
                                         Units(4, asset, PAYLOAD_ADD_ISSUE),
                                         Units(8, asset, PAYLOAD_GET_CANDY),
                                         Units(16, uint256S("a2")),
                                         Coins(COIN)};
    Insert(outputs);
    EXPECT_EQ(ListedUnits(asset), (Amounts{1, 2, 4, 8}));
    EXPECT_EQ(Listed(), Amounts{COIN});
}

TEST_F(SelectTest, WhatIsNewlyIssuedOrRegisteredWaitsForABlock)
{
    const uint256 asset = uint256S("a1");
    CTxOut registered = Coins(APP_OUT_VALUE);
    registered.vReserve =
        FillExtendData({g_nAppHeaderVersion, uint256S("b1"), PAYLOAD_EXTEND_DATA}, {1, "data"});
    const CWalletTx& wtx = Insert({Units(1, asset), Units(4, asset, PAYLOAD_ADD_ISSUE),
                                   Units(8, asset, PAYLOAD_GET_CANDY), registered, Coins(COIN)},
                                  {}, false);
    TestChain::ForceIntoPool(wtx);
    EXPECT_EQ(ListedUnits(asset, false), Amounts{1});
    EXPECT_EQ(Listed(ALL_COINS, false), Amounts{COIN});
    mempool.clear();
}

TEST_F(SelectTest, TheKnapsackAvoidsSmallChange)
{
    struct {
        std::vector<CAmount> coins;
        CAmount target;
        Amounts selected;
    } const cases[] = {
        // An exact coin, then exactly all smaller ones.
        {{500, 300, 200, 100}, 300, {300}},
        {{300, 300, 2000}, 600, {300, 300}},
        // The smaller ones reach the target with enough change; the large one is worse.
        {{300, 300, 2000}, 500, {300, 300}},
        // They would leave change of less than a hundredth of a coin.
        {{300, 210, 1000}, 505, {1000}},
        {{100, 200, 700, 800}, 600, {700}},
        {{100, 200}, 301, {}},
    };
    for (const auto& [coins, target, selected] : cases) {
        // In thousandths of a coin.
        std::vector<CTxOut> outputs;
        for (const CAmount coin : coins) outputs.push_back(Coins(coin * COIN / 1000));
        const CWalletTx& wtx = Insert(outputs);
        Amounts expected;
        for (const CAmount coin : selected) expected.insert(coin * COIN / 1000);
        EXPECT_EQ(Selected(target * COIN / 1000), expected) << target;
        LOCK2(cs_main, wallet->cs_wallet);
        wallet->RemoveFromMemory(wtx.GetHash());
    }
}

TEST_F(SelectTest, ATransactionHasRoomForWhatIsSelected)
{
    std::vector<CAmount> amounts(1000, COIN / 10);
    amounts.push_back(110 * COIN);
    FundEach(amounts);
    for (const CAmount target : {90, 100}) {
        EXPECT_EQ(Selected(target * COIN), Amounts{110 * COIN}) << target;
    }
    FundEach({60 * COIN});
    for (int i = 0; i < 10; ++i) EXPECT_LE(Selected(150 * COIN).size(), 501u);
}

TEST_F(SelectTest, MixedCoinsAreSpentLast)
{
    FundEach({DENOMINATION, DENOMINATION, DENOMINATION, 2 * COIN});
    EXPECT_EQ(Selected(COIN), Amounts{2 * COIN});
    EXPECT_EQ(Selected(5 * COIN / 2).count(DENOMINATION), 1u);
}

TEST_F(SelectTest, SelectedCoinsAreTakenFirstOrAlone)
{
    const CWalletTx& wtx = Insert({Coins(COIN), Coins(2 * COIN), Units(90 * COIN, uint256())});
    CCoinControl control;
    control.Select({wtx.GetHash(), 0});
    EXPECT_EQ(Selected(COIN / 2, &control), Amounts{COIN});
    EXPECT_EQ(Selected(2 * COIN, &control), Amounts());
    control.fAllowOtherInputs = true;
    EXPECT_EQ(Selected(2 * COIN, &control), (Amounts{COIN, 2 * COIN}));
    // Units of an asset pay nothing.
    control.Select({wtx.GetHash(), 2});
    EXPECT_EQ(Selected(4 * COIN, &control), Amounts());
    control.Select({uint256S("1"), 0});
    EXPECT_EQ(Selected(COIN / 2, &control), Amounts());
}

TEST_F(SelectTest, QuicklockLimitsTheSumOfManyCoins)
{
    const CAmount limit = GetSporkValue(SPORK_5_QUICKLOCK_MAX_VALUE) * COIN;
    std::vector<CAmount> amounts(1000, limit / 2000);
    amounts.insert(amounts.end(), 2, limit * 3 / 5);
    FundEach(amounts);
    chain.Mine(6);
    LOCK2(cs_main, wallet->cs_wallet);
    const CoinWishes wishes{.quicklock = true};
    PoolRoom room(1000);
    CoinSet selected;
    CAmount total = 0;
    EXPECT_TRUE(CoinChoice(*wallet, wishes).Select(limit * 9 / 10, room, selected, total));
    EXPECT_LE(total, limit);
}

TEST_F(SelectTest, QuicklockLimitsTheSum)
{
    const CAmount limit = GetSporkValue(SPORK_5_QUICKLOCK_MAX_VALUE) * COIN;
    FundEach({limit + COIN, limit / 2, limit / 3, limit / 4});
    chain.Mine(6);
    LOCK2(cs_main, wallet->cs_wallet);
    const CoinWishes wishes{.quicklock = true};
    const CoinChoice choice(*wallet, wishes);
    PoolRoom room(1000);
    CoinSet selected;
    CAmount total = 0;
    EXPECT_TRUE(choice.Select(limit * 4 / 5, room, selected, total));
    EXPECT_LE(total, limit);
    EXPECT_EQ(selected.size(), 2u);
    // The sum of all usable coins tells why it fails.
    selected.clear();
    total = 0;
    EXPECT_FALSE(choice.Select(limit * 5, room, selected, total));
    EXPECT_EQ(total, limit + COIN + limit / 2 + limit / 3 + limit / 4);
}

TEST_F(SelectTest, TheFeeFollowsTheSettings)
{
    const CTxMemPool pool(minRelayTxFee);
    EXPECT_EQ(GetMinimumFee(1000, 2, pool), 20000);
    payTxFee = CFeeRate(50000);
    EXPECT_EQ(GetMinimumFee(500, 2, pool), 25000);
    payTxFee = CFeeRate(1);
    EXPECT_EQ(GetMinimumFee(500, 2, pool), 5000);
    payTxFee = CFeeRate(COIN);
    EXPECT_EQ(GetMinimumFee(1000, 2, pool), maxTxFee);
    payTxFee = CFeeRate(0);
}

}  // namespace
