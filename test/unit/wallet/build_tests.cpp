#include "spend_fixture.h"

#include "chain/chain.h"
#include "connections/connman.h"
#include "consensus/sporkhooks.h"
#include "masternode/config.h"
#include "mempool/settings.h"
#include "mempool/txmempool.h"
#include "mixwell/client.h"
#include "support/heights.h"
#include "wallet/balances.h"
#include "wallet/fees.h"
#include "wallet/mixing/denominations.h"

#include <gmock/gmock.h>

namespace
{

class BuildTest : public SpendTest
{
protected:
    struct Built {
        bool ok = false;
        CWalletTx wtx;
        CAmount fee = 0;
        int change = -1;
        std::string reason;
    };
    Built Build(const std::vector<CRecipient>& recipients, const CCoinControl* control = nullptr,
                AvailableCoinsType type = ALL_COINS, bool quicklock = false, bool sign = true)
    {
        key = std::make_unique<CReserveKey>(wallet.get());
        Built built;
        built.ok = wallet->CreateTransaction(
            recipients, built.wtx, *key, built.fee, built.change, built.reason,
            {.type = type, .quicklock = quicklock, .control = control}, sign);
        EXPECT_TRUE(!built.ok || built.fee == FeeOf(built.wtx));
        return built;
    }
    CAmount FeeOf(const CWalletTx& wtx) const
    {
        LOCK2(cs_main, wallet->cs_wallet);
        return wallet->GetDebit(wtx, MINE_ALL) - wtx.GetValueOut(false);
    }
    size_t KeysInPool() const
    {
        return wallet->keyPool.KeypoolCountExternalKeys() +
               wallet->keyPool.KeypoolCountInternalKeys();
    }
    // For signatures of 72 bytes, the largest there are. Their length precedes them.
    static unsigned int PricedBytes(const CTransaction& tx)
    {
        unsigned int bytes = tx.GetTotalSize();
        for (const CTxIn& txin : tx.vin) bytes += 72 - txin.scriptSig[0];
        return bytes;
    }
    CRecipient To(CAmount amount, bool subtractFee = false) const
    {
        CRecipient recipient;
        recipient.scriptPubKey = chain.script;
        recipient.nAmount = amount;
        recipient.fSubtractFeeFromAmount = subtractFee;
        return recipient;
    }

    std::unique_ptr<CReserveKey> key;
};

TEST_F(BuildTest, APaymentCarriesItsFeeAndIsAccepted)
{
    Fund({COIN, 2 * COIN, 4 * COIN});
    const size_t keys = KeysInPool();
    for (const CAmount amount : {COIN / 2, 2 * COIN}) {
        const Built built = Build({To(amount)});
        ASSERT_TRUE(built.ok) << built.reason;
        EXPECT_EQ(built.fee, GetMinimumFee(PricedBytes(built.wtx), 2, mempool));
        EXPECT_EQ(built.wtx.nVersion, 102);
        EXPECT_LE(built.wtx.nLockTime, 111u);
        ASSERT_EQ(built.wtx.vout.size(), 2u);
        EXPECT_EQ(built.wtx.vout[1 - built.change].nValue, amount);
        EXPECT_EQ(wallet->IsMine(built.wtx.vout[built.change]), MINE_SPENDABLE);
        EXPECT_TRUE(std::is_sorted(built.wtx.vout.begin(), built.wtx.vout.end(),
                                   [](auto& a, auto& b) { return a.nValue < b.nValue; }));
        CWalletTx wtx = built.wtx;
        EXPECT_TRUE(wallet->CommitTransaction(wtx, *key, nullptr));
        EXPECT_TRUE(mempool.exists(wtx.GetHash()));
    }
    // The pool fills up again before a key is taken.
    EXPECT_LT(KeysInPool(), keys + 1);
    chain.Mine();
}

TEST_F(BuildTest, RecipientsCanPayTheFee)
{
    Fund({10 * COIN});
    const Built built =
        Build({To(COIN, true), To(2 * COIN), To(3 * COIN, true), To(4 * COIN, true)});
    ASSERT_TRUE(built.ok) << built.reason;
    EXPECT_EQ(built.change, -1);
    const CAmount share = built.fee / 3;
    EXPECT_EQ(built.wtx.vout[0].nValue, COIN - share - built.fee % 3);
    EXPECT_EQ(built.wtx.vout[1].nValue, 2 * COIN);
    EXPECT_EQ(built.wtx.vout[2].nValue, 3 * COIN - share);
    EXPECT_EQ(built.wtx.vout[3].nValue, 4 * COIN - share);
    CWalletTx wtx = built.wtx;
    EXPECT_TRUE(wallet->CommitTransaction(wtx, *key, nullptr));
}

TEST_F(BuildTest, TheFeeIsForTheCoinsThatAreSpent)
{
    std::vector<CTxOut> coins(220, Coins(9000));
    coins.push_back(Coins(10 * COIN));
    Insert(coins);
    chain.Mine(6);
    for (int i = 1; i <= 10; ++i) {
        for (const bool subtract : {false, true}) {
            const Built built = Build({To(i * COIN / 1000, subtract)});
            ASSERT_TRUE(built.ok) << built.reason;
            EXPECT_EQ(built.fee, GetMinimumFee(PricedBytes(built.wtx), 2, mempool))
                << i << " " << built.wtx.vin.size();
        }
        // Each coin costs more than these bring.
        EXPECT_EQ(Build({To(i * COIN / 1000)}, nullptr, ALL_COINS, true).fee, 100000);
    }
}

TEST_F(BuildTest, DustIsNoChange)
{
    Fund({COIN});
    const CAmount dust = CTxOut(0, chain.script).DustThreshold(minRelayTxFee);
    const CAmount fee = Build({To(COIN / 2)}).fee;
    key.reset();
    const size_t keys = KeysInPool();

    const Built paid = Build({To(COIN - fee - dust + 1)});
    ASSERT_TRUE(paid.ok) << paid.reason;
    EXPECT_EQ(paid.change, -1);
    EXPECT_EQ(paid.fee, fee + dust - 1);
    EXPECT_EQ(KeysInPool(), keys);

    // A recipient that pays the fee gives what the change lacks.
    const Built given = Build({To(COIN - dust + 10, true)});
    ASSERT_TRUE(given.ok) << given.reason;
    ASSERT_NE(given.change, -1);
    EXPECT_EQ(given.wtx.vout[given.change].nValue, dust);
}

TEST_F(BuildTest, LocksAndRemarksTravelWithTheOutput)
{
    Fund({10 * COIN});
    CRecipient locked = To(COIN);
    locked.nLockMonths = 3;
    CRecipient remarked = To(2 * COIN);
    remarked.strRemarks = "rent";
    const CAmount plainFee = Build({To(COIN), To(2 * COIN)}).fee;
    const Built built = Build({locked, remarked});
    ASSERT_TRUE(built.ok) << built.reason;
    EXPECT_EQ(built.wtx.vout[0].nUnlockedHeight, g_nChainHeight + 1 + 3 * 17280);
    CAppHeader header;
    std::vector<unsigned char> message;
    CTransferKovaData data;
    ASSERT_TRUE(ParseReserve(built.wtx.vout[1].vReserve, header, message));
    EXPECT_EQ(header.nAppCmd, PAYLOAD_COIN_REMARK);
    EXPECT_EQ(header.appId, uint256S(g_strKovaPayId));
    EXPECT_TRUE(ParseTransferKovaData(message, data));
    EXPECT_EQ(data.remarks, "rent");
    // Started blocks of 300 payload bytes cost 10000 each, beside the longer transaction.
    const size_t extraBytes = built.wtx.vout[1].vReserve.size() - std::size(PAYLOAD_MARKER);
    EXPECT_EQ(built.fee, plainFee + 20 * extraBytes + 10000);
    CWalletTx wtx = built.wtx;
    EXPECT_TRUE(wallet->CommitTransaction(wtx, *key, nullptr));

    SwitchHeights heights;
    heights.startJpos = 100;
    const ScopedHeights scope(heights);
    const Built later = Build({locked});
    ASSERT_TRUE(later.ok) << later.reason;
    EXPECT_EQ(later.wtx.nVersion, 103);
    EXPECT_EQ(later.wtx.vout[later.change == 0].nUnlockedHeight, g_nChainHeight + 1 + 3 * 86400);
}

TEST_F(BuildTest, WhatCannotBePaidIsRefusedWithAReason)
{
    Fund({COIN, CMixwell::vecStandardDenominations[1]});
    const auto refused = [this](const std::vector<CRecipient>& recipients,
                                AvailableCoinsType type = ALL_COINS, bool quicklock = false) {
        const Built built = Build(recipients, nullptr, type, quicklock);
        EXPECT_FALSE(built.ok);
        return built.reason;
    };
    CRecipient wrongMonths = To(COIN / 2);
    wrongMonths.nLockMonths = 121;
    CRecipient longRemark = To(COIN / 2);
    longRemark.strRemarks.assign(3000, 'x');
    constexpr CAmount MAX = std::numeric_limits<CAmount>::max();
    EXPECT_EQ(refused({}), "Transaction amounts must be positive");
    EXPECT_EQ(refused({To(-1)}), "Transaction amounts must be positive");
    EXPECT_EQ(refused({To(MAX / 2), To(MAX / 2), To(MAX / 2)}),
              "Transaction amounts must be positive");
    EXPECT_EQ(refused({wrongMonths}), "Invalid locked month (min: 0, max: 120)");
    EXPECT_EQ(refused({longRemark}), "Transaction reserver is too large");
    EXPECT_EQ(refused({To(100)}), "Transaction amount too small");
    EXPECT_EQ(refused({To(5500, true)}), "The transaction amount is too small to pay the fee");
    EXPECT_EQ(refused({To(8000, true)}),
              "The transaction amount is too small to send after the fee has been deducted");
    EXPECT_EQ(refused({To(3 * COIN)}), "Insufficient funds.");
    EXPECT_EQ(refused({To(2 * COIN)}, ONLY_DENOMINATED),
              "Unable to locate enough Mixwell denominated funds for this transaction. Mixwell "
              "uses exact denominated amounts to send funds, you might simply need to anonymize "
              "some more coins.");
    EXPECT_EQ(refused({To(COIN / 2)}, ALL_COINS, true),
              "Quicklock requires inputs with at least 6 confirmations, you might need to wait a "
              "few minutes and try again.");
    masternodeSync.Reset();
    EXPECT_EQ(refused({To(COIN / 2)}), "Synchronizing block data");
}

TEST_F(BuildTest, QuicklockCostsMoreAndIsLimited)
{
    const CAmount limit = GetSporkValue(SPORK_5_QUICKLOCK_MAX_VALUE) * COIN;
    Insert({Coins(COIN), Coins(limit / 2), Coins(limit / 2 + COIN)});
    chain.Mine(6);
    const Built built = Build({To(COIN / 2)}, nullptr, ALL_COINS, true);
    ASSERT_TRUE(built.ok) << built.reason;
    EXPECT_EQ(built.fee, 100000);
    EXPECT_EQ(Build({To(limit + COIN / 2)}, nullptr, ALL_COINS, true).reason,
              "Quicklock doesn't support sending high values of transaction inputs yet. Values of "
              "transaction inputs are currently limited to " +
                  std::to_string(limit / COIN) + " KOVA.");
}

TEST_F(BuildTest, MixedCoinsGiveNoChange)
{
    const std::vector<CTxOut> mixed(3, Coins(CMixwell::vecStandardDenominations[2]));
    const CWalletTx& first = Insert(mixed);
    const CWalletTx& second = Insert(mixed, {CTxIn(first.GetHash(), 0), CTxIn(first.GetHash(), 1)});
    Insert(mixed, {CTxIn(second.GetHash(), 0)});
    const Built built = Build({To(29500000)}, nullptr, ONLY_DENOMINATED);
    ASSERT_TRUE(built.ok) << built.reason;
    EXPECT_EQ(built.wtx.vin.size(), 3u);
    EXPECT_EQ(built.wtx.vout.size(), 1u);
    EXPECT_EQ(built.fee, 3 * CMixwell::vecStandardDenominations[2] - 29500000);
    EXPECT_EQ(built.wtx.mapValue.at("UB"), "1");
}

TEST_F(BuildTest, TheUserChoosesChangeAndFee)
{
    Fund({COIN});
    CCoinControl control;
    control.destChange = CKeyID(uint160());
    control.nMinimumTotalFee = 123456;
    const Built built = Build({To(COIN / 2)}, &control);
    ASSERT_TRUE(built.ok) << built.reason;
    EXPECT_EQ(built.fee, 123456);
    EXPECT_EQ(built.wtx.vout[built.change].scriptPubKey,
              GetScriptForDestination(control.destChange));
}

// Some of the coins may belong to another wallet, which signs for them.
TEST_F(BuildTest, ChangeWithoutASeedGoesToASpentCoinThatIsOwn)
{
    CKey others;
    others.MakeNewKey(true);
    const CScript watched = GetScriptForRawPubKey(others.GetPubKey());
    ASSERT_TRUE(wallet->AddWatchOnly(watched));
    std::vector<CTxOut> coins;
    for (int i = 0; i < 4; ++i) coins.emplace_back(COIN, i == 2 ? mine : watched);
    for (const CTxOut& coin : coins) Insert({coin});
    SetArg("-hdseed", std::string(64, '7'));
    wallet->GenerateNewHDChain();
    CHDChain damaged;
    ASSERT_TRUE(wallet->GetHDChain(damaged));
    damaged.SetSeed(SecureVector(32, 1), false);
    ASSERT_TRUE(wallet->SetHDChain(damaged, true));

    CCoinControl control;
    control.fAllowWatchOnly = true;
    const Built built = Build({To(7 * COIN / 2)}, &control, ALL_COINS, false, false);
    ASSERT_TRUE(built.ok) << built.reason;
    EXPECT_EQ(built.wtx.vout[built.change].scriptPubKey, mine);
}

TEST_F(BuildTest, ACallersTransactionIsFunded)
{
    const CTransaction funds = Fund({COIN, 2 * COIN});
    CMutableTransaction tx;
    tx.vin.emplace_back(funds.GetHash(), 1);
    tx.vout.emplace_back(2 * COIN, chain.script);
    CAmount fee;
    int change;
    std::string reason;
    ASSERT_TRUE(wallet->FundTransaction(tx, fee, change, reason, false)) << reason;
    ASSERT_EQ(tx.vin.size(), 2u);
    EXPECT_EQ(tx.vin[0].prevout, COutPoint(funds.GetHash(), 1));
    EXPECT_TRUE(tx.vin[1].scriptSig.empty());
    ASSERT_EQ(tx.vout.size(), 2u);
    EXPECT_EQ(tx.vout[change].nValue, COIN - fee);

    // Units of an asset would be taken for coins and lost.
    const CWalletTx& units = Insert({Units(50 * COIN, uint256S("a1"))});
    CMutableTransaction spends;
    spends.vin.emplace_back(units.GetHash(), 0);
    spends.vout.emplace_back(COIN, chain.script);
    EXPECT_FALSE(wallet->FundTransaction(spends, fee, change, reason, false));
    CMutableTransaction pays;
    pays.vout.push_back(Units(50, uint256S("a1")));
    EXPECT_FALSE(wallet->FundTransaction(pays, fee, change, reason, false));
}

TEST_F(BuildTest, ALockedWalletSignsNothing)
{
    Fund({COIN});
    EXPECT_TRUE(wallet->EncryptWallet("secret"));
    EXPECT_EQ(Build({To(COIN / 2)}).reason, "Signing transaction failed");
    EXPECT_TRUE(Build({To(COIN / 2)}, nullptr, ALL_COINS, false, false).ok);
}

TEST_F(BuildTest, ALockedSeedSignsNothing)
{
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->NewKeyPool());  // the keys in stock do not follow from the seed
    mine = NewScript();
    Fund({COIN});
    EXPECT_TRUE(wallet->EncryptWallet("secret"));
    EXPECT_EQ(Build({To(COIN / 2)}).reason, "Signing transaction failed");
    EXPECT_TRUE(wallet->Unlock("secret"));
    EXPECT_TRUE(Build({To(COIN / 2)}).ok);
}

TEST_F(BuildTest, APaymentThatIsNotStoredIsNotSent)
{
    Fund({COIN});
    const Built built = Build({To(COIN / 2)});
    ASSERT_TRUE(built.ok) << built.reason;
    CWalletTx wtx = built.wtx;
    {
        const BrokenFile broken(*wallet);
        EXPECT_FALSE(wallet->CommitTransaction(wtx, *key, nullptr));
    }
    EXPECT_EQ(mempool.size(), 0u);
    EXPECT_EQ(GetBalance(*wallet), COIN);
    EXPECT_EQ(wallet->GetWalletTx(wtx.GetHash()), nullptr);
    EXPECT_TRUE(wallet->CommitTransaction(wtx, *key, nullptr));
    Load();
    EXPECT_NE(wallet->GetWalletTx(wtx.GetHash()), nullptr);
}

TEST_F(BuildTest, EachSpentTransactionIsAnnouncedOnce)
{
    const CTransaction first = Fund({COIN, COIN, COIN});
    const CTransaction second = Fund({COIN});
    const Built built = Build({To(4 * COIN, true)});
    ASSERT_TRUE(built.ok) << built.reason;
    std::map<uint256, int> updates;
    wallet->NotifyTransactionChanged.connect([&](CWallet*, const uint256& txid, ChangeType change) {
        if (change == CHANGE_UPDATED) ++updates[txid];
    });
    wallet->SetBroadcastTransactions(false);
    CWalletTx wtx = built.wtx;
    EXPECT_TRUE(wallet->CommitTransaction(wtx, *key, nullptr));
    EXPECT_EQ(updates, (std::map<uint256, int>{{first.GetHash(), 1}, {second.GetHash(), 1}}));
    EXPECT_EQ(wallet->mapRequestCount.at(wtx.GetHash()), 0);
    EXPECT_EQ(mempool.size(), 0u);
}

// It keeps a coin out of the next attempt that a block has spent, unseen by the wallet.
TEST_F(BuildTest, ARefusedPaymentStaysInTheWallet)
{
    Insert({Coins(COIN)});  // no chain has it
    CWalletTx wtx = Build({To(COIN / 2)}).wtx;
    EXPECT_FALSE(wallet->CommitTransaction(wtx, *key, nullptr));
    EXPECT_NE(wallet->GetWalletTx(wtx.GetHash()), nullptr);
    EXPECT_EQ(GetBalance(*wallet), 0);
}

TEST_F(BuildTest, APaymentIsMadeOnceThePoolHasIt)
{
    Fund({COIN});
    Built built = Build({To(COIN / 2)});
    wallet->NotifyTransactionChanged.connect([](CWallet*, const uint256&, ChangeType change) {
        if (change == CHANGE_UPDATED) throw std::runtime_error("no memory");
    });
    EXPECT_TRUE(wallet->CommitTransaction(built.wtx, *key, nullptr));
    EXPECT_TRUE(mempool.exists(built.wtx.GetHash()));
}

// Payments that wait for a block, and whose change pays for the next ones.
class WaitingTest : public BuildTest
{
protected:
    const CWalletTx& Pay(CAmount amount, const CCoinControl* control = nullptr)
    {
        Built built = Build({To(amount)}, control);
        EXPECT_TRUE(built.ok) << built.reason;
        EXPECT_TRUE(wallet->CommitTransaction(built.wtx, *key, nullptr));
        EXPECT_TRUE(mempool.exists(built.wtx.GetHash()));
        return *wallet->GetWalletTx(built.wtx.GetHash());
    }
    // Pays so many times from the one coin and its change.
    void PayInARow(COutPoint coin, int count)
    {
        for (; count > 0; --count) {
            CCoinControl control;
            control.Select(coin);
            const CWalletTx& wtx = Pay(COIN, &control);
            coin = {wtx.GetHash(), wtx.vout[0].scriptPubKey == chain.script};
        }
    }
    // The payee passes the payment on as often as the pool allows.
    void PassOn(const CWalletTx& payment)
    {
        CTransaction next =
            chain.Spend(payment, 100000, payment.vout[0].scriptPubKey != chain.script);
        while (chain.Send(next)) next = chain.Spend(next);
    }
};

TEST_F(WaitingTest, WhoeverWasPaidStopsNoOtherPayment)
{
    Fund({100 * COIN, 100 * COIN});
    const CWalletTx& first = Pay(40 * COIN);
    const CWalletTx& second = Pay(80 * COIN);
    PassOn(first);
    for (int i = 0; i < 5; ++i) Pay(2 * COIN);
    EXPECT_EQ(Build({To(30 * COIN)}).reason,
              "Reach the current change limit,please try again later.");
    PassOn(second);
    EXPECT_EQ(Build({To(COIN)}).reason, "Reach the current change limit,please try again later.");
    chain.Mine(1, {first});
    Pay(30 * COIN);
}

// Dust that strangers sent costs nothing, also while the wallet's own coins wait for a block.
TEST_F(WaitingTest, FreshChangeIsBetterThanManyCoins)
{
    Fund({10 * COIN});
    Insert(std::vector<CTxOut>(220, Coins(9000)));
    chain.Mine(6);
    EXPECT_EQ(Build({To(10 * COIN - COIN / 200)}).wtx.vin.size(), 1u);
    for (int i = 0; i < 5; ++i) EXPECT_EQ(Pay(COIN / 250).vin.size(), 1u);
}

// While a question stood open, the user made another payment.
TEST_F(WaitingTest, AnOutrunPaymentHoldsNoCoins)
{
    std::vector<CTransaction> coins;
    for (int i = 0; i < 5; ++i) {
        CMutableTransaction tx(chain.Spend(chain.Coinbase(++nSpent)));
        tx.vout = {Coins(COIN)};
        coins.push_back(chain.Sign(tx));
    }
    chain.Mine(1, coins);
    Built outrun = Build({To(9 * COIN / 2)});
    const auto keptKey = std::move(key);
    ASSERT_EQ(outrun.wtx.vin.size(), 5u) << outrun.reason;
    CCoinControl control;
    control.Select(COutPoint(coins[0].GetHash(), 0));
    chain.Mine(1, {Pay(COIN / 2, &control)});
    const CAmount balance = GetBalance(*wallet);

    EXPECT_FALSE(wallet->CommitTransaction(outrun.wtx, *keptKey, nullptr));
    EXPECT_EQ(GetBalance(*wallet), balance);
}

// Told that it was rejected, the user pays again.
TEST_F(WaitingTest, ARefusedPaymentIsNotSentLater)
{
    Fund({4 * COIN});
    const CWalletTx& first = Pay(COIN);
    Built second = Build({To(2 * COIN)});
    mempool.clear();
    EXPECT_FALSE(wallet->CommitTransaction(second.wtx, *key, nullptr));
    for (int i = 0; i < 2; ++i) wallet->ReacceptWalletTransactions();
    EXPECT_TRUE(first.InMempool());
    EXPECT_FALSE(second.wtx.InMempool());
    EXPECT_GT(GetBalance(*wallet), 2 * COIN);
}

TEST_F(BuildTest, CoinsThatAreMissingBecauseTheyAreFrozenAreNamed)
{
    const uint256 txid = Fund({4 * COIN, 8 * COIN}).GetHash();
    const auto failure = [&](CAmount amount) { return Build({To(amount)}).reason; };
    const COutPoint small(txid, 1), large(txid, 2);
    wallet->setFrozenCoins = {small, large};
    EXPECT_THAT(failure(COIN), testing::HasSubstr("once they are unfrozen"));
    EXPECT_EQ(failure(13 * COIN), "Insufficient funds.");

    masternodeConfig.add("harbour", "", "", txid.ToString(), "2");
    EXPECT_THAT(failure(COIN), testing::HasSubstr("collateral of a masternode (harbour), which"));
    wallet->setFrozenCoins = {large};
    EXPECT_EQ(failure(COIN), "");
    EXPECT_THAT(failure(4 * COIN), testing::HasSubstr("(harbour)"));
    masternodeConfig = CMasternodeConfig();
}

TEST_F(WaitingTest, AFeeThatAFullPoolRefusesIsNamed)
{
    Fund({COIN, 2 * COIN, 4 * COIN});
    Pay(COIN / 2);
    mempool.TrimToSize(0);
    payTxFee = CFeeRate(20000);
    EXPECT_THAT(Build({To(COIN)}).reason, testing::HasSubstr("higher fee"));
    payTxFee = CFeeRate(0);
    Pay(COIN);
}

TEST_F(WaitingTest, CoinsWithLongHistoriesAreNotSpentTogether)
{
    const uint256 txid = Fund({100 * COIN, 100 * COIN, 100 * COIN}).GetHash();
    PayInARow({txid, 1}, 13);
    PayInARow({txid, 2}, 13);
    PayInARow({txid, 3}, 2);
    const CWalletTx& wtx = Pay(150 * COIN);
    EXPECT_EQ(wtx.vin.size(), 2u);
    EXPECT_EQ(Build({To(100 * COIN)}).reason,
              "Reach the current change limit,please try again later.");
}

}  // namespace
