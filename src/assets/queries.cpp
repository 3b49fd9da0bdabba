#include "assets/queries.h"

#include "assets/chainhooks.h"
#include "consensus/chainparams.h"
#include "mempool/txmempool.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"

#include <set>

namespace
{
// The pool is asked first: what a block takes out of it meanwhile is found in the chain.
template <typename Item, typename Chain, typename Pool>
bool Join(std::vector<Item>& items, bool fWithMempool, const Chain& askChain, const Pool& askPool)
{
    if (!fWithMempool) return askChain(items);
    std::vector<Item> waiting;
    askPool(waiting);
    askChain(items);
    if (!waiting.empty()) {
        std::set<Item> known(items.begin(), items.end());
        for (const Item& item : waiting) {
            if (known.insert(item).second) items.push_back(item);
        }
    }
    return !items.empty();
}

template <typename Chain, typename Pool>
bool FindId(uint256& id, bool fWithMempool, const Chain& askChain, const Pool& askPool)
{
    CName_Id_IndexValue value;
    if (!askChain(value) && !(fWithMempool && askPool(value))) return false;
    id = value.id;
    return true;
}
}  // namespace

bool GetAppInfoByAppId(const uint256& appId, CAppId_AppInfo_IndexValue& appInfo, bool fWithMempool)
{
    return pblocktree->Read_AppId_AppInfo_Index(appId, appInfo) ||
           (fWithMempool && mempool.getAppInfoByAppId(appId, appInfo));
}

bool GetAppIdByAppName(const std::string& name, uint256& appId, bool fWithMempool)
{
    return FindId(
        appId, fWithMempool,
        [&](auto& value) { return pblocktree->Read_AppName_AppId_Index(name, value); },
        [&](auto& value) { return mempool.getAppIdByAppName(name, value); });
}

bool GetAppListInfo(std::vector<uint256>& appIds, bool fWithMempool)
{
    return Join(
        appIds, fWithMempool, [](auto& ids) { return pblocktree->Read_AppList_Index(ids); },
        [](auto& ids) { return mempool.getAppList(ids); });
}

bool GetAppIDListByAddress(const std::string& address, std::vector<uint256>& appIds,
                           bool fWithMempool)
{
    return Join(
        appIds, fWithMempool,
        [&](auto& ids) { return pblocktree->Read_AppList_Index(address, ids); },
        [&](auto& ids) { return mempool.getAppList(address, ids); });
}

bool GetTxInfoByAppId(const uint256& appId, std::vector<COutPoint>& outpoints, bool fWithMempool)
{
    return Join(
        outpoints, fWithMempool,
        [&](auto& found) { return pblocktree->Read_AppTx_Index(appId, found); },
        [&](auto& found) { return mempool.get_AppTx_Index(appId, found); });
}

bool GetTxInfoByAppIdAddress(const uint256& appId, const std::string& address,
                             std::vector<COutPoint>& outpoints, bool fWithMempool)
{
    return Join(
        outpoints, fWithMempool,
        [&](auto& found) { return pblocktree->Read_AppTx_Index(appId, address, found); },
        [&](auto& found) { return mempool.get_AppTx_Index(appId, address, found); });
}

bool GetAuthByAppIdAddress(const uint256& appId, const std::string& address,
                           std::map<uint32_t, int32_t>& auths)
{
    return pblocktree->Read_Auth_Index(appId, address, auths);
}

bool GetAuthByAppIdAddressFromMempool(const uint256& appId, const std::string& address,
                                      std::vector<uint32_t>& auths)
{
    return mempool.get_Auth_Index(appId, address, auths);
}

bool GetExtendDataByTxId(const uint256& txid, std::vector<std::pair<uint256, std::string>>& data)
{
    CTransaction tx;
    if (!FindTransaction(txid, tx)) return false;
    for (const CTxOut& out : tx.vout) {
        const std::optional<Payload> payload = ReadPayload(out.vReserve);
        if (!payload) continue;
        if (const CExtendData* posted = payload->Get<CExtendData>()) {
            data.emplace_back(payload->header.appId, posted->extendData);
        }
    }
    return true;
}

bool GetAssetInfoByAssetId(const uint256& assetId, CAssetId_AssetInfo_IndexValue& assetInfo,
                           bool fWithMempool)
{
    return pblocktree->Read_AssetId_AssetInfo_Index(assetId, assetInfo) ||
           (fWithMempool && mempool.getAssetInfoByAssetId(assetId, assetInfo));
}

bool GetAssetIdByShortName(const std::string& name, uint256& assetId, bool fWithMempool)
{
    return FindId(
        assetId, fWithMempool,
        [&](auto& value) { return pblocktree->Read_ShortName_AssetId_Index(name, value); },
        [&](auto& value) { return mempool.getAssetIdByShortName(name, value); });
}

bool GetAssetIdByAssetName(const std::string& name, uint256& assetId, bool fWithMempool)
{
    return FindId(
        assetId, fWithMempool,
        [&](auto& value) { return pblocktree->Read_AssetName_AssetId_Index(name, value); },
        [&](auto& value) { return mempool.getAssetIdByAssetName(name, value); });
}

bool GetAssetListInfo(std::vector<uint256>& assetIds, bool fWithMempool)
{
    return Join(
        assetIds, fWithMempool, [](auto& ids) { return pblocktree->Read_AssetList_Index(ids); },
        [](auto& ids) { return mempool.getAssetList(ids); });
}

bool GetAssetIdByAddress(const std::string& address, std::vector<uint256>& assetIds,
                         bool fWithMempool)
{
    return Join(
        assetIds, fWithMempool,
        [&](auto& ids) { return pblocktree->Read_AssetList_Index(address, ids); },
        [&](auto& ids) { return mempool.getAssetList(address, ids); });
}

bool GetTxInfoByAssetIdTxClass(const uint256& assetId, uint8_t txClass,
                               std::vector<COutPoint>& outpoints, bool fWithMempool)
{
    return Join(
        outpoints, fWithMempool,
        [&](auto& found) { return pblocktree->Read_AssetTx_Index(assetId, txClass, found); },
        [&](auto& found) { return mempool.get_AssetTx_Index(assetId, txClass, found); });
}

bool GetTxInfoByAssetIdAddressTxClass(const uint256& assetId, const std::string& address,
                                      uint8_t txClass, std::vector<COutPoint>& outpoints,
                                      bool fWithMempool)
{
    return Join(
        outpoints, fWithMempool,
        [&](auto& found) {
            return pblocktree->Read_AssetTx_Index(assetId, address, txClass, found);
        },
        [&](auto& found) { return mempool.get_AssetTx_Index(assetId, address, txClass, found); });
}

CAmount GetAddedAmountByAssetId(const uint256& assetId, bool fWithMempool)
{
    return pblocktree->Read_AddedAmount_Index(assetId) +
           (fWithMempool ? mempool.getAddedAmount(assetId) : 0);
}

bool ExistAppName(const std::string& name, bool fWithMempool)
{
    uint256 appId;
    return GetAppIdByAppName(name, appId, fWithMempool);
}

bool ExistAppId(const uint256& appId, bool fWithMempool)
{
    CAppId_AppInfo_IndexValue appInfo;
    return GetAppInfoByAppId(appId, appInfo, fWithMempool);
}

bool ExistShortName(const std::string& name, bool fWithMempool)
{
    uint256 assetId;
    return GetAssetIdByShortName(name, assetId, fWithMempool);
}

bool ExistAssetName(const std::string& name, bool fWithMempool)
{
    uint256 assetId;
    return GetAssetIdByAssetName(name, assetId, fWithMempool);
}

bool ExistAssetId(const uint256& assetId, bool fWithMempool)
{
    CAssetId_AssetInfo_IndexValue assetInfo;
    return GetAssetInfoByAssetId(assetId, assetInfo, fWithMempool);
}
