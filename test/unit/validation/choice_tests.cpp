// Which of several branches a node follows.
#include "validation/choice.h"

#include "given_blocks.h"
#include "util/random.h"
#include "validation/globals.h"
#include "validation/signers.h"
#include "validation/warnings.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <random>
#include <set>

namespace
{
// Where every seat is known to the chain, and whose turn it was no longer matters.
class ChoiceTest : public GivenBlocksTest
{
protected:
    ChoiceTest()
    {
        few.knownSignerBlocks = 21;
        scope.emplace(few);
        ProduceUpTo(221);
        for (const size_t number : Seated()) known.push_back(int(number));
        fork = MutableTip();
        SetMockTime(GetTime() + 7200);
    }
    CBlockIndex* GiveStrangers(CBlockIndex* prev, int count)
    {
        CKey key;
        for (int i = 0; i < count; ++i) {
            key.MakeNewKey(true);
            prev = Give(ProduceBy(key, prev));
        }
        return prev;
    }

    SwitchHeights few;
    std::optional<ScopedHeights> scope;
    std::vector<int> known;
    CBlockIndex* fork;
};

// Only the choice, on entries whose blocks nobody has made.
class TreeTest : public ChoiceTest
{
protected:
    TreeTest()
    {
        CKey stranger;
        stranger.MakeNewKey(true);
        signedBlocks.push_back(ProduceBy(stranger, fork));
        for (const int number : known) {
            signedBlocks.push_back(ProduceBy(masternodes[number].key, fork));
        }
    }

    // Signer 0 is the stranger.
    CBlockIndex* Plant(CBlockIndex* parent, int signer, int seconds)
    {
        CBlockHeader header;
        header.hashPrevBlock = parent->GetBlockHash();
        header.nTime = parent->nTime + seconds;
        CBlockIndex* index = AddToBlockIndex(header, GetRandHash());
        index->nStatus = BLOCK_VALID_TRANSACTIONS | BLOCK_HAVE_DATA;
        index->nTx = 1;
        index->nChainTx = parent->nChainTx + 1;
        index->nSequenceId = nNextSequenceId++;
        NoteSigner(signedBlocks[signer], *index);
        return index;
    }
    // Begins at the fork, and follows the choice with each block until it stays.
    void Bring(const std::vector<CBlockIndex*>& order)
    {
        for (CBlockIndex* index : order) index->nStatus = BLOCK_VALID_TRANSACTIONS | BLOCK_HAVE_DATA;
        chainActive.SetTip(fork);
        std::set<CBlockIndex*> here, inner;
        for (CBlockIndex* index : order) {
            for (; index != fork && here.insert(index).second; index = index->pprev) {
                inner.insert(index->pprev);
            }
            std::vector<CBlockIndex*> ends;
            std::ranges::set_difference(here, inner, std::back_inserter(ends));
            int steps = 0;
            while (CBlockIndex* best = ChooseTip(ends)) {
                if (best == chainActive.Tip()) break;
                ASSERT_LT(++steps, 50) << "the node runs in a circle";
                chainActive.SetTip(best);
                for (; best != fork; best = best->pprev) {
                    best->RaiseValidityLevel(BLOCK_VALID_SCRIPTS);
                }
            }
        }
    }

    std::vector<CBlock> signedBlocks;
};
}  // namespace

TEST_F(ChoiceTest, MoreMasternodesWinAgainstAnyHeight)
{
    const CBlockIndex* own = GiveBranch(fork, 40, {known[0], known[1]});
    EXPECT_EQ(Tip(), own);
    GiveStrangers(fork, 45);
    EXPECT_EQ(Tip(), own);
    CBlockIndex* rival = GiveBranch(fork, 2, {known[1], known[2]}, SLOT + 1);
    EXPECT_EQ(Tip(), own) << "of equals the higher one";
    rival = GiveBranch(rival, 2, {known[3], known[4]});
    EXPECT_EQ(Tip(), rival);
    GiveBranch(fork, 4, {known[5], known[6], known[7]}, SLOT + 2);
    EXPECT_EQ(Tip(), rival) << "of equals the present one";
    SetSyncStage(MASTERNODE_SYNC_INITIAL);
    rival = GiveBranch(rival, 1, {known[4]});
    EXPECT_EQ(Tip(), rival) << "the same without a list";
}

TEST_F(ChoiceTest, WhatStandsOnABlockCountsForItAlsoBesideTheChain)
{
    // Alone, neither of its two ends has more than the rival.
    CBlockIndex* first = GiveBranch(fork, 1, {known[0]});
    GiveBranch(first, 1, {known[1]});
    GiveBranch(first, 1, {known[2]}, SLOT + 1);
    const CBlockIndex* own = Tip();
    CBlockIndex* rival = GiveBranch(fork, 3, {known[3], known[4], known[3]}, SLOT + 2);
    EXPECT_EQ(Tip(), own);
    rival = GiveBranch(rival, 1, {known[5]});
    EXPECT_EQ(Tip(), rival);
}

TEST_F(ChoiceTest, OldBlocksOfASingleMasternodeShowNoConfirmations)
{
    for (const int stage : {MASTERNODE_SYNC_LIST, MASTERNODE_SYNC_FINISHED}) {
        SetSyncStage(stage);
        const CBlockIndex* tip = Tip();
        CBlockIndex* last = GiveStrangers(MutableTip(), 3);
        EXPECT_EQ(Tip(), tip);
        last = GiveBranch(last, 2, {known[0]});
        EXPECT_EQ(Tip(), stage == MASTERNODE_SYNC_FINISHED ? tip : last);
        last = GiveBranch(last, 1, {known[1]});
        EXPECT_EQ(Tip(), stage == MASTERNODE_SYNC_FINISHED ? last->pprev : last);
        GiveBranch(last, 1, {known[2]});
    }
    // A network whose masternodes all have new keys is followed in the end.
    const CBlockIndex* tip = Tip();
    CBlockIndex* last = GiveStrangers(MutableTip(), 21);
    EXPECT_EQ(Tip(), tip);
    last = GiveStrangers(last, 1);
    EXPECT_EQ(Tip(), last);
}

TEST_F(ChoiceTest, ALowerBranchIsFollowedOnceItsBlocksAreHereOrAfterAMinute)
{
    for (const bool arrives : {true, false}) {
        CBlockIndex* from = MutableTip();
        const CBlockIndex* own = GiveBranch(from, 9, {known[0], known[1]});
        // The node learns that there is more before the second masternode's block comes.
        CBlockIndex* rival = GiveBranch(from, 2, {known[2], known[3]}, SLOT + 1);
        const CBlock last = ProduceBy(masternodes[known[4]].key, rival);
        const CBlock withheld = ProduceBy(masternodes[known[5]].key, chain.SubmitHeader(last));
        chain.SubmitHeader(withheld);
        Give(last);
        EXPECT_EQ(Tip(), own);
        if (arrives) {
            Give(withheld);
            EXPECT_EQ(Tip(), EntryOf(withheld));
            EXPECT_THAT(GetWarnings("gui"), testing::HasSubstr("replaced the last 9 blocks"));
        } else {
            SetMockTime(GetTime() + 60);
            Activate();
            EXPECT_EQ(Tip(), EntryOf(last));
        }
    }
}

// The blocks of a tree come in any order. While it matters whose turn it was, each node must end
// somewhere; later all follow the same branch, once two more blocks have decided between equals.
TEST_F(TreeTest, AllNodesAgreeWhateverCameFirst)
{
    constexpr int BLOCKS = 40;
    std::mt19937 random(1);
    const auto below = [&random](int limit) { return int(random() % limit); };
    for (int number = 0; number < 300; ++number) {
        SCOPED_TRACE(number);
        const bool isOld = number % 2 == 0;
        std::vector<CBlockIndex*> tree;
        for (int i = 0; i < BLOCKS; ++i) {
            const int parent = below(4) == 0 ? below(i + 1) : i - below(std::min(i + 1, 3));
            tree.push_back(Plant(parent == 0 ? fork : tree[parent - 1],
                                 below(int(known.size()) + 1), 28 + below(100)));
        }
        SetMockTime(fork->nTime + (isOld ? 20000 : 600 + below(3000)));
        const CBlockIndex* decided = nullptr;
        for (int node = 0; node < 5; ++node) {
            std::vector<CBlockIndex*> order(tree.begin(), tree.begin() + BLOCKS);
            std::ranges::shuffle(order, random);
            order.insert(order.end(), tree.begin() + BLOCKS, tree.end());
            ASSERT_NO_FATAL_FAILURE(Bring(order));
            CBlockIndex* tip = MutableTip();
            if (decided) {
                EXPECT_EQ(tip->GetAncestor(decided->nHeight), decided);
                continue;
            }
            if (!isOld) continue;
            const int last = GetSigner(*tip) == GetSigner(signedBlocks[1]) ? 2 : 1;
            const int seconds = int(fork->nTime + 10000 - tip->nTime);
            tree.push_back(Plant(tip, last, seconds));
            decided = tree.back();
            tree.push_back(Plant(tree.back(), last + 1, 30));
        }
    }
}
