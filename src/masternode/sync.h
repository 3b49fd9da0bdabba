#pragma once

#include "util/sync.h"

#include <atomic>
#include <cstdint>
#include <string>

class CBlockIndex;
class CConnman;

enum MasternodeSyncAsset : int {
    MASTERNODE_SYNC_FAILED = -1,
    MASTERNODE_SYNC_INITIAL = 0,
    MASTERNODE_SYNC_WAITING = 1,
    MASTERNODE_SYNC_LIST = 2,
    MASTERNODE_SYNC_MNW = 3,
    MASTERNODE_SYNC_GOVERNANCE = 4,
    MASTERNODE_SYNC_FINISHED = 999,
};

// The staged download of what a node needs beside the chain: sporks, the masternode list, payment
// votes and governance objects. Most of the system asks its predicates before it acts; any thread may.
class CMasternodeSync
{
public:
    CMasternodeSync() { Reset(); }

    bool IsBlockchainSynced() const { return nAsset > MASTERNODE_SYNC_WAITING; }
    bool IsMasternodeListSynced() const { return nAsset > MASTERNODE_SYNC_LIST; }
    bool IsWinnersListSynced() const { return nAsset > MASTERNODE_SYNC_MNW; }
    bool IsSynced() const { return nAsset == MASTERNODE_SYNC_FINISHED; }
    bool IsFailed() const { return nAsset == MASTERNODE_SYNC_FAILED; }

    int GetAssetID() const { return nAsset; }
    int GetAttempt() const { return nAttempt; }
    int64_t GetAssetStartTime() const { return nTimeAssetStart; }
    std::string GetAssetName() const;
    // For the user.
    std::string GetSyncStatus() const;

    void Reset();
    // Throws when the synchronisation has failed: reset it first.
    void SwitchToNextAsset(CConnman* connman);
    // New data came in for the current stage.
    void BumpAssetLastTime(const std::string& label);

    void AcceptedBlockHeader(const CBlockIndex* index);
    void NotifyHeaderTip(const CBlockIndex* index, bool initialDownload, CConnman* connman);
    void UpdatedBlockTip(const CBlockIndex* index, bool initialDownload, CConnman* connman);

private:
    std::atomic<int> nAsset;
    std::atomic<int> nAttempt;
    std::atomic<int64_t> nTimeAssetStart;
    std::atomic<int64_t> nTimeLastBumped;
    std::atomic<int64_t> nTimeFailed;
};

extern CMasternodeSync masternodeSync;
