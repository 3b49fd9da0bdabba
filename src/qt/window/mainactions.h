#pragma once

#include <QCoreApplication>
#include <QList>

class QAction;
class QMenu;
class QWidget;

// What the main window offers in its page bar and menus: texts, icons, shortcuts, order, and when
// each is available. The window owns the actions and connects them.
//
// An action's object name is that of its member with "Action" at the end.
class MainActions
{
    Q_DECLARE_TR_FUNCTIONS(MainActions)

public:
    explicit MainActions(QWidget* window);

    // Each a new menu that the window owns.
    QMenu* fileMenu(bool withWallet) const;
    QMenu* settingsMenu(bool withWallet) const;
    QMenu* toolsMenu() const;
    QMenu* helpMenu() const;
    // For the tray and the dock.
    void fillIconMenu(QMenu* menu) const;

    void setWalletActionsEnabled(bool enabled) const;
    void setNodeActionsEnabled(bool enabled) const;
    // A WalletModel::EncryptionStatus; others are ignored.
    void followEncryptionStatus(int status) const;

    QList<QAction*> pages;  // in the order of WalletView::pages
    QAction *quit, *about, *aboutQt, *options, *toggleHide, *helpMessage, *mixwellHelp;
    QAction *encryptWallet, *backupWallet, *changePassphrase, *unlockWallet, *lockWallet;
    QAction *signMessage, *verifyMessage, *sendingAddresses, *receivingAddresses, *openURI;
    QAction *information, *console, *graph, *peers, *repair;
    QAction *confEditor, *mnConfEditor, *backups;

private:
    QList<QAction*> pagesOfIconMenu;  // these trigger those in `pages`

    QAction* add(const QString& name, const QIcon& icon, const QString& text,
                 const QString& statusTip) const;
    void addPages();
    void addProgramActions();
    void addWalletActions();
    void addTools();
    QList<QAction*> tools() const;
    QMenu* newMenu(const QList<QAction*>& entries) const;

    QWidget* const window;
};
