// What begins to work once chain state and wallet are loaded: the import of blocks, the user's
// commands, mixing and transaction locks.
#include "assets/candy/files.h"
#include "assets/candy/totals.h"
#include "assets/candy/writer.h"
#include "chain/chain.h"
#include "connections/role.h"
#include "governance/spork.h"
#include "mixwell/client.h"
#include "node/import.h"
#include "node/steps.h"
#include "quicklock/quicklock.h"
#include "util/args.h"
#include "util/cleanse.h"
#include "util/log.h"
#include "util/options.h"
#include "util/shutdown.h"
#include "util/threads.h"
#include "util/time.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/globals.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <filesystem>
#include <utility>

namespace
{
bool HaveTip()
{
    LOCK(cs_main);
    return chainActive.Tip() != nullptr;
}

void Prune(StartUp& start)
{
    if (!fPruneMode) return;
    LogPrintMessage("Unsetting NODE_NETWORK on prune mode\n");
    start.localServices = ServiceFlags(start.localServices & ~NODE_NETWORK);
    if (fReindex) return;
    uiInterface.InitMessage(_("Pruning blockstore..."));
    PruneAndFlush();
}

// The files that tell other programs what addresses hold follow the chain.
bool fFilesFollow = false;

bool StartCandyWorkers(StartUp& start)
{
    if (!VerifyDetailFile()) {
        return InitError("Verify detail.dat failed. Exiting\n" + GetHeightDir().string());
    }
    start.threads.create_thread([] { TraceThread("change", ThreadWriteChangeInfo); });
    start.threads.create_thread(
        [] { TraceThread("calculate-amount", ThreadCalculateAddressAmount); });
    fFilesFollow = true;
    return true;
}

}  // namespace

bool SetUpSporks(StartUp&)
{
    RegisterSporkMessages();
    // A node in lite mode hears of no change.
    if (!GetBoolOption("-litemode")) sporkManager.Load();
    if (!IsArgSet("-sporkkey")) return true;
    std::string secret = GetTextOption("-sporkkey");
    EraseArg("-sporkkey");
    const bool fits = sporkManager.SetPrivKey(secret);
    memory_cleanse(secret.data(), secret.size());
    return fits || InitError(_("Unable to sign spork message, wrong key?"));
}

bool StartImport(StartUp& start)
{
    Prune(start);
    if (!StartCandyWorkers(start)) return false;
    if (IsArgSet("-blocknotify")) uiInterface.NotifyBlockTip.connect(RunBlockNotifyCommand);

    std::vector<std::filesystem::path> files;
    for (const std::string& file : GetArgs("-loadblock")) files.emplace_back(file);
    boost::thread* const loader = start.threads.create_thread([files] {
        TraceThread("loadblk", [&files] {
            ThreadImport(files);
            TellTipThatStands();  // in lite mode no other thread does
            OfferPayments();      // StartWallet could not meanwhile
        });
    });
    // Mostly it has nothing to do, and then the node should not come up as one that imports.
    loader->try_join_for(boost::chrono::seconds(1));

    if (!HaveTip()) LogPrintMessage("Waiting for genesis block to be imported...\n");
    while (!HaveTip() && !fRequestShutdown) MilliSleep(10);
    return true;
}

void WriteCandyFiles()
{
    if (std::exchange(fFilesFollow, false)) WriteHeightFiles();
}

bool ReadFeatureSettings(StartUp&)
{
    const int level = GetNumberOption("-liquidityprovider");
    mixwellClient.nLiquidityProvider = level;
    if (level != 0) mixwellClient.nBlocksToWait = 15 * level;
    mixwellClient.fEnableMixwell = GetBoolOption("-enablemixwell");
    mixwellClient.fMixwellMultiSession = GetBoolOption("-mixwellmultisession");
    // A provider of liquidity mixes for ever.
    mixwellClient.nMixwellRounds =
        std::min<int64_t>(GetNumberOption("-mixwellrounds"), level != 0 ? 99999 : 16);
    mixwellClient.nMixwellAmount = GetNumberOption("-mixwellamount");
    fEnableQuicklock = GetBoolOption("-enablequicklock");
    nQuicklockDepth = GetNumberOption("-quicklockdepth");
    quicklock.AbstainAfterStart();
    fLiteMode = GetBoolOption("-litemode");
    if (fMasterNode && fLiteMode) return InitError("You can not start a masternode in litemode");
    LogPrintMessage("fLiteMode %d\n", fLiteMode);
    LogPrintMessage("nQuicklockDepth %d\n", nQuicklockDepth.load());
    LogPrintMessage("Mixwell rounds %d\n", mixwellClient.nMixwellRounds.load());
    LogPrintMessage("Mixwell amount %d\n", mixwellClient.nMixwellAmount.load());
    return true;
}
