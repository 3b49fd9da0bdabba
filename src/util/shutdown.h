// The request to end the program. Setting it is all that a signal handler or a deep caller does;
// the main loop notices it and shuts down in order.
#pragma once

#include <atomic>

extern std::atomic<bool> fRequestShutdown;
// Set once the ordered shutdown has begun; ShutdownRequested() then stays true for good.
extern std::atomic<bool> fRestartRequested;

void StartShutdown();
bool ShutdownRequested();
