#include "connections/torcontrol.h"
#include "mempool/txmempool.h"
#include "mixwell/client.h"
#include "node/init.h"
#include "node/steps.h"
#include "util/log.h"
#include "util/process.h"
#include "util/shutdown.h"
#include "util/threads.h"
#include "validation/signals.h"

#include <boost/thread/thread.hpp>

#include <mutex>

void Interrupt(boost::thread_group& threadGroup)
{
    InterruptServers();
    InterruptNetwork();
    threadGroup.interrupt_all();
}

void PrepareShutdown()
{
    fRequestShutdown = true;
    fRestartRequested = true;
    LogPrintMessage("%s: In progress...\n", "PrepareShutdown");
    static std::mutex mutex;
    const std::unique_lock lock(mutex, std::try_to_lock);
    if (!lock) return;

    RenameThread("kova-shutoff");
    // RPC clients that wait for a change of the pool look again.
    mempool.AddTransactionsUpdated(1);
    StopServers();
    FlushWallet(false);
    StopMiners();
    StopNetwork();
    // Its reserved keys point into the wallet.
    mixwellClient.ResetPool();
    WriteCaches();
    WriteFeeEstimates();
    WriteCandyFiles();
    CloseChainState();
    FlushWallet(true);
    StopPublishers();
    StopMasternodeNotification();
    RemovePidFile();
    UnregisterAllValidationInterfaces();
}

void Shutdown()
{
    if (!fRestartRequested) PrepareShutdown();
    StopTorControl();
    FreeWallet();
    StopLibraries();
    FinishCommands();
    LogPrintMessage("%s: done\n", "Shutdown");
}
