// The window beside a node that is behind, catches up, and is busy.
#include "gui/busychain.h"
#include "gui/fixture.h"
#include "qt/models/walletmodel.h"
#include "qt/util/networkstyle.h"
#include "qt/window/modaloverlay.h"
#include "qt/window/quenarygui.h"
#include "qt/window/walletview.h"
#include "support/ports.h"
#include "util/time.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QLabel>
#include <QProcess>
#include <QProgressBar>
#include <QTest>

#include <cmath>
#include <iostream>

using Sync = GuiTest;

TEST_F(Sync, GoesThroughItsPhasesWithAPeer)
{
    heights.maintenanceSleep = 100;  // a busy window sees each stage, too
    const std::string address = "127.0.0.1:" + std::to_string(FreePort());
    start({"-listen=1", "-bind=" + address});

    auto* overlay = find<ModalOverlay>("ModalOverlay");
    const auto* label = find<QLabel>("syncProgressLabel");
    auto* bar = find<QProgressBar>("syncProgressBar");
    ASSERT_TRUE(waitUntil([&] { return overlay->isVisible() && overlay->y() == 0; }));
    EXPECT_EQ(label->text(), "Connecting to peers...");
    EXPECT_TRUE(bar->text().endsWith(" behind"));
    screenshot("overlay");
    const QString behind = bar->text();
    SetMockTime(GetTime() + 1000 * 24 * 3600);
    EXPECT_TRUE(waitUntil([&] { return bar->text() != behind; })) << "while no block comes";
    EXPECT_TRUE(bar->text().endsWith(" behind"));
    EXPECT_EQ(find<QLabel>("progressIncreasePerH")->text(), "calculating...");
    SetMockTime(0);
    click(find("closeButton", overlay));
    EXPECT_FALSE(overlay->isLayerVisible());
    click(bar);
    EXPECT_TRUE(overlay->isLayerVisible());

    QStringList formats;
    QObject::connect(bar, &QProgressBar::valueChanged, overlay, [&] { formats << bar->format(); });
    QDir().mkdir(path("peer"));
    qputenv("KOVA_TEST_MINED", "1");
    QProcess peer;
    peer.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    peer.start(qApp->applicationDirPath() + "/../../bin/kovad-lowheights",
               {"-regtest", "-datadir=" + path("peer"), "-server=0", "-keypool=5", "-gen",
                "-connect=" + QString::fromStdString(address)});

    EXPECT_TRUE(waitUntil([&] { return !overlay->isVisible() && !bar->isVisible(); }));
    bar->disconnect(overlay);
    EXPECT_TRUE(formats.contains("Synchronizing additional data: %p%"));
    EXPECT_FALSE(label->isVisible());
    EXPECT_EQ(find("connectionsIndicator")->toolTip(), "1 active connection to the Kova network");
    EXPECT_TRUE(find<QLabel>("syncIndicator")->pixmap(Qt::ReturnByValue).toImage() ==
                QIcon(":/icons/light/synced").pixmap(16).toImage());
    peer.kill();
    peer.waitForFinished();
}

TEST_F(Sync, ShowsAStageThatWasReachedBeforeItListened)
{
    start();
    finishSync();
    QuenaryGUI late(NetworkStyle::instantiate("regtest").get());
    late.setClientModel(clientModel());
    EXPECT_TRUE(find("syncProgressBar", &late)->isHidden());
    EXPECT_EQ(find<QLabel>("syncProgressLabel", &late)->text(), "Synchronization finished");
    late.setClientModel(nullptr);
}

TEST_F(Sync, SaysWhenNothingWasHeardForLong)
{
    start();
    const auto* tick = find("syncIndicator");
    finishSync();
    const auto says = [&](const char* text) {
        return waitUntil([&] { return tick->toolTip().contains(text); });
    };
    SetMockTime(GetTime() + 3600);
    EXPECT_TRUE(says("There is no connection.")) << "before the network has begun";
    mine();
    EXPECT_TRUE(says("There is no connection."));
    SetMockTime(GetTime() + 25 * 60);
    EXPECT_TRUE(says("Last received block was generated 25 minutes ago."));
    screenshot("silence");
    mine();
    EXPECT_TRUE(says("There is no connection."));
}

TEST_F(Sync, NoPageWaitsForTheChainByItself)
{
    settings["fShowMasternodesTab"] = true;
    startWithCoins();
    qint64 longestRound = 0;
    for (const WalletView::Page& page : WalletView::pages()) {
        gotoPage(page.name);
        BusyChain busy;
        // Long enough for every timer of a second.
        for (QDeadlineTimer time(1200); !time.hasExpired();) {
            QElapsedTimer round;
            round.start();
            window()->update();
            QTest::qWait(10);
            longestRound = std::max(longestRound, round.elapsed());
        }
        EXPECT_TRUE(busy.releaseInTime()) << page.name;
    }
    std::cout << "The longest round of events took " << longestRound << " ms\n";
}

TEST_F(Sync, BalancesAreThoseOfTheWallet)
{
    startWithCoins();
    const auto agree = [&] {
        const UniValue info = rpc("getwalletinfo");
        const WalletBalances& shown = walletModel()->getBalances();
        const auto same = [&](const char* key, CAmount amount) {
            return std::llround(info[key].get_real() * COIN) == amount;
        };
        return same("balance", shown.balance) && same("immature_balance", shown.immature) &&
               same("unconfirmed_balance", shown.unconfirmed);
    };
    const auto locked = [&] { return walletModel()->getBalances().locked; };
    const std::string stranger = rpc("decodescript", {"51"})["p2sh"].get_str();

    rpc("sendtoaddress", {stranger, "5"});
    EXPECT_TRUE(waitUntil(agree)) << "after a payment";
    rpc("sendwithlock", {newAddress(), "7", "1"});
    mine();
    EXPECT_TRUE(waitUntil([&] { return locked() == 7 * COIN && agree(); }))
        << "after a reward matured";
    rpc("invalidateblock", {rpc("getblockhash", {"125"}).get_str()});
    EXPECT_TRUE(waitUntil(agree)) << "after a reorganisation";
}
