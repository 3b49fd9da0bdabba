#include "util/misc_warning.h"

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
