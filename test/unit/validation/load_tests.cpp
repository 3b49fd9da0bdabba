#include "validation/disk/load.h"

#include "consensus/validation_state.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/chainstate.h"
#include "support/heights.h"
#include "support/killatwrite.h"
#include "support/testchain.h"
#include "util/misc_warning.h"
#include "util/random.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "validation/accept.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"

#include <filesystem>

#include "stored_node.h"
#include "validation/globals.h"

namespace
{
void Invalidate(CBlockIndex* index)
{
    LOCK(cs_main);
    CValidationState state;
    EXPECT_TRUE(InvalidateBlock(state, Params().GetConsensus(), index));
}

void Follow()
{
    CValidationState state;
    ActivateBestChain(state, Params());
}

constexpr int PAYMENTS = 80;

// So many that their records are written by another thread.
std::vector<CTransaction> SpendAll(const TestChain& chain, const CTransaction& payout)
{
    std::vector<CTransaction> payments;
    for (int i = 0; i < PAYMENTS; ++i) payments.push_back(chain.Spend(payout, 1000, i));
    return payments;
}
}  // namespace

using LoadTest = ChainTest;

TEST_F(LoadTest, WhatWasNotFlushedIsTakenBack)
{
    chain.Mine(101);
    CBlockIndex* fork = chain.Mine(1, {chain.Spend(chain.Coinbase(1))});
    const ChainState atFork = ChainState::Now();
    CBlockIndex* next = chain.Mine(1, {chain.Spend(chain.Coinbase(2))});
    const uint256 hashNext = next->GetBlockHash();
    chain.Mine(2);
    const ChainState flushed = ChainState::Now();
    FlushStateToDisk();

    // The records run ahead of the coins.
    chain.Mine(3);
    ASSERT_TRUE(chain.Restart());
    EXPECT_EQ(ChainState::Now(), flushed);

    // They are on another branch than the coins.
    Invalidate(LookupBlockIndex(hashNext));
    EXPECT_EQ(ChainState::Now(), atFork);
    fork = chainActive.Tip();
    chain.MineOn(fork, 2);
    ASSERT_TRUE(chain.Restart());
    EXPECT_EQ(ChainState::Now(), atFork);
    Follow();
    EXPECT_EQ(ChainState::Now(), flushed) << "the invalidation was not flushed";
}

// Anybody can invent the headers of a long chain that fails.
TEST_F(LoadTest, OnlyStoredBlocksMakeAnInvalidChainThatCounts)
{
    CBlockIndex* const stored = chain.Mine(3);
    const uint256 hash = stored->GetBlockHash();
    CBlockIndex* last = stored;
    for (int i = 0; i < 10; ++i) last = chain.SubmitHeader(chain.MakeBlock({}, last));
    for (; last != stored; last = last->pprev) {
        last->nStatus |= BLOCK_FAILED_SELF;
        setChangedBlockIndex.insert(last);
    }
    FlushStateToDisk();
    ASSERT_TRUE(chain.Restart());
    EXPECT_EQ(pindexBestInvalidBlock, nullptr);

    Invalidate(LookupBlockIndex(hash));
    FlushStateToDisk();
    ASSERT_TRUE(chain.Restart());
    EXPECT_EQ(pindexBestInvalidBlock, LookupBlockIndex(hash));
}

TEST_F(LoadTest, DoesNotGuess)
{
    chain.Mine(3);
    FlushStateToDisk();
    chain.Mine(1);
    ASSERT_TRUE(pcoinsTip->Flush());
    EXPECT_FALSE(chain.Restart()) << "the coins stand at a block that nobody knows";
}

TEST_F(LoadTest, NeedsItsBlockFiles)
{
    chain.Mine(3);
    FlushStateToDisk();
    ASSERT_TRUE(chain.Restart());
    std::filesystem::remove(GetBlockPosFilename(CDiskBlockPos(0, 0), "blk"));
    EXPECT_FALSE(chain.Restart());
}

TEST_F(LoadTest, NeedsEveryBlockOfTheTree)
{
    setChangedBlockIndex.erase(chain.Mine(3)->pprev);
    FlushStateToDisk();
    EXPECT_FALSE(chain.Restart());
}

TEST(Load, ForkBlockNeedsNoWork)
{
    SwitchHeights heights = LowHeights();
    heights.critical = 8;
    const ScopedHeights scoped(heights);
    TestChain chain;
    chain.Mine(12);
    FlushStateToDisk();
    EXPECT_TRUE(chain.Restart());
    EXPECT_EQ(chainActive.Height(), 12);
}

// So many headers are written in pieces.
TEST(Load, AKillWhileHeadersAreWrittenLeavesAnIndexThatLoads)
{
    bool killed = true;
    for (int write = 1; killed; write += 40) {
        const TemporaryDataDir dir;
        killed = RunAndKill([&] {
            const StoredNode node;
            CBlockHeader header;
            header.nBits = Params().GenesisBlock().nBits;
            header.hashPrevBlock = Params().GenesisBlock().GetHash();
            for (int i = 0; i < 21'000; ++i) {
                uint256 hash = GetRandHash();
                hash.data[31] = 0;  // all the work that it needs
                AddToBlockIndex(header, hash);
                header.hashPrevBlock = hash;
            }
            KillAtWrite(write);
            FlushStateToDisk();
        });
        const StoredNode node;
        EXPECT_TRUE(node.loaded) << write;
    }
}

// The node goes on while its files are synced, so it learns late that they were not.
TEST(Load, NothingIsStoredAfterBlocksThatMayBeLost)
{
    std::vector<CBlock> blocks;
    {
        TestChain chain;
        for (int i = 0; i < 6; ++i) {
            blocks.push_back(chain.MakeBlock());
            ASSERT_TRUE(chain.Submit(blocks.back()));
        }
    }
    const TemporaryDataDir dir;
    SetMockTime(blocks.back().nTime);
    const auto process = [&](int from, int to) {
        for (int i = from; i < to; ++i) ProcessNewBlock(Params(), blocks[i], true, nullptr);
    };
    CValidationState state;
    {
        const StoredNode node;
        process(0, 3);
        ASSERT_TRUE(FlushStateToDisk(state, FLUSH_MODE_ALWAYS));
        process(3, 5);
        // A directory in the place of the file cannot be written through.
        const std::filesystem::path file = GetBlockPosFilename({0, 0}, "rev");
        const std::filesystem::path aside = file.string() + ".aside";
        std::filesystem::rename(file, aside);
        std::filesystem::create_directory(file);
        const size_t budget = std::exchange(nCoinCacheUsage, 1);
        EXPECT_TRUE(FlushStateToDisk(state, FLUSH_MODE_IF_NEEDED));
        nCoinCacheUsage = budget;
        EXPECT_FALSE(pcoinsTip->AwaitWriting());
        EXPECT_TRUE(fRequestShutdown.exchange(false));
        EXPECT_EQ(GetMiscWarning(), "Failed to write block files");
        std::filesystem::remove(file);
        std::filesystem::rename(aside, file);
        EXPECT_FALSE(FlushStateToDisk(state, FLUSH_MODE_ALWAYS));
    }
    SetMiscWarning("");
    const StoredNode node;
    ASSERT_TRUE(node.loaded);
    EXPECT_EQ(chainActive.Height(), 3);
    EXPECT_EQ(mapBlockIndex.size(), 4u);
    process(3, 6);
    EXPECT_EQ(chainActive.Height(), 6);
    EXPECT_TRUE(FlushStateToDisk(state, FLUSH_MODE_ALWAYS));
    SetMockTime(0);
}

// When they fail, the block is the tip already.
TEST(Load, NothingIsStoredOfAFullBlockWhoseRecordsFailed)
{
    std::vector<CBlock> blocks;
    {
        TestChain chain;
        const auto mine = [&](const std::vector<CTransaction>& txs) {
            blocks.push_back(chain.MakeBlock(txs));
            ASSERT_TRUE(chain.Submit(blocks.back()));
        };
        for (int i = 0; i < 101; ++i) mine({});
        const CTransaction payout = chain.Spend(chain.Coinbase(1), 100000, 0, PAYMENTS);
        mine({payout});
        mine(SpendAll(chain, payout));
    }
    const CBlock full = blocks.back();
    blocks.pop_back();

    const TemporaryDataDir dir;
    SetMockTime(full.nTime);
    {
        const StoredNode node;
        for (const CBlock& block : blocks) ProcessNewBlock(Params(), block, true, nullptr);
        FlushStateToDisk();
        // The records that it would follow are missing.
        ASSERT_TRUE(pblocktree->UndoBlockRecords(blocks.back().GetHash()));
        ProcessNewBlock(Params(), full, true, nullptr);
        CValidationState state;
        EXPECT_FALSE(FlushStateToDisk(state, FLUSH_MODE_ALWAYS));
        EXPECT_TRUE(fRequestShutdown.exchange(false));
    }
    const StoredNode node;
    ASSERT_TRUE(node.loaded);
    EXPECT_EQ(LookupBlockIndex(full.GetHash()), nullptr);
    ProcessNewBlock(Params(), full, true, nullptr);
    CValidationState state;
    EXPECT_TRUE(FlushStateToDisk(state, FLUSH_MODE_ALWAYS));
    EXPECT_EQ(chainActive.Tip()->GetBlockHash(), full.GetHash());
    SetMiscWarning("");
    SetMockTime(0);
}

// A process that is killed while it connects, disconnects and flushes. In every other round its
// coins are written with each block, while it goes on.
TEST(Load, SurvivesAKillAtAnyMoment)
{
    const ScopedHeights heights(MinedHeights());
    // Two branches, and what the chain adds up to at each of their blocks.
    std::vector<CBlock> blocks;
    std::map<uint256, ChainState> states;
    uint256 branch;
    {
        TestChain chain;
        const auto mine = [&](const std::vector<CTransaction>& txs) {
            CBlock block = chain.MakeBlock(txs);
            ASSERT_TRUE(chain.Submit(block));
            states[block.GetHash()] = ChainState::Now();
            blocks.push_back(std::move(block));
        };
        for (int i = 0; i < 101; ++i) mine({});
        CBlockIndex* fork = chainActive.Tip();
        const auto minePayments = [&](const CTransaction& from) {
            const CTransaction payout = chain.Spend(from, 100000, 0, PAYMENTS);
            mine({payout});
            mine(SpendAll(chain, payout));
        };
        for (int i = 1; i < 6; ++i) mine({chain.Spend(chain.Coinbase(i))});
        minePayments(chain.Coinbase(6));
        Invalidate(chainActive.Next(fork));
        for (int i = 1; i < 8; ++i) {
            mine({chain.Spend(chain.Coinbase(i), 200000)});
            if (i == 1) branch = blocks.back().GetHash();
        }
        minePayments(chain.Coinbase(8));
        states[Params().GetConsensus().hashGenesisBlock];
    }

    const TemporaryDataDir dir;
    SetMockTime(blocks.back().nTime);
    const auto work = [&] {
        StoredNode node;
        for (const CBlock& block : blocks) ProcessNewBlock(Params(), block, true, nullptr);
        for (int i = 0;; ++i) {
            CBlockIndex* index = LookupBlockIndex(branch);
            Invalidate(index);
            Follow();
            if (i % 3 == 0) FlushStateToDisk();
            CValidationState state;
            ReconsiderBlock(state, index);
            Follow();
            if (i % 4 == 0) FlushStateToDisk();
        }
    };
    for (int round = 0; round < 10; ++round) {
        ASSERT_TRUE(RunAndKill([&] {
            if (round % 2 == 1) nCoinCacheUsage = 1;
            KillAtWrite(100 + 100 * round);
            work();
        }));

        const StoredNode node;
        ASSERT_TRUE(node.loaded) << round;
        const uint256 tip = chainActive.Tip()->GetBlockHash();
        if (chainActive.Height() > 0) {
            EXPECT_EQ(ChainState::Now(), states.at(tip)) << round;
        }
        EXPECT_TRUE(CVerifyDB().VerifyDB(Params(), pcoinsTip.get(), 4, 20)) << round;
    }
    SetMockTime(0);
}
