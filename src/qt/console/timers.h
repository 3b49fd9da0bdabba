#pragma once

#include "rpc/timer.h"
#include "util/scheduler.h"

#include <boost/thread/thread.hpp>

// Runs what commands leave for later while there is no HTTP server to do it. It has a thread of its
// own, so that neither a long command nor a busy window keeps a wallet unlocked.
//
// Registered as long as it lives. Its timers may outlive it, and then never fire.
class QtRPCTimerInterface final : public RPCTimerInterface
{
public:
    QtRPCTimerInterface();
    ~QtRPCTimerInterface() override;

    const char* Name() override { return "Qt"; }
    RPCTimerBase* NewTimer(const std::function<void()>& func, int64_t millis) override;

    // For good; waits for a function that is running.
    void stop();

private:
    CScheduler scheduler;
    boost::thread thread;
};
