#include "validation/pool/relayfee.h"

#include "consensus/chainparams.h"
#include "mempool/settings.h"
#include "mempool/txmempool.h"
#include "util/args.h"
#include "validation/globals.h"
#include "validation/tip.h"

static constexpr CAmount VIP0001_MIN_RELAY_TX_FEE = 1000;

CFeeRate GetDefaultRelayFee(bool vip0001)
{
    return CFeeRate(vip0001 ? VIP0001_MIN_RELAY_TX_FEE : DEFAULT_MIN_RELAY_TX_FEE);
}

bool FollowVIP0001(const CBlockIndex* tip)
{
    const ThresholdState state =
        VersionBitsState(tip, Params().GetConsensus(), Consensus::DEPLOY_VIP0001, versionbitscache);
    const bool active = state == THRESHOLD_ACTIVE;
    fVIP0001WasLockedIn = active || state == THRESHOLD_LOCKED_IN;
    if (fVIP0001ActiveAtTip.exchange(active) == active) return false;
    if (!IsArgSet("-minrelaytxfee")) {
        minRelayTxFee = GetDefaultRelayFee(active);
        mempool.UpdateMinFee(minRelayTxFee);
    }
    return true;
}
