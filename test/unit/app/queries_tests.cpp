/*
 * Checks the index queries against records in a mined block and records that still wait in the
 * pool. An asset is issued and moved twice, the second time only as far as the pool, and a
 * registration is queried before and after its block. The last argument of each query decides
 * whether the pool counts.
 */
#include "app/queries.h"
#include "app_chain.h"
#include "storage/blocktreedb.h"

TEST_F(AppChain, ListsJoinChainAndPool)
{
    const auto asset = Issue();
    const uint256 assetId = asset.record.GetId();
    const COutPoint issued(Confirm(asset).GetHash(), 0);
    const COutPoint first(Confirm(Transfer(issued, 10, other)).GetHash(), 0);
    // Spends the change of the first transfer: the recipient is output 0, the administrator's
    // coins are output 1 and the remaining units are output 2.
    const CTransaction waiting = Sign(Finish(Transfer(COutPoint(first.hash, 2), 10, other)));
    EXPECT_TRUE(chain.Send(waiting)) << chain.RejectReason();
    const COutPoint second(waiting.GetHash(), 0);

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
            // The name was registered as "Notes", so this also holds the lookup to ignoring case.
            EXPECT_EQ(GetAppIdByAppName("NOTES", id, withPool), visible);
            EXPECT_EQ(GetAppListInfo(all, withPool), visible);
            EXPECT_EQ(GetAppIDListByAddress(admin.address, own, withPool), visible);
            EXPECT_EQ(GetTxInfoByAppId(app.header.appId, txs, withPool), visible);
            // The bool serves as the element count: no ids when nothing should be visible,
            // otherwise the id once.
            const std::vector<uint256> expected(visible, app.header.appId);
            EXPECT_EQ(all, expected);
            EXPECT_EQ(own, expected);
            EXPECT_EQ(txs.size(), expected.size());
            EXPECT_EQ(id, visible ? app.header.appId : uint256());
            EXPECT_EQ(info.appData == app.record, visible);
        }
    }
}
