// Where the pool's indexes keep their records. Only for the files that implement them.
#pragma once

#include "mempool/addressdelta.h"
#include "mempool/poolindexes.h"
#include "payload/payload.h"
#include "storage/indexrecords.h"

#include <map>
#include <string>
#include <utility>

// An ordered index with the keys that each transaction brought, by which they are found when the
// transaction leaves.
template <typename Key, typename Value>
class CPoolIndex
{
public:
    void Add(const uint256& txid, const Key& key, const Value& value)
    {
        records.emplace(key, value);
        keysByTx.emplace(txid, key);
    }

    void Remove(const uint256& txid)
    {
        const auto [first, last] = keysByTx.equal_range(txid);
        for (auto brought = first; brought != last; ++brought) records.erase(brought->second);
        keysByTx.erase(first, last);
    }

    bool Get(const Key& key, Value& value) const
    {
        const auto record = records.find(key);
        if (record == records.end()) return false;
        value = record->second;
        return true;
    }

    // Calls apply(key, value) from the first record on, or from the given key on, while it gives
    // true.
    template <typename Apply>
    void Scan(const Key& from, const Apply& apply) const
    {
        for (auto record = records.lower_bound(from);
             record != records.end() && apply(record->first, record->second); ++record) {
        }
    }

    const std::map<Key, Value>& GetRecords() const { return records; }

private:
    std::map<Key, Value> records;
    std::multimap<uint256, Key> keysByTx;
};

// A total for each key, and what each transaction added to it. A total of 0 disappears.
template <typename Key>
class CPoolTotals
{
public:
    // Returns the new total.
    CAmount Add(const uint256& txid, const Key& key, CAmount amount)
    {
        amountsByTx.emplace(txid, std::pair(key, amount));
        return totals[key] += amount;
    }

    // Calls taken(key, amount, total) for each amount that is taken back.
    template <typename Taken>
    void Remove(const uint256& txid, const Taken& taken)
    {
        const auto [first, last] = amountsByTx.equal_range(txid);
        for (auto added = first; added != last; ++added) {
            const auto& [key, amount] = added->second;
            const auto total = totals.find(key);
            if (total == totals.end()) continue;
            total->second -= amount;
            taken(key, amount, total->second);
            if (total->second == 0) totals.erase(total);
        }
        amountsByTx.erase(first, last);
    }
    void Remove(const uint256& txid)
    {
        Remove(txid, [](const Key&, CAmount, CAmount) {});
    }

    const std::map<Key, CAmount>& GetTotals() const { return totals; }

private:
    std::map<Key, CAmount> totals;
    std::multimap<uint256, std::pair<Key, CAmount>> amountsByTx;
};

// An output of a pool transaction that carries a payload and pays an address.
struct CPoolPayload : Payload {
    std::string address;
    COutPoint outpoint;
    bool fLocked;
};

struct CTxMemPoolIndexes::Maps {
    // For indexes whose keys say everything.
    struct None {
    };
    // How many records an address has of an application or asset.
    using AddressIds = CPoolTotals<std::pair<std::string, uint256>>;

    CPoolIndex<CMempoolAddressDeltaKey, CMempoolAddressDelta> mapAddressDelta;
    CPoolIndex<CSpentIndexKey, CSpentIndexValue> mapSpentOutput;

    CPoolIndex<uint256, CAppId_AppInfo_IndexValue> mapAppInfoById;
    CPoolIndex<std::string, CName_Id_IndexValue> mapAppIdByName;
    CPoolIndex<CAppTx_IndexKey, None> mapAppTx;
    AddressIds mapAppsByAddress;
    CPoolIndex<CAuth_IndexKey, None> mapAuth;

    CPoolIndex<uint256, CAssetId_AssetInfo_IndexValue> mapAssetInfoById;
    CPoolIndex<std::string, CName_Id_IndexValue> mapAssetIdByShortName;
    CPoolIndex<std::string, CName_Id_IndexValue> mapAssetIdByName;
    CPoolIndex<CAssetTx_IndexKey, None> mapAssetTx;
    AddressIds mapAssetsByAddress;
    CPoolTotals<uint256> mapAddedAmount;

    CPoolIndex<CGetCandy_IndexKey, CAmount> mapGetCandy;
    CPoolTotals<CGetCandyCount_IndexKey> mapGetCandyCount;
};
