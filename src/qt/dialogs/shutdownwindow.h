#pragma once

#include <QWidget>

#include <memory>

// Asks the user to wait while the node stores its data. It cannot be closed.
class ShutdownWindow : public QWidget
{
    Q_OBJECT

public:
    // In the middle of the main window, with its title. Null without one.
    static std::unique_ptr<QWidget> showShutdownWindow(const QWidget* mainWindow);

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    ShutdownWindow();
};
