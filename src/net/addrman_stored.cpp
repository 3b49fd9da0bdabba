// The form in which the address manager is kept in its file.
#include <algorithm>
#include <unordered_map>

#include "net/addrman.h"
#include "serialize/streams.h"
#include "util/log.h"

namespace
{

constexpr uint8_t FORMAT = 1;
constexpr uint8_t KEY_SIZE = 32;
// Marks bucket counts of all formats but the first, 0.
constexpr int32_t BUCKET_COUNT_MARK = 1 << 30;

CAddrInfo ReadEntry(CDataStream& s)
{
    CAddrInfo info;
    s >> info;
    // Values that a sound file never holds must not overflow later.
    info.nLastGood = std::max<int64_t>(info.nLastGood, 0);
    info.nAttemptCount = std::clamp(info.nAttemptCount, 0, 1000000);
    return info;
}

}  // namespace

void CAddrMan::Serialize(CDataStream& s) const
{
    LOCK(cs_addrMan);
    s << FORMAT << KEY_SIZE << nBucketKey << nNew << nTried << (NEW_BUCKETS ^ BUCKET_COUNT_MARK);

    std::unordered_map<Id, int32_t> positions;  // of the new entries in the file, by id
    for (const auto& [nId, info] : mapInfo) {
        if (info.nRefCount == 0) continue;
        positions.emplace(nId, positions.size());
        s << info;
    }
    for (const auto& [nId, info] : mapInfo) {
        if (info.fInTried) s << info;
    }
    for (const auto& bucket : vvNew) {
        s << int32_t(BUCKET_SIZE - std::count(bucket, bucket + BUCKET_SIZE, -1));
        for (const Id nId : bucket) {
            if (nId != -1) s << positions.at(nId);
        }
    }
}

void CAddrMan::Unserialize(CDataStream& s)
{
    LOCK(cs_addrMan);
    Reset();

    uint8_t format, keySize;
    s >> format >> keySize;
    if (keySize != KEY_SIZE) {
        ThrowStreamFailure("Incorrect keysize in addrman deserialization");
    }
    int32_t newCount, triedCount, buckets;
    s >> nBucketKey >> newCount >> triedCount >> buckets;
    if (newCount < 0 || triedCount < 0)
        ThrowStreamFailure("Negative count in addrman deserialization");
    if (format != 0) buckets ^= BUCKET_COUNT_MARK;
    // Otherwise each entry gets the slot that its source gives it, and the stored slots are
    // ignored.
    const bool fLayoutUsable = format == FORMAT && buckets == NEW_BUCKETS;

    const auto place = [&](Id nId, CAddrInfo& info, int bucket) {
        Id& slot = vvNew[bucket][info.GetBucketPosition(nBucketKey, true, bucket)];
        if (slot != -1 || info.nRefCount == MAX_NEW_REFERENCES) return;
        slot = nId;
        ++info.nRefCount;
    };

    Id nId;
    for (int32_t i = 0; i < newCount; ++i) {
        CAddrInfo& info = Create(ReadEntry(s), nId);
        ++nNew;
        if (!fLayoutUsable) place(nId, info, info.GetNewBucket(nBucketKey));
    }

    int lostTried = 0;
    for (int32_t i = 0; i < triedCount; ++i) {
        const CAddrInfo read = ReadEntry(s);
        const int bucket = read.GetTriedBucket(nBucketKey);
        Id& slot = vvTried[bucket][read.GetBucketPosition(nBucketKey, false, bucket)];
        if (slot != -1) {
            ++lostTried;
            continue;
        }
        Create(read, nId).fInTried = true;
        slot = nId;
        ++nTried;
    }

    for (int32_t bucket = 0; bucket < buckets; ++bucket) {
        int32_t count;
        s >> count;
        for (int32_t i = 0; i < count; ++i) {
            int32_t position;
            s >> position;
            if (fLayoutUsable && position >= 0 && position < newCount) {
                place(position, mapInfo[position], bucket);
            }
        }
    }

    int lostNew = 0;
    for (auto entry = mapInfo.begin(); entry != mapInfo.end();) {
        const auto& [id, info] = *entry++;
        if (info.fInTried || info.nRefCount != 0) continue;
        Delete(id);
        ++lostNew;
    }
    if (lostNew + lostTried > 0) {
        LogPrintCategory("addrman",
                         "addrman lost %i new and %i tried addresses due to collisions\n", lostNew,
                         lostTried);
    }
}
