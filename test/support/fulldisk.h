#pragma once

#include <sys/resource.h>

// While it lives, no file of this process can grow beyond the limit: writing fails as on a full
// disk.
class FullDisk
{
public:
    explicit FullDisk(rlim_t bytes);
    ~FullDisk();
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    rlimit old;
    void (*oldHandler)(int);
};
