// Bounds what strangers can make the node write to its log. Without effect under -debug.
#pragma once

#include <cstddef>
#include <cstdint>

// So many bytes at once, and a trickle after that. Used by one thread.
class LogQuota
{
public:
    // What is written also counts against the parent, which must outlive this one.
    LogQuota(int64_t burstBytes, int64_t bytesPerSecond, LogQuota* parent = nullptr);

    // While it lives, what the thread logs is charged to the quota. Null lifts the bound, for
    // what must be logged in any case.
    class Scope
    {
    public:
        explicit Scope(LogQuota* quota);
        ~Scope();
        Scope(const Scope&) = delete;

    private:
        LogQuota* const outer;
    };

    // Whether the calling thread may write a message of that size now. Logs when it begins to
    // refuse.
    static bool Admit(size_t bytes);

private:
    bool Take(int64_t bytes);

    const int64_t burstBytes;
    const int64_t bytesPerSecond;
    LogQuota* const parent;
    int64_t left;
    int64_t refillTime;  // microseconds
    bool exhausted = false;
};
