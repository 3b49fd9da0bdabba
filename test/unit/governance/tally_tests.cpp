// Votes on a stored object.
#include "fixture.h"

namespace
{

class GovernanceTally : public GovernanceTest
{
protected:
    std::string Vote(int voter, int signal, int outcome, int64_t time = GetAdjustedTime())
    {
        return Cast(SignedVote(mns[voter], object, signal, outcome, time));
    }
    // Yes, no and abstain.
    std::string Counts(vote_signal_enum_t signal = VOTE_SIGNAL_FUNDING)
    {
        const CGovernanceObject stored = Stored(object);
        return tinyformat::format("%d %d %d", stored.GetYesCount(signal), stored.GetNoCount(signal),
                                  stored.GetAbstainCount(signal));
    }
    // Whether the node now asks that peer for the votes on an object.
    bool IsAsked(TestPeer& peer)
    {
        RequestGovernanceObjectVotes(node.connman.CopyNodeVector(), node.connman);
        peer.Sync();
        return peer.TryReceive("govsync").has_value();
    }
    void UseKey(TestMasternode& mn, const CKey& key)
    {
        mn.key = key;
        Pass(300);
        ASSERT_TRUE(mns.Announce(mn.Broadcast()));
        mnodeman.NotifyMasternodeUpdates(node.connman);
    }
    static CKey NewKey()
    {
        CKey key;
        key.MakeNewKey(true);
        return key;
    }

    const uint256 object = StoreTrigger();
};

TEST_F(GovernanceTally, TheLatestVoteOfEachMasternodeCounts)
{
    EXPECT_EQ(Vote(0, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_YES, 100), "");
    EXPECT_EQ(Vote(1, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_YES), "");
    EXPECT_EQ(Vote(2, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_ABSTAIN), "");
    EXPECT_EQ(Vote(2, VOTE_SIGNAL_VALID, VOTE_OUTCOME_NO), "");
    EXPECT_EQ(Counts(), "2 0 1");

    EXPECT_EQ(Vote(0, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_NO, 200), "");
    EXPECT_EQ(Vote(0, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_NO, 200), "");
    EXPECT_EQ(Vote(0, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_YES, 150),
              "GOVERNANCE_EXCEPTION_NONE:CGovernanceObject::ProcessVote -- Obsolete vote");
    EXPECT_EQ(Counts(), "1 1 1");
    EXPECT_EQ(Counts(VOTE_SIGNAL_VALID), "0 1 0");
    EXPECT_EQ(governance.GetVoteCount(), 5);

    const std::vector<CGovernanceVote> current = governance.GetCurrentVotes(object, COutPoint());
    EXPECT_EQ(current.size(), 4u);
    for (const CGovernanceVote& vote : current)
        EXPECT_TRUE(governance.HaveVoteForHash(vote.GetHash()));
    EXPECT_EQ(governance.GetCurrentVotes(object, mns[2].outpoint).size(), 2u);
}

TEST_F(GovernanceTally, ARefusedVoteLeavesNoTrace)
{
    const std::tuple<int, int, const char*, int> cases[] = {
        {0, 1, "Vote signal: none", 0},
        {5, 1, "Unsupported vote signal: NOOP1", 20},
        {-1, 1, "Unsupported vote signal: NONE", 20},
        {1, 4, "Invalid vote", 20},
        {1, -1, "Invalid vote", 20},
    };
    for (const auto& [signal, outcome, reason, penalty] : cases) {
        EXPECT_THAT(Vote(0, signal, outcome), HasSubstr(reason));
        EXPECT_EQ(exception.GetNodePenalty(), penalty) << reason;
    }
    EXPECT_TRUE(Stored(object).GetCurrentMNVotes().empty());
    EXPECT_EQ(governance.GetVoteCount(), 0);
}

TEST_F(GovernanceTally, NeitherAForgedCopyNorAnEarlyArrivalKillsAVote)
{
    const CGovernanceVote real = SignedVote(mns[0], object);
    CGovernanceVote forged = real;
    forged.Sign(mns[1].key, mns[1].PubKey());
    EXPECT_THAT(Cast(forged), HasSubstr("-- Invalid vote"));
    EXPECT_THAT(Cast(forged), HasSubstr("-- Old invalid vote , MN outpoint = "));
    EXPECT_EQ(Cast(real), "");

    const int64_t later = GetAdjustedTime() + 3601;
    EXPECT_THAT(Vote(1, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_YES, later),
                HasSubstr("-- Invalid vote"));
    Pass(1);
    EXPECT_EQ(Vote(1, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_YES, later), "");
}

TEST_F(GovernanceTally, OfTwoVotesOfOneSecondTheSameCountsInWhateverOrder)
{
    const uint256 other = StoreTrigger();
    for (const uint256& hash : {object, other}) {
        std::vector votes{SignedVote(mns[0], hash), SignedVote(mns[0], hash, 1, VOTE_OUTCOME_NO)};
        if (hash == other) std::ranges::reverse(votes);
        for (const CGovernanceVote& vote : votes) Cast(vote);
        EXPECT_EQ(Stored(hash).GetNoCount(VOTE_SIGNAL_FUNDING), 1);
        EXPECT_EQ(Stored(hash).GetYesCount(VOTE_SIGNAL_FUNDING), 0);
    }
}

TEST_F(GovernanceTally, OnlyVotesOfTheListedKeyCountAndTheOthersStay)
{
    TestMasternode& mn = mns[1];
    const CKey firstKey = mn.key;
    const CGovernanceVote vote = SignedVote(mn, object);
    ASSERT_EQ(Cast(vote), "");
    EXPECT_EQ(Counts(), "1 0 0");

    UseKey(mn, NewKey());
    EXPECT_EQ(Counts(), "0 0 0");
    // Whoever learned of the new key first has never had the other signature.
    EXPECT_FALSE(governance.HaveVoteForHash(vote.GetHash()));
    for (int i = 20; i > 0; --i) {
        EXPECT_EQ(Vote(1, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_NO, vote.GetTimestamp() - i), "");
    }
    EXPECT_EQ(Counts(), "0 1 0");

    // Others may have the vote that counts again with the second key's signature.
    const auto peer = node.Connect();
    UseKey(mn, firstKey);
    EXPECT_EQ(Counts(), "1 0 0");
    governance.RelayVotes(node.connman);
    EXPECT_EQ(Announced(*peer, MSG_GOVERNANCE_OBJECT_VOTE), std::set{vote.GetHash()});
}

TEST_F(GovernanceTally, ANewKeyEndsOldVotesAlsoWhenTheListWasLostSince)
{
    ASSERT_EQ(Vote(1, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_YES), "");
    mnodeman.Clear();
    for (int i : {0, 1, 2}) ASSERT_TRUE(mns.Announce(mns[i].Broadcast()));
    UseKey(mns[1], NewKey());
    EXPECT_EQ(Counts(), "0 0 0");
}

TEST_F(GovernanceTally, AVoteCanBeSignedAgainWithANewKey)
{
    TestMasternode& mn = mns[1];
    const int64_t now = GetAdjustedTime();
    ASSERT_EQ(Vote(1, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_YES, now), "");
    UseKey(mn, NewKey());
    const auto peer = node.Connect();
    const CGovernanceVote again = SignedVote(mn, object, 1, 1, now);
    Offer(*peer, again);
    EXPECT_EQ(Counts(), "1 0 0");
    EXPECT_TRUE(governance.HaveVoteForHash(again.GetHash()));
}

TEST_F(GovernanceTally, OnlyTheVoteThatCountsIsPassedOn)
{
    const auto sender = node.Connect(), peer = node.Connect();
    for (int time = 1; time <= 5; ++time) Offer(*sender, SignedVote(mns[0], object, 1, 1, time));
    const CGovernanceVote last = SignedVote(mns[0], object, 1, 1, 6);
    Offer(*sender, last);
    EXPECT_TRUE(Announced(*peer, MSG_GOVERNANCE_OBJECT_VOTE).empty());
    governance.RelayVotes(node.connman);
    EXPECT_EQ(Announced(*peer, MSG_GOVERNANCE_OBJECT_VOTE), std::set{last.GetHash()});
    governance.RelayVotes(node.connman);
    EXPECT_TRUE(Announced(*peer, MSG_GOVERNANCE_OBJECT_VOTE).empty());

    // The owner of this node may close it at once.
    const CGovernanceVote own = SignedVote(mns[1], object);
    ASSERT_EQ(Cast(own), "");
    EXPECT_EQ(Announced(*peer, MSG_GOVERNANCE_OBJECT_VOTE), std::set{own.GetHash()});
}

TEST_F(GovernanceTally, WhatIsSaidEarlyIsAnnouncedOnceSomebodyHears)
{
    SetSyncStage(MASTERNODE_SYNC_GOVERNANCE);
    const CGovernanceVote vote = SignedVote(mns[0], object);
    ASSERT_EQ(Cast(vote), "");
    const auto peer = node.Connect();
    const auto announcedVotes = [&] {
        governance.RelayVotes(node.connman);
        return Announced(*peer, MSG_GOVERNANCE_OBJECT_VOTE);
    };
    EXPECT_EQ(announcedVotes().size(), 0u);
    SetSyncStage(MASTERNODE_SYNC_FINISHED);
    EXPECT_EQ(announcedVotes(), std::set{vote.GetHash()});
    MineAndTell(0);
    EXPECT_EQ(Announced(*peer, MSG_GOVERNANCE_OBJECT), std::set{object});
}

TEST_F(GovernanceTally, VotesWithANewKeyAreAskedForAgainOnceItIsKnown)
{
    const auto peer = node.Connect();
    EXPECT_TRUE(IsAsked(*peer));
    TestMasternode& mn = mns[1];
    mn.key.MakeNewKey(true);
    Offer(*peer, SignedVote(mn, object, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_NO));
    mn.key.MakeNewKey(true);
    const CGovernanceVote votes[] = {SignedVote(mn, object),
                                     SignedVote(mn, object, VOTE_SIGNAL_VALID)};
    for (const CGovernanceVote& vote : votes) Offer(*peer, vote);
    EXPECT_EQ(peer->Receive<CTxIn>("ubeg").prevout, mn.outpoint);
    EXPECT_FALSE(IsAsked(*peer));
    // They come too early once more when another masternode changes its key first.
    UseKey(mns[2], NewKey());
    EXPECT_TRUE(IsAsked(*peer));
    for (const CGovernanceVote& vote : votes) Offer(*peer, vote);

    UseKey(mn, mn.key);
    EXPECT_TRUE(IsAsked(*peer));
    EXPECT_FALSE(IsAsked(*peer));
    for (const CGovernanceVote& vote : votes) Offer(*peer, vote);
    EXPECT_EQ(Counts(), "1 0 0");
    EXPECT_EQ(Counts(VOTE_SIGNAL_VALID), "1 0 0");
}

TEST_F(GovernanceTally, OnlyTheNewestTenVotesOnASignalAreKept)
{
    ASSERT_EQ(Vote(0, VOTE_SIGNAL_VALID, VOTE_OUTCOME_YES, 1), "");
    for (int time = 1; time <= 12; ++time) ASSERT_EQ(Vote(0, VOTE_SIGNAL_FUNDING, 1, time), "");
    EXPECT_EQ(Stored(object).GetVoteFile().GetVoteCount(), 11);
    EXPECT_EQ(governance.GetVoteCount(), 11);
    EXPECT_FALSE(governance.HaveVoteForHash(SignedVote(mns[0], object, 1, 1, 2).GetHash()));
    EXPECT_TRUE(governance.HaveVoteForHash(SignedVote(mns[0], object, 1, 1, 3).GetHash()));
}

TEST_F(GovernanceTally, TheFlagsFollowTheShareOfEnabledMasternodes)
{
    while (mns.size() < 20) mns.Add();  // two votes for a flag, thirteen to delete
    const auto flags = [&] {
        governance.UpdateCachesAndClean();
        const CGovernanceObject stored = Stored(object);
        return std::string(stored.IsSetCachedFunding() ? "F" : "") +
               (stored.IsSetCachedValid() ? "V" : "") + (stored.IsSetCachedDelete() ? "D" : "") +
               (stored.IsSetCachedEndorsed() ? "E" : "");
    };
    for (const char* expected : {"V", "FE"}) {
        const int voter = expected[0] == 'V' ? 0 : 1;
        Vote(voter, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_YES);
        Vote(voter, VOTE_SIGNAL_ENDORSED, VOTE_OUTCOME_YES);
        Vote(voter, VOTE_SIGNAL_VALID, VOTE_OUTCOME_NO);
        EXPECT_EQ(flags(), expected);
    }
    Vote(2, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_NO);
    for (int voter = 0; voter < 12; ++voter) Vote(voter, VOTE_SIGNAL_DELETE, VOTE_OUTCOME_YES);
    EXPECT_EQ(flags(), "E");
    Vote(12, VOTE_SIGNAL_DELETE, VOTE_OUTCOME_YES);
    EXPECT_EQ(flags(), "DE");
    // While it is not erased, the deletion follows votes and masternodes as well.
    mns.Add();
    mns.Add();
    EXPECT_EQ(flags(), "E");
    Vote(13, VOTE_SIGNAL_DELETE, VOTE_OUTCOME_YES);
    EXPECT_EQ(flags(), "DE");
    EXPECT_EQ(Stored(object).GetDeletionTime(), GetAdjustedTime());
    EXPECT_EQ(Vote(12, VOTE_SIGNAL_DELETE, VOTE_OUTCOME_NO), "");
    EXPECT_EQ(flags(), "E");
}

TEST_F(GovernanceTally, TheVotesOfAMasternodeLeaveWithIt)
{
    Vote(0, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_YES);
    Vote(1, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_NO);
    Vote(1, VOTE_SIGNAL_VALID, VOTE_OUTCOME_NO);
    mns.Spend(mns[1]);
    mnodeman.CheckAndRemove(node.connman);
    EXPECT_EQ(Counts(), "1 0 0");
    EXPECT_EQ(governance.GetVoteCount(), 1);
    EXPECT_TRUE(Stored(object).IsSetCachedFunding());
}

TEST_F(GovernanceTally, AVoteCountsAgainWhenTheBlockThatSpentTheCollateralIsReplaced)
{
    ASSERT_EQ(Vote(1, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_YES), "");
    const CBlockIndex* left = chain.MineOn(chainActive.Tip()->pprev, 1);
    mns[1].Edit([&](auto& entry) { entry.collateralConfBlockHash = left->GetBlockHash(); });
    const auto check = [&] {
        Pass(10);
        mnodeman.CheckAndRemove(node.connman);
        governance.UpdateCachesAndClean();
    };
    mns.Spend(mns[1]);
    check();
    EXPECT_EQ(Counts(), "0 0 0");
    mns.SetCollateral(mns[1], mns.Collateral(mns[1]));
    check();
    EXPECT_EQ(Counts(), "1 0 0");
}

TEST_F(GovernanceTally, TheVoteOfAnUnlistedMasternodeIsAskedForAgainOnceItIsListed)
{
    const auto peer = node.Connect();
    EXPECT_TRUE(IsAsked(*peer));
    const TestMasternode& late = mns.Make();
    const CGovernanceVote vote = SignedVote(late, object);
    EXPECT_THAT(Cast(vote), HasSubstr("Masternode index not found"));
    EXPECT_FALSE(IsAsked(*peer));

    ASSERT_TRUE(mns.Announce(late.Broadcast()));
    mnodeman.NotifyMasternodeUpdates(node.connman);
    EXPECT_TRUE(IsAsked(*peer));
    EXPECT_EQ(Cast(vote), "");
    EXPECT_EQ(Counts(), "1 0 0");
}

}  // namespace
