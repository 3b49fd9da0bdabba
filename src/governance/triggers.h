#pragma once

#include "governance/superblock.h"
#include "util/uint256.h"

#include <map>
#include <string>
#include <vector>

class CGovernanceObject;
class CMutableTransaction;
class CTxOut;

// Why no block above that height can make the payments of a trigger, or nothing.
std::string FindTriggerObstacle(const CGovernanceObject& trigger, int tipHeight);

// The triggers whose schedules parse, and which of them the block of a height must pay.
//
// Part of the governance manager and guarded by its lock. It points at the manager's objects, each
// of which is removed here before it goes.
class CGovernanceTriggerManager
{
public:
    // False when it is there already or its schedule does not parse.
    bool AddNewTrigger(CGovernanceObject& trigger);
    void Remove(const uint256& hash) { mapTrigger.erase(hash); }
    void Clear() { mapTrigger.clear(); }
    // Lets the triggers expire whose height lies long before the tip's.
    void CleanAndRemove(int tipHeight);

    // Some trigger for this height has the votes for funding. Then there is a winner.
    bool IsSuperblockTriggered(int height);
    // The winner has the most yes over no votes, and at least one; of equals the lowest hash. A
    // trigger above the limit of its height takes no part, since no block could pay it. Null for
    // none.
    const CSuperblock* GetBestSuperblock(int height) const;

    // See masternode/governancehooks.h.
    void CreateSuperblock(CMutableTransaction& coinbase, int height,
                          std::vector<CTxOut>& payments) const;
    bool IsValid(const CTransaction& coinbase, int height, CAmount blockReward) const;
    std::string GetRequiredPaymentsString(int height) const;

private:
    struct Trigger {
        CGovernanceObject* object;
        CSuperblock superblock;
    };

    std::map<uint256, Trigger> mapTrigger;
};
