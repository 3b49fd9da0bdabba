#include "util/ui_interface.h"

#include "log_capture.h"

#include <gtest/gtest.h>

#include <vector>

using boost::signals2::scoped_connection;

TEST(UiInterface, CallsHandlersInOrderAndGivesTheLastAnswer)
{
    CClientUIInterface ui;
    EXPECT_NO_THROW(ui.BannedListChanged());
    std::vector<int> calls;
    ui.BannedListChanged.connect([&] { calls.push_back(1); });
    ui.BannedListChanged.connect([&] { calls.push_back(2); });
    ui.BannedListChanged();
    EXPECT_EQ(calls, (std::vector<int>{1, 2}));

    EXPECT_THROW(ui.ThreadSafeMessageBox("m", "", 0), boost::signals2::no_slots_error);
    ui.ThreadSafeMessageBox.connect([](auto&&...) { return true; });
    EXPECT_TRUE(ui.ThreadSafeMessageBox("m", "", 0));
    ui.ThreadSafeMessageBox.connect([](auto&&...) { return false; });
    EXPECT_FALSE(ui.ThreadSafeMessageBox("m", "", 0));
}

TEST(UiInterface, StylesAreThoseOfTheToolkit)
{
    EXPECT_EQ(CClientUIInterface::STYLE_WARNING, 0x10000401u);
    EXPECT_EQ(CClientUIInterface::STYLE_ERROR | CClientUIInterface::BUTTON_ABORT, 0x10040402u);
}

TEST(UiInterface, QueuedBoxNeedsNoListener)
{
    const auto error = CClientUIInterface::STYLE_ERROR;
    EXPECT_EQ(LogOf([&] { QueueMessageBox("disk full", "", error); }), "disk full\n");
    EXPECT_EQ(
        LogOf([&] { QueueMessageBox("secret", "", error | CClientUIInterface::STYLE_SECURE); }),
        "");

    unsigned int shown = 0;
    const scoped_connection connection = uiInterface.ThreadSafeMessageBox.connect(
        [&](const std::string&, const std::string&, unsigned int style) {
            shown = style;
            return false;
        });
    QueueMessageBox("disk full", "", error);
    EXPECT_EQ(shown, error | CClientUIInterface::STYLE_QUEUED);
}

TEST(Translation, FallsBackToTheText)
{
    EXPECT_EQ(_("Loading..."), "Loading...");
    const scoped_connection connection =
        translationInterface.Translate.connect([](const char*) { return std::string("x"); });
    EXPECT_EQ(_("Loading..."), "x");
}
