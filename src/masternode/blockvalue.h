// What the rules on a coinbase's value and on its payees share. The rules are in payments.h.
#pragma once

#include "primitives/amount.h"

class CTransaction;

// Before there were superblocks, budgets could be paid at these heights.
bool IsInBudgetWindow(int height);

enum class SuperblockVerdict { DISABLED, NOT_TRIGGERED, VALID, INVALID };

// Whether a superblock is due, and whether the coinbase pays it. Logs under the caller's name.
SuperblockVerdict CheckSuperblock(const char* caller, const CTransaction& coinbase, int height,
                                  CAmount blockReward);
