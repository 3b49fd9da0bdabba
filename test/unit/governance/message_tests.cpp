// Governance as a peer sees it.
#include "fixture.h"
#include "net/bloom.h"
#include "storage/databases.h"
#include "util/arith_uint256.h"

namespace
{

using Hashes = std::set<uint256>;

class GovernanceMessage : public GovernanceTest
{
protected:
    int Score() { return node.ScoreOf(*peer); }
    // The objects that the node has asked this peer for since the last call.
    static std::vector<uint256> AskedFor(TestPeer& whom)
    {
        std::vector<uint256> hashes;
        while (auto request = whom.TryReceive("govsync")) *request >> hashes.emplace_back();
        return hashes;
    }

    std::unique_ptr<TestPeer> peer = node.Connect();
};

// The other signature that fits the same key and text.
std::vector<unsigned char> Mirrored(std::vector<unsigned char> signature)
{
    const arith_uint256 order = UintToArith256(
        uint256S("fffffffffffffffffffffffffffffffebaaedce6af48a03bbfd25e8cd0364141"));
    const arith_uint256 s =
        UintToArith256(uint256S(HexStr(signature.begin() + 33, signature.end())));
    std::ranges::copy(ParseHex(ArithToUint256(order - s).GetHex()), signature.begin() + 33);
    signature[0] = 27 + ((signature[0] - 27) ^ 1);
    return signature;
}

TEST_F(GovernanceMessage, WhatWasAnnouncedIsFetchedPassedOnAndServed)
{
    const auto other = node.Connect();
    const CGovernanceObject object = Trigger(mns[0]);
    const CGovernanceVote vote = SignedVote(mns[1], object.GetHash());
    const std::vector invs{CInv(MSG_GOVERNANCE_OBJECT, object.GetHash()),
                           CInv(MSG_GOVERNANCE_OBJECT_VOTE, vote.GetHash())};
    peer->Send("inv", invs);
    peer->Sync();
    // Another peer cannot answer in its place.
    other->Send("govobj", object);
    other->Sync();
    EXPECT_FALSE(IsStored(object.GetHash()));

    peer->Send("govobj", object);
    peer->Sync();
    EXPECT_EQ(Announced(*other, MSG_GOVERNANCE_OBJECT), Hashes{object.GetHash()});
    peer->Send("govobjvote", vote);
    peer->Sync();
    governance.RelayVotes(node.connman);
    EXPECT_EQ(Announced(*other, MSG_GOVERNANCE_OBJECT_VOTE), Hashes{vote.GetHash()});

    other->Send("getdata", invs);
    EXPECT_EQ(other->Receive("govobj").size(),
              GetSerializeSize(object, SER_NETWORK, PROTOCOL_VERSION));
    EXPECT_TRUE(other->Receive<CGovernanceVote>("govobjvote").IsValid(true));
    EXPECT_FALSE(governance.ConfirmInventoryRequest(invs[0]));
    EXPECT_FALSE(governance.ConfirmInventoryRequest(invs[1]));
    EXPECT_EQ(Score(), 0);
}

TEST_F(GovernanceMessage, NothingIsAskedForBeforeThePaymentVotesAreThere)
{
    const CInv inv(MSG_GOVERNANCE_OBJECT, uint256S("1"));
    SetSyncStage(MASTERNODE_SYNC_MNW);
    EXPECT_FALSE(governance.ConfirmInventoryRequest(inv));
    SetSyncStage(MASTERNODE_SYNC_GOVERNANCE);
    EXPECT_TRUE(governance.ConfirmInventoryRequest(inv));
}

TEST_F(GovernanceMessage, AKnownVoteCannotBeReplayedToUndoALaterOneOfTheSameSecond)
{
    const uint256 object = StoreTrigger();
    const CGovernanceVote yes = SignedVote(mns[1], object);
    ASSERT_EQ(Cast(yes), "");
    ASSERT_EQ(Cast(SignedVote(mns[1], object, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_NO)), "");
    peer->Send("inv", std::vector{CInv(MSG_GOVERNANCE_OBJECT, yes.GetHash())});
    peer->Send("govobjvote", yes);
    peer->Sync();
    EXPECT_EQ(Stored(object).GetAbsoluteYesCount(VOTE_SIGNAL_FUNDING), -1);
}

TEST_F(GovernanceMessage, CopiesOfAnObjectAreRefusedAndTheRealOneIsTaken)
{
    const CGovernanceObject real = Trigger(mns[0]);
    const std::function<void(WireObject&)> changes[] = {
        [](WireObject& copy) { copy.vin.scriptSig << OP_1; },
        [](WireObject& copy) { copy.vin.nSequence = 0; },
        [](WireObject& copy) { copy.signature[0] += 8; },
        [](WireObject& copy) { copy.signature = Mirrored(copy.signature); },
        [](WireObject& copy) { copy.type = GOVERNANCE_OBJECT_WATCHDOG; },
    };
    for (const auto& change : changes) {
        auto wire = OverTheWire<WireObject>(real);
        change(wire);
        const auto copy = OverTheWire<CGovernanceObject>(wire);
        ASSERT_TRUE(copy.CheckSignature(mns[0].PubKey()));
        peer = node.Connect();
        Offer(*peer, copy);
        EXPECT_FALSE(governance.HaveObjectForHash(copy.GetHash()));
        EXPECT_EQ(Score(), 20);
    }
    Offer(*peer, real);
    EXPECT_TRUE(IsStored(real.GetHash()));
}

TEST_F(GovernanceMessage, AProposalInOtherCharactersIsRefusedWithoutPunishment)
{
    const CGovernanceObject proposal(uint256(), 1, 1, uint256(), ProposalData("\xc3\xa9"));
    Offer(*peer, proposal);
    EXPECT_FALSE(IsStored(proposal.GetHash()));
    EXPECT_EQ(Score(), 0);
}

TEST_F(GovernanceMessage, CopiesOfAVoteAreRefusedAndTheRealOneIsTaken)
{
    const CGovernanceVote real = SignedVote(mns[1], StoreTrigger());
    const std::function<void(WireVote&)> changes[] = {
        [](WireVote& copy) { copy.vin.scriptSig << OP_1; },
        [](WireVote& copy) { copy.vin.nSequence = 0; },
        [](WireVote& copy) { copy.signature.resize(100000); },
        [](WireVote& copy) { copy.signature.assign(65, 0); },
    };
    int score = 0;
    for (const auto& change : changes) {
        auto wire = OverTheWire<WireVote>(real);
        change(wire);
        Offer(*peer, OverTheWire<CGovernanceVote>(wire));
        EXPECT_EQ(Score(), score += 20);
    }
    EXPECT_LT(GetSerializeSize(governance, SER_DISK, 0), 2000u);
    EXPECT_EQ(governance.GetVoteCount(), 0);
    Offer(*peer, real);
    EXPECT_EQ(governance.GetVoteCount(), 1);
}

TEST_F(GovernanceMessage, AProposalWaitsForItsConfirmationsAndNobodyIsBlamedForOurView)
{
    const CTransaction fee = Pay({FeeOutput(Proposal().GetHash())});
    const CGovernanceObject proposal = Proposal(fee.GetHash());
    peer = node.Connect();
    fTxIndex = false;
    Offer(*peer, proposal);
    EXPECT_EQ(Score(), 0);
    fTxIndex = true;
    Offer(*peer, proposal);
    ASSERT_TRUE(chain.Send(fee)) << chain.RejectReason();
    Offer(*peer, proposal);
    EXPECT_EQ(Score(), 0);
    EXPECT_FALSE(governance.HaveObjectForHash(proposal.GetHash()));

    MineAndTell(1, {fee});
    Offer(*peer, proposal);
    MineAndTell(4);
    EXPECT_TRUE(governance.HaveObjectForHash(proposal.GetHash()));
    EXPECT_FALSE(IsStored(proposal.GetHash()));
    MineAndTell(1);
    EXPECT_TRUE(IsStored(proposal.GetHash()));
}

TEST_F(GovernanceMessage, AProposalWaitsWhileTheBlockWithItsFeeIsReplaced)
{
    const CTransaction fee = Pay({FeeOutput(Proposal().GetHash())});
    const CGovernanceObject proposal = Proposal(fee.GetHash());
    fTxIndex = true;
    MineAndTell(1, {fee});
    Offer(*peer, proposal);
    const CBlockIndex* replacement = chain.MineOn(chainActive.Tip()->pprev, 2);
    ASSERT_EQ(replacement, chainActive.Tip());
    GovernanceUpdatedBlockTip(replacement, node.connman);
    EXPECT_TRUE(governance.HaveObjectForHash(proposal.GetHash()));
    MineAndTell(1, {fee});
    MineAndTell(5);
    EXPECT_TRUE(IsStored(proposal.GetHash()));
}

TEST_F(GovernanceMessage, OneSignedVoteWaitsForItsObject)
{
    const CGovernanceObject object = Trigger(mns[0]);
    CGovernanceVote forged = SignedVote(mns[0], object.GetHash());
    forged.Sign(mns[1].key, mns[1].PubKey());
    Offer(*peer, forged);
    Offer(*peer, SignedVote(mns.Make(), object.GetHash()));
    EXPECT_TRUE(AskedFor(*peer).empty());

    const CGovernanceVote first = SignedVote(mns[1], object.GetHash());
    Offer(*peer, first);
    Offer(*peer, SignedVote(mns[2], object.GetHash()));
    EXPECT_EQ(peer->Receive("govsync").size(), 42u);
    EXPECT_TRUE(AskedFor(*peer).empty());
    governance.DoMaintenance(node.connman);
    EXPECT_EQ(AskedFor(*peer), std::vector{object.GetHash()});

    Pass(600);
    Store(object);
    governance.RelayVotes(node.connman);
    EXPECT_EQ(Announced(*peer, MSG_GOVERNANCE_OBJECT_VOTE), Hashes{first.GetHash()});
    peer->Send("getdata", std::vector{CInv(MSG_GOVERNANCE_OBJECT_VOTE, first.GetHash())});
    EXPECT_EQ(peer->Receive<CGovernanceVote>("govobjvote").GetHash(), first.GetHash());
    EXPECT_EQ(Score(), 0);
}

TEST_F(GovernanceMessage, TenVotesOfEachMasternodeWaitForTheirObjectsUntilTheyExpire)
{
    for (int i = 1; i <= 20; ++i) Offer(*peer, SignedVote(mns[0], ArithToUint256(i)));
    Offer(*peer, SignedVote(mns[1], ArithToUint256(20)));
    EXPECT_EQ(AskedFor(*peer).size(), 11u);
    governance.DoMaintenance(node.connman);
    EXPECT_EQ(AskedFor(*peer).size(), 11u);
    Pass(601);
    governance.DoMaintenance(node.connman);
    EXPECT_TRUE(AskedFor(*peer).empty());
}

TEST_F(GovernanceMessage, TenObjectsWaitForTheirMasternode)
{
    const TestMasternode& late = mns.Make();
    const TestMasternode& never = mns.Make();
    for (int i = 0; i < 11; ++i) Offer(*peer, Trigger(late));
    Offer(*peer, Trigger(never));
    ASSERT_TRUE(mns.Announce(late.Broadcast()));
    GovernanceMasternodesAdded(node.connman);
    EXPECT_THAT(governance.ToString(), HasSubstr("Triggers: 10,"));
    EXPECT_EQ(Score(), 0);
    Pass(601);
    GovernanceMasternodesAdded(node.connman);
    EXPECT_EQ(Score(), 0);
    ASSERT_TRUE(mns.Announce(never.Broadcast()));
    GovernanceMasternodesAdded(node.connman);
    EXPECT_THAT(governance.ToString(), HasSubstr("Triggers: 10,"));
}

TEST_F(GovernanceMessage, AMasternodeMaySignFewTriggersAndOnlyOfThisTime)
{
    const auto isTaken = [&](int signer, int64_t offset) {
        const CGovernanceObject trigger = Trigger(mns[signer], GetAdjustedTime() + offset);
        Offer(*peer, trigger);
        return IsStored(trigger.GetHash());
    };
    // A cycle is 1500 seconds, so five triggers must span more than 3409.
    EXPECT_FALSE(isTaken(0, -3001));
    EXPECT_FALSE(isTaken(0, 3601));
    for (int i = 0; i < 4; ++i) EXPECT_TRUE(isTaken(0, -3000));
    EXPECT_FALSE(isTaken(0, -3000));
    EXPECT_FALSE(isTaken(0, 409));
    EXPECT_TRUE(isTaken(0, 410));
    EXPECT_TRUE(isTaken(1, 3600));
    EXPECT_EQ(Score(), 0);
}

TEST_F(GovernanceMessage, ASyncRequestIsAnsweredWithWhatThePeerLacks)
{
    const uint256 first = StoreTrigger(), second = StoreTrigger(), deleted = StoreTrigger();
    const CGovernanceVote known = SignedVote(mns[0], first), unknown = SignedVote(mns[1], first);
    const CGovernanceVote replaced = SignedVote(mns[1], first, 1, 1, unknown.GetTimestamp() - 1);
    for (const CGovernanceVote& vote : {known, replaced, unknown}) ASSERT_EQ(Cast(vote), "");
    for (int i : {0, 1}) Cast(SignedVote(mns[i], deleted, VOTE_SIGNAL_DELETE));
    governance.UpdateCachesAndClean();
    peer = node.Connect();
    using Count = std::pair<int32_t, int32_t>;

    peer->Send("govsync", uint256(), CBloomFilter());
    EXPECT_EQ(Announced(*peer, MSG_GOVERNANCE_OBJECT), (Hashes{first, second}));
    EXPECT_EQ(peer->Receive<Count>("ssc"), Count(10, 2));
    EXPECT_EQ(peer->Receive<Count>("ssc"), Count(11, 0));

    CBloomFilter filter(100, 0.000001, 0, BLOOM_UPDATE_ALL);
    filter.insert(known.GetHash());
    peer->Send("govsync", first, filter);
    EXPECT_EQ(Announced(*peer, MSG_GOVERNANCE_OBJECT_VOTE), Hashes{unknown.GetHash()});
    EXPECT_EQ(peer->Receive<Count>("ssc"), Count(10, 1));
    EXPECT_EQ(peer->Receive<Count>("ssc"), Count(11, 1));

    peer->Send("govsync", deleted, filter);
    peer->Send("govsync", uint256S("1"), filter);
    EXPECT_FALSE(peer->TryReceive("ssc"));
    EXPECT_EQ(Score(), 0);

    peer->Send("govsync", uint256(), CBloomFilter());
    peer->Send("govsync", first, std::vector<uint8_t>{1}, UINT32_MAX, uint32_t{0}, uint8_t{0});
    EXPECT_FALSE(peer->TryReceive("ssc"));
    EXPECT_EQ(Score(), 20);
    // One that comes back may have lost what it was given.
    peer = node.Connect();
    peer->Send("govsync", uint256(), CBloomFilter());
    EXPECT_EQ(peer->Receive<Count>("ssc"), Count(10, 2));
}

TEST_F(GovernanceMessage, ThreePeersAnHourAreAskedForTheVotesWeLack)
{
    const auto request = [&] {
        return RequestGovernanceObjectVotes(node.connman.CopyNodeVector(), node.connman);
    };
    EXPECT_EQ(RequestGovernanceObjectVotes(std::vector<CNodeRef>(), node.connman), -1);
    EXPECT_EQ(request(), -2);
    const CGovernanceVote vote = SignedVote(mns[0], StoreTrigger());
    ASSERT_EQ(Cast(vote), "");
    const uint256 watchdog = Store(SignedObject(mns[0], WatchdogData()));
    const std::unique_ptr<TestPeer> others[] = {node.Connect(), node.Connect(), node.Connect()};

    EXPECT_EQ(request(), 0);
    EXPECT_EQ(request(), 0);
    const auto [hash, filter] = peer->Receive<std::pair<uint256, CBloomFilter>>("govsync");
    EXPECT_EQ(hash, vote.GetParentHash());
    EXPECT_TRUE(filter.contains(vote.GetHash()));
    EXPECT_FALSE(filter.contains(watchdog));
    EXPECT_EQ(AskedFor(*peer), std::vector{watchdog});
    EXPECT_EQ(AskedFor(*others[1]).size(), 2u);
    EXPECT_TRUE(AskedFor(*others[2]).empty());

    // Silent strangers leave it open whether there are more.
    TestListener listener;
    ASSERT_TRUE(node.connman.ConnectNode(CAddress(listener.address, NODE_NETWORK)));
    const auto chosen = listener.Accept();
    chosen->Handshake();
    EXPECT_EQ(request(), 0);
    EXPECT_EQ(AskedFor(*chosen).size(), 2u);

    Pass(3601);
    const auto later = node.Connect();
    EXPECT_EQ(RequestGovernanceObjectVotes(node.NodeOf(*later).get(), node.connman), 0);
    EXPECT_EQ(AskedFor(*later).size(), 2u);
}

TEST_F(GovernanceMessage, ATriggerAtTheEdgeOfTheFutureIsAnnouncedAgainLater)
{
    Store(Trigger(mns[0], GetTime() + 3540));
    const uint256 edge = Store(Trigger(mns[0], GetTime() + 3542));
    EXPECT_EQ(Announced(*peer, MSG_GOVERNANCE_OBJECT).size(), 2u);
    for (const Hashes& expected : {Hashes(), Hashes{edge}, Hashes()}) {
        Pass(1);
        MineAndTell(0);
        EXPECT_EQ(Announced(*peer, MSG_GOVERNANCE_OBJECT), expected);
    }
}

}  // namespace
