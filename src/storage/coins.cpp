#include "storage/coins.h"

#include <algorithm>
#include <cassert>
#include <limits>
#include <utility>

#include "primitives/payload_class.h"
#include "primitives/script.h"
#include "util/memusage.h"

// Larger records are not kept twice. The others are: a producer tries his block, and connects it
// right after.
static constexpr size_t LARGE_RECORD = 10000;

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
           MallocUsage(txout.vReserve.allocated_memory());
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

bool CCoinsView::GetCoins(const uint256&, CCoins&) const
{
    return false;
}
bool CCoinsView::HaveCoins(const uint256& txid) const
{
    CCoins coins;
    return GetCoins(txid, coins);
}
uint256 CCoinsView::GetBestBlock() const
{
    return uint256();
}
bool CCoinsView::BatchWrite(CCoinsMap&, const uint256&)
{
    return false;
}
bool CCoinsView::AwaitWriting()
{
    return true;
}
bool CCoinsView::GetStats(CCoinsStats&) const
{
    return false;
}

bool CCoinsViewBacked::GetCoins(const uint256& txid, CCoins& coins) const
{
    return base->GetCoins(txid, coins);
}
uint256 CCoinsViewBacked::GetBestBlock() const
{
    return base->GetBestBlock();
}
bool CCoinsViewBacked::BatchWrite(CCoinsMap& mapCoins, const uint256& hashBlock)
{
    return base->BatchWrite(mapCoins, hashBlock);
}
bool CCoinsViewBacked::AwaitWriting()
{
    return base->AwaitWriting();
}
bool CCoinsViewBacked::GetStats(CCoinsStats& stats) const
{
    return base->GetStats(stats);
}

CCoinsModifier::CCoinsModifier(CCoinsViewCache& cache, const uint256& txid, CCoinsCacheEntry& entry,
                               size_t nUsageBefore)
    : cache(cache), txid(txid), entry(entry), nUsageBefore(nUsageBefore)
{
    cache.hasModifier = true;
}

CCoinsModifier::~CCoinsModifier()
{
    assert(cache.hasModifier);
    cache.hasModifier = false;
    entry.coins.Cleanup();
    cache.cachedCoinsUsage -= nUsageBefore;
    if (entry.flags & CCoinsCacheEntry::FRESH && entry.coins.vout.empty()) {
        cache.cacheCoins.Erase(txid);
    } else {
        cache.cachedCoinsUsage += entry.coins.DynamicMemoryUsage();
    }
}

CCoinsViewCache::~CCoinsViewCache()
{
    assert(!hasModifier);
}

CCoinsCacheEntry* CCoinsViewCache::FetchCoins(const uint256& txid) const
{
    if (CCoinsCacheEntry* const found = cacheCoins.Find(txid)) return found;
    CCoins coins;
    if (!base->GetCoins(txid, coins)) return nullptr;
    // Copies of many large payouts would fill the memory, and the cache below can read them again.
    auto* const below = dynamic_cast<CCoinsViewCache*>(base);
    if (below && coins.DynamicMemoryUsage() > LARGE_RECORD) below->Uncache(txid);
    CCoinsCacheEntry& entry = *cacheCoins.Add(txid).first;
    entry.coins = std::move(coins);
    if (entry.coins.IsFullySpent()) entry.flags = CCoinsCacheEntry::FRESH;
    cachedCoinsUsage += entry.coins.DynamicMemoryUsage();
    return &entry;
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
    const CCoinsCacheEntry* found = cacheCoins.Find(txid);
    if (!found) {
        const auto* const below = dynamic_cast<const CCoinsViewCache*>(base);
        if (below) return below->AccessCoins(txid);
        found = FetchCoins(txid);
    }
    return found ? &found->coins : nullptr;
}

uint256 CCoinsViewCache::GetBestBlock() const
{
    if (hashBlock.IsNull()) hashBlock = base->GetBestBlock();
    return hashBlock;
}

CCoinsModifier CCoinsViewCache::ModifyCoins(const uint256& txid)
{
    assert(!hasModifier);
    CCoinsCacheEntry* entry = FetchCoins(txid);
    size_t nUsageBefore = 0;
    if (entry) {
        nUsageBefore = entry->coins.DynamicMemoryUsage();
    } else {
        entry = cacheCoins.Add(txid).first;
        entry->flags = CCoinsCacheEntry::FRESH;
    }
    entry->flags |= CCoinsCacheEntry::DIRTY;
    return CCoinsModifier(*this, txid, *entry, nUsageBefore);
}

CTxOut CCoinsViewCache::SpendOutput(const COutPoint& outpoint, CCoins& rest)
{
    assert(!hasModifier);
    CCoinsCacheEntry* const entry = FetchCoins(outpoint.hash);
    assert(entry && entry->coins.IsAvailable(outpoint.n));
    entry->flags |= CCoinsCacheEntry::DIRTY;
    CCoins& coins = entry->coins;

    CTxOut& txout = coins.vout[outpoint.n];
    cachedCoinsUsage -= OutputUsage(txout);
    CTxOut spent = std::move(txout);
    if (&txout == &coins.vout.back()) {
        coins.vout.pop_back();
    } else {
        txout.SetNull();
        cachedCoinsUsage += OutputUsage(txout);
    }
    while (!coins.vout.empty() && coins.vout.back().IsNull()) {
        cachedCoinsUsage -= OutputUsage(coins.vout.back());
        coins.vout.pop_back();
    }
    if (coins.vout.empty()) {
        cachedCoinsUsage -= coins.DynamicMemoryUsage();
        coins.Cleanup();
        rest = coins;
        if (entry->flags & CCoinsCacheEntry::FRESH) cacheCoins.Erase(outpoint.hash);
    }
    return spent;
}

void CCoinsViewCache::RestoreOutput(const COutPoint& outpoint, const CTxOut& txout)
{
    assert(!hasModifier);
    CCoinsCacheEntry* const entry = FetchCoins(outpoint.hash);
    assert(entry && !entry->coins.vout.empty());
    entry->flags |= CCoinsCacheEntry::DIRTY;
    std::vector<CTxOut>& vout = entry->coins.vout;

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
    const auto [entry, fInserted] = cacheCoins.Add(txid);
    const size_t nUsageBefore = fInserted ? 0 : entry->coins.DynamicMemoryUsage();
    entry->coins.Clear();
    // What was spent here may still be unspent below, and must then be erased there one day.
    if (fInserted) entry->flags = CCoinsCacheEntry::FRESH;
    entry->flags |= CCoinsCacheEntry::DIRTY;
    return CCoinsModifier(*this, txid, *entry, nUsageBefore);
}

bool CCoinsViewCache::BatchWrite(CCoinsMap& mapCoins, const uint256& hashBlockIn)
{
    assert(!hasModifier);
    mapCoins.ForEachToFindIn(cacheCoins, [&](const uint256& txid, CCoinsCacheEntry& child) {
        if (!(child.flags & CCoinsCacheEntry::DIRTY)) return;
        const bool fSpent = child.coins.vout.empty();
        if (fSpent && child.flags & CCoinsCacheEntry::FRESH && !cacheCoins.Find(txid)) return;
        const auto [entry, fInserted] = cacheCoins.Add(txid);
        if (fInserted) {
            entry->flags = child.flags;
        } else {
            cachedCoinsUsage -= entry->coins.DynamicMemoryUsage();
            if (fSpent && entry->flags & CCoinsCacheEntry::FRESH) return cacheCoins.Erase(txid);
            entry->flags |= CCoinsCacheEntry::DIRTY;
        }
        entry->coins = std::move(child.coins);
        cachedCoinsUsage += entry->coins.DynamicMemoryUsage();
    });
    mapCoins.Clear();
    hashBlock = hashBlockIn;
    return true;
}

bool CCoinsViewCache::Flush()
{
    if (!base->BatchWrite(cacheCoins, hashBlock)) return false;
    cachedCoinsUsage = 0;
    return true;
}

void CCoinsViewCache::Uncache(const uint256& txid)
{
    const CCoinsCacheEntry* const found = cacheCoins.Find(txid);
    if (!found || found->flags != 0) return;
    cachedCoinsUsage -= found->coins.DynamicMemoryUsage();
    cacheCoins.Erase(txid);
}

size_t CCoinsViewCache::DynamicMemoryUsage() const
{
    return cacheCoins.MemoryUsage() + cachedCoinsUsage;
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
