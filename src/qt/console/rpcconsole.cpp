/*
 * Gathers the tabs in one widget and passes the client model on to those that use it. A model
 * reaches the tabs before the console's executor starts; with null, the tabs are told first and
 * the commands are stopped last. Saving and restoring the geometry and closing with Escape apply
 * only while the widget is a window of its own.
 */
#include "qt/console/rpcconsole.h"

#include "qt/console/consoletab.h"
#include "qt/console/informationtab.h"
#include "qt/console/peerstab.h"
#include "qt/console/repairtab.h"
#include "qt/console/traffictab.h"
#include "qt/models/clientmodel.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"

#include <QBoxLayout>
#include <QKeyEvent>
#include <QTabWidget>

namespace
{
constexpr char GEOMETRY_KEY[] = "nRPCConsoleWindow";
constexpr QSize DEFAULT_SIZE(769, 485);
}  // namespace

RPCConsole::RPCConsole(QWidget* parent)
    : QWidget(parent),
      tabWidget(GUIUtil::named<QTabWidget>("tabWidget")),
      information(new InformationTab),
      console(new ConsoleTab),
      traffic(new TrafficTab),
      peers(new PeersTab)
{
    setObjectName("RPCConsole");
    setWindowTitle(tr("Tools window"));
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(16, 4, 16, 14);
    layout->addWidget(tabWidget);

    // The tabs must be added in the order of the enum Tab, because setTabFocus and tabChanged use
    // its values as indexes.
    addTab(information, "tab_info", tr("&Information"));
    addTab(console, "tab_console", tr("&Console"));
    addTab(traffic, "tab_nettraffic", tr("&Network Traffic"));
    addTab(peers, "tab_peers", tr("&Peers"));
    addTab(new RepairTab([this](const QStringList& args) { Q_EMIT handleRestart(args); }),
           "tab_repair", tr("&Wallet Repair"));
    // Connected only now, because adding the first tab already changes the current one.
    connect(tabWidget, &QTabWidget::currentChanged, this, &RPCConsole::tabChanged);
}

RPCConsole::~RPCConsole()
{
    // The tabs are deleted later, and each one that goes changes the current one.
    tabWidget->disconnect(this);
}

void RPCConsole::addTab(QWidget* tab, const QString& name, const QString& title)
{
    // The tab must have its layout by now, since the next line uses it untested.
    tab->setObjectName(name);
    tab->layout()->setContentsMargins(0, 12, 0, 0);
    tabWidget->addTab(tab, title);
}

void RPCConsole::setClientModel(ClientModel* model)
{
    information->setClientModel(model);
    traffic->setClientModel(model);
    if (model) {
        peers->setModels(model->getPeerTableModel(), model->getBanTableModel());
        console->startExecutor();
    } else {
        peers->setModels(nullptr, nullptr);
        stopCommands();
    }
}

void RPCConsole::stopCommands()
{
    // The executor goes first, so that no console command is still running when the timers stop.
    console->stopExecutor();
    rpcTimers.stop();
}

void RPCConsole::setTabFocus(Tab tab)
{
    tabWidget->setCurrentIndex(tab);
}

void RPCConsole::concealSecrets()
{
    console->concealSecrets();
}

void RPCConsole::tabChanged(int tab)
{
    if (tab == TAB_CONSOLE) {
        console->setFocus();
    } else if (tab != TAB_PEERS) {
        // Going from the peers to the console keeps the selected peer; the other tabs clear it.
        peers->clearSelectedNode();
    }
}

void RPCConsole::showEvent(QShowEvent* event)
{
    // Spontaneous events come from the window system, for instance when a minimized window
    // returns. Restoring then would undo a move or resize made since the last save.
    if (!isWindow() || event->spontaneous()) return;
    GUIUtil::restoreWindowGeometry(GEOMETRY_KEY, DEFAULT_SIZE, this);
}

void RPCConsole::hideEvent(QHideEvent*)
{
    if (isWindow()) GUIUtil::saveWindowGeometry(GEOMETRY_KEY, this);
}

void RPCConsole::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Escape && isWindow()) {
        close();
    } else {
        // The base class ignores the key, so it travels on to the parent widget.
        QWidget::keyPressEvent(event);
    }
}
