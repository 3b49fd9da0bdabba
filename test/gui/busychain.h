#pragma once

#include "chain/chain.h"

#include <chrono>
#include <future>

// Another thread holds cs_main until it is released, or gives up after half a minute.
class BusyChain
{
public:
    BusyChain() { locked.get_future().wait(); }

    // False when it had given up: the caller must have waited for the lock.
    [[nodiscard]] bool releaseInTime()
    {
        done.set_value();
        return inTime.get();
    }

private:
    std::promise<void> locked, done;
    std::future<bool> inTime = std::async(std::launch::async, [this] {
        LOCK(cs_main);
        locked.set_value();
        return done.get_future().wait_for(std::chrono::seconds(30)) == std::future_status::ready;
    });
};
