#include "wallet/fees.h"

#include "mempool/limits.h"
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
    CFeeRate rate = pool.estimateSmartFee(nConfirmTarget);
    if (rate == CFeeRate(0)) rate = fallbackFee;
    // Nobody has to outbid others while there is room for what pays as little. The estimate would
    // hold itself up, and rise, since every wallet follows it.
    const CFeeRate enough =
        std::max({fallbackFee, pool.GetMinFee(GetMaxMempoolBytes()), pool.GetRateToBeat()});
    return WithinLimits(std::min(rate, enough).GetFee(nTxBytes), nTxBytes);
}

CAmount GetMinimumFee(unsigned int nTxBytes, unsigned int nConfirmTarget, const CTxMemPool& pool)
{
    const CAmount chosen = payTxFee.GetFee(nTxBytes);
    return chosen > 0 ? WithinLimits(chosen, nTxBytes)
                      : GetProposedFee(nTxBytes, nConfirmTarget, pool);
}
