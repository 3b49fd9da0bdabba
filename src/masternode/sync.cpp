#include "masternode/sync.h"

#include "chain/chain.h"
#include "consensus/heights.h"
#include "util/log.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "validation/tip.h"

#include <stdexcept>

CMasternodeSync masternodeSync;

namespace
{

// The last tip seen outside the initial download was the best header known.
std::atomic<bool> fReachedBestHeader{false};
std::atomic<int> nResetCount{0};
std::atomic<int64_t> g_nMasternodeResetTime{GetSteadyTime()};

// A produced header costs nothing and may lie two hours ahead, with a block that never comes. So a
// produced tip that has not timed out is as good as the best header, and so is one of which the
// peers say that it is the last.
bool IsBestHeader(const CBlockIndex* index)
{
    LOCK(cs_main);
    return index == pindexBestHeader || DoPeersKnowNoMore() ||
           (index->nHeight + 1 >= g_nStartJPOSHeight &&
            GetTime() - index->GetBlockTime() < g_nMinerBlockTimeout);
}

// -1 without one.
int BestHeaderHeight()
{
    LOCK(cs_main);
    return pindexBestHeader ? pindexBestHeader->nHeight : -1;
}

}  // namespace

void CMasternodeSync::Reset()
{
    LOCK(csStage);
    nStage = MASTERNODE_SYNC_INITIAL;
    nAttempt = 0;
    nTimeStageStart = GetTime();
    nTimeLastBumped = GetSteadyTime();
    nTimeFailed = 0;
}

std::string CMasternodeSync::GetStageName() const
{
    switch (nStage) {
        case MASTERNODE_SYNC_FAILED:
            return "MASTERNODE_SYNC_FAILED";
        case MASTERNODE_SYNC_INITIAL:
            return "MASTERNODE_SYNC_INITIAL";
        case MASTERNODE_SYNC_WAITING:
            return "MASTERNODE_SYNC_WAITING";
        case MASTERNODE_SYNC_LIST:
            return "MASTERNODE_SYNC_LIST";
        case MASTERNODE_SYNC_MNW:
            return "MASTERNODE_SYNC_MNW";
        case MASTERNODE_SYNC_GOVERNANCE:
            return "MASTERNODE_SYNC_GOVERNANCE";
        case MASTERNODE_SYNC_FINISHED:
            return "MASTERNODE_SYNC_FINISHED";
        default:
            return "UNKNOWN";
    }
}

std::string CMasternodeSync::GetSyncStatus() const
{
    switch (nStage) {
        case MASTERNODE_SYNC_FAILED:
            return _("Synchronization failed");
        case MASTERNODE_SYNC_INITIAL:
            return _("Synchroning blockchain...");
        case MASTERNODE_SYNC_WAITING:
            return _("Synchronization pending...");
        case MASTERNODE_SYNC_LIST:
            return _("Synchronizing masternodes...");
        case MASTERNODE_SYNC_MNW:
            return _("Synchronizing masternode payments...");
        case MASTERNODE_SYNC_GOVERNANCE:
            return _("Synchronizing governance objects...");
        case MASTERNODE_SYNC_FINISHED:
            return _("Synchronization finished");
        default:
            return "";
    }
}

void CMasternodeSync::BumpStageTime(const std::string& label)
{
    if (IsSynced() || IsFailed()) return;
    nTimeLastBumped = GetSteadyTime();
    LogPrintCategory("mnsync", "CMasternodeSync::BumpAssetLastTime -- %s\n", label);
}

void CMasternodeSync::SwitchToNextStage(CConnman* connman)
{
    const int stage = nStage;
    if (stage == MASTERNODE_SYNC_FAILED) {
        throw std::runtime_error(
            "Can't switch to next asset from failed, should use Reset() first!");
    }
    SwitchFrom(stage, connman);
}

void CMasternodeSync::SwitchFrom(int stage, CConnman* connman)
{
    {
        LOCK(csStage);
        if (nStage != stage) return;
        if (stage <= MASTERNODE_SYNC_WAITING && connman) ClearFulfilledRequests(*connman);
        if (stage != MASTERNODE_SYNC_INITIAL && stage != MASTERNODE_SYNC_FINISHED) {
            LogPrintMessage("CMasternodeSync::SwitchToNextAsset -- Completed %s in %llds\n",
                            GetStageName(), GetTime() - nTimeStageStart);
        }
        // Before the stage, so that no step finds the new one timed out by the clock of the old.
        nAttempt = 0;
        nTimeStageStart = GetTime();
        BumpStageTime("CMasternodeSync::SwitchToNextAsset");
        if (stage < MASTERNODE_SYNC_GOVERNANCE) {
            nStage = stage + 1;
            LogPrintMessage("CMasternodeSync::SwitchToNextAsset -- Starting %s\n", GetStageName());
        } else {
            nStage = MASTERNODE_SYNC_FINISHED;
        }
    }
    if (stage == MASTERNODE_SYNC_GOVERNANCE) AnnounceFinish(connman);
}

void CMasternodeSync::MarkFailed(int stage)
{
    LOCK(csStage);
    if (nStage != stage) return;
    nTimeFailed = GetSteadyTime();
    nStage = MASTERNODE_SYNC_FAILED;
}

void CMasternodeSync::AcceptedBlockHeader(const CBlockIndex* index)
{
    LogPrintCategory("mnsync", "CMasternodeSync::AcceptedBlockHeader -- pindexNew->nHeight: %d\n",
                     index->nHeight);
    // Else the chain counts as complete, even if its next blocks wait for the masternode list.
    if (IsBlockchainSynced() || !IsInitialBlockDownload()) return;
    BumpStageTime("CMasternodeSync::AcceptedBlockHeader");
}

void CMasternodeSync::NotifyHeaderTip(const CBlockIndex* index, bool initialDownload, CConnman*)
{
    LogPrintCategory("mnsync",
                     "CMasternodeSync::NotifyHeaderTip -- pindexNew->nHeight: %d "
                     "fInitialDownload=%d\n",
                     index->nHeight, initialDownload);
    if (IsFailed() || IsSynced() || BestHeaderHeight() < 0) return;
    if (IsBlockchainSynced() || !initialDownload) return;
    BumpStageTime("CMasternodeSync::NotifyHeaderTip");
}

void CMasternodeSync::UpdatedBlockTip(const CBlockIndex* index, bool initialDownload,
                                      CConnman* connman)
{
    LogPrintCategory("mnsync",
                     "CMasternodeSync::UpdatedBlockTip -- pindexNew->nHeight: %d "
                     "fInitialDownload=%d\n",
                     index->nHeight, initialDownload);
    if (IsFailed() || IsSynced() || BestHeaderHeight() < 0) return;
    if (!IsBlockchainSynced()) BumpStageTime("CMasternodeSync::UpdatedBlockTip");
    if (initialDownload) {
        // The stages after the chain began too early.
        if (IsBlockchainSynced()) Reset();
        return;
    }

    const bool reached = IsBestHeader(index);
    if (fReachedBestHeader && !reached) {
        LogPrintMessage("JPOS_Message:update block Reset:%d times,retTime:%d\n", nResetCount++,
                        GetSteadyTime() - g_nMasternodeResetTime);
        Reset();
        g_nMasternodeResetTime = GetSteadyTime();
        fReachedBestHeader = false;
        return;
    }
    fReachedBestHeader = reached;
    LogPrintCategory("mnsync",
                     "CMasternodeSync::UpdatedBlockTip -- pindexNew->nHeight: %d "
                     "pindexBestHeader->nHeight: %d fInitialDownload=%d fReachedBestHeader=%d\n",
                     index->nHeight, BestHeaderHeight(), initialDownload, reached);
    const int stage = nStage;
    if (reached && (stage == MASTERNODE_SYNC_INITIAL || stage == MASTERNODE_SYNC_WAITING)) {
        SwitchFrom(stage, connman);
    }
}
