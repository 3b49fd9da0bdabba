#include "util/cleanse.h"

#include <malloc.h>
#include <openssl/crypto.h>

#include <cstdlib>
#include <new>
#include <utility>

static constinit thread_local bool fCleanseFreed = false;

void memory_cleanse(void* ptr, size_t len)
{
    OPENSSL_cleanse(ptr, len);
}

CleanseFreed::~CleanseFreed()
{
    if (!std::exchange(fCleanseFreed, false)) return;
    // Functions that have returned, and the linker at their first call, left more on the stack.
    unsigned char below[1 << 16];
    memory_cleanse(below, sizeof(below));
}

void CleanseFreed::Begin()
{
    fCleanseFreed = true;
}

// The other forms call these, or bring their own pairs where a sanitizer replaces them.
void* operator new(size_t size)
{
    while (true) {
        if (void* const memory = std::malloc(size > 0 ? size : 1)) return memory;
        const std::new_handler handler = std::get_new_handler();
        if (!handler) throw std::bad_alloc();
        handler();
    }
}

void* operator new(size_t size, const std::nothrow_t&) noexcept
{
    try {
        return operator new(size);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

void operator delete(void* memory) noexcept
{
    if (fCleanseFreed && memory) memory_cleanse(memory, malloc_usable_size(memory));
    std::free(memory);
}

void operator delete(void* memory, size_t) noexcept
{
    operator delete(memory);
}

void operator delete(void* memory, const std::nothrow_t&) noexcept
{
    operator delete(memory);
}
