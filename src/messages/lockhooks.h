// The way of a lock request, a peer's or the wallet's. Defined in quicklock/. Holding cs_main
// throughout, the caller processes it, offers its transaction to the pool, and then accepts,
// rejects or forgets it.
#pragma once

class CConnman;
class CTransaction;

// Starts or joins the vote. False when there can be none.
bool ProcessLockRequest(const CTransaction& tx, CConnman& connman);
// It is in the pool. A masternode votes now.
void AcceptLockRequest(const CTransaction& tx, CConnman& connman);
// It lost to another transaction.
void RejectLockRequest(const CTransaction& tx);
void ForgetLockRequest(const CTransaction& tx);
// Whether a rejected request is kept that spends one of the same inputs, and this one has the votes
// for none.
bool HasRejectedRival(const CTransaction& tx);
