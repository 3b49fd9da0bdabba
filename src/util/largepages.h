// Memory for what takes tens of megabytes and is touched all over.
#pragma once

#include <cstddef>
#include <memory_resource>

// Asks the system for large pages: a fresh small one costs a fault of its own, and each visit to
// many of them costs a look at the page table. Below one such page it is the ordinary heap.
class LargePages final : public std::pmr::memory_resource
{
public:
    // Lives as long as the process.
    static LargePages& Instance();

private:
    void* do_allocate(size_t bytes, size_t alignment) override;
    void do_deallocate(void* pointer, size_t bytes, size_t alignment) override;
    bool do_is_equal(const memory_resource& other) const noexcept override
    {
        return this == &other;
    }
};
