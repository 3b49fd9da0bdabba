#include "util/logquota.h"

#include <algorithm>
#include <utility>

#include "util/log.h"
#include "util/time.h"

namespace
{
thread_local LogQuota* current = nullptr;
}

LogQuota::LogQuota(int64_t burstBytes, int64_t bytesPerSecond, LogQuota* parent)
    : burstBytes(burstBytes),
      bytesPerSecond(bytesPerSecond),
      parent(parent),
      left(burstBytes),
      refillTime(GetSteadyMicros())
{
}

LogQuota::Scope::Scope(LogQuota* quota) : outer(std::exchange(current, quota)) {}

LogQuota::Scope::~Scope()
{
    current = outer;
}

bool LogQuota::Admit(size_t bytes)
{
    return !current || fDebug || current->Take(bytes);
}

bool LogQuota::Take(int64_t bytes)
{
    if (const int64_t seconds = (GetSteadyMicros() - refillTime) / 1000000; seconds > 0) {
        left = std::min(burstBytes, left + seconds * bytesPerSecond);
        refillTime += seconds * 1000000;
    }
    // Silent until half has come back, so that the notice below is rare too.
    if (exhausted && left < burstBytes / 2) return false;
    exhausted = bytes > left;
    if (exhausted) {
        const Scope notice(parent);
        LogPrintStr("Peers cause too many log lines, leaving some out; -debug shows all\n");
        return false;
    }
    left -= bytes;
    return !parent || parent->Take(bytes);
}
