#include "wallet/storage/refusals.h"

#include <db_cxx.h>
#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdarg>
#include <cstdlib>
#include <system_error>
#include <vector>

namespace fs = std::filesystem;

namespace
{

std::atomic<int> firstError;

// Other errors, such as that of a missing file, come from what the files hold.
bool IsRefusal(int error)
{
    switch (error) {
        case EACCES:
        case EDQUOT:
        case EFBIG:
        case EIO:
        case EMFILE:
        case ENFILE:
        case ENOMEM:
        case ENOSPC:
        case EPERM:
        case EROFS:
            return true;
    }
    return false;
}

template <typename Result>
Result Noted(Result result)
{
    int none = 0;
    if (result < 0 && IsRefusal(errno)) firstError.compare_exchange_strong(none, errno);
    return result;
}

template <typename Call>
auto Change(Call call) -> decltype(call())
{
    if (firstError == 0) return Noted(call());
    errno = firstError;
    return -1;
}

int Open(const char* path, int flags, ...)
{
    va_list arguments;
    va_start(arguments, flags);
    const mode_t mode = va_arg(arguments, int);
    va_end(arguments);
    return Noted(open(path, flags | O_CLOEXEC, mode));
}

// The database takes less than the whole for an error, and has none for it.
ssize_t Write(int file, const void* from, size_t size)
{
    for (size_t done = 0; done < size;) {
        const ssize_t written =
            Change([=] { return write(file, static_cast<const char*>(from) + done, size - done); });
        if (written < 0) return -1;
        done += written;
    }
    return size;
}

void* Reallocate(void* old, size_t size)
{
    void* const memory = std::realloc(old, size);
    if (!memory) Noted(-1);
    return memory;
}

}  // namespace

CRefusalWatch::CRefusalWatch()
{
    firstError = 0;
    db_env_set_func_open(Open);
    db_env_set_func_realloc(Reallocate);
    db_env_set_func_pwrite([](int file, const void* from, size_t size, off_t at) {
        return Change([=] { return pwrite(file, from, size, at); });
    });
    db_env_set_func_write(Write);
    db_env_set_func_fsync([](int file) { return Change([=] { return fdatasync(file); }); });
    db_env_set_func_ftruncate(
        [](int file, off_t size) { return Change([=] { return ftruncate(file, size); }); });
    db_env_set_func_unlink([](const char* path) { return Change([=] { return unlink(path); }); });
}

CRefusalWatch::~CRefusalWatch()
{
    db_env_set_func_open(nullptr);
    db_env_set_func_realloc(nullptr);
    db_env_set_func_pwrite(nullptr);
    db_env_set_func_write(nullptr);
    db_env_set_func_fsync(nullptr);
    db_env_set_func_ftruncate(nullptr);
    db_env_set_func_unlink(nullptr);
}

int CRefusalWatch::Error() const
{
    return firstError;
}

void CRefusalWatch::ReadAll(const fs::path& directory)
{
    std::vector<char> piece(1 << 16);
    std::error_code ignored;
    for (const fs::directory_entry& entry : fs::directory_iterator(directory, ignored)) {
        const int file = Open(entry.path().c_str(), O_RDONLY, 0);
        while (file >= 0 && Noted(read(file, piece.data(), piece.size())) > 0) {
        }
        if (file >= 0) close(file);
    }
}

void* AllocateCleared(size_t size)
{
    void* const memory = std::calloc(1, size);
    if (!memory) Noted(-1);
    return memory;
}
