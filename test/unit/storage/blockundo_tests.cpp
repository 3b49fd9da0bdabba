#include "storage/blockundo.h"

#include "index_fixture.h"
#include "support/killatwrite.h"

namespace
{
class BlockUndo : public IndexTest
{
protected:
    // A block that adds to, replaces and erases records of every kind.
    static void FillBlock(CBlockIndexBatch& batch, int n)
    {
        const COutPoint out(Id(n), 0);
        const std::string address = n % 2 ? "odd" : "even";
        batch.WriteAddressIndex({ADDRESS_KEY_HASH, {}, n, 0, Id(n), 0, false}, n);
        batch.WriteAddressUnspentIndex({ADDRESS_KEY_HASH, {}, Id(n), 0}, {n, CScript(), n});
        if (n > 1) {
            batch.EraseAddressUnspentIndex({ADDRESS_KEY_HASH, {}, Id(n - 1), 0},
                                           {n - 1, CScript(), n - 1});
        }
        batch.WriteSpentIndex({Id(n - 1), 0}, {Id(n), 0, n, 5, ADDRESS_NONE, {}});
        batch.Write_SpentCollateral_Index(COutPoint(Id(n - 1), 0), {n, n - 1, 103, 0, CScript()});

        batch.Write_AppId_AppInfo_Index(Id(0), {address, {"app" + address}, n});
        batch.Write_AppName_AppId_Index("Name", {Id(n), n});
        batch.Write_AppTx_Index({Id(0), address, APPTX_REGISTER, out}, n);
        batch.Update_Auth_Index({Id(0), "user", uint32_t(n % 2)}, n);
        batch.Update_Auth_Index({Id(0), "user", uint32_t((n + 1) % 2)}, -1);

        batch.Write_AssetId_AssetInfo_Index(Id(n), {address, {"T"}, n});
        batch.Write_ShortName_AssetId_Index("T", {Id(n), n});
        batch.Write_AssetName_AssetId_Index("Ticker", {Id(n), n});
        batch.Write_AssetTx_Index({Id(0), address, ASSETTX_ISSUE, out}, n);
        batch.AddToAddedAmount(Id(0), 100);
        batch.AddToAddedAmount(Id(0), n);

        batch.Write_PutCandy_Index({Id(0), out, {n, 1}}, {n, Block(n), 1});
        batch.Write_GetCandy_Index({Id(0), COutPoint(Id(1), 0), address}, {n, n, Block(n), 2});
        batch.AddToGetCandyCount({Id(0), COutPoint(Id(1), 0)}, n);
        batch.AddMasternodePayee(address, n, 1000 + n);
    }
};
}  // namespace

TEST_F(BlockUndo, RestoresExactlyWhatWasThere)
{
    std::vector<std::map<std::string, std::string>> before;
    for (int n = 1; n <= 5; ++n) {
        before.push_back(Everything(db));
        CBlockIndexBatch batch = Connect(db, n);
        FillBlock(batch, n);
        EXPECT_EQ(Everything(db), before.back()) << "nothing is stored before the commit";
        EXPECT_TRUE(batch.Commit());
        EXPECT_TRUE(db.HasBlockRecords(Block(n)));
    }
    EXPECT_EQ(db.Read_AddedAmount_Index(Id(0)), 515);

    EXPECT_FALSE(db.UndoBlockRecords(Block(4))) << "only the last one";
    for (int n = 5; n > 1; --n) {
        EXPECT_TRUE(db.UndoBlockRecords(Block(n)));
        EXPECT_FALSE(db.HasBlockRecords(Block(n)));
        EXPECT_EQ(Everything(db), before[n - 1]) << n;
        EXPECT_FALSE(db.UndoBlockRecords(Block(n))) << "not twice";
    }
    uint256 hashLast;
    int nHeight;
    EXPECT_TRUE(db.ReadLastIndexedBlock(hashLast, nHeight));
    EXPECT_EQ(hashLast, Block(1));
    EXPECT_EQ(nHeight, 1);
}

TEST_F(BlockUndo, TotalsCountEachBlockOnce)
{
    const CGetCandyCount_IndexKey put{Id(1), COutPoint(Id(2), 0)};
    const auto connect = [&](int n) {
        CBlockIndexBatch batch = Connect(db, n);
        EXPECT_EQ(batch.AddToGetCandyCount(put, 5), 5 * (2 * n - 1));
        EXPECT_EQ(batch.AddToGetCandyCount(put, 5), 5 * 2 * n);
        EXPECT_EQ(batch.AddMasternodePayee("payee", n, 100 * n).nPayeeTimes, n);
        return batch.Commit();
    };
    EXPECT_TRUE(connect(1));
    EXPECT_TRUE(connect(2));
    const auto stored = Everything(db);

    // The check of the newest blocks connects them a second time.
    CBlockIndexBatch again = Connect(db, 1);
    again.AddToGetCandyCount(put, 5);
    EXPECT_TRUE(again.Commit());
    EXPECT_EQ(Everything(db), stored);

    CBlockIndexBatch gap = Connect(db, 4);
    EXPECT_FALSE(gap.Commit()) << "its parent is not there";
    EXPECT_EQ(Everything(db), stored);

    EXPECT_TRUE(db.UndoBlockRecords(Block(2)));
    CMasternodePayee_IndexValue payee;
    EXPECT_TRUE(db.Read_MasternodePayee_Index("payee", payee));
    EXPECT_EQ(payee, (CMasternodePayee_IndexValue{1, 100, 1}));
}

TEST_F(BlockUndo, LookupsOfStaleTransactionsStay)
{
    CBlockIndexBatch first = Connect(db, 1);
    EXPECT_TRUE(first.Commit());
    CBlockIndexBatch second = Connect(db, 2);
    second.WriteTxIndex(Id(5), CDiskTxPos(CDiskBlockPos(1, 2), 3));
    second.WriteTimestampIndex({77, Block(2)});
    second.Write_LocalStartSavePayeeHeight_Index(2);
    EXPECT_TRUE(second.Commit());
    EXPECT_TRUE(db.UndoBlockRecords(Block(2)));

    CDiskTxPos pos;
    EXPECT_TRUE(db.ReadTxIndex(Id(5), pos));
    EXPECT_EQ(pos.nTxOffset, 3u);
    std::vector<uint256> hashes;
    EXPECT_TRUE(db.ReadTimestampIndex(77, 77, hashes));
    EXPECT_EQ(hashes, std::vector{Block(2)});
    int nStart = 0;
    EXPECT_TRUE(db.Read_LocalStartSavePayeeHeight_Index(nStart));
    EXPECT_EQ(nStart, 2);
}

TEST_F(BlockUndo, BeginsAnewWithoutRecords)
{
    for (int n = 1; n <= 3; ++n) {
        CBlockIndexBatch batch = Connect(db, n);
        FillBlock(batch, n);
        EXPECT_TRUE(batch.Commit());
    }
    EXPECT_TRUE(db.EraseBlockUndo({Block(3)}));
    EXPECT_FALSE(db.UndoBlockRecords(Block(3))) << "the way back was pruned";

    // Records that belong to no block stay.
    EXPECT_TRUE(db.WriteFlag("txindex", true));
    EXPECT_TRUE(db.ClearBlockRecords());
    EXPECT_EQ(Everything(db).size(), 1u);
    CBlockIndexBatch batch = Connect(db, 1);
    EXPECT_TRUE(batch.Commit());
}

// Each candy height knows the coins of all addresses at that block.
TEST_F(BlockUndo, AddsUpTheCoinsOfAllAddresses)
{
    const auto connect = [&](int n, CAmount change, bool candy) {
        CBlockIndexBatch batch = Connect(db, n);
        const CAddressCoins_IndexValue before = batch.AddToAddressCoins(change, candy);
        EXPECT_TRUE(batch.Commit());
        return std::pair(before.nTotal, before.nLastCandyHeight);
    };
    EXPECT_EQ(connect(1, 100, false), std::pair(CAmount(0), 0));
    EXPECT_EQ(connect(2, 50, true), std::pair(CAmount(100), 0));
    EXPECT_EQ(connect(3, -30, true), std::pair(CAmount(150), 2));
    CAmount total = 0;
    EXPECT_TRUE(db.Read_CandyHeight_TotalAmount_Index(3, total));
    EXPECT_EQ(total, 120);

    EXPECT_TRUE(db.UndoBlockRecords(Block(3)));
    EXPECT_FALSE(db.Read_CandyHeight_TotalAmount_Index(3, total));
    std::vector<int> heights;
    EXPECT_TRUE(db.Read_CandyHeight_Index(heights));
    EXPECT_EQ(heights, std::vector{2});
    EXPECT_EQ(connect(3, 5, false), std::pair(CAmount(150), 2));
}

// A process that is killed while it connects and disconnects leaves whole blocks behind.
TEST_F(BlockUndo, SurvivesAKillAtAnyMoment)
{
    std::vector<std::map<std::string, std::string>> after(1);
    for (int n = 1; n <= 40; ++n) {
        CBlockIndexBatch batch = Connect(db, n);
        FillBlock(batch, n);
        EXPECT_TRUE(batch.Commit());
        after.push_back(Everything(db));
    }
    for (const int write : {5, 25, 60, 90, 150}) {
        ASSERT_TRUE(RunAndKill([&] {
            CBlockTreeDB disk(1 << 20, false, true);
            KillAtWrite(write);
            while (true) {
                for (int n = 1; n <= 40; ++n) {
                    CBlockIndexBatch batch = Connect(disk, n);
                    FillBlock(batch, n);
                    batch.Commit();
                }
                for (int n = 40; n >= 1; --n) disk.UndoBlockRecords(Block(n));
            }
        }));

        CBlockTreeDB disk(1 << 20);
        uint256 hashLast;
        int nHeight = 0;
        if (disk.ReadLastIndexedBlock(hashLast, nHeight) && nHeight > 0) {
            EXPECT_EQ(Everything(disk), after[nHeight]) << write;
        }
    }
}
