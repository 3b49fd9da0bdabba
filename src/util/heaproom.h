#pragma once

#include <cstddef>

// The heap's ordinary settings, from the start of the process on.
void SetupHeap();

// Room for whoever fills the heap with many megabytes of small pieces. While it exists, the heap of
// the main thread lies in large pages there: a fresh small one costs a fault of its own. What was
// not needed takes no memory.
class HeapRoom
{
public:
    explicit HeapRoom(size_t bytes);
    ~HeapRoom() { SetupHeap(); }
    HeapRoom(const HeapRoom&) = delete;
    HeapRoom& operator=(const HeapRoom&) = delete;
};
