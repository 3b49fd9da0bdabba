/*
 * Works the masternode page with its buttons, boxes and filter, on a node in the same process, so
 * the tests can fill masternodeConfig and mnodeman directly. open() sets the page and table that
 * column() and press() use and therefore comes first, and dialogs are announced before the press
 * that opens them. Mock time drives the node and the page's refreshes alike: once set, the clock
 * stands still until a test moves it.
 */
#include "gui/othernode.h"
#include "gui/overview/pagetest.h"

#include "masternode/config.h"
#include "util/time.h"

#include <QMenu>
#include <QMessageBox>
#include <QTabWidget>
#include <QTableWidget>
#include <QTest>

namespace
{
class Masternodes : public PageTest
{
protected:
    // Set in the constructor, because the stored settings have to be there before start().
    Masternodes() { settings["fShowMasternodesTab"] = true; }

    void open(const char* tableName)
    {
        page = gotoPage("masternodes");
        table = find<QTableWidget>(tableName, page);
        // Relies on the table lying directly on its tab's page.
        find<QTabWidget>("tabWidget", page)->setCurrentWidget(table->parentWidget());
    }
    // The cells of one column from top to bottom: two rows without a running masternode give
    // "MISSING|MISSING" for column 3.
    QString column(int index) const
    {
        QStringList texts;
        for (int row = 0; row < table->rowCount(); ++row) {
            texts.append(table->item(row, index)->text());
        }
        return texts.join('|');
    }
    void press(const char* button)
    {
        click(find(button, page));
        ASSERT_TRUE(waitForDialogs());
    }

    // Pays a collateral and enters it in the configuration. Gives the address that is paid.
    std::string configure(const std::string& alias, const std::string& service)
    {
        const std::string address = newAddress();
        const std::string txid = rpc("sendwithlock", {address, "1000", "6"}).get_str();
        const UniValue outputs = rpc("getrawtransaction", {txid, "1"})["vout"];
        // Change can take either place among the outputs, so the collateral's index is found by
        // its address.
        size_t index = 0;
        while (outputs[index]["scriptPubKey"]["addresses"][0].get_str() != address) ++index;
        masternodeConfig.add(alias, service, rpc("masternode", {"genkey"}).get_str(), txid,
                             std::to_string(index));
        mine();
        return address;
    }
    // Blocks that are mined quickly run ahead of the clock, and a broadcast must follow its block.
    int64_t catchUpWithTheChain()
    {
        const std::string tip = rpc("getbestblockhash").get_str();
        // With the clock at 100 and the tip at 130, both the clock and the result become 131; with
        // the clock at 200, 201.
        SetMockTime(std::max(GetTime(), rpc("getblock", {tip})["time"].get_int64()) + 1);
        return GetTime();
    }

    QWidget* page = nullptr;
    QTableWidget* table = nullptr;
};

TEST_F(Masternodes, StartsOneThatAPeerThenLists)
{
    startWithCoins();
    open("tableWidgetMyMasternodes");
    screenshot("masternodes-empty");

    mine(10);
    const std::string payee = configure("<b>harbour", "240.0.0.1:19994");
    // The byte FC is not valid UTF-8, so the page shows U+FFFD in its place.
    masternodeConfig.add("m\xFChle", "240.0.0.2:19994", "no key", std::string(64, 'a'), "0");
    // Its output index is not a number, and the table leaves it out: two rows are expected from
    // three entries.
    masternodeConfig.add("unusable", "240.0.0.3:19994", "no key", std::string(64, 'a'), "x");
    OtherNode other;
    rpc("addnode", {other.endpoint(), "onetry"});
    ASSERT_TRUE(waitUntil([&] {
        return rpc("getbestblockhash").get_str() == other.rpc("getbestblockhash").get_str();
    }));
    other.finishSync();
    // Both nodes get the same time, past the tip, so that the peer can judge the broadcast by the
    // same clock.
    other.rpc("setmocktime", {std::to_string(catchUpWithTheChain())});
    finishSync();

    press("UpdateButton");
    EXPECT_EQ(column(0), "<b>harbour|m\uFFFDhle");
    EXPECT_EQ(column(2), "-1|-1");
    EXPECT_EQ(column(3), "MISSING|MISSING");
    // Never seen means time 0, which is shown as the start of 1970.
    EXPECT_EQ(column(5), "1970-01-01 00:00|1970-01-01 00:00");
    EXPECT_FALSE(find("startButton")->isEnabled());

    table->selectRow(0);
    expectBox("start masternode <b>harbour?", "Cancel");
    press("startButton");
    EXPECT_EQ(mnodeman.size(), 0);

    expectBox("start masternode <b>harbour?", "Yes");
    expectDialog([&](QWidget* box) {
        // The box takes its text as markup, so the alias must arrive escaped.
        EXPECT_EQ(qobject_cast<QMessageBox*>(box)->text(),
                  "<center>Alias: &lt;b&gt;harbour<br>Successfully started masternode.</center>");
        screenshot("masternodes-started", box);
        box->close();
    });
    press("startButton");
    EXPECT_TRUE(column(3).endsWith("ENABLED|MISSING")) << column(3).toStdString();
    EXPECT_EQ(column(6).toStdString(), payee + "|");
    // The selection has to survive the refresh that follows the start.
    EXPECT_TRUE(table->item(0, 0)->isSelected());
    // The peer lists it only after accepting the broadcast, so this checks more than our own
    // node's view.
    EXPECT_TRUE(waitUntil([&] { return other.rpc("masternode", {"count"}).get_int() == 1; }));
    screenshot("masternodes-mine");

    expectBox("It then gets no payment for about 2 minutes.", "Cancel");
    press("startButton");
    SetMockTime(GetTime() + 1);
    expectBox("start ALL masternodes?", "Yes");
    // The running one is left alone and the unusable one is not counted, so only the one with the
    // bad key is tried: 0 started and 1 failed make 1.
    expectBox(
        "Successfully started 0 masternodes, failed to start 1, total 1\n"
        "Left <b>harbour alone. It ");
    press("startAllButton");
    table->selectRow(1);
    Q_EMIT table->customContextMenuRequested(table->visualItemRect(table->item(1, 0)).center());
    auto* menu = find<QMenu>("startAliasMenu");
    ASSERT_TRUE(menu->isVisible());
    menu->hide();
    expectBox("start masternode m\uFFFDhle?", "Yes");
    expectBox("Failed to start masternode.<br>Error:Invalid masternode key");
    // The menu is already hidden; its action works on the selected row, the second.
    menu->actions().first()->trigger();

    expectBox("start MISSING masternodes?", "Yes");
    expectBox(
        "Successfully started 0 masternodes, failed to start 1, total 1\n"
        "Failed to start m\uFFFDhle. Error: Invalid masternode key");
    press("startMissingButton");
}

TEST_F(Masternodes, LeavesAnEncryptedWalletLocked)
{
    startWithCoins();
    configure("harbour", "240.0.0.1:19994");
    encryptWallet();
    catchUpWithTheChain();
    const OtherNode audience;
    rpc("addnode", {audience.endpoint(), "onetry"});
    ASSERT_TRUE(waitUntil([&] { return rpc("getconnectioncount").get_int() > 0; }));
    open("tableWidgetMyMasternodes");
    table->selectRow(0);

    expectBox("Are you sure", "Yes");
    expectPassphraseDialog(false);
    press("startButton");
    // The question was confirmed, but without the passphrase nothing may be started.
    EXPECT_EQ(mnodeman.size(), 0);

    using Model = WalletModel;
    // Three lock states, each with one start and a start of all, make six rounds.
    for (const auto before : {Model::Locked, Model::UnlockedForMixingOnly, Model::Unlocked}) {
        for (const bool all : {false, true}) {
            // Locked first, so that a round does not inherit the state that the one before left
            // behind.
            walletModel()->setWalletLocked(true);
            if (before != Model::Locked) {
                // The last argument asks for unlocking for mixing only, so it is false just for
                // the full unlock.
                walletModel()->setWalletLocked(false, "sesame", before != Model::Unlocked);
            }
            ASSERT_EQ(lockState(), before);
            mnodeman.Clear();  // a running one is left alone
            expectBox("Are you sure", "Yes");
            // Unlocked for mixing only is not enough for a start, so the passphrase is asked for
            // then, too.
            if (before != Model::Unlocked) expectPassphraseDialog(true);
            expectDialog([&](QWidget* box) {
                const QString result = qobject_cast<QMessageBox*>(box)->text();
                EXPECT_TRUE(result.contains(all ? "started 1 masternodes" : "Successfully"))
                    << result.toStdString();
                // Checked while the result is still on screen: a single start has restored the
                // earlier state, and a start of all has locked the wallet, even if it was unlocked
                // before.
                EXPECT_EQ(lockState(), all ? Model::Locked : before);
                box->close();
            });
            press(all ? "startAllButton" : "startButton");
        }
    }
}

TEST_F(Masternodes, StartsTheMissingOnlyOnceTheListIsKnown)
{
    // Without finishSync() the list is not known yet. No second box is announced, so if one came
    // after this the test would fail.
    start();
    open("tableWidgetMyMasternodes");
    expectBox("once the masternode list is synchronized", "Yes");
    press("startMissingButton");
}

TEST_F(Masternodes, ListsFiltersAndSortsAll)
{
    // In this POSIX notation the sign is reversed: local time is two hours ahead of UTC. The
    // start, 08:00 UTC, is therefore expected as 10:00.
    qputenv("TZ", "UTC-2");
    const int64_t begin = 1800000000;
    start({"-mocktime=" + std::to_string(begin)});
    constexpr int64_t DAY = 24 * 3600;
    mnodeman.Add(strangeMasternode("240.0.0.1:19994", 10 * DAY));
    // The second argument is the active time in seconds: 9 days and 61 seconds read "9d
    // 00h:01m:01s".
    mnodeman.Add(strangeMasternode("[2001:db8::7]:19994", 9 * DAY + 61));
    CMasternode expired = strangeMasternode("240.0.0.3:19994", 3600);
    expired.nState = CMasternode::MASTERNODE_NEW_START_REQUIRED;
    mnodeman.Add(expired);

    open("tableWidgetMasternodes");
    // The entries are there already, but the page waits for the clock, which stands still until it
    // is moved on by 15 seconds.
    EXPECT_EQ(text("countLabel"), "0");
    screenshot("masternodes-all-empty", page);
    SetMockTime(begin + 15);
    ASSERT_TRUE(comesToRead("countLabel", "3"));
    EXPECT_EQ(column(0), "240.0.0.1:19994|240.0.0.3:19994|[2001:db8::7]:19994");
    EXPECT_EQ(table->item(0, 4)->text(), "2027-01-15 10:00");
    table->sortByColumn(3, Qt::AscendingOrder);
    // Sorted by duration; as text, "10d" would come before "9d".
    EXPECT_EQ(column(3), "01h:00m:00s|9d 00h:01m:01s|10d 00h:00m:00s");
    screenshot("masternodes-all", page);

    const QString protocol = QString::number(PROTOCOL_VERSION);
    // A filter is matched with its case against the row's cells in their order, so the reversed
    // words and the small letters find nothing. The expired one is not ENABLED, which leaves 2 of
    // 3.
    const std::pair<QString, QString> filters[] = {
        {protocol + " ENABLED", "2"}, {"ENABLED " + protocol, "0"}, {"enabled", "0"}, {"", "3"}};
    for (const auto& [filter, count] : filters) {
        type(find("filterLineEdit"), filter);
        // Until the filter is applied the label gives the whole list's 3, even after a filter that
        // left 2 or none.
        EXPECT_EQ(text("countLabel"), "Please wait... 3");
        SetMockTime(GetTime() + 3);
        EXPECT_TRUE(comesToRead("countLabel", count));
    }
    // The chosen order must outlast the refilling of the table by the filters.
    EXPECT_EQ(column(3), "01h:00m:00s|9d 00h:01m:01s|10d 00h:00m:00s");
}
}  // namespace
