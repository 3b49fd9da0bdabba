#include "util/misc_warning.h"
#include "util/args.h"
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
    std::string strCommand = GetArg("-alertnotify", std::string());
    if (strCommand.empty()) return;
    // The text comes from outside. Without quote characters in it, it stays one word of the shell.
    const std::string strQuoted = '\'' + SanitizeString(strMessage) + '\'';
    for (size_t at = 0; (at = strCommand.find("%s", at)) != std::string::npos;) {
        strCommand.replace(at, 2, strQuoted);
        at += strQuoted.size();
    }
    QueueCommand("-alertnotify", strCommand);
}
