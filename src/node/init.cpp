#include "node/init.h"

#include "node/steps.h"
#include "util/shutdown.h"
#include "util/translation.h"
#include "util/ui_interface.h"

#include <boost/thread/exceptions.hpp>

#include <system_error>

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

static bool RefuseWithoutThreads()
{
    return InitError(
        _("The system lets this program have no more threads. End other programs, or raise the "
          "limit of processes, and start again."));
}

bool AppInit2(boost::thread_group& threadGroup, CScheduler& scheduler)
{
    StartUp start{threadGroup, scheduler};
    try {
        for (const auto step : STEPS) {
            if (!step(start)) return false;
        }
    } catch (const boost::thread_resource_error&) {
        return RefuseWithoutThreads();
    } catch (const std::system_error& e) {
        if (e.code() != std::errc::resource_unavailable_try_again) throw;
        return RefuseWithoutThreads();
    }
    return !fRequestShutdown;
}
