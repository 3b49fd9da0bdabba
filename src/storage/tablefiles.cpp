#include "storage/tablefiles.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <system_error>
#include <utility>

namespace
{
// Peers and clients need the other descriptors. Opening a file adds a fifth to finding a coin.
constexpr int MOST_KEPT_OPEN = 24;
constexpr size_t AHEAD_BYTES = 1 << 16;
constexpr size_t FILES_OF_WALK = 8;

// Whether the thread writes and merges files for the engine.
thread_local bool isMerging = false;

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
        if (isMerging) return ReadInOrder(merged, offset, count, result, scratch);
        // Other threads walk through one file of each level at a time.
        static thread_local std::array<Ahead, FILES_OF_WALK> walked;
        static thread_local size_t oldest = 0;
        auto file = std::find(walked.begin(), walked.end(), number);
        if (file == walked.end()) {
            file = walked.begin() + oldest++ % FILES_OF_WALK;
            file->file = number;
            file->next = 0;
            file->bytes.clear();
        }
        return ReadInOrder(*file, offset, count, result, scratch);
    }

private:
    // What was read of a file before the iterator that walks through it asks for it.
    struct Ahead {
        uint64_t file = 0;
        uint64_t next = 0;  // where the last read ended
        uint64_t from = 0;
        std::string bytes;

        bool operator==(uint64_t number) const { return file == number; }
    };

    leveldb::Status ReadFile(uint64_t offset, size_t count, leveldb::Slice* result,
                             char* scratch) const
    {
        const int file = kept != -1 ? kept : Open(path);
        if (file == -1) return Failure(path);
        const ssize_t got = pread(file, scratch, count, static_cast<off_t>(offset));
        const leveldb::Status status = got < 0 ? Failure(path) : leveldb::Status::OK();
        if (file != kept) close(file);
        *result = leveldb::Slice(scratch, got < 0 ? 0 : got);
        return status;
    }
    // Merges and walks ask for a few kilobytes at a time, from front to end.
    leveldb::Status ReadInOrder(Ahead& ahead, uint64_t offset, size_t count, leveldb::Slice* result,
                                char* scratch) const
    {
        const bool follows = offset == 0 || offset == ahead.next;
        ahead.next = offset + count;
        if (offset < ahead.from || ahead.next > ahead.from + ahead.bytes.size()) {
            if (!follows || count >= AHEAD_BYTES) return ReadFile(offset, count, result, scratch);
            ahead.bytes.resize(AHEAD_BYTES);
            const leveldb::Status status =
                ReadFile(offset, AHEAD_BYTES, result, ahead.bytes.data());
            ahead.bytes.resize(result->size());
            ahead.from = offset;
            if (!status.ok()) return status;
        }
        *result = leveldb::Slice(scratch, ahead.bytes.copy(scratch, count, offset - ahead.from));
        return leveldb::Status::OK();
    }

    static inline std::atomic<uint64_t> numbers = 0;

    const std::string path;
    const uint64_t number = ++numbers;  // no other file has it, before or after
    std::atomic<int>& keptOpen;
    int kept;              // or -1
    mutable Ahead merged;  // only for the one thread that merges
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

leveldb::Status TableFileEnv::NewWritableFile(const std::string& path,
                                              leveldb::WritableFile** result)
{
    // With a new log begins the writing of what the last one holds.
    if (path.ends_with(".log")) {
        const std::lock_guard lock(mutex);
        isDue = !StartWaiting();
    }
    return EnvWrapper::NewWritableFile(path, result);
}

void TableFileEnv::Schedule(void (*function)(void*), void* data)
{
    const std::lock_guard lock(mutex);
    waiting = {function, data};
    // What follows on other work is mostly due, too.
    if (isDue || isMerging || isClosing) StartWaiting();
    isDue = false;
}

void TableFileEnv::PrepareToClose()
{
    const std::lock_guard lock(mutex);
    isClosing = true;
    StartWaiting();
}

bool TableFileEnv::StartWaiting()
{
    if (!waiting.function) return false;
    const auto run = [](void* data) {
        const std::unique_ptr<Work> work(static_cast<Work*>(data));
        isMerging = true;
        work->function(work->data);
        isMerging = false;
    };
    EnvWrapper::Schedule(run, new Work(std::exchange(waiting, {})));
    return true;
}
