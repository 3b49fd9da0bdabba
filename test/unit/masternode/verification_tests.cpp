/*
 * Checks how masternodes prove that they answer at their listed address: a verifier sends a nonce,
 * the other signs it together with its address and a block hash, and the verifier signs the result
 * and publishes it. The first fixture feeds finished results into the list and watches the scores.
 * The second runs a node with loopback connections that asks or answers itself. Ranks depend on
 * the block, so a verifier has to be chosen at the height that its message names.
 */
#include "masternode/verification.h"

#include "keys/message_signer.h"
#include "listfixture.h"
#include "messages/netfulfilled.h"
#include "support/testpeer.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{
constexpr int HEIGHT = 11;  // one below the tip

std::string ReplyText(const CService& address, const CMasternodeVerification& mnv)
{
    // The block must exist in the active chain, as its hash is part of the text. An impossible
    // height can therefore be put only into a message that is signed already.
    return address.ToString(false) + std::to_string(mnv.nonce) +
           chainActive[mnv.nBlockHeight]->GetBlockHash().ToString();
}

std::string BroadcastText(const CMasternodeVerification& mnv)
{
    // Covers the outpoints of both inputs but not their sequence or script, so a copy altered
    // there keeps valid signatures.
    return ReplyText(mnv.addr, mnv) + mnv.vinMasternode1.prevout.ToStringShort() +
           mnv.vinMasternode2.prevout.ToStringShort();
}

CMasternodeVerification Answer(CMasternodeVerification mnv, const TestMasternode& mn)
{
    CMessageSigner::SignMessage(ReplyText(mnv.addr, mnv), mnv.vchSigMasternode1, mn.key);
    return mnv;
}

CMasternodeVerification Result(const TestMasternode& verified, const TestMasternode& verifier,
                               int height = HEIGHT, int nonce = 42)
{
    const CMasternodeVerification request{
        CTxIn(verified.outpoint), CTxIn(verifier.outpoint), verified.addr, nonce, height, {}, {}};
    CMasternodeVerification mnv = Answer(request, verified);
    CMessageSigner::SignMessage(BroadcastText(mnv), mnv.vchSigMasternode2, verifier.key);
    return mnv;
}

void Move(TestMasternode& mn, const CService& address)
{
    // The test's copy must change along with the list entry, because Result signs the address in
    // the copy.
    mn.addr = address;
    mn.Edit([&](CMasternode& entry) { entry.addr = address; });
}

int ScoreOf(const TestMasternode& mn)
{
    return mn.Entry().nPoSeScore;
}

class VerificationTest : public ListTest
{
protected:
    VerificationTest()
    {
        for (int i = 0; i < 14; ++i) masternodes.Add();
    }
    TestMasternode& Rank(int rank) { return masternodes.AtRank(rank, HEIGHT); }
    static bool Known(const CMasternodeVerification& mnv)
    {
        return mnodeman.HaveItem(CInv(MSG_MASTERNODE_VERIFY, mnv.GetHash()));
    }
};

TEST_F(VerificationTest, ResultCountsOnceAndForgeriesNever)
{
    TestMasternode &real = Rank(12), &pretender = Rank(13), &neighbour = Rank(14);
    Move(pretender, real.addr);
    Move(neighbour, CService(real.addr, 1));
    // Rank 10 is the last whose result counts; the same result from rank 11 is among the bad ones
    // below.
    const CMasternodeVerification good = Result(real, Rank(10));

    std::vector<CMasternodeVerification> bad(4, good);
    bad[0].vchSigMasternode1 = good.vchSigMasternode2;
    bad[1].vchSigMasternode2 = good.vchSigMasternode1;
    bad[2].nBlockHeight = INT32_MAX;
    bad[3].vinMasternode1.prevout.n = 9;
    bad.push_back(Result(real, Rank(11)));
    // Properly signed, but block 1 lies 11 below the tip at 12.
    bad.push_back(Result(real, masternodes.AtRank(1, 1), 1));
    TestMasternode elsewhere = real;
    elsewhere.addr = neighbour.addr;
    // Both signatures fit this address, but the list has another one for the outpoint.
    bad.push_back(Result(elsewhere, Rank(10)));
    for (const CMasternodeVerification& mnv : bad) {
        EXPECT_EQ(peer.Send("mnv", mnv), 0);
        EXPECT_FALSE(Known(mnv));
    }
    EXPECT_EQ(peer.Send("mnv", Result(Rank(1), Rank(1))), 100);
    EXPECT_EQ(ScoreOf(real), 0);

    peer.Send("mnv", good);
    peer.Send("mnv", good);
    // The altered inputs carry the same outpoints, so this is the same verification again and the
    // score stays at -1.
    CMasternodeVerification replay = good;
    replay.vinMasternode1.nSequence = 1;
    replay.vinMasternode2.scriptSig << OP_1;
    peer.Send("mnv", replay);
    EXPECT_THAT((std::vector{ScoreOf(real), ScoreOf(pretender), ScoreOf(neighbour)}),
                ElementsAre(-1, 0, 0));

    // Nine blocks put the tip at 21, where the result for block 11 is 10 blocks old and kept. One
    // more makes it 11, and it is removed.
    for (const bool kept : {true, false}) {
        mnodeman.UpdatedBlockTip(chain.Mine(kept ? 9 : 1));
        mnodeman.CheckAndRemove(masternodes.connman);
        EXPECT_EQ(Known(good), kept);
    }
}

TEST_F(VerificationTest, ManyVerifiersBanNobodyElseAtTheAddressAndEndNoBan)
{
    TestMasternode &victim = Rank(12), &accomplice = Rank(13);
    Move(accomplice, victim.addr);
    const auto verify = [&](int height) {
        for (int rank = 1; rank <= POSE_VERIFY_TOP_RANKS; ++rank) {
            const TestMasternode& verifier = masternodes.AtRank(rank, height);
            // At another height the accomplice may be among the top ranks itself, and a result in
            // which one verifies itself costs the sender 100 points.
            if (verifier.outpoint == accomplice.outpoint) continue;
            peer.Send("mnv", Result(accomplice, verifier, height));
        }
    };
    verify(HEIGHT);
    EXPECT_EQ(Checked(victim), "ENABLED");
    EXPECT_EQ(ScoreOf(accomplice), -MN_POSE_BAN_MAX_SCORE);

    // At tip 22 the results for block 11 are 11 blocks old and dropped, and the second round is
    // made for block 21.
    mnodeman.UpdatedBlockTip(chain.Mine(10));
    mnodeman.CheckAndRemove(masternodes.connman);
    mnodeman.PoSeBan(accomplice.outpoint);
    verify(chainActive.Height() - 1);
    EXPECT_EQ(Checked(accomplice), "POSE_BAN");
}

// A node with connections. Every masternode's address is a closed port of the loopback, so nothing
// leaves the machine.
class VerifierTest : public testing::Test
{
protected:
    VerifierTest()
    {
        RegisterMasternodeListHandlers();
        for (TestMasternode& mn : masternodes) Move(mn, Address("127.0.0.1:1"));
    }
    TestMasternode& Rank(int rank) { return masternodes.AtRank(rank, HEIGHT); }

    // The masternode at the listener's address, after the node has connected and asked.
    std::unique_ptr<TestPeer> Challenged(CMasternodeVerification& request)
    {
        mnodeman.DoFullVerificationStep(node.connman);
        auto peer = listener.Accept();
        peer->Handshake();
        request = peer->Receive<CMasternodeVerification>("mnv");
        return peer;
    }
    int PointsAfter(TestPeer& peer, const CMasternodeVerification& mnv)
    {
        peer.Send("mnv", mnv);
        // Waits until the node has handled the message, so that the points read next include it.
        // They add up over the connection.
        peer.Sync();
        CNodeStateStats stats;
        for (const CNodeRef& other : node.connman.CopyNodeVector()) {
            if (CService(other->addr) == listener.address) GetNodeStateStats(other->id, stats);
        }
        return stats.nMisbehavior;
    }
    static bool Asked()
    {
        return netfulfilledman.HasFulfilledRequest(CAddress(Address("127.0.0.1"), NODE_NONE),
                                                   "mnv-request");
    }

    TestNode node;
    // Must be declared after node, whose chain it is built with.
    TestMasternodes masternodes{node.chain, 24};
    TestListener listener;
};

TEST_F(VerifierTest, AsksEveryTenthBehindItselfAndPublishesAGoodAnswer)
{
    // From rank 3 those asked are 3 + 10 = 13 and then 23, which is the last tenth among 24.
    TestMasternode &real = Rank(23), &pretender = Rank(5), &borrower = Rank(6);
    masternodes.RunAs(Rank(3), node.connman);
    for (TestMasternode* mn : {&real, &pretender, &borrower}) Move(*mn, listener.address);
    // With the key of real, a good answer fits this entry too, yet it must not gain from it.
    borrower.Edit([&](CMasternode& entry) {
        entry.pubKeyMasternode = real.PubKey();
        entry.lastPing = {};
    });
    const auto audience = node.Connect({}, true);

    CMasternodeVerification request;
    const auto peer = Challenged(request);
    EXPECT_EQ(request.addr, listener.address);
    EXPECT_EQ(request.nBlockHeight, HEIGHT);

    // Both are signed after the change, so the wrong content costs 20 points each and not a bad
    // signature.
    CMasternodeVerification wrongNonce = request, wrongHeight = request;
    ++wrongNonce.nonce;
    --wrongHeight.nBlockHeight;
    EXPECT_EQ(PointsAfter(*peer, Answer(wrongNonce, real)), 20);
    EXPECT_EQ(PointsAfter(*peer, Answer(wrongHeight, real)), 40);
    // It may have signed the block of another branch.
    EXPECT_EQ(PointsAfter(*peer, Answer(request, Rank(1))), 40);
    EXPECT_EQ(ScoreOf(pretender), 0);
    EXPECT_EQ(PointsAfter(*peer, Answer(request, real)), 40);
    // The repeated answer costs nothing and does not count a second time.
    EXPECT_EQ(PointsAfter(*peer, Answer(request, real)), 40);
    EXPECT_EQ(ScoreOf(real), -1);
    EXPECT_EQ(ScoreOf(pretender), 0);
    EXPECT_EQ(ScoreOf(borrower), 0);

    audience->Send("getdata", audience->Receive<std::vector<CInv>>("inv"));
    const auto result = audience->Receive<CMasternodeVerification>("mnv");
    EXPECT_EQ(result.vinMasternode1.prevout, real.outpoint);
    EXPECT_EQ(result.vinMasternode2.prevout, Rank(3).outpoint);
    std::string error;
    EXPECT_TRUE(CMessageSigner::VerifyMessage(Rank(3).PubKey(), result.vchSigMasternode2,
                                              BroadcastText(result), error));

    mnodeman.DoFullVerificationStep(node.connman);
    EXPECT_FALSE(peer->TryReceive("mnv"));
}

TEST_F(VerifierTest, AsksNobodyFromRankElevenAndNobodyWhoIsVerified)
{
    // Rank 21 is the one to ask in both halves: 11 + 10 from rank 11, and 1 + 10 + 10 from rank 1.
    // In the first half it is thus the asker's own rank that prevents the request.
    Move(Rank(21), listener.address);
    masternodes.RunAs(Rank(11), node.connman);
    mnodeman.DoFullVerificationStep(node.connman);
    EXPECT_FALSE(Asked());

    Move(Rank(11), Address("127.0.0.1:1"));
    masternodes.RunAs(Rank(1), node.connman);
    // A score of -5 counts as verified, while -4 still leads to a request.
    Rank(21).Edit([](CMasternode& entry) { entry.nPoSeScore = -5; });
    mnodeman.DoFullVerificationStep(node.connman);
    EXPECT_FALSE(Asked());
    Rank(21).Edit([](CMasternode& entry) { entry.nPoSeScore = -4; });
    mnodeman.DoFullVerificationStep(node.connman);
    EXPECT_TRUE(Asked());
}

TEST_F(VerifierTest, OnlyAMasternodeAnswersAndOnlyOnceForItsOwnAddress)
{
    const auto peer = node.Connect();
    // The address is not that of the masternode, which signs its own in the reply whatever the
    // request says.
    const CMasternodeVerification request{{}, {}, Address("11.9.9.9"), 7, HEIGHT, {}, {}};
    peer->Send("mnv", request);
    EXPECT_FALSE(peer->TryReceive("mnv"));

    // The request ignored above does not use up the one answer that the peer gets.
    masternodes.RunAs(masternodes[0], node.connman);
    peer->Send("mnv", request);
    const auto reply = peer->Receive<CMasternodeVerification>("mnv");
    std::string error;
    EXPECT_TRUE(CMessageSigner::VerifyMessage(masternodes[0].PubKey(), reply.vchSigMasternode1,
                                              ReplyText(masternodes[0].addr, request), error));
    EXPECT_EQ(node.ScoreOf(*peer), 0);

    peer->Send("mnv", request);
    peer->Send("mnv", reply);  // without a request
    EXPECT_FALSE(peer->TryReceive("mnv"));
    // The repeated request and the unasked reply add 20 points between them.
    EXPECT_EQ(node.ScoreOf(*peer), 20);
}
}  // namespace
