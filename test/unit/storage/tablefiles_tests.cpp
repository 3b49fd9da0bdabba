#include "storage/tablefiles.h"

#include "support/nothreads.h"
#include "support/tempdir.h"

#include <gtest/gtest.h>
#include <leveldb/env.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <string>
#include <system_error>
#include <vector>

namespace fs = std::filesystem;

static int OpenDescriptors()
{
    return std::distance(fs::directory_iterator("/proc/self/fd"), fs::directory_iterator());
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
