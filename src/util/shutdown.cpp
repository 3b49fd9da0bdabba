#include "util/shutdown.h"

std::atomic<bool> fRequestShutdown{false};
std::atomic<bool> fRestartRequested{false};

void StartShutdown()
{
    fRequestShutdown = true;
}

bool ShutdownRequested()
{
    return fRequestShutdown || fRestartRequested;
}
