#pragma once

#include "validation/signals.h"

#include <atomic>

class CConnman;

// Takes over the fees that go with the tip, except those that the user set. Start-up calls it
// before it reads the stored fee estimates, which a change of the relay fee would throw away.
void FollowFees(const CBlockIndex* tip);

// Passes what happens to the chain on to the masternodes and their services. Keeps the state of the
// vip0001 deployment and the fees that depend on it.
class CUBNotificationInterface final : public CValidationInterface
{
public:
    explicit CUBNotificationInterface(CConnman& connman) : connman(connman) {}

    // Tells them the tip with which the node starts. The services are told after the initial
    // download only.
    void InitializeCurrentBlockTip();
    // The same when the initial download has ended without a new block.
    void TellTipThatStands();

    void AcceptedBlockHeader(const CBlockIndex* index) override;
    void NotifyHeaderTip(const CBlockIndex* index, bool initialDownload) override;
    void UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork,
                         bool initialDownload) override;
    void SyncTransaction(const CTransaction& tx, const CBlock* block) override;

private:
    CConnman& connman;
    // The last one that came after the initial download.
    std::atomic<const CBlockIndex*> toldTip{nullptr};
};
