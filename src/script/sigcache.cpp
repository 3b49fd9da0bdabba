/*
 * Spares a signature that has verified once the costly curve arithmetic the next time.
 * VerifySignature hashes digest, key and signature into one entry, looks it up, and falls back to
 * the check of the base class when it is absent. Only successes are stored, so a bad signature is
 * checked anew each time. The entries are spread over shards with a lock each, so that threads
 * seldom wait for each other.
 */
#include "script/sigcache.h"

#include "crypto/sha256.h"
#include "keys/pubkey.h"
#include "util/endian.h"
#include "util/options.h"
#include "util/random.h"

#include <algorithm>
#include <mutex>

namespace
{

// An entry with its share of the bucket array, which doubles when it grows.
constexpr uint64_t ENTRY_BYTES = 64 + 2 * sizeof(void*);

}  // namespace

CVerifiedSignatureCache::CVerifiedSignatureCache(int64_t maxMiB)
{
    constexpr int64_t MOST = INT64_MAX >> 20;
    // Clamping first keeps the shift from overflowing. With 32 MiB and 8-byte pointers, a shard
    // gets 33554432 / 16 / 80 = 26214 entries.
    maxEntries = (std::clamp<int64_t>(maxMiB, 0, MOST) << 20) / SHARDS / ENTRY_BYTES;
    GetRandBytes(salt.data, uint256::WIDTH);
}

CVerifiedSignatureCache& CVerifiedSignatureCache::Get()
{
    static CVerifiedSignatureCache cache(GetNumberOption("-maxsigcachesize"));
    return cache;
}

size_t CVerifiedSignatureCache::FirstBytes::operator()(const uint256& entry) const
{
    // Entries are hashes already, so their first bytes serve as they are. ShardOf takes the last
    // byte, which keeps the choice of bucket independent of the choice of shard.
    return ReadLE<uint64_t>(entry.data);
}

uint256 CVerifiedSignatureCache::MakeEntry(const uint256& sighash,
                                           const std::vector<unsigned char>& vchSig,
                                           const CPubKey& pubkey) const
{
    uint256 entry;
    CSHA256()
        .Write(salt.data, uint256::WIDTH)
        .Write(sighash.data, uint256::WIDTH)
        .Write(pubkey.data(), pubkey.size())
        .Write(vchSig.data(), vchSig.size())
        .Finalize(entry.data);
    return entry;
}

bool CVerifiedSignatureCache::Contains(const uint256& entry) const
{
    const Shard& shard = ShardOf(entry);
    std::shared_lock guard(shard.lock);
    return shard.entries.contains(entry);
}

void CVerifiedSignatureCache::Remove(const uint256& entry)
{
    Shard& shard = ShardOf(entry);
    std::unique_lock guard(shard.lock);
    shard.entries.erase(entry);
}

void CVerifiedSignatureCache::Insert(const uint256& entry)
{
    // Without this, the subtraction for keep would wrap around at 0.
    if (maxEntries == 0) return;
    Shard& shard = ShardOf(entry);
    std::unique_lock guard(shard.lock);
    auto& entries = shard.entries;
    if (entries.size() >= maxEntries) {
        // Neighbouring buckets hold unrelated signatures, since the salt decides where they lie.
        const size_t keep = maxEntries - maxEntries / 16 - 1;
        // With 26214 entries to a shard, keep is 26214 - 1638 - 1 = 24575. Freeing a batch lets
        // many later insertions pass without a search for victims. Buckets are emptied whole, so
        // slightly more may go.
        for (size_t bucket = GetRand(entries.bucket_count()); entries.size() > keep;
             bucket = (bucket + 1) % entries.bucket_count()) {
            while (entries.begin(bucket) != entries.end(bucket)) {
                // A copy, because erase destroys the element that a reference would point to.
                const uint256 victim = *entries.begin(bucket);
                entries.erase(victim);
            }
        }
    }
    entries.insert(entry);
}

size_t CVerifiedSignatureCache::size() const
{
    size_t result = 0;
    for (const Shard& shard : shards) {
        // The shards are locked in turn, so the sum is no snapshot while other threads insert.
        std::shared_lock guard(shard.lock);
        result += shard.entries.size();
    }
    return result;
}

bool CachingTransactionSignatureChecker::VerifySignature(const std::vector<unsigned char>& vchSig,
                                                         const CPubKey& pubkey,
                                                         const uint256& sighash) const
{
    CVerifiedSignatureCache& cache = CVerifiedSignatureCache::Get();
    const uint256 entry = cache.MakeEntry(sighash, vchSig, pubkey);
    if (cache.Contains(entry)) {
        // Another thread may have removed the entry since the look-up; erasing it twice does no
        // harm.
        if (!fStoreResults) cache.Remove(entry);
        return true;
    }
    if (!TransactionSignatureChecker::VerifySignature(vchSig, pubkey, sighash)) return false;
    if (fStoreResults) cache.Insert(entry);
    return true;
}
