#include "jpos/reselect.h"

#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "jpos/turns.h"
#include "jpos/workers.h"
#include "util/log.h"
#include "util/threads.h"
#include "util/time.h"
#include "validation/activate.h"
#include "validation/objections.h"

namespace
{
bool WatchTip(const CChainParams& params, CConnman& connman)
{
    MilliSleep(nJposSleeptime);
    WaitForNetwork(params, connman, nJposSleeptime);
    GetCurrentLoop();  // now, so that the next block need not wait for it
    if (TakeReview()) {
        CValidationState state;
        ActivateBestChain(state, params);
    }
    return true;
}
}  // namespace

// It keeps its normal priority, since it selects under cs_main and could not raise it for that.
void ThreadJPOSAutoReselect(const CChainParams& params, CConnman& connman)
{
    LogPrintMessage("JPOS_Message:JPOSAutoReselectThread is -- started\n");
    RenameThread("jpos-autoreselect");
    static constexpr const char* PREFIX = "JPOS_Warning:JPOSAutoReselect";
    RunUntilInterrupted(PREFIX,
                        [&] { RunRounds(PREFIX, [&] { return WatchTip(params, connman); }); });
}
