#include "storage/logfiles.h"

#include <boost/crc.hpp>

#include <algorithm>
#include <bit>
#include <cerrno>
#include <charconv>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <mutex>
#include <string>
#include <string_view>
#include <system_error>
#include <utility>
#include <vector>

#include "util/log.h"
#include "util/paths.h"

namespace
{
// The form of a log: blocks of fragments, each with its checksum, length and type. Fewer bytes than
// a header end a block unused.
constexpr size_t BLOCK_BYTES = 32768;
constexpr size_t HEADER_BYTES = 7;
constexpr size_t TYPE_OFFSET = 6;
constexpr char WHOLE_RECORD = 1;
constexpr char FIRST_FRAGMENT = 2;

size_t FragmentBytes(std::string_view header)
{
    const auto byte = [&](size_t i) { return static_cast<unsigned char>(header[i]); };
    return HEADER_BYTES + byte(4) + (byte(5) << 8);
}

bool IsSound(std::string_view fragment)
{
    uint32_t stored = 0;
    for (size_t i = 4; i-- > 0;) stored = stored << 8 | static_cast<unsigned char>(fragment[i]);
    boost::crc_optimal<32, 0x1EDC6F41, 0xFFFFFFFF, 0xFFFFFFFF, true, true> checksum;
    checksum.process_bytes(fragment.data() + TYPE_OFFSET, fragment.size() - TYPE_OFFSET);
    return stored == std::rotr(checksum.checksum(), 15) + 0xA282EAD8;
}

struct LogSurvey {
    uint64_t soundBytes = 0;  // before the first gap
    bool gap = false;
    bool recordsFollow = false;  // behind the gap
};

// Looks behind the gap only if it is asked to. A log that just ends, even amid a record, has none.
leveldb::Status Survey(leveldb::SequentialFile& log, bool toTheEnd, LogSurvey& survey)
{
    std::vector<char> buffer(BLOCK_BYTES);
    leveldb::Slice read;
    do {
        const leveldb::Status status = log.Read(BLOCK_BYTES, &read, buffer.data());
        if (!status.ok()) return status;
        std::string_view block(read.data(), read.size());
        while (block.size() >= HEADER_BYTES) {
            const size_t size = FragmentBytes(block);
            const bool whole = size <= block.size();
            if (!whole && !survey.gap && read.size() < BLOCK_BYTES) return status;
            const bool sound = whole && IsSound(block.substr(0, size));
            if (sound && survey.gap) {
                const char type = block[TYPE_OFFSET];
                survey.recordsFollow |= type == WHOLE_RECORD || type == FIRST_FRAGMENT;
            }
            survey.gap |= !sound;
            if (survey.gap && !toTheEnd) return status;
            if (!survey.gap) survey.soundBytes += size;
            block.remove_prefix(sound ? size : 1);
        }
        if (!survey.gap) survey.soundBytes += block.size();
    } while (read.size() == BLOCK_BYTES);
    return leveldb::Status::OK();
}

class FirstBytes : public leveldb::SequentialFile
{
public:
    FirstBytes(std::unique_ptr<leveldb::SequentialFile> file, uint64_t count)
        : file(std::move(file)), left(count)
    {
    }
    leveldb::Status Read(size_t count, leveldb::Slice* result, char* scratch) override
    {
        const leveldb::Status status = file->Read(std::min<uint64_t>(count, left), result, scratch);
        left -= result->size();
        return status;
    }
    leveldb::Status Skip(uint64_t count) override
    {
        count = std::min(count, left);
        left -= count;
        return file->Skip(count);
    }

private:
    const std::unique_ptr<leveldb::SequentialFile> file;
    uint64_t left;
};

// Zero for other files.
uint64_t RecordLogNumber(const std::string& path)
{
    const std::filesystem::path name = std::filesystem::path(path).filename();
    if (name.extension() != ".log") return 0;
    const std::string text = name.stem().string();
    uint64_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

bool IsListOfTables(const std::string& path)
{
    return std::filesystem::path(path).filename().string().starts_with("MANIFEST-");
}

class LogFileEnv : public RecordLogEnv
{
public:
    explicit LogFileEnv(leveldb::Env& rest) : RecordLogEnv(&rest) {}

    leveldb::Status NewSequentialFile(const std::string& path,
                                      leveldb::SequentialFile** result) override
    {
        leveldb::Status status = target()->NewSequentialFile(path, result);
        const bool tables = IsListOfTables(path);
        if (!status.ok() || !(tables || IsNewestLog(path))) return status;

        std::unique_ptr<leveldb::SequentialFile> file(std::exchange(*result, nullptr));
        LogSurvey survey;
        status = Survey(*file, tables, survey);
        if (status.ok()) status = target()->NewSequentialFile(path, result);
        if (!status.ok() || !survey.gap) return status;
        // Each record of this list is synced before the next one is written.
        if (tables && survey.recordsFollow) return status;
        LogPrintMessage("%s ends after %u bytes, as a power failure left it\n", path,
                        survey.soundBytes);
        file.reset(*result);
        *result = new FirstBytes(std::move(file), survey.soundBytes);
        return status;
    }

    leveldb::Status NewWritableFile(const std::string& path,
                                    leveldb::WritableFile** result) override
    {
        if (RecordLogNumber(path) == 0) return target()->NewWritableFile(path, result);
        // Else what is written to the new log could outlast what came before it.
        if (log) {
            const leveldb::Status status = log->Sync();
            if (!status.ok()) return status;
        }
        const leveldb::Status status = target()->NewWritableFile(path, result);
        if (!status.ok()) return status;
        *result = new RecordLog(*this, *result);
        const std::lock_guard lock(mutex);
        newest = path;
        return status;
    }

    leveldb::Status SyncRecords() override
    {
        std::string path;
        {
            const std::lock_guard lock(mutex);
            path = newest;
        }
        const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rb"),
                                                                   std::fclose);
        if (file && FileCommit(file.get())) return leveldb::Status::OK();
        const leveldb::Status failure =
            leveldb::Status::IOError(path, std::generic_category().message(errno));
        const std::lock_guard lock(mutex);
        // Else the next log has begun since, after this one was synced.
        return path == newest ? failure : leveldb::Status::OK();
    }

private:
    class RecordLog : public leveldb::WritableFile
    {
    public:
        RecordLog(LogFileEnv& env, leveldb::WritableFile* file) : env(env), file(file)
        {
            env.log = this;
        }
        ~RecordLog() override
        {
            if (env.log == this) env.log = nullptr;
        }
        leveldb::Status Append(const leveldb::Slice& data) override { return file->Append(data); }
        leveldb::Status Close() override { return file->Close(); }
        leveldb::Status Flush() override { return file->Flush(); }
        leveldb::Status Sync() override { return file->Sync(); }

    private:
        LogFileEnv& env;
        const std::unique_ptr<leveldb::WritableFile> file;
    };

    // An older one was synced before the next one began, so a gap there is none of a power failure.
    bool IsNewestLog(const std::string& path) const
    {
        const uint64_t number = RecordLogNumber(path);
        if (number == 0) return false;
        const std::filesystem::path folder = std::filesystem::path(path).parent_path();
        std::vector<std::string> names;
        target()->GetChildren(folder.string(), &names);
        return std::ranges::none_of(names, [&](const std::string& name) {
            uint64_t size = 0;
            return RecordLogNumber(name) > number &&
                   target()->GetFileSize((folder / name).string(), &size).ok() && size > 0;
        });
    }

    RecordLog* log = nullptr;  // that is being written; LevelDB makes and writes it under its lock
    std::mutex mutex;
    std::string newest;  // the path of that log; guarded by the mutex
};
}  // namespace

std::unique_ptr<RecordLogEnv> MakeLogFileEnv(leveldb::Env& rest)
{
    return std::make_unique<LogFileEnv>(rest);
}
