#include "wallet/storage/filelock.h"

#include "util/sync.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace fs = std::filesystem;

static CCriticalSection cs_lockedFile;
static int lockedFile = -1;

static bool IsLocked(const fs::path& file)
{
    struct stat locked, other;
    return fstat(lockedFile, &locked) == 0 && stat(file.c_str(), &other) == 0 &&
           locked.st_dev == other.st_dev && locked.st_ino == other.st_ino;
}

// The database opens and closes the file as it likes, which would end a lock of fcntl's kind.
bool LockWalletFile(const fs::path& file)
{
    LOCK(cs_lockedFile);
    if (IsLocked(file)) return true;
    const int descriptor = open(file.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (descriptor < 0) return true;
    if (flock(descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        close(descriptor);
        return false;
    }
    if (lockedFile >= 0) close(lockedFile);
    lockedFile = descriptor;
    return true;
}

void PassWalletLock(const fs::path& from, const fs::path& to)
{
    LOCK(cs_lockedFile);
    if (IsLocked(from)) LockWalletFile(to);
}
