#include "validation/disk/blockfiles.h"

#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "support/fulldisk.h"
#include "support/syntheticchain.h"
#include "util/misc_warning.h"
#include "util/shutdown.h"
#include "validation/disk/freeplaces.h"

#include <sys/resource.h>

#include <fstream>
#include <thread>

namespace
{
class BlockFilesTest : public SyntheticChain
{
protected:
    BlockFilesTest() { SelectParams("regtest"); }
    ~BlockFilesTest() override
    {
        vBlockFileInfo.clear();
        setChangedFileInfo.clear();
        nCurrentBlockFile = 0;
        fPruneMode = fPruneCheckDue = fBlockFilesFailed = false;
    }

    static std::filesystem::path BlockFile(int number)
    {
        return GetBlockPosFilename(CDiskBlockPos(number, 0), "blk");
    }
    static std::filesystem::path UndoFile(int number)
    {
        return GetBlockPosFilename(CDiskBlockPos(number, 0), "rev");
    }

    static CDiskBlockPos Store(const CBlock& block, bool mayWait = false)
    {
        CValidationState state;
        CDiskBlockPos pos;
        const unsigned int size = GetSerializeSize(block, SER_DISK, CLIENT_VERSION) + 8;
        EXPECT_TRUE(FindBlockPos(state, pos, size, 0, block.nTime));
        EXPECT_TRUE(WriteBlockToDisk(block, pos, Params().MessageStart(), mayWait));
        return pos;
    }

    static bool Read(const CDiskBlockPos& pos)
    {
        CBlock block;
        return ReadBlockFromDisk(block, pos, Params().GetConsensus());
    }

    const CBlock genesis = Params("regtest").GenesisBlock();
};
}  // namespace

TEST_F(BlockFilesTest, BlocksLieBehindEachOther)
{
    const unsigned int size = GetSerializeSize(genesis, SER_DISK, CLIENT_VERSION);
    EXPECT_EQ(Store(genesis), CDiskBlockPos(0, 8));
    const CDiskBlockPos second = Store(genesis);
    EXPECT_EQ(second, CDiskBlockPos(0, size + 16));
    EXPECT_EQ(BlockFile(0).filename(), "blk00000.dat");
    EXPECT_EQ(std::filesystem::file_size(BlockFile(0)), BLOCK_FILE_CHUNK_BYTES);
    EXPECT_EQ(vBlockFileInfo[0].nDataSize, 2 * (size + 8));
    EXPECT_EQ(setChangedFileInfo, std::set<int>{0});

    const uint256 hash = genesis.GetHash();
    CBlockIndex entry(genesis, hash);
    CBlock block;
    EXPECT_FALSE(ReadBlockFromDisk(block, &entry, Params().GetConsensus()));  // without data
    entry.nStatus = BLOCK_HAVE_DATA;
    entry.nBlockFilePos = second.nPos;
    EXPECT_TRUE(ReadBlockFromDisk(block, &entry, Params().GetConsensus()));
    EXPECT_EQ(block.GetHash(), hash);
    CBlockIndex other(genesis, GetRandHash());
    other.nStatus = BLOCK_HAVE_DATA;
    other.nBlockFilePos = second.nPos;
    EXPECT_FALSE(ReadBlockFromDisk(block, &other, Params().GetConsensus()));
}

TEST_F(BlockFilesTest, ARecordGoesToTheFileThatIsThere)
{
    const std::filesystem::path aside = BlockFile(0).string() + ".old";
    const CDiskBlockPos first = Store(genesis);
    std::filesystem::rename(BlockFile(0), aside);
    const CDiskBlockPos second = Store(genesis);
    EXPECT_TRUE(Read(second));
    EXPECT_FALSE(Read(first));
    std::filesystem::rename(aside, BlockFile(0));
    const CDiskBlockPos third = Store(genesis);
    EXPECT_TRUE(Read(first));
    EXPECT_FALSE(Read(second));
    EXPECT_TRUE(Read(third));
}

TEST_F(BlockFilesTest, WaitingRecordsAreWrittenForReadersAndCommits)
{
    const CDiskBlockPos first = Store(genesis, true);
    const CDiskBlockPos second = Store(genesis, true);
    EXPECT_TRUE(Read(first));
    EXPECT_TRUE(Read(second));
    const CDiskBlockPos third = Store(genesis, true);
    const CDiskBlockPos fourth = Store(genesis);
    const CDiskBlockPos fifth = Store(genesis, true);
    ASSERT_TRUE(CommitBlockFiles());
    EXPECT_TRUE(std::filesystem::exists(UndoFile(0)));
    std::ifstream file(BlockFile(0), std::ios::binary);
    for (const CDiskBlockPos& pos : {third, fourth, fifth}) {
        std::array<unsigned char, 4> start;
        file.seekg(pos.nPos - 8);
        file.read(reinterpret_cast<char*>(start.data()), start.size());
        EXPECT_EQ(start, Params().MessageStart()) << pos.ToString();
    }
}

TEST_F(BlockFilesTest, AFullDiskLosesNoWaitingRecord)
{
    const CDiskBlockPos pos = Store(genesis, true);
    {
        const FullDisk disk(100);
        EXPECT_FALSE(Read(pos));
        EXPECT_FALSE(CommitBlockFiles());
    }
    EXPECT_TRUE(Read(pos));
}

TEST_F(BlockFilesTest, AFileThatDoesNotOpenForAMomentKeepsItsBlocks)
{
    const CDiskBlockPos pos = Store(genesis);
    rlimit files;
    getrlimit(RLIMIT_NOFILE, &files);
    std::jthread others([&](std::stop_token stop) {
        const rlimit none{0, files.rlim_max};
        while (!stop.stop_requested()) {
            setrlimit(RLIMIT_NOFILE, &none);
            setrlimit(RLIMIT_NOFILE, &files);
        }
    });
    for (int opened = 0; opened < 1000;) opened += OpenBlockFile(pos) != nullptr;
    others = {};
    EXPECT_TRUE(Read(pos));
}

TEST_F(BlockFilesTest, DamagedBlocksAreNoBlocks)
{
    const CDiskBlockPos pos = Store(genesis);
    EXPECT_TRUE(Read(pos));
    EXPECT_FALSE(Read(CDiskBlockPos()));
    EXPECT_FALSE(Read(CDiskBlockPos(1, 8)));
    EXPECT_FALSE(std::filesystem::exists(BlockFile(1)));
    EXPECT_FALSE(Read(CDiskBlockPos(0, 9)));
    std::filesystem::resize_file(BlockFile(0), vBlockFileInfo[0].nDataSize - 1);
    EXPECT_FALSE(Read(pos));
}

TEST_F(BlockFilesTest, APlaceIsFreedWithoutItsNeighbours)
{
    const unsigned int record = GetSerializeSize(genesis, SER_DISK, CLIENT_VERSION) + 8;
    const CDiskBlockPos sound = Store(genesis);
    const CDiskBlockPos damaged = Store(genesis);
    Store(genesis);
    std::fstream file(BlockFile(0), std::ios::binary | std::ios::in | std::ios::out);
    file.seekp(damaged.nPos - 4).put(char(record - 7)).flush();
    for (const CDiskBlockPos& pos : {sound, damaged}) ReleasePlace(pos);
    FreeReleasedPlaces();
    EXPECT_EQ(TakeFreePlace(record), CDiskBlockPos(0, 0));
    EXPECT_TRUE(TakeFreePlace(1).IsNull());
    ForgetFreePlaces();
}

TEST_F(BlockFilesTest, AFileThatNobodyMayWriteToIsRead)
{
    std::filesystem::create_directories(BlockFile(0).parent_path());
    std::filesystem::create_symlink("/proc/self/exe", BlockFile(0));  // not even root may
    EXPECT_TRUE(OpenBlockFile(CDiskBlockPos(0, 0), true));
    EXPECT_FALSE(OpenBlockFile(CDiskBlockPos(0, 0)));
}

TEST_F(BlockFilesTest, OnlyMinedBlocksNeedWork)
{
    CBlock block = genesis;
    block.nBits = 0;
    for (const auto& [height, passes] :
         {std::pair(g_nStartJPOSHeight - 1, false), {g_nStartJPOSHeight, true}}) {
        block.hashPrevBlock = AddEntry(nullptr, height - 1, 0)->GetBlockHash();
        EXPECT_EQ(Read(Store(block)), passes) << height;
    }
}

TEST_F(BlockFilesTest, FullFilesAreLeft)
{
    Store(genesis);
    const unsigned int used = vBlockFileInfo[0].nDataSize;
    CValidationState state;
    CDiskBlockPos pos;
    EXPECT_TRUE(FindBlockPos(state, pos, BLOCK_FILE_MAX_BYTES - used, 7, 1000));
    EXPECT_EQ(pos, CDiskBlockPos(1, 0));
    EXPECT_EQ(nCurrentBlockFile, 1);
    EXPECT_EQ(std::filesystem::file_size(BlockFile(0)), used);
    EXPECT_EQ(std::filesystem::file_size(UndoFile(0)), 0u);
    EXPECT_EQ(vBlockFileInfo[1].nMinHeight, 7u);
    EXPECT_EQ(vBlockFileInfo[1].nMaxTime, 1000u);
}

TEST_F(BlockFilesTest, AnImportOnlyCounts)
{
    CValidationState state;
    CDiskBlockPos pos(3, 1008);
    EXPECT_TRUE(FindBlockPos(state, pos, 500, 9, 1000, true));
    EXPECT_EQ(vBlockFileInfo.size(), 4u);
    EXPECT_EQ(vBlockFileInfo[3].nDataSize, 1508u);
    EXPECT_EQ(nCurrentBlockFile, 3);
    pos.nPos = 8;
    EXPECT_TRUE(FindBlockPos(state, pos, 500, 8, 1000, true));
    EXPECT_EQ(vBlockFileInfo[3].nDataSize, 1508u);
    EXPECT_EQ(vBlockFileInfo[3].nMinHeight, 8u);
    EXPECT_FALSE(std::filesystem::exists(BlockFile(3)));

    // The next block goes behind what was found.
    EXPECT_EQ(Store(genesis), CDiskBlockPos(3, 1516));
}

TEST_F(BlockFilesTest, UndoRecordsGrowTheTwinFile)
{
    Store(genesis);
    fPruneMode = true;
    fPruneCheckDue = false;
    CValidationState state;
    CDiskBlockPos pos;
    EXPECT_TRUE(FindUndoPos(state, 0, pos, 41));
    EXPECT_EQ(pos, CDiskBlockPos(0, 0));
    EXPECT_TRUE(std::exchange(fPruneCheckDue, false));
    EXPECT_TRUE(FindUndoPos(state, 0, pos, UNDO_FILE_CHUNK_BYTES - 41));
    EXPECT_EQ(pos, CDiskBlockPos(0, 41));
    EXPECT_FALSE(fPruneCheckDue);  // it fits the first chunk exactly
    EXPECT_EQ(std::filesystem::file_size(UndoFile(0)), UNDO_FILE_CHUNK_BYTES);
    EXPECT_TRUE(FindUndoPos(state, 0, pos, 1));
    EXPECT_EQ(std::filesystem::file_size(UndoFile(0)), 2 * UNDO_FILE_CHUNK_BYTES);
}

TEST_F(BlockFilesTest, EveryChangedFileIsCommitted)
{
    vBlockFileInfo.resize(3);
    nCurrentBlockFile = 2;
    CValidationState state;
    CDiskBlockPos pos;
    const auto change = [&] {
        for (const int number : {0, 1}) EXPECT_TRUE(FindUndoPos(state, number, pos, 41));
        EXPECT_TRUE(std::filesystem::remove(UndoFile(0)));  // pruned
        vBlockFileInfo[0].SetNull();
    };
    change();
    EXPECT_TRUE(CommitBlockFiles());
    EXPECT_FALSE(std::filesystem::exists(UndoFile(0)));
    // A file that cannot be opened was not committed.
    change();
    std::filesystem::remove(UndoFile(1));
    std::filesystem::create_directory(UndoFile(1));
    EXPECT_FALSE(CommitBlockFiles());
}

TEST_F(BlockFilesTest, AFullDiskStopsTheNode)
{
    EXPECT_TRUE(CheckDiskSpace());
    EXPECT_FALSE(ShutdownRequested());
    EXPECT_FALSE(CheckDiskSpace(uint64_t{1} << 60));
    EXPECT_TRUE(fRequestShutdown.exchange(false));
    SetMiscWarning("");
}
