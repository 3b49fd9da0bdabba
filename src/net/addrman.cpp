#include "net/addrman.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "crypto/hash.h"
#include "net/timedata.h"
#include "util/cleanse.h"
#include "util/endian.h"
#include "util/log.h"
#include "util/random.h"

namespace
{

constexpr int NEW_BUCKETS_PER_SOURCE_GROUP = 64;
constexpr int TRIED_BUCKETS_PER_GROUP = 8;

constexpr int64_t MINUTE = 60;
constexpr int64_t HOUR = 60 * MINUTE;
constexpr int64_t DAY = 24 * HOUR;

constexpr int64_t HORIZON = 30 * DAY;
constexpr int ATTEMPTS_WITHOUT_SUCCESS = 3;
constexpr int ATTEMPTS_SINCE_SUCCESS = 10;
constexpr int64_t SUCCESS_HORIZON = 7 * DAY;
constexpr int64_t REFRESH_INTERVAL = 20 * MINUTE;

constexpr size_t SAMPLE_PERCENT = 23;
constexpr size_t MAX_SAMPLE = 2500;

template <typename... Values>
uint64_t KeyedHash(const Values&... values)
{
    CHashWriter writer(SER_GETHASH, 0);
    (writer << ... << values);
    return ReadLE<uint64_t>(writer.GetHash().data);
}

}  // namespace

int CAddrInfo::GetTriedBucket(const uint256& key) const
{
    const uint64_t choice = KeyedHash(key, GetKey()) % TRIED_BUCKETS_PER_GROUP;
    return KeyedHash(key, GetGroup(), choice) % CAddrMan::TRIED_BUCKETS;
}

int CAddrInfo::GetNewBucket(const uint256& key, const CNetAddr& source) const
{
    const std::vector<unsigned char> group = source.GetGroup();
    const uint64_t choice = KeyedHash(key, GetGroup(), group) % NEW_BUCKETS_PER_SOURCE_GROUP;
    return KeyedHash(key, group, choice) % CAddrMan::NEW_BUCKETS;
}

int CAddrInfo::GetBucketPosition(const uint256& key, bool fNew, int bucket) const
{
    return KeyedHash(key, fNew ? 'N' : 'K', int32_t(bucket), GetKey()) % CAddrMan::BUCKET_SIZE;
}

bool CAddrInfo::IsUnfit(int64_t now) const
{
    if (nLastAttempt != 0 && nLastAttempt >= now - MINUTE) return false;
    if (nTime > now + 10 * MINUTE) return true;
    if (nTime == 0 || now - nTime > HORIZON) return true;
    if (nLastGood == 0 && nAttemptCount >= ATTEMPTS_WITHOUT_SUCCESS) return true;
    return now - nLastGood > SUCCESS_HORIZON && nAttemptCount >= ATTEMPTS_SINCE_SUCCESS;
}

double CAddrInfo::GetSelectChance(int64_t now) const
{
    const double chance = std::pow(0.66, std::min(nAttemptCount, 8));
    return now - nLastAttempt < 10 * MINUTE ? chance * 0.01 : chance;
}

CAddrMan::~CAddrMan()
{
    memory_cleanse(nBucketKey.data, nBucketKey.size());
}

void CAddrMan::Reset()
{
    LOCK(cs_addrMan);
    mapInfo.clear();
    mapAddrToId.clear();
    vRandom.clear();
    nBucketKey = GetRandHash();
    std::fill_n(&vvTried[0][0], TRIED_BUCKETS * BUCKET_SIZE, -1);
    std::fill_n(&vvNew[0][0], NEW_BUCKETS * BUCKET_SIZE, -1);
    nNextId = nTried = nNew = 0;
}

int CAddrMan::RandomInt(int n)
{
    return GetRandInt(n);
}

CAddrInfo* CAddrMan::Find(const CService& addr, Id* pnId)
{
    const auto id = mapAddrToId.find(addr);
    if (id == mapAddrToId.end()) return nullptr;
    if (pnId) *pnId = id->second;
    const auto info = mapInfo.find(id->second);
    return info == mapInfo.end() ? nullptr : &info->second;
}

CAddrInfo& CAddrMan::Create(const CAddrInfo& from, Id& nId)
{
    nId = nNextId++;
    CAddrInfo& info = mapInfo[nId] = from;
    mapAddrToId[info] = nId;
    info.nRandomIndex = vRandom.size();
    vRandom.push_back(nId);
    return info;
}

void CAddrMan::SwapRandom(unsigned int first, unsigned int second)
{
    if (first == second) return;
    assert(first < vRandom.size() && second < vRandom.size());
    assert(mapInfo.count(vRandom[first]) == 1);
    assert(mapInfo.count(vRandom[second]) == 1);
    mapInfo[vRandom[first]].nRandomIndex = second;
    mapInfo[vRandom[second]].nRandomIndex = first;
    std::swap(vRandom[first], vRandom[second]);
}

void CAddrMan::Delete(Id nId)
{
    assert(mapInfo.count(nId) == 1);
    const CAddrInfo& info = mapInfo[nId];
    assert(!info.fInTried);
    assert(info.nRefCount == 0);

    SwapRandom(info.nRandomIndex, vRandom.size() - 1);
    vRandom.pop_back();
    const auto index = mapAddrToId.find(info);
    if (index != mapAddrToId.end() && index->second == nId) mapAddrToId.erase(index);
    mapInfo.erase(nId);
    --nNew;
}

void CAddrMan::ClearNew(int nUBucket, int nUBucketPos)
{
    const Id nId = vvNew[nUBucket][nUBucketPos];
    if (nId == -1) return;
    assert(mapInfo.count(nId) == 1);
    CAddrInfo& info = mapInfo[nId];
    assert(info.nRefCount > 0);
    vvNew[nUBucket][nUBucketPos] = -1;
    if (--info.nRefCount == 0) Delete(nId);
}

void CAddrMan::MakeTried(CAddrInfo& info, Id nId)
{
    Id* const end = &vvNew[0][0] + NEW_BUCKETS * BUCKET_SIZE;
    for (Id* slot = &vvNew[0][0]; info.nRefCount > 0; --info.nRefCount) {
        slot = std::find(slot, end, nId);
        assert(slot != end);
        *slot = -1;
    }
    --nNew;

    const int nKBucket = info.GetTriedBucket(nBucketKey);
    Id& tried = vvTried[nKBucket][info.GetBucketPosition(nBucketKey, false, nKBucket)];
    if (tried != -1) {
        const Id nIdEvict = tried;
        assert(mapInfo.count(nIdEvict) == 1);
        CAddrInfo& infoOld = mapInfo[nIdEvict];
        infoOld.fInTried = false;
        tried = -1;
        --nTried;

        const int nUBucket = infoOld.GetNewBucket(nBucketKey);
        const int nUBucketPos = infoOld.GetBucketPosition(nBucketKey, true, nUBucket);
        ClearNew(nUBucket, nUBucketPos);
        assert(vvNew[nUBucket][nUBucketPos] == -1);
        vvNew[nUBucket][nUBucketPos] = nIdEvict;
        infoOld.nRefCount = 1;
        ++nNew;
    }
    tried = nId;
    ++nTried;
    info.fInTried = true;
}

void CAddrMan::Good_(const CService& addr, int64_t nTime)
{
    Id nId;
    CAddrInfo* const info = Find(addr, &nId);
    if (!info) return;
    info->nLastGood = nTime;
    info->nLastAttempt = nTime;
    info->nAttemptCount = 0;
    if (info->fInTried || info->nRefCount == 0) return;
    LogPrintCategory("addrman", "Moving %s to tried\n", addr.ToString());
    MakeTried(*info, nId);
}

bool CAddrMan::Add_(const CAddress& addr, const CNetAddr& source, int64_t nTimePenalty)
{
    if (!addr.IsRoutable()) return false;

    const int64_t offered = addr.nTime;
    const int64_t aged = std::max<int64_t>(0, offered - nTimePenalty);
    Id nId;
    CAddrInfo* info = Find(addr, &nId);
    const bool fCreated = !info;
    if (info) {
        const bool fOnline = std::abs(GetAdjustedTime() - offered) < DAY;
        const int64_t interval = fOnline ? HOUR : DAY;
        if (offered != 0 && (info->nTime == 0 || info->nTime < offered - interval - nTimePenalty)) {
            info->nTime = aged;
        }
        info->nServices = ServiceFlags(info->nServices | addr.nServices);

        if (offered == 0 || (info->nTime != 0 && info->nTime >= offered)) return false;
        if (info->fInTried || info->nRefCount == MAX_NEW_REFERENCES) return false;
        // Each further slot is twice as hard to get.
        if (info->nRefCount > 0 && RandomInt(1 << info->nRefCount) != 0) return false;
    } else {
        info = &Create(CAddrInfo(addr, source), nId);
        info->nTime = aged;
        ++nNew;
    }

    const int nUBucket = info->GetNewBucket(nBucketKey, source);
    const int nUBucketPos = info->GetBucketPosition(nBucketKey, true, nUBucket);
    Id& slot = vvNew[nUBucket][nUBucketPos];
    if (slot == nId) return fCreated;
    if (slot != -1) {
        const CAddrInfo& holder = mapInfo[slot];
        if (!holder.IsUnfit(GetAdjustedTime()) && !(holder.nRefCount > 1 && info->nRefCount == 0)) {
            if (info->nRefCount == 0) Delete(nId);
            return fCreated;
        }
        ClearNew(nUBucket, nUBucketPos);
    }
    ++info->nRefCount;
    slot = nId;
    return fCreated;
}

void CAddrMan::Attempt_(const CService& addr, int64_t nTime)
{
    if (CAddrInfo* const info = Find(addr)) {
        info->nLastAttempt = nTime;
        ++info->nAttemptCount;
    }
}

void CAddrMan::Connected_(const CService& addr, int64_t nTime)
{
    CAddrInfo* const info = Find(addr);
    if (info && nTime - info->nTime > REFRESH_INTERVAL) info->nTime = nTime;
}

void CAddrMan::SetServices_(const CService& addr, ServiceFlags nServices)
{
    if (CAddrInfo* const info = Find(addr)) info->nServices = nServices;
}

CAddrInfo CAddrMan::Select_(bool fNewOnly)
{
    if (vRandom.empty() || (fNewOnly && nNew == 0)) return CAddrInfo();

    const bool fTried = !fNewOnly && nTried > 0 && (nNew == 0 || RandomInt(2) == 0);
    // Drawing slots until one is taken would keep a core busy while only a few addresses are known.
    std::vector<Id> taken;
    taken.reserve(BUCKET_SIZE * (fTried ? TRIED_BUCKETS : NEW_BUCKETS));
    const Id* const slots = fTried ? &vvTried[0][0] : &vvNew[0][0];
    std::copy_if(slots, slots + (fTried ? TRIED_BUCKETS : NEW_BUCKETS) * BUCKET_SIZE,
                 std::back_inserter(taken), [](Id nId) { return nId != -1; });
    constexpr int SCALE = 1 << 30;
    for (double factor = 1.0;; factor *= 1.2) {
        const Id nId = taken[RandomInt(taken.size())];
        assert(mapInfo.count(nId) == 1);
        const CAddrInfo& info = mapInfo[nId];
        if (RandomInt(SCALE) < factor * info.GetSelectChance(GetAdjustedTime()) * SCALE)
            return info;
    }
}

std::vector<CAddress> CAddrMan::GetAddr_()
{
    const size_t wanted = std::min(SAMPLE_PERCENT * vRandom.size() / 100, MAX_SAMPLE);
    const int64_t now = GetAdjustedTime();
    std::vector<CAddress> result;
    for (size_t i = 0; i < vRandom.size() && result.size() < wanted; ++i) {
        SwapRandom(i, i + RandomInt(vRandom.size() - i));
        const CAddrInfo& info = mapInfo[vRandom[i]];
        if (!info.IsUnfit(now)) result.push_back(info);
    }
    return result;
}

bool CAddrMan::Add(const CAddress& addr, const CNetAddr& source, int64_t nTimePenalty)
{
    int32_t tried, fresh;
    {
        LOCK(cs_addrMan);
        if (!Add_(addr, source, nTimePenalty)) return false;
        tried = nTried;
        fresh = nNew;
    }
    LogPrintCategory("addrman", "Added %s from %s: %i tried, %i new\n", addr.ToString(),
                     source.ToString(), tried, fresh);
    return true;
}

bool CAddrMan::Add(const std::vector<CAddress>& addrs, const CNetAddr& source, int64_t nTimePenalty)
{
    int added = 0;
    int32_t tried, fresh;
    {
        LOCK(cs_addrMan);
        for (const CAddress& addr : addrs) added += Add_(addr, source, nTimePenalty);
        tried = nTried;
        fresh = nNew;
    }
    if (added == 0) return false;
    LogPrintCategory("addrman", "Added %i addresses from %s: %i tried, %i new\n", added,
                     source.ToString(), tried, fresh);
    return true;
}

void CAddrMan::Attempt(const CService& addr, int64_t nTime)
{
    LOCK(cs_addrMan);
    Attempt_(addr, nTime);
}

void CAddrMan::Good(const CService& addr, int64_t nTime)
{
    LOCK(cs_addrMan);
    Good_(addr, nTime);
}

void CAddrMan::Connected(const CService& addr, int64_t nTime)
{
    LOCK(cs_addrMan);
    Connected_(addr, nTime);
}

void CAddrMan::SetServices(const CService& addr, ServiceFlags nServices)
{
    LOCK(cs_addrMan);
    SetServices_(addr, nServices);
}

CAddrInfo CAddrMan::Select(bool fNewOnly)
{
    LOCK(cs_addrMan);
    return Select_(fNewOnly);
}

std::vector<CAddress> CAddrMan::GetAddr()
{
    LOCK(cs_addrMan);
    return GetAddr_();
}

size_t CAddrMan::size() const
{
    LOCK(cs_addrMan);
    return vRandom.size();
}
