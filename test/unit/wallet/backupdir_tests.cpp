#include "wallet/storage/backupdir.h"

#include "log_capture.h"
#include "util/args.h"
#include "util/misc_warning.h"
#include "util/paths.h"
#include "wallet/storage/backup.h"

#include <gtest/gtest.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{
class BackupDir : public testing::Test
{
protected:
    BackupDir()
    {
        fs::create_directories(base / "chosen");
        SetArg("-datadir", base.string());
        SetNetworkDataSubdir("");
        Forget();
    }
    ~BackupDir() override
    {
        EraseArg("-datadir");
        EraseArg("-walletbackupsdir");
        SetMiscWarning("");
        Forget();
        fs::remove_all(base);
    }
    static void Forget()
    {
        ClearDatadirCache();
        ClearBackupsDirCache();
    }

    const fs::path base =
        fs::absolute(fs::temp_directory_path()) / ("kova-backupdir-" + std::to_string(getpid()));
};
}  // namespace

TEST_F(BackupDir, IsTheChosenOneMadeAbsolute)
{
    SetArg("-walletbackupsdir", fs::relative(base / "chosen").string());
    EXPECT_TRUE(GetBackupsDir().is_absolute());
    EXPECT_TRUE(fs::equivalent(GetBackupsDir(), base / "chosen"));
    EXPECT_EQ(GetMiscWarning(), "");
}

TEST_F(BackupDir, OlderCopiesMayLieInTheUsualOne)
{
    SetArg("-walletbackupsdir", (base / "chosen").string());
    const std::string usual = (base / "backups").string();
    EXPECT_EQ(AdviceOnClearCopies().find(usual), std::string::npos);
    fs::create_directory(usual);
    EXPECT_NE(AdviceOnClearCopies().find(usual), std::string::npos);
}

TEST_F(BackupDir, FallsBackWithOneWarning)
{
    const std::string warning =
        "Warning: incorrect parameter -walletbackupsdir, path must exist! Using default path.";
    for (const std::string& wrong : {(base / "missing").string(), std::string()}) {
        SetArg("-walletbackupsdir", wrong);
        SetMiscWarning("");
        Forget();
        EXPECT_EQ(LogOf([&] { EXPECT_EQ(GetBackupsDir(), base / "backups"); }),
                  "GetBackupsDir: " + warning + "\n");
        EXPECT_EQ(GetMiscWarning(), warning);
        EXPECT_EQ(LogOf([&] { EXPECT_EQ(GetBackupsDir(), base / "backups"); }), "");
    }
}

TEST_F(BackupDir, IsNotCreated)
{
    SetNetworkDataSubdir("testnet3");
    Forget();
    EXPECT_EQ(GetBackupsDir(), base / "testnet3" / "backups");
    EXPECT_FALSE(fs::exists(base / "testnet3" / "backups"));
    SetNetworkDataSubdir("");
}
