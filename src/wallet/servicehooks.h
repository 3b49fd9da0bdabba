// What the wallet asks of Quicklock, mixing and the masternodes, which stand on it and define these
// functions.
// The caller may hold cs_main and the wallet's lock.
#pragma once

#include "primitives/amount.h"

#include <string>

class COutPoint;
class CTransaction;
class uint256;

// Whether peers would take this request of our own, and masternodes could lock it.
bool CanRequestLock(const CTransaction& tx);
// The least fee of a transaction that asks for a lock.
CAmount GetLockRequestFee(const CTransaction& tx);
// What a lock adds to the confirmations of a transaction.
int GetLockConfirmations(const uint256& txid);

// After so many rounds a coin counts as mixed.
int GetWantedMixwellRounds();
// What the user wants to keep mixed.
CAmount GetWantedMixedAmount();
void SwitchMixingOff();
// Lets mixing make every denomination again.
void ClearSkippedDenominations();

// The name in masternode.conf of the masternode with this collateral, or nothing.
std::string GetMasternodeAlias(const COutPoint& collateral);
