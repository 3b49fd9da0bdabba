#include "validation/disk/undo.h"

#include "crypto/hash.h"
#include "serialize/streams.h"
#include "storage/databases.h"
#include "support/syntheticchain.h"
#include "util/strencodings.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/record.h"

namespace
{
constexpr std::array<unsigned char, 4> START{1, 2, 3, 4};

class UndoTest : public SyntheticChain
{
protected:
    ~UndoTest() override
    {
        vBlockFileInfo.clear();
        setChangedFileInfo.clear();
    }

    static CDiskBlockPos Write(const CBlockUndo& undo, const uint256& parent)
    {
        CDiskBlockPos pos(0, 0);
        EXPECT_TRUE(UndoWriteToDisk(SerializeForDisk(undo), pos, parent, START));
        return pos;
    }
};
}  // namespace

TEST(Undo, HasAFixedForm)
{
    CTxInUndo spent(CTxOut(COIN, CScript() << OP_1, 5));
    spent.txout.vReserve.clear();
    const auto hex = [&] {
        CDataStream stream(SER_DISK, CLIENT_VERSION);
        stream << spent;
        return HexStr(stream);
    };
    const std::string output =
        "09"
        "0751"
        "0500000000000000"
        "00";
    EXPECT_EQ(hex(), "00" + output);
    spent.nVersion = 103;
    EXPECT_EQ(hex(), "00" + output);  // belongs to the height
    spent.nHeight = 100;
    spent.fFromCoinbase = true;
    EXPECT_EQ(hex(), "804967" + output);

    CDataStream stream(SER_DISK, CLIENT_VERSION);
    stream << spent;
    CTxInUndo read;
    stream >> read;
    EXPECT_EQ(read.txout, spent.txout);
    EXPECT_EQ(read.nHeight, 100u);
    EXPECT_TRUE(read.fFromCoinbase);
    EXPECT_EQ(read.nVersion, 103);
}

TEST_F(UndoTest, RecordsBelongToTheirParent)
{
    const uint256 parent = GetRandHash();
    CBlockUndo undo;
    EXPECT_EQ(Write(undo, parent), CDiskBlockPos(0, 8));
    const std::filesystem::path file = GetBlockPosFilename(CDiskBlockPos(0, 0), "rev");
    EXPECT_EQ(std::filesystem::file_size(file), 41u);

    undo.vtxundo.resize(2);
    undo.vtxundo[1].vprevout.emplace_back(CTxOut(COIN, CScript() << OP_1));
    const CDiskBlockPos pos = Write(undo, parent);
    CBlockUndo read;
    ASSERT_TRUE(UndoReadFromDisk(read, pos, parent));
    ASSERT_EQ(read.vtxundo.size(), 2u);
    EXPECT_EQ(read.vtxundo[1].vprevout[0].txout, undo.vtxundo[1].vprevout[0].txout);

    EXPECT_FALSE(UndoReadFromDisk(read, pos, GetRandHash()));
    EXPECT_FALSE(UndoReadFromDisk(read, CDiskBlockPos(1, 8), parent));
    std::filesystem::resize_file(file, std::filesystem::file_size(file) - 1);
    EXPECT_FALSE(UndoReadFromDisk(read, pos, parent));
}

TEST_F(UndoTest, OutputsComeBackEvenWhenTheRecordDoesNotFit)
{
    const CTxOut spent(COIN, CScript() << OP_1);
    const CTxOut other(2 * COIN, CScript() << OP_2);
    const struct {
        const char* what;
        std::vector<CTxOut> before;
        unsigned int height;
        bool clean;
        std::vector<CTxOut> after;
    } cases[] = {
        {"the last output of its transaction", {}, 7, true, {CTxOut(), spent}},
        {"one of several", {other}, 0, true, {other, spent}},
        {"a whole transaction over another", {other}, 7, false, {CTxOut(), spent}},
        {"an output of a missing transaction", {}, 0, false, {CTxOut(), spent}},
        {"an output that is still there", {other, other}, 0, false, {other, spent}},
    };
    for (const auto& c : cases) {
        const COutPoint outpoint(GetRandHash(), 1);
        pcoinsTip->ModifyCoins(outpoint.hash)->vout = c.before;
        CTxInUndo undo(spent);
        undo.nHeight = c.height;
        EXPECT_EQ(ApplyTxInUndo(undo, *pcoinsTip, outpoint), c.clean) << c.what;
        const CCoins* coins = pcoinsTip->AccessCoins(outpoint.hash);
        EXPECT_EQ(coins->vout, c.after) << c.what;
        EXPECT_EQ(coins->nHeight, int(c.height)) << c.what;
    }
}
