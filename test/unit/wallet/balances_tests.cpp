#include "wallet/balances.h"

#include "spend_fixture.h"

#include "chain/chain.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "support/heights.h"
#include "wallet/fees.h"
#include "wallet/mixing/balances.h"
#include "wallet/mixing/denominations.h"

#include <sstream>
#include <string>
#include <utility>

namespace
{

struct Balances {
    CAmount available = 0;
    CAmount unconfirmed = 0;
    CAmount immature = 0;
    CAmount locked = 0;

    bool operator==(const Balances&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const Balances& b)
    {
        return out << b.available << " " << b.unconfirmed << " " << b.immature << " " << b.locked;
    }
};

class BalanceTest : public SpendTest
{
protected:
    Balances All(const Currency& currency = {}, const CQuenaryAddress* address = nullptr) const
    {
        const WalletBalances b = CountBalances(*wallet, currency, address);
        EXPECT_EQ(GetBalance(*wallet, currency, address), b.balance);
        return {b.balance, b.unconfirmed, b.immature, b.locked};
    }
    Balances Watched() const
    {
        const WalletBalances b = CountBalances(*wallet);
        return {b.watchOnly, b.watchUnconfirmed, b.watchImmature, b.watchLocked};
    }

    // Pays a foreign address, and gives the fee.
    CAmount Pay(CAmount amount)
    {
        CReserveKey key(wallet.get());
        CWalletTx wtx;
        CAmount fee = 0;
        int change;
        std::string reason;
        EXPECT_TRUE(
            wallet->CreateTransaction({{chain.script, amount}}, wtx, key, fee, change, reason))
            << reason;
        EXPECT_TRUE(wallet->CommitTransaction(wtx, key, nullptr));
        return fee;
    }
};

TEST_F(BalanceTest, APaymentMovesFromOneBalanceToTheNext)
{
    EXPECT_EQ(All(), Balances());
    const CTransaction payment = Payment({3 * COIN, 2 * COIN});
    ASSERT_TRUE(chain.Send(payment));
    EXPECT_EQ(All(), (Balances{0, 5 * COIN}));
    chain.Mine(1, {payment});
    EXPECT_EQ(All(), Balances{5 * COIN});
    Disconnect(111);
    EXPECT_EQ(All(), (Balances{0, 5 * COIN}));
    chain.Mine(1, {payment});

    // One's own change can be spent at once, unless the user says otherwise.
    const CAmount left = 4 * COIN - Pay(COIN);
    EXPECT_EQ(All(), Balances{left});
    bSpendZeroConfChange = false;
    EXPECT_LT(All().available, left);
    EXPECT_EQ(All().available + All().unconfirmed, left);
    bSpendZeroConfChange = true;

    const CTransaction spend = *mempool.get(wallet->mapOrderedTx.rbegin()->second.first->GetHash());
    chain.Mine(1, {spend});
    EXPECT_EQ(All(), Balances{left});
    Disconnect(112);
    EXPECT_EQ(All(), Balances{left});
    // A transaction outside the pool will not be mined, but its coins are not free either.
    mempool.clear();
    EXPECT_LT(All().available, left);
    EXPECT_EQ(All().unconfirmed, 0);
}

// The sums must not come from outdated values.
TEST_F(BalanceTest, EveryChangeIsCountedAsTheNextStartWouldCountIt)
{
    const auto figures = [](const CWallet& wallet) {
        std::ostringstream text;
        const WalletBalances b = CountBalances(wallet);
        for (const CAmount sum : {b.balance, b.unconfirmed, b.immature, b.locked, b.anonymized,
                                  b.watchOnly, b.watchUnconfirmed, b.watchLocked}) {
            text << sum << ' ';
        }
        text << GetAnonymizableBalance(wallet, false, false) << ' '
             << GetAnonymizableBalance(wallet, true, true) << ' ' << GetDenominatedBalance(wallet)
             << ' ' << GetDenominatedBalance(wallet, true) << '\n';
        LOCK2(cs_main, wallet.cs_wallet);
        for (const auto& [account, sum] : wallet.GetAccountBalances(1, false, MINE_ALL)) {
            text << account << ": " << sum << '\n';
        }
        std::vector<COutput> coins;
        wallet.AvailableCoins(coins, {}, {.unconfirmed = true, .zeroValue = true});
        for (const COutput& coin : coins) {
            text << COutPoint(coin.tx->GetHash(), coin.i).ToString() << ' ' << coin.nDepth << ' '
                 << coin.fSpendable << coin.fSolvable << '\n';
        }
        return text.str();
    };
    std::string last;
    const auto changes = [&](const char* what) {
        CWallet fresh("wallet.dat");
        bool firstRun;
        ASSERT_EQ(fresh.LoadWallet(firstRun), WALLET_LOAD_OK);
        fresh.setFrozenCoins = wallet->setFrozenCoins;
        const std::string now = figures(*wallet);
        EXPECT_EQ(now, figures(fresh)) << what;
        EXPECT_NE(now, std::exchange(last, now)) << what;
    };
    const auto newest = [&] { return CTransaction(*wallet->mapOrderedTx.rbegin()->second.first); };

    CKey foreign;
    foreign.MakeNewKey(true);
    CMutableTransaction funds(Payment({3 * COIN, 2 * COIN, CMixwell::vecStandardDenominations[1]}));
    funds.vout.emplace_back(COIN, GetScriptForDestination(foreign.GetPubKey().GetID()));
    funds.vout[0].nValue -= COIN;
    const CTransaction payment = chain.Sign(funds);
    ASSERT_TRUE(chain.Send(payment));
    changes("a payment waits");
    chain.Mine(1, {payment});
    changes("it is in a block");
    chain.Mine(100);
    changes("it lies deep in the chain");
    CTxDestination address;
    ExtractDestination(mine, address);
    wallet->SetAddressBook(address, "shop", "receive");
    changes("its address has a label");
    Disconnect(111);
    changes("its block is gone");
    chain.Mine(1, {payment});
    changes("another one has it");

    wallet->setFrozenCoins.insert({payment.GetHash(), 1});
    changes("a coin is frozen");
    wallet->setFrozenCoins.clear();
    changes("it is free again");

    Pay(4 * COIN);
    const CTransaction first = newest();
    changes("the wallet paid");
    mempool.clear();
    EXPECT_TRUE(wallet->AbandonTransaction(first.GetHash()));
    changes("the payment was given up");
    Pay(4 * COIN + 1000);
    changes("the coins went elsewhere");
    chain.Mine(1, {first});
    changes("the first payment was mined after all");

    EXPECT_TRUE(wallet->AddWatchOnly(GetScriptForDestination(foreign.GetPubKey().GetID())));
    changes("an address is watched");
    EXPECT_TRUE(wallet->ImportKeys({{foreign, 1, ""}}));
    changes("its key came in");

    std::set<CKeyID> miner;
    chain.keys.GetKeys(miner);
    CKey mining;
    ASSERT_TRUE(chain.keys.GetKey(*miner.begin(), mining));
    EXPECT_TRUE(wallet->ImportKeys({{mining, 1, ""}}));
    wallet->ScanForWalletTransactions(chainActive.Genesis());
    changes("the chain's coinbases are its own");
    Disconnect(chainActive.Height() - 2);
    changes("on a lower chain some have to mature again");
}

TEST_F(BalanceTest, APaymentThatABlockRuledOutSpendsItsCoinsAgainWithoutTheBlock)
{
    const CTransaction funds = Fund({3 * COIN, 2 * COIN});
    CCoinControl control;
    control.Select({funds.GetHash(), 1});
    CReserveKey key(wallet.get());
    CWalletTx rival;
    CAmount fee = 0;
    int change;
    std::string reason;
    ASSERT_TRUE(wallet->CreateTransaction({{chain.script, COIN}}, rival, key, fee, change, reason,
                                          {.control = &control}))
        << reason;
    key.KeepKey();
    Pay(4 * COIN);
    chain.Mine(1, {rival});
    EXPECT_EQ(All().available, 4 * COIN - fee);
    Disconnect(chainActive.Height());
    EXPECT_EQ(All().available, 2 * COIN - fee);
}

// After a deep reorganisation the reward that it spends was never paid out.
TEST_F(BalanceTest, APaymentOfALostRewardSpendsNothing)
{
    const CScript stranger = std::exchange(chain.script, mine);
    const CBlockIndex* const rewarded = chain.Mine();
    chain.script = stranger;
    chain.Mine(100);
    const CTransaction funds = Fund({3 * COIN});
    const CAmount before = All().available;
    const CAmount reward = before - 3 * COIN;
    ASSERT_GT(reward, 0);
    CAmount left = 2 * COIN - Pay(reward + COIN);
    const CTransaction payment = *wallet->mapOrderedTx.rbegin()->second.first;
    ASSERT_EQ(payment.vin.size(), 2u);
    const int oldHeight = chain.Mine(1, {payment})->nHeight;
    const auto check = [&](CAmount expected) {
        EXPECT_EQ(All(), Balances{expected});
        LOCK2(cs_main, wallet->cs_wallet);
        CAmount sum = 0;
        for (const auto& [account, balance] : wallet->GetAccountBalances(1, false, MINE_ALL)) {
            sum += balance;
        }
        EXPECT_EQ(sum, expected);
    };
    check(left);
    left -= COIN + Pay(COIN);  // waits for a block
    check(left);

    Disconnect(rewarded->nHeight);
    chain.Mine(1, {funds});
    chain.Mine(oldHeight - 1 - chainActive.Height());  // the payment's own lock is open again
    check(3 * COIN);
    Load();
    wallet->SetBroadcastTransactions(true);
    wallet->ReacceptWalletTransactions();
    check(3 * COIN);

    // The old branch was better, and comes back.
    CValidationState state;
    {
        LOCK(cs_main);
        ASSERT_TRUE(ReconsiderBlock(state, LookupBlockIndex(rewarded->GetBlockHash())));
    }
    ASSERT_TRUE(ActivateBestChain(state, Params()));
    check(left);
}

// The program was closed before the payment had left. A lock that is too long may still come in
// time.
TEST_F(BalanceTest, ALockThatBecameTooShortHoldsNoCoins)
{
    const CTransaction funds = Fund({2 * COIN, 3 * COIN});
    const int next = chainActive.Height() + 1;
    const CWalletTx& shortest =
        Insert({Coins(COIN, next + 80641)}, {CTxIn(funds.GetHash(), 1)}, false);
    const CWalletTx& tooLong =
        Insert({Coins(COIN, next + 10368002)}, {CTxIn(funds.GetHash(), 2)}, false);
    // A block that the wallet could not read may hold this one.
    const CWalletTx& spent = Insert({Coins(COIN, next + 80641)}, {}, false);
    const auto depth = [](const CWalletTx& wtx) {
        LOCK(cs_main);
        return wtx.GetDepthInMainChain();
    };
    wallet->ReacceptWalletTransactions();
    EXPECT_EQ(depth(shortest), 0);
    EXPECT_EQ(All(), Balances{});
    chain.Mine();
    EXPECT_EQ(depth(shortest), -1);
    EXPECT_EQ(depth(tooLong), 0);
    EXPECT_EQ(depth(spent), 0);
    EXPECT_EQ(All(), Balances{2 * COIN});
    Disconnect(chainActive.Height());
    EXPECT_EQ(depth(shortest), 0);
    chain.Mine();
    Load();
    EXPECT_EQ(All(), Balances{2 * COIN});
}

TEST_F(BalanceTest, WhatCanNeverBeSpentIsNotReceived)
{
    CTxOut unknownClass = Coins(100 * COIN);
    unknownClass.vReserve =
        FillCommonData({g_nAppHeaderVersion, uint256S("1"), 150}, {uint256S("2"), 1, ""});
    std::vector<unsigned char> longPush(mine.begin(), mine.end());
    longPush.insert(longPush.begin() + 2, OP_PUSHDATA1);
    const CScript longScript(longPush.begin(), longPush.end());
    ASSERT_TRUE(wallet->AddCScript(longScript));
    Insert({unknownClass, CTxOut(5 * COIN, longScript),
            CTxOut(5 * COIN, GetScriptForDestination(CScriptID(longScript)))});
    Fund({300 * COIN});
    EXPECT_EQ(All(), Balances{300 * COIN});
    Pay(COIN);
}

TEST_F(BalanceTest, TimeLocksOpenWithTheChain)
{
    const int unlock = g_nChainHeight + 86400;
    const CWalletTx& wtx = Insert({Coins(COIN), Coins(5 * COIN, unlock)});
    EXPECT_EQ(All(), (Balances{COIN, 0, 0, 5 * COIN}));
    const int height = g_nChainHeight;
    g_nChainHeight = unlock;
    EXPECT_EQ(All(), Balances{6 * COIN});
    g_nChainHeight = height;
    EXPECT_EQ(All(), (Balances{COIN, 0, 0, 5 * COIN}));

    // A transaction outside the chain and the pool locks no coins.
    const CWalletTx& waiting = Insert({Coins(7 * COIN, unlock)}, {}, false);
    EXPECT_EQ(All().locked, 5 * COIN);
    TestChain::ForceIntoPool(waiting);
    EXPECT_EQ(All().locked, 12 * COIN);
    mempool.clear();
    EXPECT_EQ(All().locked, 5 * COIN);
    LOCK2(cs_main, wallet->cs_wallet);
    EXPECT_EQ(wtx.GetCredit(MINE_ALL), 6 * COIN);
}

TEST_F(BalanceTest, AssetsAreNoCoins)
{
    const uint256 asset = uint256S("a1");
    const uint256 other = uint256S("a2");
    CTxOut locked = Units(400, asset);
    locked.nUnlockedHeight = g_nChainHeight + 86400;
    CTxOut lockedChange = Units(50, asset, PAYLOAD_CHANGE_ASSET);
    lockedChange.nUnlockedHeight = locked.nUnlockedHeight;
    CTxOut unreadable = Units(9, asset);
    unreadable.vReserve.resize(PAYLOAD_HEADER_BYTES);
    Insert({Coins(COIN), Units(30, asset), Units(7, asset, PAYLOAD_ADD_ISSUE), Units(2, other),
            locked, lockedChange, unreadable});

    EXPECT_EQ(All(), Balances{COIN});
    EXPECT_EQ(All(asset), (Balances{37, 0, 0, 400}));
    EXPECT_EQ(All(other), Balances{2});
}

TEST_F(BalanceTest, AnIssuedAssetIsNamedByTheHashOfItsRecord)
{
    CAssetData record;
    record.assetName = "Bread";
    CTxOut issue(1000, mine);
    issue.vReserve = FillIssueData({g_nAppHeaderVersion, uint256S(g_strKovaAssetId), 200}, record);
    Insert({issue});
    const uint256 id = record.GetId();
    EXPECT_EQ(All(id), Balances{1000});
}

TEST_F(BalanceTest, WatchedCoinsAndSingleAddressesAreCountedApart)
{
    const CScript watched = GetScriptForDestination(CKeyID(uint160()));
    EXPECT_TRUE(wallet->AddWatchOnly(watched));
    const CScript second = NewScript();
    Insert({Coins(COIN), CTxOut(2 * COIN, second), CTxOut(4 * COIN, watched),
            CTxOut(8 * COIN, watched, g_nChainHeight + 86400), CTxOut(16 * COIN, chain.script)});
    EXPECT_EQ(All(), Balances{3 * COIN});
    EXPECT_EQ(Watched(), (Balances{4 * COIN, 0, 0, 8 * COIN}));
    CTxDestination dest;
    ExtractDestination(second, dest);
    const CQuenaryAddress address(dest);
    EXPECT_EQ(All({}, &address), Balances{2 * COIN});
}

TEST_F(BalanceTest, CoinbasesMature)
{
    CTxIn null;
    CWalletTx coinbase = Insert({Coins(COIN)}, {null});
    EXPECT_EQ(All(), (Balances{0, 0, COIN}));
    const auto missing = [&](int height) {
        LOCK2(cs_main, wallet->cs_wallet);
        coinbase.hashBlock = chainActive[height]->GetBlockHash();
        return coinbase.GetBlocksToMaturity();
    };
    EXPECT_EQ(missing(110), 100);
    EXPECT_EQ(missing(11), 1);
    EXPECT_EQ(missing(10), 0);
    SwitchHeights heights;
    heights.startJpos = 10;
    const ScopedHeights scope(heights);
    // The last mined one had one block on top at the switch, and lacks five for each of the others.
    EXPECT_EQ(missing(9), 395);
    EXPECT_EQ(missing(10), 400);
    EXPECT_EQ(missing(11), 401);
}

TEST_F(BalanceTest, OutputsFromBeforeTheForkBlockAreForbidden)
{
    CScript watched = GetScriptForDestination(CKeyID(uint160()));
    EXPECT_TRUE(wallet->AddWatchOnly(watched));
    Insert({Coins(COIN), CTxOut(COIN, watched)});
    const auto at = [this](int critical, int protocolV2) {
        SwitchHeights heights;
        heights.critical = critical;
        heights.protocolV2 = protocolV2;
        const ScopedHeights scope(heights);
        return std::pair(All().available, Watched().available);
    };
    EXPECT_EQ(at(111, 111), std::pair(COIN, COIN));
    EXPECT_EQ(at(111, 110), std::pair(CAmount(0), COIN));
    EXPECT_EQ(at(110, 110), std::pair(COIN, COIN));
}

TEST_F(BalanceTest, HistoryListsWhatWasSentAndReceived)
{
    const CTransaction funds = Fund({5 * COIN});
    CTxOut data(0, CScript() << OP_RETURN);
    const CWalletTx& wtx =
        Insert({CTxOut(COIN, chain.script), Coins(3 * COIN), data, Units(7, uint256S("a1"))},
               {CTxIn(funds.GetHash(), 1)});
    LOCK2(cs_main, wallet->cs_wallet);
    std::list<COutputEntry> received;
    std::list<COutputEntry> sent;
    CAmount fee;
    std::string account;
    wtx.GetAmounts(received, sent, fee, account, MINE_SPENDABLE);
    EXPECT_EQ(fee, COIN);
    ASSERT_EQ(sent.size(), 2u);
    EXPECT_EQ(sent.front().amount, COIN);
    EXPECT_TRUE(std::holds_alternative<CNoDestination>(sent.back().destination));
    EXPECT_TRUE(received.empty());  // the rest is change
    EXPECT_EQ(wtx.GetChange(), 3 * COIN);

    // The label does not make a receipt of it.
    const auto accounts = [&] { return wallet->GetAccountBalances(1, false, MINE_SPENDABLE); };
    EXPECT_EQ(accounts(), (AccountBalances{{"", 3 * COIN}}));
    CTxDestination dest;
    ExtractDestination(mine, dest);
    wallet->SetAddressBook(dest, "home", "receive");
    EXPECT_EQ(accounts(), (AccountBalances{{"", -2 * COIN}, {"home", 5 * COIN}}));
    EXPECT_EQ(wtx.GetChange(), 3 * COIN);
}

// The payment spends a coin of the customer whom it pays.
TEST_F(BalanceTest, APaymentBetweenTwoCustomersIsNoChange)
{
    Fund({10 * COIN});
    LOCK2(cs_main, wallet->cs_wallet);
    CTxDestination payee;
    ExtractDestination(mine, payee);
    wallet->SetAddressBook(payee, "payee", "receive");
    CReserveKey key(wallet.get());
    CWalletTx built;
    built.strFromAccount = "payer";
    CAmount fee;
    int change;
    std::string reason;
    ASSERT_TRUE(wallet->CreateTransaction({{mine, 4 * COIN}}, built, key, fee, change, reason));
    ASSERT_TRUE(wallet->CommitTransaction(built, key, nullptr));

    CWalletTx& wtx = wallet->mapWallet.at(built.GetHash());
    const AccountBalances sums = {{"payer", -4 * COIN - fee}, {"payee", 14 * COIN}};
    const auto accounts = [&] {
        AccountBalances balances = wallet->GetAccountBalances(0, false, MINE_SPENDABLE);
        balances.erase("");
        return balances;
    };
    EXPECT_EQ(accounts(), sums);
    // As an older version stored it.
    EXPECT_EQ(wtx.mapValue.erase(PAYMENTS_NOTE), 1u);
    EXPECT_EQ(accounts(), sums);

    // An operation on an asset.
    CWalletTx operation(wallet.get(), CTransaction());
    CMutableTransaction tx(wtx);
    tx.vout.push_back(Units(7, uint256S("a1")));
    operation.SetTx(CTransaction(tx));
    operation.fFromMe = true;
    EXPECT_TRUE(operation.GivesBack(1 - change));
}

TEST_F(BalanceTest, WatchedChangeIsNoGainOfAnAccount)
{
    const CTransaction funds = Fund({5 * COIN});
    const CTransaction watched = Payment({8 * COIN}, chain.script);
    ASSERT_TRUE(wallet->AddWatchOnly(chain.script));
    chain.Mine(1, {watched});
    Insert({CTxOut(7 * COIN, chain.script)},
           {CTxIn(funds.GetHash(), 1), CTxIn(watched.GetHash(), 1)});
    LOCK2(cs_main, wallet->cs_wallet);
    EXPECT_EQ(wallet->GetAccountBalances(1, false, MINE_SPENDABLE), (AccountBalances{{"", 0}}));
}

TEST_F(BalanceTest, ImpossibleAmountsAreReported)
{
    LOCK2(cs_main, wallet->cs_wallet);
    EXPECT_EQ(wallet->GetCredit(Coins(MAX_MONEY), MINE_ALL), MAX_MONEY);
    EXPECT_EQ(wallet->GetCredit(Units(MAX_ASSETS, uint256()), MINE_ALL, uint256()), MAX_ASSETS);
    for (const CTxOut& out : {Coins(MAX_MONEY + 1), Coins(-1)}) {
        EXPECT_THROW(wallet->GetCredit(out, MINE_ALL), std::runtime_error);
    }
    EXPECT_THROW(wallet->GetCredit(Units(MAX_ASSETS + 1, uint256()), MINE_ALL, uint256()),
                 std::runtime_error);
}

}  // namespace
