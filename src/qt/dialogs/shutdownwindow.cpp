#include "qt/dialogs/shutdownwindow.h"

#include <QCloseEvent>
#include <QGridLayout>
#include <QIcon>
#include <QLabel>

ShutdownWindow::ShutdownWindow()
{
    setObjectName("ShutdownWindow");
    auto* icon = new QLabel;
    icon->setPixmap(QIcon(":/icons/quenary").pixmap(44));
    auto* heading = new QLabel(tr("Kova Core is shutting down..."));
    heading->setProperty("role", "heading");

    auto* layout = new QGridLayout(this);
    layout->setContentsMargins(24, 24, 24, 24);
    layout->setHorizontalSpacing(16);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addWidget(icon, 0, 0, 2, 1);
    layout->addWidget(heading, 0, 1);
    layout->addWidget(new QLabel(tr("Do not shut down the computer until this window disappears.")),
                      1, 1);
}

std::unique_ptr<QWidget> ShutdownWindow::showShutdownWindow(const QWidget* mainWindow)
{
    if (!mainWindow) return nullptr;
    std::unique_ptr<QWidget> window(new ShutdownWindow);
    window->setWindowTitle(mainWindow->windowTitle());
    window->adjustSize();
    window->move(mainWindow->mapToGlobal(mainWindow->rect().center()) -
                 QPoint(window->width() / 2, window->height() / 2));
    window->show();
    return window;
}

void ShutdownWindow::closeEvent(QCloseEvent* event)
{
    event->ignore();
}
