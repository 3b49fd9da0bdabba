#pragma once

#include "qt/util/backgroundjob.h"
#include "qt/util/nodebridge.h"
#include "util/uint256.h"

#include <QMap>
#include <QObject>
#include <QString>

#include <string>
#include <vector>

// Every asset that the node knows, in the chain or in the pool. None ever leaves the list.
//
// Window thread only. Make it after the node has started and delete it before the node stops: the
// records are looked up on a thread of its own, which it joins.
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
    using Assets = QMap<std::string, Asset>;  // by exact name

    AssetList();

    const Assets& assets() const { return known; }

Q_SIGNALS:
    // The assets that are new, or whose record is now the chain's, by name. At most once a second.
    void refreshAssetsInfo(const QMap<std::string, uint256>& ids);

private:
    void RefreshReceiveCoinsData();
    // For the job's thread.
    static Assets lookUp(bool all, std::vector<uint256> ids);
    void updateAssetsInfo(const Assets& batch);

    Assets known;
    std::vector<uint256> pendingIds;  // announced by blocks
    bool reload = true;
    bool wasSynced = false;
    bool busy = false;
    BackgroundJob job;
    NodeBridge bridge;
};
