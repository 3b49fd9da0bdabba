#pragma once

#include <sys/resource.h>

#include <algorithm>
#include <cstddef>
#include <filesystem>

// Of this process, which holds both ends of each connection.
inline size_t CountOpenFiles()
{
    return std::ranges::distance(std::filesystem::directory_iterator("/proc/self/fd"));
}

// While it lives, this process may open only so many more files.
class FewFiles
{
public:
    explicit FewFiles(size_t more)
    {
        getrlimit(RLIMIT_NOFILE, &before);
        const rlimit few{CountOpenFiles() + more, before.rlim_max};
        setrlimit(RLIMIT_NOFILE, &few);
    }
    ~FewFiles() { setrlimit(RLIMIT_NOFILE, &before); }

private:
    rlimit before;
};
