// A synchronised node with one masternode, whose key the governance targets know.
#pragma once

#include <memory>
#include <vector>

#include "chain/synchooks.h"
#include "connections/connman.h"
#include "governance/manager.h"
#include "keys/key.h"
#include "masternode/list.h"
#include "masternode/sync.h"
#include "node.h"

// Sets up what the governance targets share: a node moved through all sync stages, and an enabled
// masternode registered under a known key, so that targets can sign in its name. Age then runs a
// manager's upkeep at several moments.
struct GovernanceFuzzNode : FuzzNode {
    GovernanceFuzzNode()
    {
        // A fixed secret gives the same key in every run, so a saved input behaves the same when
        // replayed.
        const std::vector<unsigned char> secret(CKey::SIZE, 1);
        key.Set(secret.begin(), secret.end(), true);
        while (!IsFullySynced()) masternodeSync.SwitchToNextStage(nullptr);
        CMasternode mn;
        mn.vin = CTxIn(masternode);
        mn.pubKeyMasternode = key.GetPubKey();
        mn.nProtocolVersion = PROTOCOL_VERSION;
        mn.nState = CMasternode::MASTERNODE_ENABLED;
        mnodeman.Add(mn);
    }

    // Lets what the manager holds go through its whole life.
    void Age(CGovernanceManager& manager)
    {
        // Seconds after the genesis block, in rising order, so each round sees the leftovers of
        // the one before.
        for (const int64_t later : {0, 601, 100000}) {
            SetMockTime(Params().GenesisBlock().nTime + later);
            manager.CheckMasternodeOrphanObjects(connman);
            manager.RecountVotes();
            manager.DoMaintenance(connman);
            LOCK(manager.cs);
            manager.Triggers().IsSuperblockTriggered(1500);
        }
        // Puts the clock back for the next input.
        SetMockTime(Params().GenesisBlock().nTime);
    }

    const COutPoint masternode{uint256S("1"), 0};
    CKey key;
    CConnman connman;
};
