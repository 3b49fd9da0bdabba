/*
 * Shows how a pool gives up transactions, by age, by memory or by being cleared, and what minimum
 * fee rate it asks for afterwards. The memory limits come from the pool's own measured usage, so
 * that a single byte can decide whether something must go. The clock is mocked and blocks come
 * only through MineBlock, since the fading of the fee needs both a block and time after it.
 */
#include "pool_fixture.h"

namespace
{
class Limits : public PoolTest
{
protected:
    CAmount MinFee(size_t sizeLimit) { return pool.GetMinFee(sizeLimit).GetFeePerK(); }
    void MineBlock()
    {
        std::vector<CTransactionPtr> conflicts;
        pool.removeForBlock({}, ++height, conflicts);
    }
    unsigned int height = HEIGHT;
};
}  // namespace

TEST_F(Limits, OldTransactionsTakeTheirDescendantsAlong)
{
    const CTransaction parent = Draft({Coin()});
    Add(parent, 1000, START - 100);
    Add(Draft({{parent.GetHash(), 0}}), 1000, START);
    const CTransaction young = Draft({Coin()});
    Add(young, 1000, START - 99);

    // An entry must be older than the cutoff, not just as old: parent stays at START - 100 and
    // goes at START - 99. Its child goes with it despite the later time, while young is exactly at
    // the cutoff and stays.
    EXPECT_EQ(pool.Expire(START - 100), 0);
    EXPECT_EQ(pool.Expire(START - 99), 2);
    EXPECT_EQ(pool.size(), 1u);
    EXPECT_TRUE(pool.exists(young.GetHash()));
}

TEST_F(Limits, TrimmingEvictsTheCheapestPackage)
{
    const COutPoint coin = Coin();
    const CTransaction cheap = Draft({coin});
    const CTransaction child = Draft({{cheap.GetHash(), 0}});
    const CTransaction dear = Draft({Coin()});
    Add(cheap, 100);
    Add(child, 200);
    Add(dear, 1000);

    std::vector<uint256> unused;
    pool.TrimToSize(pool.DynamicMemoryUsage(), &unused);
    EXPECT_EQ(pool.size(), 3u);
    // One byte too many costs a whole package: cheap and child pay 300 for two transactions, dear
    // pays 1000 for one.
    pool.TrimToSize(pool.DynamicMemoryUsage() - 1, &unused);
    EXPECT_EQ(pool.size(), 1u);
    EXPECT_TRUE(pool.exists(dear.GetHash()));
    // No transaction in the pool spends the coins of the evicted ones' parents any more.
    EXPECT_EQ(std::set(unused.begin(), unused.end()), (std::set{coin.hash, cheap.GetHash()}));

    pool.PrioritiseTransaction(uint256(), "", 0, 1);
    pool.TrimToSize(0);
    EXPECT_EQ(pool.size(), 0u);
}

TEST_F(Limits, MinimumFeeRisesWithEvictionAndFadesAfterABlock)
{
    EXPECT_EQ(MinFee(1), 0);
    const CTransaction tx = Draft({Coin()});
    Add(tx, 5 * tx.GetTotalSize());  // 5000 for 1000 bytes
    pool.TrimToSize(0);
    Add(Draft({Coin()}));
    const size_t usage = pool.DynamicMemoryUsage();

    // The evicted rate of 5000 plus the relay fee of 1000.
    EXPECT_EQ(MinFee(usage), 6000);
    SetMockTime(START + 86400);
    EXPECT_EQ(MinFee(usage), 6000) << "no block yet";

    int64_t now = START + 86400;
    MineBlock();
    const auto after = [&](int64_t seconds, size_t limit) {
        SetMockTime(now += seconds);
        return MinFee(limit);
    };
    EXPECT_EQ(after(10, usage), 6000) << "too soon for a step";
    // More blocks do not hold it up.
    for (int i = 0; i < 1439; ++i) {
        SetMockTime(now += 30);
        MineBlock();
    }
    // 10 + 1439 * 30 + 20 seconds make 43200, the twelve hours in which 6000 halves.
    EXPECT_EQ(after(20, usage), 3000);
    // The 2 added puts half of the limit at usage + 1, just above the usage. Six hours are then
    // enough to halve the rate, and below a quarter three are.
    EXPECT_EQ(after(6 * 3600, 2 * usage + 2), 1500) << "faster while less than half full";
    EXPECT_EQ(after(3 * 3600, 4 * usage + 4), RELAY_FEE) << "750, but never below the relay fee";
    EXPECT_EQ(after(12 * 3600, usage), 0) << "below half of the relay fee";
    EXPECT_EQ(after(1, usage), 0);
}

TEST_F(Limits, PayloadsAreCounted)
{
    const size_t before = pool.DynamicMemoryUsage();
    CMutableTransaction tx = Draft({Coin()}, 30);
    for (CTxOut& out : tx.vout) out.vReserve.resize(3000);
    Add(tx);
    EXPECT_GT(pool.DynamicMemoryUsage() - before, 30 * 3000u);
}

TEST_F(Limits, ClearingKeepsPriorities)
{
    const CTransaction tx = AddChain(3)[0];
    pool.PrioritiseTransaction(tx.GetHash(), "", 0, 77);
    // An eviction raises the minimum fee, so that clear has something to reset.
    pool.TrimToSize(pool.DynamicMemoryUsage() - 1);
    pool.clear();
    EXPECT_EQ(pool.size(), 0u);
    EXPECT_EQ(MinFee(1), 0);
    EXPECT_EQ(Add(tx, 100)->GetModifiedFee(), 177);
}

TEST_F(Limits, HoldInALargePool)
{
    // 7919 shares no factor with 10000, so each chain pays a fee of its own between 1000 and
    // 10999.
    for (int i = 0; i < 5000; ++i) AddChain(4, 1000 + i * 7919 % 10000);
    ASSERT_EQ(pool.size(), 20000u);
    pool.check(coins);

    const size_t limit = pool.DynamicMemoryUsage() / 2;
    pool.TrimToSize(limit);
    EXPECT_LE(pool.DynamicMemoryUsage(), limit);
    EXPECT_NEAR(pool.size(), 10000, 500);
    // The transactions that are left pay more than the evicted ones.
    const auto& cheapest = *pool.mapTx.get<descendant_score>().begin();
    // MinFee has the relay fee on top of the best evicted rate, so it is added on this side too.
    EXPECT_GE(CFeeRate(cheapest.GetModFeesWithDescendants(), cheapest.GetSizeWithDescendants())
                      .GetFeePerK() +
                  RELAY_FEE,
              MinFee(limit));
}
