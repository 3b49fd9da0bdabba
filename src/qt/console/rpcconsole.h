#pragma once

#include <QWidget>

class ClientModel;
class PlatformStyle;

// The debug window; with the wallet disabled it is a part of the main window instead.
//
// Owned by the main window, from before the node starts until after it has stopped. Window thread
// only.
class RPCConsole : public QWidget
{
    Q_OBJECT

public:
    enum Tab { TAB_INFO, TAB_CONSOLE, TAB_GRAPH, TAB_PEERS, TAB_REPAIR };

    RPCConsole(const PlatformStyle* platformStyle, QWidget* parent);

    // After null nothing here uses the model or the node any more.
    void setClientModel(ClientModel* model);
    void setTabFocus(Tab tab);

Q_SIGNALS:
    // The arguments of the next process, without the program's name.
    void handleRestart(const QStringList& args);
};
