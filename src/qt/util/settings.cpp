#include "qt/util/guiutil.h"

#include <QGuiApplication>
#include <QIcon>
#include <QScreen>
#include <QSettings>
#include <QWidget>

#include <algorithm>

namespace
{
bool IsOnSomeScreen(const QWidget* window)
{
    return std::ranges::any_of(QGuiApplication::screens(), [window](const QScreen* screen) {
        return screen->geometry().intersects(window->frameGeometry());
    });
}
}  // namespace

namespace GUIUtil
{
void migrateQtSettings()
{
    QSettings settings;
    if (settings.value("fMigrationDone121").toBool()) return;
    for (const char* key : {"theme", "nWindowPos", "nWindowSize"}) settings.remove(key);
    settings.setValue("fMigrationDone121", true);
}

void saveWindowGeometry(const QString& name, QWidget* window)
{
    QSettings settings;
    // Without the frame, which is unknown when the window is placed: it would climb at each start.
    settings.setValue(name + "Pos", window->geometry().topLeft());
    settings.setValue(name + "Size", window->size());
}

void restoreWindowGeometry(const QString& name, const QSize& defaultSize, QWidget* window)
{
    const QSettings settings;
    const QPoint position = settings.value(name + "Pos").toPoint();
    window->setGeometry({position, settings.value(name + "Size", defaultSize).toSize()});
    if (!position.isNull() && IsOnSomeScreen(window)) return;

    constexpr QPoint FROM_CENTRE(-574, -392);
    constexpr QPoint TITLE_BAR(0, 40);
    const QScreen* const screen = QGuiApplication::primaryScreen();
    const QPoint place = screen->geometry().center() + FROM_CENTRE;
    // On a small screen the title bar would lie beyond the edge, where nobody can drag it.
    const QPoint corner = screen->availableGeometry().topLeft() + TITLE_BAR;
    window->setGeometry(
        {{std::max(place.x(), corner.x()), std::max(place.y(), corner.y())}, defaultSize});
}

QString getThemeName()
{
    const QString theme = QSettings().value("theme").toString();
    return theme.isEmpty() ? "light" : theme;
}

QIcon themeIcon(const QString& name)
{
    return QIcon(":/icons/" + getThemeName() + "/" + name);
}
}  // namespace GUIUtil
