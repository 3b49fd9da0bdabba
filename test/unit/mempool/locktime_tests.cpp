/*
 * Checks until when a transaction is held back: by its own lock time, by the sequences of its
 * inputs relative to the blocks that hold the spent coins, and by outputs locked up to a height.
 * Most cases sit on both sides of a border, because being off by one block or second is the likely
 * mistake. The fixture supplies a chain up to TIP with evenly spaced times, from which the
 * expected medians are computed. Spending builds the transactions, and a test that needs known
 * inputs replaces the random ones.
 */
#include "mempool/locktime.h"

#include "consensus/heights.h"
#include "net/timedata.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/syntheticchain.h"

namespace
{
constexpr int TIP = 1000;
constexpr uint32_t TIP_TIME = 1600000000;
// Blocks are 100 seconds apart, and the sixth of eleven lies five blocks back: 5 * 100.
constexpr int64_t MEDIAN_AGE = 500;  // of eleven blocks, the sixth

// Makes one input for each sequence. The random outpoints belong to no coin, so a lookup fails
// until a test sets prevout.
CMutableTransaction Spending(std::vector<uint32_t> sequences, int version = 103)
{
    CMutableTransaction tx;
    tx.nVersion = version;
    for (const uint32_t sequence : sequences) {
        tx.vin.emplace_back(COutPoint(GetRandHash(), 0), CScript(), sequence);
    }
    tx.vout.emplace_back(COIN, CScript() << OP_1);
    return tx;
}

class LockTimeTest : public SyntheticChain
{
protected:
    LockTimeTest() { MakeChain(TIP, TIP + 1, TIP_TIME); }
};
}  // namespace

TEST(FinalTx, ComparesHeightsAndTimes)
{
    // A lock ends only above its value: 100 still holds at height 100 and not at 101. From
    // 500000000 on the value is a time, and then even a height of 600000000 does not release it.
    const struct {
        uint32_t lockTime;
        int height;
        int64_t time;
        bool final;
    } cases[] = {
        {0, 0, 0, true},
        {100, 100, 0, false},
        {100, 101, 0, true},
        {499999999, 500000000, 0, true},
        {500000000, 600000000, 500000000, false},
        {500000000, 0, 500000001, true},
    };
    for (const auto& c : cases) {
        CMutableTransaction tx = Spending({0});
        tx.nLockTime = c.lockTime;
        EXPECT_EQ(IsFinalTx(tx, c.height, c.time), c.final) << c.lockTime;
        // With its only input final, the transaction ignores its lock time.
        tx.vin[0].nSequence = CTxIn::SEQUENCE_FINAL_VALUE;
        EXPECT_TRUE(IsFinalTx(tx, c.height, c.time));
    }
}

TEST_F(LockTimeTest, TheNextBlockJudgesByTheClockOrTheMedian)
{
    SetMockTime(TIP_TIME + 50);
    CMutableTransaction tx = Spending({0});
    // The next block has height TIP + 1, which is not above this lock.
    tx.nLockTime = TIP + 1;
    EXPECT_FALSE(CheckFinalTx(tx));
    tx.nLockTime = TIP;
    EXPECT_TRUE(CheckFinalTx(tx));
    tx.nLockTime = TIP_TIME;
    EXPECT_TRUE(CheckFinalTx(tx));
    // With these flags the median of the tip counts, TIP_TIME - 500, and no longer the clock at
    // TIP_TIME + 50.
    EXPECT_FALSE(CheckFinalTx(tx, STANDARD_LOCKTIME_VERIFY_FLAGS));
    tx.nLockTime = TIP_TIME - MEDIAN_AGE - 1;
    EXPECT_TRUE(CheckFinalTx(tx, STANDARD_LOCKTIME_VERIFY_FLAGS));
}

TEST_F(LockTimeTest, RelativeLocks)
{
    const uint32_t BY_TIME = 1U << 22;
    const uint32_t OFF = 1U << 31;
    // The median as of block 499, the parent of the block with the coin. Locks by time start from
    // there.
    const int64_t medianBefore500 = TIP_TIME - (TIP - 499) * 100 - MEDIAN_AGE;
    const struct {
        int version, flags;
        uint32_t sequence;
        // The last height and time at which the transaction is still held back, -1 for no lock. A
        // coin at 500 with sequence 10 gives 500 + 10 - 1 = 509. By time, 2 units of 512 seconds
        // give 1024 - 1 = 1023 after the median. Bits between the low sixteen and the flags do not
        // count, and version -1 is locked as 103 is, while version 1 is not.
        std::pair<int, int64_t> locks;
        int heightAfter;
    } cases[] = {
        {103, 1, 0, {499, -1}, 500},
        {103, 1, 10, {509, -1}, 500},
        {103, 1, 0x3f0000 | 10, {509, -1}, 500},
        {103, 1, BY_TIME | 2, {-1, medianBefore500 + 1023}, 500},
        {103, 1, OFF | 10, {-1, -1}, 0},
        {103, 0, 10, {-1, -1}, 500},
        {1, 1, 10, {-1, -1}, 500},
        {-1, 1, 10, {509, -1}, 500},
    };
    for (const auto& c : cases) {
        std::vector<int> heights{500};
        EXPECT_EQ(CalculateSequenceLocks(Spending({c.sequence}, c.version), c.flags, heights,
                                         *chainActive.Tip()),
                  c.locks)
            << c.sequence;
        // An input without a relative lock has its height set to 0, so that its block does not
        // matter to the result.
        EXPECT_EQ(heights[0], c.heightAfter);
    }

    const CBlockIndex& block = *chainActive[510];
    const int64_t median = block.pprev->GetPastMedianTime();
    // Both locks must lie strictly below the height of the block and the median before it.
    EXPECT_TRUE(EvaluateSequenceLocks(block, {509, median - 1}));
    EXPECT_FALSE(EvaluateSequenceLocks(block, {510, -1}));
    EXPECT_FALSE(EvaluateSequenceLocks(block, {-1, median}));
}

TEST_F(LockTimeTest, LocksOfTheNextBlockAreKeptWithTheirBlock)
{
    CMutableTransaction tx = Spending({10, 5});
    EXPECT_FALSE(CheckSequenceLocks(tx, 1));  // unknown inputs
    for (const int i : {0, 1}) {
        tx.vin[i].prevout = AddCoins(Spending({0}), TIP - 8 + i);
    }
    LockPoints points;
    // The inputs are at 992 and 993, so the locks are 992 + 10 - 1 = 1001 and 993 + 5 - 1 = 997.
    // The larger one still holds in block 1001. The block to remember is that of the highest
    // input, 993, though the other input sets the lock.
    EXPECT_FALSE(CheckSequenceLocks(tx, 1, &points));
    EXPECT_EQ(points.height, TIP + 1);
    EXPECT_EQ(points.maxInputBlock, chainActive[TIP - 7]);
    EXPECT_TRUE(TestLockPointValidity(&points));

    CBlockIndex* next = AddEntry(chainActive.Tip(), TIP + 1, TIP_TIME + 100);
    chainActive.SetTip(next);
    // Judges by the stored points instead of the inputs: 1001 is below the new next height, 1002.
    EXPECT_TRUE(CheckSequenceLocks(tx, 1, &points, true));

    // Replaces block 993, so points computed from it no longer hold.
    CBlockIndex* fork = AddEntry(chainActive[TIP - 8], TIP - 7, TIP_TIME);
    chainActive.SetTip(fork);
    EXPECT_FALSE(TestLockPointValidity(&points));
    // Points that depend on no block stay valid on whatever chain is active.
    points.maxInputBlock = nullptr;
    EXPECT_TRUE(TestLockPointValidity(&points));
}

// A lock of some months that was paid while blocks were mined lasts as long after the switch.
TEST_F(LockTimeTest, OutputsStayLockedForTheirMonths)
{
    // In the second case 10 blocks of the lock are left at the switch. Each becomes five, so the
    // lock ends at start + 50 and the last parent height that is locked is start + 49. In the
    // other cases the unlock height stands as it is, and the parent is one below it.
    const int start = g_nStartJPOSHeight;
    const struct {
        int version, created;
        int64_t unlock;
        int lastLocked;  // the height of the parent of the last block that may not spend it
    } cases[] = {
        {102, start - 20000, start - 2000, start - 2001},
        {102, start - 17280, start + 10, start + 49},
        {102, start, start + 16129, start + 16128},
        {103, start - 17280, start + 80641, start + 80640},
    };
    for (const auto& c : cases) {
        CMutableTransaction paid = Spending({0}, c.version);
        paid.vout[0].nUnlockedHeight = c.unlock;
        CCoinsViewCache view(pcoinsTip.get());
        *view.ModifyNewCoins(paid.GetHash()) = CCoins(CTransaction(paid), c.created);
        CMutableTransaction spend = Spending({0});
        spend.vin[0].prevout = COutPoint(paid.GetHash(), 0);
        EXPECT_TRUE(SpendsLockedOutput(spend, view, c.lastLocked)) << c.unlock;
        EXPECT_FALSE(SpendsLockedOutput(spend, view, c.lastLocked + 1)) << c.unlock;
    }
}
