/*
 * Checks the index of apps and assets: what is written for a block, what a reader sees at a given
 * tip, and how records are ordered and filtered. Records are collected in a batch from Connect and
 * reach the database with Commit. Readers compare the height in a record with the global
 * g_nChainHeight, so tests move the tip by setting it. Lists are added to what the caller passes
 * in, which is why ids and outs are cleared between reads.
 */
#include "index_fixture.h"

namespace
{
const std::string ALICE = "alice";
const std::string BOB = "bob";

class AppIndex : public IndexTest
{
protected:
    CBlockIndexBatch batch = Connect(db, 1);
    std::vector<uint256> ids;
    std::vector<COutPoint> outs;

    COutPoint Out(int n) { return COutPoint(Id(n), 0); }
};
}  // namespace

TEST_F(AppIndex, RecordsOfABlockAppearWithTheTip)
{
    batch.Write_AppId_AppInfo_Index(Id(1), {ALICE, {"Shop"}, 10});
    batch.Write_AppName_AppId_Index("Shop Ä", {Id(1), 10});
    batch.Write_AssetId_AssetInfo_Index(Id(2), {BOB, {"TKR", "Ticker"}, 10});
    batch.Write_ShortName_AssetId_Index("TKR", {Id(2), 10});
    batch.Write_AssetName_AssetId_Index("Ticker", {Id(2), 10});
    batch.Write_AppTx_Index({Id(1), ALICE, APPTX_REGISTER, Out(1)}, 10);
    batch.Update_Auth_Index({Id(1), ALICE, 1}, 10);
    ASSERT_TRUE(batch.Commit());

    // The records belong to height 10 and are already committed; at tip 9 the reads below must
    // still return false, apart from the one for auths.
    for (const bool fVisible : {false, true}) {
        g_nChainHeight = fVisible ? 10 : 9;
        CAppId_AppInfo_IndexValue app;
        CAssetId_AssetInfo_IndexValue asset;
        CName_Id_IndexValue name;
        EXPECT_EQ(db.Read_AppId_AppInfo_Index(Id(1), app), fVisible);
        // Holds in both rounds: the record is filled in even if it lies above the tip, so a caller
        // must go by the returned value.
        EXPECT_EQ(app.appData.appName, "Shop");
        EXPECT_EQ(db.Read_AppName_AppId_Index("sHOP Ä", name), fVisible);
        EXPECT_EQ(db.Read_AssetId_AssetInfo_Index(Id(2), asset), fVisible);
        EXPECT_EQ(db.Read_ShortName_AssetId_Index("tkr", name), fVisible);
        EXPECT_EQ(db.Read_AssetName_AssetId_Index("TICKER", name), fVisible);
        EXPECT_EQ(name.id, Id(2));
        // A list that is not empty makes the answer true, so leftovers of the first read would
        // hide a miss.
        ids.clear();
        EXPECT_EQ(db.Read_AppList_Index(ids), fVisible);
        EXPECT_EQ(db.Read_AppList_Index(ALICE, ids), fVisible);
        EXPECT_EQ(db.Read_AssetList_Index(ids), fVisible);
        outs.clear();
        EXPECT_EQ(db.Read_AppTx_Index(Id(1), outs), fVisible);

        std::map<uint32_t, int32_t> auths;
        EXPECT_TRUE(db.Read_Auth_Index(Id(1), ALICE, auths)) << "whatever the tip";
        EXPECT_EQ(auths, (std::map<uint32_t, int32_t>{{1, 10}}));
    }
    CName_Id_IndexValue name;
    EXPECT_FALSE(db.Read_AppName_AppId_Index("shop ä", name)) << "only A to Z are lowered";
}

TEST_F(AppIndex, TransactionsByIdAddressAndClass)
{
    // Written from high to low, while results come back by height. The address "bobby" begins with
    // "bob" and must not be mixed up with it.
    const struct {
        int asset;
        std::string address;
        uint8_t txClass;
        int out;
        int nHeight;
    } records[] = {
        {1, BOB, ASSETTX_TRANSFER, 1, 30},
        {1, ALICE, ASSETTX_ISSUE, 2, 20},
        {1, ALICE, ASSETTX_LOCKED_TRANSFER, 3, 10},
        {1, ALICE, ASSETTX_CHANGE, 4, 10},
        {2, ALICE, ASSETTX_ISSUE, 5, 5},
        {2, BOB + "by", ASSETTX_ISSUE, 6, 5},
    };
    for (const auto& r : records) {
        batch.Write_AssetTx_Index({Id(r.asset), r.address, r.txClass, Out(r.out)}, r.nHeight);
    }
    ASSERT_TRUE(batch.Commit());

    // An empty address selects the overload that searches by asset alone; both branches ask for
    // asset 1.
    const auto read = [&](const std::string& address, uint8_t txClass) {
        std::vector<COutPoint> found;
        if (address.empty()) {
            db.Read_AssetTx_Index(Id(1), txClass, found);
        } else {
            db.Read_AssetTx_Index(Id(1), address, txClass, found);
        }
        return found;
    };
    EXPECT_EQ(read("", ASSETTX_ALL), (std::vector{Out(3), Out(4), Out(2), Out(1)}));
    // Leaves out the locked transfer Out(3) but keeps the change Out(4) of the same height.
    EXPECT_EQ(read("", ASSETTX_NORMAL), (std::vector{Out(4), Out(2), Out(1)}));
    EXPECT_EQ(read("", ASSETTX_LOCKED_TRANSFER), (std::vector{Out(3)}));
    EXPECT_EQ(read(ALICE, ASSETTX_ALL), (std::vector{Out(3), Out(4), Out(2)}));
    // A mere prefix of "bob" finds nothing.
    EXPECT_EQ(read("b", ASSETTX_ALL), std::vector<COutPoint>());

    EXPECT_TRUE(db.Read_AssetList_Index(ALICE, ids));
    // Asset 1 has three records for this address but is listed once.
    EXPECT_EQ(ids, (std::vector{Id(1), Id(2)}));
    ids.clear();
    EXPECT_TRUE(db.Read_AssetList_Index(BOB, ids));
    // Asset 2 belongs to "bobby" and would appear here if addresses were compared by prefix.
    EXPECT_EQ(ids, std::vector{Id(1)});

    // An answer that held something before is true and keeps it.
    EXPECT_TRUE(db.Read_AssetList_Index("nobody", ids));
    EXPECT_TRUE(db.Read_AssetTx_Index(Id(9), ASSETTX_ALL, outs) == false && outs.empty());
}

// An address is on the list from its first transaction on, also while a later one is still above
// the tip.
TEST_F(AppIndex, AddressListsFollowTheFirstTransaction)
{
    batch.Write_AppTx_Index({Id(1), ALICE, APPTX_EXTEND_DATA, Out(1)}, 1);
    ASSERT_TRUE(batch.Commit());
    CBlockIndexBatch second = Connect(db, 2);
    // The same address and app again, now at height 2. If this replaced the height 1 in the list,
    // the app would vanish at tip 1.
    second.Write_AppTx_Index({Id(1), ALICE, APPTX_EXTEND_DATA, Out(2)}, 2);
    second.Write_AppTx_Index({Id(2), ALICE, APPTX_EXTEND_DATA, Out(3)}, 2);
    ASSERT_TRUE(second.Commit());
    // Puts the second block above the tip: app 2 and Out(2) disappear, while app 1 stays through
    // its first transaction.
    g_nChainHeight = 1;
    EXPECT_TRUE(db.Read_AppList_Index(ALICE, ids));
    EXPECT_EQ(ids, std::vector{Id(1)});
    EXPECT_TRUE(db.Read_AppTx_Index(Id(1), ALICE, outs));
    EXPECT_EQ(outs, std::vector{Out(1)});
}

TEST_F(AppIndex, DamagedRecordsAreNoAnswer)
{
    CAppId_AppInfo_IndexValue app{ALICE, {"Shop"}, 1};
    // Writing accepts this description of 601 characters; it is the reading that refuses the
    // record.
    app.appData.appDesc = std::string(601, 'd');
    batch.Write_AppId_AppInfo_Index(Id(1), {ALICE, {"Good"}, 1});
    batch.Write_AppId_AppInfo_Index(Id(2), app);
    batch.Write_AppTx_Index({Id(1), "a", APPTX_REGISTER, Out(1)}, 1);
    // An address of 35 characters makes a key that does not read back. Out(1) comes before it in
    // the scan and is still found.
    batch.Write_AppTx_Index({Id(1), std::string(35, 'b'), APPTX_REGISTER, Out(2)}, 1);
    ASSERT_TRUE(batch.Commit());
    EXPECT_FALSE(db.Read_AppId_AppInfo_Index(Id(2), app));
    EXPECT_FALSE(db.Read_AppList_Index(ids));
    EXPECT_EQ(ids, std::vector{Id(1)}) << "what was read before the damage stays";
    EXPECT_TRUE(db.Read_AppTx_Index(Id(1), outs)) << "a key that is none ends the scan";
    EXPECT_EQ(outs, std::vector{Out(1)});
}
