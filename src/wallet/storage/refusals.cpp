#include "wallet/storage/refusals.h"

#include "wallet/storage/db.h"

#include <db_cxx.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <string>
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

void Note(int error)
{
    int none = 0;
    if (IsRefusal(error)) firstError.compare_exchange_strong(none, error);
}

template <typename Result>
Result Noted(Result result)
{
    if (result < 0) Note(errno);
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

// A listing that breaks off would pass for a whole one.
std::vector<std::string> FilesIn(const fs::path& directory, std::error_code& error)
{
    std::vector<std::string> names;
    for (fs::directory_iterator entry(directory, error); !error && entry != fs::end(entry);
         entry.increment(error)) {
        if (!entry->is_directory(error)) names.push_back(entry->path().filename());
    }
    Note(error.value());
    return names;
}

// The database frees the names and their list.
int List(const char* path, char*** list, int* count)
{
    std::error_code error;
    const std::vector<std::string> names = FilesIn(path, error);
    if (error) return error.value();
    *count = 0;
    *list = static_cast<char**>(AllocateCleared((names.size() + 1) * sizeof(char*)));
    for (const std::string& name : names) {
        // It would search without end for the log that it believes to see in a foreign "log.1".
        if (name.starts_with("log.") && !IsDatabaseLog(name)) continue;
        char* const copy = *list ? strdup(name.c_str()) : nullptr;
        if (!copy) return Note(ENOMEM), ENOMEM;
        (*list)[(*count)++] = copy;
    }
    return *list ? 0 : ENOMEM;
}

int Exists(const char* path, int* isDirectory)
{
    struct stat found;
    if (Noted(stat(path, &found)) != 0) return errno;
    if (isDirectory) *isDirectory = S_ISDIR(found.st_mode);
    return 0;
}

int Measure(const char*, int file, u_int32_t* megabytes, u_int32_t* bytes, u_int32_t* blockSize)
{
    constexpr off_t MEGABYTE = 1 << 20;
    struct stat found;
    if (Noted(fstat(file, &found)) != 0) return errno;
    if (megabytes) *megabytes = static_cast<u_int32_t>(found.st_size / MEGABYTE);
    if (bytes) *bytes = static_cast<u_int32_t>(found.st_size % MEGABYTE);
    if (blockSize) *blockSize = static_cast<u_int32_t>(found.st_blksize);
    return 0;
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
    db_env_set_func_dirlist(List);
    db_env_set_func_exists(Exists);
    db_env_set_func_ioinfo(Measure);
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
    db_env_set_func_dirlist(nullptr);
    db_env_set_func_exists(nullptr);
    db_env_set_func_ioinfo(nullptr);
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

void CRefusalWatch::Explain(int result, const fs::path& directory)
{
    Note(result);
    std::vector<char> piece(1 << 16);
    std::error_code noted;
    for (const std::string& name : FilesIn(directory, noted)) {
        const int file = Open((directory / name).c_str(), O_RDONLY, 0);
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
