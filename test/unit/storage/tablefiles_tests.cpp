#include "storage/tablefiles.h"

#include "support/nothreads.h"
#include "support/tempdir.h"

#include <gtest/gtest.h>
#include <leveldb/env.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <future>
#include <iterator>
#include <memory>
#include <string>
#include <system_error>
#include <utility>
#include <vector>

namespace fs = std::filesystem;

static int OpenDescriptors()
{
    return std::distance(fs::directory_iterator("/proc/self/fd"), fs::directory_iterator());
}

static void Schedule(leveldb::Env& env, std::function<void()> work)
{
    const auto run = [](void* data) {
        const std::unique_ptr<std::function<void()>> work(
            static_cast<std::function<void()>*>(data));
        (*work)();
    };
    env.Schedule(run, new std::function<void()>(std::move(work)));
}

// The engine's thread does one work after the other.
static void AwaitStartedWork()
{
    std::promise<void> end;
    Schedule(*leveldb::Env::Default(), [&] { end.set_value(); });
    end.get_future().wait();
}

TEST(TableFiles, ManyAreAtHandWithFewDescriptors)
{
    constexpr int FILES = 200;
    const TemporaryDataDir dir;
    const auto path = [&](int i) { return (dir.path / std::to_string(i)).string(); };
    TableFileEnv env;
    const int before = OpenDescriptors();
    std::vector<std::unique_ptr<leveldb::RandomAccessFile>> files;
    for (int i = 0; i < FILES; ++i) {
        std::ofstream(path(i)) << "record " << i << ".";
        leveldb::RandomAccessFile* file = nullptr;
        ASSERT_TRUE(env.NewRandomAccessFile(path(i), &file).ok());
        files.emplace_back(file);
    }
    EXPECT_LT(OpenDescriptors(), before + 30);

    char buffer[100];
    leveldb::Slice read;
    for (int i = 0; i < FILES; ++i) {
        ASSERT_TRUE(files[i]->Read(7, sizeof(buffer), &read, buffer).ok());
        EXPECT_EQ(read.ToString(), std::to_string(i) + ".");
    }
    for (int i = 0; i < FILES; ++i) fs::remove(path(i));
    EXPECT_TRUE(files.back()->Read(0, 1, &read, buffer).IsIOError());
    leveldb::RandomAccessFile* missing = nullptr;
    EXPECT_FALSE(env.NewRandomAccessFile(path(0), &missing).ok());
    EXPECT_EQ(missing, nullptr);

    // A read error of the system does not count as damage. A directory cannot be read.
    const fs::path unreadable = dir.path / "1.ldb";
    fs::create_directory(unreadable);
    EXPECT_TRUE(env.NewRandomAccessFile(unreadable.string(), &missing).IsIOError());

    files.clear();
    EXPECT_EQ(OpenDescriptors(), before);
}

TEST(TableFiles, AMergeReadsWhatOthersRead)
{
    const TemporaryDataDir dir;
    const std::string path = (dir.path / "1.ldb").string();
    std::string bytes;
    for (int i = 0; bytes.size() < 300000; ++i) bytes += std::to_string(i) + ' ';
    TableFileEnv env;
    leveldb::WritableFile* created = nullptr;
    ASSERT_TRUE(env.NewWritableFile(path, &created).ok());
    const std::unique_ptr<leveldb::WritableFile> writing(created);
    for (size_t at = 0; at < bytes.size(); at += 5000) {
        ASSERT_TRUE(writing->Append(bytes.substr(at, 5000)).ok());
        ASSERT_TRUE(writing->Flush().ok());
    }
    ASSERT_TRUE(writing->Sync().ok());
    EXPECT_EQ(fs::file_size(path), bytes.size());
    ASSERT_TRUE(writing->Close().ok());

    leveldb::RandomAccessFile* opened = nullptr;
    ASSERT_TRUE(env.NewRandomAccessFile(path, &opened).ok());
    const std::unique_ptr<leveldb::RandomAccessFile> file(opened);
    const auto check = [&] {
        std::string buffer(bytes.size(), 0);
        const auto expect = [&](size_t offset, size_t count) {
            leveldb::Slice read;
            EXPECT_TRUE(file->Read(offset, count, &read, buffer.data()).ok());
            EXPECT_TRUE(read == bytes.substr(offset, count)) << offset << ' ' << count;
        };
        expect(bytes.size() - 48, 48);
        size_t at = 0;
        for (const size_t count : {4000, 70000, 4000, 150000, 5, 4000, 4000}) {
            expect(at, count);
            at += count;
        }
        expect(7000, 4000);
        expect(11000, 4000);
        expect(0, 10);
        expect(10, 4000);
        // To the end and beyond.
        for (at = 4010; at < bytes.size() + 8000; at += 4000)
            expect(std::min(at, bytes.size()), 4000);
    };
    check();
    env.PrepareToClose();
    Schedule(env, check);
    AwaitStartedWork();
}

TEST(TableFiles, WalksThroughSeveralFilesDoNotMixThem)
{
    constexpr size_t BLOCK = 4000, BLOCKS = 50;
    const TemporaryDataDir dir;
    TableFileEnv env;
    // The second pair may lie in memory where the first did.
    for (const std::string bytes : {"ab", "cd"}) {
        std::vector<std::unique_ptr<leveldb::RandomAccessFile>> files;
        for (const char byte : bytes) {
            const std::string path = (dir.path / std::string(1, byte)).string();
            std::ofstream(path) << std::string(BLOCKS * BLOCK, byte);
            leveldb::RandomAccessFile* file = nullptr;
            ASSERT_TRUE(env.NewRandomAccessFile(path, &file).ok());
            files.emplace_back(file);
        }
        std::string buffer(BLOCK, 0);
        for (size_t i = 0; i < 2 * BLOCKS; ++i) {
            const size_t place = i / 3 % 2;
            leveldb::Slice read;
            ASSERT_TRUE(files[place]->Read(i / 2 * BLOCK, BLOCK, &read, buffer.data()).ok());
            ASSERT_EQ(read.ToString(), std::string(BLOCK, bytes[place])) << i;
        }
    }
}

// What this thread has read so far, in bytes.
static size_t ReadSoFar()
{
    std::ifstream figures("/proc/thread-self/io");
    std::string name;
    size_t bytes = 0;
    figures >> name >> bytes;
    return bytes;
}

TEST(TableFiles, AWalkThroughSeveralLevelsReadsEachPieceOnce)
{
    constexpr size_t BLOCK = 4000, BLOCKS = 200, FILES = 5;
    const TemporaryDataDir dir;
    TableFileEnv env;
    std::vector<std::unique_ptr<leveldb::RandomAccessFile>> files;
    for (size_t i = 0; i < FILES; ++i) {
        const std::string path = (dir.path / std::to_string(i)).string();
        std::ofstream(path) << std::string(BLOCKS * BLOCK, 'a');
        leveldb::RandomAccessFile* file = nullptr;
        ASSERT_TRUE(env.NewRandomAccessFile(path, &file).ok());
        files.emplace_back(file);
    }
    std::string buffer(BLOCK, 0);
    const size_t before = ReadSoFar();
    for (size_t i = 0; i < BLOCKS; i += 2) {
        for (const auto& file : files) {
            leveldb::Slice read;
            ASSERT_TRUE(file->Read(i * BLOCK, BLOCK, &read, buffer.data()).ok());
            ASSERT_TRUE(file->Read((i + 1) * BLOCK, BLOCK, &read, buffer.data()).ok());
        }
    }
    EXPECT_LT(ReadSoFar() - before, FILES * BLOCKS * BLOCK * 5 / 4);
}

TEST(TableFiles, MergesWaitForNewRecords)
{
    const TemporaryDataDir dir;
    TableFileEnv env;
    int log = 0;
    const auto beginLog = [&] {
        leveldb::WritableFile* created = nullptr;
        const fs::path path = dir.path / (std::to_string(++log) + ".log");
        ASSERT_TRUE(env.NewWritableFile(path.string(), &created).ok());
        delete created;
    };
    int merges = 0;
    const auto schedule = [&] { Schedule(env, [&] { ++merges; }); };
    const auto countMerges = [&] {
        AwaitStartedWork();
        return merges;
    };

    schedule();
    EXPECT_EQ(countMerges(), 0);
    beginLog();
    EXPECT_EQ(countMerges(), 1);

    // It is scheduled for the log, and what follows on it is not held up.
    beginLog();
    Schedule(env, schedule);
    AwaitStartedWork();
    EXPECT_EQ(countMerges(), 2);

    schedule();
    EXPECT_EQ(countMerges(), 2);
    env.PrepareToClose();
    EXPECT_EQ(countMerges(), 3);
}

TEST(TableFiles, AreNotOpenedWithoutAThreadForTheMerges)
{
    // Other tests have started the engine's thread.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto open = [] {
        const NoThreads none;
        try {
            TableFileEnv();
        } catch (const std::system_error&) {
            std::_Exit(7);
        }
    };
    EXPECT_EXIT(open(), testing::ExitedWithCode(7), "");
}
