// The synchronisation's work with the peers: whom it asks for what, and when a stage is over.
#include "chain/chain.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "masternode/governancehooks.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "masternode/sync.h"
#include "masternode/votes.h"
#include "messages/extensions.h"
#include "messages/netfulfilled.h"
#include "util/log.h"
#include "util/time.h"
#include "util/ui_interface.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace
{
constexpr int CALLS_PER_STEP = 6;
// A stage is over when nothing has come for so long.
constexpr int64_t TIMEOUT_SECONDS = 30;
constexpr int64_t RETRY_SECONDS = 60;
// So long without a step, the machine must have slept.
constexpr int64_t SLEEP_SECONDS = 3600;
constexpr int MIN_GOVERNANCE_VERSION = 70206;

// What an address has been asked for.
constexpr const char* SPORK_MARK = "spork-sync";
constexpr const char* FULL_MARK = "full-sync";

// The stages at which peers are asked, from LIST on.
struct Download {
    const char* mark;
    const char* logCategory;
};
constexpr Download DOWNLOADS[] = {
    {"masternode-list-sync", "masternode"},
    {"masternode-payment-sync", "mnpayments"},
    {"governance-sync", "gobject"},
};

// True the first time, and again when the peer has forgotten the last one: older peers charge for
// what comes sooner.
bool Mark(const CNode* node, const char* mark)
{
    constexpr int64_t MARGIN_SECONDS = 60;
    if (netfulfilledman.HasFulfilledRequest(node->addr, mark)) return false;
    netfulfilledman.AddFulfilledRequest(node->addr, mark, MARGIN_SECONDS);
    return true;
}

// Up to there all blocks are here, though some may wait for the masternode list.
int GetStoredHeight()
{
    LOCK(cs_main);
    const CBlockIndex* best = pindexBestHeader;
    return best && best->nChainTx != 0 ? best->nHeight : chainActive.Height();
}

bool IsSource(const CNode* node)
{
    // A peer that has not told its version would be marked as asked and never be asked.
    if (!CConnman::NodeFullyConnected(node)) return false;
    // Those connections are short-lived, and on a masternode they may be the inbound ones too.
    return !node->fMasternode && !(fMasterNode && node->fInbound);
}

bool IsLastSource(const CNode* node, const CConnman& connman)
{
    return std::ranges::none_of(connman.CopyNodeVector(), [node](const CNodeRef& other) {
        return other.get() != node && !other->fDisconnect && IsSource(other.get());
    });
}

void AskForSporks(CNode* node, CConnman& connman)
{
    connman.PushMessageWithVersionAndFlag(node, INIT_PROTO_VERSION, 0, NetMsgType::GETSPORKS);
}

void AskForVotes(CNode* node, int32_t blocks, CConnman& connman)
{
    connman.PushMessageWithVersionAndFlag(node, 0, 0, NetMsgType::MASTERNODEPAYMENTSYNC, blocks);
}
}  // namespace

void RegisterSyncHandlers()
{
    RegisterMessageHandler(
        PeerService::MASTERNODE_SYNC, {NetMsgType::SYNCSTATUSCOUNT},
        [](CNode* from, const std::string& command, CDataStream& payload, CConnman&) {
            masternodeSync.ProcessMessage(from, command, payload);
        });
}

void CMasternodeSync::ProcessMessage(CNode* from, const std::string& command, CDataStream& payload)
{
    if (command != NetMsgType::SYNCSTATUSCOUNT || IsSynced() || IsFailed()) return;
    int32_t item, count;
    payload >> item >> count;
    LogPrintMessage("SYNCSTATUSCOUNT -- got inventory count: nItemID=%d  nCount=%d  peer=%d\n",
                    item, count, from->id);
}

void CMasternodeSync::SendGovernanceSyncRequest(CNode* node, CConnman& connman) const
{
    // No hash asks for all objects, which come without their votes whatever the filter holds.
    if (node->nVersion >= MIN_GOVERNANCE_VERSION) {
        connman.PushMessageWithVersionAndFlag(node, 0, 0, NetMsgType::MNGOVERNANCESYNC, uint256(),
                                              CBloomFilter());
    } else {
        connman.PushMessageWithVersionAndFlag(node, 0, 0, NetMsgType::MNGOVERNANCESYNC, uint256());
    }
}

void CMasternodeSync::ClearFulfilledRequests(const CConnman& connman)
{
    for (const CNodeRef& node : connman.CopyNodeVector()) {
        netfulfilledman.RemoveFulfilledRequest(node->addr, SPORK_MARK);
        netfulfilledman.RemoveFulfilledRequest(node->addr, FULL_MARK);
        for (const Download& download : DOWNLOADS) {
            netfulfilledman.RemoveFulfilledRequest(node->addr, download.mark);
        }
    }
}

void CMasternodeSync::AnnounceFinish(CConnman* connman)
{
    uiInterface.NotifyAdditionalDataSyncProgressChanged(1.0);
    if (connman) {
        activeMasternode.ManageState(*connman);
        for (const CNodeRef& node : connman->CopyNodeVector()) {
            netfulfilledman.AddFulfilledRequest(node->addr, FULL_MARK);
        }
    }
    LogPrintMessage("CMasternodeSync::SwitchToNextAsset -- Sync has finished\n");
}

void CMasternodeSync::ProcessTick(CConnman& connman)
{
    if (nTick++ % CALLS_PER_STEP != 0) return;

    const int64_t now = GetSteadyTime();
    const int64_t lastTick = std::exchange(nTimeLastTick, now);
    if (lastTick != 0 && now - lastTick > SLEEP_SECONDS) {
        LogPrintMessage(
            "CMasternodeSync::HasSyncFailures -- WARNING: no actions for too long, restarting "
            "sync...\n");
        return Restart(connman);
    }
    if (IsSynced()) {
        const std::vector<CNodeRef> peers = connman.CopyNodeVector();
        CatchUp(peers, connman);
        RequestGovernanceObjectVotes(peers, connman);
        return;
    }
    if (IsFailed()) {
        if (now <= nTimeFailed + RETRY_SECONDS) return;
        LogPrintMessage(
            "CMasternodeSync::HasSyncFailures -- WARNING: failed to sync, trying again...\n");
        return Restart(connman);
    }

    ReportProgress();
    for (const CNodeRef& node : connman.CopyNodeVector()) {
        if (!IsSource(node.get())) continue;
        if (IsRegressionTestNetwork()) {
            // Its list would be refused for collaterals that this node's chain lacks so far.
            if (GetAttempt() == 0 && node->nStartingHeight > GetStoredHeight()) continue;
            return QuickStep(node.get(), connman);
        }
        if (StepWithPeer(node.get(), connman) == Walk::STOP) return;
    }
}

// Records are announced once, when they are new. So each new peer is asked for the records that
// this node may have missed, one kind with each step.
void CMasternodeSync::CatchUp(const std::vector<CNodeRef>& peers, CConnman& connman)
{
    const bool fHasChosen = std::ranges::any_of(
        peers, [](const CNodeRef& node) { return IsSource(node.get()) && !node->fInbound; });
    std::map<NodeId, int> askedBefore = std::exchange(askedSinceConnected, {});
    for (const CNodeRef& node : peers) {
        if (!IsSource(node.get()) || (fHasChosen && node->fInbound)) continue;
        int& nAsked = askedSinceConnected[node->id] = askedBefore[node->id];
        if (nAsked == 0) {
            AskForSporks(node.get(), connman);
            mnpayments.RequestLowDataPaymentBlocks(node.get(), connman);
        } else if (nAsked <= std::ssize(DOWNLOADS) &&
                   Mark(node.get(), DOWNLOADS[nAsked - 1].mark)) {
            AskFor(MASTERNODE_SYNC_LIST + nAsked - 1, node.get(), connman);
        } else {
            continue;
        }
        ++nAsked;
    }
}

void CMasternodeSync::Restart(CConnman& connman)
{
    Reset();
    SwitchFrom(MASTERNODE_SYNC_INITIAL, &connman);
}

std::string CMasternodeSync::LogPrefix() const
{
    return tinyformat::format(
        "CMasternodeSync::ProcessTick -- nTick %d nRequestedMasternodeAssets %d", nTick,
        GetStage());
}

void CMasternodeSync::ReportProgress() const
{
    // Four stages, each with eight peers to ask.
    const double progress = (GetAttempt() + (GetStage() - 1) * 8) / 32.0;
    LogPrintMessage("%s nRequestedMasternodeAttempt %d nSyncProgress %f\n", LogPrefix(),
                    GetAttempt(), progress);
    uiInterface.NotifyAdditionalDataSyncProgressChanged(progress);
}

// On the regression-test network one peer is asked for everything, and nothing is waited for.
void CMasternodeSync::QuickStep(CNode* node, CConnman& connman)
{
    int attempt;
    {
        LOCK(csStage);
        attempt = nAttempt++;
        // The answers are dropped below the stage at which they are expected.
        const int stage = attempt < 3    ? MASTERNODE_SYNC_INITIAL
                          : attempt == 3 ? MASTERNODE_SYNC_LIST
                          : attempt < 6  ? MASTERNODE_SYNC_GOVERNANCE
                                         : MASTERNODE_SYNC_FINISHED;
        nStage = std::max(nStage.load(), stage);
    }
    if (attempt < 3) {
        AskForSporks(node, connman);
    } else if (attempt == 3) {
        Mark(node, DOWNLOADS[0].mark);
        mnodeman.UbegUpdate(node, connman);
    } else if (attempt < 6) {
        Mark(node, DOWNLOADS[1].mark);
        Mark(node, DOWNLOADS[2].mark);
        AskForVotes(node, mnodeman.CountMasternodes(), connman);
        SendGovernanceSyncRequest(node, connman);
    } else {
        uiInterface.NotifyAdditionalDataSyncProgressChanged(1.0);
    }
}

CMasternodeSync::Walk CMasternodeSync::StepWithPeer(CNode* node, CConnman& connman)
{
    // It would charge us for asking again; its slot is better given to another.
    if (netfulfilledman.HasFulfilledRequest(node->addr, FULL_MARK) &&
        !IsLastSource(node, connman)) {
        node->fDisconnect = true;
        LogPrintMessage(
            "CMasternodeSync::ProcessTick -- disconnecting from recently synced peer %d\n",
            node->id);
        return Walk::NEXT_PEER;
    }
    if (Mark(node, SPORK_MARK)) {
        AskForSporks(node, connman);
        LogPrintMessage("%s -- requesting sporks from peer %d\n", LogPrefix(), node->id);
    }
    if (GetSteadyTime() - nTimeLastBumped > TIMEOUT_SECONDS) {
        SwitchFrom(MASTERNODE_SYNC_WAITING, &connman);
    }
    const int stage = nStage;
    if (stage < MASTERNODE_SYNC_LIST || stage > MASTERNODE_SYNC_GOVERNANCE) return Walk::NEXT_PEER;
    return DownloadStep(stage, node, connman);
}

CMasternodeSync::Walk CMasternodeSync::DownloadStep(int stage, CNode* node, CConnman& connman)
{
    const Download& download = DOWNLOADS[stage - MASTERNODE_SYNC_LIST];
    const bool governance = stage == MASTERNODE_SYNC_GOVERNANCE;
    const int64_t now = GetSteadyTime();
    const int64_t lastBumped = nTimeLastBumped;
    LogPrintCategory(download.logCategory, "%s nTimeLastBumped %lld now %lld diff %lld\n",
                     LogPrefix(), lastBumped, now, now - lastBumped);
    if (now - lastBumped > TIMEOUT_SECONDS) {
        TimeOut(stage, connman);
        return Walk::STOP;
    }
    if (stage == MASTERNODE_SYNC_MNW && nAttempt > 1 && mnpayments.IsEnoughData()) {
        LogPrintMessage("%s -- found enough data\n", LogPrefix());
        SwitchFrom(stage, &connman);
        return Walk::STOP;
    }

    if (!Mark(node, download.mark)) {
        if (!governance || RequestGovernanceObjectVotes(node, connman) != 0 ||
            !HaveGovernanceVotesStopped()) {
            return Walk::NEXT_PEER;
        }
        LogPrintMessage("%s -- asked for all objects, nothing to do\n", LogPrefix());
        SwitchFrom(stage, &connman);
        return Walk::STOP;
    }
    const int minVersion =
        governance ? MIN_GOVERNANCE_VERSION : mnpayments.GetMinMasternodePaymentsProto();
    if (node->nVersion < minVersion) return Walk::NEXT_PEER;

    ++nAttempt;
    AskFor(stage, node, connman);
    return Walk::STOP;
}

void CMasternodeSync::AskFor(int stage, CNode* node, CConnman& connman) const
{
    if (stage == MASTERNODE_SYNC_LIST) {
        mnodeman.UbegUpdate(node, connman);
    } else if (stage == MASTERNODE_SYNC_MNW) {
        AskForVotes(node, mnpayments.GetStorageLimit(), connman);
        mnpayments.RequestLowDataPaymentBlocks(node, connman);
    } else {
        SendGovernanceSyncRequest(node, connman);
    }
}

void CMasternodeSync::TimeOut(int stage, CConnman& connman)
{
    LogPrintMessage("%s -- timeout\n", LogPrefix());
    if (nAttempt == 0) {
        // The node can do without governance data, but not without list and votes.
        const bool needed = stage != MASTERNODE_SYNC_GOVERNANCE;
        LogPrintMessage("CMasternodeSync::ProcessTick -- %s: failed to sync %s\n",
                        needed ? "ERROR" : "WARNING", GetStageName());
        if (needed) return MarkFailed(stage);
    }
    SwitchFrom(stage, &connman);
}

// Every object has been asked about: the stage is over once votes only trickle in.
bool CMasternodeSync::HaveGovernanceVotesStopped()
{
    if (nTimeAllObjectsAsked == 0) nTimeAllObjectsAsked = GetSteadyTime();
    if (nLastVoteTick == nTick) return false;

    const int votes = GetGovernanceVoteCount();
    const int trickle = std::max(static_cast<int>(nLastVoteCount * 0.0001), CALLS_PER_STEP);
    if (GetSteadyTime() - nTimeAllObjectsAsked > TIMEOUT_SECONDS &&
        votes - nLastVoteCount < trickle) {
        nTimeAllObjectsAsked = 0;
        return true;
    }
    nLastVoteTick = nTick;
    nLastVoteCount = votes;
    return false;
}
