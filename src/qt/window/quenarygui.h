// The main window.
//
// One class, one source file for each of its jobs; the groups of members below name them.
#pragma once

#include "primitives/amount.h"
#include "qt/util/nodebridge.h"
#include "qt/window/mainactions.h"
#include "qt/window/progressdisplay.h"

#include <QMainWindow>
#include <QPointer>

#include <memory>

class ClientModel;
class HelpMessageDialog;
class MainStatusBar;
class ModalOverlay;
class NetworkStyle;
class Notificator;
class QLabel;
class QMessageBox;
class QSystemTrayIcon;
class RPCConsole;
class QStackedWidget;
class SendCoinsRecipient;
class TitleBar;
class WalletModel;
class WalletView;
class WindowEdges;

// Frameless, with a title bar and edges of its own. It shows the wallet's pages, or the debug
// console when the wallet is disabled, and it is where the node's messages reach the user.
//
// Owned by the application, from before the node starts until after it has stopped. It owns no
// model and must be rid of them before they go. Window thread only.
class QuenaryGUI : public QMainWindow
{
    Q_OBJECT

public:
    // --- quenarygui.cpp: construction and models ---

    explicit QuenaryGUI(const NetworkStyle* networkStyle, QWidget* parent = nullptr);
    ~QuenaryGUI() override;

    // Null detaches the model. That of the wallet is given second.
    void setClientModel(ClientModel* model);
    void setWalletModel(WalletModel* model);

    // --- quenarygui_states.cpp: the window's states and its dialogs ---

    // Brings the window to the user's eyes, unless it was never shown yet or the node ends.
    void showNormalIfMinimized();
    void toggleHidden();
    void showModalOverlay();

    // --- quenarygui_status.cpp: what the status bar and the overlay are told ---

    void setNumBlocks(int count, const QDateTime& blockDate, double nVerificationProgress,
                      bool headers);
    void setAdditionalDataSyncProgress(double nSyncProgress);
    void showLastBlock();
    // The last block grows older while no other comes.
    void updateAge();
    void updateSilence();
    void setHDStatus(int hdEnabled);
    void setEncryptionStatus(int status);

    // --- quenarygui_messages.cpp: messages, drops, the end ---

    // A box or a desktop notification, as the style of CClientUIInterface says. The text is plain.
    // True when the user was waited for and pressed Ok.
    bool message(const QString& title, const QString& message, unsigned int style);
    // For an asset the unit is its number of decimals.
    void incomingTransaction(const QString& date, int unit, const CAmount& amount,
                             const QString& type, const QString& address, const QString& label,
                             bool bKOVATransaction, const QString& strAssetUnit,
                             const QString& strAssetName);
    bool handlePaymentRequest(const SendCoinsRecipient& recipient);
    void showProgress(const QString& title, int nProgress);
    // Ends the event loop once the node's end has been requested.
    void detectShutdown();
    void handleRestart(const QStringList& args);
    // The node does not wait with a fatal error, but the program gives its user time to read it.
    void awaitErrorBox();
    // From now on nothing here uses the node, whose questions are answered with no.
    void leaveNode();

Q_SIGNALS:
    void receivedURI(const QString& uri);
    void requestedRestart(const QStringList& args);

protected:
    // quenarygui_states.cpp
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    // quenarygui_messages.cpp
    bool event(QEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    // quenarygui.cpp
    QString composeTitle(const NetworkStyle* networkStyle) const;
    void createTitleBar();
    void createCentralWidget();
    QLayout* createPages();
    QWidget* createPageBar();
    void createTrayIcon(const NetworkStyle* networkStyle);
    void connectProgramActions();
    void connectConsole();
    void connectWallet();
    // An index of MainActions::pages.
    void showPage(int index);
    void attachClientModel();

    // quenarygui_states.cpp
    // The place that the window had when it was last hidden.
    void restorePlace();
    void onCloseButtonClicked();
    void setTrayIconVisible(bool fHideTrayIcon);
    // With a reason of QSystemTrayIcon.
    void onTrayIconActivated(int reason);
    void optionsClicked();
    void openClicked();
    void showDebugWindow(int tab);

    // quenarygui_status.cpp
    void updateNetworkState();

    // quenarygui_messages.cpp
    void subscribeToCoreSignals();
    bool showBox(const QString& title, const QString& text, unsigned int style);

    const bool enableWallet;
    ClientModel* clientModel = nullptr;

    const MainActions actions;
    const std::unique_ptr<RPCConsole> rpcConsole;
    // These are null when the wallet is disabled; the view, whenever there is no model for it.
    QLabel* centralTitle = nullptr;
    QStackedWidget* walletArea = nullptr;
    WalletView* walletView = nullptr;
    TitleBar* const titleBar;
    MainStatusBar* const indicators;
    ModalOverlay* modalOverlay;
    HelpMessageDialog* helpMessageDialog = nullptr;  // made when it is first asked for
    std::unique_ptr<WindowEdges> edges;              // once all that they cover is there
    QPointer<QMessageBox> errorBox;                  // of the error that ends the node
    QSystemTrayIcon* trayIcon;
    QMenu* trayMenu;
    Notificator* notificator;
    ProgressDisplay progress;
    NodeBridge bridge;
};
