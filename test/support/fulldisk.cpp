/*
 * Lowers only the soft limit on file size; with SIGXFSZ ignored, writes beyond it fail with EFBIG.
 */
#include "support/fulldisk.h"

#include <csignal>

FullDisk::FullDisk(rlim_t bytes) : oldHandler(std::signal(SIGXFSZ, SIG_IGN))
{
    getrlimit(RLIMIT_FSIZE, &old);
    const rlimit small{bytes, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
}

FullDisk::~FullDisk()
{
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, oldHandler);
}
