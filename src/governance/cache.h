// Maps that hold a bounded number of items and drop the oldest one when they are full. They have no
// locks; their owners guard them.
#pragma once

#include "serialize/serialize.h"

#include <cstdint>
#include <list>
#include <map>
#include <utility>

template <typename K, typename V>
struct CacheItem {
    K key;
    V value;

    SERIALIZATION_OP { READ_WRITE(self.key, self.value); }
};

template <typename K, typename V>
class CacheMap
{
public:
    using Item = CacheItem<K, V>;

    // 0: no bound.
    explicit CacheMap(uint32_t nCapacity = 0) : nCapacity(nCapacity) {}
    CacheMap(const CacheMap& other) : nCapacity(other.nCapacity), listEntries(other.listEntries)
    {
        RebuildIndex();
    }
    CacheMap(CacheMap&&) = default;
    CacheMap& operator=(CacheMap&&) = default;

    // A key that is there gets the new value and stays as old as it was.
    void Insert(const K& key, V value)
    {
        const auto [entry, fNew] = mapEntryIndex.try_emplace(key);
        if (!fNew) {
            entry->second->value = std::move(value);
            return;
        }
        if (IsFull()) PruneLast();
        entry->second = listEntries.insert(listEntries.begin(), {key, std::move(value)});
    }

    void Erase(const K& key)
    {
        const auto entry = mapEntryIndex.find(key);
        if (entry == mapEntryIndex.end()) return;
        listEntries.erase(entry->second);
        mapEntryIndex.erase(entry);
    }

    // Asks about every item, newest first. The condition must not change the cache.
    template <typename Condition>
    void EraseIf(Condition condition)
    {
        listEntries.remove_if(
            [&](const Item& item) { return condition(item) && mapEntryIndex.erase(item.key); });
    }

    void Clear()
    {
        mapEntryIndex.clear();
        listEntries.clear();
    }

    bool Contains(const K& key) const { return mapEntryIndex.contains(key); }
    // Null when the key is absent. Good until the next change.
    const V* Find(const K& key) const
    {
        const auto entry = mapEntryIndex.find(key);
        return entry == mapEntryIndex.end() ? nullptr : &entry->second->value;
    }
    uint32_t Size() const { return static_cast<uint32_t>(listEntries.size()); }
    // Newest first.
    const std::list<Item>& Items() const { return listEntries; }

    // The two numbers are stored, but a file decides neither of them.
    SERIALIZATION_OP
    {
        uint32_t nStoredCapacity = self.nCapacity;
        uint32_t nStoredCount = self.Size();
        if constexpr (action.ForRead()) self.Clear();
        READ_WRITE(nStoredCapacity, nStoredCount, self.listEntries);
        if constexpr (action.ForRead()) self.RebuildIndex();
    }

private:
    bool IsFull() const { return nCapacity != 0 && Size() >= nCapacity; }

    void PruneLast()
    {
        mapEntryIndex.erase(listEntries.back().key);
        listEntries.pop_back();
    }

    // Of the items with one key the oldest stays.
    void RebuildIndex()
    {
        mapEntryIndex.clear();
        for (auto item = listEntries.begin(); item != listEntries.end(); ++item) {
            const auto [entry, fNew] = mapEntryIndex.try_emplace(item->key, item);
            if (!fNew) listEntries.erase(std::exchange(entry->second, item));
        }
        while (nCapacity != 0 && Size() > nCapacity) PruneLast();
    }

    uint32_t nCapacity;
    std::list<Item> listEntries;
    std::map<K, typename std::list<Item>::iterator> mapEntryIndex;
};

// For keys under which many values are offered: each key holds the first, until that is erased.
template <typename K, typename V>
class CacheMultiMap : public CacheMap<K, V>
{
public:
    using CacheMap<K, V>::CacheMap;

    // False, changing nothing, when the key has its value.
    bool Insert(const K& key, V value)
    {
        if (this->Contains(key)) return false;
        CacheMap<K, V>::Insert(key, std::move(value));
        return true;
    }
};
