#pragma once

class COutPoint;
class CPubKey;

// A masternode may send one mixing transaction for each queue that it announced. Any thread may
// call.

// Gives the key that signs for a masternode and whether it may send one now. False when the
// masternode is unknown.
bool GetMixingPermission(const COutPoint& collateral, CPubKey& key, bool& fAllowed);
// It has sent one.
void DisallowMixing(const COutPoint& collateral);
