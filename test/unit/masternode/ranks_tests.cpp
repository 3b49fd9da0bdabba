/*
 * Checks how masternodes are ranked for a block, how one is picked at random, and who is next in
 * the payment queue. The rank tests compare the manager's answers with an order worked out afresh
 * from the scores. The queue tests give masternodes known payment heights, add votes or mined
 * payments, and then ask who is due. All of them work on the global chain, masternode manager and
 * payment votes, so mining, voting and asking must keep their order.
 */
#include "connections/role.h"
#include "consensus/subsidy.h"
#include "listfixture.h"
#include "masternode/votes.h"
#include "validation/globals.h"

namespace
{
class RanksTest : public ListTest
{
protected:
    // Also asks for each rank singly and checks that both answers agree and that ranks run 1, 2, 3
    // without a gap: the size after each push_back is the expected rank.
    static std::vector<COutPoint> Ranked(int height, int protocol = 0)
    {
        CMasternodeMan::rank_pair_vec_t ranks;
        mnodeman.GetMasternodeRanks(ranks, height, protocol);
        std::vector<COutPoint> outpoints;
        for (const auto& [rank, mn] : ranks) {
            outpoints.push_back(mn.vin.prevout);
            int single = 0;
            EXPECT_TRUE(mnodeman.GetMasternodeRank(mn.vin.prevout, single, height, protocol));
            EXPECT_EQ(single, rank);
            EXPECT_EQ(rank, std::ssize(outpoints));
        }
        return outpoints;
    }
    static std::vector<COutPoint> ByScore(int height)
    {
        // Sorted from the highest score down, so the first entry is rank 1. Equal scores would
        // share a key and drop an outpoint.
        std::map<arith_uint256, COutPoint, std::greater<>> scores;
        mnodeman.ForEachMasternode([&](const CMasternode& mn) {
            scores[mn.CalculateScore(chainActive[height]->GetBlockHash())] = mn.vin.prevout;
        });
        std::vector<COutPoint> outpoints;
        for (const auto& [score, outpoint] : scores) outpoints.push_back(outpoint);
        return outpoints;
    }
};

TEST_F(RanksTest, KeptOrdersFollowBlockRuleListAndProtocol)
{
    for (int i = 0; i < 8; ++i) masternodes.Add();
    EXPECT_EQ(Ranked(3), ByScore(3));
    EXPECT_EQ(Ranked(-1), ByScore(12));
    // Block 3 has been asked about already, so an order kept from then would lack the ninth
    // outpoint.
    masternodes.Add();
    EXPECT_EQ(Ranked(3), ByScore(3));
    fVIP0001WasLockedIn = true;
    EXPECT_EQ(Ranked(3), ByScore(3));
    fVIP0001WasLockedIn = false;

    // Taken before the edit: rank 2 is the element at index 1 that is erased below.
    std::vector<COutPoint> expected = ByScore(3);
    const TestMasternode& old = masternodes.AtRank(2, 3);
    old.Edit([](CMasternode& entry) { entry.nProtocolVersion = 70207; });
    expected.erase(expected.begin() + 1);
    EXPECT_EQ(Ranked(3, 70208), expected);
    int rank = 0;
    EXPECT_FALSE(mnodeman.GetMasternodeRank(old.outpoint, rank, 3, 70208));
    EXPECT_EQ(rank, -1);
}

TEST_F(RanksTest, NoneWithoutTheBlockOrTheList)
{
    masternodes.Add();
    EXPECT_TRUE(Ranked(13).empty());
    EXPECT_TRUE(Ranked(-2).empty());
    SetSyncStage(MASTERNODE_SYNC_LIST);
    EXPECT_TRUE(Ranked(3).empty());
    SetSyncStage(MASTERNODE_SYNC_MNW);
    EXPECT_EQ(Ranked(3).size(), 1u);
}

TEST_F(RanksTest, RandomPickIsEnabledAndNotExcluded)
{
    for (int i = 0; i < 4; ++i) masternodes.Add();
    masternodes[0].Edit([](CMasternode& entry) { entry.nState = CMasternode::MASTERNODE_EXPIRED; });
    std::set<COutPoint> picked;
    for (int i = 0; i < 64; ++i) {
        picked.insert(mnodeman.FindRandomNotInVec({masternodes[1].outpoint}).vin.prevout);
    }
    EXPECT_EQ(picked, (std::set{masternodes[2].outpoint, masternodes[3].outpoint}));
    // Three are enabled, and the three blank outpoints match none of them. Still nothing is found,
    // as the number of exclusions counts against the number enabled: 3 - 3 = 0.
    EXPECT_FALSE(mnodeman.FindRandomNotInVec(std::vector<COutPoint>(3)).fValid);
}

// The masternodes were last paid in the order in which they were made.
class QueueTest : public ListTest
{
protected:
    static constexpr int TIP = 110;

    QueueTest() { mnpayments.UpdatedBlockTip(chain.Mine(TIP - 12), masternodes.connman); }

    void Add(int added)
    {
        while (added-- > 0) {
            // The size already includes the new one, so index 0 was last paid at block 1, index 1
            // at block 2 and so on.
            masternodes.Add().Edit(
                [&](CMasternode& entry) { entry.nLastPaidBlock = masternodes.size(); });
        }
    }
    // The index of the one that is due, or -1.
    int Next(bool filter = false, int height = TIP + 1)
    {
        masternode_info_t info;
        if (!mnodeman.GetNextMasternodeInQueueForPayment(height, filter, count, info)) return -1;
        return std::ranges::find(masternodes, info.vin.prevout, &TestMasternode::outpoint) -
               masternodes.begin();
    }
    void Vote(int height, const TestMasternode& payee, int votes)
    {
        while (votes-- > 0) {
            // A new outpoint for each vote makes the voters distinct. The signature is filler,
            // since AddPaymentVote is called directly and accepts it.
            CMasternodePaymentVote vote(COutPoint(uint256S("ab"), ++voters), height, payee.Payee());
            vote.vchSig.assign(65, 1);
            ASSERT_TRUE(mnpayments.AddPaymentVote(vote));
        }
    }
    // Mines a block with so many votes for a masternode that pays it its share plus an error.
    const CBlockIndex* Pay(const TestMasternode& payee, int votes, CAmount error = 0)
    {
        const int height = chainActive.Height() + 1;
        Vote(height, payee, votes);
        CBlock block = chain.MakeBlock();
        CMutableTransaction coinbase(block.vtx[0]);
        const CAmount share = GetMasternodePayment(height, coinbase.vout[0].nValue) + error;
        // The share moves from the first output to a new one, so the coinbase total stays the
        // same. Solving has to follow, because the changed coinbase changes the block.
        coinbase.vout[0].nValue -= share;
        coinbase.vout.emplace_back(share, payee.Payee());
        block.vtx[0] = coinbase;
        TestChain::Solve(block);
        EXPECT_TRUE(chain.Submit(block));
        return chainActive.Tip();
    }

    int count = -1;
    uint32_t voters = 0;
};

TEST_F(QueueTest, LongestUnpaidOfThoseThatQualify)
{
    Add(9);
    EXPECT_EQ(Next(), 0);
    EXPECT_EQ(count, 9);

    const auto setState = [&](int index, int state) {
        masternodes[index].Edit([&](CMasternode& entry) { entry.nState = state; });
    };
    setState(0, CMasternode::MASTERNODE_PRE_ENABLED);
    // A collateral from block 103 has 8 confirmations at tip 110, fewer than the nine masternodes.
    // With index 0 not enabled and index 2 voted for at block 118, 9 - 3 = 6 qualify. A vote for
    // the very height that is asked about does not rule its payee out.
    masternodes.SetCollateral(masternodes[1], masternodes.Collateral(masternodes[1]), TIP - 7);
    Vote(TIP + 8, masternodes[2], 1);
    EXPECT_EQ(Next(), 3);
    EXPECT_EQ(count, 6);
    EXPECT_EQ(Next(false, TIP + 8), 2);

    // Scores for a payment height come from the block 101 below it, and 99 - 101 = -2 names no
    // block.
    EXPECT_EQ(Next(false, 99), -1);
    SetSyncStage(MASTERNODE_SYNC_MNW);
    EXPECT_EQ(Next(), -1);
    EXPECT_EQ(count, 0);
}

TEST_F(QueueTest, NewOnesWaitUnlessTooFewRemain)
{
    Add(9);
    const auto age = [&](int index) {
        masternodes[index].Edit([](CMasternode& entry) { entry.sigTime -= 9 * 156; });
    };
    age(5);
    age(6);
    EXPECT_EQ(Next(true), 0);
    EXPECT_EQ(count, 9);
    // Two old enough out of nine were too few, so the filter was dropped and all nine counted. The
    // third makes a third of nine, the filter holds, and index 5 has waited longest of the three.
    age(7);
    EXPECT_EQ(Next(true), 5);
    EXPECT_EQ(count, 3);
}

TEST_F(QueueTest, ScoreDecidesAmongTheLongestWaitingTenth)
{
    Add(25);
    std::set<int> winners;
    // A tenth of 25 is 2, so indexes 0 and 1 compete. Heights 101 to 130 draw on blocks 0 to 29,
    // and both must win at some height for the comparison to prove anything.
    for (int height = 101; height <= TIP + 20; ++height) {
        const uint256 hash = chainActive[height - 101]->GetBlockHash();
        const int expected = masternodes[1].Entry().CalculateScore(hash) >
                             masternodes[0].Entry().CalculateScore(hash);
        EXPECT_EQ(Next(false, height), expected);
        winners.insert(expected);
    }
    EXPECT_EQ(winners.size(), 2u);
}

TEST_F(QueueTest, LastPaymentIsTheNewestVotedAndExactOne)
{
    Add(3);
    Pay(masternodes[0], 2);
    const CBlockIndex* paid = Pay(masternodes[0], 2);
    // One unit below the share is no payment, and the single vote on the next line is too few.
    // Blocks 113 and 114 therefore leave the records at 112 and 2.
    Pay(masternodes[0], 2, -1);
    Pay(masternodes[1], 1);
    // An entry of the same owner shares the payments.
    CMasternode twin = masternodes[0].Entry();
    twin.vin = CTxIn(COutPoint(uint256(), 0));
    mnodeman.Add(twin);

    // Without fMasterNode a new tip leaves the payment records alone; the explicit call below
    // searches the blocks.
    mnodeman.UpdatedBlockTip(chainActive.Tip());
    EXPECT_EQ(masternodes[0].Entry().nLastPaidBlock, 1);
    mnodeman.UpdateLastPaid(chainActive.Tip());
    EXPECT_EQ(masternodes[0].Entry().nLastPaidBlock, paid->nHeight);
    EXPECT_EQ(masternodes[0].Entry().nLastPaidTime, paid->GetBlockTime());
    EXPECT_EQ(masternodes[1].Entry().nLastPaidBlock, 2);
    mnodeman.Get(twin.vin.prevout, twin);
    EXPECT_EQ(twin.nLastPaidBlock, paid->nHeight);

    // A masternode follows every tip, and after the first time looks back 100 blocks only.
    Pay(masternodes[1], 2);
    paid = Pay(masternodes[2], 2);
    // The tip becomes 215. The 100 blocks from 215 down to 116 include the payment at 116 but not
    // the one at 115.
    chain.Mine(99);
    fMasterNode = true;
    mnodeman.UpdatedBlockTip(chainActive.Tip());
    EXPECT_EQ(masternodes[1].Entry().nLastPaidBlock, 2);
    EXPECT_EQ(masternodes[2].Entry().nLastPaidBlock, paid->nHeight);
}
}  // namespace
