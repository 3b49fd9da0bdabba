// Starts the masternodes of masternode.conf from the wallet that holds their collaterals, for the
// commands and the windows alike.
//
// There is a wallet and it is unlocked. Any thread may call, with no lock held.
#pragma once

#include "masternode/config.h"

#include <string>
#include <vector>

class CConnman;
class CMasternodeBroadcast;

// What became of one entry of the file.
struct AliasResult {
    std::string alias;
    bool fSuccess = false;
    // Not tried, since it would cost its owner more than it brings. The error says what.
    bool fLeftAlone = false;
    std::string error;
};

enum class StartMode {
    ALL,
    MISSING,   // those that are not listed
    DISABLED,  // those that are not listed as ENABLED
};

// What an announcement would cost the masternode's owner although peers take it, or nothing.
std::string FindLoss(const CMasternodeBroadcast& broadcast);

// Announces the masternode to this node's list and to the network. Unless forced it leaves alone
// what has a loss by it.
AliasResult StartMasternode(const CMasternodeConfig::CMasternodeEntry& entry, bool fForce,
                            CConnman& connman);
// One result for each entry that the mode chooses. Only ALL makes sense before the list is
// synchronised.
std::vector<AliasResult> StartMasternodes(StartMode mode, bool fForce, CConnman& connman);

// Signs the announcement for another node to send, and appends it on success.
AliasResult PrepareBroadcast(const CMasternodeConfig::CMasternodeEntry& entry,
                             std::vector<CMasternodeBroadcast>& broadcasts);
