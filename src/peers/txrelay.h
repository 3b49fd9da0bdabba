#pragma once

class CInv;
class CNode;

// Whether an announced item need not be asked for. The caller holds cs_main.
bool AlreadyHave(const CInv& inv);
// Transactions that were refused may be asked for again. The caller holds cs_main.
void ForgetRejects();
// False when this node wants blocks only and the peer has no exemption.
bool AcceptsTransactionsFrom(const CNode& node);
