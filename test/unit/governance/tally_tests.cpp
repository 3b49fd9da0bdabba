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

TEST_F(GovernanceTally, AVoteWithANewKeyCountsOnceTheKeyIsKnown)
{
    TestMasternode& mn = mns[1];
    mn.key.MakeNewKey(true);
    const auto peer = node.Connect();
    const CGovernanceVote parked = SignedVote(mn, object);
    const CGovernanceVote repeated = SignedVote(mn, StoreTrigger());
    Offer(*peer, parked);
    Offer(*peer, repeated);
    EXPECT_EQ(peer->Receive<CTxIn>("ubeg").prevout, mn.outpoint);
    EXPECT_EQ(Counts(), "0 0 0");

    Pass(300);
    ASSERT_TRUE(mns.Announce(mn.Broadcast()));
    Offer(*peer, repeated);
    EXPECT_TRUE(governance.HaveVoteForHash(repeated.GetHash()));
    mnodeman.NotifyMasternodeUpdates(node.connman);
    EXPECT_EQ(Counts(), "1 0 0");
    EXPECT_EQ(node.ScoreOf(*peer), 0);
}

TEST_F(GovernanceTally, AForgedVoteDoesNotTakeThePlaceOfThoseWithANewKey)
{
    const auto peer = node.Connect();
    const auto isAsked = [&] {
        RequestGovernanceObjectVotes(node.connman.CopyNodeVector(), node.connman);
        peer->Sync();
        return peer->TryReceive("govsync").has_value();
    };
    EXPECT_TRUE(isAsked());
    TestMasternode& mn = mns[1];
    mn.key.MakeNewKey(true);
    Offer(*peer, SignedVote(mn, object, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_NO));
    mn.key.MakeNewKey(true);
    const CGovernanceVote votes[] = {SignedVote(mn, object),
                                     SignedVote(mn, object, VOTE_SIGNAL_VALID)};
    for (const CGovernanceVote& vote : votes) Offer(*peer, vote);
    EXPECT_FALSE(isAsked());

    Pass(300);
    ASSERT_TRUE(mns.Announce(mn.Broadcast()));
    mnodeman.NotifyMasternodeUpdates(node.connman);
    EXPECT_TRUE(isAsked());
    EXPECT_FALSE(isAsked());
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

TEST_F(GovernanceTally, AVoteWaitsForItsMasternodeAndIsThenServed)
{
    const TestMasternode& late = mns.Make();
    const CGovernanceVote vote = SignedVote(late, object);
    EXPECT_THAT(Cast(vote), HasSubstr("Masternode index not found"));
    GovernanceMasternodesAdded(node.connman);
    EXPECT_EQ(Stored(object).GetOrphanVoteCount(), 1u);

    ASSERT_TRUE(mns.Announce(late.Broadcast()));
    mnodeman.NotifyMasternodeUpdates(node.connman);
    EXPECT_EQ(Counts(), "1 0 0");
    EXPECT_TRUE(governance.HaveVoteForHash(vote.GetHash()));
    EXPECT_EQ(Stored(object).GetOrphanVoteCount(), 0u);
}

TEST_F(GovernanceTally, VotesOfInventedMasternodesAreBoundedAndExpire)
{
    auto wire = OverTheWire<WireVote>(SignedVote(mns[0], object));
    for (wire.vin.prevout.n = 100; wire.vin.prevout.n < 1200; ++wire.vin.prevout.n) {
        Cast(OverTheWire<CGovernanceVote>(wire));
    }
    Pass(600);
    governance.DoMaintenance(node.connman);
    EXPECT_EQ(Stored(object).GetOrphanVoteCount(), 1000u);
    Pass(1);
    governance.DoMaintenance(node.connman);
    EXPECT_EQ(Stored(object).GetOrphanVoteCount(), 0u);
}

}  // namespace
