// What pool and blocks ask about transaction locks. Defined in quicklock/. Any thread may call.
#pragma once

class COutPoint;
class CTransaction;
class uint256;

// Votes alone make no request.
bool HasTxLockRequest(const uint256& txid);
// Whether it could be locked. Takes cs_main.
bool IsValidLockRequest(const CTransaction& tx);
// Whether the masternodes have given it all its coins. The caller holds cs_main.
bool HasAllLockVotes(const uint256& txid);
// The transaction to which a completed lock gave the outpoint; false when none did.
bool GetLockedOutPointTxHash(const COutPoint& outpoint, uint256& txid);
