#include "storage/coins.h"

#include <algorithm>
#include <atomic>
#include <cassert>
#include <limits>
#include <utility>

#include "primitives/payload_class.h"
#include "primitives/script.h"
#include "util/memusage.h"
#include "util/random.h"

void CCoins::FromTx(const CTransaction& tx, int height)
{
    fCoinBase = tx.IsCoinBase();
    vout = tx.vout;
    nHeight = height;
    nVersion = tx.nVersion;
    for (CTxOut& txout : vout) {
        if (!txout.scriptPubKey.empty() && txout.scriptPubKey[0] == OP_RETURN) txout.SetNull();
    }
    Cleanup();
}

void CCoins::Cleanup()
{
    while (!vout.empty() && vout.back().IsNull()) vout.pop_back();
    if (vout.empty()) std::vector<CTxOut>().swap(vout);
}

bool CCoins::Spend(uint32_t index)
{
    if (!IsAvailable(index)) return false;
    vout[index].SetNull();
    Cleanup();
    return true;
}

bool CCoins::IsFullySpent() const
{
    return std::all_of(vout.begin(), vout.end(),
                       [](const CTxOut& txout) { return txout.IsNull(); });
}

static size_t OutputUsage(const CTxOut& txout)
{
    return MallocUsage(txout.scriptPubKey.allocated_memory()) +
           MallocUsage(txout.vReserve.capacity());
}

size_t CCoins::DynamicMemoryUsage() const
{
    size_t usage = MallocUsage(vout.capacity() * sizeof(CTxOut));
    for (const CTxOut& txout : vout) usage += OutputUsage(txout);
    return usage;
}

bool operator==(const CCoins& a, const CCoins& b)
{
    if (a.IsFullySpent() && b.IsFullySpent()) return true;
    return a.fCoinBase == b.fCoinBase && a.nHeight == b.nHeight && a.nVersion == b.nVersion &&
           a.vout == b.vout;
}

void CCoins::CalcMaskSize(unsigned int& nBytes, unsigned int& nNonzeroBytes) const
{
    unsigned int nLastUsedByte = 0;
    for (size_t b = 0; 2 + 8 * b < vout.size(); ++b) {
        const auto first = vout.begin() + 2 + 8 * b;
        const auto last = vout.begin() + std::min(vout.size(), 10 + 8 * b);
        if (std::any_of(first, last, [](const CTxOut& txout) { return !txout.IsNull(); })) {
            nLastUsedByte = b + 1;
            ++nNonzeroBytes;
        }
    }
    nBytes += nLastUsedByte;
}

CCoinsKeyHasher::CCoinsKeyHasher()
{
    // Drawn once, as every payment that reaches the pool has a cache of its own.
    static const uint256 secret = GetRandHash();
    static std::atomic<uint64_t> caches{0};
    const uint64_t number = ++caches;
    salt = secret;
    for (size_t i = 0; i < sizeof(number); ++i) salt.data[i] ^= number >> (8 * i);
}

bool CCoinsView::GetCoins(const uint256&, CCoins&) const
{
    return false;
}
bool CCoinsView::HaveCoins(const uint256&) const
{
    return false;
}
uint256 CCoinsView::GetBestBlock() const
{
    return uint256();
}
bool CCoinsView::BatchWrite(CCoinsMap&, const uint256&)
{
    return false;
}
bool CCoinsView::GetStats(CCoinsStats&) const
{
    return false;
}

bool CCoinsViewBacked::GetCoins(const uint256& txid, CCoins& coins) const
{
    return base->GetCoins(txid, coins);
}
bool CCoinsViewBacked::HaveCoins(const uint256& txid) const
{
    return base->HaveCoins(txid);
}
uint256 CCoinsViewBacked::GetBestBlock() const
{
    return base->GetBestBlock();
}
bool CCoinsViewBacked::BatchWrite(CCoinsMap& mapCoins, const uint256& hashBlock)
{
    return base->BatchWrite(mapCoins, hashBlock);
}
bool CCoinsViewBacked::GetStats(CCoinsStats& stats) const
{
    return base->GetStats(stats);
}

CCoinsModifier::CCoinsModifier(CCoinsViewCache& cache, CCoinsMap::value_type& entry,
                               size_t nUsageBefore)
    : cache(cache), entry(entry), nUsageBefore(nUsageBefore)
{
    cache.hasModifier = true;
}

CCoinsModifier::~CCoinsModifier()
{
    assert(cache.hasModifier);
    cache.hasModifier = false;
    CCoins& coins = entry.second.coins;
    coins.Cleanup();
    cache.cachedCoinsUsage -= nUsageBefore;
    if (entry.second.flags & CCoinsCacheEntry::FRESH && coins.IsFullySpent()) {
        cache.cacheCoins.erase(cache.cacheCoins.find(entry.first));
    } else {
        cache.cachedCoinsUsage += coins.DynamicMemoryUsage();
    }
}

CCoinsViewCache::~CCoinsViewCache()
{
    assert(!hasModifier);
}

CCoinsMap::iterator CCoinsViewCache::FetchCoins(const uint256& txid) const
{
    const auto found = cacheCoins.find(txid);
    if (found != cacheCoins.end()) return found;
    CCoins coins;
    if (!base->GetCoins(txid, coins)) return cacheCoins.end();
    const auto inserted = cacheCoins.try_emplace(txid).first;
    CCoinsCacheEntry& entry = inserted->second;
    entry.coins = std::move(coins);
    if (entry.coins.IsFullySpent()) entry.flags = CCoinsCacheEntry::FRESH;
    cachedCoinsUsage += entry.coins.DynamicMemoryUsage();
    return inserted;
}

bool CCoinsViewCache::GetCoins(const uint256& txid, CCoins& coins) const
{
    const CCoins* found = AccessCoins(txid);
    if (!found) return false;
    coins = *found;
    return true;
}

// Records in the cache have no null output at the end, so there is no need to look at each.
bool CCoinsViewCache::HaveCoins(const uint256& txid) const
{
    const CCoins* found = AccessCoins(txid);
    return found && !found->vout.empty();
}

const CCoins* CCoinsViewCache::AccessCoins(const uint256& txid) const
{
    auto found = cacheCoins.find(txid);
    if (found == cacheCoins.end()) {
        const auto* const below = dynamic_cast<const CCoinsViewCache*>(base);
        if (below) return below->AccessCoins(txid);
        found = FetchCoins(txid);
    }
    return found == cacheCoins.end() ? nullptr : &found->second.coins;
}

uint256 CCoinsViewCache::GetBestBlock() const
{
    if (hashBlock.IsNull()) hashBlock = base->GetBestBlock();
    return hashBlock;
}

CCoinsModifier CCoinsViewCache::ModifyCoins(const uint256& txid)
{
    assert(!hasModifier);
    auto entry = FetchCoins(txid);
    size_t nUsageBefore = 0;
    if (entry == cacheCoins.end()) {
        entry = cacheCoins.try_emplace(txid).first;
        entry->second.flags = CCoinsCacheEntry::FRESH;
    } else {
        nUsageBefore = entry->second.coins.DynamicMemoryUsage();
    }
    entry->second.flags |= CCoinsCacheEntry::DIRTY;
    return CCoinsModifier(*this, *entry, nUsageBefore);
}

CTxOut CCoinsViewCache::SpendOutput(const COutPoint& outpoint, CCoins& rest)
{
    assert(!hasModifier);
    const auto entry = FetchCoins(outpoint.hash);
    assert(entry != cacheCoins.end() && entry->second.coins.IsAvailable(outpoint.n));
    entry->second.flags |= CCoinsCacheEntry::DIRTY;
    CCoins& coins = entry->second.coins;

    CTxOut& txout = coins.vout[outpoint.n];
    cachedCoinsUsage -= OutputUsage(txout);
    CTxOut spent = std::move(txout);
    txout.SetNull();
    cachedCoinsUsage += OutputUsage(txout);
    while (!coins.vout.empty() && coins.vout.back().IsNull()) {
        cachedCoinsUsage -= OutputUsage(coins.vout.back());
        coins.vout.pop_back();
    }
    if (coins.vout.empty()) {
        cachedCoinsUsage -= coins.DynamicMemoryUsage();
        coins.Cleanup();
        rest = coins;
        if (entry->second.flags & CCoinsCacheEntry::FRESH) cacheCoins.erase(entry);
    }
    return spent;
}

void CCoinsViewCache::RestoreOutput(const COutPoint& outpoint, const CTxOut& txout)
{
    assert(!hasModifier);
    const auto entry = FetchCoins(outpoint.hash);
    assert(entry != cacheCoins.end() && !entry->second.coins.vout.empty());
    entry->second.flags |= CCoinsCacheEntry::DIRTY;
    std::vector<CTxOut>& vout = entry->second.coins.vout;

    cachedCoinsUsage -= MallocUsage(vout.capacity() * sizeof(CTxOut));
    while (vout.size() <= outpoint.n) cachedCoinsUsage += OutputUsage(vout.emplace_back());
    cachedCoinsUsage += MallocUsage(vout.capacity() * sizeof(CTxOut));
    cachedCoinsUsage -= OutputUsage(vout[outpoint.n]);
    vout[outpoint.n] = txout;
    cachedCoinsUsage += OutputUsage(vout[outpoint.n]);
}

CCoinsModifier CCoinsViewCache::ModifyNewCoins(const uint256& txid)
{
    assert(!hasModifier);
    const auto [entry, fInserted] = cacheCoins.try_emplace(txid);
    CCoinsCacheEntry& record = entry->second;
    const size_t nUsageBefore = record.coins.DynamicMemoryUsage();
    record.coins.Clear();
    // What was spent here may still be unspent below, and must then be erased there one day.
    if (fInserted) record.flags = CCoinsCacheEntry::FRESH;
    record.flags |= CCoinsCacheEntry::DIRTY;
    return CCoinsModifier(*this, *entry, nUsageBefore);
}

bool CCoinsViewCache::BatchWrite(CCoinsMap& mapCoins, const uint256& hashBlockIn)
{
    assert(!hasModifier);
    for (auto next = mapCoins.begin(); next != mapCoins.end();) {
        const auto it = next++;
        CCoinsCacheEntry& child = it->second;
        if (!(child.flags & CCoinsCacheEntry::DIRTY)) continue;
        const bool fSpent = child.coins.IsFullySpent();
        const auto found = cacheCoins.find(it->first);
        if (found == cacheCoins.end()) {
            if (fSpent && child.flags & CCoinsCacheEntry::FRESH) continue;
            cachedCoinsUsage += child.coins.DynamicMemoryUsage();
            cacheCoins.insert(mapCoins.extract(it));
            continue;
        }
        CCoinsCacheEntry& entry = found->second;
        cachedCoinsUsage -= entry.coins.DynamicMemoryUsage();
        if (fSpent && entry.flags & CCoinsCacheEntry::FRESH) {
            cacheCoins.erase(found);
            continue;
        }
        entry.coins = std::move(child.coins);
        entry.flags |= CCoinsCacheEntry::DIRTY;
        cachedCoinsUsage += entry.coins.DynamicMemoryUsage();
    }
    mapCoins.clear();
    hashBlock = hashBlockIn;
    return true;
}

bool CCoinsViewCache::Flush()
{
    if (!base->BatchWrite(cacheCoins, hashBlock)) return false;
    cacheCoins.clear();
    cachedCoinsUsage = 0;
    return true;
}

void CCoinsViewCache::Uncache(const uint256& txid)
{
    const auto found = cacheCoins.find(txid);
    if (found == cacheCoins.end() || found->second.flags != 0) return;
    cachedCoinsUsage -= found->second.coins.DynamicMemoryUsage();
    cacheCoins.erase(found);
}

size_t CCoinsViewCache::DynamicMemoryUsage() const
{
    // With the link and the hash.
    const size_t nNodeBytes = sizeof(CCoinsMap::value_type) + 2 * sizeof(void*);
    return cacheCoins.size() * MallocUsage(nNodeBytes) +
           MallocUsage(cacheCoins.bucket_count() * sizeof(void*)) + cachedCoinsUsage;
}

const CTxOut& CCoinsViewCache::GetOutputFor(const CTxIn& input) const
{
    const CCoins* coins = AccessCoins(input.prevout.hash);
    assert(coins && coins->IsAvailable(input.prevout.n));
    return coins->vout[input.prevout.n];
}

CAmount CCoinsViewCache::GetValueIn(const CTransaction& tx, bool fAsset) const
{
    constexpr CAmount LARGEST = std::numeric_limits<CAmount>::max();
    if (tx.IsCoinBase()) return 0;
    CAmount nSum = 0;
    for (const CTxIn& input : tx.vin) {
        const CTxOut& txout = GetOutputFor(input);
        if (IsAssetOutput(txout) != fAsset) continue;
        // Units of several assets can come to more than a number holds.
        if (txout.nValue > LARGEST - nSum) return LARGEST;
        nSum += txout.nValue;
    }
    return nSum;
}

bool CCoinsViewCache::HaveInputs(const CTransaction& tx) const
{
    return tx.IsCoinBase() || std::all_of(tx.vin.begin(), tx.vin.end(), [&](const CTxIn& input) {
               const CCoins* coins = AccessCoins(input.prevout.hash);
               return coins && coins->IsAvailable(input.prevout.n);
           });
}

double CCoinsViewCache::GetPriority(const CTransaction& tx, int nHeight,
                                    CAmount& inChainInputValue) const
{
    inChainInputValue = 0;
    if (tx.IsCoinBase()) return 0.0;
    double dSum = 0.0;
    for (const CTxIn& input : tx.vin) {
        const CCoins* coins = AccessCoins(input.prevout.hash);
        assert(coins);
        if (!coins->IsAvailable(input.prevout.n) || coins->nHeight > nHeight) continue;
        const CTxOut& txout = coins->vout[input.prevout.n];
        if (IsAssetOutput(txout)) continue;
        inChainInputValue += txout.nValue;
        dSum += static_cast<double>(txout.nValue) * (nHeight - coins->nHeight);
    }
    return tx.ComputePriority(dSum);
}
