#include <gmock/gmock.h>

#include "consensus/chainparams.h"
#include "messages/itemrequests.h"
#include "support/heap.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
constexpr int64_t SECOND = 1000000;

class ItemRequestsTest : public testing::Test
{
protected:
    ItemRequestsTest() { SelectParams("regtest"); }

    const CNode& Connect(bool fInbound = true)
    {
        return *nodes.emplace_back(std::make_unique<CNode>(
            nodes.size(), NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", fInbound));
    }
    // The peers that are asked for the item now.
    std::vector<NodeId> Asked()
    {
        std::vector<NodeId> asked;
        for (const auto& node : nodes) {
            for (size_t i = requests.TakeDue(node->id, now).size(); i > 0; --i) {
                asked.push_back(node->id);
            }
        }
        return asked;
    }
    void Announce(const CInv& inv, int count)
    {
        for (int i = 0; i < count; ++i) requests.Add(Connect(), inv, now);
    }

    ItemRequests requests;
    std::vector<std::unique_ptr<CNode>> nodes;
    int64_t now = 1000 * SECOND;
    const CInv tx{MSG_TX, uint256S("21")};
};

TEST_F(ItemRequestsTest, SilentPeersDelayALargeItemByFewRounds)
{
    Announce(tx, 12);
    EXPECT_THAT(Asked(), ElementsAre(0));
    now += ItemRequests::ANSWER_TIME - 1;
    EXPECT_THAT(Asked(), IsEmpty());
    now += 1;
    EXPECT_THAT(Asked(), ElementsAre(1, 2));
    now += ItemRequests::ANSWER_TIME;
    EXPECT_THAT(Asked(), ElementsAre(3, 4, 5, 6));
    now += ItemRequests::ANSWER_TIME;
    EXPECT_THAT(Asked(), ElementsAre(7, 8, 9, 10, 11));
}

TEST_F(ItemRequestsTest, AChosenPeerDoesNotWaitForStrangers)
{
    Announce(tx, 5);
    const CNode& chosen = Connect(false);
    const CNode& second = Connect(false);
    requests.Add(chosen, tx, now);
    requests.Add(second, tx, now);
    EXPECT_THAT(Asked(), ElementsAre(0, chosen.id));
}

TEST_F(ItemRequestsTest, SmallRecordsAreAskedOfEverybody)
{
    for (const int type :
         {MSG_SPORK, MSG_TXLOCK_VOTE, MSG_MASTERNODE_PAYMENT_VOTE, MSG_MASTERNODE_ANNOUNCE,
          MSG_MASTERNODE_PING, MSG_MASTERNODE_VERIFY, MSG_GOVERNANCE_OBJECT_VOTE}) {
        nodes.clear();
        Announce({type, uint256S("22")}, 3);
        EXPECT_THAT(Asked(), ElementsAre(0, 1, 2));
    }
}

TEST_F(ItemRequestsTest, WhoeverLeavesOrHasNothingMakesRoomAtOnce)
{
    Announce(tx, 3);
    EXPECT_THAT(Asked(), ElementsAre(0));
    requests.RemovePeer(0, now);
    EXPECT_THAT(Asked(), ElementsAre(1));
    EXPECT_TRUE(requests.Finish(1, tx, now));
    EXPECT_THAT(Asked(), ElementsAre(2));
    requests.Forget(tx);
    EXPECT_FALSE(requests.Finish(2, tx, now));
}

TEST_F(ItemRequestsTest, APeerMayOfferAgainWhatItDidNotDeliver)
{
    Announce(tx, 1);
    EXPECT_THAT(Asked(), ElementsAre(0));
    now += ItemRequests::MEMORY - 1;
    requests.Add(*nodes[0], tx, now);
    EXPECT_THAT(Asked(), IsEmpty());
    now += 1;
    EXPECT_THAT(Asked(), IsEmpty());
    requests.Add(*nodes[0], tx, now);
    EXPECT_THAT(Asked(), ElementsAre(0));
}

TEST_F(ItemRequestsTest, WhatIsTakenBackLeavesNothing)
{
    Connect();
    const size_t before = GetHeapBytes();
    for (int i = 0; i < 100000; ++i) {
        requests.Add(*nodes[0], tx, ++now);
        ASSERT_THAT(Asked(), ElementsAre(0));
        ASSERT_TRUE(requests.Finish(0, tx, now));
    }
    EXPECT_LE(GetHeapBytes(), before + 10000);
}

TEST_F(ItemRequestsTest, APeerAnnouncesABoundedNumber)
{
    const std::pair<const CNode*, size_t> cases[] = {
        {&Connect(), ItemRequests::MAX_OFFERS_PER_STRANGER},
        {&Connect(false), ItemRequests::MAX_OFFERS_PER_CHOSEN},
    };
    for (const auto& [peer, limit] : cases) {
        EXPECT_TRUE(requests.HasRoomFor(limit, *peer));
        for (uint32_t i = 0; i <= limit; ++i) {
            CInv inv = tx;
            memcpy(inv.hash.begin(), &i, sizeof(i));
            requests.Add(*peer, inv, now);
        }
        EXPECT_FALSE(requests.HasRoomFor(1, *peer));
        EXPECT_EQ(requests.TakeDue(peer->id, now).size(), limit);
    }
}
}  // namespace
