#include "jpos/assembler.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "jpos/blockfill.h"
#include "log_capture.h"
#include "mempool/txmempool.h"
#include "primitives/merkle.h"
#include "primitives/payload_class.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "util/args.h"
#include "util/time.h"

#include <gmock/gmock.h>

#include <stdexcept>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{
// Ten coinbases can be spent.
class AssemblerTest : public ChainTest
{
protected:
    AssemblerTest() { chain.Mine(110); }
    ~AssemblerTest() override
    {
        for (const char* option : {"-blockmaxsize", "-blockprioritysize", "-blockminsize"}) {
            EraseArg(option);
        }
    }

    CTransaction Send(const CTransaction& tx)
    {
        EXPECT_TRUE(chain.Send(tx)) << chain.RejectReason();
        return tx;
    }
    CTransaction Pay(int height, CAmount fee, int outputs = 1)
    {
        return Send(chain.Spend(chain.Coinbase(height), fee, 0, outputs));
    }
    std::unique_ptr<CNewBlockTemplate> Assemble() { return CreateNewBlock(Params(), chain.script); }
    std::vector<uint256> AssembledIds()
    {
        std::vector<uint256> ids;
        const auto result = Assemble();
        for (size_t i = 1; i < result->block.vtx.size(); ++i) {
            ids.push_back(result->block.vtx[i].GetHash());
        }
        return ids;
    }
};
}  // namespace

TEST_F(AssemblerTest, MakesABlockThatNeedsOnlyItsWork)
{
    const auto empty = Assemble();
    EXPECT_EQ(empty->block.vtx.size(), 1u);
    EXPECT_THAT(empty->vTxFees, ElementsAre(0));
    EXPECT_THAT(empty->vTxSigOps, ElementsAre(1));

    Pay(1, 100000);
    Pay(2, 300000);
    const auto result = Assemble();
    // The older coins go first.
    EXPECT_THAT(result->vTxFees, ElementsAre(-400000, 100000, 300000));
    EXPECT_EQ(result->block.vtx[0].vout[0].nValue, empty->block.vtx[0].vout[0].nValue + 400000);
    EXPECT_EQ(nLastBlockTx, 2u);

    CBlock& block = result->block;
    unsigned int extraNonce = 0;
    IncrementExtraNonce(&block, chainActive.Tip(), extraNonce);
    const uint256 firstRoot = block.hashMerkleRoot;
    IncrementExtraNonce(&block, chainActive.Tip(), extraNonce);
    EXPECT_EQ(extraNonce, 2u);
    EXPECT_NE(block.hashMerkleRoot, firstRoot);
    TestChain::Solve(block);
    EXPECT_TRUE(chain.Submit(block)) << chain.RejectReason();
    EXPECT_EQ(chainActive.Tip()->GetBlockHash(), block.GetHash());
    EXPECT_EQ(mempool.size(), 0u);

    CBlock next = Assemble()->block;
    IncrementExtraNonce(&next, chainActive.Tip(), extraNonce);
    EXPECT_EQ(extraNonce, 1u);
}

TEST_F(AssemblerTest, OrdersByFeeRateAndKeepsParentsFirst)
{
    SetArg("-blockprioritysize", "0");
    const CTransaction cheap = Pay(1, 20000);
    const CTransaction child = Send(chain.Spend(cheap, 900000));
    const CTransaction middle = Pay(2, 100000);
    const CTransaction best = Pay(3, 500000);
    EXPECT_THAT(AssembledIds(),
                ElementsAre(best.GetHash(), middle.GetHash(), cheap.GetHash(), child.GetHash()));
    // The operator's priority counts like a fee, but is not paid.
    mempool.PrioritiseTransaction(middle.GetHash(), "", 0, 10000000);
    EXPECT_THAT(AssembledIds(),
                ElementsAre(middle.GetHash(), best.GetHash(), cheap.GetHash(), child.GetHash()));
    EXPECT_EQ(Assemble()->vTxFees[1], 100000);
}

TEST_F(AssemblerTest, ReservesSpaceForOldCoins)
{
    const CTransaction paying = Pay(1, 500000);
    const CTransaction old = Pay(2, 10000);
    mempool.PrioritiseTransaction(old.GetHash(), "", 1e15, -10000);
    EXPECT_THAT(AssembledIds(), ElementsAre(old.GetHash(), paying.GetHash()));
    // Without that space it is too cheap, unless the block may not stay so small.
    SetArg("-blockprioritysize", "0");
    EXPECT_THAT(AssembledIds(), ElementsAre(paying.GetHash()));
    SetArg("-blockminsize", "10000");
    EXPECT_THAT(AssembledIds(), ElementsAre(paying.GetHash(), old.GetHash()));
}

TEST_F(AssemblerTest, KeepsTheLimits)
{
    const CTransaction large = Pay(1, 10000000, 100);
    const CTransaction small = Pay(2, 20000);
    SetArg("-blockmaxsize", "3000");
    EXPECT_THAT(AssembledIds(), ElementsAre(small.GetHash()));
    SetArg("-blockmaxsize", "10");
    EXPECT_THAT(AssembledIds(), IsEmpty());
    SetArg("-blockmaxsize", "1000000000");
    EXPECT_EQ(AssembledIds().size(), 2u);

    LOCK(cs_main);
    BlockLimits limits{.height = 111,
                       .lockTimeCutoff = GetTime(),
                       .maxBytes = 100000,
                       .priorityBytes = 0,
                       .minBytes = 0,
                       .maxSigOps = 1000};
    EXPECT_EQ(ChooseTransactions(mempool, limits).size(), 2u);
    // A hundred are kept for the coinbase.
    limits.maxSigOps = 150;
    const auto chosen = ChooseTransactions(mempool, limits);
    ASSERT_EQ(chosen.size(), 1u);
    EXPECT_EQ(chosen[0].tx->GetHash(), small.GetHash());
}

TEST_F(AssemblerTest, SpendsFromFewPaymentsWithThousandsOfOutputs)
{
    SetArg("-blockprioritysize", "0");
    const auto add = [this](int height, CAmount fee, uint32_t outputsRead) {
        const CTransaction tx = chain.Spend(chain.Coinbase(height), fee);
        const CTxMemPoolEntry entry(std::make_shared<const CTransaction>(tx), fee, GetTime(), 0, 1,
                                    true, 0, false, 1, LockPoints(), outputsRead);
        LOCK2(cs_main, mempool.cs_pool);
        mempool.addUnchecked(tx.GetHash(), entry, *pcoinsTip, {});
        return tx;
    };
    const CTransaction first = add(1, 400000, 1000000);
    const uint256 second = add(2, 300000, 1000000).GetHash();
    const uint256 third = add(3, 200000, 600000).GetHash();
    const uint256 ordinary = add(4, 100000, 0).GetHash();
    EXPECT_THAT(AssembledIds(), ElementsAre(first.GetHash(), third, ordinary));
    chain.Mine(1, {first});
    EXPECT_THAT(AssembledIds(), ElementsAre(second, third, ordinary));
}

TEST_F(AssemblerTest, LeavesOutRefusedPayloads)
{
    const CTransaction refused = chain.AddPayload(chain.Spend(chain.Coinbase(1), 1000000), 100);
    chain.ForceIntoPool(refused);
    chain.ForceIntoPool(chain.Spend(refused));
    const CTransaction good = Pay(2, 20000);
    EXPECT_THAT(AssembledIds(), ElementsAre(good.GetHash()));

    // A sound one may spend from another of the pool.
    const CTransaction remark = chain.AddPayload(chain.Spend(good, COIN), PAYLOAD_COIN_REMARK);
    chain.ForceIntoPool(remark);
    EXPECT_THAT(AssembledIds(), ElementsAre(good.GetHash(), remark.GetHash()));
}

TEST_F(AssemblerTest, LeavesOutLocksThatBecameTooShort)
{
    constexpr int shortest = 80641;
    CMutableTransaction tx(chain.Spend(chain.Coinbase(1)));
    tx.vout[0].nUnlockedHeight = chainActive.Height() + 1 + shortest;
    const CTransaction locked = Send(chain.Sign(tx));
    const CTransaction good = Pay(2, 20000);
    EXPECT_EQ(AssembledIds().size(), 2u);

    chain.Mine();
    EXPECT_FALSE(mempool.exists(locked.GetHash()));
    // Before the node is synchronised the pool does not judge locks, but blocks do.
    Send(locked);
    EXPECT_THAT(AssembledIds(), ElementsAre(good.GetHash()));
}

TEST_F(AssemblerTest, LeavesOutVersionsThatThePublicNetworksDoNotAllowYet)
{
    Pay(1, 100000);
    const auto chosenAt = [](int height) {
        LOCK(cs_main);
        SelectParams("main");
        const auto chosen = ChooseTransactions(mempool, {height, 0, 100000, 0, 0, 1000});
        SelectParams("regtest");
        return chosen.size();
    };
    EXPECT_EQ(chosenAt(g_nProtocolV1Height - 1), 0u);
    EXPECT_EQ(chosenAt(g_nProtocolV1Height), 1u);
}

TEST_F(AssemblerTest, ThrowsForAnInvalidBlock)
{
    CMutableTransaction tx(chain.Spend(chain.Coinbase(1)));
    tx.vin[0].prevout.n = 7;
    chain.ForceIntoPool(tx);
    EXPECT_THROW(Assemble(), std::runtime_error);
    mempool.clear();
}

TEST_F(AssemblerTest, MovesWithTheClock)
{
    CBlock block = Assemble()->block;
    const uint32_t before = block.nTime;
    SetMockTime(GetTime() + 50);
    EXPECT_EQ(UpdateTime(&block, Params().GetConsensus(), chainActive.Tip()), 50);
    EXPECT_EQ(block.nTime, before + 50);
    SetMockTime(GetTime() - 100);
    UpdateTime(&block, Params().GetConsensus(), chainActive.Tip());
    EXPECT_EQ(block.nTime, before + 50);
    // No mined block may have an earlier time than its parent.
    SetMockTime(chainActive.Tip()->GetBlockTime() - 1);
    EXPECT_EQ(Assemble()->block.nTime, chainActive.Tip()->nTime);
}

TEST_F(AssemblerTest, ProducesOnlyForItsOwnMasternode)
{
    SwitchHeights heights;
    heights.startJpos = 111;
    const ScopedHeights scope(heights);
    std::unique_ptr<CNewBlockTemplate> result;
    EXPECT_THAT(LogOf([&] { result = Assemble(); }),
                HasSubstr("create block not find the outpoint"));
    EXPECT_EQ(result, nullptr);
}

TEST_F(AssemblerTest, LeavesOutTheSpendOfAnOutputThatIsLockedAgain)
{
    CMutableTransaction draft(chain.Spend(chain.Coinbase(1)));
    draft.vout[0].nUnlockedHeight = 111 + 80641;
    const CTransaction locked = chain.Sign(draft);
    chain.Mine(1, {locked});
    // So it stays in the pool when the tip goes back below the end of the lock.
    chain.ForceIntoPool(chain.Spend(locked));
    EXPECT_EQ(CreateNewBlock(Params(), chain.script)->block.vtx.size(), 1u);
}
