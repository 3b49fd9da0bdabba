// The keys that a wallet has made ahead of their use.
//
// Each stands under a number, in memory as in the wallet's file. The smallest is the oldest, and is
// used first. The wallet makes the keys, owns the pool and guards it with cs_wallet.
#pragma once

#include "keys/pubkey.h"
#include "wallet/keys/usedkeys.h"
#include "wallet/types.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <utility>
#include <vector>

class WalletFile;

class KeyPool
{
public:
    using Entries = std::map<int64_t, CKeyPool>;

    explicit KeyPool(WalletFile& file) : file(file) {}

    UsedKeys usedKeys;

    // Keys to be paid at, and keys for change. Only a wallet with an HD chain has the latter.
    const Entries& External() const { return external; }
    const Entries& Internal() const { return internal; }
    size_t KeypoolCountExternalKeys() const { return external.size(); }
    size_t KeypoolCountInternalKeys() const { return internal.size(); }
    void GetAllReserveKeys(std::set<CKeyID>& setAddress) const;
    // The later of the times at which the oldest key of each kind was made; now without any.
    int64_t GetOldestKeyPoolTime() const;

    // For the reader of the wallet's file.
    void Load(int64_t nIndex, const CKeyPool& entry);

    // New keys: first their records, in the file transaction that stores the keys as well; throws
    // std::runtime_error when they cannot be written. They are in the pool once that lasts.
    void Write(const std::vector<CKeyPool>& entries) const;
    void Add(const std::vector<CKeyPool>& entries);

    // Takes the oldest key of its kind out, until it is kept or returned; nothing when there is
    // none.
    std::optional<std::pair<int64_t, CKeyPool>> Reserve(bool fInternal);
    // Anybody may be told of the key afterwards. Throws std::runtime_error when it cannot be listed
    // as used: it stays reserved.
    void KeepKey(int64_t nIndex);
    void ReturnKey(int64_t nIndex);

    // For a key that turns out to be in use.
    void TakeFromPool(const CKeyID& id);
    // Also of a key that was thrown away; -1 for one that was never in the pool, or was given out.
    int64_t NumberOf(const CKeyID& id) const;
    void Erase(const std::set<int64_t>& useless);
    void Clear();

    // All keys are in a backup now.
    void NoteBackup();
    // How many receiving keys there were then, less the keys used since. Anybody may read it
    // without the lock.
    std::atomic<int64_t> nKeysLeftSinceAutoBackup{0};

private:
    void Insert(int64_t nIndex, const CKeyPool& entry);

    WalletFile& file;
    Entries external;
    Entries internal;
    Entries reserved;
    std::map<CKeyID, int64_t> indexes;  // also of those that were thrown away
    // Never used twice.
    int64_t nLast = 0;
};
