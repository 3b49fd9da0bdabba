#include "storage/tablefiles.h"

#include "support/tempdir.h"

#include <gtest/gtest.h>
#include <leveldb/env.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <string>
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
    const auto env = MakeTableFileEnv();
    const int before = OpenDescriptors();
    std::vector<std::unique_ptr<leveldb::RandomAccessFile>> files;
    for (int i = 0; i < FILES; ++i) {
        std::ofstream(path(i)) << "record " << i << ".";
        leveldb::RandomAccessFile* file = nullptr;
        ASSERT_TRUE(env->NewRandomAccessFile(path(i), &file).ok());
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
    EXPECT_FALSE(env->NewRandomAccessFile(path(0), &missing).ok());
    EXPECT_EQ(missing, nullptr);

    files.clear();
    EXPECT_EQ(OpenDescriptors(), before);
}
