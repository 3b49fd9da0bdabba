#pragma once

#include <QCoreApplication>
#include <QWidget>

class ClientModel;
class QLabel;
class QLayout;
class TrafficGraphWidget;

// The graph of the network traffic with its range, and the totals.
class TrafficTab : public QWidget
{
    Q_DECLARE_TR_FUNCTIONS(RPCConsole)

public:
    TrafficTab();

    void setClientModel(ClientModel* model);

    // In the largest unit that it fills, rounded down.
    static QString FormatBytes(quint64 bytes);

private:
    QLayout* buildControls();
    QWidget* buildTotals();
    void updateTrafficStats(quint64 totalBytesIn, quint64 totalBytesOut);

    TrafficGraphWidget* const trafficGraph;
    QLabel* const lblBytesIn;
    QLabel* const lblBytesOut;
};
