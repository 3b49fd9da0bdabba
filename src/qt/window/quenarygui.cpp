#include "qt/window/quenarygui.h"

#include "qt/console/rpcconsole.h"
#include "qt/dialogs/helpmessagedialog.h"
#include "qt/models/clientmodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/platform/desktop.h"
#include "qt/platform/notificator.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/networkstyle.h"
#include "qt/window/mainstatusbar.h"
#include "qt/window/modaloverlay.h"
#include "qt/window/titlebar.h"
#include "qt/window/unitdisplaystatusbarcontrol.h"
#include "qt/window/walletview.h"
#include "qt/window/windowedges.h"
#include "util/options.h"

#include <QAction>
#include <QApplication>
#include <QBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QScreen>
#include <QShortcut>
#include <QStackedWidget>
#include <QSystemTrayIcon>
#include <QTimer>
#include <QToolButton>

namespace
{
constexpr int WARNING_POLL_MS = 4000;

bool IsScreenSmall()
{
    const QSize screen = QApplication::primaryScreen()->size();
    return screen.width() < 1148 || screen.height() <= 784;
}

template <typename Layout>
Layout* Tight(Layout* layout)
{
    layout->setContentsMargins({});
    layout->setSpacing(0);
    return layout;
}
}  // namespace

QuenaryGUI::QuenaryGUI(const NetworkStyle* networkStyle, QWidget* parent)
    : QMainWindow(parent, Qt::FramelessWindowHint | Qt::WindowMinMaxButtonsHint),
      enableWallet(!GetBoolOption("-disablewallet")),
      actions(this),
      rpcConsole(std::make_unique<RPCConsole>()),
      titleBar(new TitleBar(this)),
      indicators(new MainStatusBar(enableWallet, this))
{
    MacDockIconHandler::instance()->setIcon(networkStyle->getAppIcon());
    setWindowTitle(composeTitle(networkStyle));
    setAcceptDrops(true);

    createTitleBar();
    createCentralWidget();
    setStatusBar(indicators);
    createTrayIcon(networkStyle);

    connectProgramActions();
    connectConsole();
    subscribeToCoreSignals();
    edges = std::make_unique<WindowEdges>(this);
    restorePlace();
    if (IsScreenSmall()) setWindowState(Qt::WindowMaximized);
}

QuenaryGUI::~QuenaryGUI()
{
    bridge.close();
    trayIcon->hide();
    MacDockIconHandler::cleanup();
}

QString QuenaryGUI::composeTitle(const NetworkStyle* networkStyle) const
{
    QString title = tr("Kova Core") + " - " + (enableWallet ? tr("Wallet") : tr("Node"));
    const QString custom = QString::fromStdString(GetTextOption("-windowtitle"));
    if (!custom.isEmpty()) title += " - " + custom;
    return title + " " + networkStyle->getTitleAddText();
}

void QuenaryGUI::createTitleBar()
{
    titleBar->setContent(tr("Kova Core") + "-" + tr("Wallet"));
    titleBar->setButtonType(TitleBar::MinMaxClose);
    titleBar->createFileMenu(actions.fileMenu(enableWallet));
    titleBar->createSettingsMenu(actions.settingsMenu(enableWallet));
    if (enableWallet) titleBar->createToolsMenu(actions.toolsMenu());
    titleBar->createHelpMenu(actions.helpMenu());

    connect(titleBar, &TitleBar::sigMinButtonClicked, this, &QuenaryGUI::showMinimized);
    connect(titleBar, &TitleBar::sigRestoreButtonClicked, this, &QuenaryGUI::showNormal);
    connect(titleBar, &TitleBar::sigMaxButtonClicked, this, &QuenaryGUI::showMaximized);
    connect(titleBar, &TitleBar::sigCloseButtonClicked, this, &QuenaryGUI::onCloseButtonClicked);
}

void QuenaryGUI::createCentralWidget()
{
    auto* body = new QWidget;
    body->setObjectName("MainBody");
    if (enableWallet) {
        body->setLayout(createPages());
    } else {
        rpcConsole->setWindowFlags(Qt::Widget);
        Tight(new QVBoxLayout(body))->addWidget(rpcConsole.get());
    }
    // Not over the title bar: that is the only way to move and close the window.
    modalOverlay = new ModalOverlay(body);

    auto* central = new QWidget;
    central->setObjectName("MainWidget");
    auto* rows = Tight(new QVBoxLayout(central));
    rows->setContentsMargins(1, 1, 1, 0);
    rows->addWidget(titleBar);
    rows->addWidget(body, 1);
    setCentralWidget(central);
}

QLayout* QuenaryGUI::createPages()
{
    centralTitle = GUIUtil::named<QLabel>("centralTitle");
    auto* note = GUIUtil::withRole("caption", new QLabel(tr("No wallet has been loaded.")));
    note->setAlignment(Qt::AlignCenter);
    walletArea = new QStackedWidget;
    walletArea->addWidget(note);

    auto* page = Tight(new QVBoxLayout);
    page->addWidget(centralTitle);
    page->addWidget(walletArea, 1);
    auto* columns = Tight(new QHBoxLayout);
    columns->addWidget(createPageBar());
    columns->addLayout(page, 1);
    return columns;
}

// Plain buttons, which shrink on a low screen where a tool bar would hide the last ones.
QWidget* QuenaryGUI::createPageBar()
{
    auto* bar = new QWidget;
    bar->setObjectName("QuenaryGUIToolBar");
    bar->setAccessibleName(tr("Tabs toolbar"));
    auto* rows = Tight(new QVBoxLayout(bar));
    for (QAction* page : actions.pages) {
        auto* button = new QToolButton;
        button->setDefaultAction(page);
        button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        button->setFocusPolicy(Qt::NoFocus);
        button->setIconSize({15, 15});
        button->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
        rows->addWidget(button, 100);
    }
    auto* ornament = new QWidget;
    ornament->setObjectName("ornament");
    rows->addWidget(ornament, 1);
    return bar;
}

void QuenaryGUI::createTrayIcon(const NetworkStyle* networkStyle)
{
    trayMenu = new QMenu(this);
    trayMenu->setObjectName("trayMenu");
    trayIcon = new QSystemTrayIcon(networkStyle->getTrayAndWindowIcon(), this);
    trayIcon->setToolTip(tr("Kova Core client") + " " + networkStyle->getTitleAddText());
    trayIcon->setContextMenu(trayMenu);
    connect(trayIcon, &QSystemTrayIcon::activated, this, &QuenaryGUI::onTrayIconActivated);
    notificator = new Notificator(QApplication::applicationName(), trayIcon, this);
}

void QuenaryGUI::connectProgramActions()
{
    const auto on = [this](QAction* action, auto handler) {
        connect(action, &QAction::triggered, this, handler);
    };
    on(actions.quit, &QApplication::quit);
    on(actions.aboutQt, &QApplication::aboutQt);
    on(actions.options, &QuenaryGUI::optionsClicked);
    on(actions.toggleHide, &QuenaryGUI::toggleHidden);
    on(actions.confEditor, &GUIUtil::openConfigfile);
    on(actions.mnConfEditor, &GUIUtil::openMNConfigfile);
    on(actions.backups, &GUIUtil::showBackups);
    on(actions.about, [this] { HelpMessageDialog(this, HelpMessageDialog::AboutMode).exec(); });
    on(actions.mixwellHelp,
       [this] { HelpMessageDialog(this, HelpMessageDialog::MixingInfoMode).exec(); });
    on(actions.helpMessage, [this] {
        if (!helpMessageDialog) {
            helpMessageDialog = new HelpMessageDialog(this, HelpMessageDialog::CommandLineMode);
        }
        helpMessageDialog->show();
    });
}

void QuenaryGUI::connectConsole()
{
    const auto on = [this](QAction* action, Qt::Key key, RPCConsole::Tab tab) {
        const auto showTab = [this, tab] { showDebugWindow(tab); };
        connect(action, &QAction::triggered, this, showTab);
        connect(new QShortcut(int{Qt::CTRL} | int{Qt::SHIFT} | key, this), &QShortcut::activated,
                this, showTab);
    };
    on(actions.information, Qt::Key_I, RPCConsole::TAB_INFO);
    on(actions.console, Qt::Key_C, RPCConsole::TAB_CONSOLE);
    on(actions.graph, Qt::Key_G, RPCConsole::TAB_GRAPH);
    on(actions.peers, Qt::Key_P, RPCConsole::TAB_PEERS);
    on(actions.repair, Qt::Key_R, RPCConsole::TAB_REPAIR);
    connect(indicators, &MainStatusBar::connectionsClicked, actions.peers, &QAction::trigger);
    connect(rpcConsole.get(), &RPCConsole::handleRestart, this, &QuenaryGUI::handleRestart);
}

void QuenaryGUI::setClientModel(ClientModel* model)
{
    clientModel = model;
    if (model) {
        attachClientModel();
    } else {
        actions.toggleHide->setEnabled(false);
        trayMenu->clear();
        MacDockIconHandler::instance()->dockMenu()->clear();
        MacDockIconHandler::instance()->setMainWindow(nullptr);
        rpcConsole->hide();
        if (helpMessageDialog) helpMessageDialog->hide();
        showProgress({}, 100);
    }
    rpcConsole->setClientModel(model);
}

void QuenaryGUI::attachClientModel()
{
    actions.fillIconMenu(trayMenu);
    actions.fillIconMenu(MacDockIconHandler::instance()->dockMenu());
    MacDockIconHandler::instance()->setMainWindow(this);

    const auto on = [this](auto signal, auto slot) { connect(clientModel, signal, this, slot); };
    on(&ClientModel::numConnectionsChanged, &QuenaryGUI::updateNetworkState);
    on(&ClientModel::networkActiveChanged, &QuenaryGUI::updateNetworkState);
    on(&ClientModel::numBlocksChanged, &QuenaryGUI::setNumBlocks);
    on(&ClientModel::additionalDataSyncProgressChanged, &QuenaryGUI::setAdditionalDataSyncProgress);
    on(&ClientModel::message, &QuenaryGUI::message);
    on(&ClientModel::showProgress, &QuenaryGUI::showProgress);
    connect(clientModel, &ClientModel::alertsChanged, indicators, &MainStatusBar::showWarning);
    // Most warnings come and go without a notice.
    const auto showWarnings = [this, model = clientModel] {
        indicators->showWarning(model->getStatusBarWarnings());
    };
    auto* const warningPoll = new QTimer(clientModel);
    connect(warningPoll, &QTimer::timeout, indicators, showWarnings);
    connect(warningPoll, &QTimer::timeout, this, &QuenaryGUI::updateAge);
    warningPoll->start(WARNING_POLL_MS);

    showWarnings();
    updateNetworkState();
    modalOverlay->setKnownBestHeight(
        clientModel->getHeaderTipHeight(),
        QDateTime::fromSecsSinceEpoch(clientModel->getHeaderTipTime()));
    showLastBlock();
    // The stages after the chain may have begun, or ended, before this window was connected.
    setAdditionalDataSyncProgress(0);

    OptionsModel* options = clientModel->getOptionsModel();
    indicators->unitControl()->setOptionsModel(options);
    connect(options, &OptionsModel::hideTrayIconChanged, this, &QuenaryGUI::setTrayIconVisible);
    setTrayIconVisible(options->getHideTrayIcon());
}

void QuenaryGUI::setWalletModel(WalletModel* model)
{
    actions.setWalletActionsEnabled(model);
    delete std::exchange(walletView, nullptr);
    if (!model) return;
    walletView = new WalletView(clientModel, model);
    walletArea->setCurrentIndex(walletArea->addWidget(walletView));
    connectWallet();
    setEncryptionStatus(model->getEncryptionStatus());
    setHDStatus(model->hdEnabled());
    showPage(0);
}

void QuenaryGUI::connectWallet()
{
    const auto on = [this](QAction* action, auto handler) {
        connect(action, &QAction::triggered, walletView, handler);
    };
    for (int index = 0; index < actions.pages.size(); ++index) {
        on(actions.pages[index], [this, index] {
            showNormalIfMinimized();
            showPage(index);
        });
    }
    on(actions.encryptWallet, [this](bool encrypt) {
        walletView->encryptWallet(encrypt);
        // The action has checked itself, whatever the user did then.
        setEncryptionStatus(walletView->walletModel->getEncryptionStatus());
    });
    on(actions.backupWallet, &WalletView::backupWallet);
    on(actions.changePassphrase, &WalletView::changePassphrase);
    on(actions.unlockWallet, [this] { walletView->unlockWallet(); });
    on(actions.lockWallet, &WalletView::lockWallet);
    on(actions.signMessage, &WalletView::signMessage);
    on(actions.verifyMessage, &WalletView::verifyMessage);
    on(actions.sendingAddresses, &WalletView::usedSendingAddresses);
    on(actions.receivingAddresses, &WalletView::usedReceivingAddresses);
    on(actions.openURI, [this] { openClicked(); });

    connect(indicators, &MainStatusBar::progressClicked, walletView,
            [this] { showModalOverlay(); });
    connect(walletView, &WalletView::message, this, &QuenaryGUI::message);
    connect(walletView, &WalletView::incomingTransaction, this, &QuenaryGUI::incomingTransaction);
    const WalletModel* model = walletView->walletModel;
    connect(model, &WalletModel::message, this, &QuenaryGUI::message);
    connect(model, &WalletModel::encryptionStatusChanged, this, &QuenaryGUI::setEncryptionStatus);
}

void QuenaryGUI::showPage(int index)
{
    actions.pages[index]->setChecked(true);
    centralTitle->setText(actions.pages[index]->iconText().trimmed());
    walletView->setCurrentIndex(index);
}
