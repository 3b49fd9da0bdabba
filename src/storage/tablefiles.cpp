#include "storage/tablefiles.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <system_error>
#include <utility>

namespace
{
// Peers and clients need the others. Opening a file adds a fifth to finding a coin.
constexpr int MOST_KEPT_OPEN = 24;
constexpr size_t AHEAD_BYTES = 1 << 16;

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
        return isMerging ? ReadInOrder(offset, count, result, scratch)
                         : ReadFile(offset, count, result, scratch);
    }

private:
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
    // A merge goes through the file from front to end, a few kilobytes at a time.
    leveldb::Status ReadInOrder(uint64_t offset, size_t count, leveldb::Slice* result,
                                char* scratch) const
    {
        const bool follows = offset == 0 || offset == next;
        next = offset + count;
        if (offset < aheadFrom || next > aheadFrom + ahead.size()) {
            if (!follows || count >= AHEAD_BYTES) return ReadFile(offset, count, result, scratch);
            ahead.resize(AHEAD_BYTES);
            const leveldb::Status status = ReadFile(offset, ahead.size(), result, ahead.data());
            ahead.resize(result->size());
            aheadFrom = offset;
            if (!status.ok()) return status;
        }
        *result = leveldb::Slice(scratch, ahead.copy(scratch, count, offset - aheadFrom));
        return leveldb::Status::OK();
    }

    const std::string path;
    std::atomic<int>& keptOpen;
    int kept;  // or -1
    // Only for the one thread that merges.
    mutable uint64_t next = 0;  // where its last read ended
    mutable uint64_t aheadFrom = 0;
    mutable std::string ahead;
};

// Written in few large pieces: the engine asks for each block of a few kilobytes to be passed on,
// but relies on none before it has synchronised the whole file.
class NewTableFile : public leveldb::WritableFile
{
public:
    explicit NewTableFile(leveldb::WritableFile* file) : file(file) {}

    leveldb::Status Append(const leveldb::Slice& data) override { return file->Append(data); }
    leveldb::Status Flush() override { return leveldb::Status::OK(); }
    leveldb::Status Sync() override { return file->Sync(); }
    leveldb::Status Close() override { return file->Close(); }

private:
    const std::unique_ptr<leveldb::WritableFile> file;
};
}  // namespace

TableFileEnv::TableFileEnv() : EnvWrapper(leveldb::Env::Default()) {}

leveldb::Status TableFileEnv::NewRandomAccessFile(const std::string& path,
                                                  leveldb::RandomAccessFile** result)
{
    *result = nullptr;
    const int file = Open(path);
    if (file == -1) return Failure(path);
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
    const leveldb::Status status = EnvWrapper::NewWritableFile(path, result);
    if (status.ok() && path.ends_with(".ldb")) *result = new NewTableFile(*result);
    return status;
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
