#include "chain/blockmap.h"

#include "util/random.h"

#include <atomic>
#include <bit>
#include <cassert>
#include <cstring>
#include <utility>

namespace
{
constexpr size_t ENTRIES_PER_BUCKET = 2;

// Nobody who chooses the hashes of his blocks can tell which of them meet.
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
    CBlockIndex& index = blockEntries[blockEntries.Add()];
    Name(index, hash);
    return &index;
}

void BlockMap::Allocate(size_t count)
{
    assert(empty());
    buckets.assign(count / ENTRIES_PER_BUCKET + 1, 0);
    while (size() < count) blockEntries.Add();
}

void BlockMap::Name(CBlockIndex& index, const uint256& hash)
{
    index.hash = hash;
    Link(index);
}

void BlockMap::Link(CBlockIndex& index)
{
    // While the index is loaded, several threads name entries.
    const std::atomic_ref first(buckets[BucketOf(index.hash)]);
    index.nextInBucket = first.exchange(blockEntries.NumberOf(&index));
}

void BlockMap::AddBucket()
{
    buckets.push_back(0);
    if (buckets.size() == 1) return;
    // The one that had to do for the new one until now.
    const size_t last = buckets.size() - 1;
    uint32_t number = std::exchange(buckets[last - std::bit_floor(last)], 0);
    while (number) {
        CBlockIndex& index = blockEntries[number];
        number = index.nextInBucket;
        Link(index);
    }
}

void BlockMap::clear()
{
    buckets = {};
    blockEntries.Clear();
    minedWork.Clear();
}
