#include "storage/tablefiles.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstddef>
#include <cstdint>
#include <system_error>
#include <utility>

namespace
{
// Peers and clients need the other descriptors. Opening a file adds a fifth to finding a coin.
constexpr int MOST_KEPT_OPEN = 24;

leveldb::Status Failure(const std::string& path)
{
    return leveldb::Status::IOError(path, std::generic_category().message(errno));
}

int Open(const std::string& path)
{
    return open(path.c_str(), O_RDONLY | O_CLOEXEC);
}

// A file ends with the places of two of its blocks, which no checksum covers. The engine would
// allocate whatever size stands there.
leveldb::Status CheckEnd(const std::string& path, int file)
{
    const auto damaged = [&] { return leveldb::Status::Corruption(path, "damaged at its end"); };
    unsigned char footer[48];
    const off_t length = lseek(file, 0, SEEK_END);
    const off_t end = length - static_cast<off_t>(sizeof(footer));
    if (length >= 0 && end < 0) return damaged();
    if (length < 0 || pread(file, footer, sizeof(footer), end) < 0) return Failure(path);
    const unsigned char* next = footer;
    const auto read = [&next] {
        uint64_t number = 0;
        for (int shift = 0; shift < 64; shift += 7) {
            number |= uint64_t{*next & 0x7fu} << shift;
            if (*next++ < 0x80) break;
        }
        return number;
    };
    for (int block = 0; block < 2; ++block) {
        const uint64_t offset = read();
        const uint64_t size = read();
        if (offset > static_cast<uint64_t>(end) || size > end - offset) return damaged();
    }
    return leveldb::Status::OK();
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
}  // namespace

TableFileEnv::TableFileEnv() : EnvWrapper(leveldb::Env::Default())
{
    // Starts the engine's thread. Without one a later merge, and with it the end, would never come.
    EnvWrapper::Schedule([](void*) {}, nullptr);
}

leveldb::Status TableFileEnv::NewRandomAccessFile(const std::string& path,
                                                  leveldb::RandomAccessFile** result)
{
    *result = nullptr;
    const int file = Open(path);
    if (file == -1) return Failure(path);
    if (path.ends_with(".ldb")) {
        if (const leveldb::Status status = CheckEnd(path, file); !status.ok()) {
            close(file);
            return status;
        }
    }
    *result = new TableFile(path, file, keptOpen);
    return leveldb::Status::OK();
}
