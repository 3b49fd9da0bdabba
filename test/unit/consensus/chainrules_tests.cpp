#include "consensus/chainrules.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/subsidy.h"
#include "keys/address.h"
#include "primitives/transaction.h"

#include <gtest/gtest.h>

#include <utility>

namespace
{
CTxOut LockedUntil(int64_t height)
{
    return CTxOut(COIN, CScript(), height);
}
}  // namespace

TEST(ChainRules, BurnDecaysMonthly)
{
    const std::pair<int, CAmount> cases[] = {
        {943808, 0},
        {943809, 50000000000},
        {943809 + 17280, 47500000000},
        {943809 + 3 * 17280, 42869000000},
        {1092825, 33172000000},
        {1092826, 33172000000},
        {1092826 + 86400 * 60, 5000000000},
    };
    for (const auto& [height, burn] : cases) EXPECT_EQ(GetCancelledAmount(height), burn) << height;
}

TEST(ChainRules, PayloadsPayByStartedSteps)
{
    const std::pair<size_t, CAmount> cases[] = {
        {0, 0}, {4, 0}, {5, 10000}, {300, 10000}, {301, 20000}, {3000, 100000}, {3001, -1}};
    for (const auto& [size, fee] : cases) {
        CMutableTransaction tx;
        tx.vout.resize(2);
        tx.vout[0].vReserve.resize(4);
        tx.vout[1].vReserve.resize(size);
        EXPECT_EQ(GetTxAdditionalFee(tx), fee) << size;
    }
}

TEST(ChainRules, LocksEndAndCountInMonths)
{
    const int J = g_nStartJPOSHeight;
    g_nChainHeight = J + 100;
    // Height of the transaction, its version, unlock height, still locked, months.
    const struct {
        int height, version;
        int64_t unlock;
        bool locked;
        int months;
    } cases[] = {
        {J, 103, J + 86400, true, 1},
        {J, 103, J + 86401, true, 2},
        {J, 103, J + 80000, false, 1},                  // shorter than any lock may be
        {J - 1000, 102, J - 1000 + 17280, true, 1},     // ends after the switch: five times as far
        {J - 20000, 102, J - 20000 + 17280, false, 1},  // over
        {J, 0, J + 86400, false, 0},
        {J, 103, 0, false, 0},
        {J, 102, J + 20000, true, 1},  // begins after the switch: blocks of 30 seconds
    };
    for (const auto& c : cases) {
        EXPECT_EQ(IsLockedTxOutByHeight(c.height, LockedUntil(c.unlock), c.version), c.locked)
            << c.unlock;
        EXPECT_EQ(GetLockedMonthByHeight(c.height, LockedUntil(c.unlock), c.version), c.months)
            << c.unlock;
    }
    EXPECT_EQ(GetLockedMonthByHeight(2571839, LockedUntil(2571839 + 16129), 102), 1)
        << "a collateral of six days";
    // An output with an absurd length is no error.
    EXPECT_EQ(GetLockedMonthByHeight(J, LockedUntil(J + 1000 * 86400), 103), 120);
    g_nChainHeight = -1;
}

TEST(Subsidy, FollowsTheScheduleOfTheMainNetwork)
{
    SelectParams("main");
    const Consensus::Params& params = Params().GetConsensus();
    EXPECT_EQ(GetBlockSubsidy(0x1e0ffff0, 807084, params, true), 2100000000000000);
    EXPECT_EQ(GetBlockSubsidy(0x1b012345, 807085, params), 360295191);
    EXPECT_EQ(GetBlockSubsidy(0x1b012345, 807085, params, true), 40032799);

    const std::pair<int, CAmount> produced[] = {
        {1109102, 55919285}, {1109103, 62132538}, {1935900, 62132538}, {1935901, 57694500}};
    for (const auto& [height, amount] : produced) {
        EXPECT_EQ(GetJPOSBlockSubsidy(height, params), amount) << height;
    }

    const std::pair<int, CAmount> payments[] = {
        {158000, 2000}, {158001, 2500}, {300000, 4750}, {313521, 5000}, {1092826, 5000}};
    for (const auto& [height, amount] : payments) {
        EXPECT_EQ(GetMasternodePayment(height, 10000), amount) << height;
    }
}

TEST(ChainRules, CoinbasesMature)
{
    SelectParams("main");
    const struct {
        int coinbase, firstSpend;
    } cases[] = {
        {1000, 1100},
        {1092726, 1092826},     // still before the switch
        {1092900, 1093400},
        {1092800, 1093196},     // 26 mined blocks, then five produced ones for each that is missing
        {1092825, 1093321},
        {1092826, 1093326},
    };
    for (const auto& c : cases) {
        EXPECT_FALSE(IsCoinbaseMature(c.coinbase, c.firstSpend - 1)) << c.coinbase;
        EXPECT_TRUE(IsCoinbaseMature(c.coinbase, c.firstSpend)) << c.coinbase;
    }
}

TEST(ChainRules, FixedAddressesHaveAFormOnEveryNetwork)
{
    for (const std::string& fixed :
         {g_strCancelledKovaAddress, g_strCancelledAssetAddress, g_strPutCandyAddress,
          g_strCancelledMoneroCandyAddress}) {
        SelectParams("main");
        EXPECT_EQ(OnSelectedNetwork(fixed), fixed);
        const CTxDestination holder = CQuenaryAddress(fixed).Get();
        for (const char* network : {"test", "regtest"}) {
            SelectParams(network);
            EXPECT_TRUE(CQuenaryAddress(OnSelectedNetwork(fixed)).Get() == holder) << network;
        }
    }
    SelectParams("main");
}
