#include "qt/platform/desktop.h"

#include "qt/platform/native.h"

#include <QMainWindow>
#include <QMenu>

#include <utility>

namespace
{
MacDockIconHandler* dockHandler = nullptr;
}

MacDockIconHandler* MacDockIconHandler::instance()
{
    if (!dockHandler) dockHandler = new MacDockIconHandler;
    return dockHandler;
}

void MacDockIconHandler::cleanup()
{
    delete std::exchange(dockHandler, nullptr);
}

MacDockIconHandler::MacDockIconHandler()
    : menuParent(std::make_unique<QWidget>()), menu(new QMenu(menuParent.get()))
{
    native::AttachDock(menu);
}

MacDockIconHandler::~MacDockIconHandler() = default;

void MacDockIconHandler::setMainWindow(QMainWindow* window)
{
    mainWindow = window;
}

void MacDockIconHandler::setIcon(const QIcon& icon)
{
    native::SetDockIcon(icon);
}

void MacDockIconHandler::handleClick()
{
    if (!dockHandler) return;
    if (QWidget* const window = dockHandler->mainWindow) {
        window->activateWindow();
        window->show();
    }
    Q_EMIT dockHandler->dockIconClicked();
}
