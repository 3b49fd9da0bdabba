#include "qt/util/guiutil.h"

#include <QGuiApplication>
#include <QIcon>
#include <QScreen>
#include <QSettings>
#include <QWidget>

#include <algorithm>
#include <functional>

namespace
{
// The screen that shows most of the place; null when none shows any of it.
const QScreen* ScreenOf(const QRect& place)
{
    const auto shownBy = [&](const QScreen* screen) {
        const QSize part = screen->geometry().intersected(place).size();
        return part.width() * part.height();
    };
    const QScreen* const best =
        std::ranges::max(QGuiApplication::screens(), std::ranges::less(), shownBy);
    return shownBy(best) > 0 ? best : nullptr;
}

// Smaller and moved as far as it must be.
QRect FittedInto(const QRect& area, QRect place)
{
    place.setSize(place.size().boundedTo(area.size()));
    place.moveLeft(std::clamp(place.left(), area.left(), area.right() + 1 - place.width()));
    place.moveTop(std::clamp(place.top(), area.top(), area.bottom() + 1 - place.height()));
    return place;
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
    const QRect place = window->normalGeometry();
    if (!place.isValid()) return;  // the toolkit forgets it when a maximised window had to grow
    settings.setValue(name + "Pos", place.topLeft());
    settings.setValue(name + "Size", place.size());
}

void restoreWindowGeometry(const QString& name, const QSize& defaultSize, QWidget* window)
{
    const QSettings settings;
    const QRect stored(settings.value(name + "Pos").toPoint(),
                       settings.value(name + "Size", defaultSize).toSize());
    const QScreen* screen = ScreenOf(stored);
    if (screen && settings.contains(name + "Pos")) {
        return window->setGeometry(FittedInto(screen->availableGeometry(), stored));
    }

    constexpr QPoint FROM_CENTRE(-574, -392);
    constexpr int TITLE_BAR = 40;
    screen = QGuiApplication::primaryScreen();
    // The title bar must not lie beyond the edge, where nobody can drag it.
    window->setGeometry(FittedInto(screen->availableGeometry().adjusted(0, TITLE_BAR, 0, 0),
                                   {screen->geometry().center() + FROM_CENTRE, defaultSize}));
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
