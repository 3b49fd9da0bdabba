#include "jpos/reselect.h"

#include "chain/chain.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "jpos/selection.h"
#include "jpos/workers.h"
#include "util/log.h"
#include "util/threads.h"
#include "util/time.h"
#include "validation/activate.h"
#include "validation/globals.h"
#include "validation/objections.h"

namespace
{
uint256 GetTipHash()
{
    LOCK(csBestBlock);
    return hashBestBlock;
}

// Asks for cs_main once for each tip, and once a second when that tip has timed out.
void WatchTip(const CChainParams& params, CConnman& connman)
{
    uint256 tip;
    int64_t quietFrom = 0, quietUntil = -1;
    for (;; MilliSleep(nJposSleeptime)) {
        WaitForNetwork(params, connman, nJposSleeptime);
        const int64_t now = GetTime();
        if (const uint256 hash = GetTipHash(); hash != tip || now < quietFrom || now > quietUntil) {
            LOCK(cs_main);
            if (ReselectIfDue()) ReviewObjections();
            const CBlockIndex* index = chainActive.Tip();
            tip = hash;
            quietFrom = now;
            quietUntil = std::max(now, index ? index->GetBlockTime() + g_nMinerBlockTimeout : 0);
        }
        if (TakeReview()) {
            CValidationState state;
            ActivateBestChain(state, params);
        }
    }
}
}  // namespace

// It keeps its normal priority, since it selects under cs_main and could not raise it for that.
void ThreadJPOSAutoReselect(const CChainParams& params, CConnman& connman)
{
    LogPrintMessage("JPOS_Message:JPOSAutoReselectThread is -- started\n");
    RenameThread("jpos-autoreselect");
    RunUntilInterrupted("JPOS_Warning:JPOSAutoReselect", [&] { WatchTip(params, connman); });
}
