/*
 * Checks what the pool knows about transactions that depend on each other. Each entry carries sums
 * over itself and its descendants, and the tests compare them with hand-made totals after
 * insertions, fee deltas, removals and the return of a block. The limits and the eviction order
 * build on the same links, as does the inheritance of replaceability. Other tests look at the
 * links' exceptions, conflicts and outputs that several claims may share. Where a test calls
 * pool.check, the pool also verifies itself against the coins, and the fixture does so at the end.
 */
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "mempool/rbf.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "pool_fixture.h"
#include "primitives/payload_class.h"

namespace
{
class Packages : public PoolTest
{
protected:
    // What an entry sums up over itself and its descendants.
    struct Sums {
        uint64_t count;
        uint64_t size;
        CAmount fees;
        bool operator==(const Sums&) const = default;
    };
    // Reads the entry as it is now, so a call after a change sees the new sums through the same
    // iterator.
    static Sums SumsOf(CTxMemPool::entryIter entry)
    {
        return {entry->GetCountWithDescendants(), entry->GetSizeWithDescendants(),
                entry->GetModFeesWithDescendants()};
    }
    // The transaction must be in the pool, since the result of find is used without a test.
    Sums SumsOf(const CTransaction& tx) { return SumsOf(pool.mapTx.find(tx.GetHash())); }
};
}  // namespace

TEST_F(Packages, LimitsNameWhatIsExceeded)
{
    const std::vector<CTransaction> chain = AddChain(3);
    const uint64_t size = chain[0].GetTotalSize();
    const std::string first = chain[0].GetHash().ToString();
    const std::string last = chain[2].GetHash().ToString();
    const CTransaction next = Draft({{chain[2].GetHash(), 0}});
    // The limits below are written as multiples of one size, which works only if all four
    // transactions are equally large.
    ASSERT_EQ(next.GetTotalSize(), size);

    // The new transaction counts itself, so next and its three ancestors need a limit of 4. A
    // limit of 1 already fails on the direct parent and gets a message of its own. For descendants
    // the walk goes from the nearest ancestor upwards: with next, last has 2, the middle one 3 and
    // first 4, so a limit of 1 names last and a limit of 3 names first.
    const struct {
        PackageLimits limits;
        std::string error;
    } cases[] = {
        {{4, 4 * size, 4, 4 * size}, ""},
        {{.ancestorCount = 1}, "too many unconfirmed parents [limit: 1]"},
        {{.ancestorCount = 3}, "too many unconfirmed ancestors [limit: 3]"},
        {{.ancestorSize = 4 * size - 1},
         "exceeds ancestor size limit [limit: " + std::to_string(4 * size - 1) + "]"},
        {{.descendantCount = 1}, "too many descendants for tx " + last + " [limit: 1]"},
        {{.descendantCount = 3}, "too many descendants for tx " + first + " [limit: 3]"},
        {{.descendantSize = 4 * size - 1},
         "exceeds descendant size limit for tx " + first +
             " [limit: " + std::to_string(4 * size - 1) + "]"},
        // The tests of one ancestor run in that order.
        {{.ancestorSize = 0, .descendantCount = 0, .descendantSize = 0},
         "exceeds descendant size limit for tx " + last + " [limit: 0]"},
        {{.ancestorSize = 0, .descendantCount = 0},
         "too many descendants for tx " + last + " [limit: 0]"},
    };
    // This entry never enters the pool; the calculation needs only its size and inputs.
    const CTxMemPoolEntry entry(std::make_shared<const CTransaction>(next), 0, START, 0, HEIGHT,
                                false, 0, false, 1, LockPoints());
    for (const auto& c : cases) {
        CTxMemPool::EntrySet ancestors;
        std::string error;
        EXPECT_EQ(pool.CalculateMemPoolAncestors(entry, ancestors, c.limits, error),
                  c.error.empty());
        EXPECT_EQ(error, c.error);
        if (c.error.empty()) {
            // The set holds the ancestors without the transaction itself.
            EXPECT_EQ(ancestors.size(), 3u);
        }
    }
}

TEST_F(Packages, SumsFollowInsertionPriorityAndRemoval)
{
    // a has the children b and c, both of which d spends.
    const CTransaction a = Draft({Coin()}, 2);
    const CTransaction b = Draft({{a.GetHash(), 0}});
    // The padding gives c a different size from b, so that mixing them up would show in the sums.
    const CTransaction c = Draft({{a.GetHash(), 1}}, 1, 50);
    const CTransaction d = Draft({{b.GetHash(), 0}, {c.GetHash(), 0}});
    // The delta comes before the transaction and has to wait until d is added, which then counts
    // 4007.
    pool.PrioritiseTransaction(d.GetHash(), "d", 0, 7);
    Add(a, 1000);
    Add(b, 2000);
    Add(c, 3000);
    Add(d, 4000);
    const uint64_t sizeA = a.GetTotalSize(), sizeB = b.GetTotalSize(), sizeC = c.GetTotalSize(),
                   sizeD = d.GetTotalSize();
    // d is reached through b and through c but counts once: 1000 + 2000 + 3000 + 4007 = 10007.
    EXPECT_EQ(SumsOf(a), (Sums{4, sizeA + sizeB + sizeC + sizeD, 10007}));
    EXPECT_EQ(SumsOf(b), (Sums{2, sizeB + sizeD, 6007}));
    EXPECT_EQ(SumsOf(d), (Sums{1, sizeD, 4007}));

    // A delta reaches the entry and its ancestors. b is neither, so its fees stay at 6007.
    pool.PrioritiseTransaction(c.GetHash(), "c", 0, -500);
    EXPECT_EQ(SumsOf(a).fees, 9507);
    EXPECT_EQ(SumsOf(b).fees, 6007);
    EXPECT_EQ(SumsOf(c).fees, 6507);
    pool.check(coins);

    std::vector<CTransactionPtr> removed;
    // Takes d along, because it spends b. What is left of a is 1000 + 2500 = 3500, and c loses the
    // 4007 of d.
    pool.remove(b, removed, true);
    EXPECT_EQ(removed.size(), 2u);
    EXPECT_EQ(SumsOf(a), (Sums{2, sizeA + sizeC, 3500}));
    EXPECT_EQ(SumsOf(c), (Sums{1, sizeC, 2500}));

    // Transactions that spend one outside the pool are removed with it.
    pool.remove(a, removed);
    // The call before took a alone and left c behind. Now a is no longer in the pool, and c is
    // found only through the output it spends.
    pool.remove(a, removed, true);
    EXPECT_EQ(pool.size(), 0u);
    EXPECT_EQ(pool.GetTotalTxSize(), 0u);
}

TEST_F(Packages, OrdersRankByFeeRate)
{
    const CTransaction poor = Draft({Coin()});
    const CTransaction child = Draft({{poor.GetHash(), 0}});
    const CTransaction twinA = Draft({Coin()});
    const CTransaction twinB = Draft({Coin()});
    Add(twinA, 5000, START);
    Add(twinB, 5000, START + 1);
    Add(poor, 1000);
    Add(child, 20000);

    // Here the transaction's own rate counts, highest first, and equal rates are ordered by the
    // larger id.
    std::vector<uint256> byScore;
    for (const auto& entry : pool.mapTx.get<mining_score>()) {
        byScore.push_back(entry.GetTx().GetHash());
    }
    const uint256 larger = std::max(twinA.GetHash(), twinB.GetHash());
    const uint256 smaller = std::min(twinA.GetHash(), twinB.GetHash());
    EXPECT_EQ(byScore, (std::vector{child.GetHash(), larger, smaller, poor.GetHash()}));

    // The child pays for its parent; of equals the newer one is evicted first.
    std::vector<uint256> byPackage;
    for (const auto& entry : pool.mapTx.get<descendant_score>()) {
        byPackage.push_back(entry.GetTx().GetHash());
    }
    // Lowest first. All are of one size, so poor and child together rate as (1000 + 20000) / 2 =
    // 10500 each, which puts poor above the twins at 5000.
    EXPECT_EQ(byPackage,
              (std::vector{twinB.GetHash(), twinA.GetHash(), poor.GetHash(), child.GetHash()}));
}

TEST_F(Packages, ReturnedTransactionsAreLinkedToTheirDescendants)
{
    // A block with x and y returns while z, which spends y, and its chain are in the pool.
    const CTransaction x = Draft({Coin()}, 2);
    const CTransaction y = Draft({{x.GetHash(), 0}});
    const CTransaction z = Draft({{y.GetHash(), 0}});
    const CTransaction other = Draft({{x.GetHash(), 1}});
    // The spenders go in first, so adding x and y afterwards does not yet link them to what is
    // already there. The update below has to do that.
    for (const CTransaction* tx : {&z, &other}) Add(*tx, 3000);
    for (const CTransaction* tx : {&x, &y}) Add(*tx, 1000);
    // The ids are in the order of the block, with x before y, which spends it.
    pool.UpdateTransactionsFromBlock({x.GetHash(), y.GetHash()});

    EXPECT_EQ(SumsOf(y), (Sums{2, y.GetTotalSize() + uint64_t{z.GetTotalSize()}, 4000}));
    // These are x, y, z and other, with 1000 + 1000 + 3000 + 3000 in fees.
    EXPECT_EQ(SumsOf(x).count, 4u);
    EXPECT_EQ(SumsOf(x).fees, 8000);
    pool.check(coins);

    std::vector<CTransactionPtr> removed;
    pool.remove(x, removed, true);
    EXPECT_EQ(removed.size(), 4u);
}

TEST_F(Packages, TooManyDescendantsAreNotSummedUp)
{
    // The limit is 100 descendants. With 99 children, returned has these and middle, just 100, and
    // its count with itself is 101. With 102 it has 103, and the summing is given up.
    for (const int children : {99, 102}) {
        const CTransaction parent = Draft({Coin()}, children);
        const CTransaction returned = Draft({{parent.GetHash(), 0}}, children);
        const CTransaction middle = Draft({{returned.GetHash(), 0}}, children);
        // middle and its children wait in the pool before the two above them come back from a
        // block.
        Add(middle);
        for (int i = 0; i < children; ++i) Add(Draft({{middle.GetHash(), uint32_t(i)}}));
        Add(parent, 500);
        Add(returned, 700);
        pool.UpdateTransactionsFromBlock({parent.GetHash(), returned.GetHash()});

        const auto entry = pool.mapTx.find(returned.GetHash());
        EXPECT_EQ(entry->IsDirty(), children > 100);
        EXPECT_EQ(pool.mapTx.find(parent.GetHash())->IsDirty(), children > 100) << "follows";
        if (children > 100) {
            // A dirty entry stands for itself alone: a count of 0, its own size and its own fee.
            // Deltas still have to reach that fee, so 700 becomes 750.
            EXPECT_EQ(SumsOf(entry), (Sums{0, entry->GetTxSize(), 700}));
            pool.PrioritiseTransaction(returned.GetHash(), "", 0, 50);
            EXPECT_EQ(SumsOf(entry), (Sums{0, entry->GetTxSize(), 750}));
        } else {
            EXPECT_EQ(entry->GetCountWithDescendants(), 101u);
        }
        pool.check(coins);
    }
}

TEST_F(Packages, BlockTakesItsTransactionsAndWhatConflicts)
{
    const COutPoint coin = Coin(), spentTwice = Coin();
    const CTransaction mined = Draft({coin}, 2);
    const CTransaction child = Draft({{mined.GetHash(), 0}});
    const CTransaction loser = Draft({spentTwice});
    const CTransaction loserChild = Draft({{loser.GetHash(), 0}});
    for (const CTransaction* tx : {&mined, &child, &loser, &loserChild}) {
        Add(*tx);
        // Four deltas are set here. Two are left at the end, those of child and loserChild.
        pool.PrioritiseTransaction(tx->GetHash(), "", 0, 1);
    }
    // Spends the same coin as loser, and its three outputs give it a different id.
    const CTransaction winner = Draft({spentTwice}, 3);

    std::vector<CTransactionPtr> conflicts;
    // winner was never in the pool; it only pushes out loser and with it loserChild. mined leaves
    // because it is confirmed, so it is not among the conflicts.
    pool.removeForBlock({mined, winner}, HEIGHT + 1, conflicts);
    std::set<uint256> ids;
    for (const CTransactionPtr& tx : conflicts) ids.insert(tx->GetHash());
    EXPECT_EQ(ids, (std::set{loser.GetHash(), loserChild.GetHash()}));
    EXPECT_EQ(pool.size(), 1u);
    EXPECT_TRUE(pool.exists(child.GetHash()));
    // child stays although its parent left, and must no longer point to it.
    EXPECT_TRUE(pool.GetMemPoolParents(pool.mapTx.find(child.GetHash())).empty());
    // The descendants of a conflict may come back, their deltas wait for them.
    EXPECT_EQ(pool.mapPrioritisation.size(), 2u);

    // The fixture checks the pool against the coins when the test ends, and child needs this
    // output then.
    coins.ModifyNewCoins(mined.GetHash())->FromTx(mined, HEIGHT + 1);
}

TEST_F(Packages, ClaimsShareThePutWithoutConflict)
{
    const CAppHeader header{g_nAppHeaderVersion, uint256S(g_strKovaAssetId), PAYLOAD_PUT_CANDY};
    CTxOut put(1000, GetScriptForDestination(CQuenaryAddress(g_strPutCandyAddress).Get()));
    put.vReserve = FillPutCandyData(header, {uint256S("a55e7"), 1000, 1, ""});
    const COutPoint candy = Coin(put);

    // Each claim also spends a coin of its own, without which both would be the same transaction.
    CMutableTransaction first = Draft({Coin()});
    first.vin.emplace_back(candy);
    CMutableTransaction second = Draft({Coin()});
    second.vin.emplace_back(candy);
    Add(first);
    Add(second);
    // The shared outpoint is not recorded as spent, so a second claim finds no conflict there.
    EXPECT_EQ(pool.mapNextTx.count(candy), 0u);
    pool.check(coins);

    std::vector<CTransactionPtr> removed;
    pool.removeConflicts(first, removed);
    EXPECT_TRUE(removed.empty());

    // A claim does not depend on a put that waits itself.
    CMutableTransaction putTx = Draft({Coin()});
    putTx.vout.push_back(put);
    const auto parent = Add(putTx);
    CMutableTransaction third = Draft({Coin()});
    // Output 0 is the one from Draft, output 1 the put.
    third.vin.emplace_back(putTx.GetHash(), 1);
    Add(third);
    EXPECT_EQ(parent->GetCountWithDescendants(), 1u);
}

TEST_F(Packages, PoolOutputsAreCoinsWithoutHeight)
{
    const CTransaction parent = Draft({Coin()}, 2);
    const COutPoint confirmed = Coin();
    Add(parent);
    Add(Draft({{parent.GetHash(), 1}}));

    const CCoinsViewMemPool view(&coins, pool);
    CCoins record;
    // The view reports all outputs of a waiting transaction, even those spent in the pool.
    // pruneSpent removes the latter in a second step.
    ASSERT_TRUE(view.GetCoins(parent.GetHash(), record));
    EXPECT_EQ(record.nHeight, int(MEMPOOL_HEIGHT));
    EXPECT_TRUE(record.IsAvailable(0) && record.IsAvailable(1));
    pool.pruneSpent(parent.GetHash(), record);
    EXPECT_TRUE(record.IsAvailable(0) && !record.IsAvailable(1));

    // A transaction outside the pool is looked up in the coins below, where Coin put it at height
    // 1.
    EXPECT_TRUE(view.GetCoins(confirmed.hash, record));
    EXPECT_EQ(record.nHeight, 1);
    EXPECT_FALSE(view.GetCoins(uint256(), record));
    EXPECT_FALSE(view.HaveCoins(uint256()));
}

TEST_F(Packages, ReplaceabilityIsInherited)
{
    CMutableTransaction signal = Draft({Coin()});
    // The highest sequence that still signals; one more would not.
    signal.vin[0].nSequence = CTxIn::SEQUENCE_FINAL_VALUE - 2;
    const CTransaction child = Draft({{signal.GetHash(), 0}});
    const CTransaction grandchild = Draft({{child.GetHash(), 0}});
    const CTransaction plain = Draft({Coin()});
    Add(signal);
    Add(child);
    const auto last = Add(grandchild);
    // A copy, because the entry itself goes when plain is removed.
    const CTxMemPoolEntry outside = *Add(plain);

    EXPECT_TRUE(SignalsOptInRBF(signal));
    EXPECT_FALSE(SignalsOptInRBF(child));
    // grandchild does not signal itself. The answer comes from its ancestors in the pool, here two
    // steps up.
    EXPECT_TRUE(IsRBFOptIn(*last, pool));
    EXPECT_FALSE(IsRBFOptIn(outside, pool));
    std::vector<CTransactionPtr> removed;
    pool.remove(plain, removed);
    // Without its entry in the pool the ancestors are unknown, and that is an error rather than a
    // no.
    EXPECT_THROW(IsRBFOptIn(outside, pool), std::runtime_error);
}
