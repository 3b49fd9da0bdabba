// What each folder below this one supplies for its desktop, beside the login item of desktop.h.
// For the files of platform/ only.
#pragma once

#include "qt/platform/notificator.h"

class QIcon;
class QMenu;

namespace native
{
// From now on the dock shows the menu and calls MacDockIconHandler::handleClick.
void AttachDock(QMenu* menu);
void SetDockIcon(const QIcon& icon);

// The system's own means to notify, or Mode::None.
Notificator::Mode NotificationMode();
// For Mode::NotificationCenter.
void ShowNotification(const QString& title, const QString& text);
// For Growl. Waits for the script and ignores its errors.
void SendAppleScript(const QString& script);
}  // namespace native
