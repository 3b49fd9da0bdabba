#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "serialize/streams.h"
#include "support/chainstate.h"
#include "support/testchain.h"
#include "util/time.h"
#include "util/version.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/disk/load.h"

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <optional>
#include <utility>

#include "stored_node.h"
#include "validation/globals.h"

namespace
{
// The bytes of a block file, with the other bytes that a test puts between the records.
std::string Record(const CBlock& block, int sizeError = 0)
{
    CDataStream stream(SER_DISK, CLIENT_VERSION);
    stream << block;
    const uint32_t size = stream.size() + sizeError;
    CDataStream record(SER_DISK, CLIENT_VERSION);
    record.write(Params().MessageStart().data(), 4);
    record << size;
    record.write(stream.data(), stream.size());
    return std::string(record.begin(), record.end());
}

std::string Start()
{
    return std::string(Params().MessageStart().begin(), Params().MessageStart().end());
}

// Blocks 0 to 12 of a chain that is gone.
class ImportTest : public testing::Test
{
protected:
    ImportTest()
    {
        TestChain chain;
        blocks.push_back(Params().GenesisBlock());
        for (int i = 0; i < 12; ++i) {
            blocks.push_back(chain.MakeBlock());
            chain.Submit(blocks.back());
        }
        state = ChainState::Now();
    }
    void SetUp() override
    {
        dir.emplace();
        SetMockTime(blocks.back().nTime);
        SelectParams("regtest");
    }
    void TearDown() override
    {
        fReindex = false;
        SetMockTime(0);
        SelectParams("main");
    }

    static void Write(const std::filesystem::path& path, const std::string& bytes)
    {
        std::filesystem::create_directories(path.parent_path());
        std::ofstream(path, std::ios::binary) << bytes;
    }
    static void Follow()
    {
        CValidationState ignored;
        EXPECT_TRUE(ActivateBestChain(ignored, Params()));
    }

    std::optional<TemporaryDataDir> dir;
    std::vector<CBlock> blocks;
    ChainState state;
};

// A file whose disk fails once, behind these bytes.
class FailingFile
{
public:
    explicit FailingFile(std::string contents) : bytes(std::move(contents)) {}

    FILE* Open() { return fopencookie(this, "rb", {.read = Read}); }

private:
    static ssize_t Read(void* cookie, char* target, size_t length)
    {
        FailingFile& file = *static_cast<FailingFile*>(cookie);
        if (file.at == file.bytes.size() && !std::exchange(file.failed, true)) {
            errno = EIO;
            return -1;
        }
        const size_t count = file.bytes.copy(target, length, file.at);
        file.at += count;
        return count;
    }

    const std::string bytes;
    size_t at = 0;
    bool failed = false;
};
}  // namespace

TEST_F(ImportTest, RebuildsFromFilesWithGarbageBetweenTheBlocks)
{
    // The children of a block can stand in front of it, and even in an earlier file.
    std::string first = "garbage" + Record(blocks[0]) + std::string(5000, '\0') +
                        Record(blocks[2]) + Start() + Start().substr(0, 2) + Record(blocks[1]) +
                        Record(blocks[5]) + Record(blocks[6]) + Record(blocks[3]).substr(0, 90);
    std::string second = Record(blocks[7], -1) + Start() + std::string(4, '\xff') +
                         Record(blocks[4]) + Record(blocks[3]) + Record(blocks[7]) +
                         Record(blocks[7]) + Start().substr(0, 3);
    for (int i = 8; i <= 12; ++i) second = Record(blocks[i]) + second;
    Write(GetBlockPosFilename(CDiskBlockPos(0, 0), "blk"), first);
    Write(GetBlockPosFilename(CDiskBlockPos(1, 0), "blk"), second);

    fReindex = true;
    {
        const StoredNode node(true);
        ASSERT_TRUE(node.loaded);
        EXPECT_EQ(chainActive.Height(), -1);
        for (int number = 0; number < 2; ++number) {
            CDiskBlockPos pos(number, 0);
            EXPECT_TRUE(LoadExternalBlockFile(Params(), OpenBlockFile(pos, true).release(), &pos));
        }
        Follow();
        EXPECT_EQ(ChainState::Now(), state);
        EXPECT_EQ(std::filesystem::file_size(GetBlockPosFilename(CDiskBlockPos(0, 0), "blk")),
                  first.size())
            << "the blocks stay where they are";
        fReindex = false;
        EXPECT_TRUE(InitBlockIndex(Params()));
        FlushStateToDisk();
    }
    const StoredNode node;
    EXPECT_TRUE(node.loaded);
    EXPECT_EQ(ChainState::Now(), state);
}

TEST_F(ImportTest, TakesBlocksOfAForeignFile)
{
    const StoredNode node;
    ASSERT_TRUE(node.loaded);
    // Whether a block came.
    const auto import = [&](const std::string& bytes) {
        const std::filesystem::path path = dir->path / "bootstrap.dat";
        Write(path, bytes);
        const size_t known = mapBlockIndex.size();
        EXPECT_TRUE(LoadExternalBlockFile(Params(), std::fopen(path.c_str(), "rb")));
        Follow();
        return mapBlockIndex.size() > known;
    };
    EXPECT_FALSE(import("")) << "empty";
    EXPECT_FALSE(import(std::string(100000, Start()[0]))) << "only garbage";
    EXPECT_FALSE(import(Record(blocks[2]))) << "a block without its parent is not kept";
    EXPECT_TRUE(import(Record(blocks[0]) + Record(blocks[1])));
    EXPECT_EQ(chainActive.Height(), 1);
    EXPECT_FALSE(import(Record(blocks[1]))) << "known already";

    CBlock bad = blocks[2];
    bad.vtx[0] = blocks[3].vtx[0];
    std::string rest = Record(bad);
    for (int i = 2; i <= 12; ++i) rest += Record(blocks[i]);
    EXPECT_TRUE(import(rest));
    EXPECT_EQ(ChainState::Now(), state);
}

TEST_F(ImportTest, TellsADiskThatFailsFromTheEndOfAFile)
{
    const StoredNode node;
    ASSERT_TRUE(node.loaded);
    const std::string record = Record(blocks[1]);
    // Before a record, within its frame, and within its block.
    for (const size_t rest : {size_t{0}, size_t{6}, record.size() - 1}) {
        const std::string part = record.substr(0, rest);
        FailingFile failing(Record(blocks[0]) + part);
        EXPECT_FALSE(LoadExternalBlockFile(Params(), failing.Open())) << rest;
        const std::filesystem::path cut = dir->path / "bootstrap.dat";
        Write(cut, Record(blocks[0]) + part);
        EXPECT_TRUE(LoadExternalBlockFile(Params(), std::fopen(cut.c_str(), "rb"))) << rest;
    }
}

TEST_F(ImportTest, MissesNoBlockThatWaitedForItsParent)
{
    fReindex = true;
    const StoredNode node(true);
    ASSERT_TRUE(node.loaded);
    const auto import = [](int number) {
        CDiskBlockPos pos(number, 0);
        FILE* const file = OpenBlockFile(pos, true).release();
        // A block that waited for its parent is read again by the file's name.
        const std::filesystem::path path = GetBlockPosFilename(pos, "blk");
        const std::filesystem::path away = path.string() + ".away";
        if (number == 1) std::filesystem::rename(path, away);
        const bool complete = LoadExternalBlockFile(Params(), file, &pos);
        if (number == 1) std::filesystem::rename(away, path);
        return complete;
    };
    Write(GetBlockPosFilename(CDiskBlockPos(0, 0), "blk"), Record(blocks[0]));
    Write(GetBlockPosFilename(CDiskBlockPos(1, 0), "blk"), Record(blocks[2]) + Record(blocks[1]));
    EXPECT_TRUE(import(0));
    EXPECT_FALSE(import(1));
    EXPECT_TRUE(import(1));
    Follow();
    EXPECT_EQ(chainActive.Height(), 2);
}
