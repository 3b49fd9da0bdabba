// A map that forgets the entry with the smallest value when it grows beyond its limit.
#pragma once

#include <cassert>
#include <cstddef>
#include <map>
#include <utility>

template <typename K, typename V>
class limitedmap
{
public:
    using map_type = std::map<K, V>;
    using const_iterator = typename map_type::const_iterator;
    using value_type = typename map_type::value_type;

    explicit limitedmap(size_t limit) : limit(limit) {}

    const_iterator begin() const { return entries.begin(); }
    const_iterator end() const { return entries.end(); }
    const_iterator find(const K& key) const { return entries.find(key); }
    size_t count(const K& key) const { return entries.count(key); }
    size_t size() const { return entries.size(); }
    bool empty() const { return entries.empty(); }

    // A present key keeps its value. A new entry is never the one that is forgotten.
    void insert(const value_type& entry)
    {
        const auto [added, isNew] = entries.insert(entry);
        if (!isNew) return;
        if (entries.size() > limit && !byValue.empty()) {
            entries.erase(byValue.begin()->second);
            byValue.erase(byValue.begin());
        }
        byValue.emplace(added->second, added);
    }

    void update(const_iterator entry, const V& value)
    {
        byValue.erase(IndexOf(entry));
        const auto found = entries.find(entry->first);
        found->second = value;
        byValue.emplace(value, found);
    }

    void erase(const K& key)
    {
        const auto found = entries.find(key);
        if (found == entries.end()) return;
        byValue.erase(IndexOf(found));
        entries.erase(found);
    }

private:
    using index_type = std::multimap<V, typename map_type::iterator>;

    typename index_type::iterator IndexOf(const_iterator entry)
    {
        auto [candidate, last] = byValue.equal_range(entry->second);
        while (candidate != last && candidate->second != entry) ++candidate;
        assert(candidate != last);
        return candidate;
    }

    size_t limit;
    map_type entries;
    index_type byValue;
};
