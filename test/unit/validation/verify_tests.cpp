#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/chainstate.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "validation/accept.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/disk/headers.h"
#include "validation/disk/load.h"

#include <fstream>

namespace
{
class VerifyTest : public ChainTest
{
protected:
    VerifyTest()
    {
        chain.Mine(101);
        chain.Mine(1, {chain.Spend(chain.Coinbase(1))});
        chain.Mine(3);
    }

    static bool Verify(int level, int depth)
    {
        return CVerifyDB().VerifyDB(Params(), pcoinsTip.get(), level, depth);
    }

    static void Damage(const char* prefix, int number, unsigned int offset)
    {
        std::fstream file(GetBlockPosFilename(CDiskBlockPos(number, 0), prefix),
                          std::ios::in | std::ios::out | std::ios::binary);
        file.seekg(offset);
        const char byte = file.get();
        file.seekp(offset);
        file.put(byte ^ 0x55);
    }
};
}  // namespace

TEST_F(VerifyTest, AGoodChainIsLeftAsItWas)
{
    const ChainState before = ChainState::Now();
    std::vector<int> progress;
    const boost::signals2::scoped_connection connection = uiInterface.ShowProgress.connect(
        [&](const std::string&, int percent) { progress.push_back(percent); });
    for (const int level : {-1, 0, 1, 2, 3, 4, 9}) {
        progress.clear();
        EXPECT_TRUE(Verify(level, 5)) << level;
        ASSERT_GT(progress.size(), 6u);
        EXPECT_EQ(progress.front(), 0);
        EXPECT_EQ(progress.back(), 100);
        EXPECT_TRUE(std::is_sorted(progress.begin(), progress.end())) << level;
    }
    EXPECT_TRUE(Verify(4, 0)) << "all of it";
    EXPECT_EQ(ChainState::Now(), before);
}

TEST_F(VerifyTest, FindsDamageAtItsLevel)
{
    const CBlockIndex* spender = chainActive[102];
    const struct {
        const char* prefix;
        unsigned int offset;
        int level;
    } cases[] = {
        {"rev", pblocktree->ReadUndoPos(*spender) + 5, 2},
        {"blk", spender->nBlockFilePos + 100, 0},
        {"blk", spender->nBlockFilePos + 10, 0},
    };
    for (const auto& test : cases) {
        Damage(test.prefix, spender->nFile, test.offset);
        EXPECT_FALSE(Verify(test.level, 3));
        EXPECT_TRUE(Verify(test.level, 2)) << "the damage lies deeper";
        EXPECT_TRUE(test.level == 0 || Verify(test.level - 1, 3));
        Damage(test.prefix, spender->nFile, test.offset);
    }
}

TEST_F(VerifyTest, FindsCoinsThatDoNotFit)
{
    const uint256 coinbase = chain.Coinbase(103).GetHash();
    pcoinsTip->ModifyCoins(coinbase)->vout[0].nValue -= 1;
    EXPECT_TRUE(Verify(2, 0));
    EXPECT_FALSE(Verify(3, 4));
    EXPECT_TRUE(Verify(3, 1));

    // Without memory for it no block is disconnected.
    const size_t budget = std::exchange(nCoinCacheUsage, 1);
    EXPECT_TRUE(Verify(4, 4));
    nCoinCacheUsage = budget;
}

TEST(VerifyProduced, AClockThatWasSetBackIsNoDamage)
{
    const ScopedHeights heights(LowHeights());
    TestChain chain;
    const CBlockIndex* tip = chain.Mine(g_nStartJPOSHeight + 3);
    const CBlock next = chain.MakeBlock();
    SetMockTime(tip->GetBlockTime() - 600);
    EXPECT_TRUE(CVerifyDB().VerifyDB(Params(), pcoinsTip.get(), 4, 10));

    // A new block still waits for its time, but for one that an import brings it has come.
    const auto offer = [&] { return ProcessNewBlock(Params(), next, true, nullptr); };
    SetMockTime(next.nTime - 61);
    EXPECT_FALSE(offer());
    SetMockTime(next.nTime - 60);
    EXPECT_TRUE(offer());
    SetMockTime(tip->GetBlockTime() - 600);
    LOCK(cs_main);
    CValidationState state;
    const CBlock imported = chain.MakeBlock();
    EXPECT_TRUE(AcceptBlock(imported, state, Params(), nullptr, true, nullptr, nullptr));
}

TEST_F(VerifyTest, HeadersComeFromTheFilesOrTheIndex)
{
    const CBlock next = chain.MakeBlock();
    const CBlockIndex* damaged = chainActive[50];
    const std::vector<const CBlockIndex*> blocks{chainActive[49], damaged, chainActive.Tip(),
                                                 chain.SubmitHeader(next)};
    std::vector<CBlockHeaderFields> expected;
    for (const CBlockIndex* index : blocks) expected.push_back(pblocktree->ReadHeader(*index));
    EXPECT_EQ(expected.back(), next);
    Damage("blk", damaged->nFile, damaged->nBlockFilePos + 10);
    for (const bool flushed : {false, true}) {
        if (flushed) FlushStateToDisk();
        EXPECT_EQ(ReadHeadersFromDisk(blocks), expected) << flushed;
    }
}
