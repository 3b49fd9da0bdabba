#pragma once

#include <QCoreApplication>
#include <QWidget>

class ClientModel;
class QDateTime;
class QLabel;
class QLayout;

// The program, its network, its chain and its memory pool in figures.
class InformationTab : public QWidget
{
    Q_DECLARE_TR_FUNCTIONS(RPCConsole)

public:
    InformationTab();

    // After null the figures stay as they are.
    void setClientModel(ClientModel* model);

private:
    QLayout* buildFields();
    QLayout* buildLogButton();
    void updateNetworkState();
    void setNumBlocks(int count, const QDateTime& blockDate, double progress, bool headers);
    void setMempoolSize(long numberOfTxs, size_t dynUsage);

    ClientModel* clientModel = nullptr;
    QLabel *clientName, *clientVersion, *clientUserAgent, *dataDir, *startupTime;
    QLabel *networkName, *numberOfConnections, *masternodeCount;
    QLabel *numberOfBlocks, *lastBlockTime, *mempoolNumberTxs, *mempoolSize;
};
