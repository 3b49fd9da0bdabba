#pragma once

#include <cstddef>

// Overwrites memory that held a secret. The optimiser cannot remove the write.
void memory_cleanse(void* ptr, size_t len);

// For secrets on their way through code that copies them and knows nothing of it: from Begin until
// the scope ends, the thread wipes all memory that it frees, and then its stack below the scope.
class CleanseFreed
{
public:
    CleanseFreed() = default;
    ~CleanseFreed();
    CleanseFreed(const CleanseFreed&) = delete;
    CleanseFreed& operator=(const CleanseFreed&) = delete;

    static void Begin();
};
