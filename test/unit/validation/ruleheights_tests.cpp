// A chain that is older than some of its rules, and nodes that are updated late.
#include "validation/disk/ruleheights.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "support/chainstate.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "support/unsignedblock.h"
#include "validation/activate.h"
#include "validation/disk/flush.h"
#include "validation/disk/load.h"

#include <limits>
#include <optional>
#include <string>
#include <vector>

namespace
{
constexpr int RULES = 203;

// While it lives, the heights are in force as for a program that was built with them.
class Program
{
public:
    Program(int signedBlocks, int exactRules) : scope(Heights(signedBlocks, exactRules))
    {
        SelectParams("regtest");
    }

private:
    static SwitchHeights Heights(int signedBlocks, int exactRules)
    {
        SwitchHeights heights;
        heights.signedBlocks = signedBlocks;
        heights.exactRules = exactRules;
        return heights;
    }
    struct Selection {
        ~Selection() { SelectParams("regtest"); }
    };
    const Selection selection;  // ends after the heights, and takes those from before
    const ScopedHeights scope;
};

// One that was written before there were such rules, so it does not note what it knows either.
class OlderProgram : Program
{
public:
    OlderProgram() : Program(NEVER, NEVER) { fNoted = pblocktree->ReadBytes(KEY, note); }
    ~OlderProgram()
    {
        CDBBatch batch(pblocktree->GetObfuscateKey());
        if (fNoted) {
            batch.Write(db_detail::Raw{KEY}, db_detail::Raw{note});
        } else {
            batch.Erase(db_detail::Raw{KEY});
        }
        pblocktree->WriteBatch(batch);
    }

private:
    static constexpr int NEVER = std::numeric_limits<int>::max();
    static inline const std::string KEY = db_detail::Encode(std::string("ruleheights"));
    std::string note;
    bool fNoted;
};

// As the program finds the chain: gives its height before it is followed again.
int Start(TestChain& chain)
{
    FlushStateToDisk();
    EXPECT_TRUE(chain.Restart());
    EXPECT_EQ(FindWrongHeight(), "");
    EXPECT_EQ(AdoptChain(), std::nullopt);
    const int height = chainActive.Height();
    EXPECT_TRUE(CVerifyDB().VerifyDB(Params(), &chain.CoinsDatabase(), 4, 10));
    CValidationState state;
    EXPECT_TRUE(ActivateBestChain(state, Params()));
    return height;
}

void MineUnsigned(TestChain& chain, int count)
{
    for (int i = 0; i < count; ++i) {
        ASSERT_TRUE(chain.Submit(WithoutSignature(chain.MakeBlock()))) << chain.RejectReason();
    }
}

// Without the undo records, which differ with the node that connected the blocks.
ChainState StateWithoutUndo()
{
    ChainState state = ChainState::Now();
    const std::string undo = db_detail::Encode(std::string("indexundo"));
    std::erase_if(state.records,
                  [&](const auto& record) { return record.first.starts_with(undo); });
    return state;
}

class RuleHeights : public testing::Test
{
protected:
    ~RuleHeights() override { SelectParams("main"); }
    const ScopedHeights low{LowHeights()};
};
}  // namespace

TEST_F(RuleHeights, ALateUpdateLeavesUnsignedBlocks)
{
    for (const bool fTriedBefore : {false, true}) {
        TestChain chain;
        {
            const OlderProgram older;
            chain.Mine(g_nStartJPOSHeight - 1);
            MineUnsigned(chain, 2);
        }
        const Program program(RULES, RULES);
        if (fTriedBefore) {
            EXPECT_EQ(Start(chain), g_nStartJPOSHeight + 1);
        }
        {
            const OlderProgram older;
            MineUnsigned(chain, 5);
        }
        EXPECT_EQ(Start(chain), RULES - 1);
        EXPECT_EQ(chainActive.Height(), RULES - 1);
        EXPECT_TRUE(fMarksTakenBack);
        chain.Mine(5);
        EXPECT_EQ(Start(chain), RULES + 4);
        EXPECT_FALSE(fMarksTakenBack);
    }
}

TEST_F(RuleHeights, ALateUpdateCountsAnewByTheExactRules)
{
    const Program program(0, RULES);
    std::vector<CBlock> blocks;
    ChainState expected;
    {
        TestChain chain;
        while (chainActive.Height() < RULES + 3) {
            blocks.push_back(chain.MakeBlock());
            ASSERT_TRUE(chain.Submit(blocks.back()));
        }
        expected = StateWithoutUndo();
    }
    TestChain chain;
    {
        const OlderProgram older;
        for (const CBlock& block : blocks) ASSERT_TRUE(chain.Submit(block));
    }
    EXPECT_EQ(Start(chain), RULES - 1);
    EXPECT_EQ(StateWithoutUndo(), expected);
}

TEST_F(RuleHeights, ALateUpdateLeavesAMinedBlockThatIsOlderThanItsParent)
{
    constexpr int ORDERED = 20;
    TestChain chain;
    {
        const OlderProgram older;
        chain.Mine(ORDERED + 5);
        CBlock block = chain.MakeBlock();
        block.nTime = chainActive.Tip()->nTime - 1;
        TestChain::Solve(block);
        ASSERT_TRUE(chain.Submit(block)) << chain.RejectReason();
        chain.Mine(3);
    }
    {
        const Program program(0, 0);
        EXPECT_EQ(FindWrongHeight(), "TEST_ORDERED_TIMES_HEIGHT");
    }
    const Program program(0, ORDERED);
    EXPECT_EQ(Start(chain), ORDERED - 1);
    EXPECT_EQ(chainActive.Height(), ORDERED + 5);
}

// The last version noted two heights. An update leads nobody back to a branch that he gave up.
TEST_F(RuleHeights, AnUpdateWithTheSameHeightsKeepsTheMarks)
{
    const Program program(0, 0);
    TestChain chain;
    chain.Mine(5);
    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), chainActive[4]));
    FlushStateToDisk();
    const db_detail::Raw key{db_detail::Encode(std::string("ruleheights"))};
    std::string record;
    ASSERT_TRUE(pblocktree->ReadBytes(key.bytes, record));
    record.resize(sizeof(uint256) + 2 * sizeof(int32_t));
    CDBBatch batch(pblocktree->GetObfuscateKey());
    batch.Write(key, db_detail::Raw{record});
    pblocktree->WriteBatch(batch);
    EXPECT_EQ(Start(chain), 3);
    EXPECT_EQ(chainActive.Height(), 3);
}

TEST_F(RuleHeights, ALivingChainNeedsAHeight)
{
    TestChain chain;
    {
        const OlderProgram older;
        chain.Mine(g_nStartJPOSHeight - 1);
        MineUnsigned(chain, 3);
    }
    {
        const Program program(0, 0);
        EXPECT_EQ(FindWrongHeight(), "TEST_SIGNED_BLOCKS_HEIGHT");
    }
    const Program program(g_nStartJPOSHeight + 3, 0);
    EXPECT_EQ(FindWrongHeight(), "");
}

TEST_F(RuleHeights, ACorrectedHeightFreesWhatTheWrongOneRefused)
{
    TestChain chain;
    CBlock block;
    {
        const Program program(RULES, 0);
        chain.Mine(RULES - 1);
        block = WithoutSignature(chain.MakeBlock());
        chain.SubmitHeader(block);
        EXPECT_FALSE(chain.Submit(block));
    }
    const Program corrected(RULES + 10, 0);
    EXPECT_FALSE(chain.Submit(block));
    EXPECT_EQ(Start(chain), RULES - 1);
    EXPECT_TRUE(chain.Submit(block)) << chain.RejectReason();
    EXPECT_EQ(chainActive.Height(), RULES);
}
