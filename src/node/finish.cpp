// The last checks before the node goes on the network, and the threads that begin once it is up.
#include "chain/chain.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "consensus/chainparams.h"
#include "jpos/miner.h"
#include "jpos/producer.h"
#include "jpos/reselect.h"
#include "messages/alert.h"
#include "node/steps.h"
#include "rpc/server.h"
#include "util/log.h"
#include "util/options.h"
#include "util/random.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "validation/disk/blockfiles.h"

#include <boost/thread/thread.hpp>

bool CheckLoadedState(StartUp&)
{
    if (!CheckDiskSpace() || !CheckDiskSpace(0, "blocks")) return false;
    RandAddSeedPerfmon();
    {
        LOCK(cs_main);
        LogPrintMessage("mapBlockIndex.size() = %u\n", mapBlockIndex.size());
        LogPrintMessage("chainActive.Height() = %d\n", chainActive.Height());
    }
    LogWalletState();
    return true;
}

bool StartMiners(StartUp&)
{
    GenerateQuenarys(GetBoolOption("-gen"), GetNumberOption("-genproclimit"), Params(), *g_connman);
    GenerateQuenarysByJPOS(fMasterNode, GetNumberOption("-genproclimit"), Params(), *g_connman);
    return true;
}

void StopMiners()
{
    if (!g_connman) return;
    GenerateQuenarys(false, 0, Params(), *g_connman);
    GenerateQuenarysByJPOS(false, 0, Params(), *g_connman);
}

bool FinishStart(StartUp& start)
{
    SetRPCWarmupFinished();
    uiInterface.InitMessage(_("Done loading"));
    StartWallet(start);
    start.threads.create_thread([] { ThreadSendAlert(*g_connman); });
    start.threads.create_thread([] { ThreadJPOSAutoReselect(Params(), *g_connman); });
    return true;
}
