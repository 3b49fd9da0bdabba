#pragma once

#include "primitives/amount.h"

#include <cstddef>

class CTransaction;
class CTxMemPool;
class CValidationState;

// Admits a transaction to the pool when it could be mined and pays its way. The caller holds
// cs_main. missingInputs tells a refused orphan from a refused transaction; dryRun changes nothing
// and announces nothing.
bool AcceptToMemoryPool(CTxMemPool& pool, CValidationState& state, const CTransaction& tx,
                        bool limitFree, bool* missingInputs, bool overrideLimit = false,
                        bool rejectAbsurdFee = false, bool dryRun = false);

// Drops what is older than that many seconds, then the cheapest until the pool fits.
void LimitMempoolSize(CTxMemPool& pool, size_t limit, unsigned long age);
