// The request to end the program. Setting it is all that a signal handler or a deep caller does;
// the main loop notices it and shuts down in order.
#pragma once

#include <atomic>
#include <functional>

extern std::atomic<bool> fRequestShutdown;
// The request came from outside, so nobody need be there to read anything.
extern std::atomic<bool> fEndedBySignal;
// Set once the ordered shutdown has begun; ShutdownRequested() then stays true for good.
extern std::atomic<bool> fRestartRequested;

void StartShutdown();
bool ShutdownRequested();

// Takes a lock as soon as it is free. A program that has ended, or is starting this one anew, keeps
// its locks until the very end. False after ten seconds, or when this program is to end.
bool AwaitLock(const std::function<bool()>& tryLock);
