// Remembers signatures that verified.
//
// A transaction is checked when it enters the pool and again in its block; the second time costs a
// lookup.
#pragma once

#include "script/interpreter.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <shared_mutex>
#include <unordered_set>
#include <vector>

// A bounded set of entries, each a salted hash of one signature with its key and digest. Any thread
// may use it; its locks are leaves. When a part of it is full, a random batch goes.
class CVerifiedSignatureCache
{
public:
    // Nothing is ever remembered with a size of 0, as which negative ones count.
    explicit CVerifiedSignatureCache(int64_t maxMiB);
    // The cache of the process, never stored. Made at the first use, with the size of the option.
    static CVerifiedSignatureCache& Get();

    uint256 MakeEntry(const uint256& sighash, const std::vector<unsigned char>& vchSig,
                      const CPubKey& pubkey) const;
    bool Contains(const uint256& entry) const;
    void Remove(const uint256& entry);
    void Insert(const uint256& entry);
    size_t size() const;

private:
    struct FirstBytes {
        size_t operator()(const uint256& entry) const;
    };
    struct Shard {
        mutable std::shared_mutex lock;
        std::unordered_set<uint256, FirstBytes> entries;
    };
    static constexpr size_t SHARDS = 16;

    const Shard& ShardOf(const uint256& entry) const
    {
        return shards[entry.data[uint256::WIDTH - 1] % SHARDS];
    }
    Shard& ShardOf(const uint256& entry) { return shards[entry.data[uint256::WIDTH - 1] % SHARDS]; }

    uint256 salt;
    size_t maxEntries;  // of a shard
    std::array<Shard, SHARDS> shards;
};

// Verifies signatures through the cache of the process. With fStoreResults it adds those that are
// valid; without, for the connection of a block, it forgets those that it finds.
class CachingTransactionSignatureChecker : public TransactionSignatureChecker
{
public:
    CachingTransactionSignatureChecker(const CTransaction* txTo, unsigned int nIn,
                                       bool fStoreResults, const SignatureHasher* hasher = nullptr)
        : TransactionSignatureChecker(txTo, nIn, hasher), fStoreResults(fStoreResults)
    {
    }

protected:
    bool VerifySignature(const std::vector<unsigned char>& vchSig, const CPubKey& pubkey,
                         const uint256& sighash) const override;

private:
    bool fStoreResults;
};
