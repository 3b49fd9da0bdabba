// The lock types of the program and their scoped guards.
//
// Order in which locks are taken, when one thread needs several:
//   cs_main; the wallet's; mixing's (server or client); governance's; Quicklock's; the masternode
//   list's; the masternode payments'; the memory pool's.
// The connection manager's node list and then the locks of one peer come after all of these, so a
// walk over the peers asks for none of them. Masternode entries and governance objects have no lock
// of their own; a thread that checks an entry or asks for a rank takes cs_main first.
// A thread that holds the pool's lock takes none of those above. Address manager, ban list, byte
// counters, network time, sporks, log, options and everything in util/ are leaves: nothing else is
// locked under them. No thread connects, calls out, waits for a user or joins another under a lock.
// Destroying a lock that some thread still holds is a programming error.
#pragma once

#include <condition_variable>
#include <mutex>
#include <type_traits>

// The general lock. The thread that holds it may take it again.
using CCriticalSection = std::recursive_mutex;

#define KOVA_JOIN_NAME_(a, b) a##b
#define KOVA_JOIN_NAME(a, b) KOVA_JOIN_NAME_(a, b)
#define KOVA_GUARD(cs) std::unique_lock<std::remove_cvref_t<decltype(cs)>>

// Holds a lock until the end of the block.
#define LOCK(cs) KOVA_GUARD(cs) KOVA_JOIN_NAME(scoped_lock_, __COUNTER__)(cs)
// Takes two locks, the first one first.
#define LOCK2(cs1, cs2) \
    LOCK(cs1);          \
    LOCK(cs2)
// Tries once, without waiting: TRY_LOCK(cs_main, lock); if (!lock) return;
#define TRY_LOCK(cs, name) KOVA_GUARD(cs) name(cs, std::try_to_lock)

// A counting semaphore. Its wait is no interruption point: the shutdown posts it.
class CSemaphore
{
public:
    explicit CSemaphore(int initial) : count(initial) {}

    void wait()
    {
        std::unique_lock lock(mutex);
        condition.wait(lock, [this] { return count >= 1; });
        --count;
    }

    bool try_wait()
    {
        std::lock_guard lock(mutex);
        if (count < 1) return false;
        --count;
        return true;
    }

    void post()
    {
        {
            std::lock_guard lock(mutex);
            ++count;
        }
        condition.notify_one();
    }

private:
    std::mutex mutex;
    std::condition_variable condition;
    int count;
};

// Holds at most one unit of a semaphore and gives it back at the end. Not shared between threads.
class CSemaphoreGrant
{
public:
    CSemaphoreGrant() = default;
    explicit CSemaphoreGrant(CSemaphore& from, bool fTry = false) : semaphore(&from)
    {
        if (fTry) {
            fHeld = from.try_wait();
        } else {
            from.wait();
            fHeld = true;
        }
    }
    ~CSemaphoreGrant() { Release(); }
    CSemaphoreGrant(const CSemaphoreGrant&) = delete;
    CSemaphoreGrant& operator=(const CSemaphoreGrant&) = delete;

    void Release()
    {
        if (fHeld) semaphore->post();
        fHeld = false;
    }

    // Hands the unit over; what the target held is given back first.
    void MoveTo(CSemaphoreGrant& target)
    {
        target.Release();
        target.semaphore = semaphore;
        target.fHeld = fHeld;
        fHeld = false;
    }

    explicit operator bool() const { return fHeld; }

private:
    CSemaphore* semaphore = nullptr;
    bool fHeld = false;
};
