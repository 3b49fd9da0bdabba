// Callbacks that a command leaves behind, run later on the event loop of a server.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

// A pending callback. Destroying it cancels the callback and never waits for one that is just
// running: the thread that destroys it may hold locks that the callback wants.
class RPCTimerBase
{
public:
    virtual ~RPCTimerBase() = default;
};

// A source of timers, owned by the code that registers it.
class RPCTimerInterface
{
public:
    virtual ~RPCTimerInterface() = default;
    virtual const char* Name() = 0;
    // Calls the function once, on a thread of its own; the caller owns the timer.
    virtual RPCTimerBase* NewTimer(const std::function<void()>& func, int64_t millis) = 0;
};

// The interface registered last runs the timers.
void RPCRegisterTimerInterface(RPCTimerInterface* iface);
void RPCUnregisterTimerInterface(RPCTimerInterface* iface);

// Runs the function after the seconds (a negative number counts as 0). A pending callback of the
// same name is replaced. One that has just begun to run is not stopped: a callback that a newer one
// may replace checks under its own lock whether it is still wanted. Throws a JSONRPCError when
// nobody can run it or the server has stopped.
void RPCRunLater(const std::string& name, const std::function<void()>& func, int64_t seconds);

// Cancels all pending callbacks and refuses or accepts new ones; for StartRPC and StopRPC.
void RPCEnableTimers(bool enable);
