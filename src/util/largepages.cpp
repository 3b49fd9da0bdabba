#include "util/largepages.h"

#include <sys/mman.h>

#include <algorithm>
#include <new>

static constexpr size_t LARGE_PAGE = 2 << 20;

static std::align_val_t Alignment(size_t bytes, size_t wanted)
{
    return std::align_val_t(bytes < LARGE_PAGE ? wanted : std::max(wanted, LARGE_PAGE));
}

LargePages& LargePages::Instance()
{
    static auto* instance = new LargePages;
    return *instance;
}

void* LargePages::do_allocate(size_t bytes, size_t alignment)
{
    void* const pointer = ::operator new(bytes, Alignment(bytes, alignment));
    if (bytes >= LARGE_PAGE) madvise(pointer, bytes, MADV_HUGEPAGE);  // no loss if it fails
    return pointer;
}

void LargePages::do_deallocate(void* pointer, size_t bytes, size_t alignment)
{
    ::operator delete(pointer, Alignment(bytes, alignment));
}
