#include "node/init.h"

#include "node/steps.h"
#include "rpc/server.h"
#include "util/shutdown.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "validation/globals.h"

bool InitError(const std::string& message)
{
    uiInterface.ThreadSafeMessageBox(message, "", CClientUIInterface::STYLE_ERROR);
    return false;
}

void InitWarning(const std::string& message)
{
    uiInterface.ThreadSafeMessageBox(message, "", CClientUIInterface::STYLE_WARNING);
}

bool AppInit2(boost::thread_group& threadGroup, CScheduler& scheduler, bool fHaveGUIIn)
{
    fHaveGUI = fHaveGUIIn;
    StartUp start{threadGroup, scheduler};
    for (const auto step : {
             CheckAbsentParts,
             PrepareProcess,
             ReadSettings,
             StartLibraries,
             OpenDataDirectory,
             StartWorkers,
             StartServers,
             SetUpNetwork,
             LoadChainState,
             StartImport,
             ReadFeatureSettings,
             StartNetwork,
         }) {
        if (!step(start)) return false;
    }
    SetRPCWarmupFinished();
    uiInterface.InitMessage(_("Done loading"));
    return !fRequestShutdown;
}
