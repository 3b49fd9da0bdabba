#pragma once

#include "qt/util/nodebridge.h"
#include "util/uint256.h"

#include <QMap>
#include <QObject>
#include <QString>
#include <QStringList>

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

// Every asset that the node knows, in the chain or in the pool. None ever leaves the list.
//
// Window thread only. The records are looked up on a thread of its own, which it joins; make it
// after the node has started and delete it before the node stops.
class AssetList : public QObject
{
    Q_OBJECT

public:
    struct Asset {
        int decimals = 0;
        QString unit;  // the issuer's text
        bool inChain = false;
        uint256 id = {};
    };
    using Assets = QMap<QString, Asset>;  // by exact name

    AssetList();
    ~AssetList() override;

    const Assets& assets() const { return known; }

Q_SIGNALS:
    // The assets that are new, or whose record is now the chain's. At most once a second.
    void refreshAssetsInfo(const QStringList& names);

private:
    // These three run on the list's thread.
    void RefreshReceiveCoinsData();
    std::vector<uint256> takeIds(bool all);
    Assets lookUp(const std::vector<uint256>& ids) const;

    void updateAssetsInfo(const Assets& batch);

    Assets known;

    std::mutex cs_receive;
    std::vector<uint256> pendingIds;  // announced by blocks; guarded by cs_receive
    std::atomic<bool> stopping{false};
    std::condition_variable stopSignal;
    std::thread thread;
    NodeBridge bridge;
};
