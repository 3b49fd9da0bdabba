#include "history_fixture.h"

#include "consensus/blockspacing.h"
#include "consensus/heights.h"
#include "wallet/mixing/denominations.h"

namespace
{
using Status = TransactionRecordStatus;
using Decomposition = HistoryTest;
// Type and amount of each row.
using Summary = std::vector<std::pair<Record::Type, CAmount>>;

Summary SummaryOf(const QList<Record>& rows, ModelKind kind = ModelKind::History)
{
    Summary summary;
    for (const Record& row : rows) {
        if (!row.belongsTo(kind)) continue;
        summary.emplace_back(row.type,
                             kind == ModelKind::Locked ? row.lockedAmount : row.netAmount());
    }
    return summary;
}

TEST_F(Decomposition, PaymentsOfCoins)
{
    const CAmount denomination = COIN + 1000;
    ASSERT_TRUE(IsDenominatedAmount(denomination));
    const CTxIn stranger(GetRandHash(), 0);
    const CTxOut data(0, CScript() << OP_RETURN);
    const struct {
        const char* name;
        std::vector<CTxIn> inputs;
        std::vector<CTxOut> outputs;
        Summary rows;
    } cases[] = {
        {"receipt",
         {},
         {Coins(5), Foreign(Coins(6)), Coins(7)},
         {{Record::ReceivedWithAddress, 5}, {Record::ReceivedWithAddress, 7}}},
        {"the first payee bears the fee",
         {Own(100)},
         {Coins(10), Foreign(Coins(30)), Foreign(Coins(50)), data},
         {{Record::SentToAddress, -40}, {Record::SentToAddress, -50}, {Record::SentToOther, 0}}},
        {"to oneself", {Own(100)}, {Coins(60), Coins(37)}, {{Record::PaymentToSelf, -3}}},
        {"with a stranger",
         {Own(100), stranger},
         {Foreign(Coins(150)), Coins(20)},
         {{Record::Other, -80}}},
        {"mixing",
         {Own(denomination), stranger},
         {Foreign(Coins(denomination)), Coins(denomination)},
         {{Record::MixwellDenominate, 0}}},
        {"denominations",
         {Own(2 * COIN)},
         {Coins(4 * MIXING_COLLATERAL), Coins(denomination), Coins(COIN - 401001)},
         {{Record::MixwellCreateDenominations, -1}}},
        {"collateral inputs",
         {Own(COIN)},
         {Coins(4 * MIXING_COLLATERAL), Coins(COIN - 400002)},
         {{Record::MixwellMakeCollateralInputs, -2}}},
        {"collateral",
         {Own(4 * MIXING_COLLATERAL)},
         {Coins(2 * MIXING_COLLATERAL)},
         {{Record::MixwellCollateralPayment, -2 * MIXING_COLLATERAL}}},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(SummaryOf(Rows(Insert(test.outputs, test.inputs))), test.rows) << test.name;
    }
}

TEST_F(Decomposition, APaymentWithMixedCoinsNamesItsAddress)
{
    const uint256 hash = Insert({Coins(90)}, {Own(100)}).GetHash();
    wallet->mapWallet.at(hash).mapValue["UB"] = "1";
    const QList<Record> rows = Rows(wallet->mapWallet.at(hash));
    ASSERT_EQ(SummaryOf(rows), (Summary{{Record::Mixwell, -10}}));
    EXPECT_EQ(rows[0].address, AddressOf(mine));
}

TEST_F(Decomposition, NothingOfAStrangerShowsAsReceived)
{
    const uint256 id = Issue(false).GetId();

    // Units that come together with coins stay units.
    QList<Record> rows = Rows(Insert({Coins(1), Units(1000 * COIN, id)}));
    ASSERT_EQ(rows.size(), 2);
    EXPECT_EQ(rows[0].credit, 1);
    EXPECT_FALSE(rows[1].coinRecord);
    EXPECT_EQ(rows[1].credit, 0);
    EXPECT_EQ(rows[1].assetAmount, 1000 * COIN);
    EXPECT_EQ(rows[1].assetData.assetName, "Leaf");

    rows = Rows(Insert({Foreign(Units(1000000, id)), Units(1, id)}));
    EXPECT_EQ(SummaryOf(rows), (Summary{{Record::ReceivedWithAddress, 1}}));

    // Also when all outputs are the wallet's, and whatever the sender calls them.
    rows = Rows(Insert({Units(2, id), Units(3, id, PAYLOAD_CHANGE_ASSET)}));
    EXPECT_EQ(SummaryOf(rows),
              (Summary{{Record::ReceivedWithAddress, 2}, {Record::ReceivedWithAddress, 3}}));
}

TEST_F(Decomposition, EachLockHasItsOwnRow)
{
    QList<Record> rows =
        Rows(Insert({Coins(10, InMonths(1)), Coins(60), Coins(20, InMonths(2) + 1)}, {Own(100)}));
    EXPECT_EQ(SummaryOf(rows), (Summary{{Record::PaymentToSelf, -10}, {Record::PaymentToSelf, 0}}));
    EXPECT_EQ(SummaryOf(rows, ModelKind::Locked),
              (Summary{{Record::PaymentToSelf, 10}, {Record::PaymentToSelf, 20}}));

    rows = Rows(Insert({Foreign(Coins(70, InMonths(1)))}, {Own(100)}));
    EXPECT_EQ(SummaryOf(rows), (Summary{{Record::SentToAddress, -100}}));
    EXPECT_EQ(SummaryOf(rows, ModelKind::Locked), (Summary{{Record::SentToAddress, -70}}));

    // Beside a payment to a stranger, also with a stranger's input.
    for (const CTxIn& other : {Own(100), CTxIn(GetRandHash(), 0)}) {
        rows = Rows(Insert({Foreign(Coins(90)), Coins(7, InMonths(1))}, {Own(100), other}));
        EXPECT_EQ(SummaryOf(rows, ModelKind::Locked), (Summary{{Record::PaymentToSelf, 7}}));
        EXPECT_EQ(rows.last().lockedMonth, 1);
    }

    rows = Rows(Insert({Coins(5, InMonths(1)), Coins(6, g_nChainHeight)}));
    EXPECT_EQ(SummaryOf(rows, ModelKind::Locked), (Summary{{Record::ReceivedWithAddress, 5}}));
}

TEST_F(Decomposition, OldLocksCountInMinedBlocks)
{
    const int start = g_nStartJPOSHeight;
    const int ratio = ConvertBlockNum();
    const struct {
        int version;
        qint64 height, stored, real;
    } cases[] = {
        {103, start + 1, start + 500, start + 500},
        {102, start + 1, start + 500, start + 500},
        {102, start - 1, start + 500, start + 500 * ratio},
        {102, start - 9, start - 1, start - 1},
    };
    for (const auto& test : cases) {
        Record record;
        record.txVersion = test.version;
        record.txHeight = test.height;
        record.unlockedHeight = test.stored;
        EXPECT_EQ(record.getRealUnlockHeight(), test.real);
    }
}

TEST_F(Decomposition, IssuesTransfersAndRegistrations)
{
    const CAssetData asset = Issue(true);
    const uint256 id = asset.GetId();
    Summary rows = SummaryOf(Rows(wtx));
    std::ranges::sort(rows);
    EXPECT_EQ(rows, (Summary{{Record::SentToAddress, -BURN - fee},
                             {Record::FirstDistribute, asset.firstIssueAmount},
                             {Record::PutCandy, -asset.candyAmount}}));
    EXPECT_EQ(assets.issued.at("Leaf"), asset);

    // The change of the asset makes no row.
    ASSERT_TRUE(
        BuildAsset(PAYLOAD_TRANSFER_ASSET, CCommonData{id, 0, ""}, {To(chain.script, 1000, true)}));
    Confirm();
    EXPECT_EQ(SummaryOf(Rows(wtx)), (Summary{{Record::SentToAddress, -1000}}));

    // What moves between the wallet's own addresses is no loss, and its lock is listed.
    CTxOut locked = Units(10, id);
    locked.nUnlockedHeight = InMonths(1);
    const CTransaction moved = Insert({Units(30, id), Foreign(Units(20, id)), locked}, {Own(1)});
    EXPECT_EQ(SummaryOf(Rows(moved)), (Summary{{Record::PaymentToSelf, 0},
                                               {Record::SentToAddress, -20},
                                               {Record::PaymentToSelf, 0}}));
    EXPECT_EQ(SummaryOf(Rows(moved), ModelKind::Locked), (Summary{{Record::PaymentToSelf, 10}}));

    ASSERT_TRUE(
        BuildAsset(PAYLOAD_ADD_ISSUE, CCommonData{id, 500, ""}, {To(mine, 500, true)}, mine));
    Confirm();
    EXPECT_EQ(SummaryOf(Rows(wtx), ModelKind::AssetDistribution),
              (Summary{{Record::AddDistribute, 500}}));

    EXPECT_EQ(SummaryOf(Rows(Insert({Units(9, id, PAYLOAD_GET_CANDY)})), ModelKind::Candy),
              (Summary{{Record::GetCandy, 9}}));

    const CAppData app{"Notes", "Keeps notes", 2, "Somebody", "", "", ""};
    ASSERT_TRUE(
        BuildApp(PAYLOAD_REGISTER_APP, app.GetId(), app, {Burnt(), To(CScript(), APP_OUT_VALUE)}));
    Confirm();
    EXPECT_EQ(SummaryOf(Rows(wtx)), (Summary{{Record::SentToAddress, -BURN - fee}}));
    EXPECT_EQ(SummaryOf(Rows(wtx), ModelKind::ApplicationRegistration).size(), 1u);
}

TEST_F(Decomposition, AnyConfirmedTransactionOffersItsAsset)
{
    const uint256 id = Issue(false).GetId();
    const auto unconfirmed = [&] { Rows(Insert({Units(1, id)}, {}, false)); };
    unconfirmed();
    EXPECT_FALSE(assets.displayed["Leaf"].bInMainChain);
    Rows(wtx);
    unconfirmed();
    EXPECT_TRUE(assets.displayed["Leaf"].bInMainChain);
}

TEST_F(Decomposition, StatusFollowsTheChain)
{
    const auto status = [this](const CTransaction& tx) { return Rows(tx).at(0).status; };

    const CTransaction paid = Payment({COIN});
    ASSERT_TRUE(chain.Send(paid));
    EXPECT_EQ(status(paid).status, Status::Unconfirmed);
    EXPECT_FALSE(status(paid).countsForBalance);
    chain.Mine(5, {paid});
    EXPECT_EQ(status(paid).status, Status::Confirming);
    EXPECT_TRUE(status(paid).countsForBalance);
    chain.Mine();
    EXPECT_EQ(status(paid).status, Status::Confirmed);

    const CTransaction unseen = Insert({Foreign(Coins(1))}, {Own(2)}, false);
    wallet->ResetRequestCount(unseen.GetHash());
    EXPECT_EQ(status(unseen).status, Status::Unsent);
    ASSERT_TRUE(wallet->AbandonTransaction(unseen.GetHash()));
    EXPECT_EQ(status(unseen).status, Status::Abandoned);

    chain.script = mine;
    chain.Mine(10);
    const CTransaction reward = chain.Coinbase(g_nChainHeight - 9);
    EXPECT_EQ(Rows(reward).at(0).type, Record::Mined);
    EXPECT_EQ(status(reward).status, Status::Immature);
    EXPECT_EQ(status(reward).maturesIn, 91);
}
}  // namespace
