#pragma once

#include "primitives/amount.h"
#include "qt/window/progressdisplay.h"

#include <QStackedWidget>

#include <vector>

class AddressBookPage;
class ApplicationsPage;
class AssetsPage;
class CandyPage;
class ClientModel;
class MasternodeList;
class OverviewPage;
class PlatformStyle;
class QuenaryGUI;
class QVBoxLayout;
class ReceiveCoinsDialog;
class RecordView;
class SendCoinsDialog;
class SendCoinsRecipient;
class SignVerifyMessageDialog;
class WalletModel;

// All pages and dialogs of one wallet, wired to its model and to the main window.
//
// Owned by the wallet frame, which gives it window and models once, before anything else, and
// deletes it before the models go. Window thread only.
class WalletView : public QStackedWidget
{
    Q_OBJECT

public:
    WalletView(const PlatformStyle* platformStyle, QWidget* parent);

    void setQuenaryGUI(QuenaryGUI* gui);
    void setClientModel(ClientModel* model);
    void setWalletModel(WalletModel* model);

    // Starts to load the history; from its end on the pages follow the wallet.
    void ShowHistoryPage();
    bool handlePaymentRequest(const SendCoinsRecipient& recipient);
    void showOutOfSyncWarning(bool fShow);
    void updateEncryptionStatus();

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
    void unlockWallet(bool fAnonymizeOnly = false);
    void lockWallet();
    void usedSendingAddresses();
    void usedReceivingAddresses();

Q_SIGNALS:
    void message(const QString& title, const QString& message, unsigned int style);
    void encryptionStatusChanged(int status);
    void hdEnabledStatusChanged(int hdEnabled);
    // Once for each currency of a transaction, with its sum and all addresses; those that have a
    // label are named by it. For an asset the unit is its number of decimals. Outside texts are
    // made fit to stand in the notice.
    void incomingTransaction(const QString& date, int unit, const CAmount& amount,
                             const QString& type, const QString& address, const QString& label,
                             bool isCoin, const QString& strAssetUnit, const QString& strAssetName);
    void outOfSyncWarningClicked();

private:
    // The view above its bar: the display limit, the sum of the selection, the export button. The
    // name begins the object names of the labels.
    QVBoxLayout* withBottomBar(RecordView* view, const QString& name, bool withSum = true);
    QWidget* asPage(QVBoxLayout* records);
    void showRecords(QWidget* page);
    void followHistory();
    void processNewTransaction(int firstRow, int lastRow);
    SignVerifyMessageDialog* newSignVerifyDialog();
    void askPassphrase(int mode);

    const PlatformStyle* const platformStyle;
    ClientModel* clientModel = nullptr;
    WalletModel* walletModel = nullptr;

    OverviewPage* overviewPage;
    QWidget* historyPage;
    QWidget* lockedHistoryPage;
    ReceiveCoinsDialog* receivePage;
    SendCoinsDialog* sendPage;
    CandyPage* candyPage;
    AssetsPage* assetsPage;
    ApplicationsPage* applicationsPage;
    MasternodeList* masternodePage = nullptr;  // only when the user wants it
    AddressBookPage* sendingAddresses;
    AddressBookPage* receivingAddresses;
    std::vector<RecordView*> recordViews;
    ProgressDisplay progress;
};
