#include "validation/relayfee.h"

#include "app/chainhooks.h"
#include "consensus/chainparams.h"
#include "mempool/txmempool.h"
#include "policy/settings.h"
#include "util/args.h"
#include "validation/globals.h"
#include "validation/tip.h"

static constexpr CAmount VIP0001_MIN_RELAY_TX_FEE = 1000;

static CFeeRate DefaultRelayFee(bool vip0001)
{
    return CFeeRate(vip0001 ? VIP0001_MIN_RELAY_TX_FEE : DEFAULT_MIN_RELAY_TX_FEE);
}

CFeeRate GetPayloadFeeRate()
{
    return DefaultRelayFee(VersionBitsTipState(Params().GetConsensus(),
                                               Consensus::DEPLOY_VIP0001) == THRESHOLD_ACTIVE);
}

bool FollowVIP0001(const CBlockIndex* tip)
{
    const ThresholdState state =
        VersionBitsState(tip, Params().GetConsensus(), Consensus::DEPLOY_VIP0001, versionbitscache);
    const bool active = state == THRESHOLD_ACTIVE;
    fVIP0001WasLockedIn = active || state == THRESHOLD_LOCKED_IN;
    if (fVIP0001ActiveAtTip.exchange(active) == active) return false;
    if (!IsArgSet("-minrelaytxfee")) {
        minRelayTxFee = DefaultRelayFee(active);
        mempool.UpdateMinFee(minRelayTxFee);
    }
    return true;
}
