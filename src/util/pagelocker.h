// Keeps memory that holds secrets out of the swap space and out of core dumps.
#pragma once

#include "util/cleanse.h"

#include <cassert>
#include <cstddef>
#include <cstdint>
#include <map>
#include <mutex>

// Counts the locks on each page, so that a page stays locked until the last secret on it is gone.
// The back end locks and unlocks whole pages; a page that it cannot lock is counted all the same
// and stays swappable. Any thread may call; every LockRange is matched by one UnlockRange over the
// same bytes.
template <class Locker>
class LockedPageManagerBase
{
public:
    explicit LockedPageManagerBase(size_t page_size)
        : page_size(page_size), page_mask(~(page_size - 1))
    {
        assert(!(page_size & (page_size - 1)));
    }

    void LockRange(void* pointer, size_t length)
    {
        ForEachPage(pointer, length, [this](uintptr_t page) {
            if (++histogram[page] == 1) locker.Lock(reinterpret_cast<void*>(page), page_size);
        });
    }

    void UnlockRange(void* pointer, size_t length)
    {
        ForEachPage(pointer, length, [this](uintptr_t page) {
            auto it = histogram.find(page);
            assert(it != histogram.end());
            if (--it->second == 0) {
                locker.Unlock(reinterpret_cast<void*>(page), page_size);
                histogram.erase(it);
            }
        });
    }

    // The number of pages that are locked now.
    int GetLockedPageCount()
    {
        std::lock_guard lock(mutex);
        return static_cast<int>(histogram.size());
    }

protected:
    Locker locker;

private:
    template <class Function>
    void ForEachPage(void* pointer, size_t length, Function function)
    {
        if (length == 0) return;
        std::lock_guard lock(mutex);
        const auto begin = reinterpret_cast<uintptr_t>(pointer);
        const uintptr_t last = (begin + length - 1) & page_mask;
        for (uintptr_t page = begin & page_mask; page <= last; page += page_size) function(page);
    }

    std::mutex mutex;
    const size_t page_size;
    const uintptr_t page_mask;
    std::map<uintptr_t, int> histogram;  // page address to its number of locks, at least 1
};

// The operating system's page locking.
class MemoryPageLocker
{
public:
    bool Lock(const void* address, size_t length);
    bool Unlock(const void* address, size_t length);
};

class LockedPageManager : public LockedPageManagerBase<MemoryPageLocker>
{
public:
    // Created on first use and never destroyed: globals may release their secrets last of all.
    static LockedPageManager& Instance();

private:
    LockedPageManager();
};

// For an object that keeps a secret in itself. Many small secrets are better off in SecureVector or
// secure_allocator memory, which shares locked pages.
template <typename T>
void LockObject(T& object)
{
    LockedPageManager::Instance().LockRange(&object, sizeof(T));
}

// Wipes the object, too.
template <typename T>
void UnlockObject(T& object)
{
    memory_cleanse(&object, sizeof(T));
    LockedPageManager::Instance().UnlockRange(&object, sizeof(T));
}

// Locked memory for secrets of any size. Small ones share pages that stay locked, without a system
// call for each. Throws std::bad_alloc. Freeing wipes; it takes the length that was asked for.
void* LockedAllocate(size_t length);
void LockedFree(void* pointer, size_t length);
