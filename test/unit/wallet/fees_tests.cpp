#include "wallet/fees.h"

#include "mempool/settings.h"
#include "mempool/txmempool.h"
#include "util/random.h"

#include <gtest/gtest.h>

namespace
{
// Wallets that pay what is proposed, and producers who take the best payments first.
class Market : public testing::Test
{
protected:
    static constexpr unsigned int PAYMENT = 250;
    static constexpr unsigned int LARGE_PAYMENT = 75000;
    static constexpr size_t FULL_BLOCK = 750000;

    uint256 Offer(CAmount fee, unsigned int bytes = PAYMENT, bool clear = true,
                  uint32_t outputsRead = 0)
    {
        CMutableTransaction tx;
        tx.vin.emplace_back(uint256(), ++count);
        tx.vin[0].scriptSig.resize(bytes - CTransaction(tx).GetTotalSize());
        const CTxMemPoolEntry entry(std::make_shared<const CTransaction>(tx), fee, height, 0,
                                    height, clear, 0, false, 1, LockPoints(), outputsRead);
        pool.addUnchecked(entry.GetHash(), entry, coins, {});
        return entry.GetHash();
    }
    CAmount Proposed() const { return GetProposedFee(PAYMENT, 2, pool); }

    void MineBlock(size_t room = FULL_BLOCK, bool known = true)
    {
        std::vector<CTransaction> block;
        size_t bytes = 0;
        for (const CTxMemPoolEntry& entry : pool.mapTx.get<mining_score>()) {
            // Neither a free payment nor what spends its outputs.
            if (entry.GetFee() == 0 || !entry.WasClearAtEntry()) continue;
            if (bytes + entry.GetTxSize() > room) continue;
            bytes += entry.GetTxSize();
            block.push_back(entry.GetTx());
        }
        if (!known) pool.clear();
        std::vector<CTransactionPtr> conflicts;
        pool.removeForBlock(block, ++height, conflicts);
    }
    // More is offered, at very different rates, than blocks can hold.
    void MineBusyBlocks(int blocks)
    {
        for (; blocks > 0; --blocks) {
            for (int i = 0; i < 12; ++i) {
                Offer((50'000 + random(200'000)) * (LARGE_PAYMENT / 1000), LARGE_PAYMENT);
            }
            MineBlock();
            pool.Expire(height - 10);
        }
    }

    CTxMemPool pool{minRelayTxFee};
    CCoinsView nothing;
    CCoinsViewCache coins{&nothing};
    InsecureRand random{true};
    unsigned int height = 100;
    uint32_t count = 0;
};

// Payments lie slightly above what was proposed, since signatures may be shorter than reckoned. Ten
// percent instead of a third of one make a year of ten days. Dear ones weigh most while there are
// few others.
TEST_F(Market, AQuietNetworksFeeStaysWhereItIs)
{
    const CAmount usual = Proposed();
    for (int block = 0; block < 30'000; ++block) {
        const int payments = block < 25'000 ? 2 : block % 2;
        for (int i = 0; i < payments; ++i) Offer(Proposed() * 11 / 10);
        if (block == 29'000) {
            for (int i = 0; i < 700; ++i) Offer(500 * usual);
            for (int i = 0; i < 6; ++i) Offer(0, LARGE_PAYMENT);
            for (int i = 0; i < 6; ++i) Offer(500 * usual, LARGE_PAYMENT, false);
        }
        MineBlock();
        ASSERT_EQ(Proposed(), usual) << block;
    }
}

TEST_F(Market, ABusyNetworksPaymentsGetIntoTheNextBlock)
{
    MineBusyBlocks(600);
    int late = 0;
    for (int block = 0; block < 100; ++block) {
        const uint256 payment = Offer(Proposed());
        MineBusyBlocks(1);
        late += pool.exists(payment);
    }
    EXPECT_LE(late, 5);

    // Producers that have just started know no payments, and others choose to take few.
    for (int i = 0; i < 3; ++i) MineBlock(0);
    EXPECT_GT(Proposed(), 2 * fallbackFee.GetFee(PAYMENT));

    // A start empties the pool. The first payments that come tell enough.
    MineBlock(FULL_BLOCK, false);
    for (int i = 0; i < 6; ++i) Offer(100'000 * (LARGE_PAYMENT / 1000), LARGE_PAYMENT);
    EXPECT_GT(Proposed(), 2 * fallbackFee.GetFee(PAYMENT));

    // Nobody has to outbid the cheapest, however much of a block they fill.
    for (int block = 0; block < 3; ++block) {
        MineBlock();
        for (int i = 0; i < 6; ++i) Offer(minRelayTxFee.GetFee(LARGE_PAYMENT), LARGE_PAYMENT);
    }
    EXPECT_EQ(Proposed(), fallbackFee.GetFee(PAYMENT));

    // Nor dear ones that no block holds together.
    for (int i = 0; i < 6; ++i) {
        Offer(100'000 * (LARGE_PAYMENT / 1000), LARGE_PAYMENT, true, 1'000'000);
    }
    EXPECT_EQ(Proposed(), fallbackFee.GetFee(PAYMENT));

    // Nor when they went to the block's producer alone.
    MineBlock(FULL_BLOCK, false);
    EXPECT_EQ(Proposed(), fallbackFee.GetFee(PAYMENT));
}
}  // namespace
