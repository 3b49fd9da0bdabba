#pragma once

#include "qt/models/history/transactionrecord.h"

#include <QByteArrayList>
#include <QThread>

#include <memory>
#include <set>
#include <span>

// One row of the overview's list of assets.
struct AssetBalance {
    CAmount amount = 0;
    CAmount unconfirmedAmount = 0;
    CAmount lockedAmount = 0;
    int decimals = 0;
    QString unit = QStringLiteral("KOVA");
    std::string assetName;
    uint256 id = {};
};

Q_DECLARE_METATYPE(AssetBalance)

// The thread that turns the wallet's transactions into rows of the history: all of them once, and
// then each one that changes. It holds cs_main and the wallet's lock for a few at a time.
//
// Owned by the wallet model. It listens to the wallet from its construction, and its destructor
// joins the thread. Signals are emitted on the thread; their types are registered here.
class CUpdateTransaction : public QThread
{
    Q_OBJECT

public:
    explicit CUpdateTransaction(CWallet* wallet, QObject* parent = nullptr);
    ~CUpdateTransaction() override;

    // Starts the thread, which reads the whole history and follows the changes from then on. A
    // second call reads it again. Never waits.
    void startMonitor();

Q_SIGNALS:
    // For TransactionTableModel::setRecords of each of the five models: the newest rows of each.
    void historyLoaded(const QList<TransactionRecord>& records);
    // For TransactionTableModel::updateTransactions of each. At most four times a second, so that
    // the receiver need not collect them.
    void updateAllTransaction(const HistoryChanges& changes);

    // These follow either of the two, and name only the assets that it touched.
    void updateAssetDisplayInfo(const QList<AssetsDisplayInfo>& listAssetDisplay);
    // Also when a block ends the lock of an asset's output.
    void updateOverviePage(const QList<AssetBalance>& listAssetBalance);
    // The assets that this wallet issued, and those of them that may be given more candy.
    void updateAssetPage(const QByteArrayList& listAsset);
    void updateCandyPage(const QByteArrayList& listAsset);

private:
    class Queue;
    struct Notice {
        uint256 hash;
        bool announce = false;
    };

    void run() override;
    void loadHistory();
    void followChanges();
    // Adds the rows of these transactions, under one hold of the locks. One that cannot be read is
    // logged and left out.
    void decompose(std::span<const Notice> batch, HistoryChanges& changes, HistoryAssets& assets);
    void reportAssets(const HistoryAssets& assets);
    void RefreshOverviewPageData(const std::vector<uint256>& ids);
    void RefreshIssuedAssets(const std::map<std::string, CAssetData>& issued);

    CWallet* const wallet;
    // Shared with the wallet's listeners, which may still be running when this object goes.
    const std::shared_ptr<Queue> queue;

    // Of the thread: the assets with a locked balance, and the height at which they were counted.
    std::set<uint256> lockedAssets;
    int lockedAssetsHeight = -1;
};
