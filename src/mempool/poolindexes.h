#pragma once

#include "primitives/amount.h"
#include "util/sync.h"

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class CCoinsViewCache;
class COutPoint;
class CTxMemPoolEntry;
class uint160;
class uint256;
struct CAppId_AppInfo_IndexValue;
struct CAssetId_AssetInfo_IndexValue;
struct CGetCandyCount_IndexValue;
struct CMempoolAddressDelta;
struct CMempoolAddressDeltaKey;
struct CName_Id_IndexValue;
struct CPoolPayload;
struct CSpentIndexKey;
struct CSpentIndexValue;

// What the pool's transactions say about addresses, spent outputs, applications, assets and candy:
// the unconfirmed side of the chain's indexes. Every operation takes the pool's lock.
//
// The first transaction that brings a key gives its value, and the key leaves with the first
// transaction that brought it. Names are found whatever the case of their letters. Queries for a
// list append to the caller's and tell whether it then holds anything; other queries leave the
// result as it was when they find nothing.
class CTxMemPoolIndexes
{
public:
    // Once for each transaction, right after it entered the pool and under the same lock. The view
    // holds the outputs that it spends. Addresses and spent outputs are only indexed while
    // fAddressIndex and fSpentIndex are set. The pool itself calls the removal.
    void addIndexes(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);

    // For each (hash, type) of an address, in that order, what the pool changes. Always true.
    bool getAddressIndex(
        const std::vector<std::pair<uint160, int>>& addresses,
        std::vector<std::pair<CMempoolAddressDeltaKey, CMempoolAddressDelta>>& results) const;
    bool getSpentIndex(const CSpentIndexKey& key, CSpentIndexValue& value) const;

    bool getAppInfoByAppId(const uint256& appId, CAppId_AppInfo_IndexValue& value) const;
    bool getAppIdByAppName(const std::string& name, CName_Id_IndexValue& value) const;
    bool getAppList(std::vector<uint256>& appIds) const;
    // One id for each output that pays the address.
    bool getAppList(const std::string& address, std::vector<uint256>& appIds) const;
    bool get_AppTx_Index(const uint256& appId, std::vector<COutPoint>& outpoints) const;
    bool get_AppTx_Index(const uint256& appId, const std::string& address,
                         std::vector<COutPoint>& outpoints) const;
    bool get_Auth_Index(const uint256& appId, const std::string& userAddress,
                        std::vector<uint32_t>& auths) const;

    bool getAssetInfoByAssetId(const uint256& assetId, CAssetId_AssetInfo_IndexValue& value) const;
    bool getAssetIdByShortName(const std::string& name, CName_Id_IndexValue& value) const;
    bool getAssetIdByAssetName(const std::string& name, CName_Id_IndexValue& value) const;
    bool getAssetList(std::vector<uint256>& assetIds) const;
    bool getAssetList(const std::string& address, std::vector<uint256>& assetIds) const;
    // The class is an AssetTxClass.
    bool get_AssetTx_Index(const uint256& assetId, uint8_t txClass,
                           std::vector<COutPoint>& outpoints) const;
    bool get_AssetTx_Index(const uint256& assetId, const std::string& address, uint8_t txClass,
                           std::vector<COutPoint>& outpoints) const;
    // The units that the pool's add-issue transactions put on top of an asset.
    CAmount getAddedAmount(const uint256& assetId) const;

    // How many outputs of the pool put candy of the asset.
    int get_PutCandy_count(const uint256& assetId) const;
    // What an address claims from a put, and what all do.
    bool get_GetCandy_Index(const uint256& assetId, const COutPoint& out,
                            const std::string& address, CAmount& amount) const;
    bool get_GetCandyCount_Index(const uint256& assetId, const COutPoint& out,
                                 CGetCandyCount_IndexValue& value) const;

    // Guards everything in the pool, the entries too.
    mutable CCriticalSection cs_pool;

protected:
    CTxMemPoolIndexes();
    ~CTxMemPoolIndexes();

    void removeIndexes(const uint256& txid);
    void clearIndexes();

private:
    void addAddressIndex(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);
    void addSpentIndex(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);
    void addAppInfoIndex(const uint256& txid, const std::vector<CPoolPayload>& payloads);
    void add_AppTx_Index(const uint256& txid, const std::vector<CPoolPayload>& payloads);
    void add_Auth_Index(const uint256& txid, const std::vector<CPoolPayload>& payloads);
    void addAssetInfoIndex(const uint256& txid, const std::vector<CPoolPayload>& payloads);
    void add_AssetTx_Index(const uint256& txid, const std::vector<CPoolPayload>& payloads);
    void add_GetCandy_Index(const CTxMemPoolEntry& entry, const CCoinsViewCache& view,
                            const std::vector<CPoolPayload>& payloads);
    void remove_GetCandy_Index(const uint256& txid);

    struct Maps;
    std::unique_ptr<Maps> maps;
};
