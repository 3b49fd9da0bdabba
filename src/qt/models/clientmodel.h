#pragma once

#include "qt/util/nodebridge.h"

#include <QDateTime>
#include <QObject>
#include <QString>

#include <atomic>

class BanTableModel;
class CBlockIndex;
class OptionsModel;
class PeerTableModel;
class uint256;

// The node as the windows see it. Made once the node has started, deleted before it stops.
//
// Window thread only. Nothing but the constructor waits for cs_main: the answers about the chain
// are what the node last announced.
class ClientModel : public QObject
{
    Q_OBJECT

public:
    enum NumConnections {
        CONNECTIONS_NONE = 0,
        CONNECTIONS_IN = 1,
        CONNECTIONS_OUT = 2,
        CONNECTIONS_ALL = 3,
    };
    enum BlockSource {
        BLOCK_SOURCE_NONE,
        BLOCK_SOURCE_REINDEX,
        BLOCK_SOURCE_DISK,
        BLOCK_SOURCE_NETWORK,
    };

    // The options model is not owned.
    explicit ClientModel(OptionsModel* optionsModel, QObject* parent = nullptr);
    ~ClientModel() override;

    OptionsModel* getOptionsModel() const { return optionsModel; }
    PeerTableModel* getPeerTableModel() const { return peerTableModel; }
    BanTableModel* getBanTableModel() const { return banTableModel; }

    // -1 for an empty chain.
    int getNumBlocks() const;
    // That of the genesis block for an empty chain.
    QDateTime getLastBlockDate() const;
    // From 0 to 1, at that block; at the tip for null.
    double getVerificationProgress(const CBlockIndex* tip = nullptr) const;
    // Both -1 while no header is known.
    int getHeaderTipHeight() const { return headerTipHeight; }
    int64_t getHeaderTipTime() const { return headerTipTime; }
    bool inInitialBlockDownload() const { return initialDownload; }
    BlockSource getBlockSource() const;

    // All 0 or false without a connection manager.
    int getNumConnections(unsigned int flags = CONNECTIONS_ALL) const;
    quint64 getTotalBytesRecv() const;
    quint64 getTotalBytesSent() const;
    bool getNetworkActive() const;

    QString getMasternodeCountString() const;
    // Plain text.
    QString getStatusBarWarnings() const;

    QString formatFullVersion() const;
    QString formatSubVersion() const;
    QString clientName() const;
    QString formatClientStartupTime() const;
    QString dataDir() const;

Q_SIGNALS:
    void numConnectionsChanged(int count);
    void strMasternodesChanged(const QString& strMasternodes);
    // During the initial download at most once a second for blocks, and once for headers.
    void numBlocksChanged(int count, const QDateTime& blockDate, double nVerificationProgress,
                          bool header);
    void additionalDataSyncProgressChanged(double nSyncProgress);
    void mempoolSizeChanged(long count, size_t mempoolSizeInBytes);
    void networkActiveChanged(bool networkActive);
    void alertsChanged(const QString& warnings);
    void bytesChanged(quint64 totalBytesIn, quint64 totalBytesOut);
    // The text is plain; the style is that of CClientUIInterface.
    void message(const QString& title, const QString& message, unsigned int style);
    void showProgress(const QString& title, int nProgress);
    // The height of the second protocol version was reached. Always false: nothing is reloaded.
    void updateForbitChanged(bool updateAsset);

private:
    void subscribeToCoreSignals();
    // On the thread that announces the tip.
    void noteTip(bool initialSync, const CBlockIndex* index, bool header);
    void updateTimer();
    void updateMnTimer();
    void updateAlert(const uint256& hash, bool isNew);

    OptionsModel* const optionsModel;
    PeerTableModel* const peerTableModel;
    BanTableModel* const banTableModel;
    QString masternodeCountText;

    // Written by the node's threads. Entries of the block index live as long as the node.
    std::atomic<const CBlockIndex*> blockTip{nullptr};
    std::atomic<int> headerTipHeight{-1};
    std::atomic<int64_t> headerTipTime{-1};
    std::atomic<bool> initialDownload{true};
    std::atomic<int64_t> lastBlockTipNotifyTime{0};
    std::atomic<int64_t> lastHeaderTipNotifyTime{0};

    NodeBridge bridge;
};
