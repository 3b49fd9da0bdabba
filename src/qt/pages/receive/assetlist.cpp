#include "qt/pages/receive/assetlist.h"

#include "assets/queries.h"
#include "chain/synchooks.h"
#include "storage/indexrecords.h"
#include "util/log.h"
#include "util/ui_interface.h"

#include <QTimer>

#include <utility>

static constexpr int PAUSE_MILLISECONDS = 1000;

AssetList::AssetList()
{
    bridge.forward(uiInterface.NotifyAssetsFound, [this](const std::vector<uint256>& ids) {
        pendingIds.insert(pendingIds.end(), ids.begin(), ids.end());
    });
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &AssetList::RefreshReceiveCoinsData);
    timer->start(PAUSE_MILLISECONDS);
    RefreshReceiveCoinsData();
}

void AssetList::RefreshReceiveCoinsData()
{
    // Blocks announce their assets only once the chain is synchronised.
    const bool synced = IsBlockchainSynced();
    if (synced && !wasSynced) reload = true;
    wasSynced = synced;
    if (busy || (!reload && pendingIds.empty())) return;

    busy = true;
    job.start([all = std::exchange(reload, false),
               ids = std::exchange(pendingIds, {})] { return lookUp(all, ids); },
              [this](const Assets& batch) {
                  busy = false;
                  updateAssetsInfo(batch);
              });
}

AssetList::Assets AssetList::lookUp(bool all, std::vector<uint256> ids)
{
    Assets batch;
    try {
        if (all) GetAssetListInfo(ids, true);
        for (const uint256& id : ids) {
            if (id.IsNull()) continue;
            CAssetId_AssetInfo_IndexValue record;
            const bool inChain = GetAssetInfoByAssetId(id, record, false);
            if (!inChain && !GetAssetInfoByAssetId(id, record, true)) continue;

            const CAssetData& data = record.assetData;
            Asset& asset = batch[data.assetName];
            if (!asset.inChain) {
                asset = {data.decimals, QString::fromStdString(data.assetUnit), inChain, id};
            }
        }
    } catch (const std::exception& e) {
        LogPrintError("The list of assets cannot be read: %s", e.what());
    }
    return batch;
}

void AssetList::updateAssetsInfo(const Assets& batch)
{
    QMap<std::string, uint256> ids;
    for (auto found = batch.begin(); found != batch.end(); ++found) {
        // Another issue than the pool's may have won the name.
        if (known.contains(found.key()) && !found->inChain) continue;
        known.insert(found.key(), *found);
        ids.insert(found.key(), found->id);
    }
    if (!ids.isEmpty()) Q_EMIT refreshAssetsInfo(ids);
}
