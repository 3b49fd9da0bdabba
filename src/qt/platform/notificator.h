#pragma once

#include <QIcon>
#include <QObject>
#include <QPointer>

class QSystemTrayIcon;
class QWidget;

// Shows desktop notifications by the best means that the desktop has when it is made. A service
// that the desktop has yet to start counts from its first answer on. Without any means, a critical
// one becomes a message box and the others are dropped. Window thread only.
class Notificator : public QObject
{
    Q_OBJECT

public:
    enum Class { Information, Warning, Critical };
    enum class Mode { None, Freedesktop, TrayBalloon, OlderGrowl, NewerGrowl, NotificationCenter };

    // The tray icon may be null; it is not owned.
    Notificator(const QString& programName, QSystemTrayIcon* trayIcon, QWidget* parent);

public Q_SLOTS:
    // Title and text are plain text. A null icon stands for that of the class.
    void notify(Class cls, const QString& title, const QString& text, const QIcon& icon = QIcon(),
                int millisTimeout = 10000);

private:
    void notifyFreedesktop(Class cls, const QString& title, const QString& text, const QIcon& icon,
                           int millisTimeout);
    void notifyGrowl(Class cls, const QString& title, const QString& text, const QIcon& icon);

    QWidget* const window;
    const QString programName;
    QPointer<QSystemTrayIcon> trayIcon;
    Mode mode = Mode::None;
};
