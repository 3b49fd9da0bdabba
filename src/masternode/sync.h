#pragma once

#include "connections/node.h"
#include "util/sync.h"

#include <atomic>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

class CBlockIndex;
class CConnman;
class CDataStream;

enum MasternodeSyncStage : int {
    MASTERNODE_SYNC_FAILED = -1,
    MASTERNODE_SYNC_INITIAL = 0,
    MASTERNODE_SYNC_WAITING = 1,
    MASTERNODE_SYNC_LIST = 2,
    MASTERNODE_SYNC_MNW = 3,
    MASTERNODE_SYNC_GOVERNANCE = 4,
    MASTERNODE_SYNC_FINISHED = 999,
};

// The staged download of what a node needs beside the chain: sporks, the masternode list, payment
// votes and governance objects. Most of the system asks how far it is before it acts, by
// chain/synchooks.h. Any thread may, with any lock held, and so it may report progress.
class CMasternodeSync
{
public:
    CMasternodeSync() { Reset(); }

    bool IsBlockchainSynced() const { return nStage > MASTERNODE_SYNC_WAITING; }
    bool IsMasternodeListSynced() const { return nStage > MASTERNODE_SYNC_LIST; }
    bool IsWinnersListSynced() const { return nStage > MASTERNODE_SYNC_MNW; }
    bool IsSynced() const { return nStage == MASTERNODE_SYNC_FINISHED; }
    bool IsFailed() const { return nStage == MASTERNODE_SYNC_FAILED; }

    int GetStage() const { return nStage; }
    int GetAttempt() const { return nAttempt; }
    int64_t GetStageStartTime() const { return nTimeStageStart; }
    std::string GetStageName() const;
    // For the user.
    std::string GetSyncStatus() const;

    void Reset();
    // Throws when the synchronisation has failed: reset it first. The last stage ends with a pass
    // of the local masternode, so the caller holds no lock. Null stands for a node without peers.
    void SwitchToNextStage(CConnman* connman);
    // New data came in for the current stage.
    void BumpStageTime(const std::string& label);

    void AcceptedBlockHeader(const CBlockIndex* index);
    void NotifyHeaderTip(const CBlockIndex* index, bool initialDownload, CConnman* connman);
    void UpdatedBlockTip(const CBlockIndex* index, bool initialDownload, CConnman* connman);

    // One step, for the maintenance thread to call each second; every sixth acts.
    void ProcessTick(CConnman& connman);
    // "ssc": a peer says how many items it has offered.
    void ProcessMessage(CNode* from, const std::string& command, CDataStream& payload);
    void SendGovernanceSyncRequest(CNode* node, CConnman& connman) const;

private:
    // How the walk over the peers goes on after one of them.
    enum class Walk { NEXT_PEER, STOP };

    // sync.cpp. These do nothing when another thread has changed the stage meanwhile.
    void SwitchFrom(int stage, CConnman* connman);
    void MarkFailed(int stage);

    // syncsteps.cpp
    void ClearFulfilledRequests(const CConnman& connman);
    void AnnounceFinish(CConnman* connman);
    std::string LogPrefix() const;
    void Restart(CConnman& connman);
    void ReportProgress() const;
    Walk StepWithPeer(CNode* node, CConnman& connman);
    void QuickStep(CNode* node, CConnman& connman);
    Walk DownloadStep(int stage, CNode* node, CConnman& connman);
    void AskFor(int stage, CNode* node, CConnman& connman) const;
    void CatchUp(const std::vector<CNodeRef>& peers, CConnman& connman);
    void TimeOut(int stage, CConnman& connman);
    bool HaveGovernanceVotesStopped();

    // Held while the stage changes. Only the node list and leaves are locked under it.
    CCriticalSection csStage;
    std::atomic<int> nStage;
    std::atomic<int> nAttempt;
    std::atomic<int64_t> nTimeStageStart;
    std::atomic<int64_t> nTimeLastBumped;
    std::atomic<int64_t> nTimeFailed;

    // Of the thread that ticks; Reset leaves them alone.
    int64_t nTick = 0;
    int64_t nTimeLastTick = 0;
    int64_t nTimeAllObjectsAsked = 0;
    int64_t nLastVoteTick = 0;
    int nLastVoteCount = 0;
    std::map<NodeId, int> askedSinceConnected;  // how many kinds of records, since the stages ended
};

extern CMasternodeSync masternodeSync;

// Lets the synchronisation take part in the peer protocol.
void RegisterSyncHandlers();
