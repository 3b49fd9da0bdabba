/*
 * Checks that blocks with application and asset transactions can be undone, replayed and replaced
 * without a trace in the stored state. Step() records the state before each transaction along with
 * the block that confirms it, and the first test walks back through these pairs. It also restarts
 * the node from its last flush and submits the lost blocks again. The second test moves to a
 * longer branch and mines the returned transactions from the pool.
 */
#include "app_chain.h"
#include "assets/candyqueries.h"
#include "assets/queries.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "jpos/assembler.h"
#include "mempool/txmempool.h"
#include "support/chainstate.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"

namespace
{
class Reorganisation : public AppChain
{
protected:
    // Confirms a transaction and remembers what stood before it.
    template <typename Record>
    COutPoint Step(const Draft<Record>& draft)
    {
        // Has to come before Confirm: states[i] is what must be left once blocks[i] is undone, so
        // both vectors grow in step.
        states.push_back(ChainState::Now());
        const CTransaction tx = Confirm(draft);
        blocks.push_back(chainActive.Tip()->GetBlockHash());
        return COutPoint(tx.GetHash(), 0);
    }

    std::vector<ChainState> states;
    std::vector<uint256> blocks;
};
}  // namespace

TEST_F(Reorganisation, RestoresWhatWasBeforeEveryKindOfTransaction)
{
    const auto app = Register();
    const uint256& appId = app.header.appId;
    const auto asset = Issue("Leaf", true);
    const uint256 assetId = asset.record.GetId();

    Step(app);
    Step(SetAuthority(appId, 1000, ALL_USERS));
    Step(Extend(appId, 1000, other));
    Step(SetAuthority(appId, 1000, ALL_USERS, false));
    COutPoint units = Step(asset);
    const COutPoint put(units.hash, 3);
    CAmount total = 0;
    // Read right after the issue because the share depends on the coins held at the height of the
    // put, which is this block.
    EXPECT_TRUE(GetTotalAmountByHeight(chainActive.Height(), total));
    Step(AddIssue(assetId, 1000));
    units = Step(Transfer(units, 30000000, admin));
    // Output 2 is the change, and the next step spends it instead of the units that were sent or
    // destroyed.
    units.n = 2;
    units = Step(Destroy(units, 10));
    units.n = 2;
    Step(PutCandy(units, 100000));
    FlushStateToDisk();
    const ChainState flushed = ChainState::Now();
    const int height = chainActive.Height();
    chain.Mine(600);
    // The data cost the other user a coin.
    const double held = 49 * COIN + APP_OUT_VALUE;
    Step(GetCandy(put, 10000000 * (held / total), other));
    const ChainState complete = ChainState::Now();

    // After a kill only what was flushed is left, and the chain goes on from there.
    std::vector<CBlock> lost(chainActive.Height() - height);
    for (size_t i = 0; i < lost.size(); ++i) {
        const CBlockIndex* index = chainActive[height + 1 + i];
        ASSERT_TRUE(ReadBlockFromDisk(lost[i], index, Params().GetConsensus()));
    }
    ASSERT_TRUE(chain.Restart());
    EXPECT_EQ(ChainState::Now(), flushed);
    for (const CBlock& block : lost) ASSERT_TRUE(chain.Submit(block)) << chain.RejectReason();
    EXPECT_EQ(ChainState::Now(), complete);

    // Goes from the newest block to the oldest, so that each step undoes a single recorded
    // transaction and can be compared with its own state.
    for (size_t i = blocks.size(); i-- > 0;) {
        LOCK(cs_main);
        CValidationState state;
        EXPECT_TRUE(InvalidateBlock(state, Params().GetConsensus(), LookupBlockIndex(blocks[i])));
        // The blocks in which nothing happened before the claim go with the put.
        EXPECT_EQ(ChainState::Now(), states[i]) << i;
    }
    EXPECT_FALSE(ExistAppId(appId, false));
    CValidationState state;
    {
        LOCK(cs_main);
        // Every recorded block was invalidated by itself, yet reconsidering the oldest has to
        // bring all of them back, or the final state would not be complete. The lock is released
        // before the chain is activated.
        EXPECT_TRUE(ReconsiderBlock(state, LookupBlockIndex(blocks[0])));
    }
    EXPECT_TRUE(ActivateBestChain(state, Params()));
    EXPECT_EQ(ChainState::Now(), complete);
}

TEST_F(Reorganisation, KeepsWhatBuildsOnAnotherTransactionThatCameBack)
{
    const CBlockIndex* fork = chainActive.Tip();
    const auto app = Register();
    const auto asset = Issue("Leaf", true);
    std::vector<uint256> txids;
    txids.push_back(Step(app).hash);
    txids.push_back(Step(SetAuthority(app.header.appId, 1000, ALL_USERS)).hash);
    txids.push_back(Step(Extend(app.header.appId, 1000, other)).hash);
    txids.push_back(Step(asset).hash);
    txids.push_back(Step(AddIssue(asset.record.GetId(), 1000)).hash);
    EXPECT_EQ(mempool.size(), 0u);

    // Five blocks were confirmed since fork, so a branch of six is longer and takes over. Its
    // blocks hold none of the five transactions, which all have to return to the pool.
    const CBlockIndex* tip = chain.MineOn(fork, 6);
    ASSERT_EQ(chainActive.Tip(), tip);
    EXPECT_EQ(mempool.size(), txids.size());
    // Each has its turn once the one before it is confirmed.
    for (int i = 0; i < 3; ++i) {
        // CreateNewBlock picks from the pool itself, so this also tests the choice it makes. Three
        // blocks must be enough for all five transactions.
        CBlock block = CreateNewBlock(Params(), chain.script)->block;
        TestChain::Solve(block);
        ASSERT_TRUE(chain.Submit(block)) << chain.RejectReason();
    }
    EXPECT_EQ(mempool.size(), 0u);
}
