#include "util/fatalerror.h"

#include "util/log.h"
#include "util/misc_warning.h"
#include "util/shutdown.h"
#include "util/ui_interface.h"

bool AbortWithFatalError(const std::string& message, const std::string& userMessage)
{
    StartShutdown();
    SetMiscWarning(message);
    LogPrintMessage("*** %s\n", message);
    QueueMessageBox(userMessage.empty()
                        ? _("Error: A fatal internal error occurred, see debug.log for details")
                        : userMessage,
                    "", CClientUIInterface::STYLE_ERROR);
    return false;
}
