// The wallet's own requests.
#include "unit/wallet/spend_fixture.h"

#include "chain/chain.h"
#include "connections/connman.h"
#include "mempool/settings.h"
#include "mempool/txmempool.h"
#include "quicklock/quicklock.h"
#include "script/sign.h"
#include "support/sporks.h"
#include "wallet/fees.h"

TEST_F(SpendTest, APaymentThatCannotBeLockedGoesOutAsAnOrdinaryOne)
{
    const CTransaction funds = Fund({10 * COIN, 10 * COIN, 10 * COIN, 10 * COIN, 10 * COIN});
    CConnman connman;
    uint32_t coin = 0;
    const auto locks = [&](CAmount fee, int64_t unlockHeight) {
        CMutableTransaction tx;
        tx.vin.emplace_back(COutPoint(funds.GetHash(), ++coin));
        tx.vout.emplace_back(10 * COIN - fee, chain.script, unlockHeight);
        EXPECT_TRUE(SignSignature(*wallet, mine, tx, 0, SIGHASH_ALL));
        CWalletTx wtx(wallet.get(), tx);
        CReserveKey changeKey(wallet.get());
        EXPECT_TRUE(wallet->CommitTransaction(wtx, changeKey, &connman, {.quicklock = true}));
        EXPECT_TRUE(mempool.exists(wtx.GetHash()));
        return quicklock.HasTxLockRequest(wtx.GetHash());
    };
    EXPECT_FALSE(locks(100000, 0));  // the coin is too new
    chain.Mine(5);
    EXPECT_FALSE(locks(99999, 0));
    EXPECT_FALSE(locks(100000, chainActive.Height() + 1 + 86400));
    {
        const ScopedSpork noLocks(SPORK_2_QUICKLOCK_ENABLED, ScopedSpork::OFF);
        EXPECT_FALSE(locks(100000, 0));
    }
    EXPECT_TRUE(locks(100000, 0));
    quicklock.Clear();
}

TEST_F(SpendTest, AUserWhoLoweredTheFeeStillPaysForALock)
{
    Fund({100 * COIN});
    chain.Mine(5);
    const CFeeRate relayFee = minRelayTxFee, least = minTxFee, chosen = payTxFee;
    minRelayTxFee = CFeeRate(1);
    minTxFee = CFeeRate(1);
    payTxFee = CFeeRate(1);
    const std::vector<CRecipient> many(
        300, CRecipient{.scriptPubKey = chain.script, .nAmount = COIN / 10});
    for (const bool wanted : {false, true}) {
        CWalletTx wtx;
        CReserveKey changeKey(wallet.get());
        CAmount fee = 0;
        int changePosition = -1;
        std::string error;
        ASSERT_TRUE(wallet->CreateTransaction(many, wtx, changeKey, fee, changePosition, error,
                                              {.quicklock = wanted}))
            << error;
        EXPECT_EQ(quicklock.CanRequestLock(wtx), wanted) << fee;
    }
    minRelayTxFee = relayFee;
    minTxFee = least;
    payTxFee = chosen;
}
