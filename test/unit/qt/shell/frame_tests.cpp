// The parts of the main window that need no node.
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "qt/models/walletmodel.h"
#include "qt/util/guiutil.h"
#include "qt/window/mainactions.h"
#include "qt/window/mainstatusbar.h"
#include "qt/window/modaloverlay.h"
#include "qt/window/progressdisplay.h"
#include "qt/window/titlebar.h"
#include "qt/window/windowedges.h"
#include "unit/qt/helpers.h"

#include <gtest/gtest.h>

#include <QAction>
#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMouseEvent>
#include <QProgressBar>
#include <QProgressDialog>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>

#include <array>

namespace
{
std::string Text(const QWidget& parent, const char* name)
{
    return parent.findChild<QLabel*>(name)->text().toStdString();
}

void Drag(QWidget& widget, QPoint by)
{
    const auto send = [&](QEvent::Type type, QPoint global) {
        QMouseEvent event(type, QPoint(), global, Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(&widget, &event);
    };
    send(QEvent::MouseButtonPress, {});
    send(QEvent::MouseMove, by);
    send(QEvent::MouseButtonRelease, by);
    send(QEvent::MouseMove, by * 5);
}

class Frame : public testing::Test
{
protected:
    static void SetUpTestSuite() { SelectParams("main"); }
    Frame() { bar.showNetwork(1, true); }

    bool shows(const char* indicator, const QIcon& icon) const
    {
        return bar.findChild<QLabel*>(indicator)->pixmap(Qt::ReturnByValue).toImage() ==
               icon.pixmap(16).toImage();
    }

    QWidget window;
    MainStatusBar bar{true};
};
}  // namespace

TEST_F(Frame, TitleBarDragsOnlyAWindowThatIsNotMaximised)
{
    TitleBar title(&window);
    title.setButtonType(TitleBar::MinMaxClose);
    const QSignalSpy maximised(&title, &TitleBar::sigMaxButtonClicked);
    const QSignalSpy restored(&title, &TitleBar::sigRestoreButtonClicked);
    window.show();
    window.move(100, 100);

    Drag(title, {30, -20});
    EXPECT_EQ(window.pos(), QPoint(130, 80));
    Drag(title, {1, -2});
    EXPECT_EQ(window.pos(), QPoint(130, 80));
    QTest::mouseDClick(&title, Qt::LeftButton);
    title.setMaximised(true);
    Drag(title, {30, -20});
    EXPECT_EQ(window.pos(), QPoint(130, 80));
    QTest::mouseDClick(&title, Qt::LeftButton);
    title.setButtonType(TitleBar::MinClose);
    QTest::mouseDClick(&title, Qt::LeftButton);
    EXPECT_EQ(maximised.size(), 1);
    EXPECT_EQ(restored.size(), 1);
}

TEST_F(Frame, EdgesAndCornersResizeDownToTheSmallestSize)
{
    constexpr QRect PLACE(100, 100, 400, 300);
    window.setMinimumSize(350, 250);
    WindowEdges edges(&window);
    window.show();
    const struct {
        QPoint at, by;
        Qt::CursorShape pointer;
        QRect place;
    } cases[] = {
        {{0, 150}, {-20, 5}, Qt::SizeHorCursor, PLACE.adjusted(-20, 0, 0, 0)},
        {{399, 150}, {-90, 5}, Qt::SizeHorCursor, PLACE.adjusted(0, 0, -50, 0)},
        {{200, 0}, {5, 90}, Qt::SizeVerCursor, PLACE.adjusted(0, 50, 0, 0)},
        {{200, 299}, {5, 20}, Qt::SizeVerCursor, PLACE.adjusted(0, 0, 0, 20)},
        {{0, 0}, {90, -20}, Qt::SizeFDiagCursor, PLACE.adjusted(50, -20, 0, 0)},
        {{399, 0}, {20, 20}, Qt::SizeBDiagCursor, PLACE.adjusted(0, 20, 20, 0)},
        {{0, 299}, {20, 20}, Qt::SizeBDiagCursor, PLACE.adjusted(20, 0, 0, 20)},
        {{399, 299}, {20, -90}, Qt::SizeFDiagCursor, PLACE.adjusted(0, 0, 20, -50)},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        window.setGeometry(PLACE);
        QWidget* const edge = window.childAt(c.at);
        ASSERT_TRUE(edge);
        EXPECT_EQ(edge->cursor().shape(), c.pointer);
        Drag(*edge, c.by);
        EXPECT_EQ(window.geometry(), c.place);
    }
    edges.setEnabled(false);
    EXPECT_FALSE(window.childAt(0, 0));
}

TEST_F(Frame, MenusFollowPointerAndArrowKeys)
{
    TitleBar title(&window);
    QMenu file, settings, help;
    for (QMenu* menu : {&file, &settings, &help}) menu->addAction("Entry");
    title.createFileMenu(&file);
    title.createSettingsMenu(&settings);
    title.createHelpMenu(&help);
    window.resize(500, 200);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));

    const auto* button = title.findChild<QPushButton*>("SettingsButton");
    const auto point = [&](QEvent::Type type) {
        const QPoint global = button->mapToGlobal(button->rect().center());
        QWidget* const menu = QApplication::activePopupWidget();
        QMouseEvent event(type, menu->mapFromGlobal(global), global, Qt::LeftButton, {}, {});
        QApplication::sendEvent(menu, &event);
    };
    const auto press = [](Qt::Key key) { QTest::keyClick(QApplication::activePopupWidget(), key); };
    const std::pair<QMenu*, std::function<void()>> steps[] = {
        {&file, [&] { point(QEvent::MouseMove); }},
        {&settings, [&] { point(QEvent::MouseButtonPress); }},
        {&settings, [&] { press(Qt::Key_Right); }},
        {&help, [&] { press(Qt::Key_Right); }},
        {&file, [&] { press(Qt::Key_Left); }},
        {&help, [&] { press(Qt::Key_Escape); }},
    };
    // An open menu has an event loop of its own.
    const auto* step = std::begin(steps);
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        if (step != std::end(steps) && QApplication::activePopupWidget() == step->first) {
            (step++)->second();
        }
    });
    timer.start(10);
    QTest::keyClick(&window, Qt::Key_F10);
    EXPECT_TRUE(Eventually([&] { return step == std::end(steps) && help.isHidden(); }))
        << "stuck at step " << step - steps;
}

TEST(SyncEstimate, TakesTheSpeedOfTheLastMinutes)
{
    SyncEstimate estimate;
    EXPECT_FALSE(estimate.add(0, 0));
    EXPECT_FALSE(estimate.add(0, 0.25)) << "no time has passed";
    EXPECT_FALSE(estimate.add(50'000, 0)) << "no progress since the start";
    auto rate = estimate.add(100'000, 0.5);
    EXPECT_DOUBLE_EQ(rate->progressPerHour, 18);
    EXPECT_EQ(rate->secondsLeft, 100);

    rate = estimate.add(700'000, 0.75);
    EXPECT_DOUBLE_EQ(rate->progressPerHour, 1.5);
    EXPECT_EQ(rate->secondsLeft, 600);

    rate = estimate.add(1'600'000, 0.5);
    EXPECT_DOUBLE_EQ(rate->progressPerHour, 1);
    EXPECT_FALSE(rate->secondsLeft);
}

TEST_F(Frame, OverlayCountsBlocksOnlyBehindARecentHeader)
{
    ModalOverlay overlay(&window);
    const QDateTime now = QDateTime::currentDateTime();
    overlay.tipUpdate(10, now, 0.12345);
    EXPECT_EQ(Text(overlay, "percentageProgress"), "12.35%");
    EXPECT_EQ(Text(overlay, "numberOfBlocksLeft"), "Unknown...");
    EXPECT_EQ(Text(overlay, "progressIncreasePerH"), "calculating...");

    overlay.setKnownBestHeight(50, now.addSecs(-24 * 150));
    overlay.tipUpdate(11, now, 0.2);
    EXPECT_EQ(Text(overlay, "numberOfBlocksLeft"), "Unknown. Syncing Headers (50)...");
    EXPECT_EQ(Text(overlay, "expectedTimeLeft"), "Unknown...");

    overlay.setKnownBestHeight(80, now);
    overlay.setKnownBestHeight(70, now);
    overlay.tipUpdate(12, now, 0.3);
    EXPECT_EQ(Text(overlay, "numberOfBlocksLeft"), "68");
}

TEST_F(Frame, OverlayStaysAwayOnceItIsNotWanted)
{
    QLineEdit covered(&window);
    ModalOverlay overlay(&window);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    overlay.showHide();
    EXPECT_TRUE(QTest::qWaitFor([&] { return overlay.geometry() == window.rect(); }, 60'000));
    overlay.findChild<QPushButton*>("closeButton")->click();
    overlay.showHide();
    EXPECT_TRUE(QTest::qWaitFor([&] { return overlay.isHidden(); }, 60'000));

    overlay.toggleVisibility();
    EXPECT_TRUE(overlay.isLayerVisible());
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Escape}) {
        QTest::keyClick(window.focusWidget(), key);
        EXPECT_FALSE(overlay.isLayerVisible());
        EXPECT_TRUE(covered.hasFocus());
        overlay.toggleVisibility();
        QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
        EXPECT_FALSE(covered.hasFocus());
    }
    overlay.toggleVisibility();
    overlay.hideForever();
    overlay.toggleVisibility();
    EXPECT_FALSE(overlay.isLayerVisible());
}

TEST_F(Frame, StatusBarShowsTheConnections)
{
    for (const auto& [count, bars] :
         {std::pair{0, 0}, {1, 1}, {3, 1}, {4, 2}, {7, 3}, {9, 3}, {10, 4}, {125, 4}}) {
        bar.showNetwork(count, true);
        EXPECT_TRUE(
            shows("connectionsIndicator", GUIUtil::themeIcon(QString("connect_%1").arg(bars))))
            << count;
    }
    bar.showNetwork(8, false);
    EXPECT_TRUE(shows("connectionsIndicator", GUIUtil::themeIcon("network_disabled")));
}

TEST_F(Frame, AWarningTakesThePlaceOfTheTick)
{
    const auto* notice = bar.findChild<QLabel*>("noticeLabel");
    bar.resize(900, 30);
    bar.show();
    bar.showAdditionalData("Done", 1, true);
    EXPECT_TRUE(shows("syncIndicator", GUIUtil::themeIcon("synced")));
    bar.showWarning("The network <b>disagrees");
    EXPECT_TRUE(shows("syncIndicator", QIcon(":/icons/warning")));
    EXPECT_EQ(notice->text(), "The network <b>disagrees");

    const int width = bar.minimumSizeHint().width();
    bar.showWarning(QString("Longer than the bar. ").repeated(50));
    EXPECT_EQ(notice->text().count("Longer"), 50);
    EXPECT_EQ(bar.minimumSizeHint().width(), width);

    bar.showWarning({});
    EXPECT_TRUE(shows("syncIndicator", GUIUtil::themeIcon("synced")));
    EXPECT_EQ(notice->text(), "Back up your wallet regularly");
}

TEST_F(Frame, NoTickStandsWithoutAConnectionOrBlocks)
{
    const auto* sync = bar.findChild<QLabel*>("syncIndicator");
    bar.showNetwork(0, true);
    bar.showAdditionalData("Done", 1, true);
    EXPECT_TRUE(shows("syncIndicator", QIcon(":/icons/warning")));
    EXPECT_EQ(sync->toolTip(), "<nobr>Done<br>There is no connection.<br></nobr>");
    bar.showNetwork(1, true);
    EXPECT_TRUE(shows("syncIndicator", GUIUtil::themeIcon("synced")));
    bar.showSilence(3600);
    bar.showAdditionalData("Done", 1, true);
    EXPECT_TRUE(shows("syncIndicator", QIcon(":/icons/warning")));
    EXPECT_EQ(sync->toolTip(),
              "<nobr>Done<br>Last received block was generated 60 minute(s) ago.<br>"
              "Transactions after this will not yet be visible.<br></nobr>");

    bar.showSilence(0);
    EXPECT_TRUE(shows("syncIndicator", GUIUtil::themeIcon("synced")));
    EXPECT_EQ(sync->toolTip(), "<nobr>Done<br>Up to date.<br></nobr>");
}

TEST_F(Frame, StatusBarNamesThePhase)
{
    using enum ClientModel::BlockSource;
    const int produced = g_nStartJPOSHeight;
    const struct {
        ClientModel::BlockSource source;
        bool header;
        int bestHeader;
        qint64 bestHeaderAge;
        std::string text;  // that of the row before, where the tip changes nothing
    } rows[] = {
        {BLOCK_SOURCE_NONE, false, 75, 0, "Connecting to peers..."},
        {BLOCK_SOURCE_REINDEX, true, 75, 0, "Reindexing blocks on disk..."},
        {BLOCK_SOURCE_DISK, false, 75, 0, "Processing blocks on disk..."},
        {BLOCK_SOURCE_DISK, true, 75, 0, "Indexing blocks on disk..."},
        {BLOCK_SOURCE_NONE, true, 75, 0, "Indexing blocks on disk..."},
        {BLOCK_SOURCE_NETWORK, false, 75, 0, "Synchronizing with network..."},
        {BLOCK_SOURCE_NETWORK, true, 75, 25 * 150 - 1, "Synchronizing with network..."},
        {BLOCK_SOURCE_NETWORK, true, 75, 25 * 150, "Syncing Headers (75.0%)..."},
        {BLOCK_SOURCE_NETWORK, true, produced, produced * 30ll, "Syncing Headers (50.0%)..."},
    };
    for (const auto& row : rows) {
        bar.showTip(
            {5, 7200, 0.5, row.header, row.source, false, row.bestHeader, row.bestHeaderAge});
        EXPECT_EQ(Text(bar, "syncProgressLabel"), row.text);
    }
    EXPECT_EQ(bar.findChild<QProgressBar*>()->value(), 500'000'000);
    EXPECT_TRUE(shows("syncIndicator", QIcon(":/movies/spinner-000"))) << "one height, one frame";

    for (int i = 0; i < 36; ++i) bar.showAdditionalData("More", 1, false);
    EXPECT_TRUE(shows("syncIndicator", QIcon(":/movies/spinner-000")));
    EXPECT_EQ(bar.findChild<QProgressBar*>()->text(), "Synchronizing additional data: 100%");
    bar.showAdditionalData("Done", 1, true);
    EXPECT_FALSE(bar.showsProgress());
    EXPECT_TRUE(shows("syncIndicator", GUIUtil::themeIcon("synced")));
    EXPECT_EQ(bar.findChild<QLabel*>("syncIndicator")->toolTip(),
              "<nobr>Done<br>Up to date.<br></nobr>");
}

TEST_F(Frame, ActionsFollowTheEncryption)
{
    const MainActions actions(&window);
    // Encrypt, change the passphrase, unlock, lock.
    const std::pair<int, std::array<bool, 4>> rows[] = {
        {WalletModel::Unencrypted, {true, false, false, false}},
        {4, {true, false, false, false}},
        {WalletModel::Locked, {false, true, true, false}},
        {WalletModel::UnlockedForMixingOnly, {false, true, true, true}},
        {WalletModel::Unlocked, {false, true, false, true}},
    };
    for (const auto& [status, offered] : rows) {
        actions.followEncryptionStatus(status);
        bar.showEncryptionStatus(status);
        EXPECT_EQ(
            (std::array{actions.encryptWallet->isEnabled(), actions.changePassphrase->isEnabled(),
                        actions.unlockWallet->isVisible(), actions.lockWallet->isVisible()}),
            offered)
            << status;
        EXPECT_EQ(bar.findChild<QLabel*>("encryptionIndicator")->isHidden(), offered[0]) << status;
    }
}

TEST(ProgressDisplay, KeepsOneDialogAtMost)
{
    const auto open = [] {
        QStringList found;
        for (QWidget* widget : QApplication::topLevelWidgets()) {
            if (auto* dialog = qobject_cast<QProgressDialog*>(widget);
                dialog && dialog->isVisible()) {
                found << dialog->labelText() + QString::number(dialog->value());
            }
        }
        return found.join(',').toStdString();
    };
    ProgressDisplay display;
    const std::tuple<const char*, int, const char*> steps[] = {{"A", 50, ""},   {"A", 0, "A0"},
                                                               {"", 50, "A50"}, {"B", 0, "B0"},
                                                               {"", 100, ""},   {"", 50, ""}};
    for (const auto& [title, percent, shown] : steps) {
        display.show(title, percent);
        EXPECT_EQ(open(), shown);
    }
}
