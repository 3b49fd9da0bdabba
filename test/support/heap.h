#pragma once

#include <malloc.h>

#include <cstddef>

// What the program holds on the heap, in bytes. The sanitizers' allocators say 0.
inline size_t GetHeapBytes()
{
    const auto heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
}
