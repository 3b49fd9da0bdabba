#pragma once

#include "chain/blockindex.h"

#include <cstddef>
#include <cstdint>
#include <vector>

// Every known header by its hash. There is only mapBlockIndex, which owns all entries; they never
// move. Guarded by cs_main.
class BlockMap
{
public:
    // Walks over the entries in the order in which they came, parents first.
    class Iterator
    {
    public:
        explicit Iterator(uint32_t number) : number(number) {}
        CBlockIndex& operator*() const { return blockEntries[number]; }
        Iterator& operator++()
        {
            ++number;
            return *this;
        }
        bool operator==(const Iterator&) const = default;

    private:
        uint32_t number;
    };
    Iterator begin() const { return Iterator(1); }
    Iterator end() const { return Iterator(size() + 1); }

    size_t size() const { return blockEntries.size(); }
    bool empty() const { return size() == 0; }

    // By their order, from 0 on.
    CBlockIndex& operator[](size_t place) const { return blockEntries[place + 1]; }
    size_t PlaceOf(const CBlockIndex& index) const { return blockEntries.NumberOf(&index) - 1; }

    // Null when there is none.
    CBlockIndex* Find(const uint256& hash) const;
    // An empty entry for a hash that has none.
    CBlockIndex* Add(const uint256& hash);

    // For loading an empty map: entries without a hash. Several threads may name them; once all
    // have theirs, LinkAll() makes them known.
    void Allocate(size_t count);
    static void Name(CBlockIndex& index, const uint256& hash) { index.hash = hash; }
    void LinkAll();

    void clear();

private:
    size_t BucketOf(const uint256& hash) const;
    void Link(uint32_t number);
    void AddBucket();

    // The first entry of each; the others follow its nextInBucket. Buckets are added one by one, so
    // that no thread ever waits until millions of entries have found new places.
    std::vector<uint32_t> buckets;
};
