#include "index_fixture.h"

namespace
{
class CandyIndex : public IndexTest
{
protected:
    CBlockIndexBatch batch = Connect(db, 1);

    COutPoint Out(int n) { return COutPoint(Id(n), 0); }
};
}  // namespace

TEST_F(CandyIndex, Puts)
{
    batch.Write_PutCandy_Index({Id(1), Out(1), {500, 3}}, {10, Block(1), 1});
    batch.Write_PutCandy_Index({Id(1), Out(1), {600, 3}}, {5, Block(1), 1});
    batch.Write_PutCandy_Index({Id(1), Out(2), {700, 3}}, {5, Block(1), 1});
    batch.Write_PutCandy_Index({Id(2), Out(3), {800, 3}}, {5, Block(1), 1});
    ASSERT_TRUE(batch.Commit());

    std::map<COutPoint, CCandyInfo> puts;
    CCandyInfo info;
    g_nChainHeight = 9;
    EXPECT_TRUE(db.Read_PutCandy_Index(Id(1), puts));
    EXPECT_EQ(puts, (std::map<COutPoint, CCandyInfo>{{Out(1), {600, 3}}, {Out(2), {700, 3}}}));
    EXPECT_TRUE(db.Read_PutCandy_Index(Id(1), Out(1), info)) << "a hidden record hides no other";
    EXPECT_EQ(info.nAmount, 600);
    EXPECT_FALSE(db.Read_PutCandy_Index(Id(1), Out(3), info));

    g_nChainHeight = 10;
    EXPECT_TRUE(db.Read_PutCandy_Index(Id(1), Out(1), info));
    std::map<CPutCandy_IndexKey, CPutCandy_IndexValue> all;
    EXPECT_TRUE(db.Read_PutCandy_Index(all));
    EXPECT_EQ(all.size(), 4u);
    EXPECT_TRUE(db.Read_PutCandy_Index(Id(7), puts)) << "it held something before";
}

TEST_F(CandyIndex, Claims)
{
    for (int i : {1, 2, 3}) batch.Write_PutCandy_Index({Id(1), Out(i), {500, 3}}, {5, Block(1), 1});
    batch.Write_GetCandy_Index({Id(1), Out(1), "bob"}, {5, 10, Block(1), 1});
    batch.Write_GetCandy_Index({Id(1), Out(1), "eve"}, {6, 10, Block(1), 1});
    batch.Write_GetCandy_Index({Id(1), Out(2), "bob"}, {7, 11, Block(1), 1});
    batch.AddToGetCandyCount({Id(1), Out(1)}, 11);
    ASSERT_TRUE(batch.Commit());

    CAmount amount = 0;
    EXPECT_TRUE(db.Read_GetCandy_Index(Id(1), Out(1), "eve", amount));
    EXPECT_EQ(amount, 6);
    EXPECT_FALSE(db.Read_GetCandy_Index(Id(1), Out(1), "ev", amount));
    std::vector<COutPoint> outs;
    EXPECT_TRUE(db.Read_GetCandy_Index(Id(1), "bob", outs));
    EXPECT_EQ(outs, (std::vector{Out(1), Out(2)}));

    g_nChainHeight = 10;
    EXPECT_FALSE(db.Read_GetCandy_Index(Id(1), Out(2), "bob", amount)) << "above the tip";
    std::map<COutPoint, std::vector<std::string>> claims{{Out(1), {"eve"}}};
    EXPECT_TRUE(db.Read_GetCandy_Index(Id(1), claims));
    EXPECT_EQ(claims, (std::map<COutPoint, std::vector<std::string>>{{Out(1), {"eve", "bob"}}}));

    CGetCandyCount_IndexValue total;
    EXPECT_TRUE(db.Is_Exists_GetCandyCount_Key(Id(1), Out(1)));
    EXPECT_TRUE(db.Read_GetCandyCount_Index(Id(1), Out(1), total));
    EXPECT_EQ(total.nAmount, 11);
    EXPECT_FALSE(db.Is_Exists_GetCandyCount_Key(Id(1), Out(0)));
    EXPECT_FALSE(db.Read_GetCandyCount_Index(Id(1), Out(0), total));
}

TEST_F(CandyIndex, HeightsAndTotals)
{
    std::vector<int> heights;
    for (int nHeight : {1, 255, 256, 300}) EXPECT_TRUE(db.Write_CandyHeight_Index(nHeight));
    EXPECT_FALSE(db.Read_CandyHeight_TotalAmount_Index(heights)) << "prefixes that begin alike";
    EXPECT_TRUE(db.Erase_CandyHeight_Index({300}));
    EXPECT_TRUE(db.Read_CandyHeight_Index(heights));
    EXPECT_EQ(heights, (std::vector{256, 1, 255}));

    CAmount total = 1;
    EXPECT_FALSE(db.Read_CandyHeight_TotalAmount_Index(255, total));
    EXPECT_EQ(total, 1);
    EXPECT_TRUE(db.Write_CandyHeight_TotalAmount_Index(255, 77));
    EXPECT_TRUE(db.Read_CandyHeight_TotalAmount_Index(255, total));
    EXPECT_EQ(total, 77);
    EXPECT_TRUE(db.Erase_CandyHeight_TotalAmount_Index({255}));
    heights.clear();
    EXPECT_FALSE(db.Read_CandyHeight_TotalAmount_Index(heights));
}

TEST_F(CandyIndex, PayeeRecordsHaveAFixedForm)
{
    std::map<std::string, CMasternodePayee_IndexValue> payees;
    int nStart = 5;
    EXPECT_FALSE(db.Read_MasternodePayee_Index(payees));
    EXPECT_FALSE(db.Read_LocalStartSavePayeeHeight_Index(nStart));
    EXPECT_EQ(nStart, 5);

    const std::string payee(40, 'a');
    batch.AddMasternodePayee(payee, 1, 2);
    batch.AddMasternodePayee(payee, 1, 2);
    batch.AddMasternodePayee(payee, 1100000, 1390095618);
    ASSERT_TRUE(batch.Commit());
    EXPECT_EQ(Everything(db).at("\x10masternode_payee\x28" + payee),
              std::string("\x03\0\0\0\xE0\xC8\x10\0\x02\x2D\xDB\x52\0\0\0\0", 16));
    EXPECT_TRUE(db.Is_Exists_MasternodePayee_Key(payee));
    EXPECT_FALSE(db.Is_Exists_MasternodePayee_Key("a"));
    EXPECT_TRUE(db.Read_MasternodePayee_Index(payees));
    EXPECT_EQ(payees.at(payee), (CMasternodePayee_IndexValue{1100000, 1390095618, 3}));
}
