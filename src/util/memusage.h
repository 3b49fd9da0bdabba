#pragma once

#include <cstddef>

// What the allocator takes for a block of that many bytes. Caches and the memory pool account for
// their memory with it.
constexpr size_t MallocUsage(size_t bytes)
{
    return bytes == 0 ? 0 : (bytes + 31) / 16 * 16;
}
