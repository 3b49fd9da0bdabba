// What is known about applications and assets: from the chain's records and, with fWithMempool,
// also from the transactions that wait in the pool.
//
// Addresses are texts of the selected network; names are found whatever the case of their letters A
// to Z. Queries for a list append to the caller's, what the chain has first, and tell whether it
// then holds anything; what the other functions fill in means something only after true. Any thread
// may ask; the pool's lock is taken and released inside. Engine failures throw dbwrapper_error.
#pragma once

#include "primitives/amount.h"

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

class COutPoint;
class uint256;
struct CAppId_AppInfo_IndexValue;
struct CAssetId_AssetInfo_IndexValue;

// The user address of authorities that hold for everyone.
inline constexpr char ALL_USERS[] = "ALL_USER";

bool GetAppInfoByAppId(const uint256& appId, CAppId_AppInfo_IndexValue& appInfo, bool fWithMempool);
bool GetAppIdByAppName(const std::string& name, uint256& appId, bool fWithMempool);
bool GetAppListInfo(std::vector<uint256>& appIds, bool fWithMempool);
// The applications that have a transaction of the address.
bool GetAppIDListByAddress(const std::string& address, std::vector<uint256>& appIds,
                           bool fWithMempool);
bool GetTxInfoByAppId(const uint256& appId, std::vector<COutPoint>& outpoints, bool fWithMempool);
bool GetTxInfoByAppIdAddress(const uint256& appId, const std::string& address,
                             std::vector<COutPoint>& outpoints, bool fWithMempool);

// The authority codes of a user, or of ALL_USERS, with the height of the block that granted each;
// and those that waiting transactions grant or revoke.
bool GetAuthByAppIdAddress(const uint256& appId, const std::string& address,
                           std::map<uint32_t, int32_t>& auths);
bool GetAuthByAppIdAddressFromMempool(const uint256& appId, const std::string& address,
                                      std::vector<uint32_t>& auths);

// The data that a transaction posted, each with its application. False when there is no such
// transaction.
bool GetExtendDataByTxId(const uint256& txid, std::vector<std::pair<uint256, std::string>>& data);

bool GetAssetInfoByAssetId(const uint256& assetId, CAssetId_AssetInfo_IndexValue& assetInfo,
                           bool fWithMempool);
bool GetAssetIdByShortName(const std::string& name, uint256& assetId, bool fWithMempool);
bool GetAssetIdByAssetName(const std::string& name, uint256& assetId, bool fWithMempool);
bool GetAssetListInfo(std::vector<uint256>& assetIds, bool fWithMempool);
// The assets that have a transaction of the address.
bool GetAssetIdByAddress(const std::string& address, std::vector<uint256>& assetIds,
                         bool fWithMempool);
// By AssetTxClass.
bool GetTxInfoByAssetIdTxClass(const uint256& assetId, uint8_t txClass,
                               std::vector<COutPoint>& outpoints, bool fWithMempool);
bool GetTxInfoByAssetIdAddressTxClass(const uint256& assetId, const std::string& address,
                                      uint8_t txClass, std::vector<COutPoint>& outpoints,
                                      bool fWithMempool);
// What additional issues put on top of an asset's first issue.
CAmount GetAddedAmountByAssetId(const uint256& assetId, bool fWithMempool);

// Whether a name or an id is taken.
bool ExistAppName(const std::string& name, bool fWithMempool);
bool ExistAppId(const uint256& appId, bool fWithMempool);
bool ExistShortName(const std::string& name, bool fWithMempool);
bool ExistAssetName(const std::string& name, bool fWithMempool);
bool ExistAssetId(const uint256& assetId, bool fWithMempool);
