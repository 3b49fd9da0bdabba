#pragma once

#include <QFrame>
#include <QMap>

#include <functional>

class ClientModel;
class PlatformStyle;
class QStackedWidget;
class QuenaryGUI;
class SendCoinsRecipient;
class WalletModel;
class WalletView;

// The main window's area for wallets: one view for each, or a note that there is none.
//
// Owned by the main window; window thread only. Pages are switched in all views, the wallet's
// actions go to the one that shows.
class WalletFrame : public QFrame
{
    Q_OBJECT

public:
    WalletFrame(const PlatformStyle* platformStyle, QuenaryGUI* gui);

    void setClientModel(ClientModel* model) { clientModel = model; }
    // False without both models, and for a name that is taken.
    bool addWallet(const QString& name, WalletModel* walletModel);
    bool setCurrentWallet(const QString& name);
    // Deletes the views, so that nothing is left to read the models.
    void removeAllWallets();
    void ShowHistoryPage(const QString& name);
    bool handlePaymentRequest(const SendCoinsRecipient& recipient);
    void showOutOfSyncWarning(bool fShow);

    void gotoOverviewPage();
    void gotoHistoryPage();
    void gotoLockedHistoryPage();
    void gotoAssetsPage();
    void gotoApplicationPage();
    void gotoCandyPage();
    void gotoMasternodePage();
    void gotoReceiveCoinsPage();
    void gotoSendCoinsPage(const QString& addr = {});

    void gotoSignMessageTab(const QString& addr = {});
    void gotoVerifyMessageTab(const QString& addr = {});
    void encryptWallet(bool status);
    void backupWallet();
    void changePassphrase();
    void unlockWallet();
    void lockWallet();
    void usedSendingAddresses();
    void usedReceivingAddresses();

Q_SIGNALS:
    void requestedSyncWarningInfo();

private:
    // Null while the note shows.
    WalletView* currentView() const;
    void gotoPage(const QString& title, const std::function<void(WalletView*)>& go);

    const PlatformStyle* const platformStyle;
    QuenaryGUI* const gui;
    QStackedWidget* const stack;
    ClientModel* clientModel = nullptr;
    QMap<QString, WalletView*> views;
    bool outOfSync = true;
};
