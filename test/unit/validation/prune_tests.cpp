#include "support/syntheticchain.h"
#include "validation/disk/blockfiles.h"
#include "validation/globals.h"

#include <fstream>

namespace
{
constexpr int TIP = 2000;
constexpr unsigned int FILE_BYTES = 100 << 20;

// Six files of 100 MiB; the last one is written to.
class PruneTest : public SyntheticChain
{
protected:
    PruneTest()
    {
        MakeChain(TIP);
        for (const unsigned int maxHeight : {500, TIP - 287, TIP - 288, 900, 1000, 1100}) {
            CBlockFileInfo& info = vBlockFileInfo.emplace_back();
            info.nDataSize = FILE_BYTES;
            info.nMaxHeight = maxHeight;
        }
        nCurrentBlockFile = 5;
    }
    ~PruneTest() override
    {
        vBlockFileInfo.clear();
        setChangedFileInfo.clear();
        nCurrentBlockFile = 0;
        nPruneTarget = 0;
    }

    static std::set<int> Find(uint64_t targetMiB, uint64_t afterHeight = 1000)
    {
        nPruneTarget = targetMiB << 20;
        std::set<int> files;
        FindFilesToPrune(files, afterHeight);
        return files;
    }
};
}  // namespace

TEST_F(PruneTest, ChoosesOldFilesUntilTheRestFits)
{
    EXPECT_EQ(Find(0), std::set<int>{});
    EXPECT_EQ(Find(100, TIP), std::set<int>{});
    EXPECT_EQ(Find(618), std::set<int>{});  // the files and one growth step
    EXPECT_EQ(Find(617), std::set<int>{0});
    EXPECT_EQ(Find(500), (std::set<int>{0, 2}));
    EXPECT_EQ(Find(100), (std::set<int>{0, 2, 3, 4}));
}

TEST_F(PruneTest, ForgetsTheBlocksOfAFile)
{
    const auto store = [](CBlockIndex* index, int file) {
        index->nStatus |= BLOCK_HAVE_MASK;
        index->nFile = file;
        index->nBlockFilePos = 8;
        return index;
    };
    CBlockIndex* parent = chainActive[TIP - 5];
    CBlockIndex* pruned = store(AddEntry(parent, TIP - 4, 0), 3);
    CBlockIndex* kept = store(AddEntry(parent, TIP - 4, 0), 4);
    vBlockFileInfo[3].nMaxHeight = TIP - 4;
    mapBlocksUnlinked = {{parent, pruned}, {parent, kept}};

    EXPECT_EQ(PruneBlockFiles({0, 3}), std::vector<uint256>{pruned->GetBlockHash()});
    EXPECT_EQ(pruned->nStatus & BLOCK_HAVE_MASK, 0u);
    EXPECT_EQ(pruned->nBlockFilePos, 0u);
    EXPECT_EQ(kept->nStatus & BLOCK_HAVE_MASK, BLOCK_HAVE_MASK);
    EXPECT_EQ(setChangedBlockIndex, std::set<CBlockIndex*>{pruned});
    EXPECT_EQ(mapBlocksUnlinked, (std::multimap<CBlockIndex*, CBlockIndex*>{{parent, kept}}));
    EXPECT_EQ(vBlockFileInfo[3].nDataSize, 0u);
    EXPECT_EQ(setChangedFileInfo, (std::set<int>{0, 3}));
}

TEST_F(PruneTest, UnlinksWhatIsThere)
{
    const auto path = [](int file, const char* prefix) {
        return GetBlockPosFilename(CDiskBlockPos(file, 0), prefix);
    };
    std::filesystem::create_directories(path(0, "blk").parent_path());
    std::ofstream(path(1, "blk")) << "x";
    std::ofstream(path(1, "rev")) << "x";
    std::ofstream(path(2, "blk")) << "x";
    UnlinkPrunedFiles({0, 1});
    EXPECT_FALSE(std::filesystem::exists(path(1, "blk")));
    EXPECT_FALSE(std::filesystem::exists(path(1, "rev")));
    EXPECT_TRUE(std::filesystem::exists(path(2, "blk")));
}
