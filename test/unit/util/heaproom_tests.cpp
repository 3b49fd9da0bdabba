#include "util/heaproom.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstddef>
#include <cstdlib>

namespace
{

TEST(HeapRoom, GoesBackWhenItWasNotNeeded)
{
    constexpr ptrdiff_t ROOM = 256 << 20;
    SetupHeap();
    const auto* const before = static_cast<char*>(sbrk(0));
    {
        const HeapRoom room(ROOM);
    }
    void* volatile block = std::malloc(512 << 10);
    std::free(block);  // the heap looks at its size whenever much of it gets free
    EXPECT_LT(static_cast<char*>(sbrk(0)) - before, ROOM / 8);
}

}  // namespace
