#include "wallet/keys/keypool.h"

#include "util/log.h"
#include "util/time.h"
#include "wallet/storage/backup.h"
#include "wallet/storage/store.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>

void KeyPool::GetAllReserveKeys(std::set<CKeyID>& setAddress) const
{
    setAddress.clear();
    for (const Entries* pool : {&internal, &external}) {
        for (const auto& [nIndex, entry] : *pool) setAddress.insert(entry.vchPubKey.GetID());
    }
}

int64_t KeyPool::GetOldestKeyPoolTime() const
{
    if (external.empty() && internal.empty()) return GetTime();
    int64_t nTime = -1;
    for (const Entries* pool : {&internal, &external}) {
        if (!pool->empty()) nTime = std::max(nTime, pool->begin()->second.nTime);
    }
    return nTime;
}

void KeyPool::Insert(int64_t nIndex, const CKeyPool& entry)
{
    (entry.fInternal ? internal : external)[nIndex] = entry;
    indexes[entry.vchPubKey.GetID()] = nIndex;
}

void KeyPool::Load(int64_t nIndex, const CKeyPool& entry)
{
    Insert(nIndex, entry);
    nLast = std::max(nLast, nIndex);
}

void KeyPool::Write(const std::vector<CKeyPool>& entries) const
{
    const bool stored = file.Store([&](CWalletDB& walletdb) {
        int64_t nIndex = nLast;
        return std::ranges::all_of(
            entries, [&](const CKeyPool& entry) { return walletdb.WritePool(++nIndex, entry); });
    });
    if (!stored) throw std::runtime_error("TopUpKeyPool(): writing generated key failed");
}

void KeyPool::Add(const std::vector<CKeyPool>& entries)
{
    for (const CKeyPool& entry : entries) {
        Insert(++nLast, entry);
        LogPrintMessage("keypool added key %d, size=%u, internal=%d\n", nLast,
                        external.size() + internal.size(), entry.fInternal);
    }
}

std::optional<std::pair<int64_t, CKeyPool>> KeyPool::Reserve(bool fInternal)
{
    Entries& pool = fInternal ? internal : external;
    if (pool.empty()) return std::nullopt;
    const auto oldest = reserved.insert(pool.extract(pool.begin())).position;
    indexes.erase(oldest->second.vchPubKey.GetID());
    LogPrintMessage("keypool reserve %d\n", oldest->first);
    return *oldest;
}

void KeyPool::KeepKey(int64_t nIndex)
{
    // First, since a listed key in the pool looks like an old copy after a kill.
    file.Store([=](CWalletDB& walletdb) { return walletdb.ErasePool(nIndex); });
    if (const auto entry = reserved.find(nIndex); entry != reserved.end()) {
        usedKeys.Add({entry->second.vchPubKey.GetID()});
        reserved.erase(entry);
    }
    if (file.fFileBacked) {
        nKeysLeftSinceAutoBackup = nWalletBackups != 0 ? nKeysLeftSinceAutoBackup - 1 : 0;
    }
    LogPrintMessage("keypool keep %d\n", nIndex);
}

void KeyPool::ReturnKey(int64_t nIndex)
{
    if (const auto entry = reserved.extract(nIndex)) Insert(nIndex, entry.mapped());
    LogPrintMessage("keypool return %d\n", nIndex);
}

void KeyPool::TakeFromPool(const CKeyID& id)
{
    const auto found = indexes.find(id);
    if (found == indexes.end()) return;
    const int64_t nIndex = found->second;
    if (external.contains(nIndex) || internal.contains(nIndex)) Erase({nIndex});
}

int64_t KeyPool::NumberOf(const CKeyID& id) const
{
    const auto found = indexes.find(id);
    return found == indexes.end() ? -1 : found->second;
}

void KeyPool::Erase(const std::set<int64_t>& useless)
{
    int64_t nKeysLeft = nKeysLeftSinceAutoBackup;
    for (const int64_t nIndex : useless) {
        nKeysLeft -= static_cast<int64_t>(external.erase(nIndex));
        internal.erase(nIndex);
    }
    nKeysLeftSinceAutoBackup = std::max<int64_t>(nKeysLeft, 0);
    file.Store([&](CWalletDB& walletdb) {
        for (const int64_t nIndex : useless) walletdb.ErasePool(nIndex);
        return true;
    });
}

void KeyPool::Clear()
{
    std::set<int64_t> all;
    for (const Entries* pool : {&external, &internal}) {
        for (const auto& [nIndex, entry] : *pool) all.insert(nIndex);
    }
    Erase(all);
    nKeysLeftSinceAutoBackup = 0;
}

void KeyPool::NoteBackup()
{
    nKeysLeftSinceAutoBackup = external.size();
    LogPrintMessage("nKeysLeftSinceAutoBackup: %d\n", nKeysLeftSinceAutoBackup);
}
