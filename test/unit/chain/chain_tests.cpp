/*
 * Tests the index of block entries, the active chain built on it, and the state object that
 * carries validation errors. The tree tests fill the global mapBlockIndex through Branches, which
 * empties it again at the end of each test, so two of these objects must not live at the same
 * time. Entries are added in order of height, and for a single branch the position in the index
 * therefore equals the height.
 */
#include "chain/chain.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "util/random.h"

#include <gtest/gtest.h>

namespace
{

// A chain of empty entries, with a branch of its own that leaves it after forkHeight.
struct Branches {
    ~Branches() { mapBlockIndex.clear(); }

    CBlockIndex* Extend(CBlockIndex* prev, int count)
    {
        for (int i = 0; i < count; i++) {
            CBlockIndex* entry = mapBlockIndex.Add(GetRandHash());
            entry->pprev = prev;
            entry->nHeight = prev ? prev->nHeight + 1 : 0;
            entry->nTime = 1000 + entry->nHeight;
            // Needs pprev and nHeight, so it comes after both are set. Without a predecessor the
            // entry starts a chain at height 0.
            entry->BuildSkip();
            prev = entry;
        }
        return prev;
    }
};

}  // namespace

TEST(Chain, KnowsEveryEntryHoweverManyThereAre)
{
    constexpr int COUNT = 100'000;  // more than lie together in memory
    Branches tree;
    CBlockIndex* const first = tree.Extend(nullptr, 1);
    const CBlockIndex* tip = tree.Extend(first, COUNT - 1);
    EXPECT_EQ(mapBlockIndex.size(), size_t{COUNT});
    EXPECT_EQ(&mapBlockIndex[0], first) << "an entry moved";
    int height = 0;
    for (const CBlockIndex& entry : mapBlockIndex) {
        ASSERT_EQ(entry.nHeight, height++);
        ASSERT_EQ(mapBlockIndex.Find(entry.GetBlockHash()), &entry);
    }
    EXPECT_EQ(tip->GetAncestor(COUNT / 2), &mapBlockIndex[COUNT / 2]);
    EXPECT_EQ(mapBlockIndex.Find(GetRandHash()), nullptr);

    // Declared after tree and therefore destroyed before it. It may point to tip, which outlives
    // it, but must not become the parent of first.
    CBlockIndex tested;
    tested.pprev = tip;
    EXPECT_THROW(first->pprev = &tested, std::logic_error) << "it would be gone before its child";
}

TEST(Chain, AncestorsOfEveryHeight)
{
    Branches tree;
    CBlockIndex* tip = tree.Extend(nullptr, 3000);
    for (const int from : {0, 1, 2, 777, 2048, 2999}) {
        for (int height = 0; height <= from; height++) {
            ASSERT_EQ(mapBlockIndex[from].GetAncestor(height), &mapBlockIndex[height]);
        }
    }
    EXPECT_EQ(tip->GetAncestor(3000), nullptr);
    EXPECT_EQ(tip->GetAncestor(-1), nullptr);
}

TEST(Chain, FindsForksAndFollowsTheTip)
{
    Branches tree;
    CBlockIndex* tip = tree.Extend(nullptr, 100);
    // Leaves the first branch after height 40 and adds 100 entries, so it ends at 140 while the
    // first one ends at 99.
    CBlockIndex* other = tree.Extend(tip->GetAncestor(40), 100);

    CChain chain;
    EXPECT_EQ(chain.Height(), -1);
    EXPECT_EQ(chain.FindFork(tip), nullptr);
    chain.SetTip(tip);
    EXPECT_EQ(chain.FindFork(other)->nHeight, 40);
    EXPECT_FALSE(chain.Contains(other));
    EXPECT_EQ(chain.Next(tip), nullptr);
    // Null for a different reason than the line before: tip is the last entry of the chain, while
    // other is not in the chain at all.
    EXPECT_EQ(chain.Next(other), nullptr);

    chain.SetTip(other);
    EXPECT_EQ(chain.Height(), 140);
    EXPECT_EQ(chain[40], tip->GetAncestor(40));
    EXPECT_EQ(chain[41], other->GetAncestor(41));
    EXPECT_EQ(chain.FindFork(tip)->nHeight, 40);
}

TEST(Chain, LocatorIsDenseThenSparse)
{
    Branches tree;
    CChain chain;
    EXPECT_TRUE(chain.GetLocator().vHave.empty());
    CBlockIndex* tip = tree.Extend(nullptr, 1000);
    chain.SetTip(tip);
    const std::vector<uint256> hashes = chain.GetLocator().vHave;
    // The tip is at height 999. The first twelve hashes go down one by one to 988, and the next
    // skips to 986. Steps that go on doubling reach the first block with 21 hashes in all, whereas
    // a constant step of 2 would need about 500 and break the limit below.
    for (int i = 0; i < 12; i++) EXPECT_EQ(hashes[i], tip->GetAncestor(999 - i)->GetBlockHash());
    EXPECT_EQ(hashes[12], tip->GetAncestor(999 - 13)->GetBlockHash());
    EXPECT_EQ(hashes.back(), chain.Genesis()->GetBlockHash());
    EXPECT_LT(hashes.size(), 25u);
}

TEST(Chain, MedianTimeTakesTheUpperMiddle)
{
    Branches tree;
    tree.Extend(nullptr, 20);
    EXPECT_EQ(mapBlockIndex[0].GetPastMedianTime(), 1000);
    EXPECT_EQ(mapBlockIndex[1].GetPastMedianTime(), 1001);
    // The median covers at most the last 11 entries, here the times 1009 to 1019 with 1014 in the
    // middle. Entry 1 has only 1000 and 1001 to choose from and takes the later one.
    EXPECT_EQ(mapBlockIndex[19].GetPastMedianTime(), 1014);
}

TEST(Chain, FailedBlocksKeepTheirLevel)
{
    CBlockIndex entry;
    EXPECT_TRUE(entry.RaiseValidityLevel(BLOCK_VALID_TRANSACTIONS));
    // Returns true only if the level really rises, and a lower level does not replace a higher
    // one.
    EXPECT_FALSE(entry.RaiseValidityLevel(BLOCK_VALID_TREE));
    EXPECT_TRUE(entry.IsValid());
    // The failure flag outweighs the level reached: the entry is no longer valid even for the
    // lowest level tried here, and its level cannot rise any more.
    entry.nStatus |= BLOCK_FAILED_ANCESTOR;
    EXPECT_FALSE(entry.IsValid(BLOCK_VALID_TREE));
    EXPECT_FALSE(entry.RaiseValidityLevel(BLOCK_VALID_SCRIPTS));
}

TEST(ValidationState, ErrorsStayErrors)
{
    CValidationState state;
    EXPECT_EQ(FormatStateMessage(state), " (code 0)");
    EXPECT_FALSE(state.DoS(10, false, REJECT_INVALID, "first"));
    EXPECT_FALSE(state.DoS(10, false, REJECT_INVALID, "bad-txns-oversize", false, "why"));
    int score = 0;
    EXPECT_TRUE(state.IsInvalid(score));
    // Scores add up over both calls, 10 + 10, while the reason and the message come from the
    // latest one.
    EXPECT_EQ(score, 20);
    EXPECT_EQ(FormatStateMessage(state), "bad-txns-oversize, why (code 16)");

    CValidationState broken;
    EXPECT_FALSE(broken.Error("out of disk space"));
    // A second error does not replace the reason of the first. The later DoS call does replace it,
    // but the state remains an error and does not turn into a merely invalid one.
    broken.Error("other");
    EXPECT_EQ(broken.GetRejectReason(), "out of disk space");
    broken.DoS(100, false, REJECT_INVALID, "late");
    EXPECT_TRUE(broken.IsError());
    EXPECT_EQ(broken.GetRejectReason(), "late");
}
