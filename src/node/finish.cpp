// The last look before the node goes on the network, and what it begins with once it is up.
#include "chain/chain.h"
#include "node/steps.h"
#include "rpc/server.h"
#include "util/log.h"
#include "util/random.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "validation/blockfiles.h"

bool CheckLoadedState(StartUp&)
{
    if (!CheckDiskSpace()) return false;
    RandAddSeedPerfmon();
    {
        LOCK(cs_main);
        LogPrintMessage("mapBlockIndex.size() = %u\n", mapBlockIndex.size());
        LogPrintMessage("chainActive.Height() = %d\n", chainActive.Height());
    }
    LogWalletState();
    return true;
}

bool FinishStart(StartUp& start)
{
    SetRPCWarmupFinished();
    uiInterface.InitMessage(_("Done loading"));
    StartWallet(start);
    return true;
}
