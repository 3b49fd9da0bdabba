#include "qt/window/mainactions.h"

#include "qt/models/walletmodel.h"
#include "qt/util/guiutil.h"
#include "qt/window/walletview.h"

#include <QActionGroup>
#include <QMenu>
#include <QRegularExpression>
#include <QStyle>

using GUIUtil::themeIcon;

namespace
{
constexpr QAction* SEPARATOR = nullptr;

void Fill(QMenu* menu, const QList<QAction*>& entries)
{
    for (QAction* entry : entries) {
        if (entry == SEPARATOR) {
            menu->addSeparator();
        } else {
            menu->addAction(entry);
        }
    }
}
}  // namespace

MainActions::MainActions(QWidget* window) : window(window)
{
    addPages();
    addProgramActions();
    addWalletActions();
    addTools();
    setWalletActionsEnabled(false);
    setNodeActionsEnabled(false);
}

QAction* MainActions::add(const QString& name, const QIcon& icon, const QString& text,
                          const QString& statusTip) const
{
    auto* action = new QAction(icon, text, window);
    action->setObjectName(name + "Action");
    action->setStatusTip(statusTip);
    return action;
}

void MainActions::addPages()
{
    auto* group = new QActionGroup(window);
    for (const WalletView::Page& page : WalletView::pages()) {
        QAction* action = add(page.name, themeIcon(page.icon), page.text, page.tip);
        action->setToolTip(page.tip);
        action->setShortcut(QKeySequence(int{Qt::CTRL} | page.key));
        action->setCheckable(true);
        // The toolkit would drop the blanks that part the text from the icon, and keep the "(O)"
        // of a Chinese accelerator, which a page's button does not have.
        action->setIconText("  " + action->iconText().remove(QRegularExpression(R"(\(\w\)$)")));
        pages << group->addAction(action);
        if (page.inIconMenu) {
            QAction* entry =
                add(page.name + QString("Menu"), action->icon(), page.text.trimmed(), page.tip);
            QObject::connect(entry, &QAction::triggered, action, &QAction::trigger);
            pagesOfIconMenu << entry;
        }
    }
}

void MainActions::addProgramActions()
{
    const QIcon info = window->style()->standardIcon(QStyle::SP_MessageBoxInformation);
    quit = add("quit", themeIcon("quit"), tr("E&xit"), tr("Quit application"));
    about = add("about", themeIcon("about"), tr("&About Kova Core"),
                tr("Show information about Kova Core"));
    aboutQt =
        add("aboutQt", themeIcon("about_qt"), tr("About &Qt"), tr("Show information about Qt"));
    options = add("options", themeIcon("options"), tr("&Options..."),
                  tr("Modify configuration options for Kova Core"));
    toggleHide = add("toggleHide", themeIcon("about"), tr("&Show / Hide"),
                     tr("Show or hide the main Window"));
    helpMessage = add("helpMessage", info, tr("&Command-line options"),
                      tr("Show the Kova Core help message to get a list with possible Kova Core "
                         "command-line options"));
    mixwellHelp = add("mixwellHelp", info, tr("&Mixwell information"),
                      tr("Show the Mixwell basic information"));

    quit->setShortcut(QKeySequence(int{Qt::CTRL} | Qt::Key_Q));
    // A shortcut in a closed menu that hangs on a button would not be heard.
    window->addAction(quit);
    quit->setMenuRole(QAction::QuitRole);
    about->setMenuRole(QAction::AboutRole);
    aboutQt->setMenuRole(QAction::AboutQtRole);
    options->setMenuRole(QAction::PreferencesRole);
    helpMessage->setMenuRole(QAction::NoRole);
    mixwellHelp->setMenuRole(QAction::NoRole);
}

void MainActions::addWalletActions()
{
    encryptWallet = add("encryptWallet", themeIcon("lock_closed"), tr("&Encrypt Wallet..."),
                        tr("Encrypt the private keys that belong to your wallet"));
    encryptWallet->setCheckable(true);
    backupWallet = add("backupWallet", themeIcon("filesave"), tr("&Backup Wallet..."),
                       tr("Backup wallet to another location"));
    changePassphrase = add("changePassphrase", themeIcon("key"), tr("&Change Passphrase..."),
                           tr("Change the passphrase used for wallet encryption"));
    unlockWallet = add("unlockWallet", {}, tr("&Unlock Wallet..."), {});
    unlockWallet->setToolTip(tr("Unlock wallet"));
    lockWallet = add("lockWallet", {}, tr("&Lock Wallet"), {});
    signMessage = add("signMessage", themeIcon("edit"), tr("Sign &message..."),
                      tr("Sign messages with your Kova addresses to prove you own them"));
    verifyMessage =
        add("verifyMessage", themeIcon("transaction_0"), tr("&Verify message..."),
            tr("Verify messages to ensure they were signed with specified Kova addresses"));
    sendingAddresses =
        add("sendingAddresses", themeIcon("address-book"), tr("&Sending addresses..."),
            tr("Show the list of used sending addresses and labels"));
    receivingAddresses =
        add("receivingAddresses", themeIcon("address-book"), tr("&Receiving addresses..."),
            tr("Show the list of used receiving addresses and labels"));
    openURI = add("openURI", window->style()->standardIcon(QStyle::SP_DirOpenIcon),
                  tr("Open &URI..."), tr("Open a kova: URI or payment request"));
}

void MainActions::addTools()
{
    information = add("information", helpMessage->icon(), tr("&Information"),
                      tr("Show diagnostic information"));
    console = add("console", themeIcon("debugwindow"), tr("&Debug console"),
                  tr("Open debugging console"));
    graph =
        add("graph", themeIcon("connect_4"), tr("&Network Monitor"), tr("Show network monitor"));
    peers = add("peers", themeIcon("connect_4"), tr("&Peers list"), tr("Show peers info"));
    repair =
        add("repair", themeIcon("options"), tr("Wallet &Repair"), tr("Show wallet repair options"));
    confEditor = add("confEditor", themeIcon("edit"), tr("Open Wallet &Configuration File"),
                     tr("Open configuration file"));
    mnConfEditor = add("mnConfEditor", themeIcon("edit"), tr("Open &Masternode Configuration File"),
                       tr("Open Masternode configuration file"));
    backups = add("backups", themeIcon("browse"), tr("Show Automatic &Backups"),
                  tr("Show automatically created wallet backups"));
}

QList<QAction*> MainActions::tools() const
{
    return {information, console,    graph,        peers,  repair,
            SEPARATOR,   confEditor, mnConfEditor, backups};
}

QMenu* MainActions::newMenu(const QList<QAction*>& entries) const
{
    auto* menu = new QMenu(window);
    Fill(menu, entries);
    return menu;
}

QMenu* MainActions::fileMenu(bool withWallet) const
{
    if (!withWallet) return newMenu({quit});
    return newMenu({openURI, backupWallet, signMessage, verifyMessage, SEPARATOR, sendingAddresses,
                    receivingAddresses, SEPARATOR, quit});
}

QMenu* MainActions::settingsMenu(bool withWallet) const
{
    if (!withWallet) return newMenu({options});
    return newMenu({encryptWallet, changePassphrase, unlockWallet, lockWallet, SEPARATOR, options});
}

QMenu* MainActions::toolsMenu() const
{
    return newMenu(tools());
}

QMenu* MainActions::helpMenu() const
{
    return newMenu({helpMessage, mixwellHelp, SEPARATOR, about, aboutQt});
}

void MainActions::fillIconMenu(QMenu* menu) const
{
    Fill(menu, QList{toggleHide, SEPARATOR} + pagesOfIconMenu +
                   QList{SEPARATOR, signMessage, verifyMessage, SEPARATOR, options});
    Fill(menu, tools());
}

void MainActions::setWalletActionsEnabled(bool enabled) const
{
    for (QAction* action :
         pages + pagesOfIconMenu +
             QList{encryptWallet, backupWallet, changePassphrase, signMessage, verifyMessage,
                   sendingAddresses, receivingAddresses, openURI}) {
        action->setEnabled(enabled);
    }
}

void MainActions::setNodeActionsEnabled(bool enabled) const
{
    for (QAction* action :
         {information, console, graph, peers, repair, about, options, toggleHide}) {
        action->setEnabled(enabled);
    }
}

void MainActions::followEncryptionStatus(int status) const
{
    if (status < WalletModel::Unencrypted || status > WalletModel::Unlocked) return;
    const bool encrypted = status != WalletModel::Unencrypted;
    encryptWallet->setChecked(encrypted);
    encryptWallet->setEnabled(!encrypted);
    changePassphrase->setEnabled(encrypted);
    unlockWallet->setVisible(encrypted && status != WalletModel::Unlocked);
    lockWallet->setVisible(encrypted && status != WalletModel::Locked);
}
