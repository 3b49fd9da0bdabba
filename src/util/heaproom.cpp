#include "util/heaproom.h"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <limits>

void SetupHeap()
{
    // Else the heap raises this limit by and by, and keeps large blocks when they are freed.
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
    mallopt(M_TRIM_THRESHOLD, 2 << 20);
    mallopt(M_TOP_PAD, 128 << 10);
}

HeapRoom::HeapRoom(size_t bytes)
{
    constexpr uintptr_t LARGE_PAGE = 2 << 20;
    constexpr size_t BLOCK = 4 << 20;  // the heap has none like it, so it grows, and by the room
    constexpr size_t MOST = std::numeric_limits<int>::max() / 2;
    if (bytes < 4 * LARGE_PAGE) return;
    mallopt(M_MMAP_THRESHOLD, 2 * BLOCK);
    mallopt(M_TOP_PAD, static_cast<int>(std::min(bytes, MOST)));
    const auto end = [] { return reinterpret_cast<uintptr_t>(sbrk(0)); };
    const uintptr_t begin = (end() + LARGE_PAGE - 1) / LARGE_PAGE * LARGE_PAGE;
    void* volatile block = std::malloc(BLOCK);
    std::free(block);
    if (begin < end()) madvise(reinterpret_cast<void*>(begin), end() - begin, MADV_HUGEPAGE);
}
