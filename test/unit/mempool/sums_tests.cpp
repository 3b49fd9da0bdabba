// The sums over descendants after any mixture of what happens to a pool, compared with a plain
// recount.

#include "pool_fixture.h"

#include <algorithm>
#include <map>
#include <random>
#include <set>

namespace
{
constexpr size_t MAX_SUMMED = 100;  // descendants that came with later blocks

// Drives a pool through random steps and compares its sums with a recount. The steps share two
// records: free, the outputs that the next payments can spend, and chain, the blocks that can be
// taken back. Pay, Mine, TakeBack and Drop have to keep both in line with the pool and the coins,
// or a later step would spend something that does not exist.
class PoolSums : public PoolTest, public testing::WithParamInterface<int>
{
protected:
    using Block = std::vector<CTransaction>;

    // The end must not be 0, so callers make sure that there is something to choose from.
    size_t Random(size_t end) { return random() % end; }

    // Mostly the newest outputs, so that long chains grow.
    COutPoint PickOutput()
    {
        // One time in four any output can be picked, otherwise one of the last three. The number
        // counts from the end: with 20 outputs, 2 means index 17.
        const size_t back =
            Random(4) == 0 ? Random(free.size()) : Random(std::min<size_t>(3, free.size()));
        const auto picked = free.end() - 1 - back;
        // Copied first, because erasing ends the life of the iterator.
        const COutPoint output = *picked;
        free.erase(picked);
        return output;
    }

    // New coins go to the front, so that the outputs of recent payments stay at the end, where
    // PickOutput mostly looks. Twenty are more than enough for the inputs of one payment.
    void Pay()
    {
        while (free.size() < 20) free.insert(free.begin(), Coin());
        std::vector<COutPoint> inputs;
        // The bound is drawn again in each round. The first input is certain, a second follows two
        // times in three, a third one time in three after that, and a fourth can't come.
        for (size_t i = 0; i <= Random(3); ++i) inputs.push_back(PickOutput());
        const CTransaction tx = Draft(inputs, 1 + Random(3), 1 + Random(50));
        Add(tx, 1000 + Random(10000), START + Random(100));
        for (uint32_t i = 0; i < tx.vout.size(); ++i) free.emplace_back(tx.GetHash(), i);
    }

    std::vector<CTransaction> GetPool()
    {
        // Copies, so that callers can change the pool while they go through the list.
        std::vector<CTransaction> txs;
        for (const CTxMemPoolEntry& entry : pool.mapTx) txs.push_back(entry.GetTx());
        return txs;
    }

    // Some of what waits, each after what it spends.
    void Mine()
    {
        Block block;
        // The waiting transactions that are not in the block yet. One is ready when none of its
        // inputs comes from here.
        std::set<uint256> left;
        std::vector<CTransaction> waiting = GetPool();
        for (const CTransaction& tx : waiting) left.insert(tx.GetHash());
        // Goes over the list again until the block is full, as a parent may come after its child
        // there. A round that adds nothing would repeat forever, so it fails the test.
        for (size_t wanted = Random(waiting.size() + 1); block.size() < wanted;) {
            const size_t before = block.size();
            for (const CTransaction& tx : waiting) {
                const bool ready = std::ranges::none_of(
                    tx.vin, [&](const CTxIn& in) { return left.contains(in.prevout.hash); });
                // The order matters: erase may run only when the transaction is really taken. It
                // returns 0 for one that an earlier round took.
                if (block.size() == wanted || !ready || !left.erase(tx.GetHash())) continue;
                block.push_back(tx);
            }
            ASSERT_GT(block.size(), before);
        }
        std::vector<CTransactionPtr> conflicts;
        pool.removeForBlock(block, HEIGHT + 1 + chain.size(), conflicts);
        // The whole block came from the pool, so nothing left there can conflict with it.
        EXPECT_TRUE(conflicts.empty());
        for (const CTransaction& tx : block) {
            // What stays in the pool may spend these outputs, which are now found only among the
            // coins.
            coins.ModifyNewCoins(tx.GetHash())->FromTx(tx, HEIGHT + 1);
        }
        chain.push_back(std::move(block));
    }

    void TakeBack()
    {
        if (chain.empty()) return;
        std::vector<uint256> returned;
        for (const CTransaction& tx : chain.back()) {
            // The outputs come from the pool again, not from the chain.
            coins.ModifyCoins(tx.GetHash())->Clear();
            // The block lists parents first, so each transaction finds its ancestors. Descendants
            // that waited in the pool all along are linked only by the update after the loop.
            Add(tx, 1000 + Random(10000));
            returned.push_back(tx.GetHash());
        }
        pool.UpdateTransactionsFromBlock(returned);
        chain.pop_back();
    }

    // The inputs of removed transactions are free again, and their outputs can't be spent.
    void Forget(const std::vector<CTransaction>& before)
    {
        // Needs the pool's content from before the removal; what is missing now has been removed.
        for (const CTransaction& tx : before) {
            if (pool.exists(tx.GetHash())) continue;
            for (const CTxIn& in : tx.vin) free.push_back(in.prevout);
        }
        // Runs after the inputs were given back, since some of those belong to removed parents and
        // must go as well.
        std::erase_if(free, [this](const COutPoint& output) {
            return !pool.exists(output.hash) && !coins.HaveCoins(output.hash);
        });
    }

    void Drop()
    {
        const std::vector<CTransaction> before = GetPool();
        if (before.empty()) return;
        std::vector<CTransactionPtr> removed;
        switch (Random(3)) {
            case 0:
                pool.remove(before[Random(before.size())], removed, true);
                break;
            case 1:
                // The limit is 90 to 100 percent of the usage, so sometimes nothing has to go.
                pool.TrimToSize(pool.DynamicMemoryUsage() * (90 + Random(11)) / 100);
                break;
            case 2:
                // Payments have times up to START + 99, so only the few oldest are hit, with their
                // descendants.
                pool.Expire(START + Random(5));
                break;
        }
        Forget(before);
    }

    void Prioritise()
    {
        const std::vector<CTransaction> txs = GetPool();
        if (txs.empty()) return;
        // A delta from -1000 to 999.
        pool.PrioritiseTransaction(txs[Random(txs.size())].GetHash(), "", 0,
                                   CAmount(Random(2000)) - 1000);
    }

    void Recount()
    {
        std::map<uint256, std::vector<const CTxMemPoolEntry*>> spenders;
        for (const CTxMemPoolEntry& entry : pool.mapTx) {
            for (const CTxIn& in : entry.GetTx().vin) spenders[in.prevout.hash].push_back(&entry);
        }
        for (const CTxMemPoolEntry& entry : pool.mapTx) {
            // Everything that can be reached through spent outputs, each entry once, even if it
            // spends several outputs of one parent or is reached by several ways.
            std::set<const CTxMemPoolEntry*> package{&entry};
            std::vector<const CTxMemPoolEntry*> next{&entry};
            while (!next.empty()) {
                const uint256 hash = next.back()->GetHash();
                next.pop_back();
                for (const CTxMemPoolEntry* spender : spenders[hash]) {
                    if (package.insert(spender).second) next.push_back(spender);
                }
            }
            if (entry.IsDirty()) {
                package = {&entry};
                // Such an entry holds only its own size and fee. Its count is not compared.
                ++dirty;
            } else {
                ASSERT_EQ(entry.GetCountWithDescendants(), package.size());
                largest = std::max(largest, package.size());
            }
            uint64_t size = 0;
            CAmount fees = 0;
            for (const CTxMemPoolEntry* member : package) {
                size += member->GetTxSize();
                fees += member->GetModifiedFee();
            }
            ASSERT_EQ(entry.GetSizeWithDescendants(), size);
            ASSERT_EQ(entry.GetModFeesWithDescendants(), fees);
        }
        pool.check(coins);
    }

    std::mt19937 random{static_cast<unsigned int>(GetParam())};
    // The newest are at the end.
    std::vector<COutPoint> free;
    // The latest block is last, and TakeBack starts with it.
    std::vector<Block> chain;
    // How many dirty entries the recounts met, and the largest package that was compared. The test
    // uses them to see whether the run reached the rare cases.
    size_t dirty = 0, largest = 0;
};
}  // namespace

TEST_P(PoolSums, AgreeWithARecount)
{
    for (int step = 0; step < 1000; ++step) {
        // Of 100 steps about 85 pay, 5 mine, 5 take back up to five blocks, 3 change a priority
        // and 2 drop something.
        const size_t kind = Random(100);
        if (kind < 85) {
            Pay();
        } else if (kind < 90) {
            Mine();
        } else if (kind < 95) {
            for (size_t blocks = Random(6); blocks > 0; --blocks) TakeBack();
        } else if (kind < 98) {
            Prioritise();
        } else {
            Drop();
        }
        // Payments alone are not recounted; a mistake in them shows after the next step of another
        // kind.
        if (kind >= 85) Recount();
        // A fatal failure in a helper ends only that helper, so the loop has to ask for it.
        if (HasFatalFailure()) break;
    }
    EXPECT_GT(dirty, 0u) << "not all that can happen has";
    // Without packages of more than 50 the run would say little about long chains.
    EXPECT_GT(largest, MAX_SUMMED / 2);
}
// The seeds are 0, 1 and 2, as the end of the range is left out.
INSTANTIATE_TEST_SUITE_P(Seeds, PoolSums, testing::Range(0, 3));
