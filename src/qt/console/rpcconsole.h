#pragma once

#include "qt/console/timers.h"

#include <QWidget>

class ClientModel;
class ConsoleTab;
class InformationTab;
class PeersTab;
class QTabWidget;
class TrafficTab;

// The debug window; with the wallet disabled it is a part of the main window instead. Each tab is
// a class of its own, and all are translated in this one's context.
//
// Owned by the main window, from before the node starts until after it has stopped. Window thread
// only.
class RPCConsole : public QWidget
{
    Q_OBJECT

public:
    enum Tab { TAB_INFO, TAB_CONSOLE, TAB_GRAPH, TAB_PEERS, TAB_REPAIR };

    explicit RPCConsole(QWidget* parent = nullptr);
    ~RPCConsole() override;

    // Null is for the end of the program: it interrupts a running command and waits for it. After
    // that nothing here uses the model or the node any more.
    void setClientModel(ClientModel* model);
    // The same for the commands alone. Leaves the widgets as they are.
    void stopCommands();
    void setTabFocus(Tab tab);
    // When the wallet is locked.
    void concealSecrets();

Q_SIGNALS:
    // The arguments of the next process, without the program's name.
    void handleRestart(const QStringList& args);

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void addTab(QWidget* tab, const QString& name, const QString& title);
    void tabChanged(int tab);

    QtRPCTimerInterface rpcTimers;
    QTabWidget* const tabWidget;
    InformationTab* const information;
    ConsoleTab* const console;
    TrafficTab* const traffic;
    PeersTab* const peers;
};
