/*
 * Tests the lookups that the pool keeps beside its transactions: by address, spent output,
 * application, asset and candy. Outputs carry a payload in vReserve whose class decides which
 * lookups they enter; the helpers build such outputs, and the Indexes fixture adds and removes the
 * transactions that hold them. The tests compare what the lookups return and then expect the
 * entries to leave with their transactions. One test also holds the memory the pool counts against
 * what the heap gives out.
 */
#include "consensus/chainrules.h"
#include "crypto/hash.h"
#include "keys/address.h"
#include "mempool/addressdelta.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "pool_fixture.h"
#include "primitives/payload_class.h"
#include "storage/databases.h"
#include "storage/indexrecords.h"
#include "support/heap.h"

namespace
{
const uint256 APP = uint256S("a99");

CTxDestination Owner(unsigned char owner)
{
    uint160 id;
    // One byte is enough to tell owners apart; the rest of the hash stays zero.
    id.data[0] = owner;
    return CKeyID(id);
}

std::string Address(unsigned char owner)
{
    return CQuenaryAddress(Owner(owner)).ToString();
}

CTxOut Output(std::vector<unsigned char> payload, const CTxDestination& to = Owner(1),
              int64_t unlockHeight = 0)
{
    CTxOut out(0, GetScriptForDestination(to), unlockHeight);
    out.vReserve = std::move(payload);
    return out;
}

CAppHeader Header(PayloadClass code)
{
    // Classes of applications carry APP, the others the id in g_strKovaAssetId.
    return {g_nAppHeaderVersion, IsAppClass(code) ? APP : uint256S(g_strKovaAssetId), code};
}

CAssetData Asset(const std::string& name)
{
    CAssetData asset;
    asset.shortName = name;
    asset.assetName = name + " Coin";
    return asset;
}

class Indexes : public PoolTest
{
protected:
    // The switches are global: they must be on before a transaction is added, and off again for
    // the tests that follow.
    Indexes() { fAddressIndex = fSpentIndex = true; }
    ~Indexes() override { fAddressIndex = fSpentIndex = false; }

    CTransaction AddOutputs(std::vector<CTxOut> outputs)
    {
        CMutableTransaction tx = Draft({Coin()});
        tx.vout = std::move(outputs);
        Add(tx);
        return tx;
    }
    void Remove(const CTransaction& tx)
    {
        std::vector<CTransactionPtr> removed;
        pool.remove(tx, removed);
    }
};
}  // namespace

TEST_F(Indexes, AddressesAndSpentOutputs)
{
    CTxOut assetOut(7, Script(3));
    // The payload turns the 7 into units of an asset, not coins, so neither spending nor creating
    // such an output shows in the address index.
    assetOut.vReserve = FillCommonData(Header(PAYLOAD_TRANSFER_ASSET), {APP, 7, ""});
    const COutPoint coin = Coin(CTxOut(5 * COIN, Script(1)));
    // A script without an address; its spending is still recorded, with ADDRESS_NONE.
    const COutPoint odd = Coin(CTxOut(COIN, CScript() << OP_1));
    const COutPoint asset = Coin(assetOut);
    const std::vector<unsigned char> key(33, 2);
    const uint160 keyHash = Hash160(key.begin(), key.end());

    CMutableTransaction tx = Draft({coin, odd, asset});
    tx.vout = {CTxOut(4 * COIN, GetScriptForDestination(CScriptID(uint160()))), assetOut,
               CTxOut(COIN, CScript() << key << OP_CHECKSIG)};
    Add(tx, COIN);
    const uint256 txid = tx.GetHash();

    const uint160 hash = std::get<CKeyID>(Owner(1)), assetHash = std::get<CKeyID>(Owner(3));
    std::vector<std::pair<CMempoolAddressDeltaKey, CMempoolAddressDelta>> deltas;
    EXPECT_TRUE(pool.getAddressIndex(
        {{keyHash, 1}, {hash, 1}, {uint160(), 2}, {assetHash, 1}, {hash, 2}}, deltas));
    // The output to a bare public key is found under the hash of that key. Results follow the
    // order of the queries; the asset's owner and the key hash asked for as type 2 yield nothing.
    ASSERT_EQ(deltas.size(), 3u);
    EXPECT_EQ(deltas[0].first, (CMempoolAddressDeltaKey{1, keyHash, txid, 2, 0}));
    // For a spent coin the key holds the number of the input and ends in 1, and the amount is
    // negative.
    EXPECT_EQ(deltas[1].first, (CMempoolAddressDeltaKey{1, hash, txid, 0, 1}));
    EXPECT_EQ(deltas[1].second.nAmount, -5 * COIN);
    EXPECT_EQ(deltas[1].second.nTime, START);
    EXPECT_EQ(deltas[1].second.prevhash, coin.hash);
    EXPECT_EQ(deltas[2].first, (CMempoolAddressDeltaKey{2, uint160(), txid, 0, 0}));
    EXPECT_EQ(deltas[2].second.nAmount, 4 * COIN);

    CSpentIndexValue spent;
    // Unlike the address index, this one covers the asset output too; the height -1 stands for no
    // block yet.
    ASSERT_TRUE(pool.getSpentIndex({asset.hash, asset.n}, spent));
    EXPECT_EQ(spent.txid, txid);
    EXPECT_EQ(spent.nInput, 2u);
    EXPECT_EQ(spent.nHeight, -1);
    EXPECT_EQ(spent.hashAddress, assetHash);
    ASSERT_TRUE(pool.getSpentIndex({odd.hash, odd.n}, spent));
    EXPECT_EQ(spent.nAddressType, ADDRESS_NONE);

    Remove(tx);
    deltas.clear();
    pool.getAddressIndex({{hash, 1}, {uint160(), 2}}, deltas);
    EXPECT_TRUE(deltas.empty());
    EXPECT_FALSE(pool.getSpentIndex({odd.hash, odd.n}, spent));
}

TEST_F(Indexes, Applications)
{
    CAppData app;
    app.appName = "Garden";
    const CTransaction registration =
        AddOutputs({Output(FillRegisterData(Address(1), Header(PAYLOAD_REGISTER_APP), app)),
                    Output(FillExtendData(Header(PAYLOAD_EXTEND_DATA), {1000, "x"}))});
    app.appName = "gARDEN";
    // The rival uses another id and address but the same name apart from case.
    CAppHeader otherApp = Header(PAYLOAD_REGISTER_APP);
    otherApp.appId = uint256S("b99");
    const CTransaction rival =
        AddOutputs({Output(FillRegisterData(Address(2), otherApp, app), Owner(2))});
    const CTransaction auths = AddOutputs(
        {Output(FillAuthData(Address(1), Header(PAYLOAD_ADD_AUTH), {1, "ALL_USER", 2000})),
         Output(FillAuthData(Address(1), Header(PAYLOAD_DELETE_AUTH), {2, "ALL_USER", 1000}))});

    CAppId_AppInfo_IndexValue info;
    ASSERT_TRUE(pool.getAppInfoByAppId(APP, info));
    EXPECT_EQ(info.adminAddress, Address(1));
    EXPECT_EQ(info.appData.appName, "Garden");
    CName_Id_IndexValue id;
    ASSERT_TRUE(pool.getAppIdByAppName("GARDEN", id));
    EXPECT_EQ(id.id, APP) << "the first one counts";

    std::vector<uint256> apps, ofAddress;
    EXPECT_TRUE(pool.getAppList(apps));
    EXPECT_EQ(apps, (std::vector{APP, otherApp.appId}));
    EXPECT_TRUE(pool.getAppList(Address(1), ofAddress));
    // Registration, extension and both auths pay to Owner(1), and each adds an entry.
    EXPECT_EQ(ofAddress, std::vector<uint256>(4, APP)) << "one for each output";

    std::vector<COutPoint> outpoints;
    EXPECT_TRUE(pool.get_AppTx_Index(APP, outpoints));
    // The extension came in the first transaction yet stands last, as class goes before time of
    // arrival.
    EXPECT_EQ(outpoints, (std::vector<COutPoint>{{registration.GetHash(), 0},
                                                 {auths.GetHash(), 0},
                                                 {auths.GetHash(), 1},
                                                 {registration.GetHash(), 1}}))
        << "by class";
    outpoints.clear();
    EXPECT_FALSE(pool.get_AppTx_Index(APP, Address(2), outpoints));
    std::vector<uint32_t> codes;
    EXPECT_TRUE(pool.get_Auth_Index(APP, "ALL_USER", codes));
    // The codes come sorted, and from added and deleted auths alike: 1000 was in the later output,
    // the deletion.
    EXPECT_EQ(codes, (std::vector<uint32_t>{1000, 2000}));

    Remove(rival);
    EXPECT_FALSE(pool.getAppIdByAppName("garden", id)) << "the name goes with either";
    Remove(registration);
    Remove(auths);
    codes.clear();
    ofAddress.clear();
    EXPECT_FALSE(pool.getAppInfoByAppId(APP, info));
    EXPECT_FALSE(pool.getAppList(Address(1), ofAddress));
    EXPECT_FALSE(pool.get_Auth_Index(APP, "ALL_USER", codes));
}

TEST_F(Indexes, Assets)
{
    const CAssetData asset = Asset("Leaf");
    const uint256 assetId = asset.GetId();
    const CTransaction issue =
        AddOutputs({Output(FillIssueData(Header(PAYLOAD_ISSUE_ASSET), asset))});
    const auto common = [&](PayloadClass code) {
        return FillCommonData(Header(code), {assetId, 50, ""});
    };
    // The second output differs from the first only by its unlock height of 100, which makes it a
    // locked transfer.
    const CTransaction moves =
        AddOutputs({Output(common(PAYLOAD_TRANSFER_ASSET), Owner(2)),
                    Output(common(PAYLOAD_TRANSFER_ASSET), Owner(2), 100),
                    Output(common(PAYLOAD_ADD_ISSUE)), Output(common(PAYLOAD_CHANGE_ASSET))});

    CAssetId_AssetInfo_IndexValue info;
    ASSERT_TRUE(pool.getAssetInfoByAssetId(assetId, info));
    EXPECT_EQ(info.nHeight, -1);
    CName_Id_IndexValue id;
    EXPECT_TRUE(pool.getAssetIdByShortName("LEAF", id) && id.id == assetId);
    EXPECT_TRUE(pool.getAssetIdByAssetName("leaf coin", id) && id.id == assetId);
    // All four outputs carry an amount of 50, but only the additional issue counts.
    EXPECT_EQ(pool.getAddedAmount(assetId), 50);
    std::vector<uint256> assets;
    EXPECT_TRUE(pool.getAssetList(Address(2), assets));
    EXPECT_EQ(assets, (std::vector{assetId, assetId}));

    const auto list = [&](uint8_t txClass) {
        std::vector<COutPoint> outpoints;
        const bool found = pool.get_AssetTx_Index(assetId, txClass, outpoints);
        EXPECT_EQ(found, !outpoints.empty());
        return outpoints;
    };
    const COutPoint plain(moves.GetHash(), 0), locked(moves.GetHash(), 1);
    EXPECT_EQ(list(ASSETTX_ALL).size(), 5u);
    // One less than all: the locked transfer is not normal.
    EXPECT_EQ(list(ASSETTX_NORMAL).size(), 4u);
    EXPECT_EQ(list(ASSETTX_CHANGE), (std::vector<COutPoint>{{moves.GetHash(), 3}}));
    EXPECT_EQ(list(ASSETTX_LOCKED_TRANSFER), std::vector{locked});
    EXPECT_EQ(list(ASSETTX_TRANSFER), std::vector{plain});
    EXPECT_EQ(list(ASSETTX_ISSUE), (std::vector<COutPoint>{{issue.GetHash(), 0}}));
    EXPECT_TRUE(list(0).empty());
    std::vector<COutPoint> ofAddress;
    pool.get_AssetTx_Index(assetId, Address(2), ASSETTX_NORMAL, ofAddress);
    EXPECT_EQ(ofAddress, std::vector{plain});

    // Unlike Remove, this drops everything at once, and the lookups must go with it.
    pool.clear();
    EXPECT_TRUE(list(ASSETTX_ALL).empty());
    EXPECT_EQ(pool.getAddedAmount(assetId), 0);
    EXPECT_FALSE(pool.getAssetIdByShortName("leaf", id));
}

// Else the limit of the pool would bound only a small part of what a stranger can fill.
TEST_F(Indexes, TakeTheMemoryThatThePoolCounts)
{
    CAppData app;
    app.appDesc.assign(500, 'x');
    const std::pair<const char*, std::function<CTxOut(int)>> kinds[] = {
        {"coins", [](int) { return CTxOut(0, Script()); }},
        {"a remark",
         [](int) {
             return Output(FillTransferKovaData(Header(PAYLOAD_COIN_REMARK), {"For the rent"}));
         }},
        {"an asset",
         [](int i) {
             return Output(FillCommonData(Header(PAYLOAD_TRANSFER_ASSET), {APP, 1, ""}), Owner(i));
         }},
        {"an application",
         [&](int i) {
             app.appName = std::to_string(i);
             CAppHeader header = Header(PAYLOAD_REGISTER_APP);
             // The new name gives a new id, so each transaction registers another application.
             header.appId = app.GetId();
             return Output(FillRegisterData(Address(1), header, app));
         }},
    };
    for (const auto& [name, makeOutput] : kinds) {
        std::vector<CMutableTransaction> drafts;
        for (int i = 0; i < 2000; ++i) {
            drafts.push_back(Draft({Coin()}));
            // One to five equal outputs, 6000 in all, so that both the cost of a transaction and
            // that of an output weigh in.
            drafts.back().vout.assign(1 + i % 5, makeOutput(i));
        }
        const size_t counted = pool.DynamicMemoryUsage();
        // The drafts exist by now, so their own memory does not enter the difference.
        const size_t taken = GetHeapBytes();
        for (const CMutableTransaction& draft : drafts) Add(draft);
        // Real bytes for each byte counted: 1.1 would mean that the pool takes a tenth more than
        // it counts.
        const double rate = 1. * (GetHeapBytes() - taken) / (pool.DynamicMemoryUsage() - counted);
        // With no reading of the heap the rate means nothing.
        if (taken != 0) {
            EXPECT_NEAR(rate, 1, 0.1) << name;
        }
        for (const CMutableTransaction& draft : drafts) Remove(draft);
        // Each kind must leave nothing behind in the count, which is also where the next kind
        // starts.
        EXPECT_EQ(pool.DynamicMemoryUsage(), counted) << name;
    }
}

TEST_F(Indexes, CandyClaimsAddUp)
{
    const uint256 assetId = uint256S("5a");
    const CTxDestination candyAddress = CQuenaryAddress(g_strPutCandyAddress).Get();
    const auto put = FillPutCandyData(Header(PAYLOAD_PUT_CANDY), {assetId, 1000, 1, ""});
    AddOutputs({Output(put, candyAddress)});
    // Only a put that pays to the candy address counts.
    AddOutputs({Output(put, Owner(1))});
    EXPECT_EQ(pool.get_PutCandy_count(assetId), 1);

    const COutPoint candy = Coin(Output(put, candyAddress));
    const auto claim = [&](const COutPoint& from, unsigned char owner, CAmount amount) {
        CMutableTransaction tx = Draft({Coin()});
        // The put is named as a second input by claim after claim without being used up; an
        // ordinary input would conflict.
        tx.vin.emplace_back(from);
        tx.vout = {Output(FillGetCandyData(Header(PAYLOAD_GET_CANDY), {assetId, amount, ""}),
                          Owner(owner))};
        Add(tx);
        return CTransaction(tx);
    };
    const CTransaction first = claim(candy, 1, 30);
    const CTransaction second = claim(candy, 2, 12);
    const CTransaction again = claim(candy, 1, 5);
    // This claim names a plain coin instead of a put, so its 99 must not enter the total.
    claim(Coin(), 1, 99);

    CAmount amount = 0;
    CGetCandyCount_IndexValue total;
    EXPECT_TRUE(pool.get_GetCandy_Index(assetId, candy, Address(1), amount));
    // 30, not 35: the later claim of the same address does not add to its entry, though it does
    // add to the total of 30 + 12 + 5.
    EXPECT_EQ(amount, 30);
    EXPECT_TRUE(pool.get_GetCandyCount_Index(assetId, candy, total));
    EXPECT_EQ(total.nAmount, 47);
    CSpentIndexValue spent;
    EXPECT_FALSE(pool.getSpentIndex({candy.hash, candy.n}, spent)) << "the put stays unspent";

    Remove(first);
    // The entry goes with the first claim, though the one for 5 remains and keeps its part of the
    // total: 47 - 30 = 17.
    EXPECT_FALSE(pool.get_GetCandy_Index(assetId, candy, Address(1), amount));
    EXPECT_TRUE(pool.get_GetCandyCount_Index(assetId, candy, total));
    EXPECT_EQ(total.nAmount, 17);
    Remove(second);
    Remove(again);
    // With 12 and 5 taken off as well the total is 0, and its entry is gone.
    EXPECT_FALSE(pool.get_GetCandyCount_Index(assetId, candy, total));
}
