// What is on the disk stays readable: each kind of record, byte for byte.
#include "index_fixture.h"

#include "primitives/block.h"
#include "util/strencodings.h"

namespace
{
std::string Little(uint64_t n, int bytes)
{
    std::string text;
    for (int i = 0; i < bytes; ++i) text += char(n >> 8 * i);
    return text;
}

std::string Big(uint32_t n)
{
    std::string text = Little(n, 4);
    return {text.rbegin(), text.rend()};
}

std::string Text(const std::string& text)
{
    return char(text.size()) + text;
}

std::string Bytes(const uint256& id)
{
    return {id.begin(), id.end()};
}

class StoredForm : public IndexTest
{
protected:
    // Other records may stand beside these: a block also stores what takes it back.
    void ExpectRecords(const std::map<std::string, std::string>& expected)
    {
        const auto stored = Everything(db);
        for (const auto& [key, value] : expected) {
            const auto found = stored.find(key);
            ASSERT_NE(found, stored.end()) << "no record under " << HexStr(key);
            EXPECT_EQ(HexStr(found->second), HexStr(value)) << "under " << HexStr(key);
        }
    }

    const std::string one = Bytes(Id(1)), two = Bytes(Id(2)), three = Bytes(Id(3));
};
}  // namespace

TEST_F(StoredForm, BlocksAndTheirFiles)
{
    CBlockIndex index(Id(2));
    index.nHeight = 1000;
    index.nStatus = BLOCK_VALID_TRANSACTIONS | BLOCK_HAVE_MASK;
    index.nTx = 5;
    index.nFile = 1;
    index.nBlockFilePos = 8;
    db.KeepHeader(index, {0x20000001, Id(1), Id(3), 0x11121314, 0x21222324, 0x31323334});
    db.KeepUndoPos(index, 200);
    CBlockFileInfo info;
    info.nBlockCount = 1;
    info.nDataSize = 200;
    info.nUndoDataSize = 3;
    info.nMinHeight = 4;
    info.nMaxHeight = 1000;
    info.nMinTime = 6;
    info.nMaxTime = 7;
    ASSERT_TRUE(db.WriteBatchSync({{258, &info}}, 258, {&index}));
    ASSERT_TRUE(db.WriteReindexing(true));
    ASSERT_TRUE(db.WriteFlag("txindex", true));

    const std::string header = Little(0x20000001, 4) + one + three + Little(0x11121314, 4) +
                               Little(0x21222324, 4) + Little(0x31323334, 4);
    ExpectRecords({
        {"b" + two, "\xFC\xDE\x28\x86\x68\x1B\x05\x01\x08\x80\x48" + two + header},
        {"f" + Little(258, 4), "\x01\x80\x48\x03\x04\x86\x68\x06\x07"},
        {"l", Little(258, 4)},
        {"R", "1"},
        {"F" + Text("txindex"), "1"},
    });
}

TEST_F(StoredForm, TransactionsAndAddresses)
{
    uint160 address;
    address.data[0] = 0xAA;
    address.data[19] = 0xBB;
    const std::string hash(address.begin(), address.end());

    CBlockIndexBatch batch = Connect(db, 1);
    batch.WriteTxIndex(Id(1), CDiskTxPos(CDiskBlockPos(1, 200), 1000));
    batch.WriteTimestampIndex({0x01020304, Id(2)});
    batch.WriteSpentIndex({Id(1), 258}, {Id(2), 3, 4, 5, ADDRESS_SCRIPT_HASH, address});
    batch.Write_SpentCollateral_Index(COutPoint(Id(1), 258), {4, 5, 6, 7, CScript() << OP_RETURN});
    batch.WriteAddressUnspentIndex({ADDRESS_KEY_HASH, address, Id(1), 258},
                                   {5, CScript() << OP_RETURN, 6});
    batch.WriteAddressIndex({ADDRESS_KEY_HASH, address, 258, 7, Id(1), 8, true}, -1);
    ASSERT_TRUE(batch.Commit());

    ExpectRecords({
        {"t" + one, "\x01\x80\x48\x86\x68"},
        {"s" + Big(0x01020304) + two, Little(0, 4)},
        {"p" + one + Little(258, 4),
         two + Little(3, 4) + Little(4, 4) + Little(5, 8) + Little(2, 4) + hash},
        {Text("spentcollateral") + one + Little(258, 4),
         Little(4, 4) + Little(5, 4) + Little(6, 4) + Little(7, 8) + "\x01\x6A"},
        {"u\x01" + hash + one + Little(258, 4), Little(5, 8) + "\x01\x6A" + Little(6, 4)},
        {"a\x01" + hash + Big(258) + Big(7) + one + Little(8, 4) + "\x01", Little(-1, 8)},
    });
}

TEST_F(StoredForm, ApplicationsAndAssets)
{
    CBlockIndexBatch batch = Connect(db, 1);
    batch.Write_AppId_AppInfo_Index(
        Id(1), {"admin", {"name", "desc", 3, "dev", "web", "logo", "cover"}, 258});
    batch.Write_AppName_AppId_Index("Name", {Id(1), 258});
    batch.Write_AppTx_Index({Id(1), "user", APPTX_EXTEND_DATA, COutPoint(Id(2), 3)}, 258);
    batch.Update_Auth_Index({Id(1), "ALL_USER", 258}, 4);
    batch.Write_AssetId_AssetInfo_Index(
        Id(2), {"admin",
                {"SHT", "asset", "desc", "unit", 11, 12, 13, 4, true, false, 14, 258, "remarks"},
                5});
    batch.Write_ShortName_AssetId_Index("SHT", {Id(2), 5});
    batch.Write_AssetName_AssetId_Index("Asset", {Id(2), 5});
    batch.Write_AssetTx_Index({Id(2), "user", ASSETTX_CHANGE, COutPoint(Id(3), 4)}, 5);
    ASSERT_TRUE(batch.Commit());

    ExpectRecords({
        {Text("appid_appinfo") + one, Text("admin") + Text("name") + Text("desc") + "\x03" +
                                          Text("dev") + Text("web") + Text("logo") + Text("cover") +
                                          Little(258, 4)},
        {Text("appname_appid") + Text("name"), one + Little(258, 4)},
        {Text("apptx") + one + Text("user") + "\x07" + two + Little(3, 4), Little(258, 4)},
        {Text("auth") + one + Text("ALL_USER") + Little(258, 4), Little(4, 4)},
        {Text("assetid_assetinfo") + two,
         Text("admin") + Text("SHT") + Text("asset") + Text("desc") + Text("unit") + Little(11, 8) +
             Little(12, 8) + Little(13, 8) + "\x04\x01" + Little(0, 1) + Little(14, 8) +
             Little(258, 2) + Text("remarks") + Little(5, 4)},
        {Text("shortname_assetid") + Text("sht"), two + Little(5, 4)},
        {Text("assetname_assetid") + Text("asset"), two + Little(5, 4)},
        {Text("assettx") + two + Text("user") + "\x0A" + three + Little(4, 4), Little(5, 4)},
    });
}

TEST_F(StoredForm, CandyAndPayees)
{
    const COutPoint put(Id(2), 258);
    const std::string out = two + Little(258, 4);
    CBlockIndexBatch batch = Connect(db, 1);
    batch.Write_PutCandy_Index({Id(1), put, {5, 6}}, {7, Id(3), 8});
    batch.Write_GetCandy_Index({Id(1), put, "user"}, {5, 7, Id(3), 8});
    batch.AddToGetCandyCount({Id(1), put}, 5);
    batch.Write_CandyHeight_Index(258);
    batch.Write_CandyHeight_TotalAmount_Index(258, 9);
    batch.AddMasternodePayee(std::string(40, 'a'), 1100000, 1390095618);
    batch.Write_LocalStartSavePayeeHeight_Index(258);
    ASSERT_TRUE(batch.Commit());

    ExpectRecords({
        {Text("putcandy") + one + out + Little(5, 8) + Little(6, 2),
         Little(7, 4) + three + Little(8, 4)},
        {Text("getcandy") + one + out + Text("user"),
         Little(5, 8) + Little(7, 4) + three + Little(8, 4)},
        {Text("getcandycount") + one + out, Little(5, 8)},
        {Text("candyheight") + Little(258, 4), Little(0, 4)},
        {Text("candyheight_totalamount") + Little(258, 4), Little(9, 8)},
        {Text("masternode_payee") + Text(std::string(40, 'a')),
         Little(1, 4) + Little(1100000, 4) + Little(1390095618, 8)},
        {Text("localstartsavepayee_height"), Little(258, 4)},
    });
}

// Older versions read it too.
TEST_F(StoredForm, WhatTakesABlockBack)
{
    CBlockIndexBatch first = Connect(db, 1);
    first.Write_AppName_AppId_Index("old", {Id(1), 1});
    first.Update_Auth_Index({Id(1), "user", 5}, 1);
    ASSERT_TRUE(first.Commit());

    CBlockIndexBatch batch = Connect(db, 2);
    batch.Write_AppName_AppId_Index("old", {Id(2), 2});
    batch.Write_AppName_AppId_Index("new", {Id(3), 2});
    batch.Write_AppName_AppId_Index("app", {Id(3), 2});
    batch.Update_Auth_Index({Id(1), "user", 5}, -1);
    batch.Update_Auth_Index({Id(1), "user", 6}, -1);
    batch.WriteTxIndex(Id(4), CDiskTxPos());
    ASSERT_TRUE(batch.Commit());

    const std::string auth = Text("auth") + one + Text("user") + Little(5, 4);
    const std::string name = Text("appname_appid");
    ExpectRecords({
        {Text("indexundo") + Bytes(Block(2)),
         Bytes(Block(1)) + Little(1, 4) +
             // Added keys, then the records that were replaced.
             "\x02" + Text(name + Text("app")) + Text(name + Text("new")) + "\x02" + Text(auth) +
             Text(Little(1, 4)) + Text(name + Text("old")) + Text(one + Little(1, 4))},
        {Text("lastindexedblock"), Bytes(Block(2)) + Little(2, 4)},
    });
}
