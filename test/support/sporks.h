#pragma once

#include "governance/spork.h"

// Gives a spork a value, as if its signed message had come, until it goes. 0 switches one on.
class ScopedSpork
{
public:
    static constexpr int64_t OFF = 4070908800;

    ScopedSpork(int id, int64_t value) : id(id), before(sporkManager.GetSporkValue(id))
    {
        Set(value);
    }
    ~ScopedSpork() { Set(before); }
    ScopedSpork(const ScopedSpork&) = delete;
    ScopedSpork& operator=(const ScopedSpork&) = delete;

    void Set(int64_t value)
    {
        static int64_t time = 0;
        while (!sporkManager.Store({id, value, ++time, {}})) time *= 2;
    }

private:
    const int id;
    const int64_t before;
};
