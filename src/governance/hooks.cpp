// Governance's answers: to the masternodes, to the rules on the coinbase, and about sporks.
#include "consensus/superblocks.h"
#include "governance/manager.h"
#include "governance/record.h"
#include "governance/spork.h"
#include "masternode/governancehooks.h"

void GovernanceMasternodesAdded(CConnman& connman)
{
    governance.CheckMasternodeOrphanObjects(connman);
    governance.RecountVotes();
}

void GovernanceMasternodesRemoved()
{
    governance.UpdateCachesAndClean();
}

int RequestGovernanceObjectVotes(const std::vector<CNodeRef>& peers, CConnman& connman)
{
    std::vector<CNode*> plain;
    for (const CNodeRef& peer : peers) plain.push_back(peer.get());
    return governance.RequestGovernanceObjectVotes(plain, connman);
}

int RequestGovernanceObjectVotes(CNode* peer, CConnman& connman)
{
    if (peer->nVersion < MIN_GOVERNANCE_PEER_PROTO_VERSION) return -3;
    return governance.RequestGovernanceObjectVotes({&peer, 1}, connman);
}

int GetGovernanceVoteCount()
{
    return governance.GetVoteCount();
}

void GovernanceUpdatedBlockTip(const CBlockIndex* tip, CConnman& connman)
{
    governance.UpdatedBlockTip(tip, connman);
}

void DoGovernanceMaintenance(CConnman& connman)
{
    governance.DoMaintenance(connman);
}

void RelayGovernanceVotes(CConnman& connman)
{
    governance.RelayVotes(connman);
}

bool IsSuperblockTriggered(int height)
{
    LogPrintCategory("gobject",
                     "CSuperblockManager::IsSuperblockTriggered -- Start nBlockHeight = %d\n",
                     height);
    if (!IsSuperblockHeight(height)) return false;
    LOCK(governance.cs);
    return governance.Triggers().IsSuperblockTriggered(height);
}

bool IsSuperblockValid(const CTransaction& coinbase, int height, CAmount blockReward)
{
    LOCK(governance.cs);
    return governance.Triggers().IsValid(coinbase, height, blockReward);
}

void CreateSuperblock(CMutableTransaction& coinbase, int height, std::vector<CTxOut>& payments)
{
    LOCK(governance.cs);
    governance.Triggers().CreateSuperblock(coinbase, height, payments);
}

std::string GetSuperblockPaymentsString(int height)
{
    LOCK(governance.cs);
    return governance.Triggers().GetRequiredPaymentsString(height);
}

bool IsSporkActive(SporkId id)
{
    return sporkManager.IsSporkActive(id);
}

int64_t GetSporkValue(SporkId id)
{
    return sporkManager.GetSporkValue(id);
}

int64_t GetSporkTime(SporkId id)
{
    return sporkManager.GetSporkTime(id);
}
