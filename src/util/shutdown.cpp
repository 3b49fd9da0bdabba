#include "util/shutdown.h"

#include "util/time.h"

std::atomic<bool> fRequestShutdown{false};
std::atomic<bool> fEndedBySignal{false};
std::atomic<bool> fRestartRequested{false};

void StartShutdown()
{
    fRequestShutdown = true;
}

bool ShutdownRequested()
{
    return fRequestShutdown || fRestartRequested;
}

bool AwaitLock(const std::function<bool()>& tryLock)
{
    constexpr int64_t WAIT_MILLIS = 10000;
    constexpr int64_t POLL_MILLIS = 100;
    for (int64_t waited = 0; !tryLock(); waited += POLL_MILLIS) {
        if (waited >= WAIT_MILLIS || ShutdownRequested()) return false;
        MilliSleep(POLL_MILLIS);
    }
    return true;
}
