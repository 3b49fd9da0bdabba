// What the node tells the user, and how the program starts and ends around it.
#include "chain/chain.h"
#include "gui/fixture.h"
#include "keys/address.h"
#include "qt/app/splashscreen.h"
#include "qt/dialogs/shutdownwindow.h"
#include "qt/window/quenarygui.h"
#include "qt/window/walletview.h"
#include "util/args.h"
#include "util/shutdown.h"
#include "util/ui_interface.h"
#include "validation/disk/flush.h"

#include <QAbstractButton>
#include <QApplication>
#include <QLabel>
#include <QMessageBox>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QSignalSpy>

#include <csignal>
#include <future>
#include <mutex>

namespace
{
using Hub = CClientUIInterface;

template <typename T>
bool IsReady(const std::future<T>& result)
{
    return result.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

template <typename Window>
Window* TopLevel()
{
    for (QWidget* widget : QApplication::topLevelWidgets()) {
        if (auto* found = qobject_cast<Window*>(widget)) return found;
    }
    return nullptr;
}
}  // namespace

using Messages = GuiTest;

TEST_F(Messages, AQuestionWaitsForTheUserWhileTheNodeGoesOn)
{
    start();
    const std::string text = "<b>Rebuild?" + std::string(99, '\n') + "It takes hours.";
    for (const QString button : {"Ok", "Abort"}) {
        expectDialog([&](QWidget* dialog) {
            auto* box = qobject_cast<QMessageBox*>(dialog);
            EXPECT_EQ(box->windowTitle(), "Kova Core - Error");
            EXPECT_EQ(box->text().toStdString(), text);
            EXPECT_EQ(box->textFormat(), Qt::PlainText);
            EXPECT_LE(box->height(), box->screen()->availableGeometry().height());
            EXPECT_EQ(rpc("getblockcount").get_int(), 0);
            screenshot("question", box);
            box->button(button == "Ok" ? QMessageBox::Ok : QMessageBox::Abort)->click();
        });
        auto answer = std::async(std::launch::async, [&] {
            return uiInterface.ThreadSafeQuestion(text, "not this", "",
                                                  Hub::STYLE_ERROR | Hub::BUTTON_ABORT);
        });
        ASSERT_TRUE(waitUntil([&] { return IsReady(answer); }));
        EXPECT_EQ(answer.get(), button == "Ok");
    }
}

TEST_F(Messages, ALongTextLeavesTheButtonsOnTheScreen)
{
    start();
    expectDialog([&](QWidget* dialog) {
        auto* box = qobject_cast<QMessageBox*>(dialog);
        const QRect screen = qApp->primaryScreen()->availableGeometry();
        EXPECT_LE(box->frameGeometry().height(), screen.height());
        EXPECT_LE(box->frameGeometry().width(), screen.width());
        QAbstractButton* const ok = box->button(QMessageBox::Ok);
        EXPECT_TRUE(box->rect().contains(ok->geometry()));
        auto* const bar = box->findChild<QScrollArea*>()->verticalScrollBar();
        bar->setValue(bar->maximum());
        screenshot("long-message", box);
        ok->click();
    });
    window()->message("Payment acknowledged", QString("Thank you.\n").repeated(400) + "The end.",
                      Hub::ICON_INFORMATION | Hub::STYLE_MODAL);
    EXPECT_TRUE(waitForDialogs());
}

TEST_F(Messages, AFatalErrorIsStillThereWhenTheNodeHasStopped)
{
    start();
    bool read = false;
    const std::function<void(QWidget*)> readLate = [&](QWidget* box) {
        if (window()->isVisible() || TopLevel<ShutdownWindow>()) return expectDialog(readLate);
        read = box->windowTitle() == "Kova Core - Error";
        box->close();
    };
    expectDialog(readLate);
    AbortWithFatalError("Disk space is low!", "The disk is full");
    ASSERT_TRUE(waitUntil([&] { return quitRequested(); }));
    stop();
    EXPECT_TRUE(read);
}

TEST_F(Messages, AFatalErrorKeepsNobodyWaitingAfterASignal)
{
    start();
    const std::function<void(QWidget*)> signalLate = [&](QPointer<QWidget> box) {
        if (TopLevel<ShutdownWindow>() || window()->isVisible()) return expectDialog(signalLate);
        std::raise(SIGTERM);
        EXPECT_TRUE(waitUntil([&] { return !box || !box->isVisible(); }));
    };
    expectDialog(signalLate);
    StartShutdown();
    auto answer = std::async(std::launch::async, [] {
        return uiInterface.ThreadSafeMessageBox("The disk is full", "", Hub::STYLE_ERROR);
    });
    EXPECT_FALSE(answer.get()) << "while the window cannot show it yet";
    ASSERT_TRUE(waitUntil([&] { return quitRequested(); }));
    stop();
}

TEST_F(Messages, AWarningStandsOnEveryPageUntilItsCauseIsGone)
{
    start({"-testsafemode"});
    const auto reads = [this](const QString& notice) {
        return waitUntil([&] { return find<QLabel>("noticeLabel")->text() == notice; });
    };
    gotoPage("send");
    EXPECT_TRUE(reads("testsafemode enabled"));
    screenshot("warning");
    SetArg("-testsafemode", "0");
    EXPECT_TRUE(reads("Back up your wallet regularly"));
}

TEST_F(Messages, ANoticeAccountsForEveryRecipient)
{
    startWithCoins();
    QList<std::pair<CAmount, QString>> notices;
    QString kind;
    const auto listening =
        QObject::connect(window()->findChild<WalletView*>(), &WalletView::incomingTransaction,
                         [&](QString, int, CAmount amount, QString type, QString addresses) {
                             // Rewards may still be on their way into the history.
                             if (amount >= 0) return;
                             notices.append({amount, addresses});
                             kind = type;
                         });
    const auto payee = [](unsigned char id) {
        const uint160 key(std::vector<unsigned char>(20, id));
        return "\"" + CQuenaryAddress(CKeyID(key)).ToString() + "\":";
    };
    rpc("sendmany", {"", "{" + payee(1) + "1," + payee(2) + "900}"});
    ASSERT_TRUE(waitUntil([&] { return !notices.empty(); }));
    EXPECT_EQ(notices.size(), 1);
    EXPECT_LE(notices[0].first, -901 * COIN);
    EXPECT_EQ(notices[0].second.count(", "), 1);
    EXPECT_EQ(kind, "To be sent to");

    const uint160 key(std::vector<unsigned char>(20, 3));
    rpc("sendwithlock", {CQuenaryAddress(CKeyID(key)).ToString(), "1", "60"});
    EXPECT_TRUE(waitUntil([&] { return notices.size() == 2; }));
    EXPECT_TRUE(kind.startsWith("To be sent to [locked 60 month")) << kind.toStdString();
    QObject::disconnect(listening);
}

TEST_F(Messages, AnAssetIsAnnouncedInItsOwnUnit)
{
    startWithCoins();
    QStringList notices;
    auto* view = window()->findChild<WalletView*>();
    const auto listening = QObject::connect(
        view, &WalletView::incomingTransaction,
        [&](QString, int decimals, CAmount amount, QString, QString, QString, bool isCoin,
            QString unit, QString name) {
            if (!isCoin)
                notices << QString("%1 %2 %3 %4").arg(name, unit).arg(decimals).arg(amount);
        });
    const std::string id = rpc("issueasset", {"LEAF", "Leaf", "Grows", "piece", "10000", "5000",
                                              "4", "true", "true", "1000", "1", "first"})["assetId"]
                               .get_str();
    mine();
    EXPECT_TRUE(waitUntil([&] { return !notices.isEmpty(); }));
    // What is left of the first issue when the candy is put aside.
    EXPECT_EQ(notices.value(0),
              "asset “Leaf” " + QString(id.c_str()).left(16) + " “piece” 4 40000000");
    QObject::disconnect(listening);
}

TEST_F(Messages, ARestartIsRequestedOnce)
{
    start();
    const QSignalSpy requests(window(), &QuenaryGUI::requestedRestart);
    window()->handleRestart({"-rescan"});
    window()->handleRestart({"-reindex"});
    EXPECT_EQ(requests.size(), 1);
    EXPECT_TRUE(quitRequested());
}

TEST_F(Messages, ClosingTheSplashEndsAStartThatIsUnderWay)
{
    // The start cannot pass this lock.
    std::optional<std::unique_lock<CCriticalSection>> chain(std::in_place, cs_main);
    ASSERT_FALSE(launch());
    ASSERT_TRUE(waitUntil([] { return !TopLevel<SplashScreen>()->currentMessage().isEmpty(); }));
    screenshot("splash", TopLevel<SplashScreen>());
    EXPECT_FALSE(TopLevel<SplashScreen>()->close());
    EXPECT_TRUE(waitUntil([&] { return quitRequested(); }));
    chain.reset();
    stop();
    EXPECT_FALSE(clientModel());
    EXPECT_FALSE(window()->isVisible());
}
