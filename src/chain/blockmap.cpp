#include "chain/blockmap.h"

#include "util/random.h"

#include <bit>
#include <cassert>
#include <cstring>

namespace
{
constexpr size_t ENTRIES_PER_BUCKET = 2;
constexpr size_t MIN_BUCKETS = 1024;

// Nobody who chooses the hashes of his blocks can tell which of them meet.
uint64_t GetFactor()
{
    static const uint64_t factor = GetRand(UINT64_MAX) | 1;
    return factor;
}
}  // namespace

uint32_t& BlockMap::BucketOf(const uint256& hash) const
{
    uint64_t word;
    std::memcpy(&word, hash.begin(), sizeof(word));
    return buckets[word * GetFactor() >> (64 - std::countr_zero(buckets.size()))];
}

CBlockIndex* BlockMap::Find(const uint256& hash) const
{
    if (buckets.empty()) return nullptr;
    for (uint32_t number = BucketOf(hash); number; number = blockEntries[number].nextInBucket) {
        if (blockEntries[number].hash == hash) return &blockEntries[number];
    }
    return nullptr;
}

CBlockIndex* BlockMap::Add(const uint256& hash)
{
    MakeRoom(size() + 1);
    CBlockIndex& index = blockEntries[blockEntries.Add()];
    Name(index, hash);
    return &index;
}

void BlockMap::Allocate(size_t count)
{
    assert(empty());
    MakeRoom(count);
    while (size() < count) blockEntries.Add();
}

void BlockMap::Name(CBlockIndex& index, const uint256& hash)
{
    index.hash = hash;
    uint32_t& first = BucketOf(hash);
    index.nextInBucket = first;
    first = blockEntries.NumberOf(&index);
}

void BlockMap::MakeRoom(size_t count)
{
    const size_t needed = (count + ENTRIES_PER_BUCKET - 1) / ENTRIES_PER_BUCKET;
    if (needed <= buckets.size()) return;
    buckets.assign(std::max(std::bit_ceil(needed), MIN_BUCKETS), 0);
    for (CBlockIndex& index : *this) Name(index, uint256(index.hash));
}

void BlockMap::clear()
{
    buckets = {};
    blockEntries.Clear();
    minedWork.Clear();
}
