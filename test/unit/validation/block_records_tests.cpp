/*
 * Checks what connecting a block writes to the index database, and what undoing it takes back, for
 * applications, assets, candies, addresses and transaction positions. Tx makes up the inputs of a
 * transaction and notes in spentOutputs what they spend; Record looks that up, feeds the
 * transactions to BlockRecords in block order, finishes and commits the batch. The tests then read
 * the database. BalanceChanges is tested without the database, under heights that ScopedHeights
 * puts in place.
 */
#include "validation/block_records.h"

#include "ecc_environment.h"
#include "keys/address.h"
#include "keys/pubkey.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "storage/databases.h"
#include "storage/outputs.h"
#include "support/heights.h"
#include "unit/storage/index_fixture.h"
#include "validation/balance_changes.h"

#include <gmock/gmock.h>

namespace
{
using Bytes = std::vector<unsigned char>;

CAppHeader Header(PayloadClass code)
{
    // Codes below 200 get the application id 0a, the others that of g_strKovaAssetId.
    return {g_nAppHeaderVersion, uint256S(code < 200 ? "0a" : g_strKovaAssetId), code};
}

CTxDestination Key(unsigned char n)
{
    return CKeyID(uint160(Bytes(20, n)));
}

std::string Address(unsigned char n)
{
    return CQuenaryAddress(Key(n)).ToString();
}

CTxOut Pay(CAmount amount, unsigned char n, const Bytes& payload = {})
{
    CTxOut out(amount, GetScriptForDestination(Key(n)));
    if (!payload.empty()) out.vReserve = payload;
    return out;
}

const CAssetData ASSET{"TKR", "Ticker", "", "", 1000, 500, 400, 4, true, true, 100, 3, ""};
const uint256 ASSET_ID = ASSET.GetId();

// Records blocks of made-up transactions; the test says what they spend.
class RecordsTest : public IndexTest
{
protected:
    // Global switches, set before the first block is recorded; a test may turn one off again, as
    // Assets does.
    RecordsTest() { fTxIndex = fAddressIndex = fSpentIndex = fTimestampIndex = true; }
    ~RecordsTest() override { fAddressIndex = fSpentIndex = fTimestampIndex = false; }

    struct Spend {
        CTxOut out;
        // Marks an input that claims a candy: it refers to the output without spending it.
        bool claim = false;
    };

    CTransaction Tx(const std::vector<Spend>& spends, const std::vector<CTxOut>& outs)
    {
        CMutableTransaction tx;
        for (const Spend& spend : spends) {
            // The outputs that are spent get made-up places.
            tx.vin.emplace_back(Id(++inputs), 1);
            spentOutputs[tx.vin.back().prevout] = spend;
        }
        // Without spends the transaction is a coinbase; the running number in its script keeps two
        // of them from having the same hash.
        if (spends.empty()) tx.vin.emplace_back().scriptSig << int64_t{++inputs};
        tx.vout = outs;
        return tx;
    }

    void Record(int height, const std::vector<CTransaction>& txs)
    {
        CBlockIndex index(Block(height));
        index.nHeight = height;
        index.nTime = 1000 + height;
        index.nStatus = BLOCK_HAVE_DATA;
        index.nBlockFilePos = 8;
        CBlockIndexBatch batch = Connect(db, height);
        BlockRecords records(db, batch, index, txs.size());
        for (const CTransaction& tx : txs) {
            std::vector<SpentOutput> spent;
            for (const CTxIn& in : tx.vin) {
                const auto found = spentOutputs.find(in.prevout);
                // A coinbase has no entry here and hands over no spent outputs. Otherwise the list
                // follows the order of the inputs, and its pointers stay good because a map does
                // not move its entries.
                if (found == spentOutputs.end()) continue;
                spent.push_back({&found->second.out, height - 1, found->second.claim});
            }
            records.AddTransaction(tx, spent);
        }
        // Finish has to come before the commit, which brings the records to the database. Issued
        // assets and candy mark are overwritten here, so they describe the block recorded last.
        records.Finish();
        issued = records.GetIssuedAssets();
        putsCandy = records.PutsCandy();
        EXPECT_TRUE(batch.Commit());
    }

    // Maps each authority of the user to the height of the block that granted it.
    std::map<uint32_t, int32_t> Authorities(const std::string& user) const
    {
        std::map<uint32_t, int32_t> auths;
        db.Read_Auth_Index(uint256S("0a"), user, auths);
        return auths;
    }

    // The asset's transactions of an address, by class.
    std::map<int, std::vector<COutPoint>> AssetTxs(unsigned char n) const
    {
        std::map<int, std::vector<COutPoint>> found;
        // Classes without a record stay out of the result, so comparing the whole map also shows
        // that no other class was written.
        for (int txClass = ASSETTX_LOCKED_TRANSFER; txClass <= ASSETTX_CHANGE; ++txClass) {
            std::vector<COutPoint> outpoints;
            if (db.Read_AssetTx_Index(ASSET_ID, Address(n), txClass, outpoints)) {
                found[txClass] = outpoints;
            }
        }
        return found;
    }

    int inputs = 0;
    std::map<COutPoint, Spend> spentOutputs;
    std::vector<uint256> issued;
    bool putsCandy = false;
};

Bytes Authority(PayloadClass code, uint32_t auth)
{
    return FillAuthData(Address(1), Header(code),
                        {uint8_t(code == PAYLOAD_ADD_AUTH ? 1 : 2), "user", auth});
}

Bytes Common(PayloadClass code, int64_t amount)
{
    return FillCommonData(Header(code), {ASSET_ID, amount, ""});
}
}  // namespace

TEST_F(RecordsTest, Applications)
{
    const Bytes registration = FillRegisterData(Address(1), Header(PAYLOAD_REGISTER_APP), {"Shop"});
    const CTransaction coinbase = Tx({}, {Pay(50, 9, registration)});
    Record(1, {coinbase});
    CName_Id_IndexValue name;
    EXPECT_FALSE(db.Read_AppName_AppId_Index("shop", name)) << "no rule judges a coinbase";

    const CTransaction registered = Tx({{Pay(50, 1)}}, {Pay(10, 2), Pay(10, 1, registration)});
    Record(2, {registered});
    // Registered as Shop, found as shop: the look-up goes by the name in lower case.
    EXPECT_TRUE(db.Read_AppName_AppId_Index("shop", name));
    CAppId_AppInfo_IndexValue app;
    EXPECT_TRUE(db.Read_AppId_AppInfo_Index(name.id, app));
    EXPECT_EQ(app.adminAddress, Address(1));
    std::vector<COutPoint> outpoints;
    EXPECT_TRUE(db.Read_AppTx_Index(name.id, Address(1), outpoints));
    EXPECT_EQ(outpoints, std::vector{COutPoint(registered.GetHash(), 1)});

    // The steps run in blocks 3 to 8. Authorities 0 and 1 replace each other: granting 1 in block
    // 5 removes 0 but leaves 5, and granting 0 in block 8 removes 1. Deleting 7, which was not
    // granted, changes nothing.
    const struct {
        PayloadClass code;
        uint32_t auth;
        std::map<uint32_t, int32_t> after;
    } steps[] = {
        {PAYLOAD_ADD_AUTH, 0, {{0, 3}}},         {PAYLOAD_ADD_AUTH, 5, {{0, 3}, {5, 4}}},
        {PAYLOAD_ADD_AUTH, 1, {{1, 5}, {5, 4}}}, {PAYLOAD_DELETE_AUTH, 7, {{1, 5}, {5, 4}}},
        {PAYLOAD_DELETE_AUTH, 5, {{1, 5}}},      {PAYLOAD_ADD_AUTH, 0, {{0, 8}}},
    };
    int height = 2;
    for (const auto& step : steps) {
        Record(++height, {Tx({{Pay(50, 1)}}, {Pay(10, 1, Authority(step.code, step.auth))})});
        EXPECT_EQ(Authorities("user"), step.after) << height;
    }
    // A revocation does not see what its own block granted.
    Record(9, {Tx({{Pay(50, 1)}}, {Pay(10, 1, Authority(PAYLOAD_ADD_AUTH, 6))}),
               Tx({{Pay(50, 1)}}, {Pay(10, 1, Authority(PAYLOAD_DELETE_AUTH, 6))})});
    // The deletion of 6 did not find the grant, which was not yet committed, so 6 stays with
    // height 9.
    EXPECT_EQ(Authorities("user"), (std::map<uint32_t, int32_t>{{0, 8}, {6, 9}}));

    // Undone from the newest block back. Undoing block 8 must also restore what its grant
    // replaced, authority 1 with its old height 5.
    EXPECT_TRUE(db.UndoBlockRecords(Block(9)));
    EXPECT_TRUE(db.UndoBlockRecords(Block(8)));
    EXPECT_EQ(Authorities("user"), (std::map<uint32_t, int32_t>{{1, 5}}));
}

TEST_F(RecordsTest, Assets)
{
    fAddressIndex = false;  // it has no records of the made-up coins
    const CTxOut issueOut = Pay(400, 1, FillIssueData(Header(PAYLOAD_ISSUE_ASSET), ASSET));
    // The candy stands in front of the asset.
    const CTransaction issue =
        Tx({{Pay(50, 1)}},
           {Pay(100, 8, FillPutCandyData(Header(PAYLOAD_PUT_CANDY), {ASSET_ID, 100, 3, ""})),
            issueOut});
    Record(1, {issue});
    EXPECT_EQ(issued, std::vector{ASSET_ID});
    EXPECT_TRUE(putsCandy);
    const COutPoint put(issue.GetHash(), 0);
    // Takes the place of an output number in the records of an address that sent and did not
    // receive. Address 1 put the candy and gets this one, address 8 gets the output itself.
    const COutPoint wholeIssue(issue.GetHash(), WHOLE_TRANSACTION);
    EXPECT_EQ(AssetTxs(1), (std::map<int, std::vector<COutPoint>>{
                               {ASSETTX_ISSUE, {COutPoint(issue.GetHash(), 1)}},
                               {ASSETTX_PUT_CANDY, {wholeIssue}}}));
    EXPECT_EQ(AssetTxs(8), (std::map<int, std::vector<COutPoint>>{{ASSETTX_PUT_CANDY, {put}}}));
    CCandyInfo candy;
    EXPECT_TRUE(db.Read_PutCandy_Index(ASSET_ID, put, candy));
    EXPECT_EQ(candy, (CCandyInfo{100, 3}));
    const auto afterIssue = Everything(db);

    CTxOut locked = Pay(30, 2, Common(PAYLOAD_TRANSFER_ASSET, 30));
    // Height 1 is already past in block 2; that a height is set is what puts the output in the
    // locked class.
    locked.nUnlockedHeight = 1;
    // The 400 issued units go out as 20, 30 and 350 in change. The coins from address 5 pay an
    // output to address 3 that must leave no asset record.
    const CTransaction transfer =
        Tx({{issueOut}, {Pay(50, 5)}}, {Pay(20, 2, Common(PAYLOAD_TRANSFER_ASSET, 20)), locked,
                                        Pay(350, 1, Common(PAYLOAD_CHANGE_ASSET, 350)), Pay(7, 3)});
    const CTransaction add = Tx({{Pay(50, 1)}}, {Pay(60, 4, Common(PAYLOAD_ADD_ISSUE, 60))});
    const CTransaction destroy = Tx({{Pay(5, 3, Common(PAYLOAD_TRANSFER_ASSET, 5))}},
                                    {Pay(5, 7, Common(PAYLOAD_DESTROY_ASSET, 5))});
    // Both claims refer to the same candy output. This works because a claim does not use the
    // output up, which the flag in spentOutputs tells the records.
    const auto claim = [&](unsigned char n, int64_t amount) {
        CMutableTransaction tx(Tx(
            {{Pay(50, n)}},
            {Pay(amount, n, FillGetCandyData(Header(PAYLOAD_GET_CANDY), {ASSET_ID, amount, ""}))}));
        tx.vin.emplace_back(put);
        spentOutputs[put] = {issue.vout[0], true};
        return CTransaction(tx);
    };
    Record(2, {transfer, add, destroy, claim(5, 11), claim(6, 22)});
    EXPECT_TRUE(issued.empty());
    EXPECT_FALSE(putsCandy);

    const auto out = [](const CTransaction& tx, uint32_t n) { return COutPoint(tx.GetHash(), n); };
    EXPECT_EQ(AssetTxs(2),
              (std::map<int, std::vector<COutPoint>>{{ASSETTX_LOCKED_TRANSFER, {out(transfer, 1)}},
                                                     {ASSETTX_TRANSFER, {out(transfer, 0)}}}));
    // Address 1 sent the assets and is listed with the whole transaction, while its change is
    // listed by output.
    EXPECT_EQ(AssetTxs(1)[ASSETTX_TRANSFER], std::vector{out(transfer, WHOLE_TRANSACTION)});
    EXPECT_EQ(AssetTxs(1)[ASSETTX_CHANGE], std::vector{out(transfer, 2)});
    EXPECT_EQ(AssetTxs(4)[ASSETTX_ADD_ISSUE], std::vector{out(add, 0)});
    EXPECT_EQ(AssetTxs(3), (std::map<int, std::vector<COutPoint>>{
                               {ASSETTX_DESTROY, {out(destroy, WHOLE_TRANSACTION)}}}));
    EXPECT_EQ(db.Read_AddedAmount_Index(ASSET_ID), 60);

    CAmount amount = 0;
    EXPECT_TRUE(db.Read_GetCandy_Index(ASSET_ID, put, Address(6), amount));
    EXPECT_EQ(amount, 22);
    CGetCandyCount_IndexValue total;
    EXPECT_TRUE(db.Read_GetCandyCount_Index(ASSET_ID, put, total));
    EXPECT_EQ(total.nAmount, 33);
    CSpentIndexValue spent;
    EXPECT_FALSE(db.ReadSpentIndex({put.hash, put.n}, spent)) << "a claim spends nothing";
    EXPECT_TRUE(db.ReadSpentIndex({transfer.vin[0].prevout.hash, 1}, spent)) << "assets too";
    EXPECT_EQ(spent.nAmount, 400);

    // Only the look-ups of transactions and times outlive the block.
    EXPECT_TRUE(db.UndoBlockRecords(Block(2)));
    auto left = Everything(db);
    // Left out on both sides, so that the remaining records must equal those after block 1
    // exactly.
    std::erase_if(left, [](const auto& record) {
        return record.first.front() == 't' || record.first.front() == 's';
    });
    auto expected = afterIssue;
    std::erase_if(expected, [](const auto& record) {
        return record.first.front() == 't' || record.first.front() == 's';
    });
    EXPECT_EQ(left, expected);
}

TEST_F(RecordsTest, AddressesAndPositions)
{
    CKey key;
    key.MakeNewKey(true);
    const CPubKey pubKey = key.GetPubKey();
    const uint160 id = pubKey.GetID();
    const uint160 scriptId(Bytes(20, 3));
    const CScript keyScript = GetScriptForRawPubKey(pubKey);
    const CTransaction tx =
        Tx({{CTxOut(70, keyScript)}, {CTxOut(5, CScript() << OP_1)}},
           {CTxOut(40, GetScriptForDestination(pubKey.GetID())),
            CTxOut(30, GetScriptForDestination(CScriptID(scriptId))),
            Pay(9, 1, Common(PAYLOAD_TRANSFER_ASSET, 9)), CTxOut(1, CScript() << OP_1)});
    const CTransaction coinbase = Tx({}, {CTxOut(50, keyScript)});
    Record(7, {coinbase, tx});

    std::vector<std::pair<CAddressIndexKey, CAmount>> changes;
    EXPECT_TRUE(db.ReadAddressIndex(id, ADDRESS_KEY_HASH, changes));
    std::vector<CAmount> amounts;
    for (const auto& change : changes) amounts.push_back(change.second);
    // The coinbase pays 50 to the bare public key, and the second transaction spends 70 from such
    // a script and pays 40 to the key's hash. All three are found under the one hash.
    EXPECT_THAT(amounts, testing::UnorderedElementsAre(50, -70, 40));
    changes.clear();
    EXPECT_TRUE(db.ReadAddressIndex(scriptId, ADDRESS_SCRIPT_HASH, changes));
    ASSERT_EQ(changes.size(), 1u);
    EXPECT_EQ(changes[0].first.nTxIndex, 1u);
    changes.clear();
    db.ReadAddressIndex(uint160(Bytes(20, 1)), ADDRESS_KEY_HASH, changes);
    EXPECT_TRUE(changes.empty()) << "assets are no coins";

    CSpentIndexValue spent;
    EXPECT_TRUE(db.ReadSpentIndex({tx.vin[1].prevout.hash, 1}, spent)) << "without an address too";
    EXPECT_EQ(spent.nAddressType, ADDRESS_NONE);

    CDiskTxPos pos;
    EXPECT_TRUE(db.ReadTxIndex(tx.GetHash(), pos));
    EXPECT_EQ(pos.nPos, 8u);
    // The offset counts from the end of the block header: one byte for the number of transactions,
    // then the coinbase.
    EXPECT_EQ(pos.nTxOffset, 1 + coinbase.GetTotalSize());
}

TEST_F(RecordsTest, BalanceChanges)
{
    SwitchHeights heights;
    // Coins made below this height do not count: of what is spent, the 1000 from height 99 are
    // ignored and the 30 from height 100 are subtracted.
    heights.critical = 100;
    const ScopedHeights scoped(heights);

    const CTxOut old = Pay(1000, 1), recent = Pay(30, 2),
                 asset = Pay(5, 4, Common(PAYLOAD_TRANSFER_ASSET, 5));
    CMutableTransaction tx;
    tx.vin.resize(3);
    tx.vout = {Pay(20, 1), Pay(10, 2), Pay(20, 2), Pay(5, 3, Common(PAYLOAD_TRANSFER_ASSET, 5)),
               CTxOut(3, CScript() << OP_1)};
    const std::vector<SpentOutput> spent{{&old, 99}, {&recent, 100}, {&asset, 100}};

    BalanceChanges changes(101);
    changes.AddTransaction(tx, spent);
    const CChangeInfo info = changes.GetInfo(700, true);
    EXPECT_EQ(info.nHeight, 101);
    // Outputs of 20, 10, 20 and 3 make 53, less the 30 spent makes 23; the asset output is left
    // out.
    EXPECT_EQ(info.nReward, 23) << "all that came to count, with what has no address";
    EXPECT_TRUE(info.fCandy);
    // The second address got back what it spent, the first one's old coins never counted.
    EXPECT_EQ(info.mapChangeAmount, (std::map<std::string, CAmount>{{Address(1), 20}}));

    // Block 99 lies below the critical height, so there is nothing to gather.
    BalanceChanges before(99);
    before.AddTransaction(tx, spent);
    EXPECT_FALSE(before.IsNeeded());
    EXPECT_TRUE(before.GetInfo(0, false).mapChangeAmount.empty());
}

// A chain that adopts the exact rules begins with what its addresses hold.
TEST_F(RecordsTest, OlderCoinsWithoutAnAddressCountOnceTheyMove)
{
    const CTxOut bare(50, CScript() << OP_1);
    const CTxOut address = Pay(50, 2);
    // The spent coins were all made above the critical height, so the plain sum is 40 - 50 = -10.
    // With exact rules from 110 on, a coin without an address made at 109 is not subtracted, and
    // the 40 paid out count as created. One with an address, one made at 110 or later, or exact
    // rules at 0 give the plain sum.
    const struct {
        int exactRules;
        const CTxOut& spent;
        int madeAt;
        CAmount created;
    } cases[] = {
        {110, bare, 109, 40},     {110, bare, 110, -10}, {110, bare, 111, -10},
        {110, address, 109, -10}, {0, bare, 109, -10},
    };
    CMutableTransaction tx;
    tx.vin.resize(1);
    tx.vout = {Pay(40, 1)};
    for (const auto& test : cases) {
        SwitchHeights heights;
        heights.critical = 100;
        heights.exactRules = test.exactRules;
        const ScopedHeights scoped(heights);
        SelectParams("regtest");
        BalanceChanges changes(111);
        changes.AddTransaction(tx, {{&test.spent, test.madeAt}});
        EXPECT_EQ(changes.GetInfo(0, false).nReward, test.created) << &test - cases;
    }
    // The selected network is global and outlasts the test, unlike the scoped heights.
    SelectParams("main");
}
