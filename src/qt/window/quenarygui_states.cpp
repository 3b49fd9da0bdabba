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
#include <QScreen>
#include <QSystemTrayIcon>

namespace
{
#ifdef Q_OS_MACOS
constexpr bool HAVE_DOCK = true;
#else
constexpr bool HAVE_DOCK = false;
#endif
}  // namespace

void QuenaryGUI::leaveNode()
{
    bridge.close();
    rpcConsole->stopCommands();
}

void QuenaryGUI::showNormalIfMinimized()
{
    if (!actions.toggleHide->isEnabled()) return;
    isMinimized() ? showNormal() : show();
    raise();
    activateWindow();
}

void QuenaryGUI::toggleHidden()
{
    const bool inFront = clientModel && isVisible() && !isMinimized() && !GUIUtil::isObscured(this);
    inFront ? hide() : showNormalIfMinimized();
}

void QuenaryGUI::onMaxButtonClicked()
{
    edges->setEnabled(false);
    titleBar->saveRestoreInfo(pos(), size());
    setGeometry(QApplication::primaryScreen()->availableGeometry());
}

void QuenaryGUI::onRestoreButtonClicked()
{
    edges->setEnabled(true);
    QPoint position;
    QSize size;
    titleBar->getRestoreInfo(position, size);
    setGeometry({position, size});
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

void QuenaryGUI::closeEvent(QCloseEvent* event)
{
    event->ignore();
    onCloseButtonClicked();
}

void QuenaryGUI::showEvent(QShowEvent*)
{
    actions.setNodeActionsEnabled(true);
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
