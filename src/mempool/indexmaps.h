// Where the pool's indexes keep their records. Only for the files that implement them.
#pragma once

#include "mempool/addressdelta.h"
#include "mempool/poolindexes.h"
#include "payload/payload.h"
#include "storage/indexrecords.h"
#include "util/memusage.h"

#include <map>
#include <string>
#include <utility>

// What the texts of a key or a value take on the heap. Nothing else in them is there.
inline size_t TextUsage(const std::string& text)
{
    const bool fInside = text.capacity() <= std::string().capacity();
    return fInside ? 0 : MallocUsage(text.capacity() + 1);
}
template <typename... Texts>
size_t TextUsage(const std::string& text, const Texts&... others)
{
    return TextUsage(text) + (TextUsage(others) + ...);
}
template <typename Record>
size_t TextUsage(const Record& record)
{
    if constexpr (requires { record.address; }) {
        return TextUsage(record.address);
    } else if constexpr (requires {
                             record.adminAddress;
                             record.appData;
                         }) {
        const CAppData& app = record.appData;
        return TextUsage(record.adminAddress, app.appName, app.appDesc, app.devName, app.webUrl,
                         app.logoUrl, app.coverUrl);
    } else if constexpr (requires {
                             record.adminAddress;
                             record.assetData;
                         }) {
        const CAssetData& asset = record.assetData;
        return TextUsage(record.adminAddress, asset.shortName, asset.assetName, asset.assetDesc,
                         asset.assetUnit, asset.remarks);
    }
    return 0;
}
// The address and the id of an application or asset.
inline size_t TextUsage(const std::pair<std::string, uint256>& key)
{
    return TextUsage(key.first);
}

// An ordered index with the keys that each transaction brought, by which they are found when the
// transaction leaves.
template <typename Key, typename Value>
class CPoolIndex
{
public:
    void Add(const uint256& txid, const Key& key, const Value& value)
    {
        const auto [record, fNew] = records.emplace(key, value);
        if (fNew) texts += TextUsage(record->first) + TextUsage(record->second);
        texts += TextUsage(keysByTx.emplace(txid, key)->second);
    }

    void Remove(const uint256& txid)
    {
        const auto [first, last] = keysByTx.equal_range(txid);
        for (auto brought = first; brought != last; ++brought) {
            texts -= TextUsage(brought->second);
            const auto record = records.find(brought->second);
            if (record == records.end()) continue;
            texts -= TextUsage(record->first) + TextUsage(record->second);
            records.erase(record);
        }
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
    // The memory that it takes.
    size_t GetUsage() const
    {
        return records.size() * NodeUsage<decltype(records)> +
               keysByTx.size() * NodeUsage<decltype(keysByTx)> + texts;
    }

private:
    std::map<Key, Value> records;
    std::multimap<uint256, Key> keysByTx;
    size_t texts = 0;
};

// A total for each key, and what each transaction added to it. A total of 0 disappears.
template <typename Key>
class CPoolTotals
{
public:
    // Returns the new total.
    CAmount Add(const uint256& txid, const Key& key, CAmount amount)
    {
        texts += TextUsage(amountsByTx.emplace(txid, std::pair(key, amount))->second.first);
        const auto [total, fNew] = totals.try_emplace(key);
        if (fNew) texts += TextUsage(total->first);
        return total->second += amount;
    }

    // Calls taken(key, amount, total) for each amount that is taken back.
    template <typename Taken>
    void Remove(const uint256& txid, const Taken& taken)
    {
        const auto [first, last] = amountsByTx.equal_range(txid);
        for (auto added = first; added != last; ++added) {
            const auto& [key, amount] = added->second;
            texts -= TextUsage(key);
            const auto total = totals.find(key);
            if (total == totals.end()) continue;
            total->second -= amount;
            taken(key, amount, total->second);
            if (total->second != 0) continue;
            texts -= TextUsage(total->first);
            totals.erase(total);
        }
        amountsByTx.erase(first, last);
    }
    void Remove(const uint256& txid)
    {
        Remove(txid, [](const Key&, CAmount, CAmount) {});
    }

    const std::map<Key, CAmount>& GetTotals() const { return totals; }
    // The memory that it takes.
    size_t GetUsage() const
    {
        return totals.size() * NodeUsage<decltype(totals)> +
               amountsByTx.size() * NodeUsage<decltype(amountsByTx)> + texts;
    }

private:
    std::map<Key, CAmount> totals;
    std::multimap<uint256, std::pair<Key, CAmount>> amountsByTx;
    size_t texts = 0;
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
