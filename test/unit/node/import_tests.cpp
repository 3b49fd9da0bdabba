#include "node/import.h"
#include "storage/databases.h"

#include "node/coinscatcher.h"
#include "storage/blocktreedb.h"
#include "support/tempdir.h"
#include "support/testchain.h"
#include "util/args.h"
#include "util/paths.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "validation/globals.h"

#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <stdexcept>

namespace fs = std::filesystem;

namespace
{
void Create(const fs::path& path)
{
    std::ofstream(path) << "x";
}
}  // namespace

TEST(CleanupBlockRevFiles, KeepsTheFilesBeforeTheFirstGap)
{
    const TemporaryDataDir dir;
    SelectParams("regtest");
    const fs::path blocks = GetDataDir() / "blocks";
    fs::create_directories(blocks / "rev00001.dat");
    for (const char* name : {"blk00000.dat", "blk00001.dat", "blk00003.dat", "rev00000.dat",
                             "rev00003.dat", "blk00001.dat.tmp"}) {
        Create(blocks / name);
    }
    CleanupBlockRevFiles();
    std::set<std::string> left;
    for (const auto& entry : fs::directory_iterator(blocks)) left.insert(entry.path().filename());
    EXPECT_EQ(left, (std::set<std::string>{"blk00000.dat", "blk00001.dat", "blk00001.dat.tmp",
                                           "rev00001.dat"}));
    SelectParams("main");
}

TEST_F(ChainTest, AnUnreadableBlockFileKeepsTheReindexPending)
{
    // A directory exists and cannot be read as a file, not even by root.
    const fs::path file = GetDataDir() / "blocks" / "blk00000.dat";
    fs::remove(file);
    fs::create_directory(file);
    fReindex = true;
    pblocktree->WriteReindexing(true);
    ThreadImport({});
    bool pending = false;
    EXPECT_TRUE(pblocktree->ReadReindexing(pending) && pending);
    EXPECT_TRUE(fReindex);
    EXPECT_TRUE(ShutdownRequested());
    EXPECT_FALSE(fImporting);
    EXPECT_EQ(chain.messages.size(), 1u);
    fReindex = false;
}

TEST_F(ChainTest, NotifiesOfNewTipsOutsideTheInitialDownload)
{
    const fs::path out = GetDataDir() / "out";
    const std::string command = "-blocknotify=echo %s %s >> '" + out.string() + "'";
    const char* const argv[] = {"kovad", command.c_str()};
    ParseParameters(2, argv);
    const CBlockIndex* tip = chain.Mine();
    RunBlockNotifyCommand(true, tip);
    RunBlockNotifyCommand(false, nullptr);
    RunBlockNotifyCommand(false, tip);
    ParseParameters(0, nullptr);

    const std::string hash = tip->GetBlockHash().GetHex();
    std::string text;
    for (int i = 0; i < 6000 && text.empty(); ++i) {
        MilliSleep(10);
        std::getline(std::ifstream(out), text);
    }
    EXPECT_EQ(text, hash + " " + hash);
}

namespace
{
class BrokenDatabase : public CCoinsView
{
    bool GetCoins(const uint256&, CCoins&) const override { throw std::runtime_error("broken"); }
};
}  // namespace

TEST(CoinsCatcher, AnUnreadableCoinEndsTheProcess)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    BrokenDatabase database;
    const CCoinsViewErrorCatcher catcher(&database);
    CCoins coins;
    uiInterface.ThreadSafeMessageBox.connect(
        +[](const std::string& message, const std::string&, unsigned int) {
            std::cerr << message;
            return false;
        });
    EXPECT_DEATH(catcher.GetCoins(uint256(), coins), "Error reading from database, shutting down.");
}
