#include "consensus/chainparams.h"
#include "consensus/subsidy.h"
#include "consensus/superblocks.h"
#include "primitives/payload_class.h"
#include "support/sporks.h"
#include "validation/payeehooks.h"
#include "voters.h"

#include <gmock/gmock.h>

namespace
{
constexpr CAmount REWARD = 50 * COIN;

class CoinbaseRulesTest : public VotersTest
{
protected:
    CMutableTransaction Coinbase(CAmount value = REWARD) const
    {
        CMutableTransaction coinbase;
        coinbase.vin.resize(1);
        coinbase.vout.emplace_back(value, node.chain.script);
        return coinbase;
    }

    bool MayPay(int height, const CScript& payee, CAmount surplus = 0) const
    {
        const CAmount share = GetMasternodePayment(height, REWARD) + surplus;
        CMutableTransaction coinbase = Coinbase(REWARD - share);
        coinbase.vout.emplace_back(share, payee);
        return IsBlockPayeeValid(CTransaction(coinbase), height, REWARD);
    }

    // Whether a coinbase may take that much beyond the reward: by the chain's own rule, and by what
    // this node has heard.
    bool IsValid(int height, CAmount surplus) const
    {
        std::string error;
        const bool valid =
            IsBlockValueValid(CTransaction(Coinbase(REWARD + surplus)), height, REWARD, error);
        EXPECT_EQ(valid, error.empty());
        return valid;
    }
    bool IsExpected(int height, CAmount surplus) const
    {
        return IsBlockValueExpected(CTransaction(Coinbase(REWARD + surplus)), height, REWARD);
    }

    ScopedSpork enforcement{SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT, 0};
};

TEST_F(CoinbaseRulesTest, SixVotesBindTheHeightToTheExactShare)
{
    const CScript stranger = NewPayee();
    const int height = TIP + 1;
    EXPECT_TRUE(MayPay(height, stranger));
    Tally(height, alice, 5);
    Tally(height, bob, 5);
    EXPECT_TRUE(MayPay(height, stranger));

    Tally(height, bob, 1);
    EXPECT_TRUE(MayPay(height, bob));
    EXPECT_FALSE(MayPay(height, bob, 1));
    EXPECT_FALSE(MayPay(height, bob, -1));
    EXPECT_FALSE(MayPay(height, alice));
    Tally(height, alice, 1);
    EXPECT_TRUE(MayPay(height, alice));
    EXPECT_FALSE(MayPay(height, stranger));

    enforcement.Set(ScopedSpork::OFF);
    EXPECT_TRUE(MayPay(height, stranger));
}

// The second output says whom the chain records as paid, and so who may produce.
TEST_F(CoinbaseRulesTest, NobodyElseIsPaidInThePlaceOfTheVotedOne)
{
    const int height = TIP + 1;
    Tally(height, alice, 6);
    const CAmount share = GetMasternodePayment(height, REWARD);
    CMutableTransaction coinbase = Coinbase(REWARD - 2 * share);
    coinbase.vout.emplace_back(share, bob);
    coinbase.vout.emplace_back(share, alice);
    EXPECT_FALSE(IsBlockPayeeValid(CTransaction(coinbase), height, REWARD));
    std::swap(coinbase.vout[1], coinbase.vout[2]);
    EXPECT_TRUE(IsBlockPayeeValid(CTransaction(coinbase), height, REWARD));
}

TEST_F(CoinbaseRulesTest, AShareThatCannotBeSpentIsNoPayment)
{
    const int height = TIP + 1;
    Tally(height, alice, 6);
    const CTxOut share(GetMasternodePayment(height, REWARD), alice);
    const auto mayPay = [&](const CTxOut& out) {
        CMutableTransaction coinbase = Coinbase(REWARD - out.nValue);
        coinbase.vout.push_back(out);
        return IsBlockPayeeValid(CTransaction(coinbase), height, REWARD);
    };
    CTxOut locked = share, ofUnknownClass = share;
    locked.nUnlockedHeight = height + 1000000;
    ofUnknownClass.vReserve.resize(PAYLOAD_HEADER_BYTES + 1, 0xEE);
    EXPECT_TRUE(mayPay(share));
    EXPECT_FALSE(mayPay(locked));
    EXPECT_FALSE(mayPay(ofUnknownClass));
}

TEST_F(CoinbaseRulesTest, InTheBudgetWindowItsOwnSporkDecides)
{
    const int height = Params().GetConsensus().nBudgetPayStartHeight;
    node.chain.Mine(height - PAYMENT_SCORE_DEPTH - TIP);
    Tally(height, alice, 6);
    ScopedSpork budgets(SPORK_13_OLD_SUPERBLOCK_FLAG, 0);
    EXPECT_TRUE(MayPay(height, bob));
    EXPECT_TRUE(IsExpected(height, COIN));

    budgets.Set(ScopedSpork::OFF);
    enforcement.Set(ScopedSpork::OFF);
    EXPECT_FALSE(MayPay(height, bob));
    EXPECT_FALSE(IsExpected(height, 1));
    EXPECT_TRUE(IsValid(height, 1));
    EXPECT_FALSE(IsValid(height - 1, 1));
}

TEST_F(CoinbaseRulesTest, WithoutATriggerASuperblockIsValidButNotExpected)
{
    int height = Params().GetConsensus().nSuperblockStartHeight;
    while (!IsSuperblockHeight(height)) ++height;
    const CAmount limit = GetSuperblockPaymentsLimit(height);
    for (const int64_t spork : {int64_t{0}, ScopedSpork::OFF}) {
        const ScopedSpork superblocks(SPORK_9_SUPERBLOCKS_ENABLED, spork);
        EXPECT_TRUE(IsExpected(height, 0));
        EXPECT_FALSE(IsExpected(height, 1));
        EXPECT_TRUE(IsValid(height, limit));
        EXPECT_FALSE(IsValid(height, limit + 1));
        EXPECT_FALSE(IsValid(height + 1, 1));
    }
}

TEST_F(CoinbaseRulesTest, ANewCoinbasePaysTheVotedPayeeElseTheQueue)
{
    const int height = TIP + 1;
    const auto fill = [&] {
        CMutableTransaction coinbase = Coinbase();
        CTxOut payment;
        std::vector<CTxOut> superblock;
        FillBlockPayments(coinbase, height, REWARD, payment, superblock);
        EXPECT_EQ(CTransaction(coinbase).GetValueOut(false), REWARD);
        EXPECT_EQ(payment, coinbase.vout.size() == 2 ? coinbase.vout[1] : CTxOut());
        return payment;
    };
    EXPECT_TRUE(fill().IsNull());

    const TestMasternode& only = masternodes.Add();
    EXPECT_EQ(fill(), CTxOut(GetMasternodePayment(height, REWARD), only.Payee()));
    Tally(height, alice, 1);
    EXPECT_EQ(fill().scriptPubKey, alice);
    enforcement.Set(ScopedSpork::OFF);
    EXPECT_TRUE(fill().IsNull());
}
}  // namespace
