#include "payload_fixture.h"

#include "assets/candy/balances.h"
#include "assets/candy/totals.h"
#include "assets/candyqueries.h"
#include "assets/queries.h"
#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "storage/blockundo.h"
#include "storage/databases.h"
#include "storage/indexrecords.h"
#include "support/heights.h"
#include "util/ui_interface.h"
#include "wallet/balances.h"
#include "wallet/candylist.h"
#include "wallet/spend/candyclaim.h"

namespace
{

TEST_F(PayloadTest, ApplicationsAreRegisteredAndUsed)
{
    const CAppData app{"Notes", "Keeps notes", 2, "Somebody", "", "", ""};
    const uint256 appId = app.GetId();
    ASSERT_TRUE(BuildApp(PAYLOAD_REGISTER_APP, appId, app, {Burnt(), To(CScript(), APP_OUT_VALUE)}))
        << reason;
    EXPECT_EQ(OutputOf(PAYLOAD_REGISTER_APP).scriptPubKey, mine);
    EXPECT_NE(ChangeScript(), mine);
    Confirm();
    CAppId_AppInfo_IndexValue info;
    ASSERT_TRUE(GetAppInfoByAppId(appId, info, false));
    EXPECT_EQ(info.adminAddress, AddressOf(mine));

    // The administrator's coins come back to him, a user's to the user.
    const CScript user = NewScript();
    const CAuthData grant{1, AddressOf(user), 1000};
    ASSERT_TRUE(BuildApp(PAYLOAD_ADD_AUTH, appId, grant, {To(mine, APP_OUT_VALUE)}, mine))
        << reason;
    EXPECT_EQ(ChangeScript(), mine);
    Confirm();

    const CExtendData data{1000, "a note"};
    EXPECT_FALSE(BuildApp(PAYLOAD_EXTEND_DATA, appId, data, {To(user, APP_OUT_VALUE)}, user));
    EXPECT_EQ(reason, "Please transfer at least 0.01 KOVA to address(" + AddressOf(user) + ").");
    chain.Mine(1, {Payment({COIN}, user)});
    ASSERT_TRUE(BuildApp(PAYLOAD_EXTEND_DATA, appId, data, {To(user, APP_OUT_VALUE)}, user))
        << reason;
    EXPECT_EQ(ChangeScript(), user);
    Confirm();
    std::vector<std::pair<uint256, std::string>> posted;
    ASSERT_TRUE(GetExtendDataByTxId(wtx.GetHash(), posted));
    EXPECT_EQ(posted[0].second, "a note");

    EXPECT_FALSE(BuildApp(PAYLOAD_REGISTER_APP, appId, app,
                          {To(CScript(), APP_OUT_VALUE), To(CScript(), APP_OUT_VALUE)}));
    EXPECT_EQ(reason, "Register app need 1 admin only");
    EXPECT_FALSE(
        BuildApp(PAYLOAD_EXTEND_DATA, uint256S("1"), data, {To(user, APP_OUT_VALUE)}, user));
    EXPECT_EQ(reason, "Cannot get app info by app id");
}

TEST_F(PayloadTest, AssetsAreIssuedAndMoved)
{
    const CAssetData asset = Issue(false);
    const uint256 id = asset.GetId();
    EXPECT_EQ(OutputOf(PAYLOAD_ISSUE_ASSET).scriptPubKey, mine);
    WalletBalances held;
    const auto balance = [&] {
        held = CountBalances(*wallet, id);
        return held.balance;
    };
    EXPECT_EQ(balance(), asset.firstActualAmount);

    CRecipient saved = To(NewScript(), 2000, true);
    saved.nLockMonths = 6;
    saved.strRemarks = "for later";
    const CCommonData which{id, 0, ""};
    ASSERT_TRUE(BuildAsset(PAYLOAD_TRANSFER_ASSET, which, {To(chain.script, 1000, true), saved}))
        << reason;
    // The units that come back go to the administrator, who held them.
    EXPECT_EQ(OutputOf(PAYLOAD_CHANGE_ASSET).scriptPubKey, mine);
    Confirm();
    EXPECT_EQ(balance(), asset.firstActualAmount - 3000);
    EXPECT_EQ(held.locked, 2000);

    const CCommonData more{id, 500, "more"};
    ASSERT_TRUE(BuildAsset(PAYLOAD_ADD_ISSUE, more, {To(mine, 500, true)}, mine)) << reason;
    EXPECT_EQ(ChangeScript(), mine);
    Confirm();
    EXPECT_EQ(balance(), asset.firstActualAmount - 2500);

    const CScript grave = ScriptOf(OnSelectedNetwork(g_strCancelledAssetAddress));
    const CCommonData gone{id, 700, ""};
    ASSERT_TRUE(BuildAsset(PAYLOAD_DESTROY_ASSET, gone, {To(grave, 700, true)})) << reason;
    Confirm();
    EXPECT_EQ(balance(), asset.firstActualAmount - 3200);
    EXPECT_EQ(CountBalances(*wallet, id).unconfirmed, 0);

    CRecipient locksGrave = To(grave, 700, true);
    locksGrave.nLockMonths = 1;
    EXPECT_FALSE(BuildAsset(PAYLOAD_DESTROY_ASSET, gone, {locksGrave}));
    EXPECT_EQ(reason, "Asset transfer transaction can use locked function only");
    EXPECT_FALSE(BuildAsset(PAYLOAD_TRANSFER_ASSET, which,
                            {To(chain.script, asset.firstActualAmount, true)}));
    EXPECT_EQ(reason, "Insufficient asset funds.");
    EXPECT_FALSE(BuildAsset(PAYLOAD_ISSUE_ASSET, asset,
                            {Burnt(), To(CScript(), 1, true), To(CScript(), 1, true)}));
    EXPECT_EQ(reason, "Issue asset need 1 admin only");
    EXPECT_FALSE(BuildAsset(PAYLOAD_TRANSFER_ASSET, which, {To(chain.script, MAX_MONEY)}));
    EXPECT_EQ(reason, "Please transfer at least 0.01 KOVA to wallet.");
}

TEST_F(PayloadTest, AStrangersCoinWithoutAnAddressIsInNobodysWay)
{
    const uint256 id = Issue(false).GetId();
    CPubKey known;
    ASSERT_TRUE(wallet->GetKeyFromPool(known, false));
    // The smallest coin that is enough would be chosen at every try.
    const CScript bare = GetScriptForMultisig(1, {known});
    Insert({CTxOut(BURN + COIN / 10, bare)});
    chain.Mine(6);

    const CAppData app{"Notes", "Keeps notes", 2, "Somebody", "", "", ""};
    EXPECT_TRUE(
        BuildApp(PAYLOAD_REGISTER_APP, app.GetId(), app, {Burnt(), To(CScript(), APP_OUT_VALUE)}))
        << reason;

    chain.Mine(6, {Payment({COIN / 50}, bare)});
    ASSERT_TRUE(
        BuildAsset(PAYLOAD_TRANSFER_ASSET, CCommonData{id, 0, ""}, {To(chain.script, 1000, true)}))
        << reason;
    Confirm();
}

TEST_F(PayloadTest, CandyIsPutAndClaimed)
{
    const CAssetData asset = Issue(true);
    const uint256 id = asset.GetId();
    const CScript jar = ScriptOf(OnSelectedNetwork(g_strPutCandyAddress));
    EXPECT_EQ(OutputOf(PAYLOAD_PUT_CANDY).nValue, asset.candyAmount);

    const CPutCandyData sweet{id, 200000, 3, "sweet"};
    ASSERT_TRUE(BuildAsset(PAYLOAD_PUT_CANDY, sweet, {To(jar, 200000, true)}, CScript(), mine))
        << reason;
    Confirm();
    const int height = g_nChainHeight;
    std::map<COutPoint, CCandyInfo> puts;
    ASSERT_TRUE(GetAssetIdCandyInfo(id, puts));
    ASSERT_EQ(puts.size(), 2u);
    const auto put = std::find_if(puts.begin(), puts.end(), [this](const auto& candidate) {
        return candidate.first.hash == wtx.GetHash();
    });
    ASSERT_NE(put, puts.end());
    chain.Mine(MINED_DAY);

    CAmount held, total;
    ASSERT_TRUE(GetAddressAmountByHeight(height, AddressOf(mine), held));
    ASSERT_TRUE(GetTotalAmountByHeight(height, total));
    const CAmount share = 200000 * (static_cast<double>(held) / total);
    const CPutCandy_IndexKey which{id, put->first, put->second};
    const CAmount before = GetBalance(*wallet, id);
    ASSERT_TRUE(BuildAsset(PAYLOAD_GET_CANDY, which, {To(mine, share, true)})) << reason;
    EXPECT_EQ(wtx.vin.back().prevout, put->first);
    EXPECT_TRUE(wtx.vin.back().scriptSig.empty());
    Confirm();
    EXPECT_EQ(GetBalance(*wallet, id), before + share);

    const CPutCandy_IndexKey missing{id, COutPoint(uint256S("1"), 0), {}};
    EXPECT_FALSE(BuildAsset(PAYLOAD_GET_CANDY, missing, {To(mine, share, true)}));
    EXPECT_EQ(reason, "Get candy information failed");
}

TEST_F(WalletTest, CandyIsListedByWhatWasHeldWhenItWasPut)
{
    chain.Mine(60);
    const std::string early = AddressOf(NewScript());
    const std::string late = AddressOf(NewScript());
    const std::string poor = AddressOf(NewScript());
    ReplaceBalances(*pblocktree, {{{early, 20}, 2 * COIN},
                                  {{late, 40}, 0},
                                  {{late, HEIGHT_NOW}, 3 * COIN},
                                  {{poor, HEIGHT_NOW}, COIN - 1}});
    constexpr CAmount CANDY = 100000;
    struct {
        int height;
        CAmount total;    // of all coins
        CAmount claimed;  // by others
        bool claimedByLate;
        bool listed;
    } const cases[] = {
        {10, 10 * COIN, 0, false, true},       {20, 10 * COIN, 80000, false, true},
        {20, 10 * COIN, 80001, false, false},  // too little is left
        {40, 10 * COIN, 0, false, false},      // no address had enough
        {50, 10 * COIN, 0, false, true},       {50, 10 * COIN, 0, true, false},
        {55, 1000000 * COIN, 0, false, false},  // less than the least claim
    };
    const uint256 asset = uint256S("1");
    CBlockIndexBatch batch(*pblocktree, uint256S("2"), 61, chainActive.Tip()->GetBlockHash());
    batch.Write_AssetId_AssetInfo_Index(asset, {"", {"SWT", "Sweet"}, 1});
    std::vector<int> expected;
    for (size_t i = 0; i < std::size(cases); ++i) {
        const auto& [height, total, claimed, claimedByLate, listed] = cases[i];
        const COutPoint put(uint256S("3"), i);
        batch.Write_CandyHeight_TotalAmount_Index(height, total);
        batch.Write_PutCandy_Index({asset, put, {CANDY, 3}},
                                   {height, chainActive[height]->GetBlockHash(), 1});
        if (claimed > 0) batch.AddToGetCandyCount({asset, put}, claimed);
        if (claimedByLate) batch.Write_GetCandy_Index({asset, put, late}, {30000});
        if (listed) expected.insert(expected.begin(), i);
    }
    ASSERT_TRUE(batch.Commit());

    ListCandy({}, GetWalletAddresses(*wallet));
    std::vector<int> found;
    for (const CCandy_BlockTime_Info& candy : gAllCandyInfoVec) found.push_back(candy.outpoint.n);
    EXPECT_EQ(found, expected);
    gAllCandyInfoVec.clear();
}

TEST_F(PayloadTest, TheListOfCandyFollowsTheChain)
{
    const CAssetData asset = Issue(true);
    const CTxOut& first = OutputOf(PAYLOAD_PUT_CANDY);
    const COutPoint firstPut(wtx.GetHash(), &first - wtx.vout.data());
    int changes = 0;
    const boost::signals2::scoped_connection connection =
        uiInterface.NotifyGetCandyListChanged.connect([&] { ++changes; });
    ListCandy({}, GetWalletAddresses(*wallet));
    ASSERT_EQ(gAllCandyInfoVec.size(), 1u);
    EXPECT_EQ(gAllCandyInfoVec[0].outpoint, firstPut);
    EXPECT_EQ(gAllCandyInfoVec[0].assetData, asset);
    EXPECT_EQ(gAllCandyInfoVec[0].nBlockTime, chainActive.Tip()->GetBlockTime());

    // Of many coins the wallet holds few, and its share is small. It can be claimed all the same.
    const int firstHeight = g_nChainHeight;
    chain.Mine(MINED_DAY);
    const CPutCandyData sweet{asset.GetId(), 100000, 3, "sweet"};
    const CScript jar = ScriptOf(OnSelectedNetwork(g_strPutCandyAddress));
    ASSERT_TRUE(BuildAsset(PAYLOAD_PUT_CANDY, sweet, {To(jar, 100000, true)}, CScript(), mine))
        << reason;
    Confirm();
    ListCandy(g_nChainHeight, GetWalletAddresses(*wallet));
    ListCandy(g_nChainHeight, GetWalletAddresses(*wallet));
    ASSERT_EQ(gAllCandyInfoVec.size(), 2u);
    EXPECT_EQ(gAllCandyInfoVec[0].outpoint.hash, wtx.GetHash());
    EXPECT_EQ(changes, 3);

    // A claim after two months of mined blocks would come too late for the first.
    const int height = g_nChainHeight;
    g_nChainHeight = firstHeight + 2 * 17280;
    EXPECT_EQ(GetOpenCandy().size(), 1u);
    gAllCandyInfoVec.clear();
    ListCandy({}, GetWalletAddresses(*wallet));
    EXPECT_EQ(gAllCandyInfoVec.size(), 1u);
    g_nChainHeight = height;
    gAllCandyInfoVec.clear();
}

}  // namespace
