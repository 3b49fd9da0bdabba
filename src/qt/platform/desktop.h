// What differs between desktops: the dock and the login item. Notifications are
// platform/notificator.h. Window thread only.
#pragma once

#include <QObject>
#include <QPointer>

#include <memory>

class QIcon;
class QMainWindow;
class QMenu;
class QWidget;

// The program's place in the dock. Where there is no dock, the menu is never shown, the image is
// the icon of the windows, and no click is reported.
class MacDockIconHandler : public QObject
{
    Q_OBJECT

public:
    // Made on first use, and again after cleanup.
    static MacDockIconHandler* instance();
    static void cleanup();

    // The window that a click brings back. Not owned.
    void setMainWindow(QMainWindow* window);
    QMenu* dockMenu() const { return menu; }
    // A null icon stands for the application's own.
    void setIcon(const QIcon& icon);

    // The system reports a click; nothing happens without an instance.
    static void handleClick();

Q_SIGNALS:
    void dockIconClicked();

private:
    MacDockIconHandler();
    ~MacDockIconHandler() override;

    std::unique_ptr<QWidget> menuParent;
    QMenu* menu;
    QPointer<QWidget> mainWindow;
};

namespace GUIUtil
{
// Whether the program starts when the user logs in, with the wallet that is open now. On macOS a
// login item takes no options, so the usual wallet opens.
bool GetStartOnSystemStartup();
// False when the change could not be stored.
bool SetStartOnSystemStartup(bool start);
}  // namespace GUIUtil
