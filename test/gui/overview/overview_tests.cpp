/*
 * Checks the balance cards and the asset rows of the overview page, their figures, units, order
 * and room. Some tests hand made-up figures straight to the page with setBalance and
 * updateAssetsInfo and mostly read the labels at once. Others change the wallet with commands and
 * mined blocks, and then wait until the page has followed. Asset rows are looked up by name
 * because a new asset moves the older ones down.
 */
#include "gui/overview/pagetest.h"

#include "chain/chain.h"
#include "keys/address.h"
#include "qt/pages/overview/overviewpage.h"
#include "qt/util/units.h"
#include "qt/window/quenarygui.h"
#include "wallet/spend/payloadsend.h"

#include <QLabel>
#include <QLayout>
#include <QScrollArea>
#include <QScrollBar>

namespace
{
class Overview : public PageTest
{
protected:
    OverviewPage* page() const { return find<OverviewPage>("OverviewPage"); }

    // Lists the visible widgets below the frame, at any depth, without the first five letters of
    // their names, so that labelTotal gives "Total". A widget inside a hidden parent does not
    // count as visible.
    QStringList shownCards() const
    {
        QStringList names;
        for (const QWidget* card : find("frame", page())->findChildren<QWidget*>()) {
            if (card->isVisible()) names.append(card->objectName().mid(5));
        }
        return names;
    }

    // From the top.
    QStringList assetNames() const
    {
        QStringList names;
        const auto* entries = find<QLayout>("entries", page());
        for (int i = 0; i < entries->count(); ++i) {
            names.append(text("assetsLabel", entries->itemAt(i)->widget()));
        }
        return names;
    }
    // Waits until the row exists and throws if it does not come, so callers can use the result
    // without a check. Letter case matters, and of two rows with the same name the upper one is
    // returned.
    QWidget* row(const QString& name) const
    {
        if (!waitUntil([&] { return assetNames().contains(name); })) {
            throw std::runtime_error("No row for " + name.toStdString());
        }
        return find<QLayout>("entries", page())->itemAt(assetNames().indexOf(name))->widget();
    }

    // As any stranger's program could: the chain takes names that forms and commands refuse.
    std::string issue(const std::string& name, const std::string& unit, CAmount amount)
    {
        CAssetData asset;
        asset.shortName = name.substr(0, 4);
        asset.assetName = asset.assetDesc = name;
        asset.assetUnit = unit;
        asset.decimals = 4;
        // The whole amount is issued at once. It is given in the smallest units, so with four
        // decimals 1200000 stands for 120.0000.
        asset.totalAmount = asset.firstIssueAmount = asset.firstActualAmount = amount;
        {
            // The locks end with this block, before mine() puts the transaction into a block.
            LOCK2(cs_main, pwalletMain->cs_wallet);
            const PayloadResult result =
                SendPayload(*pwalletMain, MakeIssue(asset, *GetNextBurn()));
            EXPECT_TRUE(result.sent) << result.reason;
        }
        mine();
        return asset.GetId().GetHex();
    }
};

TEST_F(Overview, ShowsAnEmptyWalletAndWhetherItIsInSync)
{
    start({"-createwalletbackups=10"});
    EXPECT_TRUE(comesToRead("labelTotal", "Total:\n0.00 tKOVA"));
    EXPECT_EQ(shownCards().join(' '), "Available Pending Locked Total");
    EXPECT_TRUE(find("labelMixwellSyncStatus")->isVisible());
    screenshot("overview-unsynced", page());

    mine();
    finishSync();
    EXPECT_TRUE(waitUntil([&] { return !find("labelMixwellSyncStatus")->isVisible(); }));
    EXPECT_TRUE(comesToRead("labelAmountRounds", "1 000 tKOVA / 2 Rounds"));
    screenshot("overview-empty", page());
}

TEST_F(Overview, ShowsEachBalanceInTheChosenUnit)
{
    start();
    ASSERT_TRUE(comesToRead("labelTotal", "Total:\n0.00 tKOVA"));
    // Own coins add up to 1000 + 2 + 0 + 40 = 1042 and watched ones to 1 + 20 + 300 + 4000 = 4321.
    // The 500 anonymized coins are not added to the total. The extra 999999 units are 0.00999999,
    // which two decimals cut off: rounding would give 1'000.01.
    page()->setBalance({1000 * COIN + 999999, 2 * COIN, 0, 40 * COIN, 500 * COIN, 1 * COIN,
                        20 * COIN, 300 * COIN, 4000 * COIN});
    const std::pair<const char*, const char*> texts[] = {
        {"labelAvailable", "Available:\n1'000.00 tKOVA"},
        {"labelPending", "Pending:\n2.00 tKOVA"},
        {"labelImmature", "Immature:\n0.00 tKOVA"},
        {"labelLocked", "Locked:\n40.00 tKOVA"},
        {"labelTotal", "Total:\n1'042.00 tKOVA"},
        {"labelAnonymized", "500.00 tKOVA"},
        {"labelWatchAvailable", "1.00 tKOVA"},
        {"labelWatchPending", "20.00 tKOVA"},
        {"labelWatchImmature", "300.00 tKOVA"},
        {"labelWatchLocked", "4'000.00 tKOVA"},
        {"labelWatchTotal", "4'321.00 tKOVA"}};
    for (const auto& [name, wanted] : texts) EXPECT_EQ(text(name, page()), wanted);

    Q_EMIT walletModel()->notifyWatchonlyChanged(true);
    // Five cards for the wallet's own coins and five for the watched ones.
    EXPECT_EQ(shownCards().size(), 10);
    screenshot("overview-watching", page());

    setOption(OptionsModel::DisplayUnit, QuenaryUnits::MicroCoin);
    const QString unit = QuenaryUnits::name(QuenaryUnits::MicroCoin);
    // The smaller unit brings out the digits that were cut off before: 1042.00999999 coins are
    // 1'042'009'999.99 of it.
    EXPECT_EQ(text("labelTotal", page()), "Total:\n1'042'009'999.99 " + unit);
    EXPECT_EQ(text("labelAnonymized"), "500'000'000.00 " + unit);
    screenshot("overview-long", page());
    EXPECT_FALSE(find<QScrollArea>("OverviewScrollArea")->horizontalScrollBar()->isVisible());

    Q_EMIT walletModel()->notifyWatchonlyChanged(false);
    // The wallet's own immature balance is zero, yet its card stays, unlike in the empty wallet
    // above. The balance handed over still holds 300 watched immature coins.
    EXPECT_EQ(shownCards().join(' '), "Available Pending Immature Locked Total");
}

TEST_F(Overview, KeepsOneRowForEachAssetWithTheNewestOnTop)
{
    start();
    page()->updateAssetsInfo(
        {{1, 0, 0, 4, "a", "A", uint256S("a")}, {2, 0, 0, 4, "b", "B", uint256S("b")}});
    // The first entry has a known ID, so it changes the row of "B" where it stands. The second has
    // a new ID and a name that differs only in case, and it gets its own row on top. Its unit has
    // a line break, which is shown as a space.
    page()->updateAssetsInfo(
        {{123456789, 7, 11, 4, "b", "B", uint256S("b")}, {0, 0, 0, 8, "c\n9", "b", uint256S("c")}});
    EXPECT_EQ(assetNames().join(' '), "b B A");
    EXPECT_EQ(text("labelOtherTotal", row("A")), "0.0001 “a”");
    EXPECT_EQ(text("labelOtherTotal", row("b")), "0.00000000 “c 9”");
    EXPECT_EQ(text("labelOtherAvailable", row("B")), "12'345.6789 “b”");
    EXPECT_EQ(text("labelOtherPending", row("B")), "0.0007 “b”");
    EXPECT_EQ(text("labelOtherLocked", row("B")), "0.0011 “b”");
    // The total is the sum of the three figures: 123456789 + 7 + 11 = 123456807, or 12'345.6807
    // with four decimals.
    EXPECT_EQ(text("labelOtherTotal", row("B")), "12'345.6807 “b”");

    // A trillion with four decimals is 10^16 of the smallest units. The sum of three still fits
    // easily into 64 bits.
    constexpr CAmount TRILLION = 1'000'000'000'000'0000;
    page()->updateAssetsInfo(
        {{TRILLION, TRILLION, TRILLION, 4, "kilogramme", "WWWWMMMMWWWWMMMMWWWW"}});
    window()->resize(1024, 560);
    screenshot("overview-trillions");
    EXPECT_FALSE(find<QScrollArea>("OverviewScrollArea")->horizontalScrollBar()->isVisible());
    for (const char* name : {"labelOtherTotal", "labelOtherLocked"}) {
        const auto* amount = find<QLabel>(name, row("WWWWMMMMWWWWMMMMWWWW"));
        // A label narrower than its size hint would cut off digits.
        EXPECT_GE(amount->width(), amount->sizeHint().width()) << name;
    }
}

TEST_F(Overview, FollowsTheWalletAndShowsMarkupLetterForLetter)
{
    startWithCoins({"-createwalletbackups=10"});
    mine(10);
    const std::string wheat = issue("Wheat", "kg", 873102500);
    issue("Orchard Shares", "share", 1200000);
    // The address belongs to the wallet itself, so the coins stay in it and move to the locked
    // balance.
    rpc("sendwithlock", {newAddress(), "1000", "6"});
    mine();
    EXPECT_TRUE(comesToRead("labelLocked", "Locked:\n1'000.00 tKOVA", page()));
    EXPECT_TRUE(comesToRead("labelOtherTotal", "120.0000 “share”", row("Orchard Shares")));

    // The key is not added to the wallet, so what is sent to it counts as gone: 87'310.2500 less
    // 310 leaves 87'000.2500.
    CKey stranger;
    stranger.MakeNewKey(true);
    rpc("transferasset", {CQuenaryAddress(stranger.GetPubKey().GetID()).ToString(), wheat, "310"});
    mine();
    EXPECT_TRUE(comesToRead("labelOtherAvailable", "87'000.2500 “kg”", row("Wheat")));
    screenshot("overview-filled");

    issue("<s>A&B", "<br>9999", 5000000);
    QWidget* marked = row("<s>A&B");
    EXPECT_TRUE(comesToRead("labelOtherTotal", "500.0000 “<br>9999”", marked));
    screenshot("overview-markup");
    // Each letter takes its room, on one line.
    for (const char* name : {"assetsLabel", "assetMarkLabel", "labelOtherTotal"}) {
        const auto* label = find<QLabel>(name, marked);
        // Were the text taken as markup, the tags would take no room and the label would be
        // narrower than its letters, and "<br>" would make it two lines high.
        EXPECT_GE(label->sizeHint().width(), label->fontMetrics().horizontalAdvance(label->text()));
        EXPECT_LT(label->sizeHint().height(), 2 * label->fontMetrics().height());
    }
}
}  // namespace
