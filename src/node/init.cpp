#include "node/init.h"

#include "node/steps.h"
#include "util/log.h"
#include "util/shutdown.h"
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
             SetUpNetwork,
             LoadChainState,
             StartImport,
             ReadFeatureSettings,
             StartNetwork,
         }) {
        if (!step(start)) return false;
    }
    uiInterface.InitMessage(_("Done loading"));
    return !fRequestShutdown;
}
