// The wallet's part of the main window.
//
// One class, one source file for each of its jobs; the groups of members below name them.
#pragma once

#include "primitives/amount.h"
#include "qt/window/progressdisplay.h"

#include <QStackedWidget>

#include <vector>

class AddressBookPage;
class ClientModel;
class SignVerifyMessageDialog;
class WalletModel;

// The stack of the wallet's pages, and the wallet's dialogs.
//
// Owned by the main window, which deletes it before the models go. Window thread only.
class WalletView : public QStackedWidget
{
    Q_OBJECT

public:
    // Button, shortcut, title and place of a page all come from its entry.
    struct Page {
        const char* name;  // its action has it, with "Action" at the end
        const char* icon;
        Qt::Key key;   // with Ctrl
        QString text;  // of the button; without the accelerator it is the title
        QString tip;
        // Makes the page and connects it to the models of the view.
        QWidget* (*create)(WalletView& view);
        bool inIconMenu = false;  // of the tray and the dock
    };

    // --- walletview_pages.cpp ---

    // In the order of their buttons, without those that the user does not want.
    static std::vector<Page> pages();

    // --- walletview.cpp ---

    WalletView(ClientModel* clientModel, WalletModel* walletModel);

    ClientModel* const clientModel;
    WalletModel* const walletModel;

    void signMessage();
    void verifyMessage();
    void encryptWallet(bool status);
    void backupWallet();
    void changePassphrase();
    void unlockWallet(bool fAnonymizeOnly = false);
    void lockWallet();
    void usedSendingAddresses();
    void usedReceivingAddresses();

Q_SIGNALS:
    void message(const QString& title, const QString& message, unsigned int style);
    // Once for each currency of a transaction, with its sum and all addresses; those that have a
    // label are named by it. For an asset the unit is its number of decimals. Outside texts are
    // made fit to stand in the notice.
    void incomingTransaction(const QString& date, int unit, const CAmount& amount,
                             const QString& type, const QString& address, const QString& label,
                             bool isCoin, const QString& strAssetUnit, const QString& strAssetName);

private:
    void processNewTransaction(int firstRow, int lastRow);
    SignVerifyMessageDialog* newSignVerifyDialog();
    void askPassphrase(int mode);

    AddressBookPage* sendingAddresses;
    AddressBookPage* receivingAddresses;
    ProgressDisplay progress;
};
