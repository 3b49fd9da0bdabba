#include "util/paths.h"

#include <sys/resource.h>
#include <sys/stat.h>

#include <atomic>
#include <fstream>
#include <memory>
#include <thread>

#include "temp_datadir.h"

namespace fs = std::filesystem;

namespace
{
struct Closer {
    void operator()(FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<FILE, Closer>;

class Paths : public TempDataDir
{
};
}  // namespace

TEST_F(Paths, NetworksHaveTheirOwnDirectory)
{
    EXPECT_EQ(GetDataDir(true), dir);
    SetNetworkDataSubdir("testnet3");
    EXPECT_EQ(GetDataDir(true), dir / "testnet3");
    EXPECT_TRUE(fs::is_directory(dir / "testnet3"));
    EXPECT_EQ(GetDataDir(false), dir);

    EXPECT_EQ(GetConfigFile(), dir / "kova.conf");
    EXPECT_EQ(GetMasternodeConfigFile(), dir / "testnet3" / "masternode.conf");
    EXPECT_EQ(GetPidFile(), dir / "testnet3" / "kovad.pid");
    SetArg("-conf", "/etc/x.conf");
    EXPECT_EQ(GetConfigFile(), "/etc/x.conf");
}

TEST_F(Paths, DefaultDirectoryIsInTheHomeDirectory)
{
    const std::string home = std::getenv("HOME") ? std::getenv("HOME") : "";
    setenv("HOME", "/home/alice", 1);
    EXPECT_EQ(GetDefaultDataDir().parent_path().string().substr(0, 11), "/home/alice");
    setenv("HOME", "", 1);
    const fs::path rootless = GetDefaultDataDir();
    unsetenv("HOME");
    EXPECT_EQ(GetDefaultDataDir(), rootless);
    EXPECT_TRUE(rootless.is_absolute());
    setenv("HOME", home.c_str(), 1);
}

TEST_F(Paths, MissingDirectoryIsLookedForAgain)
{
    for (const char* missing : {"later", ""}) {
        SetArg("-datadir", *missing ? (dir / missing).string() : "");
        ClearDatadirCache();
        EXPECT_TRUE(GetDataDir(false).empty());
        EXPECT_TRUE(GetDataDir(true).empty());
    }
    SetArg("-datadir", (dir / "later").string());
    Write("later", "a file is no directory");
    EXPECT_TRUE(GetDataDir(false).empty());
    fs::remove(dir / "later");
    fs::create_directory(dir / "later");
    EXPECT_EQ(GetDataDir(false), dir / "later");
}

TEST_F(Paths, RelativeDirectoryCountsFromTheWorkingDirectory)
{
    const fs::path before = fs::current_path();
    fs::create_directories(dir / "a/b");
    fs::current_path(dir);
    SetArg("-datadir", "a/b");
    EXPECT_EQ(GetDataDir(false), fs::current_path() / "a/b");
    fs::current_path(before);
}

TEST_F(Paths, FilesAndDirectories)
{
    CreatePidFile(dir / "pid", 123);
    EXPECT_EQ(Read("pid"), "123\n");
    Write("old", "old");
    EXPECT_TRUE(RenameOver(dir / "pid", dir / "old"));
    EXPECT_EQ(Read("old"), "123\n");
    EXPECT_FALSE(RenameOver(dir / "pid", dir / "old"));

    EXPECT_TRUE(TryCreateDirectory(dir / "new"));
    EXPECT_FALSE(TryCreateDirectory(dir / "new"));
    EXPECT_THROW(TryCreateDirectory(dir / "old"), fs::filesystem_error);
    EXPECT_THROW(TryCreateDirectory(dir / "missing/new"), fs::filesystem_error);
}

TEST_F(Paths, OthersSeeAFileWholeOrNotAtAll)
{
    const fs::path file = dir / "file";
    Write("file.new", "left by a crash");
    fs::permissions(dir / "file.new", fs::perms::all);
    EXPECT_TRUE(WriteAtOnce(file, "text"));
    EXPECT_NE(fs::status(file).permissions(), fs::perms::all);

    std::atomic<bool> ended = false;
    std::thread writer([&] {
        for (int i = 0; i < 2000; ++i) {
            EXPECT_TRUE(WriteAtOnce(file, "text"));
            fs::remove(file);
        }
        ended = true;
    });
    while (!ended) {
        if (std::ifstream stream(file); stream) {
            EXPECT_EQ(std::string(std::istreambuf_iterator<char>(stream), {}), "text");
        }
    }
    writer.join();
}

TEST_F(Paths, WhatCannotBeReplacedIsWrittenInPlace)
{
    Write("old", "a longer text");
    fs::create_symlink("old", dir / "link");
    EXPECT_TRUE(WriteAtOnce(dir / "link", "text"));
    EXPECT_TRUE(fs::is_symlink(dir / "link"));
    EXPECT_EQ(Read("old"), "text");
    EXPECT_FALSE(WriteAtOnce(dir / "missing/file", "text"));
}

TEST_F(Paths, CommitReportsLostData)
{
    const File file(std::fopen((dir / "file").c_str(), "w"));
    std::fputs("text", file.get());
    EXPECT_TRUE(FileCommit(file.get()));
    EXPECT_EQ(Read("file"), "text");

    const File full(std::fopen("/dev/full", "w"));
    if (full) {
        std::fputs("text", full.get());
        EXPECT_FALSE(FileCommit(full.get()));
    }
    const File readOnly(std::fopen((dir / "file").c_str(), "r"));
    std::fputs("text", readOnly.get());
    EXPECT_FALSE(FileCommit(readOnly.get()));
}

TEST_F(Paths, AllocationReservesOnlyWhatIsMissing)
{
    const File file(std::fopen((dir / "file").c_str(), "w+"));
    const auto reserved = [&] {
        struct stat status;
        fstat(fileno(file.get()), &status);
        return static_cast<long long>(status.st_blocks) * 512;
    };
    constexpr unsigned int CHUNK = 0x100000;
    for (const unsigned int offset : {0u, CHUNK, 2 * CHUNK}) {
        AllocateFileRange(file.get(), offset, CHUNK);
        EXPECT_EQ(fs::file_size(dir / "file"), offset + CHUNK);
        EXPECT_LE(reserved(), offset + CHUNK + CHUNK / 2);
    }
    AllocateFileRange(file.get(), 10, 10);
    EXPECT_EQ(fs::file_size(dir / "file"), 3 * CHUNK);

    EXPECT_TRUE(TruncateFile(file.get(), 5));
    EXPECT_EQ(Read("file"), std::string(5, '\0'));
}

TEST(FileDescriptorLimit, RisesToTheHardLimitAtMost)
{
    rlimit before;
    ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &before), 0);
    rlimit low = before;
    low.rlim_cur = 100;
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &low), 0);
    EXPECT_EQ(RaiseFileDescriptorLimit(50), 100);
    EXPECT_EQ(RaiseFileDescriptorLimit(150), 150);
    EXPECT_GE(RaiseFileDescriptorLimit(std::numeric_limits<int>::max()), 150);
    setrlimit(RLIMIT_NOFILE, &before);
}
