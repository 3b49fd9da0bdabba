#pragma once

#include "rpc/timer.h"

#include <cstdint>
#include <functional>
#include <map>
#include <utility>
#include <vector>

// Timers that go off when the test says so.
class ManualTimers : public RPCTimerInterface
{
public:
    class Timer : public RPCTimerBase
    {
    public:
        Timer(ManualTimers& owner, int id) : owner(owner), id(id) {}
        ~Timer() override { owner.pending.erase(id); }

    private:
        ManualTimers& owner;
        const int id;
    };

    ManualTimers() { RPCRegisterTimerInterface(this); }
    ~ManualTimers() override { RPCUnregisterTimerInterface(this); }
    const char* Name() override { return "manual"; }
    RPCTimerBase* NewTimer(const std::function<void()>& func, int64_t millis) override
    {
        delays.push_back(millis);
        pending[++count] = func;
        return new Timer(*this, count);
    }
    void Fire()
    {
        for (const auto& [id, func] : std::exchange(pending, {})) func();
    }

    std::vector<int64_t> delays;
    std::map<int, std::function<void()>> pending;
    int count = 0;
};
