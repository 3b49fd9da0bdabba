// What payments cost, and which coins may pay for them.
#pragma once

#include "primitives/amount.h"
#include "primitives/atomicfeerate.h"
#include "primitives/feerate.h"

#include <atomic>

class CTxMemPool;

// The user's settings. Start-up reads them from the options; the send page and commands change the
// atomic ones later.
extern CAtomicFeeRate payTxFee;  // 0 leaves the rate to the estimates
extern CAmount maxTxFee;         // the most that one transaction may pay
extern CFeeRate minTxFee;
extern CFeeRate fallbackFee;  // without estimates, and the most while blocks have room for all
extern std::atomic<unsigned int> nTxConfirmTarget;
extern bool bSpendZeroConfChange;
extern std::atomic<bool> fSendFreeTransactions;

// The least fee, whatever the estimates say.
CAmount GetRequiredFee(unsigned int nTxBytes);
// What is proposed for a payment that is to be in a block after so many.
CAmount GetProposedFee(unsigned int nTxBytes, unsigned int nConfirmTarget, const CTxMemPool& pool);
// What it pays: the user's own rate, or else what is proposed.
CAmount GetMinimumFee(unsigned int nTxBytes, unsigned int nConfirmTarget, const CTxMemPool& pool);
