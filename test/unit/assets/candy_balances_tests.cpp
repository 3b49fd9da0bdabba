/*
 * Checks the candy balances and totals kept in the database against the plain model of CandyChain.
 * Blocks are connected and disconnected, and the amounts read back for a candy height must match
 * what the model held after that block. Further tests cover the heights for which an answer is
 * refused, which coins count towards a total, and the announcement of new candy heights by a
 * background thread.
 */
#include "assets/candy/balances.h"
#include "assets/chainhooks.h"
#include "candy_chain.h"
#include "log_capture.h"
#include "storage/databases.h"

#include <boost/thread/thread.hpp>

#include <future>
#include <random>

using CandyBalancesTest = CandyChain;

TEST_F(CandyBalancesTest, EveryHeightIsToldThroughReorganisations)
{
    // The fixed seed makes each run draw the same chain, so a failure can be repeated.
    std::mt19937 random(1);
    const auto pick = [&](int below) { return int(random() % below); };
    const auto connect = [&](int count) {
        for (int i = 0; i < count; ++i) {
            Amounts changes;
            // Draws up to three changes; an address drawn twice keeps the later one. About a third
            // of the draws that hit a holder empty the address, which exercises balances that
            // return to zero.
            for (int n = pick(4); n > 0; --n) {
                const std::string address = Address(pick(12));
                const CAmount nHeld = blocks.empty() ? 0 : blocks.back().held[address];
                const CAmount nChange = nHeld > 0 && pick(3) == 0 ? -nHeld : 1 + pick(100);
                changes[address] = nChange;
            }
            Connect(changes, pick(10) == 0);
        }
    };
    connect(50);
    for (int round = 0; round < 8; ++round) {
        // Each round takes off 45 blocks and adds 100, a gain of 55, so 50 blocks grow to 490
        // after eight rounds. Blocks below the fork survive and are checked again with the new
        // ones.
        for (int i = 0; i < 45; ++i) Disconnect();
        connect(100);
        for (const int nHeight : CandyHeights()) {
            const Amounts& held = blocks[nHeight - FIRST].held;
            // Addresses 0 to 11 take part in the changes; number 12 never holds anything and must
            // be told as 0. Starting from -1 exposes a call that succeeds without setting the
            // amount.
            for (int i = 0; i < 13; ++i) {
                CAmount nAmount = -1;
                ASSERT_TRUE(GetAddressAmountByHeight(nHeight, Address(i), nAmount));
                const auto expected = held.find(Address(i));
                ASSERT_EQ(nAmount, expected == held.end() ? 0 : expected->second)
                    << "address " << i << " at " << nHeight;
            }
        }
    }
    EXPECT_GT(CandyHeights().size(), 10u);
    while (!blocks.empty()) Disconnect();
    EXPECT_EQ(ReadBalance(*pblocktree, Address(0)), 0);
}

TEST_F(CandyBalancesTest, RefusedHeights)
{
    Connect({{Address(1), 5}}, true);
    CAmount nAmount = 0;
    EXPECT_TRUE(GetAddressAmountByHeight(FIRST, Address(1), nAmount));
    EXPECT_EQ(nAmount, 5);
    // The caller only gets false, so the reason for a refusal is looked up in the log.
    EXPECT_NE(LogOf([&] {
                  EXPECT_FALSE(GetAddressAmountByHeight(FIRST - 1, Address(1), nAmount));
              }).find("no candy was put at 99"),
              std::string::npos);
    // Moves the height without adding blocks. At a distance of 51841 the candy is one block too
    // old.
    g_nChainHeight = FIRST + 51841;
    EXPECT_NE(LogOf([&] {
                  EXPECT_FALSE(GetAddressAmountByHeight(FIRST, Address(1), nAmount));
              }).find("out of 3 months"),
              std::string::npos);
}

TEST_F(CandyBalancesTest, ThreeMonthsInBlocks)
{
    SwitchHeights heights;
    heights.startJpos = 1'000'000;
    const ScopedHeights scope(heights);
    // From the change of spacing on, the window is 259200 blocks, and before it 51840, a fifth of
    // that. Each limit is still inside and one block more is outside.
    EXPECT_TRUE(IsWithinThreeMonths(1'000'000, 1'259'200));
    EXPECT_FALSE(IsWithinThreeMonths(1'000'000, 1'259'201));
    EXPECT_TRUE(IsWithinThreeMonths(900'000, 951'840));
    EXPECT_FALSE(IsWithinThreeMonths(900'000, 951'841));
    EXPECT_TRUE(IsWithinThreeMonths(999'999, 1'259'199)) << "across the change of the spacing";
}

// The share of an address is a part of what can still be spent.
TEST_F(CandyBalancesTest, CoinsThatEndedCountForNobody)
{
    Connect({{Address(1), 70}, {OnSelectedNetwork(g_strCancelledKovaAddress), 20}}, true);
    CAmount nTotal = 0;
    ASSERT_TRUE(pblocktree->Read_CandyHeight_TotalAmount_Index(FIRST, nTotal));
    const CBlockIndex& tip = *chainActive.Tip();
    // The 20 units at the cancelled address are taken off, while the 70 of a normal address make
    // no difference to the total.
    EXPECT_EQ(nTotal, GetCreatedCoins(tip) - 20);
}

// The old blocks forgot what superblocks pay, so the shares of the holders exceeded the candy.
TEST_F(CandyBalancesTest, TheExactRulesBeginWithWhatTheAddressesHold)
{
    SwitchHeights heights;
    heights.exactRules = FIRST + 2;
    const ScopedHeights scope(heights);
    SelectParams("regtest");
    const auto totalAt = [](int height) {
        CAmount total = 0;
        EXPECT_TRUE(pblocktree->Read_CandyHeight_TotalAmount_Index(height, total)) << height;
        return total;
    };
    const CAmount superblock = 30'000'000 * COIN;
    Connect({{Address(1), superblock}, {OnSelectedNetwork(g_strCancelledKovaAddress), 20}}, true);
    Connect({{Address(2), 70}}, true);
    const CAmount before = totalAt(FIRST + 1);
    // At heights 100 and 101 the old rule applies, and the total stays below what address 1 alone
    // holds.
    EXPECT_LT(before, superblock);
    // At height 102 the total starts from the balances: the superblock amount, 70 and the coins of
    // the new block, without the 20 at the cancelled address. Block 103 adds only its own coins.
    // The second round repeats this after three blocks were undone, to show that undoing restores
    // the old total at 101.
    for (int round = 0; round < 2; ++round) {
        Connect({}, true);
        const CBlockIndex& tip = *chainActive.Tip();
        const CAmount created = GetCreatedCoins(tip);
        EXPECT_EQ(totalAt(FIRST + 2), superblock + 70 + created);
        Connect({}, true);
        EXPECT_EQ(totalAt(FIRST + 3), superblock + 70 + 2 * created);
        Disconnect();
        Disconnect();
        Disconnect();
        Connect({{Address(2), 70}}, true);
        EXPECT_EQ(totalAt(FIRST + 1), before);
    }
}

TEST_F(CandyBalancesTest, NewHeightsAreAnnouncedOnceTheyAreInTheChain)
{
    Connect({}, true);
    Disconnect();  // never told
    Connect();
    // A promise takes a value only once, so a second announcement would throw instead of passing
    // unnoticed.
    std::promise<std::pair<int, CAmount>> told;
    const boost::signals2::scoped_connection connection =
        NotifyCandyHeight.connect([&](int nHeight, CAmount nTotal) {
            told.set_value({nHeight, nTotal});
        });
    Connect({}, true);
    boost::thread thread(ThreadCalculateAddressAmount);
    CAmount nTotal = 0;
    ASSERT_TRUE(pblocktree->Read_CandyHeight_TotalAmount_Index(FIRST + 1, nTotal));
    EXPECT_EQ(told.get_future().get(), std::pair(FIRST + 1, nTotal));
    // The thread must have ended before the promise and the connection go out of scope.
    thread.interrupt();
    thread.join();
}
