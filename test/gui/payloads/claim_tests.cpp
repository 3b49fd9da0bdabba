/*
 * Checks the page that lists candy and claims it: arrival, batches, repeated claims, expiry,
 * paging and quitting halfway. The node keeps its list in gAllCandyInfoVec under a mutex, and the
 * page copies it into the table on a new block or on NotifyGetCandyListChanged. Tests read that
 * list with nodeList() or replace it with setNodeList(), which does not tell the page. openList()
 * has to come before column() and pressGet(), since it sets the table they use. A second node,
 * where there is one, plays the wallet of somebody else.
 */
#include "gui/payloads/payloadtest.h"

#include "assets/candy/totals.h"
#include "assets/candyqueries.h"
#include "chain/chain.h"
#include "gui/othernode.h"
#include "mempool/txmempool.h"
#include "qt/models/walletmodel.h"
#include "qt/window/quenarygui.h"
#include "util/ui_interface.h"
#include "wallet/candylist.h"
#include "wallet/spend/candyclaim.h"
#include "wallet/wallet.h"

#include <QCoreApplication>
#include <QDialog>
#include <QFile>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTableWidget>

#include <algorithm>
#include <future>

namespace
{
// Candy in block H can be claimed from a chain height of H + 576 on. With 575 blocks to go the
// page speaks of about 23 hours and 57 minutes, which makes two and a half minutes a block and a
// day for all.
constexpr int BLOCKS_UNTIL_CANDY = 576;

class Claims : public PayloadPages
{
protected:
    void TearDown() override
    {
        // Ends the second node while the first is still up. Left to the destructor, it would
        // outlive the base class's TearDown.
        other.reset();
        PayloadPages::TearDown();
    }

    void openList()
    {
        open("candy", 1);
        table = find<QTableWidget>("tableWidgetGetCandy", page);
    }
    QStringList column(int number) const
    {
        QStringList texts;
        for (int row = 0; row < table->rowCount(); ++row) texts << table->item(row, number)->text();
        return texts;
    }
    // Presses the button in the row's last column and waits until the dialogs are dealt with, so
    // what is expected has to be announced before.
    void pressGet(int row)
    {
        click(table->cellWidget(row, 4)->findChild<QPushButton*>());
        ASSERT_TRUE(waitForDialogs());
    }
    // The waiting box before it may be gone before the test sees it.
    void expectResult(const QString& text)
    {
        // Takes whichever dialog comes first. The result is announced from in here, so it is
        // awaited after the waiting box; if the first dialog is already the result, it is left
        // open for that announcement.
        expectDialog([=, this](QWidget* dialog) {
            expectBox(text);
            if (dialog->objectName() != "waitingBox") return;
            screenshot("claim-waiting", dialog);
            // The waiting box must refuse to be closed by hand and go away by itself when the
            // claim ends.
            EXPECT_FALSE(dialog->close());
            EXPECT_TRUE(waitUntil([&] { return !dialog->isVisible(); }));
        });
    }
    // Candy that exists only in the list. The number sets the name, the amount and the outpoint,
    // so entries can be told apart: number 0 is "Candy0" with 10'000'000 units, or 1000.0000. The
    // asset ID is left unset and matches no asset.
    static CCandy_BlockTime_Info madeUp(int number, int height)
    {
        CCandy_BlockTime_Info candy;
        candy.assetData.assetName = "Candy" + std::to_string(number);
        candy.assetData.decimals = 4;
        candy.candyInfo = {10'000'000 + number, 1};
        candy.outpoint = COutPoint(uint256S("1"), number);
        candy.nHeight = height;
        return candy;
    }
    static CCandy_BlockTime_InfoVec nodeList()
    {
        // The copy is made while the lock is held, so callers can go through it freely.
        std::lock_guard lock(g_mutexAllCandyInfo);
        return gAllCandyInfoVec;
    }
    static void setNodeList(const CCandy_BlockTime_InfoVec& list)
    {
        std::lock_guard lock(g_mutexAllCandyInfo);
        gAllCandyInfoVec = list;
    }
    // Waits until both nodes have the same best block. Without it a test could act on a chain that
    // the other node has not caught up with.
    void agree()
    {
        ASSERT_TRUE(waitUntil([&] {
            return rpc("getbestblockhash").get_str() == other->rpc("getbestblockhash").get_str();
        }));
    }
    void otherMines(int blocks)
    {
        other->rpc("generate", {std::to_string(blocks)});
        agree();
    }
    void issueWithCandy()
    {
        // The last two arguments are the amount of candy and the number that the table shows in
        // column 3.
        rpc("issueasset", {"HARB", "Harbour", "Points", "pt", "1000000", "500000", "4", "true",
                           "true", "100000", "1"});
        mine();
    }
    // Gives that many new addresses of the wallet as many coins each.
    void spread(int addresses, int coins)
    {
        UniValue payments(UniValue::VOBJ);
        for (int i = 0; i < addresses; ++i) payments.pushKV(newAddress(), coins);
        rpc("sendmany", {"", payments.write()});
    }

    std::optional<OtherNode> other;
    QTableWidget* table = nullptr;
};

TEST_F(Claims, AnotherWalletsCandyAppearsAndIsClaimedInTwoBatches)
{
    startWithCoins({"-keypool=20"});
    other.emplace();
    rpc("addnode", {other->endpoint(), "onetry"});
    rpc("sendtoaddress", {other->rpc("getnewaddress").get_str(), "700"});
    // With 201 addresses that hold coins the claim no longer fits into one transaction, which is
    // what makes the two batches.
    spread(201, 2);
    mine();
    agree();
    other->finishSync();
    encryptWallet();
    openList();
    screenshot("claim-empty");

    other->rpc("issueasset", {"HARB", "Harbour", "Points", "pt", "1000000", "500000", "4", "true",
                              "true", "100000", "2"});
    otherMines(1);
    // The node lists it at once, the page from the next block on.
    ASSERT_TRUE(waitUntil([] { return nodeList().size() == 1; }));
    // Lets events that are already waiting reach the page, so that the empty table is not just a
    // late one.
    QCoreApplication::processEvents();
    EXPECT_EQ(table->rowCount(), 0);
    otherMines(1);
    ASSERT_TRUE(waitUntil([&] { return column(1).value(0).startsWith("asset “Harbour” "); }));
    EXPECT_EQ(column(2) + column(3), (QStringList{"100000.0000", "2"}));
    screenshot("claim-filled");
    window()->resize(1024, 700);
    EXPECT_TRUE(waitUntil([&] { return table->width() < 820; }));
    EXPECT_LE(table->horizontalHeader()->length(), table->viewport()->width());

    // The passphrase is asked for before the height is checked. The attempt fails, and the wallet
    // must be locked again afterwards.
    expectPassphrase();
    expectBox("in about 23 hours and 57 minutes");
    pressGet(0);
    EXPECT_EQ(walletModel()->getEncryptionStatus(), WalletModel::Locked);

    // One of the 576 blocks was mined above, so this reaches the first height at which the claim
    // is allowed.
    otherMines(BLOCKS_UNTIL_CANDY - 1);
    // Unlocked for mixing only, which is not enough to claim. The passphrase is asked for again,
    // and afterwards the wallet returns to this state and not to a full lock.
    walletModel()->setWalletLocked(false, PASSPHRASE, true);
    expectPassphrase();
    expectResult(SENT);
    pressGet(0);
    EXPECT_EQ(walletModel()->getEncryptionStatus(), WalletModel::UnlockedForMixingOnly);
    // The node may have looked at it between the two batches, and lists it until it looks again.
    EXPECT_TRUE(waitUntil([&] { return table->rowCount() == 0; }));
    // One transaction for each batch. The block mined next takes both, which shows that the second
    // is valid beside the first.
    EXPECT_EQ(mempool.size(), 2u);
    mine();
    agree();
    EXPECT_EQ(mempool.size(), 0u);

    open("candy", 2);
    const QAbstractItemModel* history = find<QTableView>("recordTable", page)->model();
    ASSERT_TRUE(waitUntil([&] { return history->rowCount() > 201; }));
    screenshot("claim-history");
    expectDialog([&](QWidget* dialog) {
        find<QLineEdit>("fileNameEdit", dialog)->setText(path("candy.csv"));
        static_cast<QDialog*>(dialog)->accept();
    });
    expectBox("successfully saved to " + path("candy.csv"));
    press("candyTransactionExportButton");
    QFile exported(path("candy.csv"));
    ASSERT_TRUE(exported.open(QIODevice::ReadOnly));
    // Each row of the history gives one line in the file, and each line names the asset once.
    EXPECT_EQ(exported.readAll().count("Harbour"), history->rowCount());

    const QWidget* overview = gotoPage("overview");
    EXPECT_TRUE(waitUntil([&] {
        return std::ranges::any_of(overview->findChildren<QLabel*>(), [](const QLabel* label) {
            return label->isVisible() && label->text() == "Harbour";
        });
    }));
    screenshot("claim-overview");

    // Holding an asset gives no right to it.
    open("assets");
    choose("distributeComboBox", 1);
    fill({{"assetsNameComboBox", "Harbour"}, {"totalAssetsEdit", "1"}});
    expectBox("You are not the admin");
    press("distributeButton");
}

TEST_F(Claims, ASecondAttemptSendsWhatIsLeftAndRemovesOnlyItsCandy)
{
    startWithCoins();
    // One address with most of all coins: its share must not count twice.
    const std::string rich = newAddress();
    issueWithCandy();
    const std::string id = rpc("getassetlist")["assetList"][0].get_str();
    mine(400);
    // Whole coins only, and 1000 stay behind to pay for what follows.
    rpc("sendtoaddress", {rich, std::to_string(int(rpc("getbalance").get_real()) - 1000)});
    mine();
    rpc("putcandy", {id, "50000", "1"});
    mine(1 + BLOCKS_UNTIL_CANDY);
    ASSERT_TRUE(waitUntil([] { return nodeList().size() == 2; }));
    const CCandy_BlockTime_InfoVec both = nodeList();
    // Within a second the node would take claimed candy out of the lists that are made up here.
    NotifyCandyHeight.disconnect_all_slots();

    // The list has the newest first: the 50000 put by command, then the 100000 of the issue.
    const CCandy_BlockTime_Info& newest = both[0];
    CandyClaim claim{{newest.assetId, newest.outpoint, newest.candyInfo}, newest.nHeight, 0, 4};
    ASSERT_TRUE(GetTotalAmountByHeight(claim.height, claim.coinsOfAll));
    const std::vector<CRecipient> share = FindShares(claim, {rich}, "test").recipients;
    // More than half of the candy goes to this one address. If the page's claim counted it a
    // second time, the sum would exceed the candy.
    ASSERT_GT(share.at(0).nAmount, newest.candyInfo.nAmount / 2);
    // Claims for the rich address alone, as if an earlier attempt had stopped there. The wallet's
    // other addresses are left for the page to claim.
    ASSERT_TRUE(SendPayload(*pwalletMain, MakeClaims(claim.put, share).at(0)).sent);

    // New candy comes in at the front while the claim runs.
    openList();
    expectResult(SENT);
    click(table->cellWidget(0, 4)->findChild<QPushButton*>());
    // The claim was started from row 0, where another candy now stands. Removal by row number
    // would take out the made-up candy, but only the claimed one of 50000 may go.
    setNodeList({madeUp(0, g_nChainHeight - 1), both[0], both[1]});
    uiInterface.NotifyGetCandyListChanged();
    ASSERT_TRUE(waitForDialogs());
    // One transaction was sent by hand above, and the page must have added at least one.
    EXPECT_GT(mempool.size(), 1u);
    EXPECT_EQ(column(2), (QStringList{"1000.0000", "100000.0000"}));

    // Puts the claimed candy back as if the node still listed it. A new press finds nothing left
    // to claim, says so and takes out the row.
    setNodeList({newest});
    mine();
    ASSERT_TRUE(waitUntil([&] { return table->rowCount() == 1; }));
    expectResult("You have already claimed this candy");
    pressGet(0);
    EXPECT_EQ(table->rowCount(), 0);

    // Without coins for the fee the candy stays.
    setNodeList({both[1]});
    mine();
    ASSERT_TRUE(waitUntil([&] { return table->rowCount() == 1; }));
    // Zero confirmations, so that change still in the mempool is frozen too. A single coin left
    // over could pay the fee.
    UniValue coins = rpc("listunspent", {"0"});
    for (size_t i = 0; i < coins.size(); ++i) {
        walletModel()->freezeCoin(
            COutPoint(uint256S(coins[i]["txid"].get_str()), coins[i]["vout"].get_int()));
    }
    expectResult("Others are frozen");
    pressGet(0);
    EXPECT_EQ(table->rowCount(), 1);
}

TEST_F(Claims, QuittingDuringAClaimNeitherAbortsNorHangs)
{
    startWithCoins();
    issueWithCandy();
    mine(BLOCKS_UNTIL_CANDY);
    openList();
    ASSERT_TRUE(waitUntil([&] { return table->rowCount() == 1; }));
    click(table->cellWidget(0, 4)->findChild<QPushButton*>());
    // Stops at once, without waiting for the claim. The test passes if this returns and nothing
    // aborts.
    stop();
}

TEST_F(Claims, ExpireWhenNoFurtherBlockCanHoldThem)
{
    startWithCoins();
    issueWithCandy();
    ASSERT_TRUE(waitUntil([] { return nodeList().size() == 1; }));
    // Mining a month of blocks takes minutes, and the page goes by this number alone.
    const int last = GetClaimHeights(g_nChainHeight, 1).second;
    // One block before the end the candy is still listed. The exchange returns the real height,
    // which is put back at the end because the node goes by it as well.
    const int height = g_nChainHeight.exchange(last - 1);
    openList();
    ASSERT_EQ(table->rowCount(), 1);
    // The page is not told, so the row is still there and the press itself has to notice that the
    // time is over.
    g_nChainHeight = last;
    expectBox("The candy has expired");
    pressGet(0);
    g_nChainHeight = height;
}

TEST_F(Claims, TypingAndPagingDoNotWaitForTheChain)
{
    startWithCoins();
    issue("Wheat", "kg");
    setNodeList({madeUp(0, 100)});
    std::promise<void> held;
    std::promise<void> done;
    // A second thread takes both locks and keeps them until the page has been used, or for 30
    // seconds at most. If the page waited for a lock, the time would run out and the result would
    // be a timeout, so the test fails instead of hanging.
    auto released = std::async(std::launch::async, [&] {
        LOCK2(cs_main, pwalletMain->cs_wallet);
        held.set_value();
        return done.get_future().wait_for(std::chrono::seconds(30));
    });
    // Goes on only when the locks are really held, else the page could be done before them.
    held.get_future().wait();
    open("assets");
    choose("distributeComboBox", 1);
    // Written in small letters, while the asset is "Wheat": the page has to find it regardless of
    // case, and without the lock.
    fill({{"assetsNameComboBox", "wheat"}});
    EXPECT_NE(find<QLineEdit>("totalAssetsEdit", page)->placeholderText(), "");
    open("candy");
    fill({{"assetsComboBox", "wheat"}});
    EXPECT_EQ(textOf("candyValueLabel"), "2000.0000 “kg”");
    openList();
    press("skipBtn");
    EXPECT_EQ(table->rowCount(), 1);
    done.set_value();
    EXPECT_EQ(released.get(), std::future_status::ready);
}

TEST_F(Claims, TheListIsShownPageByPage)
{
    startWithCoins();
    CCandy_BlockTime_InfoVec list;
    // 41 entries at 20 a page make two full pages and a third with a single row.
    for (int number = 0; number < 41; ++number) list.push_back(madeUp(number, 100));
    // Its last block is the next one.
    list.back().nHeight = g_nChainHeight - 17280 + 1;
    setNodeList(list);
    openList();
    const auto shown = [&] {
        return QString("%1 of %2: %3 from %4")
            .arg(find<QSpinBox>("spinBox", page)->value())
            .arg(textOf("labelTotal").remove("Pages: "))
            .arg(table->rowCount())
            .arg(column(1).value(0));
    };
    EXPECT_EQ(shown(), "1 of 3: 20 from asset “Candy0”");
    screenshot("claim-pages");
    const std::pair<const char*, const char*> steps[] = {
        {"nextBtn", "2 of 3: 20 from asset “Candy20”"},
        {"lastBtn", "3 of 3: 1 from asset “Candy40”"},
        {"priorBtn", "2 of 3: 20 from asset “Candy20”"},
        {"firstBtn", "1 of 3: 20 from asset “Candy0”"}};
    for (const auto& [button, expected] : steps) {
        press(button);
        EXPECT_EQ(shown(), expected) << button;
        const int number = find<QSpinBox>("spinBox", page)->value();
        // The two buttons that go back are off on the first page, and the two that go forward are
        // off on the last.
        EXPECT_EQ(find("firstBtn", page)->isEnabled(), number > 1);
        EXPECT_EQ(find("priorBtn", page)->isEnabled(), number > 1);
        EXPECT_EQ(find("nextBtn", page)->isEnabled(), number < 3);
        EXPECT_EQ(find("lastBtn", page)->isEnabled(), number < 3);
    }
    // A number beyond the end leads to the last page.
    type(find("spinBox", page), "9");
    press("skipBtn");
    EXPECT_EQ(shown(), "3 of 3: 1 from asset “Candy40”");

    mine();
    // The block ends the time of Candy40, which leaves 40 entries on two pages. The third page,
    // shown until now, is gone, so the page has to fall back to the second.
    EXPECT_TRUE(waitUntil([&] { return shown() == "2 of 2: 20 from asset “Candy20”"; }));
    expectBox("There is no asset with this ID");
    pressGet(0);
    setNodeList({});
    // Replacing the list does not tell the page, and no block is mined here to make it look.
    uiInterface.NotifyGetCandyListChanged();
    EXPECT_TRUE(waitUntil([&] { return table->rowCount() == 0; }));
}
}  // namespace
