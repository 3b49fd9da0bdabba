// How objects end, and what is kept while the node is down.
#include "fixture.h"
#include "util/arith_uint256.h"
#include "util/version.h"

#include <thread>

namespace
{

class GovernanceUpkeep : public GovernanceTest
{
protected:
    void VoteToDelete(const uint256& object)
    {
        for (int i : {0, 1}) ASSERT_EQ(Cast(SignedVote(mns[i], object, VOTE_SIGNAL_DELETE)), "");
        governance.UpdateCachesAndClean();
    }
    static void CleanAfter(int64_t seconds)
    {
        Pass(seconds);
        governance.UpdateCachesAndClean();
    }
    std::string Add(const CGovernanceObject& object)
    {
        return governance.AddGovernanceObject(object, node.connman).strError;
    }

    static std::string Save()
    {
        CDataStream stream(SER_DISK, CLIENT_VERSION);
        stream << governance;
        return {stream.begin(), stream.end()};
    }
    static void Load(const std::string& body)
    {
        CDataStream stream(body.data(), body.data() + body.size(), SER_DISK, CLIENT_VERSION);
        stream >> governance;
        governance.InitOnLoad();
    }
};

TEST_F(GovernanceUpkeep, ADeletedProposalIsErasedAfterTenMinutesAndNeverTakenAgain)
{
    const CTransaction fee = Pay({FeeOutput(Proposal().GetHash())});
    chain.Mine(6, {fee});
    const CGovernanceObject proposal = Proposal(fee.GetHash());
    VoteToDelete(Store(proposal));
    CleanAfter(599);
    EXPECT_TRUE(IsStored(proposal.GetHash()));
    CleanAfter(1);
    CleanAfter(1000000);
    Offer(*node.Connect(), proposal);
    EXPECT_EQ(Add(proposal), "Object was deleted");
    EXPECT_EQ(governance.ToString(),
              "Governance Objects: 0 (Proposals: 0, Triggers: 0, Watchdogs: 0/0, Other: 0; Erased: "
              "1), Votes: 0");
}

TEST_F(GovernanceUpkeep, AnErasedTriggerIsRememberedUntilItIsTooOldAnyway)
{
    VoteToDelete(StoreTrigger());
    VoteToDelete(Store(Trigger(mns[0], INT64_MAX)));
    CleanAfter(2 * 1500 + 600);
    EXPECT_THAT(governance.ToString(), HasSubstr("Erased: 2"));
    CleanAfter(1);
    EXPECT_THAT(governance.ToString(), HasSubstr("Erased: 1"));
}

TEST_F(GovernanceUpkeep, ATriggerExpires576BlocksAfterItsHeight)
{
    const uint256 old = StoreTrigger();
    const uint256 far = Store(SignedObject(mns[0], TriggerData(INT32_MAX, TestAddress(1), "1")));
    CBlockIndex tip;
    for (const int height : {1500 + 576, 1500 + 577}) {
        EXPECT_FALSE(Stored(old).IsSetExpired());
        tip.nHeight = height;
        governance.UpdatedBlockTip(&tip, node.connman);
        CleanAfter(0);
    }
    EXPECT_TRUE(Stored(old).IsSetExpired());
    CleanAfter(600);
    EXPECT_FALSE(IsStored(old));
    EXPECT_FALSE(Stored(far).IsSetExpired());
}

TEST_F(GovernanceUpkeep, OfTheWatchdogsOfAnHourTheHighestHashStays)
{
    const auto watchdog = [&](int signer, int64_t age = 0) {
        return SignedObject(mns[signer], WatchdogData(), GetAdjustedTime() - age);
    };
    std::vector ranked{watchdog(0), watchdog(1), watchdog(2)};
    std::ranges::sort(ranked, std::less(),
                      [](const auto& w) { return UintToArith256(w.GetHash()); });
    EXPECT_EQ(Add(watchdog(0, 7201)), "CreationTime is out of bounds");
    EXPECT_EQ(Add(ranked[1]), "");
    EXPECT_EQ(Add(ranked[2]), "");
    EXPECT_TRUE(Stored(ranked[1].GetHash()).IsSetExpired());
    EXPECT_EQ(Add(ranked[0]), "Watchdog not better than current");
    {
        const auto peer = node.Connect();
        Offer(*peer, ranked[0]);
        EXPECT_EQ(Announced(*peer, MSG_GOVERNANCE_OBJECT), std::set{ranked[2].GetHash()});
    }

    EXPECT_FALSE(mnodeman.IsWatchdogActive());
    EXPECT_EQ(Cast(SignedVote(mns[0], ranked[2].GetHash())), "");
    EXPECT_TRUE(mnodeman.IsWatchdogActive());

    // The last one stays however old it is.
    CleanAfter(600);
    CleanAfter(7200);
    EXPECT_FALSE(Stored(ranked[2].GetHash()).IsSetExpired());
    EXPECT_EQ(Add(watchdog(0, 3600)), "Watchdog not better than current");
    EXPECT_EQ(Add(watchdog(0, 3599)), "");
    CleanAfter(0);
    EXPECT_THAT(governance.ToString(), HasSubstr("Watchdogs: 2/1"));
}

TEST_F(GovernanceUpkeep, EverythingStoredComesBack)
{
    EXPECT_EQ(HexStr(Save()), "1d" + HexStr(std::string("CGovernanceManager-Version-12")) + "00" +
                                  "102700000000000000" + "40420f000000000000" + "0000" +
                                  std::string(2 * 40, '0') + "00");
    const uint256 trigger = StoreTrigger();
    Store(SignedObject(mns[1], WatchdogData()));
    for (int time : {1, 2}) Cast(SignedVote(mns[0], trigger, VOTE_SIGNAL_FUNDING, 3 - time, time));
    CGovernanceVote invalid = SignedVote(mns[1], trigger);
    invalid.Sign(mns[2].key, mns[2].PubKey());
    Cast(invalid);

    const std::string body = Save();
    ScopedGovernance::Renew();
    Load(body);
    EXPECT_EQ(Save(), body);
    EXPECT_EQ(governance.GetVoteCount(), 2);
    EXPECT_TRUE(IsSuperblockTriggered(1500));
    EXPECT_THAT(Cast(invalid), HasSubstr("Old invalid vote"));
    // The masternode may have got another key meanwhile.
    mns[0].Edit([&](CMasternode& entry) { entry.pubKeyMasternode = mns[1].PubKey(); });
    governance.UpdateCachesAndClean();
    EXPECT_FALSE(IsSuperblockTriggered(1500));

    std::string otherVersion = body.substr(0, body.size() / 2);
    otherVersion[29] = '1';
    Load(otherVersion);
    EXPECT_EQ(Save().size(), 92u);
    EXPECT_FALSE(IsSuperblockTriggered(1500));
}

TEST_F(GovernanceUpkeep, AFileWithAnImpossibleRecordIsMalformed)
{
    const uint256 trigger = StoreTrigger();
    const std::string body = Save();
    // From the end: the flag of the record, then the last buffer's flag, two indexes and five
    // times.
    const size_t ringEnd = body.size() - 6, slotCount = body.size() - 51;
    const size_t key = body.find(std::string(trigger.begin(), trigger.end()));
    for (const size_t position : {ringEnd, ringEnd - 1, slotCount, key}) {
        std::string damaged = body;
        damaged[position] ^= position == ringEnd - 1 ? 0x80 : 5;
        EXPECT_THROW(Load(damaged), std::ios_base::failure) << position;
    }
}

// For the thread sanitizer, and against a wrong order of locks.
TEST_F(GovernanceUpkeep, VotesBlocksUpkeepAndQuestionsRunTogether)
{
    const uint256 object = StoreTrigger();
    std::vector<CGovernanceVote> votes;
    for (int i = 0; i < 60; ++i) votes.push_back(SignedVote(mns[i % 3], object, 1, 1, i));
    const auto peer = node.Connect();
    std::atomic<bool> fDone = false;
    std::thread upkeep([&] {
        while (!fDone) {
            GovernanceMasternodesAdded(node.connman);
            DoGovernanceMaintenance(node.connman);
            RequestGovernanceObjectVotes(node.connman.CopyNodeVector(), node.connman);
            governance.GetCurrentVotes(object, COutPoint());
            IsSuperblockTriggered(1500);
            Save();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    });
    std::thread blocks([&] {
        for (int i = 0; i < 3; ++i) MineAndTell(1);
    });
    for (const CGovernanceVote& vote : votes) EXPECT_NO_THROW(Offer(*peer, vote));
    blocks.join();
    fDone = true;
    upkeep.join();
    EXPECT_EQ(Stored(object).GetYesCount(VOTE_SIGNAL_FUNDING), 3);
    EXPECT_EQ(governance.GetVoteCount(), 30);
}

}  // namespace
