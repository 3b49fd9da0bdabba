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

CAmount GetMinimumFee(unsigned int nTxBytes, unsigned int nConfirmTarget, const CTxMemPool& pool)
{
    CAmount fee = payTxFee.GetFee(nTxBytes);
    if (fee == 0) fee = pool.estimateSmartFee(nConfirmTarget).GetFee(nTxBytes);
    if (fee == 0) fee = fallbackFee.GetFee(nTxBytes);
    return std::min(maxTxFee, std::max(fee, GetRequiredFee(nTxBytes)));
}
