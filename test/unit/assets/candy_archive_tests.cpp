/*
 * Checks how the candy archive is unpacked and how address balances are rebuilt from the height
 * files inside it. The first tests feed unzip small archives made on the spot, with entry names
 * that try to climb out of the target and with input that cannot be unpacked. The restore tests
 * write height files from a known chain, spoil the balances or the files, and compare what
 * RestoreBalances leaves in the database. The last test sets up the fork block on a synthetic main
 * network chain and restores from the archive that the program carries.
 */
#include "assets/candy/archive.h"

#include <minizip/zip.h>

#include <fstream>

#include "assets/candy/balances.h"
#include "assets/candy/writer.h"
#include "candy_chain.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "log_capture.h"
#include "storage/databases.h"
#include "support/chainstate.h"
#include "support/fulldisk.h"
#include "support/testchain.h"
#include "util/paths.h"
#include "validation/criticalblock.h"
#include "validation/disk/candy_restore.h"
#include "validation/globals.h"

namespace fs = std::filesystem;

namespace
{
// Returns the raw bytes of a file. One that cannot be opened reads as an empty string, so
// comparing with a name that is not empty also proves that the file exists.
std::string Read(const fs::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Every entry holds its own name.
fs::path MakeArchive(const fs::path& path, const std::vector<std::string>& names)
{
    const zipFile archive = zipOpen64(path.c_str(), APPEND_STATUS_CREATE);
    for (const std::string& name : names) {
        // The fields run from seconds to year and the month counts from zero, so this is 4 June
        // 2006, 03:02:01. The test of the file times relies on it.
        const zip_fileinfo info{{1, 2, 3, 4, 5, 2006}, 0, 0, 0};
        zipOpenNewFileInZip(archive, name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr,
                            Z_DEFLATED, Z_DEFAULT_COMPRESSION);
        // A name that ends in a slash is a directory and gets no content.
        zipWriteInFileInZip(archive, name.data(), name.ends_with('/') ? 0 : name.size());
        zipCloseFileInZip(archive);
    }
    zipClose(archive, nullptr);
    return path;
}
}  // namespace

TEST(CandyArchive, NamesLeadNowhereButDown)
{
    const TemporaryDirectory outer;
    // The target lies one level down, so that an entry which climbs out with .. lands in the outer
    // directory, where it can be counted.
    const fs::path dir = outer.path / "inner";
    fs::create_directory(dir);
    // Maps an entry name to the place where it must end up, relative to the target. For example,
    // a/../../b has to arrive as b, and ../ leaves only the target itself. The cases share one
    // target directory, so no two of them may want the same path as a file and as a directory.
    const std::map<std::string, std::string> cases = {
        {"height/", "height"},
        {"height/all.dat", "height/all.dat"},
        {"new/deep/file", "new/deep/file"},
        {"../../x/y", "x/y"},
        {"../outside/", "outside"},
        {"/absolute", "absolute"},
        {"/absolute-dir/", "absolute-dir"},
        {"a/../../b", "b"},
        {"./../.hidden", "hidden"},
        {"../", ""},
    };
    for (const auto& [name, target] : cases) {
        const fs::path archive = MakeArchive(outer.path / "x.zip", {name});
        EXPECT_TRUE(unzip(archive.c_str(), dir.c_str())) << name;
        if (name.ends_with('/')) {
            EXPECT_TRUE(fs::is_directory(dir / target)) << name;
        } else {
            EXPECT_EQ(Read(dir / target), name);
        }
    }
    size_t outside = 0;
    for (const auto& entry : fs::directory_iterator(outer.path)) {
        // Only the target and the archive belong here; anything else has escaped.
        outside += entry.path() != dir && entry.path().filename() != "x.zip";
    }
    EXPECT_EQ(outside, 0u);
    EXPECT_FALSE(fs::exists("/absolute"));

    std::tm date{};
    date.tm_sec = 1, date.tm_min = 2, date.tm_hour = 3, date.tm_mday = 4, date.tm_mon = 5;
    // The year counts from 1900, so 106 is 2006. With -1, mktime decides by itself whether
    // daylight saving time applies.
    date.tm_year = 106, date.tm_isdst = -1;
    struct stat status;
    ASSERT_EQ(stat((dir / "absolute").c_str(), &status), 0);
    EXPECT_NEAR(status.st_mtime, std::mktime(&date), 1) << "archives count in steps of two seconds";
}

TEST(CandyArchive, WhatCannotBeUnpackedIsAFailure)
{
    const TemporaryDirectory dir;
    const fs::path archive = dir.path / "x.zip";
    const auto unpack = [&] { return unzip(archive.c_str(), dir.path.c_str()); };
    EXPECT_FALSE(unpack()) << "no archive";
    std::ofstream(archive) << "no archive either";
    EXPECT_FALSE(unpack());

    std::ofstream(dir.path / "taken") << "a file";
    // The first two names need a directory where a plain file already stands. The one of 256
    // letters exceeds the 255 that common file systems allow for a name.
    for (const std::string& name :
         std::vector<std::string>{"taken/below", "taken/below/", "..", "", std::string(256, 'n'),
                                  "x/" + std::string(300, '/')}) {
        MakeArchive(archive, {name});
        EXPECT_FALSE(unpack()) << name;
    }

    MakeArchive(archive, {"content"});
    std::string bytes = Read(archive);
    // The first match is the entry name in the local header. Its 7 letters are followed directly
    // by the packed data, as no extra field was written, so an offset of 9 changes the third
    // packed byte and leaves the headers intact.
    ++bytes[bytes.find("content") + 9];
    std::ofstream(archive, std::ios::binary) << bytes;
    EXPECT_FALSE(unpack()) << "damaged content";

    MakeArchive(archive, {std::string(200, 'n')});
    {
        // The entry unpacks to 200 bytes, twice the number given here. The inner scope limits the
        // object to this one call.
        const FullDisk disk(100);
        EXPECT_FALSE(unpack());
    }
    // The target directory has to exist beforehand; neither function creates it.
    EXPECT_FALSE(unzip(archive.c_str(), (dir.path / "missing").c_str()));
    EXPECT_FALSE(unzip_candy((dir.path / "missing").c_str()));
}

// The program's own archive is what the fork block of the main network leaves.
TEST(CandyArchive, CarriedFiles)
{
    const TemporaryDirectory dir;
    ASSERT_TRUE(unzip_candy(dir.path.c_str()));
    EXPECT_EQ(GetDetailFileLastHeight(dir.path / "height"), 807085);
    const std::string all = Read(dir.path / "height" / "all.dat");
    // The carried balances consist of a single record. The comparison below stops at the first
    // zero byte, so it covers just the address text at the start of that record.
    EXPECT_EQ(all.size(), CAddressAmountRecord::SIZE);
    EXPECT_STREQ(all.c_str(), g_strCriticalAddress.c_str());
}

// Builds four blocks from height 100 on, with candy at 100 and 102, and writes their height files.
// Address 1 goes 10, 0, 0, 3, address 2 goes 7, 7, 8, 0 and address 3 goes 0, 4, 4, 4, which gives
// the nine numbers the tests expect.
class CandyRestoreTest : public CandyChain
{
protected:
    CandyRestoreTest()
    {
        fs::create_directory(GetHeightDir());
        Connect({{Address(1), 10}, {Address(2), 7}}, true);
        Connect({{Address(1), -10}, {Address(3), 4}});
        Connect({{Address(2), 1}}, true);
        Connect({{Address(1), 3}, {Address(2), -8}});
        EXPECT_TRUE(WriteHeightFiles());
    }

    // What these addresses held at both candy heights, and hold now.
    static std::vector<CAmount> Held()
    {
        // Filled height by height with three addresses each: first block 100, then 102, then the
        // present.
        std::vector<CAmount> held;
        for (const int nHeight : {FIRST, FIRST + 2, HEIGHT_NOW}) {
            for (int i = 1; i <= 3; ++i) {
                held.push_back(ReadBalance(*pblocktree, Address(i), nHeight));
            }
        }
        return held;
    }

    static std::string Restore()
    {
        LOCK(cs_main);
        CValidationState state;
        std::string error;
        return RestoreBalances(GetHeightDir(), state, error) ? "restored" : error;
    }
};

TEST_F(CandyRestoreTest, PutsBackWhatTheFilesSay)
{
    const std::vector<CAmount> held{10, 7, 0, 0, 8, 4, 3, 0, 4};
    ASSERT_EQ(Held(), held);
    // Leaves two wrong rows in place of the right ones. The restore must bring back what is gone
    // and also remove the row of address 9, which no file mentions.
    ReplaceBalances(*pblocktree, {{{Address(2), HEIGHT_NOW}, 99}, {{Address(9), FIRST}, 1}});
    EXPECT_EQ(Restore(), "restored");
    EXPECT_EQ(Held(), held);
    EXPECT_EQ(ReadBalance(*pblocktree, Address(9), FIRST), 0);
}

// Spoils one file at a time and expects the fitting error. The third detail record belongs to
// height 102, as the records start at 100, which is why the first case names that height. An
// amount changed in all.dat leaves that file well formed but contradicts the changes of the
// blocks.
TEST_F(CandyRestoreTest, RefusesWhatDoesNotFit)
{
    constexpr size_t AMOUNT = 40;
    const struct {
        const char* file;
        std::function<void(std::string&)> damage;
        const char* error;
    } cases[] = {
        {"detail.dat", [](std::string& bytes) { ++bytes[2 * CBlockDetailRecord::SIZE + 8]; },
         "does not fit the chain at height 102"},
        {"detail.dat", [](std::string& bytes) { bytes += bytes; }, "does not reach the block"},
        {"detail.dat", [](std::string& bytes) { bytes.clear(); }, "does not reach the block"},
        {"detail.dat", [](std::string& bytes) { bytes += "x"; }, "damaged"},
        {"all.dat", [](std::string& bytes) { bytes.pop_back(); }, "damaged"},
        {"all.dat", [](std::string& bytes) { ++bytes[5]; }, "damaged or of another network"},
        {"all.dat", [](std::string& bytes) { bytes += bytes; }, "damaged or of another network"},
        {"all.dat", [](std::string& bytes) { bytes[AMOUNT] = 1; }, "do not agree"},
    };
    for (const auto& test : cases) {
        const fs::path path = GetHeightDir() / test.file;
        const std::string good = Read(path);
        std::string bytes = good;
        test.damage(bytes);
        std::ofstream(path, std::ios::binary) << bytes;
        EXPECT_NE(Restore().find(test.error), std::string::npos) << test.error;
        // The good bytes go back after each case, so that the next one meets a single fault.
        std::ofstream(path, std::ios::binary) << good;
    }
    fs::remove(GetHeightDir() / "102.change");
    EXPECT_EQ(Restore(), "102.change is missing");
    // None of the refusals may have touched the balances in the database.
    EXPECT_EQ(Held(), (std::vector<CAmount>{10, 7, 0, 0, 8, 4, 3, 0, 4}));
}

TEST(CandyRestore, LaterBlocksAreConnectedAnew)
{
    SwitchHeights heights;
    heights.critical = 5;
    const ScopedHeights scope(heights);
    TestChain chain;
    chain.Mine(110);
    ASSERT_TRUE(VerifyDetailFile());
    ASSERT_TRUE(WriteHeightFiles());
    const fs::path copy = GetDataDir() / "copy";
    // The copy is taken at this point so that it lags six blocks behind the tip. The restore must
    // then add those blocks, one of them with a spend, to arrive at the same state.
    fs::copy(GetHeightDir(), copy);
    chain.Mine(1, {chain.Spend(chain.Coinbase(6))});
    chain.Mine(5);
    LOCK(cs_main);
    ForgetHeightFiles();
    const ChainState before = ChainState::Now();

    CValidationState state;
    std::string error;
    EXPECT_FALSE(ResetCandyHeight(state, error)) << "made for another network";
    EXPECT_NE(error, "");
    // A failed reset is reported by the return value and the text alone; the validation state
    // stays valid and the chain state unchanged.
    EXPECT_TRUE(state.IsValid());
    EXPECT_EQ(ChainState::Now(), before);

    ASSERT_TRUE(RestoreBalances(copy, state, error)) << error;
    EXPECT_EQ(ChainState::Now(), before);
    EXPECT_FALSE(fs::exists(GetDataDir() / "height.new"));
}

class CandyForkTest : public SyntheticChain
{
};

TEST_F(CandyForkTest, TheCarriedArchiveFitsTheMainNetwork)
{
    // Long enough, and old enough, to have no deployments.
    CBlockIndex* prev = MakeChain(g_nCriticalHeight - 1, 5000, 1'000'000'000);
    const CBlock fork = GetCriticalBlock(prev);
    CBlockIndex* index = AddToBlockIndex(fork, fork.GetHash());
    CBlockIndexBatch batch(*pblocktree, fork.GetHash(), index->nHeight, prev->GetBlockHash());
    // Records the whole reward of the fork block as a gain of the critical address, which is the
    // one balance the archive holds.
    PutChangeInfoToList(
        batch,
        {index->nHeight, g_nCriticalReward, false, {{g_strCriticalAddress, g_nCriticalReward}}});
    ASSERT_TRUE(batch.Commit());
    chainActive.SetTip(index);
    // Empties the balances that the batch has just written, so that the amount read at the end can
    // only come from the restore.
    ReplaceBalances(*pblocktree, {});

    LOCK(cs_main);
    CValidationState state;
    std::string error;
    EXPECT_TRUE(ResetCandyHeight(state, error)) << error;
    EXPECT_EQ(ReadBalance(*pblocktree, g_strCriticalAddress), g_nCriticalReward);
}
