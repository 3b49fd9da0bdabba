#include "qt/platform/notificator.h"

#include "qt/platform/freedesktopimage.h"
#include "qt/platform/growl.h"
#include "qt/platform/native.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"

#include <QApplication>
#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QStyle>
#include <QSystemTrayIcon>
#include <QTemporaryFile>

namespace
{
constexpr char SERVICE[] = "org.freedesktop.Notifications";
constexpr char SERVICE_PATH[] = "/org/freedesktop/Notifications";

struct Icons {
    QStyle::StandardPixmap standard;
    QSystemTrayIcon::MessageIcon balloon;
};

Icons IconsOf(Notificator::Class cls)
{
    switch (cls) {
        case Notificator::Information:
            return {QStyle::SP_MessageBoxInformation, QSystemTrayIcon::Information};
        case Notificator::Warning:
            return {QStyle::SP_MessageBoxWarning, QSystemTrayIcon::Warning};
        case Notificator::Critical:
            return {QStyle::SP_MessageBoxCritical, QSystemTrayIcon::Critical};
    }
    return {QStyle::SP_MessageBoxQuestion, QSystemTrayIcon::NoIcon};
}

QPixmap Picture(Notificator::Class cls, const QIcon& icon, int maxSize)
{
    return (icon.isNull() ? QApplication::style()->standardIcon(IconsOf(cls).standard) : icon)
        .pixmap(maxSize);
}
}  // namespace

Notificator::Notificator(const QString& programName, QSystemTrayIcon* trayIcon, QWidget* parent)
    : QObject(parent), window(parent), programName(programName), trayIcon(trayIcon)
{
    if (trayIcon && QSystemTrayIcon::supportsMessages()) mode = Mode::TrayBalloon;
    if (const Mode own = native::NotificationMode(); own != Mode::None) {
        mode = own;
        return;
    }
    const QDBusConnection session = QDBusConnection::sessionBus();
    if (session.interface() && session.interface()->isServiceRegistered(SERVICE)) {
        mode = Mode::Freedesktop;
        return;
    }
    // The bus starts a service to pass this question on. That takes time, and may fail.
    const auto question =
        QDBusMessage::createMethodCall(SERVICE, SERVICE_PATH, SERVICE, "GetServerInformation");
    auto* const answer = new QDBusPendingCallWatcher(session.asyncCall(question), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
        if (!answer->isError()) mode = Mode::Freedesktop;
    });
}

void Notificator::notify(Class cls, const QString& title, const QString& text, const QIcon& icon,
                         int millisTimeout)
{
    switch (mode) {
        case Mode::Freedesktop:
            notifyFreedesktop(cls, title, text, icon, millisTimeout);
            break;
        case Mode::TrayBalloon:
            if (trayIcon) trayIcon->showMessage(title, text, IconsOf(cls).balloon, millisTimeout);
            break;
        case Mode::NotificationCenter:
            native::ShowNotification(title, text);
            break;
        case Mode::OlderGrowl:
        case Mode::NewerGrowl:
            notifyGrowl(cls, title, text, icon);
            break;
        case Mode::None:
            if (cls != Critical) break;
            GUIUtil::showMessage(window, QMessageBox::Critical, title, text, tr("Yes"));
            break;
    }
}

void Notificator::notifyFreedesktop(Class cls, const QString& title, const QString& text,
                                    const QIcon& icon, int millisTimeout)
{
    const QVariantMap hints{
        {"icon_data", FreedesktopImage::toVariant(Picture(cls, icon, 128).toImage())}};
    const uint replaces = 0;
    // The service reads the body as markup, but not the title.
    QDBusMessage notice = QDBusMessage::createMethodCall(SERVICE, SERVICE_PATH, SERVICE, "Notify");
    notice.setArguments({programName, replaces, QString(""), title, GUIUtil::HtmlEscape2(text),
                         QStringList(), hints, millisTimeout});
    QDBusConnection::sessionBus().send(notice);
}

void Notificator::notifyGrowl(Class cls, const QString& title, const QString& text,
                              const QIcon& icon)
{
    QTemporaryFile file;
    const bool hasPicture =
        file.open() && Picture(cls, icon, 48).save(&file, "PNG") && file.flush();
    native::SendAppleScript(GrowlScript(mode == Mode::NewerGrowl ? "Growl" : "GrowlHelperApp",
                                        QApplication::applicationName(), title, text,
                                        hasPicture ? file.fileName() : QString()));
}
