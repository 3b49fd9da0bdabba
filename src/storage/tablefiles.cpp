#include "storage/tablefiles.h"

#include <fcntl.h>
#include <leveldb/env.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <string>
#include <system_error>
#include <utility>

namespace
{
// Peers and clients need the others. Opening a file adds a fifth to finding a coin.
constexpr int MOST_KEPT_OPEN = 24;

leveldb::Status Failure(const std::string& path)
{
    return leveldb::Status::IOError(path, std::generic_category().message(errno));
}

int Open(const std::string& path)
{
    return open(path.c_str(), O_RDONLY | O_CLOEXEC);
}

class TableFile : public leveldb::RandomAccessFile
{
public:
    // Takes over the descriptor.
    TableFile(std::string path, int opened, std::atomic<int>& keptOpen)
        : path(std::move(path)), keptOpen(keptOpen), kept(opened)
    {
        if (++keptOpen <= MOST_KEPT_OPEN) return;
        --keptOpen;
        close(std::exchange(kept, -1));
    }
    ~TableFile() override
    {
        if (kept == -1) return;
        close(kept);
        --keptOpen;
    }

    leveldb::Status Read(uint64_t offset, size_t count, leveldb::Slice* result,
                         char* scratch) const override
    {
        const int file = kept != -1 ? kept : Open(path);
        if (file == -1) return Failure(path);
        const ssize_t got = pread(file, scratch, count, static_cast<off_t>(offset));
        const leveldb::Status status = got < 0 ? Failure(path) : leveldb::Status::OK();
        if (file != kept) close(file);
        *result = leveldb::Slice(scratch, got < 0 ? 0 : got);
        return status;
    }

private:
    const std::string path;
    std::atomic<int>& keptOpen;
    int kept;  // or -1
};

class TableFileEnv : public leveldb::EnvWrapper
{
public:
    TableFileEnv() : EnvWrapper(leveldb::Env::Default()) {}

    leveldb::Status NewRandomAccessFile(const std::string& path,
                                        leveldb::RandomAccessFile** result) override
    {
        *result = nullptr;
        const int file = Open(path);
        if (file == -1) return Failure(path);
        *result = new TableFile(path, file, keptOpen);
        return leveldb::Status::OK();
    }

private:
    std::atomic<int> keptOpen = 0;
};
}  // namespace

std::unique_ptr<leveldb::Env> MakeTableFileEnv()
{
    return std::make_unique<TableFileEnv>();
}
