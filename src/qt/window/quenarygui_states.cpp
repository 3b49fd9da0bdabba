#include "qt/console/rpcconsole.h"
#include "qt/dialogs/openuridialog.h"
#include "qt/dialogs/optionsdialog.h"
#include "qt/models/clientmodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/util/guiutil.h"
#include "qt/window/mainstatusbar.h"
#include "qt/window/modaloverlay.h"
#include "qt/window/quenarygui.h"
#include "qt/window/titlebar.h"
#include "qt/window/windowedges.h"

#include <QAction>
#include <QApplication>
#include <QCloseEvent>
#include <QSettings>
#include <QSystemTrayIcon>

namespace
{
#ifdef Q_OS_MACOS
constexpr bool HAVE_DOCK = true;
#else
constexpr bool HAVE_DOCK = false;
#endif
// Room for all page buttons and for the columns of the tables.
constexpr QSize DEFAULT_SIZE(1148, 690);
constexpr char MAXIMIZED_KEY[] = "fWindowMaximized";
}  // namespace

void QuenaryGUI::leaveNode()
{
    bridge.close();
    rpcConsole->stopCommands();
}

void QuenaryGUI::showNormalIfMinimized()
{
    if (!actions.toggleHide->isEnabled()) return;
    // Desktops forget that a hidden window was maximised, or to which size it returns.
    if (isHidden()) restorePlace();
    setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
    raise();
    activateWindow();
}

void QuenaryGUI::toggleHidden()
{
    const bool inFront = clientModel && isVisible() && !isMinimized() && !GUIUtil::isObscured(this);
    inFront ? hide() : showNormalIfMinimized();
}

void QuenaryGUI::onCloseButtonClicked()
{
    if (!clientModel) return;
    if (!clientModel->getOptionsModel()->getMinimizeOnClose()) {
        QApplication::quit();
    } else if (HAVE_DOCK || (trayIcon->isVisible() && QSystemTrayIcon::isSystemTrayAvailable())) {
        hide();
    } else {
        showMinimized();  // nothing could bring a hidden window back
    }
}

void QuenaryGUI::changeEvent(QEvent* event)
{
    QMainWindow::changeEvent(event);
    if (event->type() != QEvent::WindowStateChange) return;
    // The desktop maximises windows too.
    const bool fillsScreen = isMaximized() || isFullScreen();
    titleBar->setMaximised(fillsScreen);
    edges->setEnabled(!fillsScreen);
}

void QuenaryGUI::closeEvent(QCloseEvent* event)
{
    event->ignore();
    onCloseButtonClicked();
}

void QuenaryGUI::restorePlace()
{
    setWindowState(Qt::WindowNoState);
    GUIUtil::restoreWindowGeometry("nWindow", DEFAULT_SIZE, this);
    if (QSettings().value(MAXIMIZED_KEY).toBool()) setWindowState(Qt::WindowMaximized);
}

void QuenaryGUI::showEvent(QShowEvent*)
{
    actions.setNodeActionsEnabled(true);
}

void QuenaryGUI::hideEvent(QHideEvent*)
{
    QSettings().setValue(MAXIMIZED_KEY, isMaximized());
    GUIUtil::saveWindowGeometry("nWindow", this);
}

void QuenaryGUI::setTrayIconVisible(bool fHideTrayIcon)
{
    trayIcon->setVisible(!fHideTrayIcon);
}

void QuenaryGUI::onTrayIconActivated(int reason)
{
    // Where there is a dock, the click opens the icon's menu.
    if (!HAVE_DOCK && reason == QSystemTrayIcon::Trigger) toggleHidden();
}

void QuenaryGUI::showModalOverlay()
{
    if (indicators->showsProgress() || modalOverlay->isLayerVisible()) {
        modalOverlay->toggleVisibility();
    }
}

void QuenaryGUI::optionsClicked()
{
    if (!clientModel) return;
    OptionsDialog dialog(this, enableWallet);
    dialog.setModel(clientModel->getOptionsModel());
    dialog.exec();
}

void QuenaryGUI::openClicked()
{
    OpenURIDialog dialog(this);
    if (dialog.exec() == QDialog::Accepted) Q_EMIT receivedURI(dialog.getURI());
}

void QuenaryGUI::showDebugWindow(int tab)
{
    rpcConsole->setTabFocus(static_cast<RPCConsole::Tab>(tab));
    if (!rpcConsole->isWindow()) return showNormalIfMinimized();
    rpcConsole->showNormal();
    rpcConsole->raise();
    rpcConsole->activateWindow();
}
