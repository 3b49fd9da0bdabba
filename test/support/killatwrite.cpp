/*
 * Kills the process with SIGKILL just before its nth write to disk, so that neither this write nor
 * anything after it happens. KillAtWrite sets the countdown, and the functions at the end, which
 * take the place of the system's, lower it before they pass the call on. RunAndKill runs the work
 * in a forked child with its own copy of the countdown, so calling KillAtWrite inside the work
 * leaves the parent's alone.
 */
#include "support/killatwrite.h"

#include "storage/backgroundwriter.h"
#include "storage/databases.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/types.h>
#include <sys/uio.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <cstdio>
#include <stdexcept>
#include <string>

namespace
{
std::atomic<int> left = 0;

void Count()
{
    // With 3, two calls go through and the third is never made. Zero or less means off.
    if (left > 0 && --left == 0) kill(getpid(), SIGKILL);
}

// Sockets do not count, nor files that are only read, nor the log, to which the program appends.
void CountFor(int file)
{
    struct stat status;
    if (left <= 0 || fstat(file, &status) != 0 || !S_ISREG(status.st_mode)) return;
    const int flags = fcntl(file, F_GETFL);
    if ((flags & O_ACCMODE) != O_RDONLY && !(flags & O_APPEND)) Count();
}
}  // namespace

void KillAtWrite(int n)
{
    left = n;
}

bool RunAndKill(const std::function<void()>& work)
{
    indexWriter.Renew();  // its thread would be missing in the new process
    const pid_t child = fork();
    if (child == 0) {
        // A child that hangs dies of SIGALRM, and the parent then throws.
        alarm(60);
        // An exception must not unwind into the copy of the parent's callers; noexcept turns it
        // into an abort.
        [&]() noexcept { work(); }();
        _exit(0);
    }
    int status = 0;
    if (waitpid(child, &status, 0) == child) {
        if (WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL) return true;
        // The work ended before the countdown did.
        if (WIFEXITED(status) && WEXITSTATUS(status) == 0) return false;
    }
    throw std::runtime_error("the process ended with status " + std::to_string(status));
}

// Calls the function of the system that this program's own hides.
#define SYSTEM(name, ...)                                                                \
    static const auto real = reinterpret_cast<decltype(&name)>(dlsym(RTLD_NEXT, #name)); \
    return real(__VA_ARGS__)

extern "C" {
ssize_t write(int file, const void* from, size_t size)
{
    CountFor(file);
    SYSTEM(write, file, from, size);
}
ssize_t writev(int file, const iovec* from, int count)
{
    CountFor(file);
    SYSTEM(writev, file, from, count);
}
ssize_t pwrite(int file, const void* from, size_t size, off_t at)
{
    CountFor(file);
    SYSTEM(pwrite, file, from, size, at);
}
ssize_t pwrite64(int file, const void* from, size_t size, off64_t at)
{
    CountFor(file);
    SYSTEM(pwrite64, file, from, size, at);
}
int fsync(int file)
{
    CountFor(file);
    SYSTEM(fsync, file);
}
int fdatasync(int file)
{
    CountFor(file);
    SYSTEM(fdatasync, file);
}
int ftruncate(int file, off_t size) noexcept
{
    CountFor(file);
    SYSTEM(ftruncate, file, size);
}
int fflush(FILE* file)
{
    // A null file, which flushes all output streams, is not counted.
    if (file) CountFor(fileno(file));
    SYSTEM(fflush, file);
}
int fclose(FILE* file)
{
    CountFor(fileno(file));
    SYSTEM(fclose, file);
}
int rename(const char* from, const char* to) noexcept
{
    // There is no descriptor to check, so any path counts.
    Count();
    SYSTEM(rename, from, to);
}
int unlink(const char* path) noexcept
{
    Count();
    SYSTEM(unlink, path);
}
int remove(const char* path) noexcept
{
    Count();
    SYSTEM(remove, path);
}
}
