#pragma once

#include "validation/signals.h"

class CConnman;

// Takes over the fees that go with the tip, except those that the user set. Start-up calls it
// before it reads the stored fee estimates, which a change of the relay fee would throw away.
void FollowFees(const CBlockIndex* tip);

// Passes what happens to the chain on to those who build on it: the masternodes and their services.
// Keeps the state of the vip0001 deployment and the fees that depend on it.
class CUBNotificationInterface final : public CValidationInterface
{
public:
    explicit CUBNotificationInterface(CConnman& connman) : connman(connman) {}

    // Tells them the tip with which the node starts. False during the initial download, when the
    // services are not told.
    bool InitializeCurrentBlockTip();

    void AcceptedBlockHeader(const CBlockIndex* index) override;
    void NotifyHeaderTip(const CBlockIndex* index, bool initialDownload) override;
    void UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork,
                         bool initialDownload) override;
    void SyncTransaction(const CTransaction& tx, const CBlock* block) override;

private:
    CConnman& connman;
};
