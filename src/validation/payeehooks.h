#pragma once

#include "primitives/amount.h"

#include <string>
#include <vector>

class CKeyID;
class CMutableTransaction;
class COutPoint;
class CScript;
class CTransaction;
class CTxOut;

// How much a coinbase may pay and to whom. The reward is the block's fees plus its subsidy.

// The chain's own bound, which depends on the height alone. On false the error says why.
bool IsBlockValueValid(const CTransaction& coinbase, int height, CAmount blockReward,
                       std::string& error);
// What the triggers, votes and sporks that this node holds make of it: grounds for an objection.
bool IsBlockValueExpected(const CTransaction& coinbase, int height, CAmount blockReward);
bool IsBlockPayeeValid(const CTransaction& coinbase, int height, CAmount blockReward);
// Splits the masternode's or the superblock's payments off the first output of a new coinbase.
void FillBlockPayments(CMutableTransaction& coinbase, int height, CAmount blockReward,
                       CTxOut& masternodePayment, std::vector<CTxOut>& superblockPayments);

// The payee with the most votes for a height; false when there are no votes.
bool GetBlockPayee(int height, CScript& payee);
// The protocol version of the masternode that a script pays; false when none is listed.
bool GetPayeeProtocolVersion(const CScript& payee, int& version);

// The collateral of the masternode that this node runs, null for none, and the key that owns it; false
// when the masternode is not in the list.
bool GetOwnCollateral(COutPoint& collateral, CKeyID& owner);
