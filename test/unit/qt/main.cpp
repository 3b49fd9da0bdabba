// Runs tests of the windows without a display, and with settings of their own.

#include "qt/res/look.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QTemporaryDir>

int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);

    const QTemporaryDir home;
    for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"}) {
        qputenv(name, home.path().toUtf8());
    }
    // What a desktop sets for its own windows: GTK's file dialogs need a display.
    for (const char* name : {"QT_QPA_PLATFORMTHEME", "QT_SCALE_FACTOR"}) qunsetenv(name);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");

    QApplication application(argc, argv);
    QApplication::setOrganizationName("Kova");
    QApplication::setApplicationName("Kova-Test");
    ApplyLook();
    return RUN_ALL_TESTS();
}
