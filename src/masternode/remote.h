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
    std::string error;
};

enum class StartMode {
    ALL,
    MISSING,   // those that are not listed
    DISABLED,  // those that are not listed as ENABLED
};

// Announces the masternode to this node's list and to the network.
AliasResult StartMasternode(const CMasternodeConfig::CMasternodeEntry& entry, CConnman& connman);
// One result for each entry that was tried. Only ALL makes sense before the list is synchronised.
std::vector<AliasResult> StartMasternodes(StartMode mode, CConnman& connman);

// Signs the announcement for somebody else to send, and appends it on success.
AliasResult PrepareBroadcast(const CMasternodeConfig::CMasternodeEntry& entry,
                             std::vector<CMasternodeBroadcast>& broadcasts);
