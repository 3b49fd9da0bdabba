#include "util/misc_warning.h"
#include "util/process.h"
#include "util/strencodings.h"

#include <mutex>

static std::mutex warningMutex;
static std::string strMiscWarning;

void SetMiscWarning(const std::string& warning)
{
    std::lock_guard lock(warningMutex);
    strMiscWarning = warning;
}

std::string GetMiscWarning()
{
    std::lock_guard lock(warningMutex);
    return strMiscWarning;
}

void AlertNotify(const std::string& strMessage)
{
    // The text comes from outside. Without quote characters in it, it stays one word of the shell.
    RunNotifyCommand("-alertnotify", '\'' + SanitizeString(strMessage) + '\'');
}
