#include "wallet/fees.h"

#include "mempool/settings.h"
#include "mempool/txmempool.h"
#include "util/options.h"

#include <algorithm>

CAtomicFeeRate payTxFee(DefaultOf<Money>("-paytxfee").units);
CAmount maxTxFee = DefaultOf<Money>("-maxtxfee").units;
CFeeRate minTxFee(DefaultOf<Money>("-mintxfee").units);
CFeeRate fallbackFee(DefaultOf<Money>("-fallbackfee").units);
std::atomic<unsigned int> nTxConfirmTarget{2};
bool bSpendZeroConfChange = true;
std::atomic<bool> fSendFreeTransactions{false};

CAmount GetRequiredFee(unsigned int nTxBytes)
{
    return std::max(minTxFee.GetFee(nTxBytes), minRelayTxFee.GetFee(nTxBytes));
}

static CAmount WithinLimits(CAmount fee, unsigned int nTxBytes)
{
    return std::min(maxTxFee, std::max(fee, GetRequiredFee(nTxBytes)));
}

CAmount GetProposedFee(unsigned int nTxBytes, unsigned int nConfirmTarget, const CTxMemPool& pool)
{
    const CAmount estimate = pool.estimateSmartFee(nConfirmTarget).GetFee(nTxBytes);
    return WithinLimits(estimate > 0 ? estimate : fallbackFee.GetFee(nTxBytes), nTxBytes);
}

CAmount GetMinimumFee(unsigned int nTxBytes, unsigned int nConfirmTarget, const CTxMemPool& pool)
{
    const CAmount chosen = payTxFee.GetFee(nTxBytes);
    return chosen > 0 ? WithinLimits(chosen, nTxBytes)
                      : GetProposedFee(nTxBytes, nConfirmTarget, pool);
}
