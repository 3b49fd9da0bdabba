// The main window: pages, menus, states, and the wallet's dialogs.
#include "gui/fixture.h"
#include "qt/console/rpcconsole.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/payments/sendcoinsrecipient.h"
#include "qt/platform/desktop.h"
#include "qt/util/guiutil.h"
#include "qt/window/quenarygui.h"
#include "qt/window/titlebar.h"
#include "qt/window/walletview.h"
#include "unit/qt/letters.h"
#include "unit/qt/nothreads.h"
#include "util/ui_interface.h"

#include <QApplication>
#include <QComboBox>
#include <QDropEvent>
#include <QFile>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QMimeData>
#include <QNetworkAccessManager>
#include <QPointer>
#include <QProcess>
#include <QPushButton>
#include <QScreen>
#include <QSignalSpy>
#include <QSystemTrayIcon>
#include <QTest>
#include <QWindow>

// As a desktop reads the command of its entry.
static QStringList readCommand(const QString& entryFile)
{
    QFile entry(entryFile);
    EXPECT_TRUE(entry.open(QFile::ReadOnly));
    QString command = QString::fromUtf8(entry.readAll()).section("\nExec=", 1).section('\n', 0, 0);
    command.replace("\\\\", "\\").replace("%%", "%");
    QProcess shell;
    shell.start("sh", {"-c", "printf '%s\\n' " + command});
    EXPECT_TRUE(shell.waitForFinished());
    return QString::fromUtf8(shell.readAllStandardOutput()).split('\n', Qt::SkipEmptyParts);
}

class MainWindow : public GuiTest
{
protected:
    QString title() const { return find<QLabel>("centralTitle")->text(); }

    QString entries(const QString& button) const
    {
        QStringList texts;
        for (const QAction* action : find<QPushButton>(button)->menu()->actions()) {
            if (action->isVisible()) texts << action->iconText();
        }
        return texts.join('|');
    }

    // Where a desktop's bar takes some of the height.
    void expectToFitSmallScreens()
    {
        constexpr QSize SMALL(1024, 560);
        window()->resize(SMALL);
        EXPECT_EQ(window()->size(), SMALL);
        for (const QWidget* page : window()->findChild<WalletView*>()->findChildren<QWidget*>(
                 QString(), Qt::FindDirectChildrenOnly)) {
            if (page->isWindow()) continue;
            const QSize least = page->minimumSizeHint().expandedTo(page->minimumSize());
            EXPECT_LE(least.width(), 860) << page->metaObject()->className();
            EXPECT_LE(least.height(), 400) << page->metaObject()->className();
        }
    }

    void expectSaveAs(const QString& file)
    {
        expectDialog([=, this](QWidget* dialog) {
            find<QLineEdit>("fileNameEdit", dialog)->setText(file);
            static_cast<QDialog*>(dialog)->accept();
        });
    }
};

TEST_F(MainWindow, ShowsEveryPageUnderItsTitle)
{
    settings["fShowMasternodesTab"] = true;
    startWithCoins({"-windowtitle=Savings"});
    EXPECT_EQ(window()->windowTitle(), "Kova Core - Wallet - Savings [regtest]");
    ASSERT_TRUE(QTest::qWaitForWindowActive(window()));

    const char* titles[] = {"Overview",     "Send",   "Receive", "Transactions", "Locked",
                            "Applications", "Assets", "Candy",   "Masternodes"};
    for (int i = 0; i < 9; ++i) {
        QTest::keyClick(window(), Qt::Key(Qt::Key_1 + i), Qt::ControlModifier);
        EXPECT_EQ(title(), titles[i]);
        EXPECT_FALSE(qobject_cast<QComboBox*>(QApplication::focusWidget()))
            << "the arrow keys would change it on " << titles[i];
        screenshot("page-" + title());
    }
    expectToFitSmallScreens();
    for (const WalletView::Page& page : WalletView::pages()) {
        QTest::keyClick(window(), page.key, Qt::ControlModifier);
        EXPECT_EQ(title(), QString(page.text).remove('&').trimmed()) << "or another has its key";
        EXPECT_FALSE(GUIUtil::themeIcon(page.icon).pixmap(16).isNull()) << page.icon;
        screenshot("small-" + title());
    }
    trigger("receiveMenu");  // of the tray
    EXPECT_EQ(title(), "Receive");
    EXPECT_TRUE(gotoPage("send")->inherits("SendCoinsDialog"));
    for (const char* field : {"payTo", "payTo_is", "lineEditCoinControlChange"}) {
        EXPECT_TRUE(HasEquallyWideLetters(find(field)->font())) << field;
    }
}

TEST_F(MainWindow, SpeaksChineseOnASmallScreen)
{
    settings["fShowMasternodesTab"] = true;
    start({"-lang=zh_TW"});
    EXPECT_EQ(find<QAction>("overviewAction")->iconText().trimmed(), "總覽");
    expectToFitSmallScreens();
}

TEST_F(MainWindow, EncryptsTheWalletWhenTheSystemGivesNoThread)
{
    start();
    const QNetworkAccessManager network;  // for which the toolkit waits until its thread runs
    const NoThreads none;
    expectDialog([&](QWidget* dialog) {
        for (const char* field : {"passEdit2", "passEdit3"}) type(find(field, dialog), "sesame");
        QTest::keyClick(dialog, Qt::Key_Return);
    });
    expectBox("Are you sure", "Yes");
    std::function<void(QWidget*)> finish = [&](QWidget* dialog) {
        if (const QPointer<QWidget> box = dialog; box->objectName() == "encryptingBox") {
            expectDialog(finish);
            EXPECT_TRUE(waitUntil([&] { return !box || !box->isVisible(); }));
            return;
        }
        EXPECT_EQ(dialog->windowTitle(), "Wallet encrypted");
        QTest::keyClick(dialog, Qt::Key_Return);
    };
    expectDialog(finish);
    trigger("encryptWallet");
    EXPECT_TRUE(waitForDialogs());
    EXPECT_EQ(walletModel()->getEncryptionStatus(), WalletModel::Locked);
}

TEST_F(MainWindow, OpensItsDialogs)
{
    start();
    EXPECT_EQ(entries("SettingsButton"), "Encrypt Wallet|Change Passphrase||Options");
    for (const char* action : {"about", "mixwellHelp", "options", "encryptWallet"}) {
        expectDialog([&](QWidget* dialog) {
            screenshot(QString("dialog-") + action, dialog);
            dialog->close();
        });
        trigger(action);
    }
    EXPECT_FALSE(find<QAction>("encryptWalletAction")->isChecked());

    const std::pair<const char*, const char*> windows[] = {
        {"helpMessage", "HelpMessageDialog"},
        {"signMessage", "SignVerifyMessageDialog"},
        {"sendingAddresses", "AddressBookPage"},
        {"peers", "RPCConsole"}};
    for (const auto& [action, type] : windows) {
        trigger(action);
        ASSERT_TRUE(waitUntil([&, type = type] {
            return qApp->activeWindow() && qApp->activeWindow()->inherits(type);
        })) << action;
        screenshot(QString("dialog-") + action, qApp->activeWindow());
    }
}

TEST_F(MainWindow, BacksUpTheWalletOrSaysWhyNot)
{
    start();
    expectSaveAs(path("copy"));
    expectBox("The wallet data was successfully saved to " + path("copy.dat") +
                  ".\n\nTo restore it, end Kova Core, move " + path("data/regtest/wallet.dat") +
                  " to another folder",
              "OK");
    trigger("backupWallet");
    EXPECT_GT(QFileInfo(path("copy.dat")).size(), 0);

    // Its keys cannot be read, so they may be another wallet's.
    ASSERT_TRUE(QFile::resize(path("copy.dat"), 4096));
    expectSaveAs(path("copy"));
    expectBox("already exists", "Yes");
    expectDialog([this](QWidget* box) {
        screenshot("backup-refused", box);
        EXPECT_TRUE(qobject_cast<QMessageBox*>(box)->text().contains("keys that this one lacks"));
        box->close();
    });
    trigger("backupWallet");
    EXPECT_EQ(QFileInfo(path("copy.dat")).size(), 4096);

    expectSaveAs("/proc/copy.dat");
    expectBox("There was an error trying to save the wallet data to /proc/copy.dat.", "OK");
    trigger("backupWallet");
}

TEST_F(MainWindow, TakesDropsAndPaymentRequests)
{
    startWithCoins();
    SendCoinsRecipient recipient;
    recipient.address = QString::fromStdString(newAddress());
    EXPECT_TRUE(window()->handlePaymentRequest(recipient));
    EXPECT_EQ(title(), "Send");
    EXPECT_TRUE(find<QAction>("sendAction")->isChecked());

    const QSignalSpy received(window(), &QuenaryGUI::receivedURI);
    const QString uri = "kova:" + recipient.address;
    QMimeData data;
    data.setUrls({QUrl(uri + "?amount=1"), QUrl(uri + "?amount=2")});
    QDragEnterEvent enter({}, Qt::CopyAction, &data, Qt::LeftButton, {});
    QDropEvent drop({}, Qt::CopyAction, &data, Qt::LeftButton, {});
    qApp->sendEvent(window(), &enter);
    qApp->sendEvent(window(), &drop);
    ASSERT_EQ(received.size(), 2);
    EXPECT_EQ(received[1][0].toString(), uri + "?amount=2");
}

TEST_F(MainWindow, MaximisesAndRestores)
{
    start();
    window()->move(20, 30);
    const QRect before = window()->geometry();
    click(find("MaxButton"));
    EXPECT_TRUE(window()->isMaximized());
    EXPECT_TRUE(waitUntil(
        [&] { return window()->pos() == qApp->primaryScreen()->availableGeometry().topLeft(); }));
    click(find("RestoreButton"));
    EXPECT_TRUE(waitUntil([&] { return window()->geometry() == before; }));
}

TEST_F(MainWindow, FollowsTheDesktopThatMaximisesIt)
{
    start();
    window()->windowHandle()->setWindowStates(Qt::WindowMaximized);
    ASSERT_TRUE(waitUntil([&] { return find("RestoreButton")->isVisible(); }));
    window()->hide();
    window()->setWindowState(Qt::WindowNoState);  // as some desktops do then
    window()->showNormalIfMinimized();
    EXPECT_TRUE(window()->isMaximized());
    EXPECT_TRUE(find("RestoreButton")->isVisible());
}

TEST_F(MainWindow, ClosingOnlyMinimisesWhenTheUserWantsThat)
{
    settings["fMinimizeOnClose"] = true;
    start();
    click(find("CloseButton"));
    EXPECT_TRUE(window()->isMinimized());
    trigger("toggleHide");
    EXPECT_FALSE(window()->isMinimized());
    click(find("CloseButton"));
    Q_EMIT window()->findChild<QSystemTrayIcon*>()->activated(QSystemTrayIcon::Trigger);
    EXPECT_FALSE(window()->isMinimized()) << "a click on the icon brings it back";
    EXPECT_FALSE(quitRequested());

    OptionsModel* options = walletModel()->getOptionsModel();
    options->setData(options->index(OptionsModel::MinimizeOnClose), false);
    window()->close();
    EXPECT_TRUE(quitRequested());
}

TEST_F(MainWindow, LogoutEndsItAlsoWhenClosingOnlyMinimises)
{
    settings["fMinimizeOnClose"] = true;
    start();
    QEvent logout(QEvent::Quit);
    QApplication::sendEvent(qApp, &logout);
    EXPECT_TRUE(quitRequested());
}

TEST_F(MainWindow, StartsMinimisedWithoutASplash)
{
    ASSERT_FALSE(launch({"-min"}));
    for (const QWidget* widget : qApp->topLevelWidgets()) EXPECT_FALSE(widget->isVisible());
    ASSERT_TRUE(waitUntil([&] { return window()->isVisible(); }));
    EXPECT_TRUE(window()->isMinimized());
    EXPECT_TRUE(find<QAction>("optionsAction")->isEnabled());
}

TEST_F(MainWindow, IsNotShownBeforeItsHistoryIsRead)
{
    std::optional<bool> shown;
    const boost::signals2::scoped_connection reading =
        uiInterface.InitMessage.connect([&](const std::string& message) {
            if (!message.starts_with("Analyzing transactions")) return;
            Q_EMIT window()->findChild<QSystemTrayIcon*>()->activated(QSystemTrayIcon::Trigger);
            shown = window()->isVisible();
        });
    start();
    EXPECT_EQ(shown, false);
    EXPECT_TRUE(window()->isVisible());
}

TEST_F(MainWindow, FollowsTheOptionsOfTheWindows)
{
    ASSERT_FALSE(launch({"-splash=0", "-uiplatform=windows", "-maxdisplaytxcount=5", "-lang=de"}));
    for (const QWidget* widget : qApp->topLevelWidgets()) EXPECT_FALSE(widget->isVisible());
    ASSERT_TRUE(waitUntil([&] { return window()->isVisible(); }));
    EXPECT_FALSE(find<QPushButton>("sendButton")->icon().isNull());
    EXPECT_EQ(find<QLabel>("transactionMaxDisplayLabel")->text(),
              "Only the newest 5 records are shown");
    EXPECT_EQ(QApplication::translate("QPlatformTheme", "Cancel"), "Abbrechen");
}

TEST_F(MainWindow, ChangesTheUnit)
{
    start();
    auto* control = find<QLabel>("unitControl");
    click(control);
    auto* menu = qobject_cast<QMenu*>(qApp->activePopupWidget());
    ASSERT_TRUE(menu);
    QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(menu->actions()[1]).center());
    EXPECT_EQ(walletModel()->getOptionsModel()->getDisplayUnit(), 1);
    EXPECT_EQ(control->text(), menu->actions()[1]->text());
}

TEST_F(MainWindow, ShowsTheConsoleWhenTheWalletIsDisabled)
{
    start({"-disablewallet"});
    EXPECT_EQ(window()->windowTitle(), "Kova Core - Node [regtest]");
    EXPECT_EQ(entries("FileButton"), "Exit");
    EXPECT_EQ(entries("SettingsButton"), "Options");
    EXPECT_FALSE(find("ToolsButton")->isVisible());
    EXPECT_FALSE(find("unitControl")->isVisible());
    expectBox("The wallet is disabled, so the payment link cannot be used.");
    EXPECT_FALSE(window()->handlePaymentRequest({}));
    EXPECT_TRUE(waitForDialogs());

    const auto* console = window()->findChild<RPCConsole*>();
    ASSERT_TRUE(console && console->isVisible());
    EXPECT_GT(console->mapTo(window(), {}).y(),
              window()->findChild<TitleBar*>()->geometry().bottom());
    screenshot("disablewallet");
}

TEST_F(MainWindow, TheLoginItemOpensTheSameWallet)
{
    const QString folder = path("my $data \"100%\" `\\");
    ASSERT_TRUE(QDir().mkdir(folder));
    start({"-datadir=" + folder.toStdString(), "-wallet=second.dat"});
    EXPECT_TRUE(GUIUtil::SetStartOnSystemStartup(true));
    const QStringList command = readCommand(path("autostart/kova.desktop"));
    EXPECT_EQ(command.mid(1).join('|'),
              "-regtest|-datadir=" + path("data") + "|-datadir=" + folder + "|-wallet=second.dat");
    EXPECT_TRUE(GUIUtil::GetStartOnSystemStartup());
}
