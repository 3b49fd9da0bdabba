#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/checkpoints.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "util/args.h"
#include "util/shutdown.h"
#include "util/ui_interface.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/globals.h"

#include <fstream>
#include <functional>
#include <thread>

namespace
{
class ActivateTest : public ChainTest
{
protected:
    static CBlockIndex* Tip() { return chainActive.Tip(); }

    bool Activate()
    {
        CValidationState state;
        return ActivateBestChain(state, Params());
    }
};

struct Listener : CValidationInterface {
    Listener() { RegisterValidationInterface(this); }
    ~Listener() { UnregisterValidationInterface(this); }

    void UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork, bool) override
    {
        tips.emplace_back(tip, fork);
    }
    void SyncTransaction(const CTransaction& tx, const CBlock* block) override
    {
        txs.emplace_back(tx.GetHash(), block ? block->GetHash() : uint256());
    }

    using Tips = std::vector<std::pair<const CBlockIndex*, const CBlockIndex*>>;
    Tips tips;
    using Txs = std::vector<std::pair<uint256, uint256>>;
    Txs txs;
};
}  // namespace

TEST_F(ActivateTest, FollowsTheBranchWithMoreWork)
{
    const CBlockIndex* fork = chain.Mine(2);
    const CBlockIndex* old = chain.Mine(40);
    CBlockIndex* side = chain.MineOn(fork, 40);
    EXPECT_EQ(Tip(), old);

    Listener listener;
    const CBlockIndex* better = chain.MineOn(side, 1);
    EXPECT_EQ(Tip(), better);
    EXPECT_EQ(pcoinsTip->GetBestBlock(), better->GetBlockHash());
    EXPECT_EQ(listener.tips, (Listener::Tips{{better, fork}}));
    // Every transaction left its old block before it came with a new one.
    ASSERT_EQ(listener.txs.size(), 40u + 41u);
    EXPECT_TRUE(listener.txs[0].second.IsNull());
    EXPECT_TRUE(listener.txs[39].second.IsNull());
    EXPECT_EQ(listener.txs[40].second, chainActive[3]->GetBlockHash());
    EXPECT_EQ(listener.txs[80].second, better->GetBlockHash());
}

// A listener keeps the tip that it was told last.
TEST_F(ActivateTest, TellsOfTipsInTheirOrderThoughAnotherThreadMovesThemMeanwhile)
{
    struct Interrupter : CValidationInterface {
        void NotifyHeaderTip(const CBlockIndex*, bool) override { Run(atHeader); }
        void UpdatedBlockTip(const CBlockIndex*, const CBlockIndex*, bool) override { Run(atTip); }
        static void Run(std::function<void()>& act)
        {
            if (const auto once = std::exchange(act, nullptr)) std::thread(once).join();
        }
        std::function<void()> atHeader, atTip;
    } interrupter;
    struct Heights : CValidationInterface {
        void NotifyHeaderTip(const CBlockIndex* tip, bool) override { Add("header", tip); }
        void UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex*, bool) override
        {
            Add("tip", tip);
        }
        void Add(const char* what, const CBlockIndex* tip)
        {
            heard.push_back(what + std::to_string(tip->nHeight));
        }
        std::vector<std::string> heard;
    } heights;
    RegisterValidationInterface(&interrupter);
    RegisterValidationInterface(&heights);
    const boost::signals2::scoped_connection connection = uiInterface.NotifyBlockTip.connect(
        [&](bool, const CBlockIndex* index) { heights.Add("shown", index); });

    const CBlock first = chain.MakeBlock();
    interrupter.atHeader = [&] {
        chain.SubmitHeader(chain.MakeBlock({}, LookupBlockIndex(first.GetHash())));
    };
    interrupter.atTip = [&] {
        chain.Mine();
        CValidationState state;
        EXPECT_TRUE(InvalidateBlock(state, Params().GetConsensus(), Tip()));
    };
    EXPECT_TRUE(chain.Submit(first));
    UnregisterValidationInterface(&interrupter);
    UnregisterValidationInterface(&heights);
    EXPECT_EQ(heights.heard, (std::vector<std::string>{"header1", "header2", "tip1", "shown1",
                                                       "tip2", "shown2", "tip1", "shown1"}));
}

TEST_F(ActivateTest, TellsOnceOfATransactionThatReturnsToThePool)
{
    chain.Mine(101);
    const CTransaction tx = chain.Spend(chain.Coinbase(1));
    CBlockIndex* tip = chain.Mine(1, {tx});
    const uint256 coinbase = chain.Coinbase(102).GetHash();
    Listener listener;
    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), tip));
    EXPECT_TRUE(mempool.exists(tx.GetHash()));
    EXPECT_EQ(listener.txs, (Listener::Txs{{tx.GetHash(), {}}, {coinbase, {}}}));
}

TEST_F(ActivateTest, GoesBackWhenTheBetterBranchProvesInvalid)
{
    const CBlockIndex* fork = chain.Mine(2);
    const CBlockIndex* old = chain.Mine(2);
    const CBlockIndex* side = chain.MineOn(fork, 1);
    const CBlock greedy = chain.MakeGreedyBlock(side);
    EXPECT_TRUE(chain.Submit(greedy));
    CBlockIndex* bad = LookupBlockIndex(greedy.GetHash());
    ASSERT_TRUE(bad);

    // Only now the branch is tried, without a notice to the listeners.
    const Listener listener;
    CBlockIndex* last = chain.MineOn(bad, 1);
    EXPECT_EQ(Tip(), old);
    EXPECT_TRUE(listener.tips.empty());
    EXPECT_TRUE(bad->nStatus & BLOCK_FAILED_SELF);
    EXPECT_TRUE(last->nStatus & BLOCK_FAILED_ANCESTOR);
    EXPECT_EQ(pindexBestInvalidBlock, last);
    EXPECT_FALSE(chain.Submit(chain.MakeBlock({}, last)));
    EXPECT_EQ(chain.Mine()->pprev, old);
}

TEST_F(ActivateTest, WaitsForMissingData)
{
    const CBlockIndex* fork = chain.Mine(1);
    const CBlockIndex* old = chain.Mine(1);
    const CBlock first = chain.MakeBlock({}, fork);
    chain.MineOn(chain.SubmitHeader(first), 2);
    EXPECT_EQ(Tip(), old);
    EXPECT_EQ(mapBlocksUnlinked.size(), 2u);

    EXPECT_TRUE(chain.Submit(first));
    EXPECT_EQ(Tip()->nHeight, 4);
    EXPECT_TRUE(mapBlocksUnlinked.empty());
}

// A block that was damaged on disk is neither tried for ever nor given up.
TEST_F(ActivateTest, EndsTheNodeAtADamagedBlock)
{
    const CBlockIndex* fork = chain.Mine(2);
    chain.Mine(1);
    CBlockIndex* damaged = chain.MineOn(fork, 1);
    const auto flipByte = [&] {
        const CDiskBlockPos pos(damaged->nFile, damaged->nBlockFilePos);
        std::fstream file(GetBlockPosFilename(pos, "blk"), std::ios::in | std::ios::out);
        // The last byte of the only transaction's lock time.
        const std::streamoff end =
            pos.nPos + GetSerializeSize(chain.MakeBlock({}, fork), SER_DISK, 0) - 1;
        file.seekg(end);
        const char byte = file.get() ^ 1;
        file.seekp(end);
        file.put(byte);
    };

    flipByte();
    const CBlockIndex* better = chain.MineOn(damaged, 1);
    EXPECT_TRUE(ShutdownRequested());
    EXPECT_FALSE(damaged->nStatus & BLOCK_FAILED_MASK);
    fRequestShutdown = false;
    EXPECT_FALSE(Activate());
    ASSERT_FALSE(chain.messages.empty());
    EXPECT_NE(chain.messages.back().find("-reindex"), std::string::npos);

    fRequestShutdown = false;
    flipByte();
    EXPECT_TRUE(Activate());
    EXPECT_EQ(Tip(), better);
}

TEST_F(ActivateTest, FailsWhenABlockOrWhatItSpentCannotBeRead)
{
    const CBlockIndex* fork = chain.Mine(2);
    const CBlockIndex* old = chain.Mine(1);
    for (const char* prefix : {"rev", "blk"}) {
        std::filesystem::remove(GetBlockPosFilename({0, 0}, prefix));
        CValidationState state;
        EXPECT_FALSE(DisconnectTip(state, Params().GetConsensus()));
        EXPECT_TRUE(state.IsError());
        EXPECT_TRUE(ShutdownRequested());
        EXPECT_EQ(Tip(), old);
        fRequestShutdown = false;
    }
    EXPECT_FALSE(chain.Submit(chain.MakeBlock({}, fork)) && Tip() != old);
}

TEST_F(ActivateTest, StopsForAShutdown)
{
    CBlockIndex* tip = chain.Mine(3);
    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), chainActive[1]));
    ReconsiderBlock(state, tip);
    StartShutdown();
    EXPECT_TRUE(Activate());
    EXPECT_EQ(Tip()->nHeight, 0);
    fRequestShutdown = false;
    EXPECT_TRUE(Activate());
    EXPECT_EQ(Tip(), tip);
}

TEST(SwitchHeights, AllLieOnOneShortChain)
{
    const ScopedHeights scope(LowHeights());
    TestChain chain;
    for (const int height : {110, 199, 220}) {
        chain.Mine(height - chainActive.Height());
        const CTransaction payment = chain.Spend(chain.Coinbase(height / 20));
        EXPECT_TRUE(chain.Send(payment)) << chain.RejectReason();
        chain.Mine(1, {payment});
        EXPECT_EQ(mempool.size(), 0u);
    }
}

// The siblings came second and lost.
TEST_F(ActivateTest, AStaleProducedBlockNeverComesBack)
{
    SwitchHeights heights;
    heights.startJpos = 3;
    const ScopedHeights scope(heights);
    const CBlockIndex* fork = chain.Mine(9);
    const uint256 other = chain.MineOn(fork->pprev, 1)->GetBlockHash();
    chain.activeTime = 10;
    const uint256 rival = chain.Mine()->GetBlockHash();
    chain.activeTime = 300;
    std::vector<uint256> siblings(5);
    for (uint256& sibling : siblings) sibling = chain.MineOn(fork, 1)->GetBlockHash();
    CValidationState state;
    const auto expectTip = [&](const uint256& tip, const char* when) {
        EXPECT_TRUE(Activate());
        EXPECT_EQ(Tip()->GetBlockHash(), tip) << when;
    };
    const auto restart = [&] {
        FlushStateToDisk(state, FLUSH_MODE_ALWAYS);
        ASSERT_TRUE(chain.Restart());
    };
    restart();
    expectTip(rival, "after a restart at the same height");

    chain.activeTime = 10;
    const uint256 tip = chain.Mine(5)->GetBlockHash();
    restart();
    expectTip(tip, "after a restart");
    EXPECT_EQ(pindexBestHeader, Tip());
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), LookupBlockIndex(other)));
    expectTip(tip, "after a look at all blocks");

    for (const uint256& hash : {chainActive[5]->GetBlockHash(), rival}) {
        ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), LookupBlockIndex(hash)));
        EXPECT_TRUE(Activate());
        ASSERT_TRUE(ReconsiderBlock(state, LookupBlockIndex(hash)));
        expectTip(tip, "after a second chance");
    }
}

TEST_F(ActivateTest, TheWorkOfTheMinedBlocksComesBeforeTheHeight)
{
    SwitchHeights heights;
    heights.startJpos = 6;
    const ScopedHeights scope(heights);
    chain.Mine(5);
    CBlockIndex* mined = Tip();
    CBlockIndex* high = chain.Mine(4);
    CBlockIndex rival;
    rival.nHeight = mined->nHeight;
    rival.SetMinedWork(mined->GetMinedWork() + 1);
    EXPECT_TRUE(HasMoreChain(&rival, high));
    EXPECT_FALSE(HasMoreChain(high, &rival));
    EXPECT_TRUE(HasMoreChain(high, mined));
    EXPECT_FALSE(HasMoreChain(mined, high));
}

TEST_F(ActivateTest, KeepsThePoolInStepWithTheChain)
{
    chain.Mine(103);
    const CTransaction mined = chain.Spend(chain.Coinbase(1));
    const CTransaction child = chain.Spend(mined);
    const CTransaction rival = chain.Spend(chain.Coinbase(2));
    const CTransaction payload = chain.AddPayload(chain.Spend(chain.Coinbase(3), 1000000), 100);
    for (const CTransaction& tx : {mined, child, rival}) {
        ASSERT_TRUE(chain.Send(tx)) << chain.RejectReason();
    }
    chain.ForceIntoPool(payload);

    // The block holds one of them and spends the coins of another. No rule admits the payload.
    Listener listener;
    const CTransaction winner = chain.Spend(chain.Coinbase(2), 200000);
    CBlockIndex* block = chain.Mine(1, {mined, winner});
    std::vector<uint256> left;
    mempool.queryHashes(left);
    EXPECT_EQ(left, std::vector<uint256>{child.GetHash()});
    const uint256 hashBlock = block->GetBlockHash();
    EXPECT_EQ(listener.txs, (Listener::Txs{{payload.GetHash(), uint256()},
                                           {rival.GetHash(), uint256()},
                                           {chain.Coinbase(104).GetHash(), hashBlock},
                                           {mined.GetHash(), hashBlock},
                                           {winner.GetHash(), hashBlock}}));

    // The block's transactions return to the pool, linked to those that depend on them.
    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), block));
    EXPECT_EQ(mempool.size(), 3u);
    EXPECT_TRUE(mempool.exists(mined.GetHash()) && mempool.exists(winner.GetHash()));
    // Coins that are no longer old enough stay with the chain.
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), chainActive[101]));
    EXPECT_EQ(mempool.size(), 2u);
    EXPECT_FALSE(mempool.exists(winner.GetHash()));
}

TEST_F(ActivateTest, InvalidatesAndReconsiders)
{
    const Consensus::Params& params = Params().GetConsensus();
    CBlockIndex* tip = chain.Mine(12);
    CBlockIndex* side = chain.MineOn(chainActive[2], 3);
    CBlockIndex* third = chainActive[3];
    const CBlockIndex* second = chainActive[2];
    CValidationState state;
    EXPECT_FALSE(InvalidateBlock(state, params, chainActive.Genesis()));
    EXPECT_EQ(Tip(), tip);

    state = CValidationState();
    std::vector<const CBlockIndex*> told;
    const boost::signals2::scoped_connection connection = uiInterface.NotifyBlockTip.connect(
        [&](bool, const CBlockIndex* index) { told.push_back(index); });
    ASSERT_TRUE(InvalidateBlock(state, params, third));
    EXPECT_EQ(Tip(), second);
    EXPECT_EQ(told, std::vector<const CBlockIndex*>{second});
    EXPECT_TRUE(third->nStatus & BLOCK_FAILED_SELF);
    EXPECT_FALSE(tip->nStatus & BLOCK_FAILED_SELF);
    EXPECT_TRUE(tip->nStatus & BLOCK_FAILED_ANCESTOR);
    EXPECT_TRUE(Activate());
    EXPECT_EQ(Tip(), side);

    // A later block of the branch is enough to free all of it.
    ReconsiderBlock(state, tip);
    EXPECT_FALSE(third->nStatus & BLOCK_FAILED_MASK);
    EXPECT_TRUE(Activate());
    EXPECT_EQ(Tip(), tip);
    EXPECT_EQ(pindexBestInvalidBlock, nullptr);
}

TEST_F(ActivateTest, WhatReturnsFromManyBlocksKeepsThePoolFull)
{
    constexpr size_t LIMIT = 1'000'000;
    SetArg("-maxmempool", "1");
    chain.Mine(110);
    std::vector<CTransaction> payments;
    for (int height = 1; height <= 6; ++height) payments.push_back(chain.Coinbase(height));
    const int fork = chainActive.Height();
    for (int block = 0; block < 4; ++block) {
        for (CTransaction& payment : payments) {
            CMutableTransaction next;
            next.vin.emplace_back(payment.GetHash(), 0);
            next.vout.assign(1900, CTxOut(10000, chain.script));
            next.vout[0].nValue = payment.vout[0].nValue - COIN;
            payment = chain.Sign(next);
        }
        chain.Mine(1, payments);
    }
    CValidationState state;
    EXPECT_TRUE(InvalidateBlock(state, Params().GetConsensus(), chainActive[fork + 1]));
    EXPECT_EQ(chainActive.Height(), fork);
    EXPECT_LE(mempool.DynamicMemoryUsage(), LIMIT);
    EXPECT_GT(mempool.DynamicMemoryUsage(), LIMIT / 2);
    EraseArg("-maxmempool");
}

TEST_F(ActivateTest, AnInterruptedInvalidationLeavesNoMark)
{
    struct Stopper : CValidationInterface {
        int left = 5;
        void SyncTransaction(const CTransaction&, const CBlock*) override
        {
            if (--left == 0) StartShutdown();
        }
    } stopper;
    const uint256 tip = chain.Mine(12)->GetBlockHash();
    RegisterValidationInterface(&stopper);
    CValidationState state;
    EXPECT_FALSE(InvalidateBlock(state, Params().GetConsensus(), chainActive[2]));
    UnregisterValidationInterface(&stopper);
    EXPECT_EQ(chainActive.Height(), 7);
    FlushStateToDisk();
    fRequestShutdown = false;
    ASSERT_TRUE(chain.Restart());
    EXPECT_TRUE(Activate());
    EXPECT_EQ(Tip()->GetBlockHash(), tip);
}

// After a restart nothing tells which of the two came first.
TEST_F(ActivateTest, AReconsideredBranchMayBeAsGoodAsTheChain)
{
    const Consensus::Params& params = Params().GetConsensus();
    chain.Mine(3);
    const uint256 branch = chainActive[2]->GetBlockHash();
    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, params, chainActive[2]));
    const uint256 tip = chain.Mine(2)->GetBlockHash();
    FlushStateToDisk();
    ASSERT_TRUE(chain.Restart());

    EXPECT_TRUE(ReconsiderBlock(state, LookupBlockIndex(branch)));
    CheckBlockIndex(params);
    EXPECT_TRUE(Activate());
    EXPECT_EQ(Tip()->GetBlockHash(), tip);
}

TEST_F(ActivateTest, DiesOfAnInconsistentIndex)
{
    CBlockIndex* tip = chain.Mine(3);
    const Consensus::Params& params = Params().GetConsensus();
    CheckBlockIndex(params);
    EXPECT_DEATH(
        {
            setBlockIndexCandidates.erase(tip);
            CheckBlockIndex(params);
        },
        "isCandidate");
    EXPECT_DEATH(
        {
            tip->pprev->nStatus |= BLOCK_FAILED_ANCESTOR;
            CheckBlockIndex(params);
        },
        "BLOCK_FAILED_MASK");
    EXPECT_DEATH(
        {
            mapBlocksUnlinked.emplace(tip->pprev, tip);
            CheckBlockIndex(params);
        },
        "foundInUnlinked");
    fCheckBlockIndex = false;
    tip->nHeight = 7;
    CheckBlockIndex(params);
}

// Two miners were cut off from each other, and the shorter branch got the checkpoint.
TEST_F(ActivateTest, ACheckpointThatCameLaterHolds)
{
    CBlockIndex* fork = chain.Mine(3);
    CBlockIndex* wrong = chain.Mine();
    chain.Mine(5);
    CBlockIndex* right = chain.MineOn(fork, 2)->GetAncestor(4);
    EXPECT_NE(Tip()->GetAncestor(4), right);
    const std::map<int, uint256> checkpoints{{4, right->GetBlockHash()}};
    EXPECT_TRUE(LeaveBranchesBeside(checkpoints));
    EXPECT_TRUE(Activate());
    EXPECT_EQ(Tip()->GetAncestor(4), right);

    // No peer is punished for blocks of the other branch.
    EXPECT_TRUE(Checkpoints::IsBeside(checkpoints, *fork, wrong->GetBlockHash()));
    EXPECT_TRUE(Checkpoints::IsBeside(checkpoints, *wrong, uint256S("1")));
    EXPECT_FALSE(Checkpoints::IsBeside(checkpoints, *fork, right->GetBlockHash()));
    EXPECT_FALSE(Checkpoints::IsBeside(checkpoints, *right, uint256S("1")));
}

TEST_F(ActivateTest, ACorrectedCheckpointBringsTheChainBack)
{
    const CBlockIndex* tip = chain.Mine(6);
    EXPECT_TRUE(LeaveBranchesBeside({{4, uint256S("1")}}));
    EXPECT_TRUE(Activate());
    EXPECT_EQ(Tip()->nHeight, 3);
    EXPECT_TRUE(LeaveBranchesBeside({{4, tip->GetAncestor(4)->GetBlockHash()}}));
    EXPECT_TRUE(Activate());
    EXPECT_EQ(Tip(), tip);
}
