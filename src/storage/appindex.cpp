// The application and asset indexes of CBlockTreeDB.
#include "payload/names.h"
#include "storage/blocktreedb.h"
#include "storage/indexkeys.h"

using namespace indexkeys;

namespace
{
// A record of a block above the tip does not count yet. The value is filled all the same.
template <typename K, typename V>
bool ReadVisible(const CDBWrapper& db, const K& key, V& value)
{
    return db.Read(key, value) && value.nHeight <= g_nChainHeight;
}

// The ids of all applications or assets.
template <typename V>
bool ReadIds(const CDBWrapper& db, const char* prefix, const char* error, std::vector<uint256>& ids)
{
    const int nTip = g_nChainHeight;
    const std::string range = prefix;
    return Scan<std::pair<std::string, uint256>, V>(db, range, range, error,
                                                    [&](const uint256& id, const V& value) {
                                                        if (value.nHeight <= nTip)
                                                            ids.push_back(id);
                                                        return true;
                                                    }) &&
           !ids.empty();
}

// The ids of the applications or assets that an address has to do with.
bool ReadAddressIds(const CDBWrapper& db, const char* prefix, const std::string& address,
                    const char* error, std::vector<uint256>& ids)
{
    const int nTip = g_nChainHeight;
    std::vector<uint256> found;
    const auto range = Key(prefix, address);
    if (!Scan<std::pair<std::string, CAddressId>, int32_t>(
            db, range, range, error, [&](const CAddressId& key, int32_t nHeight) {
                if (nHeight <= nTip) found.push_back(key.id);
                return true;
            })) {
        return false;
    }
    ids.insert(ids.end(), found.begin(), found.end());
    return !ids.empty();
}

template <typename Range>
bool ReadAppTx(const CDBWrapper& db, const Range& range, std::vector<COutPoint>& outpoints)
{
    const int nTip = g_nChainHeight;
    return Scan<std::pair<std::string, CAppTx_IndexKey>, int32_t>(
               db, range, range, "failed to get apptx index value",
               [&](const CAppTx_IndexKey& key, int32_t nHeight) {
                   if (nHeight <= nTip) outpoints.push_back(key.outpoint);
                   return true;
               }) &&
           !outpoints.empty();
}

bool MatchesClass(uint8_t txClass, uint8_t wanted)
{
    if (wanted == ASSETTX_ALL) return true;
    if (wanted == ASSETTX_NORMAL) return txClass != ASSETTX_LOCKED_TRANSFER;
    return txClass == wanted;
}

template <typename Range>
bool ReadAssetTx(const CDBWrapper& db, const Range& range, uint8_t txClass,
                 std::vector<COutPoint>& outpoints)
{
    const int nTip = g_nChainHeight;
    std::multimap<int32_t, COutPoint> byHeight;
    if (!Scan<std::pair<std::string, CAssetTx_IndexKey>, int32_t>(
            db, range, range, "failed to get assettx index value",
            [&](const CAssetTx_IndexKey& key, int32_t nHeight) {
                if (nHeight <= nTip && MatchesClass(key.txClass, txClass)) {
                    byHeight.emplace(nHeight, key.outpoint);
                }
                return true;
            })) {
        return false;
    }
    for (const auto& [nHeight, outpoint] : byHeight) outpoints.push_back(outpoint);
    return !outpoints.empty();
}
}  // namespace

bool CBlockTreeDB::Read_AppId_AppInfo_Index(const uint256& appId,
                                            CAppId_AppInfo_IndexValue& value) const
{
    return ReadVisible(*this, Key(APP_INFO, appId), value);
}

bool CBlockTreeDB::Read_AppName_AppId_Index(const std::string& name,
                                            CName_Id_IndexValue& value) const
{
    return ReadVisible(*this, Key(APP_NAME, ToLower(name)), value);
}

bool CBlockTreeDB::Read_AppList_Index(std::vector<uint256>& appIds) const
{
    return ReadIds<CAppId_AppInfo_IndexValue>(*this, APP_INFO,
                                              "failed to get appid_appinfo index value", appIds);
}

bool CBlockTreeDB::Read_AppList_Index(const std::string& address,
                                      std::vector<uint256>& appIds) const
{
    return ReadAddressIds(*this, ADDRESS_APPS, address, "failed to get apptx index value", appIds);
}

bool CBlockTreeDB::Read_AppTx_Index(const uint256& appId, std::vector<COutPoint>& outpoints) const
{
    return ReadAppTx(*this, Key(APP_TX, appId), outpoints);
}

bool CBlockTreeDB::Read_AppTx_Index(const uint256& appId, const std::string& address,
                                    std::vector<COutPoint>& outpoints) const
{
    return ReadAppTx(*this, Key(APP_TX, std::make_pair(appId, address)), outpoints);
}

bool CBlockTreeDB::Read_Auth_Index(const uint256& appId, const std::string& address,
                                   std::map<uint32_t, int32_t>& auths) const
{
    const auto range = Key(AUTH, std::make_pair(appId, address));
    return Scan<std::pair<std::string, CAuth_IndexKey>, int32_t>(
               *this, range, range, "failed to get auth index value",
               [&](const CAuth_IndexKey& key, int32_t nHeight) {
                   auths.emplace(key.auth, nHeight);
                   return true;
               }) &&
           !auths.empty();
}

bool CBlockTreeDB::Read_AssetId_AssetInfo_Index(const uint256& assetId,
                                                CAssetId_AssetInfo_IndexValue& value) const
{
    return ReadVisible(*this, Key(ASSET_INFO, assetId), value);
}

bool CBlockTreeDB::Read_ShortName_AssetId_Index(const std::string& name,
                                                CName_Id_IndexValue& value) const
{
    return ReadVisible(*this, Key(ASSET_SHORT_NAME, ToLower(name)), value);
}

bool CBlockTreeDB::Read_AssetName_AssetId_Index(const std::string& name,
                                                CName_Id_IndexValue& value) const
{
    return ReadVisible(*this, Key(ASSET_NAME, ToLower(name)), value);
}

bool CBlockTreeDB::Read_AssetList_Index(std::vector<uint256>& assetIds) const
{
    return ReadIds<CAssetId_AssetInfo_IndexValue>(
        *this, ASSET_INFO, "failed to get assetid_assetinfo index value", assetIds);
}

bool CBlockTreeDB::Read_AssetList_Index(const std::string& address,
                                        std::vector<uint256>& assetIds) const
{
    return ReadAddressIds(*this, ADDRESS_ASSETS, address, "failed to get assettx index value",
                          assetIds);
}

bool CBlockTreeDB::Read_AssetTx_Index(const uint256& assetId, uint8_t txClass,
                                      std::vector<COutPoint>& outpoints) const
{
    return ReadAssetTx(*this, Key(ASSET_TX, assetId), txClass, outpoints);
}

bool CBlockTreeDB::Read_AssetTx_Index(const uint256& assetId, const std::string& address,
                                      uint8_t txClass, std::vector<COutPoint>& outpoints) const
{
    return ReadAssetTx(*this, Key(ASSET_TX, std::make_pair(assetId, address)), txClass, outpoints);
}

CAmount CBlockTreeDB::Read_AddedAmount_Index(const uint256& assetId) const
{
    CAmount nAdded = 0;
    return Read(Key(ADDED_AMOUNT, assetId), nAdded) ? nAdded : 0;
}
