#include "qt/window/walletframe.h"

#include "qt/window/quenarygui.h"
#include "qt/window/walletview.h"

#include <QBoxLayout>
#include <QLabel>
#include <QStackedWidget>
#include <QVariant>

WalletFrame::WalletFrame(const PlatformStyle* platformStyle, QuenaryGUI* gui)
    : QFrame(gui), platformStyle(platformStyle), gui(gui), stack(new QStackedWidget(this))
{
    auto* noWallet = new QLabel(tr("No wallet has been loaded."));
    noWallet->setAlignment(Qt::AlignCenter);
    noWallet->setProperty("role", "caption");
    stack->addWidget(noWallet);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(stack);
}

bool WalletFrame::addWallet(const QString& name, WalletModel* walletModel)
{
    if (!clientModel || !walletModel || views.contains(name)) return false;

    auto* view = new WalletView(platformStyle, this);
    view->setQuenaryGUI(gui);
    view->setClientModel(clientModel);
    view->setWalletModel(walletModel);
    view->showOutOfSyncWarning(outOfSync);
    connect(view, &WalletView::outOfSyncWarningClicked, this,
            &WalletFrame::requestedSyncWarningInfo);
    stack->addWidget(view);
    views[name] = view;
    return true;
}

bool WalletFrame::setCurrentWallet(const QString& name)
{
    WalletView* view = views.value(name);
    if (!view) return false;
    stack->setCurrentWidget(view);
    view->updateEncryptionStatus();
    return true;
}

void WalletFrame::removeAllWallets()
{
    qDeleteAll(std::exchange(views, {}));
}

void WalletFrame::ShowHistoryPage(const QString& name)
{
    if (WalletView* view = views.value(name)) view->ShowHistoryPage();
}

WalletView* WalletFrame::currentView() const
{
    return qobject_cast<WalletView*>(stack->currentWidget());
}

bool WalletFrame::handlePaymentRequest(const SendCoinsRecipient& recipient)
{
    return currentView() && currentView()->handlePaymentRequest(recipient);
}

void WalletFrame::showOutOfSyncWarning(bool fShow)
{
    outOfSync = fShow;
    for (WalletView* view : views) view->showOutOfSyncWarning(fShow);
}

void WalletFrame::gotoPage(const QString& title, const std::function<void(WalletView*)>& go)
{
    for (WalletView* view : views) {
        gui->updateCentralTitle(title);
        go(view);
    }
}

void WalletFrame::gotoOverviewPage()
{
    gotoPage(tr("Overview"), &WalletView::gotoOverviewPage);
}

void WalletFrame::gotoHistoryPage()
{
    gotoPage(tr("Transactions"), &WalletView::gotoHistoryPage);
}

void WalletFrame::gotoLockedHistoryPage()
{
    gotoPage(tr("Locked"), &WalletView::gotoLockedHistoryPage);
}

void WalletFrame::gotoAssetsPage()
{
    gotoPage(tr("Assets"), &WalletView::gotoAssetsPage);
}

void WalletFrame::gotoApplicationPage()
{
    gotoPage(tr("Applications"), &WalletView::gotoApplicationPage);
}

void WalletFrame::gotoCandyPage()
{
    gotoPage(tr("Candy"), &WalletView::gotoCandyPage);
}

void WalletFrame::gotoMasternodePage()
{
    gotoPage(tr("Masternodes"), &WalletView::gotoMasternodePage);
}

void WalletFrame::gotoReceiveCoinsPage()
{
    gotoPage(tr("Receive"), &WalletView::gotoReceiveCoinsPage);
}

void WalletFrame::gotoSendCoinsPage(const QString& addr)
{
    gotoPage(tr("Send"), [&](WalletView* view) { view->gotoSendCoinsPage(addr); });
}

void WalletFrame::gotoSignMessageTab(const QString& addr)
{
    if (WalletView* view = currentView()) view->gotoSignMessageTab(addr);
}

void WalletFrame::gotoVerifyMessageTab(const QString& addr)
{
    if (WalletView* view = currentView()) view->gotoVerifyMessageTab(addr);
}

void WalletFrame::encryptWallet(bool status)
{
    if (WalletView* view = currentView()) view->encryptWallet(status);
}

void WalletFrame::backupWallet()
{
    if (WalletView* view = currentView()) view->backupWallet();
}

void WalletFrame::changePassphrase()
{
    if (WalletView* view = currentView()) view->changePassphrase();
}

void WalletFrame::unlockWallet()
{
    if (WalletView* view = currentView()) view->unlockWallet(false);
}

void WalletFrame::lockWallet()
{
    if (WalletView* view = currentView()) view->lockWallet();
}

void WalletFrame::usedSendingAddresses()
{
    if (WalletView* view = currentView()) view->usedSendingAddresses();
}

void WalletFrame::usedReceivingAddresses()
{
    if (WalletView* view = currentView()) view->usedReceivingAddresses();
}
