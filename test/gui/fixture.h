// The real application on a real node of the regression-test network, used as a person would.
//
//     TEST_F(GuiTest, ShowsAPayment)
//     {
//         startWithCoins();
//         QWidget* page = gotoPage("history");
//         rpc("sendtoaddress", {newAddress(), "5"});
//         ASSERT_TRUE(waitUntil([&] { return ...; }));
//         screenshot("history");
//     }
#pragma once

#include "support/heights.h"

#include <gtest/gtest.h>
#include <univalue.h>

#include <QTemporaryDir>
#include <QVariantMap>
#include <QWidget>

#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

class ClientModel;
class QuenaryApplication;
class QuenaryGUI;
class WalletModel;

// How GoogleTest prints a text.
void PrintTo(const QString& text, std::ostream* out);

// Every test has its own process, home, settings and data directory, and ends with the program's
// ordinary shutdown. A message box that the test did not expect fails it.
class GuiTest : public testing::Test
{
protected:
    GuiTest();
    ~GuiTest() override;
    void TearDown() override;

    // --- Starting and stopping ---

    // What holds at the start: the switch heights, and the user's stored settings.
    SwitchHeights heights = MinedHeights();
    QVariantMap settings;

    // Once. Returns when the main window is shown, in its usual size, on a node without peers and
    // blocks. The options are added to those of the fixture.
    void start(const std::vector<std::string>& options = {});
    // The same, synchronised and with enough blocks for the wallet to have coins to spend.
    void startWithCoins(const std::vector<std::string>& options = {});
    // Begins the start and returns. Gives the exit code if the program refuses before the node
    // runs.
    std::optional<int> launch(const std::vector<std::string>& options = {});
    // Whether something has asked the program to quit. No dialog runs after that.
    bool quitRequested() const;
    // The end of the test calls it, too.
    void stop();

    QuenaryGUI* window() const;
    ClientModel* clientModel() const;
    WalletModel* walletModel() const;
    // The test's own folder; the data directory is "data" in it.
    QString path(const QString& name) const { return home.filePath(name); }

    // --- The node ---

    // Runs a command on another thread, while the windows go on. The words are those of a command
    // line. An error becomes a std::runtime_error.
    UniValue rpc(const std::string& method, const std::vector<std::string>& words = {});
    // When it returns, the node's signals have reached the window thread.
    void mine(int blocks = 1);
    // Steps through the stages that follow the chain.
    void finishSync();
    std::string newAddress();

    // --- The windows ---

    // Handles events until the condition holds; false when it does not within four minutes.
    [[nodiscard]] static bool waitUntil(const std::function<bool()>& condition);

    // The object of that name in the main window, or below `within`. A visible widget is preferred.
    // Throws when there is none.
    template <typename T = QWidget>
    T* find(const QString& name, QObject* within = nullptr) const
    {
        const QList<T*> found = (within ? within : root())->template findChildren<T*>(name);
        if (found.isEmpty()) throw std::runtime_error("Nothing is named " + name.toStdString());
        for (T* object : found) {
            if (object->property("visible").toBool()) return object;
        }
        return found.first();
    }

    // "overview", "send", "receive", "history", "lockedHistory", "assets", "applications", "candy"
    // or "masternodes". Gives the page.
    QWidget* gotoPage(const QString& name);
    // An entry of the menus, by its name in MainActions.
    void trigger(const QString& action);
    // Both fail the test for a widget that is hidden or disabled.
    static void click(QWidget* widget);
    // Replaces the text of a field, key by key.
    static void type(QWidget* field, const QString& text);

    // Say what to do with the next modal dialogs and message boxes, in their order, before what
    // opens them. The handler closes its dialog.
    void expectDialog(std::function<void(QWidget* dialog)> handler);
    // A message box whose text contains that part. Presses the button with that text, without "&",
    // once it is enabled; when none is given, the box's first.
    void expectBox(const QString& textPart, const QString& button = {});
    // Waits until all expected dialogs have been shown.
    [[nodiscard]] bool waitForDialogs();

    // Saves NAME.png of the widget or the main window in the folder that the environment variable
    // KOVA_SCREENSHOTS names; without it, only paints. QT_SCALE_FACTOR=2 gives a dense screen's.
    void screenshot(const QString& name, QWidget* widget = nullptr);

private:
    QObject* root() const;
    void isolate();
    void watchDialogs();

    const QTemporaryDir home;
    std::optional<ScopedHeights> heightsInForce;
    std::vector<std::string> arguments;
    std::vector<char*> argv;
    int argc = 0;
    std::unique_ptr<QuenaryApplication> application;
    bool running = false;
    std::deque<std::function<void(QWidget*)>> expectedDialogs;
    int dialogsInHand = 0;
};
