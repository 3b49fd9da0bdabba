// These desktops have no dock, and notify through the session bus or the tray.
#include "qt/platform/native.h"

#include <QApplication>

namespace native
{
void AttachDock(QMenu*) {}

void SetDockIcon(const QIcon& icon)
{
    QApplication::setWindowIcon(icon.isNull() ? QIcon(":/icons/quenary") : icon);
}

Notificator::Mode NotificationMode()
{
    return Notificator::Mode::None;
}

void ShowNotification(const QString&, const QString&) {}

void SendAppleScript(const QString&) {}
}  // namespace native
