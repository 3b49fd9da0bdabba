// What the masternodes ask of governance, which stands on them and defines these functions.
//
// Any thread may call. Governance takes cs_main and its own lock and then asks the masternode list,
// so no caller holds the list's or the payments' lock. cs_main may be held unless a line says not.
#pragma once

#include "connections/node.h"
#include "primitives/amount.h"

#include <string>
#include <vector>

class CBlockIndex;
class CConnman;
class CMutableTransaction;
class CTransaction;
class CTxOut;

// --- For the list ---

// Tries again the objects that waited for their masternode to be listed, and counts only the votes
// that the listed keys signed.
void GovernanceMasternodesAdded(CConnman& connman);
// Drops the votes of the masternodes that left.
void GovernanceMasternodesRemoved();

// --- For the synchronisation ---

// Asks for the votes on some objects and returns how many objects are still to be asked about: -1
// without peers, -2 without objects, -3 when the single peer is too old. No lock is held.
int RequestGovernanceObjectVotes(const std::vector<CNodeRef>& peers, CConnman& connman);
int RequestGovernanceObjectVotes(CNode* peer, CConnman& connman);
int GetGovernanceVoteCount();

// --- For the chain's listener and the maintenance thread; no lock is held ---

void GovernanceUpdatedBlockTip(const CBlockIndex* tip, CConnman& connman);
void DoGovernanceMaintenance(CConnman& connman);
void RelayGovernanceVotes(CConnman& connman);

// --- For the rules on the coinbase ---

// Whether a trigger has won the vote for this height.
bool IsSuperblockTriggered(int height);
// Whether the coinbase makes the payments of the winning trigger and takes no more than the reward
// besides.
bool IsSuperblockValid(const CTransaction& coinbase, int height, CAmount blockReward);
// Appends the winning trigger's payments to the coinbase; `payments` becomes a list of them.
void CreateSuperblock(CMutableTransaction& coinbase, int height, std::vector<CTxOut>& payments);
// The addresses that the winning trigger pays, for display.
std::string GetSuperblockPaymentsString(int height);
