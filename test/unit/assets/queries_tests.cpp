/*
 * Checks that queries on assets and applications give the same picture whether a transaction waits
 * in the pool or is already in a block. The first test looks at lists that join both sources and
 * at the flag that adds the pool. The second records which transactions are listed for each
 * address and class, mines the waiting transaction and expects the same lists again.
 */
#include "app_chain.h"
#include "assets/queries.h"
#include "storage/blocktreedb.h"

#include <map>
#include <set>

TEST_F(AppChain, ListsJoinChainAndPool)
{
    const auto asset = Issue();
    const uint256 assetId = asset.record.GetId();
    const COutPoint issued(Confirm(asset).GetHash(), 0);
    const COutPoint first(Confirm(Transfer(issued, 10, other)).GetHash(), 0);
    // Spends output 2 of the first transfer, its change, and stays in the pool, so that the chain
    // and the pool hold one transfer each.
    const CTransaction waiting = Sign(Finish(Transfer(COutPoint(first.hash, 2), 10, other)));
    EXPECT_TRUE(chain.Send(waiting)) << chain.RejectReason();
    const COutPoint second(waiting.GetHash(), 0);

    // The list is passed in by value and may already contain entries. The query adds to it: the
    // chain comes before the pool, and an outpoint that is already listed is not added again.
    const auto transfers = [&](std::vector<COutPoint> found, bool withPool) {
        EXPECT_TRUE(GetTxInfoByAssetIdAddressTxClass(assetId, other.address, ASSETTX_TRANSFER,
                                                     found, withPool));
        return found;
    };
    EXPECT_EQ(transfers({}, false), std::vector{first});
    EXPECT_EQ(transfers({}, true), (std::vector{first, second}));
    EXPECT_EQ(transfers({second}, true), (std::vector{second, first})) << "it is known already";

    // Registrations show up with the pool first, then everywhere.
    const auto app = Register("Notes");
    const CTransaction registration = Sign(Finish(app));
    EXPECT_TRUE(chain.Send(registration)) << chain.RejectReason();
    for (const bool confirmed : {false, true}) {
        if (confirmed) chain.Mine(1, {registration});
        for (const bool withPool : {false, true}) {
            const bool visible = confirmed || withPool;
            CAppId_AppInfo_IndexValue info;
            uint256 id;
            std::vector<uint256> all, own;
            std::vector<COutPoint> txs;
            EXPECT_EQ(GetAppInfoByAppId(app.header.appId, info, withPool), visible);
            // The application was registered as Notes, so names are matched without regard to
            // case.
            EXPECT_EQ(GetAppIdByAppName("NOTES", id, withPool), visible);
            EXPECT_EQ(GetAppListInfo(all, withPool), visible);
            EXPECT_EQ(GetAppIDListByAddress(admin.address, own, withPool), visible);
            EXPECT_EQ(GetTxInfoByAppId(app.header.appId, txs, withPool), visible);
            // visible serves as the count here and gives one copy of the id or none. The
            // comparisons therefore also fail if an entry is listed twice.
            const std::vector<uint256> expected(visible, app.header.appId);
            EXPECT_EQ(all, expected);
            EXPECT_EQ(own, expected);
            EXPECT_EQ(txs.size(), expected.size());
            EXPECT_EQ(id, visible ? app.header.appId : uint256());
            EXPECT_EQ(info.appData == app.record, visible);
        }
    }
}

TEST_F(AppChain, ATransactionHasTheSamePartiesBeforeItsBlockAndAfterIt)
{
    const auto asset = Issue("Leaf", true);
    const auto listed = [&] {
        // Keeps transaction ids and not outpoints, so the comparison is about who takes part in
        // what and not about the order or number of outputs. An address without a hit in a class
        // gets no key at all.
        std::map<std::pair<std::string, uint8_t>, std::set<uint256>> txids;
        for (const std::string& address : {admin.address, other.address}) {
            for (uint8_t txClass = ASSETTX_ALL; txClass <= ASSETTX_GET_CANDY; ++txClass) {
                std::vector<COutPoint> found;
                GetTxInfoByAssetIdAddressTxClass(asset.record.GetId(), address, txClass, found,
                                                 true);
                for (const COutPoint& outpoint : found) {
                    txids[{address, txClass}].insert(outpoint.hash);
                }
            }
        }
        return txids;
    };
    const auto confirm = [&](const auto& draft) {
        const CTransaction tx = Sign(Finish(draft));
        EXPECT_TRUE(chain.Send(tx)) << chain.RejectReason();
        // This must be read between sending and mining, while the transaction is known only to the
        // pool.
        const auto waiting = listed();
        chain.Mine(1, {tx});
        EXPECT_EQ(listed(), waiting);
        return tx.GetHash();
    };
    const CAmount all = asset.record.firstActualAmount;
    const uint256 issue = confirm(asset);
    // The whole first amount moves to the other user and back. That makes the user receiver in one
    // transfer and sender in the next, and both have to appear in the list checked at the end.
    const uint256 gift = confirm(Transfer({issue, 0}, all, other));
    const uint256 back = confirm(Transfer({gift, 0}, all, admin));
    const uint256 rest = confirm(Destroy({back, 0}, 10));
    confirm(PutCandy({rest, 2}, asset.record.candyAmount));
    EXPECT_EQ((listed()[{other.address, ASSETTX_TRANSFER}]), (std::set{gift, back}));
}
