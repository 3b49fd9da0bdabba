// Which of several branches a node follows.
#include "validation/choice.h"

#include "given_blocks.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "support/sporks.h"
#include "util/random.h"
#include "validation/disk/blockfiles.h"
#include "validation/globals.h"
#include "validation/objections.h"
#include "validation/reach.h"
#include "validation/signers.h"
#include "validation/warnings.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <random>
#include <set>

namespace
{
// Eight masternodes have signed as much as each other, and whose turn it was no longer matters.
class ChoiceTest : public GivenBlocksTest
{
protected:
    ChoiceTest()
    {
        few.knownSignerBlocks = 24;
        scope.emplace(few);
        ProduceUpTo(200);
        SetSyncStage(MASTERNODE_SYNC_INITIAL);
        fork = GiveBranch(MutableTip(), 24, known);
        SetSyncStage(MASTERNODE_SYNC_FINISHED);
        SetMockTime(GetTime() + 7200);
    }
    // A node takes an old block only with another masternode's above it.
    static bool IsFollowed(const CBlockIndex* end) { return Tip() == end || Tip() == end->pprev; }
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
    const std::vector<int> known{0, 1, 2, 3, 4, 5, 6, 7};
    CBlockIndex* fork;
};

// Only the choice, on index entries without blocks.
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
        for (CBlockIndex* index : order)
            index->nStatus = BLOCK_VALID_TRANSACTIONS | BLOCK_HAVE_DATA;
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

// There the chain knows few of them, but the list knows all.
TEST_F(GivenBlocksTest, OnAYoungChainNobodyReplacesAllBlocksAlone)
{
    ProduceUpTo(230);
    const CBlockIndex* own = Tip();
    JposProducer producer;
    producer.strKeyID = GetSigner(*chainActive[g_nStartJPOSHeight]).ToString();
    const int first = int(NumberOf(producer));
    SetMockTime(GetTime() + 7200);
    CBlockIndex* fork = chainActive[g_nStartJPOSHeight];
    GiveBranch(fork, 50, {first}, SLOT + 1);
    EXPECT_EQ(Tip(), own);
    GiveBranch(MutableTip(), 20, {first}, SLOT + 1);
    EXPECT_EQ(Tip(), own) << "nor does he add to them";
    CKey stranger;
    stranger.MakeNewKey(true);
    for (int i = 0; i < 50; ++i) fork = Give(ProduceBy(stranger, i == 0 ? fork->pprev : fork));
    EXPECT_EQ(Tip(), own);
}

// Also not with more work, and invented keys on it. The collaterals were old enough for the first
// turns, but not where he begins.
TEST_F(GivenBlocksTest, NoMinerReplacesProducedBlocks)
{
    collateralHeight = g_nStartJPOSHeight - 12;
    for (const TestMasternode& mn : masternodes) {
        masternodes.SetCollateral(mn, TestMasternodes::Collateral(mn), collateralHeight);
    }
    ProduceUpTo(230);
    const CBlockIndex* own = Tip();
    SetMockTime(GetTime() + 7200);
    for (const int extraWork : {0, 1000}) {
        const CBlock mined = chain.MakeBlock({}, chainActive[g_nStartJPOSHeight - 2]);
        CBlockIndex* last = chain.SubmitHeader(mined);
        last->SetMinedWork(own->GetMinedWork() + extraWork);
        Give(mined);
        CKey stranger;
        stranger.MakeNewKey(true);
        for (int i = 0; i < 50; ++i) last = Give(ProduceBy(stranger, last));
        EXPECT_EQ(Tip(), own) << extraWork;
    }
}

TEST_F(ChoiceTest, MoreMasternodesWinAgainstAnyHeight)
{
    const CBlockIndex* own = GiveBranch(fork, 20, {0, 1});
    EXPECT_TRUE(IsFollowed(own));
    GiveStrangers(fork, 22);
    EXPECT_TRUE(IsFollowed(own));
    CBlockIndex* rival = GiveBranch(fork, 2, {2, 3}, SLOT + 1);
    EXPECT_TRUE(IsFollowed(own)) << "of equals the higher one";
    rival = GiveBranch(rival, 2, {3, 4});
    EXPECT_TRUE(IsFollowed(rival));
    GiveBranch(fork, 4, {5, 6, 7}, SLOT + 2);
    EXPECT_TRUE(IsFollowed(rival)) << "of equals the present one";
    // A masternode counts for the branch of its last block, however many it has built.
    rival = GiveBranch(fork, 7, {0, 1, 2, 3, 4, 5}, 20 * SLOT);
    EXPECT_TRUE(IsFollowed(rival));
    SetSyncStage(MASTERNODE_SYNC_INITIAL);
    Activate();
    EXPECT_EQ(Tip(), rival) << "the same without a list";
}

// Nodes hear of no other, so a masternode could hold two parts of the network apart for ever.
TEST_F(ChoiceTest, OnlyTheBranchThatIsFollowedVotes)
{
    CBlockIndex* first = GiveBranch(fork, 2, {0, 1});
    const CBlockIndex* own = GiveBranch(first, 1, {2});
    GiveBranch(first, 1, {3}, SLOT + 1);
    EXPECT_TRUE(IsFollowed(own));
    EXPECT_TRUE(IsFollowed(GiveBranch(fork, 4, {4, 5, 6, 4}, SLOT + 2)));
}

// One block would bring the weight of all that share the key.
TEST_F(ChoiceTest, MasternodesThatShareAKeyHaveOneVote)
{
    CBlockIndex* from = GiveBranch(MutableTip(), 24, {0, 1, 0, 2, 0, 3, 4, 5});
    const CBlockIndex* own = GiveBranch(from, 2, {1, 2});
    GiveBranch(from, 1, {0}, SLOT + 1);
    EXPECT_TRUE(IsFollowed(own));
}

// He may change his key with each block that he signs.
TEST_F(ChoiceTest, AMasternodeWithManyKeysHasOneVote)
{
    std::vector<CKey> keys(3);
    CBlockIndex* last = fork;
    for (int i = 0; i < 24; ++i) {
        CKey key = masternodes[i % 8].key;
        if (i % 8 == 0) {
            key.MakeNewKey(true);
            keys[i / 8] = key;
        }
        last = Give(ProduceBy(key, last));
    }
    last = GiveBranch(last, 3, {1, 2, 3});
    fork = MutableTip();
    const CBlockIndex* own = GiveBranch(fork, 3, {4, 5, 6});
    for (last = fork; last->nHeight < fork->nHeight + 9;) {
        last = Give(ProduceBy(keys[last->nHeight % 3], last, SLOT + 1));
    }
    EXPECT_TRUE(IsFollowed(own));
}

TEST_F(ChoiceTest, OldBlocksOfASingleMasternodeShowNoConfirmations)
{
    const CBlockIndex* tip = Tip();
    CBlockIndex* last = GiveStrangers(MutableTip(), 3);
    last = GiveBranch(last, 2, {0});
    EXPECT_EQ(Tip(), tip);
    GiveBranch(MutableTip()->pprev, 20, {0}, SLOT + 1);
    EXPECT_EQ(Tip(), tip) << "nor beside the last block";
    last = GiveBranch(last, 1, {1});
    EXPECT_EQ(Tip(), last->pprev);
    // Without a list one is enough.
    SetSyncStage(MASTERNODE_SYNC_LIST);
    Activate();
    EXPECT_EQ(Tip(), last);
    last = GiveStrangers(last, 1);
    EXPECT_EQ(Tip(), last->pprev);
    // A network whose masternodes all have new keys is followed in the end.
    last = GiveStrangers(last, 24);
    EXPECT_EQ(Tip(), last);
}

// A shop that has heard of a lock, say, when the network takes the block that breaks it.
TEST_F(ChoiceTest, WhoeverHoldsTheNetworksBlockBackIsNotCapturedMeanwhile)
{
    const ScopedSpork enforcement(SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT, 0);
    CBlockIndex* tip = MutableTip();
    VoteFor(masternodes[0], tip->nHeight + 1);
    SetMockTime(tip->nTime + 800);
    const CBlockIndex* network = GiveBranch(tip, 20, {1, 2, 3, 4});
    GiveBranch(tip, 19, {0}, SLOT + 1);
    EXPECT_EQ(Tip(), tip);
    SetMockTime(tip->nTime + SLOT + 900);
    Activate();
    EXPECT_TRUE(IsFollowed(network));
}

// Else its producer keeps two parts of the network apart: he does the same in his next turn.
TEST_F(ChoiceTest, AnObjectionToMoneyEndsWhenMostMasternodesHaveBuiltOnTheBlock)
{
    const ScopedSpork enforcement(SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT, 0);
    CBlockIndex* tip = MutableTip();
    VoteFor(masternodes[0], tip->nHeight + 1);
    SetMockTime(tip->nTime + 850);
    CBlockIndex* unpaid = Give(ProduceBy(masternodes[0].key, tip));
    GiveBranch(unpaid, 16, {0}, SLOT + 1);
    EXPECT_EQ(Tip(), tip) << "one masternode";
    CBlockIndex* last = GiveBranch(unpaid, 15, {1, 2, 3, 0});
    EXPECT_EQ(Tip(), tip) << "half of them";
    last = GiveBranch(last, 1, {4});
    EXPECT_TRUE(IsFollowed(last));
}

TEST_F(ChoiceTest, TheSporkForHeldBlocksHelpsNoStranger)
{
    const CBlockIndex* own = GiveBranch(fork, 3, {0, 1, 2});
    GiveStrangers(fork, 10);
    GiveStrangers(MutableTip(), 10);
    WaiveObjections();
    Activate();
    EXPECT_TRUE(IsFollowed(own));
}

TEST_F(ChoiceTest, ALowerBranchIsFollowedOnceItsBlocksAreHereOrAfterAMinute)
{
    for (const bool arrives : {true, false}) {
        CBlockIndex* from = GiveBranch(MutableTip(), 24, known);
        const CBlockIndex* own = GiveBranch(from, 9, {0, 1});
        CBlockIndex* rival = GiveBranch(from, 2, {2, 3}, SLOT + 1);
        const CBlock last = ProduceBy(masternodes[4].key, rival);
        // The node knows of one more before that one wins.
        const CBlock withheld = ProduceBy(masternodes[5].key, chain.SubmitHeader(last));
        chain.SubmitHeader(withheld);
        Give(last);
        EXPECT_TRUE(IsFollowed(own));
        if (arrives) {
            Give(withheld);
            EXPECT_TRUE(IsFollowed(EntryOf(withheld)));
            EXPECT_THAT(GetWarnings("gui"), testing::HasSubstr("replaced the "));
        } else {
            SetMockTime(GetTime() + 60);
            Activate();
            EXPECT_TRUE(IsFollowed(EntryOf(last)));
        }
    }
}

// Its short side branch was given up beside the higher tip, which the check of the index must know.
TEST_F(ChoiceTest, AMuchLowerBranchIsFollowed)
{
    fCheckBlockIndex = true;
    CBlockIndex* own = GiveBranch(fork, 15, {0, 1});
    Give(ProduceBy(masternodes[2].key, own, SLOT + 1));
    EXPECT_TRUE(IsFollowed(GiveBranch(own, 15, {0, 1})));
    EXPECT_TRUE(IsFollowed(GiveBranch(fork, 8, {3, 4, 5, 6}, SLOT + 1)));
}

// A fork that it could not undo to its end would stop the node, and again at each start.
TEST_F(ChoiceTest, APrunedNodeStaysWhereItsWayBackIsGone)
{
    CBlockIndex* own = GiveBranch(fork, 3, {0, 1});
    CBlockIndex* pruned = MutableTip()->GetAncestor(fork->nHeight + 1);
    fHavePruned = true;
    const uint32_t status = pruned->nStatus;
    pruned->nStatus &= ~BLOCK_HAVE_MASK;
    const CBlockIndex* rival = GiveBranch(fork, 4, {2, 3, 4, 5}, SLOT + 1);
    EXPECT_TRUE(IsFollowed(own));
    EXPECT_FALSE(MayWin(*rival));
    NoteFarBranch(fork);
    TellOwner();
    EXPECT_THAT(GetWarnings("gui"), testing::HasSubstr("-reindex"));
    NoteFarBranch(nullptr);
    pruned->nStatus = status;
    fHavePruned = false;
    Activate();
    EXPECT_TRUE(IsFollowed(rival));
}

// A node may refuse all masternodes that it hears of. It must not follow anybody then.
TEST_F(ChoiceTest, AnEmptyListIsNone)
{
    mnodeman.Clear();
    SetMockTime(GetTime() + 60);
    const CBlockIndex* own = GiveBranch(MutableTip(), 2, {0, 1});
    EXPECT_EQ(Tip(), own);
    GiveStrangers(MutableTip(), 5);
    EXPECT_EQ(Tip(), own);
}

// Else whoever buys some collaterals replaces at once what others have built for hours.
TEST_F(ChoiceTest, NobodyGetsVotersForABranchAfterItHasBegun)
{
    std::vector<int> newcomers;
    while (newcomers.size() <= known.size()) {
        newcomers.push_back(int(masternodes.size()));
        const TestMasternode& mn = masternodes.Add();
        masternodes.SetCollateral(mn, TestMasternodes::Collateral(mn), fork->nHeight - 2);
    }
    const CBlockIndex* own = GiveBranch(fork, 8, known);
    GiveBranch(fork, 20, newcomers, SLOT + 1);
    EXPECT_TRUE(IsFollowed(own));
}

// All but one have a new key, and he has kept a branch back from before. Nor does an old key help,
// which may be in other hands.
TEST_F(ChoiceTest, AMasternodeHasOneVoteByItsNewestKey)
{
    const CKey old = masternodes[1].key;
    for (const int number : {1, 2, 3, 4, 5, 6, 7}) {
        masternodes[number].key.MakeNewKey(true);
        ASSERT_TRUE(masternodes.Announce(masternodes[number].Broadcast()));
    }
    SetMockTime(GetTime() + 60);
    const CBlockIndex* own = GiveBranch(fork, 6, {2, 3, 4});
    for (CBlockIndex* theirs = fork; theirs->nHeight < fork->nHeight + 20;) {
        const CKey& key = theirs->nHeight % 2 == 0 ? old : masternodes[0].key;
        theirs = Give(ProduceBy(key, theirs, SLOT + 1));
    }
    EXPECT_TRUE(IsFollowed(own));
}

// A node that was off for hours may find a stranger first.
TEST_F(TreeTest, AStrangersLongChainIsLeftAgain)
{
    CBlockIndex* tip = fork;
    for (int i = 0; i < 1100; ++i) tip = Plant(tip, 0, 28);
    CBlockIndex* rival = fork;
    for (int i = 0; i < 500; ++i) rival = Plant(rival, 1 + i % int(known.size()), 30);
    SetMockTime(tip->nTime + 1);
    chainActive.SetTip(tip);
    for (const bool settled : {false, true}) {
        pblocktree->WriteSettledHeight(settled ? tip->nHeight : fork->nHeight);
        LoadSettledHeight();
        EXPECT_EQ(ChooseTip({rival}), settled ? tip : rival);
    }
}

// Where a side parts again, his block came first, and nothing else decides yet.
TEST_F(TreeTest, AStrangersBlockHidesNobodysVote)
{
    CBlockIndex* own = Plant(Plant(fork, 1, SLOT), 2, SLOT);
    CBlockIndex* side = Plant(Plant(fork, 3, SLOT), 4, SLOT);
    CBlockIndex* strange = Plant(side, 0, SLOT);
    CBlockIndex* voter = Plant(side, 5, SLOT);
    SetMockTime(fork->nTime + 3000 + 2 * SLOT);
    chainActive.SetTip(own);
    EXPECT_EQ(ChooseTip({strange, voter}), side);
}

// Nobody can have a node compare all the short branches that it ever met.
TEST_F(TreeTest, StrangersMakeNoBranchLongEnough)
{
    CBlockIndex* own = fork;
    for (int i = 0; i < 40; ++i) own = Plant(own, 1, SLOT);
    CBlockIndex* side = Plant(Plant(fork, 2, SLOT), 3, SLOT);
    for (int i = 0; i < 5; ++i) side = Plant(side, 0, SLOT);
    SetMockTime(own->nTime + 3600);
    chainActive.SetTip(own);
    EXPECT_EQ(ChooseTip({side}), own);
    EXPECT_NE(ChooseTip({Plant(side, 2, SLOT)}), own);
}

// What was open may be shut at the next question: the clock moves, and so does the list.
TEST_F(TreeTest, NoBranchIsOpen)
{
    CBlockIndex* own = Plant(fork, 1, SLOT);
    CBlockIndex* side = Plant(Plant(fork, 2, SLOT + 1), 2, SLOT);
    SetMockTime(own->nTime + 3600);
    chainActive.SetTip(own);
    EXPECT_EQ(ChooseTip({own, side}), own);
}

// A wrong time server may have done it. What they signed meanwhile must not come back when its time
// has come.
TEST_F(TreeTest, AnHourAfterMostClocksWereFastTheirBlocksReplaceNothing)
{
    const int start = 3600;
    CBlockIndex* ahead = fork;
    for (int i = 0; i < 5; ++i) {
        ahead = Plant(ahead, 1 + i, i == 0 ? start : SLOT);
        ahead->RaiseValidityLevel(BLOCK_VALID_SCRIPTS);
    }
    CBlockIndex* own = fork;
    while (own->nTime + SLOT < fork->nTime + start) {
        own = Plant(own, 1 + own->nHeight % int(known.size()), SLOT);
    }
    // The last ones came out of turn, and wait until the network has decided.
    const CBlockIndex* settled = own->GetAncestor(own->nHeight - 5);
    for (const int now : {start, start + 5 * SLOT}) {
        SetMockTime(fork->nTime + now);
        for (CBlockIndex* tip : {ahead, own}) {
            chainActive.SetTip(tip);
            EXPECT_EQ(ChooseTip({ahead, own})->GetAncestor(settled->nHeight), settled) << now;
        }
    }
}

// The blocks of a tree come in any order. While it matters whose turn it was, each node must end
// somewhere; later all follow the same branch, once further blocks have decided between equals.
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
            int seconds = int(fork->nTime + 10000 - tip->nTime);
            for (size_t signer = 1; signer < signedBlocks.size(); ++signer, seconds = 30) {
                tree.push_back(Plant(tip, signer, seconds));
                tip = tree.back();
            }
            decided = tree[BLOCKS];
        }
    }
}
