#include "util/paths.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/select.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cassert>
#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <limits>
#include <mutex>
#include <optional>
#include <system_error>

#include "util/args.h"
#include "util/options.h"

namespace fs = std::filesystem;

namespace
{
struct DataDirs {
    std::mutex mutex;
    std::optional<std::string> networkSubdir;  // none until a network is selected
    fs::path base;
    fs::path network;
};

// Never destroyed: threads may still ask while the process ends.
DataDirs& dataDirs()
{
    static DataDirs& instance = *new DataDirs;
    return instance;
}

// For its owner alone, whatever the umask. False when it exists already.
bool makeDirectory(const fs::path& path)
{
    if (mkdir(path.c_str(), GetBoolOption("-sysperms") ? 0777 : 0700) == 0) return true;
    const std::error_code reason(errno, std::generic_category());
    if (fs::is_directory(path)) return false;
    throw fs::filesystem_error("cannot create directory", path, reason);
}

void makeDirectories(const fs::path& path)
{
    if (fs::is_directory(path)) return;
    if (path.has_relative_path()) makeDirectories(path.parent_path());
    makeDirectory(path);
}

fs::path fileOfOption(OptionOf<const char*> option, bool forNetwork)
{
    const fs::path path = GetTextOption(option);
    return path.is_absolute() ? path : GetDataDir(forNetwork) / path;
}
}  // namespace

fs::path GetDefaultDataDir()
{
#ifdef __APPLE__
    constexpr const char* NAME = "Library/Application Support/Kova";
#else
    constexpr const char* NAME = ".kova";
#endif
    const char* home = std::getenv("HOME");
    return fs::path(home && *home ? home : "/") / NAME;
}

fs::path GetDataDir(bool forNetwork)
{
    DataDirs& dirs = dataDirs();
    const std::lock_guard lock(dirs.mutex);
    assert(!forNetwork || dirs.networkSubdir);
    fs::path& cached = forNetwork ? dirs.network : dirs.base;
    if (!cached.empty()) return cached;

    fs::path path;
    if (IsArgSet("-datadir")) {
        std::error_code error;
        path = fs::absolute(GetTextOption("-datadir"), error);
        if (error || !fs::is_directory(path, error)) return {};
    } else {
        path = GetDefaultDataDir();
    }
    if (forNetwork && !dirs.networkSubdir->empty()) path /= *dirs.networkSubdir;
    makeDirectories(path);
    cached = path;
    return cached;
}

void ClearDatadirCache()
{
    const std::lock_guard lock(dataDirs().mutex);
    dataDirs().base.clear();
    dataDirs().network.clear();
}

void SetNetworkDataSubdir(const std::string& name)
{
    const std::lock_guard lock(dataDirs().mutex);
    dataDirs().networkSubdir = name;
    dataDirs().network.clear();
}

fs::path GetConfigFile()
{
    return fileOfOption("-conf", false);
}
fs::path GetMasternodeConfigFile()
{
    return fileOfOption("-mnconf", true);
}
fs::path GetPidFile()
{
    return fileOfOption("-pid", true);
}

void CreatePidFile(const fs::path& path, pid_t pid)
{
    WriteAtOnce(path, std::to_string(pid) + '\n');
}

bool WriteAtOnce(const fs::path& path, std::string_view content)
{
    std::error_code ignored;
    const auto status = [&] { return fs::symlink_status(path, ignored); };
    if (fs::is_regular_file(status())) fs::remove(path, ignored);
    const bool stays = fs::exists(status());
    const fs::path written = path.string() + (stays ? "" : ".new");
    if (!stays) fs::remove(written, ignored);  // one that is there may be open to others
    std::ofstream file(written, std::ios::binary);
    file << content;
    file.close();
    return file.good() && (stays || RenameOver(written, path));
}

bool RenameOver(const fs::path& from, const fs::path& to)
{
    std::error_code error;
    fs::rename(from, to, error);
    return !error;
}

bool TryCreateDirectory(const fs::path& path)
{
    return makeDirectory(path);
}

bool FileCommit(FILE* file)
{
    if (std::fflush(file) != 0 || std::ferror(file)) return false;
#ifdef __APPLE__
    return fcntl(fileno(file), F_FULLFSYNC, 0) == 0;
#else
    return fdatasync(fileno(file)) == 0;
#endif
}

void CommitDirectory(const fs::path& directory)
{
    const int fd = open(directory.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (fd < 0) return;
    fsync(fd);
    close(fd);
}

bool TruncateFile(FILE* file, unsigned int length)
{
    return ftruncate(fileno(file), length) == 0;
}

void AllocateFileRange(FILE* file, unsigned int offset, unsigned int length)
{
    const int fd = fileno(file);
    const off_t end = static_cast<off_t>(offset) + length;
    struct stat status;
    if (fstat(fd, &status) != 0 || status.st_size >= end) return;
#ifdef __APPLE__
    const off_t missing = end - static_cast<off_t>(status.st_blocks) * 512;
    if (missing > 0) {
        fstore_t store{F_ALLOCATECONTIG, F_PEOFPOSMODE, 0, missing, 0};
        if (fcntl(fd, F_PREALLOCATE, &store) == -1) {
            store.fst_flags = F_ALLOCATEALL;
            fcntl(fd, F_PREALLOCATE, &store);
        }
    }
#else
    if (fallocate(fd, 0, status.st_size, end - status.st_size) == 0) return;
#endif
    // Without the reservation the file still gets its length; its pages come as they are written.
    [[maybe_unused]] const int ignored = ftruncate(fd, end);
}

int RaiseFileDescriptorLimit(int wanted)
{
    const auto asInt = [](rlim_t files) {
        return static_cast<int>(std::min<rlim_t>(files, std::numeric_limits<int>::max()));
    };
    rlimit limit;
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0) return wanted;
    if (asInt(limit.rlim_cur) >= wanted) return asInt(limit.rlim_cur);
    limit.rlim_cur = std::min<rlim_t>(wanted, limit.rlim_max);
    setrlimit(RLIMIT_NOFILE, &limit);
    getrlimit(RLIMIT_NOFILE, &limit);
    return asInt(limit.rlim_cur);
}

bool FilesRunShort(int kept)
{
    constexpr int SPARE_FILES = 64;  // for the node itself
    rlimit limit;
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0) return false;
    const int lowestFree = open("/dev/null", O_RDONLY | O_CLOEXEC);
    if (lowestFree == -1) return true;
    close(lowestFree);
    return lowestFree + SPARE_FILES + kept >=
           static_cast<int>(std::min<rlim_t>(limit.rlim_cur, FD_SETSIZE));
}
