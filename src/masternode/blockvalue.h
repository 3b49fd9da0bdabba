// What the rules on a coinbase's value and on its payees share. The rules are in payments.h.
#pragma once

#include "primitives/amount.h"

class CScript;
class CTransaction;
class CTxOut;

// Before there were superblocks, budgets could be paid at these heights.
bool IsInBudgetWindow(int height);

// Whether an output makes a payment in coins that the payee can spend. With a lock or a payload of
// its choice a producer could otherwise freeze or destroy what it owes.
bool MakesPayment(const CTxOut& out, const CScript& payee, CAmount amount);

enum class SuperblockVerdict { DISABLED, NOT_TRIGGERED, VALID, INVALID };

// Whether a superblock is due, and whether the coinbase pays it. Logs under the caller's name.
SuperblockVerdict CheckSuperblock(const char* caller, const CTransaction& coinbase, int height,
                                  CAmount blockReward);
