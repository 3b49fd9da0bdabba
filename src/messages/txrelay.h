#pragma once

class CInv;
class CNode;
class CTransaction;
class CTxMemPoolEntry;

// Lock requests and mixing transactions serve payments. Outputs that do more come only with plain
// transactions; a lock request may still extend an application's data, but what depends on a
// permission is never locked.
bool HasOnlyPayments(const CTransaction& tx, bool fLockRequest);
// Whether a transaction is so young that it must wait for the ordinary announcements: whatever else
// a peer heard of it could tell where it comes from.
bool IsOriginSecret(const CTxMemPoolEntry& entry);
// Whether an announced item need not be asked for. The caller holds cs_main.
bool AlreadyHave(const CInv& inv);
// Transactions that were refused may be asked for again. The caller holds cs_main.
void ForgetRejects();
// False when this node wants blocks only and the peer has no exemption.
bool AcceptsTransactionsFrom(const CNode& node);
