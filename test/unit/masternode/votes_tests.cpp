/*
 * Tests how a node receives, counts, relays, stores and forgets masternode payment votes. Tests of
 * the network path send votes as a peer would, through Deliver, and then look at the tally, the
 * peer's penalty points or the messages that come back. Tests about tallies alone fill the global
 * mnpayments with Tally. Those of the file format load into a separate object and compare.
 */
#include "masternode/votes.h"

#include "connections/role.h"
#include "crypto/hash.h"
#include "keys/message_signer.h"
#include "support/sporks.h"
#include "util/strencodings.h"
#include "util/version.h"
#include "validation/globals.h"
#include "voters.h"

#include <climits>

namespace
{
class VotesTest : public VotersTest
{
protected:
    // Whether the node has the vote afterwards.
    bool Deliver(const CMasternodePaymentVote& vote)
    {
        peer->Send("mnw", vote);
        peer->Sync();
        return mnpayments.HasVerifiedPaymentVote(vote.GetHash());
    }

    static std::string Votes(const CScript& payee, int count)
    {
        return PayeeToString(payee) + ":" + std::to_string(count);
    }

    std::unique_ptr<TestPeer> peer = node.Connect();
};

TEST_F(VotesTest, HashAndSignedTextAreWhatPeersCompute)
{
    const std::string keyHash(40, '7');
    const std::string txid = std::string(62, '0') + "ab";
    const auto script = ParseHex("76a914" + keyHash + "88ac");
    CMasternodePaymentVote vote(COutPoint(uint256S(txid), 2), 258,
                                CScript(script.begin(), script.end()));
    // The hash covers the script with its length (0x19 = 25), the height 258 as 02 01 00 00, and
    // the outpoint, whose hash is stored back to front so that ab leads. The signature is left
    // out.
    const auto hashed = ParseHex("1976a914" + keyHash + "88ac" + "02010000" + "ab" +
                                 std::string(62, '0') + "02000000");
    EXPECT_EQ(vote.GetHash(), Hash(hashed.begin(), hashed.end()));

    const CKey key = NewKey();
    ASSERT_TRUE(vote.Sign(key, key.GetPubKey()));
    std::string error;
    // The text joins outpoint and height without a separator: index 2 and height 258 read as
    // -2258.
    EXPECT_TRUE(CMessageSigner::VerifyMessage(
        key.GetPubKey(), vote.vchSig,
        txid + "-2258OP_DUP OP_HASH160 " + keyHash + " OP_EQUALVERIFY OP_CHECKSIG", error));
}

TEST_F(VotesTest, ACountedVoteIsAnnouncedAndServedWithoutPadding)
{
    AddMasternodes(3);
    const auto listener = node.Connect({}, true);
    CMasternodePaymentVote vote = VoteOfRank(1, TIP + 10, alice);
    // The vote's hash does not cover this padding, so the node must drop it before it passes the
    // vote on.
    vote.vinVoter.scriptSig = CScript() << std::vector<unsigned char>(500);
    ASSERT_TRUE(Deliver(vote));
    Deliver(vote);
    EXPECT_EQ(GetRequiredPaymentsString(TIP + 10), Votes(alice, 1));

    const auto announced = listener->Receive<std::vector<CInv>>("inv");
    ASSERT_EQ(announced.size(), 1u);
    EXPECT_EQ(announced[0].type, MSG_MASTERNODE_PAYMENT_VOTE);
    listener->Send("getdata", announced);
    const auto served = listener->Receive<CMasternodePaymentVote>("mnw");
    EXPECT_EQ(served.vchSig, vote.vchSig);
    EXPECT_EQ(served.vinVoter, CTxIn(vote.vinVoter.prevout));
}

TEST_F(VotesTest, OnlyTheBestTenCountAndNoRankCostsPoints)
{
    AddMasternodes(30);
    EXPECT_TRUE(Deliver(VoteOfRank(10, TIP + 5, alice)));
    EXPECT_FALSE(Deliver(VoteOfRank(11, TIP + 5, alice)));
    fVIP0001WasLockedIn = true;
    EXPECT_FALSE(Deliver(VoteOfRank(30, TIP + 5, alice)));
    EXPECT_EQ(node.ScoreOf(*peer), 0);
    fVIP0001WasLockedIn = false;

    // Only a masternode ranks the voters of the past.
    EXPECT_TRUE(Deliver(VoteOfRank(30, TIP - 1, alice)));
    fMasterNode = true;
    // A new height is needed, since Deliver would be true for the vote already held at TIP - 1.
    EXPECT_FALSE(Deliver(VoteOfRank(30, TIP - 2, alice)));
}

TEST_F(VotesTest, HeightsOutsideTheWindowAreRefused)
{
    const TestMasternode& voter = masternodes.Add();
    // With the tip at 130, height 150 is the last one taken. INT_MAX and INT_MIN would overflow if
    // an offset were added or subtracted carelessly.
    EXPECT_TRUE(Deliver(VoteOf(voter, TIP + 20, alice)));
    // At 99 the block that chooses the voters would lie below the genesis block.
    for (const int height : {TIP + 21, 99, TIP - 5001, INT_MAX, INT_MIN}) {
        EXPECT_FALSE(Deliver(VoteOf(voter, height, alice))) << height;
    }
    Mine(1);
    // The refusal of 151 must not stick: the same vote fits once the tip is 131.
    EXPECT_TRUE(Deliver(VoteOf(voter, TIP + 21, alice)));
}

TEST_F(VotesTest, AForgeryDoesNotSilenceTheTrueVote)
{
    const TestMasternode& voter = masternodes.Add();
    const CMasternodePaymentVote vote = VoteOf(voter, TIP + 5, alice);
    CMasternodePaymentVote forged = vote;
    const CKey otherKey = NewKey();
    // The vote's hash ignores the signature, so the forgery has the hash of the true vote. If a
    // refusal marked that hash as seen, the last delivery of this test would fail.
    forged.Sign(otherKey, otherKey.GetPubKey());
    EXPECT_FALSE(Deliver(forged));
    EXPECT_EQ(node.ScoreOf(*peer), 0) << "it may be a new key";
    // Zeros are no well-formed signature, which a changed key cannot excuse, so this one costs 20
    // points.
    forged.vchSig.assign(65, 0);
    EXPECT_FALSE(Deliver(forged));
    EXPECT_EQ(node.ScoreOf(*peer), 20);
    EXPECT_EQ(peer->Receive<CTxIn>("ubeg").prevout, voter.outpoint);

    // Another script with the same text, so that the true signature fits it.
    CMasternodePaymentVote bent = vote;
    // The push 14 of the key hash becomes 4c 14: the script reads the same as text but has other
    // bytes, and so the vote has another hash. Were it taken, one signature would yield two votes.
    bent.payee.insert(bent.payee.begin() + 2, OP_PUSHDATA1);
    int points;
    ASSERT_TRUE(bent.CheckSignature(voter.PubKey(), points));
    EXPECT_FALSE(Deliver(bent));

    EXPECT_EQ(mnpayments.ToString(), "Votes: 0, Blocks: 0");
    EXPECT_TRUE(Deliver(vote));
}

TEST_F(VotesTest, WhoeverNamesTwoPayeesForAHeightHasNoSayInIt)
{
    const TestMasternode& voter = masternodes.Add();
    const auto listener = node.Connect({}, true);
    Tally(TIP + 5, alice, 1);
    EXPECT_TRUE(Deliver(VoteOf(voter, TIP + 5, alice)));
    EXPECT_TRUE(Deliver(VoteOf(voter, TIP + 6, alice)));
    EXPECT_EQ(GetRequiredPaymentsString(TIP + 5), Votes(alice, 2));
    while (listener->TryReceive("inv")) continue;

    const CMasternodePaymentVote second = VoteOf(voter, TIP + 5, bob);
    // The second payee is kept and relayed, so that other nodes can learn of the contradiction
    // too; a third one is refused.
    EXPECT_TRUE(Deliver(second));
    EXPECT_EQ(listener->Receive<std::vector<CInv>>("inv"),
              (std::vector{CInv(MSG_MASTERNODE_PAYMENT_VOTE, second.GetHash())}));
    EXPECT_FALSE(Deliver(VoteOf(voter, TIP + 5, NewPayee())));
    const auto expectVoid = [&](const CMasternodePayments& payments) {
        // At TIP + 5 the voter's first vote is taken back and the second not counted, which leaves
        // the invented one; its vote at TIP + 6 stands. All three votes stay stored, and loading
        // them must give the same result.
        EXPECT_EQ(payments.GetRequiredPaymentsString(TIP + 5), Votes(alice, 1));
        EXPECT_EQ(payments.GetRequiredPaymentsString(TIP + 6), Votes(alice, 1));
        EXPECT_EQ(payments.GetVotes(TIP + 5).size(), 3u);
    };
    expectVoid(mnpayments);
    CDataStream file(SER_DISK, CLIENT_VERSION);
    file << mnpayments;
    CMasternodePayments loaded;
    file >> loaded;
    expectVoid(loaded);
    EXPECT_EQ(node.ScoreOf(*peer), 0);
}

TEST_F(VotesTest, AnUnknownVoterIsAskedForAndHeardOnceItIsListed)
{
    const TestMasternode& voter = masternodes.Make();
    EXPECT_FALSE(Deliver(VoteOf(voter, TIP + 5, alice)));
    EXPECT_EQ(peer->Receive<CTxIn>("ubeg").prevout, voter.outpoint);
    ASSERT_TRUE(masternodes.Announce(voter.Broadcast()));
    EXPECT_TRUE(Deliver(VoteOf(voter, TIP + 5, alice)));
}

TEST_F(VotesTest, OutdatedVotersCountOnlyForThePastOnceTheUpdateIsDemanded)
{
    const TestMasternode& voter = masternodes.Add();
    voter.Edit([](CMasternode& entry) { entry.nProtocolVersion = 70206; });
    EXPECT_TRUE(Deliver(VoteOf(voter, TIP + 1, alice)));
    const ScopedSpork update(SPORK_10_MASTERNODE_PAY_UPDATED_NODES, 0);
    EXPECT_FALSE(Deliver(VoteOf(voter, TIP, alice)));
    // The tip itself already falls under the demand; heights below it are exempt.
    EXPECT_TRUE(Deliver(VoteOf(voter, TIP - 1, alice)));
}

TEST_F(VotesTest, AForgeryForThePastFailsBeforeItsVoterIsRanked)
{
    AddMasternodes(11);
    masternodes.RunAs(masternodes[0], node.connman);
    CMasternodePaymentVote vote = VoteOfRank(11, TIP - 1, alice);
    EXPECT_FALSE(Deliver(vote));
    EXPECT_FALSE(peer->TryReceive("ubeg"));
    // Only a bad signature makes the node ask for a listed voter.
    vote.payee = bob;
    // Changing the payee breaks the signature. Were the rank checked first, this vote would fail
    // as silently as the one above.
    EXPECT_FALSE(Deliver(vote));
    EXPECT_TRUE(peer->TryReceive("ubeg"));
    EXPECT_EQ(node.ScoreOf(*peer), 0);
}

TEST_F(VotesTest, APeerGetsTheComingVotesOnce)
{
    for (const int height : {TIP - 1, TIP, TIP + 19, TIP + 20}) Tally(height, alice, 2);
    peer->Send("mnget", int32_t{5000});
    // Two votes each at TIP and TIP + 19 make 4; TIP - 1 is over and TIP + 20 lies past the range.
    EXPECT_EQ((peer->Receive<std::pair<int32_t, int32_t>>("ssc")), std::pair(3, 4));
    peer->Send("mnget", int32_t{5000});
    EXPECT_FALSE(peer->TryReceive("ssc"));
    EXPECT_EQ(node.ScoreOf(*peer), 0);
    // One that comes back may have lost them.
    peer = node.Connect();
    peer->Send("mnget", int32_t{5000});
    EXPECT_TRUE(peer->TryReceive("ssc"));
}

TEST_F(VotesTest, HeightsWithTooFewVotesAreAskedForByTheirBlocks)
{
    const auto hashAt = [](int height) {
        LOCK(cs_main);
        return chainActive[height]->GetBlockHash();
    };
    Tally(TIP, alice, 6);
    Tally(TIP - 1, alice, 4);
    Tally(TIP - 1, bob, 4);
    Tally(TIP - 2, alice, 4);
    Tally(TIP - 2, bob, 3);
    Tally(TIP + 1, alice, 1);
    mnpayments.RequestLowDataPaymentBlocks(node.NodeOf(*peer).get(), node.connman);
    const auto asked = peer->Receive<std::vector<CInv>>("getdata");
    // Of the 131 blocks from 0 to 130 two are left out: TIP, where alice has 6 votes, and TIP - 1,
    // where 8 votes are split. Blocks without votes come first, starting at TIP - 3, and TIP - 2
    // with its 7 votes comes last.
    ASSERT_EQ(asked.size(), TIP + 1u - 2);
    EXPECT_EQ(asked.front().hash, hashAt(TIP - 3));
    EXPECT_EQ(asked.back().hash, hashAt(TIP - 2));

    peer->Send("getdata", std::vector{asked.back()});
    int served = 0;
    while (peer->TryReceive("mnw")) ++served;
    EXPECT_EQ(served, 7);
}

TEST_F(VotesTest, TheFirstOfTheBestIsThePayeeAndIsScheduled)
{
    const CScript carol = NewPayee();
    Tally(TIP + 8, alice, 3);
    Tally(TIP + 8, bob, 5);
    Tally(TIP + 8, carol, 5);
    Tally(TIP + 9, alice, 1);
    Tally(TIP - 1, carol, 1);
    EXPECT_EQ(GetRequiredPaymentsString(TIP + 8),
              Votes(alice, 3) + ", " + Votes(bob, 5) + ", " + Votes(carol, 5));
    EXPECT_EQ(GetRequiredPaymentsString(TIP + 7), "Unknown");
    // bob and carol tie at 5, and the one tallied first wins. The height of alice's single vote is
    // one too far ahead, and carol's at TIP - 1 is past.
    EXPECT_EQ(mnpayments.GetScheduledPayees(TIP), std::set{bob});
    EXPECT_TRUE(mnpayments.GetScheduledPayees(TIP + 8).empty());
}

TEST_F(VotesTest, VotesLeaveWithTheWindow)
{
    Tally(TIP, alice, 2);
    Tally(TIP + 1, alice, 3);
    CBlockIndex tip;
    tip.nHeight = TIP + 5001;
    // Height 130 now lies 5001 blocks back and is dropped, while 131, at 5000, is kept with its 3
    // votes.
    mnpayments.UpdatedBlockTip(&tip, node.connman);
    mnpayments.CheckAndRemove();
    EXPECT_EQ(mnpayments.ToString(), "Votes: 3, Blocks: 1");
}

TEST_F(VotesTest, TheFileKeepsVerifiedVotesOnly)
{
    Tally(TIP, alice, 1);
    CDataStream body(SER_DISK, CLIENT_VERSION);
    body << mnpayments;
    ASSERT_EQ(body.size(), 239u);

    std::map<uint256, CMasternodePaymentVote> votes;
    std::map<int, CMasternodeBlockPayees> tallies;
    body >> votes >> tallies;
    // Built without a signature, so loading must drop it.
    const CMasternodePaymentVote unverified(COutPoint(), TIP, bob);
    votes[unverified.GetHash()] = unverified;
    body << votes << tallies;

    CMasternodePayments loaded;
    body >> loaded;
    EXPECT_EQ(loaded.ToString(), "Votes: 1, Blocks: 1");
    EXPECT_EQ(loaded.GetRequiredPaymentsString(TIP), Votes(alice, 1));
    // Loading also restores who has voted, so this voter cannot vote for TIP again.
    EXPECT_FALSE(loaded.CanVote(COutPoint(uint256S("ab"), 1), TIP));
}
}  // namespace
