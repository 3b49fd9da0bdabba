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
struct CSpentIndexKey;
struct CSpentIndexValue;

// What the pool's transactions say about addresses, spent outputs, applications, assets and candy:
// the unconfirmed side of the chain's indexes. The pool feeds and clears it together with its
// entries.
//
// An insertion never replaces a present key, and a removal goes by the transaction that added the
// key. Queries append to the caller's list and tell whether it then holds anything. Every operation
// takes the pool's lock.
class CTxMemPoolIndexes
{
public:
    void addAddressIndex(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);
    bool getAddressIndex(
        const std::vector<std::pair<uint160, int>>& addresses,
        std::vector<std::pair<CMempoolAddressDeltaKey, CMempoolAddressDelta>>& results) const;
    bool removeAddressIndex(const uint256& txid);
    void addSpentIndex(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);
    bool getSpentIndex(const CSpentIndexKey& key, CSpentIndexValue& value) const;
    bool removeSpentIndex(const uint256& txid);

    void addAppInfoIndex(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);
    bool getAppInfoByAppId(const uint256& appId, CAppId_AppInfo_IndexValue& value) const;
    bool getAppIdByAppName(const std::string& name, CName_Id_IndexValue& value) const;
    bool getAppList(std::vector<uint256>& appIds) const;
    bool getAppList(const std::string& address, std::vector<uint256>& appIds) const;
    bool removeAppInfoIndex(const uint256& txid);
    void add_AppTx_Index(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);
    bool get_AppTx_Index(const uint256& appId, std::vector<COutPoint>& outpoints) const;
    bool get_AppTx_Index(const uint256& appId, const std::string& address,
                         std::vector<COutPoint>& outpoints) const;
    bool remove_AppTx_Index(const uint256& txid);
    void add_Auth_Index(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);
    bool get_Auth_Index(const uint256& appId, const std::string& userAddress,
                        std::vector<uint32_t>& auths) const;
    bool remove_Auth_Index(const uint256& txid);

    void addAssetInfoIndex(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);
    bool getAssetInfoByAssetId(const uint256& assetId, CAssetId_AssetInfo_IndexValue& value) const;
    bool getAssetIdByShortName(const std::string& name, CName_Id_IndexValue& value) const;
    bool getAssetIdByAssetName(const std::string& name, CName_Id_IndexValue& value) const;
    bool getAssetList(std::vector<uint256>& assetIds) const;
    bool getAssetList(const std::string& address, std::vector<uint256>& assetIds) const;
    bool removeAssetInfoIndex(const uint256& txid);
    void add_AssetTx_Index(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);
    bool get_AssetTx_Index(const uint256& assetId, uint8_t txClass,
                           std::vector<COutPoint>& outpoints) const;
    bool get_AssetTx_Index(const uint256& assetId, const std::string& address, uint8_t txClass,
                           std::vector<COutPoint>& outpoints) const;
    bool remove_AssetTx_Index(const uint256& txid);
    // The units that the pool's add-issue transactions put on top of an asset.
    CAmount getAddedAmount(const uint256& assetId) const;

    int get_PutCandy_count(const uint256& assetId) const;
    void add_GetCandy_Index(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);
    bool get_GetCandy_Index(const uint256& assetId, const COutPoint& out,
                            const std::string& address, CAmount& amount) const;
    bool remove_GetCandy_Index(const uint256& txid);
    void add_GetCandyCount_Index(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);
    bool get_GetCandyCount_Index(const uint256& assetId, const COutPoint& out,
                                 CGetCandyCount_IndexValue& value) const;
    bool remove_GetCandyCount_Index(const uint256& txid);

    // Feeds or clears all of them for one transaction.
    void addIndexes(const CTxMemPoolEntry& entry, const CCoinsViewCache& view);
    void removeIndexes(const uint256& txid);
    void clearIndexes();

    // Guards everything in the pool, the entries too.
    mutable CCriticalSection cs_pool;

protected:
    CTxMemPoolIndexes();
    ~CTxMemPoolIndexes();

private:
    struct Maps;
    std::unique_ptr<Maps> maps;
};
