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
// The pool refused it, but its votes count.
void RejectLockRequest(const CTransaction& tx);
void ForgetLockRequest(const CTransaction& tx);
// Whether a rejected request is kept that spends one of the same inputs.
bool HasRejectedRival(const CTransaction& tx);
// Whether votes that came before it suffice for one of its inputs.
bool HasVotedCoin(const CTransaction& tx);
