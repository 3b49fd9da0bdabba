#include "node/init.h"

#include "node/steps.h"
#include "util/shutdown.h"
#include "util/ui_interface.h"

bool InitError(const std::string& message)
{
    uiInterface.ThreadSafeMessageBox(message, "", CClientUIInterface::STYLE_ERROR);
    return false;
}

void InitWarning(const std::string& message)
{
    QueueMessageBox(message, "", CClientUIInterface::STYLE_WARNING);
}

// One step on each line.
// clang-format off
static constexpr bool (*STEPS[])(StartUp&) = {
    PrepareProcess,
    ReadSettings,
    StartLibraries,
    CheckWalletName,
    OpenDataDirectory,
    CheckFilesInReach,
    SetUpSporks,
    ReadMasternodeSettings,
    StartWorkers,
    StartServers,
    VerifyWallet,
    SetUpNetwork,
    LoadChainState,
    LoadWallet,
    FreezeCollaterals,
    ReadFeatureSettings,
    StartImport,
    LoadCaches,
    TellTip,
    StartMasternodeServices,
    CheckLoadedState,
    StartNetwork,
    StartMiners,
    FinishStart,
};
// clang-format on

bool AppInit2(boost::thread_group& threadGroup, CScheduler& scheduler)
{
    StartUp start{threadGroup, scheduler};
    for (const auto step : STEPS) {
        if (!step(start)) return false;
    }
    return !fRequestShutdown;
}
