/*
 * Drives the synchronisation of sporks, masternode list, payment votes and governance through its
 * stages against a listening peer. The tests connect a node, move the mocked clock with Step, and
 * check which commands went out and which stage was reached. What a peer has been asked is marked
 * in the global netfulfilledman, so the marks outlast a Reset of the synchronisation. The
 * destructor empties the global stores for the next test.
 */
#include "masternode/sync.h"

#include "consensus/chainparams.h"
#include "masternode/list.h"
#include "masternode/votes.h"
#include "messages/netfulfilled.h"
#include "support/governance.h"
#include "support/testpeer.h"
#include "util/strencodings.h"
#include "util/time.h"

#include <map>

namespace
{
// A synchronisation with one peer. No thread runs: the test makes every step and moves the clock.
class SyncStepsTest : public testing::Test
{
protected:
    SyncStepsTest()
    {
        SelectParams("test");
        SetMockTime(1700000000);
        sync.Reset();
        sync.SwitchToNextStage(&connman);
    }
    ~SyncStepsTest() override
    {
        SetMockTime(0);
        netfulfilledman.Clear();
        mnodeman.Clear();
        mnpayments.Clear();
    }

    void Connect(int version = PROTOCOL_VERSION) { ConnectTo(listener, version); }
    // There is no handshake: the version and the connected flag are set by hand, since they decide
    // whether and for what the peer is asked.
    void ConnectTo(TestListener& there, int version = PROTOCOL_VERSION)
    {
        node = connman.ConnectNode(CAddress(there.address, NODE_NETWORK));
        peer = there.Accept();
        node->nVersion = version;
        node->SetSendVersion(version);
        node->fSuccessfullyConnected = true;
    }

    // Lets time pass, then makes the six calls of which one acts. Gives the commands that it sent.
    std::string Step(int seconds = 6)
    {
        SetMockTime(GetTime() + seconds);
        for (int call = 0; call < 6; ++call) sync.ProcessTick(connman);
        std::string commands;
        if (!node) return commands;
        // The map holds total bytes per command for this node, so a changed total means that the
        // command was sent in this step. Names come in alphabetical order, not in the order of
        // sending, and a command sent twice appears once.
        for (const auto& [command, bytes] : node->mapSendBytesPerMsgCmd) {
            if (std::exchange(sent[command], bytes) != bytes) commands += command + " ";
        }
        return commands;
    }

    TemporaryDataDir datadir;
    TestListener listener;
    CConnman connman;
    CNodeRef node;
    std::unique_ptr<TestPeer> peer;
    std::map<std::string, uint64_t> sent;
    CMasternodeSync sync;
};

TEST_F(SyncStepsTest, EachStageAsksOnceAndEndsThirtySecondsAfterItsLastData)
{
    Connect();
    // A stage ends after more than 30 seconds: at 30 it still waits, at 31 it moves on.
    EXPECT_EQ(Step(30), "getsporks ");
    EXPECT_EQ(sync.GetStage(), MASTERNODE_SYNC_WAITING);
    EXPECT_EQ(Step(1), "ubeg ");
    // The marks are cleared when the chain counts as synchronised.
    EXPECT_EQ(Step(20), "getsporks ");
    // Data at second 51 restart the count, so the list stage is still open at 81 and over at 82.
    sync.BumpStageTime("an entry");
    Step(30);
    EXPECT_EQ(sync.GetStage(), MASTERNODE_SYNC_LIST);
    Step(1);
    EXPECT_EQ(sync.GetStage(), MASTERNODE_SYNC_MNW);
    EXPECT_EQ(Step(), "mnget ");
    EXPECT_EQ(peer->Receive<int32_t>("mnget"), 5000);
    Step(30);
    EXPECT_EQ(Step(), "govsync ");
    EXPECT_EQ(HexStr(peer->Receive("govsync")), std::string(2 * 42, '0'));
    Step(30);
    EXPECT_TRUE(sync.IsSynced());

    // Where the stages begin anew without a switch, the peer has given all that it gives.
    sync.Reset();
    EXPECT_EQ(Step(), "");
    EXPECT_FALSE(node->fDisconnect) << "there is no other";
    const TestListener other;
    const CNodeRef before = std::move(node);
    node = connman.ConnectNode(CAddress(other.address, NODE_NETWORK));
    node->nVersion = PROTOCOL_VERSION;
    node->SetSendVersion(PROTOCOL_VERSION);
    node->fSuccessfullyConnected = true;
    Step();
    EXPECT_TRUE(before->fDisconnect);
    EXPECT_FALSE(node->fDisconnect);
}

TEST_F(SyncStepsTest, AFullWindowOfVotesEndsTheirStageOnceTwoPeersWereAsked)
{
    CMasternodePaymentVote vote;
    vote.vchSig = {1};
    std::map<uint256, CMasternodePaymentVote> votes;
    // The 40001 votes and 5001 heights are loaded in serialised form, which spares adding them one
    // by one. Votes must precede tallies in the stream, as mnpayments reads them in that order.
    for (int i = 0; i <= 40000; ++i) votes[uint256S(std::to_string(i))] = vote;
    std::map<int, CMasternodeBlockPayees> tallies;
    for (int height = 0; height <= 5000; ++height) tallies[height];
    CDataStream body(SER_DISK, 0);
    body << votes << tallies;
    body >> mnpayments;

    while (!sync.IsMasternodeListSynced()) sync.SwitchToNextStage(&connman);
    Connect();
    Step();
    Step();
    EXPECT_EQ(sync.GetStage(), MASTERNODE_SYNC_MNW);
    // Now it counts as another peer.
    netfulfilledman.Clear();
    // The four steps take 24 seconds together, so the votes end the stage and not the 30 second
    // limit.
    Step();
    Step();
    EXPECT_EQ(sync.GetStage(), MASTERNODE_SYNC_GOVERNANCE);
}

TEST_F(SyncStepsTest, TheGovernanceStageEndsOnceVotesOnlyTrickleIn)
{
    const ScopedGovernance scope;
    TestMasternode mn;
    mn.key.MakeNewKey(true);
    // The voters share one key but differ in outpoint, so each call lists a masternode that has
    // not voted yet.
    const auto listAnother = [&]() -> const TestMasternode& {
        ++mn.outpoint.n;
        CMasternode entry;
        entry.vin = CTxIn(mn.outpoint);
        entry.pubKeyMasternode = mn.PubKey();
        mnodeman.Add(entry);
        return mn;
    };
    const CGovernanceObject object = SignedObject(listAnother(), WatchdogData());
    ASSERT_TRUE(governance.AddGovernanceObject(object, connman));
    const auto stepAfterVotes = [&](int count) {
        CGovernanceException refusal;
        while (count-- > 0) {
            const CGovernanceVote vote = SignedVote(listAnother(), object.GetHash());
            EXPECT_TRUE(governance.ProcessVote(nullptr, vote, refusal, connman));
        }
        // Fresh data every 20 seconds keep the 30 second limit from ending the stage. The number
        // of votes in a step decides instead: six hold it open, five let it end.
        sync.BumpStageTime("a vote");
        return Step(20);
    };

    while (!sync.IsWinnersListSynced()) sync.SwitchToNextStage(&connman);
    Connect();
    EXPECT_EQ(Step(), "getsporks govsync ");
    EXPECT_EQ(stepAfterVotes(0), "govsync ");
    for (int step = 0; step < 4; ++step) stepAfterVotes(6);
    EXPECT_FALSE(sync.IsSynced());
    stepAfterVotes(5);
    EXPECT_TRUE(sync.IsSynced());
}

TEST_F(SyncStepsTest, WithoutAPeerToAskNothingTimesOut)
{
    Step(1000);
    Connect();
    node->fSuccessfullyConnected = false;
    EXPECT_EQ(Step(1000), "");
    node->fSuccessfullyConnected = true;
    node->fMasternode = true;
    EXPECT_EQ(Step(1000), "");
    node->fMasternode = false;
    EXPECT_EQ(sync.GetStage(), MASTERNODE_SYNC_WAITING);
    // Far more than 30 seconds have passed, so with a peer to ask at last, one step requests the
    // sporks and moves on to the list.
    EXPECT_EQ(Step(), "getsporks ubeg ");
}

TEST_F(SyncStepsTest, WithOutdatedPeersAloneItFailsAndTriesAgainAfterAMinute)
{
    Connect(70205);
    // Second 31 ends the waiting stage. This version is not asked for the list, so that stage
    // fails 31 seconds later.
    EXPECT_EQ(Step(31), "getsporks ");
    Step(31);
    ASSERT_TRUE(sync.IsFailed());
    EXPECT_THROW(sync.SwitchToNextStage(&connman), std::runtime_error);
    Step(60);
    EXPECT_TRUE(sync.IsFailed());
    Step(1);
    EXPECT_EQ(sync.GetStage(), MASTERNODE_SYNC_WAITING);
    EXPECT_EQ(Step(), "getsporks ");

    // It finishes without governance.
    while (!sync.IsWinnersListSynced()) sync.SwitchToNextStage(&connman);
    EXPECT_EQ(Step(), "getsporks ");
    Step(31);
    EXPECT_TRUE(sync.IsSynced());
}

TEST_F(SyncStepsTest, WhoeverConnectsLaterIsAskedForWhatWasMissed)
{
    while (!sync.IsSynced()) sync.SwitchToNextStage(&connman);
    Connect();
    for (const char* commands : {"getsporks ", "ubeg ", "mnget ", "govsync ", "", ""}) {
        EXPECT_EQ(Step(), commands);
    }
    // An older peer charges for the long lists when they are asked for again too soon.
    node->fDisconnect = true;
    // The new node counts its bytes from zero. An old total left here would equal the new one for
    // getsporks and hide the command.
    sent.clear();
    TestListener again;
    ConnectTo(again);
    EXPECT_EQ(Step(), "getsporks ");
    EXPECT_EQ(Step(300), "");
    EXPECT_EQ(Step(60), "ubeg ");
}

TEST_F(SyncStepsTest, AfterAnHourOfSleepItBeginsAnew)
{
    while (!sync.IsSynced()) sync.SwitchToNextStage(&connman);
    Step();
    // The gap between two steps matters: 3600 seconds are tolerated, 3601 are not.
    Step(3600);
    EXPECT_TRUE(sync.IsSynced());
    Step(3601);
    EXPECT_EQ(sync.GetStage(), MASTERNODE_SYNC_WAITING);
}

TEST_F(SyncStepsTest, TheRegressionTestNetworkIsReadyForWhatItAsks)
{
    SelectParams("regtest");
    Connect();
    // Seven steps take 42 seconds, too few for a 30 second wait in each stage, so here the steps
    // themselves move it on. Each row has the commands of a step and the stage after it.
    const std::pair<const char*, int> steps[] = {
        {"getsporks ", MASTERNODE_SYNC_WAITING},
        {"getsporks ", MASTERNODE_SYNC_WAITING},
        {"getsporks ", MASTERNODE_SYNC_WAITING},
        {"ubeg ", MASTERNODE_SYNC_LIST},
        {"govsync mnget ", MASTERNODE_SYNC_GOVERNANCE},
        {"govsync mnget ", MASTERNODE_SYNC_GOVERNANCE},
        {"", MASTERNODE_SYNC_FINISHED},
    };
    for (const auto& [commands, stage] : steps) {
        EXPECT_EQ(Step(), commands);
        EXPECT_EQ(sync.GetStage(), stage);
    }
}
}  // namespace
