#include "chain/blockmap.h"

#include "util/random.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <cstring>
#include <utility>

namespace
{
constexpr size_t ENTRIES_PER_BUCKET = 2;

// A peer that chooses the hashes of its blocks cannot tell which of them meet.
uint64_t GetFactor()
{
    static const uint64_t factor = GetRand(UINT64_MAX) | 1;
    return factor;
}
}  // namespace

// Of as many buckets as the next power of 2, those that are not there yet share that of half the
// number.
size_t BlockMap::BucketOf(const uint256& hash) const
{
    uint64_t word;
    std::memcpy(&word, hash.begin(), sizeof(word));
    const size_t all = std::bit_ceil(buckets.size());
    const size_t place = word * GetFactor() >> 32 & (all - 1);
    return place < buckets.size() ? place : place - all / 2;
}

CBlockIndex* BlockMap::Find(const uint256& hash) const
{
    if (buckets.empty()) return nullptr;
    uint32_t number = buckets[BucketOf(hash)];
    while (number && blockEntries[number].hash != hash) number = blockEntries[number].nextInBucket;
    return number ? &blockEntries[number] : nullptr;
}

CBlockIndex* BlockMap::Add(const uint256& hash)
{
    if (size() >= buckets.size() * ENTRIES_PER_BUCKET) AddBucket();
    const uint32_t number = blockEntries.Add(hash);
    Link(number);
    return &blockEntries[number];
}

void BlockMap::Allocate(size_t count)
{
    assert(empty());
    buckets.assign(count / ENTRIES_PER_BUCKET + 1, 0);
    while (size() < count) blockEntries.Add();
}

void BlockMap::LinkAll()
{
    for (uint32_t number = 1; number <= size(); ++number) Link(number);
}

void BlockMap::Link(uint32_t number)
{
    CBlockIndex& index = blockEntries[number];
    index.nextInBucket = std::exchange(buckets[BucketOf(index.hash)], number);
}

void BlockMap::AddBucket()
{
    buckets.push_back(0);
    if (buckets.size() == 1) return;
    // The one that had to do for the new one until now.
    const size_t last = buckets.size() - 1;
    uint32_t number = std::exchange(buckets[last - std::bit_floor(last)], 0);
    while (number) {
        const uint32_t next = blockEntries[number].nextInBucket;
        Link(number);
        number = next;
    }
}

void BlockMap::clear()
{
    buckets = {};
    blockEntries.Clear();
    minedWork.Clear();
}
