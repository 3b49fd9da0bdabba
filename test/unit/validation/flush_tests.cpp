#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/testchain.h"
#include "util/misc_warning.h"
#include "util/random.h"
#include "util/shutdown.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/globals.h"
#include "validation/signals.h"

#include <filesystem>
#include <stdexcept>
#include <thread>

namespace
{
// A coin database on a disk that fails.
class FailingCoins : public CCoinsViewBacked
{
public:
    using CCoinsViewBacked::CCoinsViewBacked;
    CCoinsView& Base() { return *base; }

    bool BatchWrite(CCoinsMap& mapCoins, const uint256& hashBlock) override
    {
        if (throws) throw std::runtime_error("disk failed");
        return false;
    }
    bool throws = false;
};

class FlushTest : public ChainTest
{
protected:
    bool Flush(FlushMode mode)
    {
        state = CValidationState();
        return FlushStateToDisk(state, mode);
    }
    bool Activate()
    {
        CValidationState ignored;
        return ActivateBestChain(ignored, Params());
    }

    CValidationState state;
};
}  // namespace

TEST_F(FlushTest, WritesCoinsWhenTheirCacheIsLarge)
{
    const struct {
        FlushMode mode;
        double budget;  // half of it, of the size of the cache
        bool writes;
    } cases[] = {
        {FLUSH_MODE_NONE, 0, false},        {FLUSH_MODE_IF_NEEDED, 1, false},
        {FLUSH_MODE_IF_NEEDED, 0.99, true}, {FLUSH_MODE_PERIODIC, 1.12, false},
        {FLUSH_MODE_PERIODIC, 1.11, true},  {FLUSH_MODE_ALWAYS, 100, true},
    };
    const size_t budget = nCoinCacheUsage;
    for (const auto& each : cases) {
        chain.Mine();
        nCoinCacheUsage = 2 * pcoinsTip->DynamicMemoryUsage() * each.budget;
        EXPECT_TRUE(Flush(each.mode));
        nCoinCacheUsage = budget;
        EXPECT_EQ(pcoinsTip->GetCacheSize() == 0, each.writes) << each.mode << " " << each.budget;
    }
}

TEST_F(FlushTest, WaitsForTheCoinsOnlyWhereSomethingReliesOnThem)
{
    struct Slow : CCoinsViewBacked {
        using CCoinsViewBacked::CCoinsViewBacked;
        bool AwaitWriting() override
        {
            ++waits;
            return CCoinsViewBacked::AwaitWriting();
        }
        int waits = 0;
    } slow(&chain.CoinsDatabase());
    pcoinsTip->SetBackend(slow);
    const size_t budget = std::exchange(nCoinCacheUsage, 1);
    chain.Mine(10);
    EXPECT_EQ(pcoinsTip->GetCacheSize(), 0u);
    EXPECT_EQ(slow.waits, 0);
    nCoinCacheUsage = budget;
    EXPECT_TRUE(Flush(FLUSH_MODE_ALWAYS));
    EXPECT_EQ(slow.waits, 1);
    pcoinsTip->SetBackend(chain.CoinsDatabase());
}

// Headers come by the million before the first block.
TEST_F(FlushTest, ManyEntriesAreWrittenAtOnce)
{
    CBlockHeader header;
    header.hashPrevBlock = chain.Mine()->GetBlockHash();
    const auto add = [&](int count) {
        for (int i = 0; i < count; ++i) {
            header.hashPrevBlock = AddToBlockIndex(header, GetRandHash())->GetBlockHash();
        }
        EXPECT_TRUE(Flush(FLUSH_MODE_IF_NEEDED));
    };
    add(6'000);
    EXPECT_FALSE(setChangedBlockIndex.empty());
    add(6'000);
    EXPECT_TRUE(setChangedBlockIndex.empty());
}

TEST_F(FlushTest, KeepsTheCoinsThatCannotBeWritten)
{
    chain.Mine(3);
    FailingCoins failing(&chain.CoinsDatabase());
    pcoinsTip->SetBackend(failing);
    for (const bool throws : {false, true}) {
        failing.throws = throws;
        chain.messages.clear();
        fRequestShutdown = false;
        EXPECT_FALSE(Flush(FLUSH_MODE_ALWAYS));
        EXPECT_TRUE(state.IsError());
        EXPECT_EQ(state.GetRejectReason(), throws ? "System error while flushing: disk failed"
                                                  : "Failed to write to coin database");
        EXPECT_EQ(GetMiscWarning(), state.GetRejectReason());
        EXPECT_TRUE(ShutdownRequested());
        EXPECT_EQ(chain.messages.size(), 1u);
    }
    pcoinsTip->SetBackend(chain.CoinsDatabase());
    fRequestShutdown = false;

    // The disk came back in time for the last flush.
    EXPECT_TRUE(Flush(FLUSH_MODE_ALWAYS));
    EXPECT_TRUE(chain.Restart());
    EXPECT_EQ(chainActive.Height(), 3);
}

TEST_F(FlushTest, WritesNoIndexOverBlocksThatMayBeLost)
{
    chain.Mine(2);
    ASSERT_TRUE(Flush(FLUSH_MODE_ALWAYS));
    chain.Mine(3);
    // A directory in the place of the file cannot be written through.
    const std::filesystem::path file = GetBlockPosFilename({0, 0}, "blk");
    const std::filesystem::path aside = file.string() + ".aside";
    std::filesystem::rename(file, aside);
    std::filesystem::create_directory(file);
    EXPECT_FALSE(Flush(FLUSH_MODE_ALWAYS));
    std::filesystem::remove(file);
    std::filesystem::rename(aside, file);
    // The system reports a lost write only once.
    EXPECT_FALSE(Flush(FLUSH_MODE_ALWAYS));

    fRequestShutdown = false;
    ASSERT_TRUE(chain.Restart());
    EXPECT_EQ(chainActive.Height(), 2);
    EXPECT_EQ(mapBlockIndex.size(), 3u);
    EXPECT_EQ(chain.Mine()->nHeight, 3);
    EXPECT_TRUE(Flush(FLUSH_MODE_ALWAYS));
}

// Peers go on sending until it has ended.
TEST_F(FlushTest, TakesBlocksAfterAWriteFailedAmidAChangeOfBranches)
{
    const CBlockIndex* const fork = chain.Mine(2);
    chain.Mine(3);
    const CBlockIndex* rival = chain.MineOn(fork, 3);
    ASSERT_TRUE(Flush(FLUSH_MODE_ALWAYS));
    FailingCoins failing(&chain.CoinsDatabase());
    pcoinsTip->SetBackend(failing);
    const size_t budget = std::exchange(nCoinCacheUsage, 1);
    rival = chain.MineOn(rival, 1);
    EXPECT_TRUE(ShutdownRequested());
    EXPECT_EQ(chainActive.Height(), 4);
    const uint256 hashBest = chain.MineOn(rival, 1)->GetBlockHash();
    nCoinCacheUsage = budget;

    fRequestShutdown = false;
    ASSERT_TRUE(chain.Restart());
    EXPECT_TRUE(Activate());
    EXPECT_EQ(chainActive.Tip()->GetBlockHash(), hashBest);
}

// After a kill between any two writes, the node goes on from there and reaches the same chain.
TEST_F(FlushTest, SurvivesAKillBetweenTheWrites)
{
    chain.Mine(2);
    ASSERT_TRUE(Flush(FLUSH_MODE_ALWAYS));
    const uint256 hashTip = chain.Mine(4)->GetBlockHash();

    // The block index, but not the coins.
    FailingCoins failing(&chain.CoinsDatabase());
    pcoinsTip->SetBackend(failing);
    EXPECT_FALSE(Flush(FLUSH_MODE_ALWAYS));
    fRequestShutdown = false;
    ASSERT_TRUE(chain.Restart());
    EXPECT_EQ(chainActive.Height(), 2);
    EXPECT_TRUE(Activate());
    EXPECT_EQ(chainActive.Tip()->GetBlockHash(), hashTip);

    // Everything, but then the last blocks were replaced.
    ASSERT_TRUE(Flush(FLUSH_MODE_ALWAYS));
    const uint256 hashBetter = chain.MineOn(chainActive[3], 4)->GetBlockHash();
    EXPECT_EQ(chainActive.Tip()->GetBlockHash(), hashBetter);
    ASSERT_TRUE(chain.Restart());
    EXPECT_TRUE(Activate());
    EXPECT_EQ(chainActive.Height(), 6);

    // Nothing at all: the blocks come again.
    const CBlock block = chain.MakeBlock();
    EXPECT_TRUE(chain.Submit(block));
    ASSERT_TRUE(chain.Restart());
    EXPECT_TRUE(Activate());
    EXPECT_TRUE(chain.Submit(block));
    EXPECT_EQ(chainActive.Tip()->GetBlockHash(), block.GetHash());
}

TEST_F(FlushTest, PrunesOldFilesOnceTheCoinsAreSafe)
{
    fCheckBlockIndex = false;
    chain.Mine(20);
    // The next block no longer fits into the first file.
    vBlockFileInfo[0].nDataSize = BLOCK_FILE_MAX_BYTES - 10;
    chain.Mine(1000);
    ASSERT_EQ(nCurrentBlockFile, 1);
    // A kill must leave it the blocks since the one that it knows.
    struct Wallet : CValidationInterface {
        void SetBestChain(const CBlockLocator&) override
        {
            toldFirst = std::filesystem::exists(GetBlockPosFilename({0, 0}, "blk"));
        }
        bool toldFirst = false;
    } wallet;
    RegisterValidationInterface(&wallet);
    fPruneMode = true;
    nPruneTarget = 1;
    PruneAndFlush();
    fPruneMode = false;
    UnregisterValidationInterface(&wallet);
    EXPECT_TRUE(wallet.toldFirst);

    EXPECT_FALSE(std::filesystem::exists(GetBlockPosFilename({0, 0}, "blk")));
    EXPECT_FALSE(std::filesystem::exists(GetBlockPosFilename({0, 0}, "rev")));
    EXPECT_TRUE(std::filesystem::exists(GetBlockPosFilename({1, 0}, "blk")));
    ASSERT_TRUE(chain.Restart());
    EXPECT_TRUE(fHavePruned);
    EXPECT_EQ(chainActive.Height(), 1020);
    EXPECT_FALSE(chainActive[20]->nStatus & BLOCK_HAVE_DATA);
    EXPECT_TRUE(chainActive[21]->nStatus & BLOCK_HAVE_DATA);
    CValidationState state;
    EXPECT_FALSE(InvalidateBlock(state, Params().GetConsensus(), chainActive[20]));
    EXPECT_TRUE(state.IsInvalid()) << "no reason to end the node";
    EXPECT_EQ(chainActive.Height(), 1020);
    fCheckBlockIndex = true;
    EXPECT_EQ(chain.Mine()->nHeight, 1021);
}

TEST_F(FlushTest, ListenersMayWaitForWhoeverReadsTheBlockFiles)
{
    struct Listener : CValidationInterface {
        void SetBestChain(const CBlockLocator&) override
        {
            std::thread([this] {
                TRY_LOCK(cs_BlockFiles, lock);
                free = lock.owns_lock();
            }).join();
        }
        bool free = false;
    } listener;
    RegisterValidationInterface(&listener);
    EXPECT_TRUE(Flush(FLUSH_MODE_ALWAYS));
    UnregisterValidationInterface(&listener);
    EXPECT_TRUE(listener.free);
}
