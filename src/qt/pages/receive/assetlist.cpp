#include "qt/pages/receive/assetlist.h"

#include "assets/queries.h"
#include "chain/synchooks.h"
#include "storage/indexrecords.h"
#include "util/log.h"
#include "util/threads.h"
#include "util/ui_interface.h"

#include <chrono>
#include <utility>

static constexpr std::chrono::seconds PAUSE{1};
static constexpr int LOWEST_PRIORITY = 20;

AssetList::AssetList()
{
    bridge.listen(uiInterface.NotifyAssetsFound, [this](const std::vector<uint256>& ids) {
        const std::lock_guard lock(cs_receive);
        pendingIds.insert(pendingIds.end(), ids.begin(), ids.end());
    });
    thread = std::thread(&AssetList::RefreshReceiveCoinsData, this);
}

AssetList::~AssetList()
{
    {
        const std::lock_guard lock(cs_receive);
        stopping = true;
    }
    stopSignal.notify_one();
    thread.join();
}

void AssetList::RefreshReceiveCoinsData()
{
    SetThreadPriority(LOWEST_PRIORITY);
    RenameThread("RefreshReceiveCoinsData");

    bool reload = true;
    bool wasSynced = false;
    while (!stopping) {
        // Blocks announce their assets only once the chain is synchronised.
        const bool synced = IsBlockchainSynced();
        if (synced && !wasSynced) reload = true;
        wasSynced = synced;

        try {
            const Assets batch = lookUp(takeIds(std::exchange(reload, false)));
            if (!batch.isEmpty()) bridge.post([this, batch] { updateAssetsInfo(batch); });
        } catch (const std::exception& e) {
            LogPrintError("The list of assets cannot be read: %s", e.what());
        }
        std::unique_lock lock(cs_receive);
        stopSignal.wait_for(lock, PAUSE, [this] { return stopping.load(); });
    }
}

std::vector<uint256> AssetList::takeIds(bool all)
{
    std::vector<uint256> ids;
    if (all) GetAssetListInfo(ids, true);
    const std::lock_guard lock(cs_receive);
    ids.insert(ids.end(), pendingIds.begin(), pendingIds.end());
    pendingIds.clear();
    return ids;
}

AssetList::Assets AssetList::lookUp(const std::vector<uint256>& ids) const
{
    Assets batch;
    for (const uint256& id : ids) {
        if (stopping) break;
        if (id.IsNull()) continue;
        CAssetId_AssetInfo_IndexValue record;
        const bool inChain = GetAssetInfoByAssetId(id, record, false);
        if (!inChain && !GetAssetInfoByAssetId(id, record, true)) continue;

        const CAssetData& data = record.assetData;
        Asset& asset = batch[QString::fromStdString(data.assetName)];
        if (!asset.inChain) {
            asset = {data.decimals, QString::fromStdString(data.assetUnit), inChain, id};
        }
    }
    return batch;
}

void AssetList::updateAssetsInfo(const Assets& batch)
{
    QStringList names;
    for (auto found = batch.begin(); found != batch.end(); ++found) {
        // Another issue than the pool's may have won the name.
        if (known.contains(found.key()) && !found->inChain) continue;
        known.insert(found.key(), *found);
        names.append(found.key());
    }
    if (!names.isEmpty()) Q_EMIT refreshAssetsInfo(names);
}
