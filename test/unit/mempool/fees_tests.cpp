/*
 * Tests what the pool learns about fees from the blocks that take its transactions, and how it
 * saves and reads that knowledge. Learn feeds transactions of two fee rates through addUnchecked
 * and removeForBlock, after which the estimates must tell the rates apart. For the file format,
 * Reads writes an Estimate field by field in the order the pool expects, so that a test can spoil
 * one value at a time.
 */
#include "mempool/fees.h"
#include "pool_fixture.h"
#include "serialize/streams.h"
#include "util/version.h"

#include <cstdio>
#include <limits>

namespace
{
class Estimates : public PoolTest
{
protected:
    // A block for each step: transactions of the first rate are confirmed at once, those of the
    // second one after five blocks.
    void Learn(int blocks, CAmount fastRate, CAmount slowRate)
    {
        std::vector<std::vector<CTransaction>> slow;
        for (int i = 0; i < blocks; ++i) {
            std::vector<CTransaction> mined;
            slow.emplace_back();
            for (int j = 0; j < 4; ++j) {
                mined.push_back(AddAt(fastRate));
                slow.back().push_back(AddAt(slowRate));
            }
            if (slow.size() > 5) {
                // In step 5 the queue holds six batches, so the first, entered at HEIGHT, goes
                // into block HEIGHT + 6.
                mined.insert(mined.end(), slow.front().begin(), slow.front().end());
                slow.erase(slow.begin());
            }
            std::vector<CTransactionPtr> conflicts;
            // The height rises before the block is handled, so a fast transaction confirms one
            // block after the height of its entry.
            pool.removeForBlock(mined, ++height, conflicts);
        }
    }

    CTransaction AddAt(CAmount rate)
    {
        const CTransaction tx = Draft({Coin()});
        // The rate is for 1000 bytes: at 50000 a transaction of 200 bytes pays 10000. The division
        // rounds down, hence the tolerances in the tests.
        const CAmount fee = rate * tx.GetTotalSize() / 1000;
        const CTxMemPoolEntry entry(std::make_shared<const CTransaction>(tx), fee, START, 0, height,
                                    true, 0, false, 1, LockPoints());
        pool.addUnchecked(tx.GetHash(), entry, coins, {});
        return tx;
    }

    unsigned int height = HEIGHT;
};

// The defaults form a minimal set that is accepted: two buckets with ascending bounds, and one row
// of confirmations with an entry for each bucket.
struct Stats {
    double decay = 0.5;
    std::vector<double> bounds{1000, 2000};
    std::vector<double> values{0, 0};
    std::vector<double> counts{0, 0};
    std::vector<std::vector<double>> confirmed{{0, 0}};
};

struct Estimate {
    int32_t required = 120000;
    int32_t height = 7;
    Stats fees;
    Stats priorities;
    int missingBytes = 0;
};

bool Reads(CTxMemPool& pool, const Estimate& content)
{
    CDataStream data(SER_DISK, CLIENT_VERSION);
    data << content.required << int32_t{CLIENT_VERSION} << content.height;
    for (const Stats* stats : {&content.fees, &content.priorities}) {
        data << stats->decay << stats->bounds << stats->values << stats->counts << stats->confirmed;
    }
    CAutoFile file(std::tmpfile(), SER_DISK, CLIENT_VERSION);
    file.write(data.data(), data.size() - content.missingBytes);
    std::rewind(file.Get());
    return pool.ReadFeeEstimates(file);
}
}  // namespace

TEST_F(Estimates, LearnWhatGetsConfirmed)
{
    int target = 0;
    EXPECT_EQ(pool.estimateFee(2), CFeeRate(0));
    EXPECT_EQ(pool.estimateSmartFee(3, &target), CFeeRate(0));
    // Finding nothing, the search went on to the highest target, 25.
    EXPECT_EQ(target, 25);
    EXPECT_EQ(pool.estimatePriority(1), -1);

    Learn(250, 50000, 5000);
    EXPECT_NEAR(pool.estimateFee(1).GetFeePerK(), 50000, 100);
    EXPECT_NEAR(pool.estimateFee(4).GetFeePerK(), 50000, 100);
    // The slow transactions take six blocks, so target 4 still needs the fast rate and 8 does not.
    EXPECT_NEAR(pool.estimateFee(8).GetFeePerK(), 5000, 100);
    for (const int outOfRange : {-1, 0, 26}) {
        EXPECT_EQ(pool.estimateFee(outOfRange), CFeeRate(0));
        EXPECT_EQ(pool.estimateSmartFee(outOfRange, &target), CFeeRate(0));
        // An invalid target comes back unchanged.
        EXPECT_EQ(target, outOfRange);
        EXPECT_EQ(pool.estimateSmartPriority(outOfRange, &target), -1);
    }

    // A restart keeps what was learned.
    CAutoFile file(std::tmpfile(), SER_DISK, CLIENT_VERSION);
    ASSERT_TRUE(pool.WriteFeeEstimates(file));
    std::rewind(file.Get());
    CTxMemPool restarted{CFeeRate(RELAY_FEE)};
    ASSERT_TRUE(restarted.ReadFeeEstimates(file));
    EXPECT_EQ(restarted.estimateFee(4), pool.estimateFee(4));

    restarted.UpdateMinFee(CFeeRate(RELAY_FEE));
    EXPECT_EQ(restarted.estimateFee(4), pool.estimateFee(4)) << "the same rate is no change";
    restarted.UpdateMinFee(CFeeRate(10000));
    // Another minimum starts the estimates afresh, and what was learned is gone.
    EXPECT_EQ(restarted.estimateFee(4), CFeeRate(0));
}

TEST_F(Estimates, AnswerNothingBelowThePoolsMinimum)
{
    Learn(250, 50000, 5000);
    AddAt(90000);
    // Empties the pool. The transaction paying 90000 goes last and sets the minimum to its rate
    // plus RELAY_FEE, above the 50000 that was learned.
    pool.TrimToSize(0);
    EXPECT_NEAR(pool.estimateSmartFee(4).GetFeePerK(), 90000 + RELAY_FEE, 10);
    EXPECT_EQ(pool.estimateSmartPriority(4), 3.7e24);
}

TEST_F(Estimates, DamagedFilesAreRefused)
{
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    constexpr double infinity = std::numeric_limits<double>::infinity();
    const std::vector<double> many(1001);
    const std::pair<const char*, std::function<void(Estimate&)>> damages[] = {
        {"newer version", [](Estimate& e) { e.required = CLIENT_VERSION + 1; }},
        {"height", [](Estimate& e) { e.height = -1; }},
        {"cut off", [](Estimate& e) { e.missingBytes = 1; }},
        {"no decay", [](Estimate& e) { e.fees.decay = 1; }},
        {"decay is no number", [&](Estimate& e) { e.fees.decay = nan; }},
        {"one bucket", [](Estimate& e) { e.fees.bounds = {1}; }},
        {"many buckets", [&](Estimate& e) { e.fees.bounds = many; }},
        {"unsorted",
         [](Estimate& e) {
             e.fees.bounds = {2, 1};
         }},
        {"equal bounds",
         [](Estimate& e) {
             e.fees.bounds = {1, 1};
         }},
        {"endless bound",
         [&](Estimate& e) {
             e.fees.bounds = {1, infinity};
         }},
        {"values", [](Estimate& e) { e.fees.values = {1}; }},
        {"value is no number",
         [&](Estimate& e) {
             // Two entries keep the length right, so that only the value is wrong.
             e.fees.values = {1, nan};
         }},
        {"counts",
         [](Estimate& e) {
             e.priorities.counts = {1, 2, 3};
         }},
        {"no rows", [](Estimate& e) { e.priorities.confirmed.clear(); }},
        {"many rows",
         [](Estimate& e) {
             e.priorities.confirmed.assign(1009, {0, 0});
         }},
        {"short row",
         [](Estimate& e) {
             // The first row is whole, so the check must reach the later ones.
             e.priorities.confirmed = {{0, 0}, {0}};
         }},
    };
    for (const auto& [name, damage] : damages) {
        Estimate content;
        // A fresh Estimate, which is accepted undamaged further down, ties each refusal to its
        // damage.
        damage(content);
        EXPECT_FALSE(Reads(pool, content)) << name;
    }

    // The smallest file that makes sense also rules what the pool does next.
    AddAt(5000);
    ASSERT_TRUE(Reads(pool, Estimate()));
    // This rate is above the top bound of 2000 that was just read. Target 2 finds nothing because
    // the file had a single row.
    const CTransaction above = AddAt(1000000);
    std::vector<CTransactionPtr> conflicts;
    pool.removeForBlock({above}, ++height, conflicts);
    EXPECT_EQ(pool.estimateSmartFee(1), CFeeRate(0));
    EXPECT_EQ(pool.estimateFee(2), CFeeRate(0));
}
