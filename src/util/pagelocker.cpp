#include "util/pagelocker.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <bit>
#include <new>

bool MemoryPageLocker::Lock(const void* address, size_t length)
{
    madvise(const_cast<void*>(address), length, MADV_DONTDUMP);
    return mlock(address, length) == 0;
}

bool MemoryPageLocker::Unlock(const void* address, size_t length)
{
    madvise(const_cast<void*>(address), length, MADV_DODUMP);
    return munlock(address, length) == 0;
}

static size_t PageSize()
{
    return static_cast<size_t>(sysconf(_SC_PAGESIZE));
}

LockedPageManager::LockedPageManager() : LockedPageManagerBase(PageSize()) {}

LockedPageManager& LockedPageManager::Instance()
{
    static auto* instance = new LockedPageManager;
    return *instance;
}

// Blocks of a few fixed sizes, cut from chunks of pages that stay locked for the life of the
// process and are reused. A private key costs neither a system call nor most of a page.
class SmallBlockPool
{
public:
    static constexpr size_t LARGEST = 1024;

    static SmallBlockPool& Instance()
    {
        static auto* instance = new SmallBlockPool;  // outlives every global secret
        return *instance;
    }

    void* Allocate(size_t length)
    {
        const size_t kind = Kind(length);
        std::lock_guard lock(mutex);
        if (!free[kind]) AddChunk(kind);
        FreeBlock* block = free[kind];
        free[kind] = block->next;
        return block;
    }

    void Free(void* pointer, size_t length)
    {
        const size_t kind = Kind(length);
        std::lock_guard lock(mutex);
        free[kind] = new (pointer) FreeBlock{free[kind]};
    }

private:
    struct FreeBlock {
        FreeBlock* next;
    };
    static constexpr size_t SMALLEST = 32;

    // 0 for up to 32 bytes, 1 for up to 64, and so on.
    static size_t Kind(size_t length)
    {
        return std::bit_width((std::max(length, SMALLEST) - 1) / SMALLEST);
    }

    void AddChunk(size_t kind)
    {
        const size_t page = PageSize();
        const size_t size = std::max<size_t>(page, 16384);
        auto* chunk = static_cast<char*>(::operator new(size, std::align_val_t(page)));
        LockedPageManager::Instance().LockRange(chunk, size);
        const size_t step = SMALLEST << kind;
        for (size_t at = 0; at < size; at += step) {
            free[kind] = new (chunk + at) FreeBlock{free[kind]};
        }
    }

    std::mutex mutex;
    std::array<FreeBlock*, 6> free{};
};

void* LockedAllocate(size_t length)
{
    if (length <= SmallBlockPool::LARGEST) return SmallBlockPool::Instance().Allocate(length);
    void* pointer = ::operator new(length);
    LockedPageManager::Instance().LockRange(pointer, length);
    return pointer;
}

void LockedFree(void* pointer, size_t length)
{
    if (!pointer) return;
    memory_cleanse(pointer, length);
    if (length <= SmallBlockPool::LARGEST) {
        SmallBlockPool::Instance().Free(pointer, length);
    } else {
        LockedPageManager::Instance().UnlockRange(pointer, length);
        ::operator delete(pointer);
    }
}
