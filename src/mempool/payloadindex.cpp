#include "mempool/entry.h"
#include "mempool/indexmaps.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "storage/outputs.h"

#include <optional>
#include <set>
#include <utility>

namespace
{
std::vector<CPoolPayload> ReadPayloads(const CTransaction& tx)
{
    std::vector<CPoolPayload> payloads;
    for (uint32_t i = 0; i < tx.vout.size(); ++i) {
        const CTxOut& out = tx.vout[i];
        const PayloadClass payloadClass = GetPayloadClass(out).value_or(PAYLOAD_UNKNOWN);
        std::string address;
        if (!(IsAppClass(payloadClass) || IsAssetClass(payloadClass)) ||
            !GetTxOutAddress(out, &address)) {
            continue;
        }
        if (std::optional<Payload> payload = ReadPayload(out.vReserve)) {
            payloads.push_back({std::move(*payload), address, COutPoint(tx.GetHash(), i),
                                out.nUnlockedHeight > 0});
        }
    }
    return payloads;
}

// What an asset payload says, whatever its class.
struct AssetTx {
    uint256 assetId;
    uint8_t txClass;
    CAmount addedAmount = 0;
};

std::optional<AssetTx> ReadAssetTx(const CPoolPayload& payload)
{
    const PayloadClass payloadClass = payload.GetClass();
    const std::optional<uint256> assetId = payload.GetAssetId();
    if (!assetId) return {};
    uint8_t txClass = GetPayloadKind(payloadClass).txClass;
    if (payloadClass == PAYLOAD_TRANSFER_ASSET && payload.fLocked) {
        txClass = ASSETTX_LOCKED_TRANSFER;
    }
    const CAmount addedAmount =
        payloadClass == PAYLOAD_ADD_ISSUE ? payload.Get<CCommonData>()->amount : 0;
    return AssetTx{*assetId, txClass, addedAmount};
}

// Under which class the transaction stands with those whose units it moves.
std::optional<uint8_t> GetMoveClass(uint8_t txClass)
{
    switch (txClass) {
        case ASSETTX_TRANSFER:
        case ASSETTX_LOCKED_TRANSFER:
            return ASSETTX_TRANSFER;
        case ASSETTX_DESTROY:
        case ASSETTX_PUT_CANDY:
            return txClass;
        default:
            return {};
    }
}

// The records of those whose units a transaction moves, as its block will have them.
std::vector<CAssetTx_IndexKey> GetHolderRecords(const CTransaction& tx, const CCoinsViewCache& view,
                                                const std::vector<CPoolPayload>& payloads)
{
    // All moves of a transaction are of one class and one asset.
    std::optional<uint8_t> moveClass;
    uint256 assetId;
    std::set<std::string> holders;
    for (const CPoolPayload& payload : payloads) {
        const std::optional<AssetTx> read = ReadAssetTx(payload);
        if (!read) continue;
        if (!moveClass) moveClass = GetMoveClass(read->txClass);
        assetId = read->assetId;
        // An issuer holds what he puts aside.
        if (read->txClass == ASSETTX_ISSUE) holders.insert(payload.address);
    }
    if (!moveClass) return {};
    for (const CTxIn& in : tx.vin) {
        const CTxOut& spent = view.GetOutputFor(in);
        std::string address;
        if (IsAssetOutput(spent) && GetTxOutAddress(spent, &address)) holders.insert(address);
    }
    std::vector<CAssetTx_IndexKey> records;
    for (const std::string& holder : holders) {
        records.push_back({assetId, holder, *moveClass, {tx.GetHash(), WHOLE_TRANSACTION}});
    }
    return records;
}

bool Selects(uint8_t selector, uint8_t txClass)
{
    return selector == ASSETTX_ALL || selector == txClass ||
           (selector == ASSETTX_NORMAL && txClass != ASSETTX_LOCKED_TRANSFER);
}

template <typename Value>
bool ListKeys(const CPoolIndex<uint256, Value>& index, std::vector<uint256>& ids)
{
    for (const auto& [id, value] : index.GetRecords()) ids.push_back(id);
    return !ids.empty();
}

// An id comes once for each record.
bool ListIdsOf(const std::string& address,
               const CPoolTotals<std::pair<std::string, uint256>>& index, std::vector<uint256>& ids)
{
    const auto& totals = index.GetTotals();
    for (auto record = totals.lower_bound({address, uint256()});
         record != totals.end() && record->first.first == address; ++record) {
        ids.insert(ids.end(), record->second, record->first.second);
    }
    return !ids.empty();
}
}  // namespace

CTxMemPoolIndexes::CTxMemPoolIndexes() : maps(std::make_unique<Maps>()) {}
CTxMemPoolIndexes::~CTxMemPoolIndexes() = default;

void CTxMemPoolIndexes::addIndexes(const CTxMemPoolEntry& entry, const CCoinsViewCache& view)
{
    LOCK(cs_pool);
    if (fAddressIndex) addAddressIndex(entry, view);
    if (fSpentIndex) addSpentIndex(entry, view);
    const std::vector<CPoolPayload> payloads = ReadPayloads(entry.GetTx());
    if (payloads.empty()) return;
    const uint256& txid = entry.GetHash();
    addAppInfoIndex(txid, payloads);
    add_AppTx_Index(txid, payloads);
    add_Auth_Index(txid, payloads);
    addAssetInfoIndex(txid, payloads);
    add_AssetTx_Index(txid, payloads);
    for (const CAssetTx_IndexKey& key : GetHolderRecords(entry.GetTx(), view, payloads)) {
        maps->mapAssetTx.Add(txid, key, {});
        maps->mapAssetsByAddress.Add(txid, {key.address, key.assetId}, 1);
    }
    add_GetCandy_Index(entry, view, payloads);
}

void CTxMemPoolIndexes::removeIndexes(const uint256& txid)
{
    LOCK(cs_pool);
    maps->mapAddressDelta.Remove(txid);
    maps->mapSpentOutput.Remove(txid);
    maps->mapAppInfoById.Remove(txid);
    maps->mapAppIdByName.Remove(txid);
    maps->mapAppTx.Remove(txid);
    maps->mapAppsByAddress.Remove(txid);
    maps->mapAuth.Remove(txid);
    maps->mapAssetInfoById.Remove(txid);
    maps->mapAssetIdByShortName.Remove(txid);
    maps->mapAssetIdByName.Remove(txid);
    maps->mapAssetTx.Remove(txid);
    maps->mapAssetsByAddress.Remove(txid);
    maps->mapAddedAmount.Remove(txid);
    remove_GetCandy_Index(txid);
}

void CTxMemPoolIndexes::clearIndexes()
{
    LOCK(cs_pool);
    *maps = Maps();
}

// Applications.

void CTxMemPoolIndexes::addAppInfoIndex(const uint256& txid,
                                        const std::vector<CPoolPayload>& payloads)
{
    for (const CPoolPayload& payload : payloads) {
        const CAppData* const data = payload.Get<CAppData>();
        if (!data) continue;
        const uint256& appId = payload.header.appId;
        maps->mapAppInfoById.Add(txid, appId, {payload.address, *data, 0});
        maps->mapAppIdByName.Add(txid, ToLower(data->appName), {appId, 0});
    }
}

void CTxMemPoolIndexes::add_AppTx_Index(const uint256& txid,
                                        const std::vector<CPoolPayload>& payloads)
{
    for (const CPoolPayload& payload : payloads) {
        if (!IsAppClass(payload.GetClass())) continue;
        const uint8_t txClass = GetPayloadKind(payload.GetClass()).txClass;
        maps->mapAppTx.Add(txid, {payload.header.appId, payload.address, txClass, payload.outpoint},
                           {});
        maps->mapAppsByAddress.Add(txid, {payload.address, payload.header.appId}, 1);
    }
}

void CTxMemPoolIndexes::add_Auth_Index(const uint256& txid,
                                       const std::vector<CPoolPayload>& payloads)
{
    for (const CPoolPayload& payload : payloads) {
        if (const CAuthData* change = payload.Get<CAuthData>()) {
            maps->mapAuth.Add(txid, {payload.header.appId, change->userAddress, change->auth}, {});
        }
    }
}

bool CTxMemPoolIndexes::getAppInfoByAppId(const uint256& appId,
                                          CAppId_AppInfo_IndexValue& value) const
{
    LOCK(cs_pool);
    return maps->mapAppInfoById.Get(appId, value);
}

bool CTxMemPoolIndexes::getAppIdByAppName(const std::string& name, CName_Id_IndexValue& value) const
{
    LOCK(cs_pool);
    return maps->mapAppIdByName.Get(ToLower(name), value);
}

bool CTxMemPoolIndexes::getAppList(std::vector<uint256>& appIds) const
{
    LOCK(cs_pool);
    return ListKeys(maps->mapAppInfoById, appIds);
}

bool CTxMemPoolIndexes::getAppList(const std::string& address, std::vector<uint256>& appIds) const
{
    LOCK(cs_pool);
    return ListIdsOf(address, maps->mapAppsByAddress, appIds);
}

bool CTxMemPoolIndexes::get_AppTx_Index(const uint256& appId,
                                        std::vector<COutPoint>& outpoints) const
{
    LOCK(cs_pool);
    maps->mapAppTx.Scan({appId, "", 0, COutPoint(uint256(), 0)}, [&](const auto& key, auto) {
        if (key.appId != appId) return false;
        outpoints.push_back(key.outpoint);
        return true;
    });
    return !outpoints.empty();
}

bool CTxMemPoolIndexes::get_AppTx_Index(const uint256& appId, const std::string& address,
                                        std::vector<COutPoint>& outpoints) const
{
    LOCK(cs_pool);
    maps->mapAppTx.Scan({appId, address, 0, COutPoint(uint256(), 0)}, [&](const auto& key, auto) {
        if (key.appId != appId || key.address != address) return false;
        outpoints.push_back(key.outpoint);
        return true;
    });
    return !outpoints.empty();
}

bool CTxMemPoolIndexes::get_Auth_Index(const uint256& appId, const std::string& userAddress,
                                       std::vector<uint32_t>& auths) const
{
    LOCK(cs_pool);
    maps->mapAuth.Scan({appId, userAddress, 0}, [&](const auto& key, auto) {
        if (key.appId != appId || key.address != userAddress) return false;
        auths.push_back(key.auth);
        return true;
    });
    return !auths.empty();
}

// Assets.

void CTxMemPoolIndexes::addAssetInfoIndex(const uint256& txid,
                                          const std::vector<CPoolPayload>& payloads)
{
    for (const CPoolPayload& payload : payloads) {
        const CAssetData* const data = payload.Get<CAssetData>();
        if (!data) continue;
        const uint256 assetId = data->GetId();
        maps->mapAssetInfoById.Add(txid, assetId, {payload.address, *data, -1});
        maps->mapAssetIdByShortName.Add(txid, ToLower(data->shortName), {assetId, -1});
        maps->mapAssetIdByName.Add(txid, ToLower(data->assetName), {assetId, -1});
    }
}

void CTxMemPoolIndexes::add_AssetTx_Index(const uint256& txid,
                                          const std::vector<CPoolPayload>& payloads)
{
    for (const CPoolPayload& payload : payloads) {
        const std::optional<AssetTx> tx = ReadAssetTx(payload);
        if (!tx) continue;
        maps->mapAssetTx.Add(txid, {tx->assetId, payload.address, tx->txClass, payload.outpoint},
                             {});
        maps->mapAssetsByAddress.Add(txid, {payload.address, tx->assetId}, 1);
        if (tx->addedAmount != 0) maps->mapAddedAmount.Add(txid, tx->assetId, tx->addedAmount);
    }
}

bool CTxMemPoolIndexes::getAssetInfoByAssetId(const uint256& assetId,
                                              CAssetId_AssetInfo_IndexValue& value) const
{
    LOCK(cs_pool);
    return maps->mapAssetInfoById.Get(assetId, value);
}

bool CTxMemPoolIndexes::getAssetIdByShortName(const std::string& name,
                                              CName_Id_IndexValue& value) const
{
    LOCK(cs_pool);
    return maps->mapAssetIdByShortName.Get(ToLower(name), value);
}

bool CTxMemPoolIndexes::getAssetIdByAssetName(const std::string& name,
                                              CName_Id_IndexValue& value) const
{
    LOCK(cs_pool);
    return maps->mapAssetIdByName.Get(ToLower(name), value);
}

bool CTxMemPoolIndexes::getAssetList(std::vector<uint256>& assetIds) const
{
    LOCK(cs_pool);
    return ListKeys(maps->mapAssetInfoById, assetIds);
}

bool CTxMemPoolIndexes::getAssetList(const std::string& address,
                                     std::vector<uint256>& assetIds) const
{
    LOCK(cs_pool);
    return ListIdsOf(address, maps->mapAssetsByAddress, assetIds);
}

bool CTxMemPoolIndexes::get_AssetTx_Index(const uint256& assetId, uint8_t txClass,
                                          std::vector<COutPoint>& outpoints) const
{
    LOCK(cs_pool);
    maps->mapAssetTx.Scan({assetId, "", 0, COutPoint(uint256(), 0)}, [&](const auto& key, auto) {
        if (key.assetId != assetId) return false;
        if (Selects(txClass, key.txClass)) outpoints.push_back(key.outpoint);
        return true;
    });
    return !outpoints.empty();
}

bool CTxMemPoolIndexes::get_AssetTx_Index(const uint256& assetId, const std::string& address,
                                          uint8_t txClass, std::vector<COutPoint>& outpoints) const
{
    LOCK(cs_pool);
    maps->mapAssetTx.Scan({assetId, address, 0, COutPoint(uint256(), 0)},
                          [&](const auto& key, auto) {
                              if (key.assetId != assetId || key.address != address) return false;
                              if (Selects(txClass, key.txClass)) outpoints.push_back(key.outpoint);
                              return true;
                          });
    return !outpoints.empty();
}

CAmount CTxMemPoolIndexes::getAddedAmount(const uint256& assetId) const
{
    LOCK(cs_pool);
    const auto& totals = maps->mapAddedAmount.GetTotals();
    const auto total = totals.find(assetId);
    return total == totals.end() ? 0 : total->second;
}
