#pragma once

#include <cstddef>

// What the allocator takes for a block of that many bytes. Caches and the memory pool account for
// their memory with it.
constexpr size_t MallocUsage(size_t bytes)
{
    return bytes == 0 ? 0 : (bytes + 31) / 16 * 16;
}

// The same for one element of a std::set or std::map: it has four words beside its value.
template <typename Container>
constexpr size_t NodeUsage = MallocUsage(4 * sizeof(void*) +
                                         sizeof(typename Container::value_type));
