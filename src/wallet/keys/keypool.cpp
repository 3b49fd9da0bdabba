#include "wallet/keys/keypool.h"

#include "util/log.h"
#include "util/time.h"
#include "wallet/storage/backup.h"
#include "wallet/storage/store.h"

#include <algorithm>
#include <iterator>

void KeyPool::GetAllReserveKeys(std::set<CKeyID>& setAddress) const
{
    setAddress.clear();
    for (const auto& [id, nIndex] : indexes) setAddress.insert(id);
}

int64_t KeyPool::GetOldestKeyPoolTime() const
{
    if (indexes.empty()) return GetTime();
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
    nLast = nLastLoaded = std::max(nLastLoaded, nIndex);
}

bool KeyPool::Write(const std::vector<CKeyPool>& entries) const
{
    return file.Store([&](CWalletDB& walletdb) {
        int64_t nIndex = nLast;
        return std::ranges::all_of(
            entries, [&](const CKeyPool& entry) { return walletdb.WritePool(++nIndex, entry); });
    });
}

void KeyPool::Add(const std::vector<CKeyPool>& entries)
{
    for (const CKeyPool& entry : entries) {
        Insert(++nLast, entry);
        LogPrintMessage("keypool added key %d, size=%u, internal=%d\n", nLast, indexes.size(),
                        entry.fInternal);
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
    reserved.erase(nIndex);
    if (file.fFileBacked) {
        file.Store([=](CWalletDB& walletdb) { return walletdb.ErasePool(nIndex); });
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
    if (const auto found = indexes.find(id); found != indexes.end()) Erase({found->second});
}

int64_t KeyPool::Next() const
{
    const int64_t nNext = external.empty() ? nLast + 1 : external.begin()->first;
    return reserved.empty() ? nNext : std::min(nNext, reserved.begin()->first);  // may come back
}

std::set<int64_t> KeyPool::GivenOutWith(const CKeyID& id) const
{
    const auto found = indexes.find(id);
    if (found == indexes.end()) return {};
    return GivenOutUpTo(external.contains(found->second) ? external : internal, found->second);
}

std::set<int64_t> KeyPool::GivenOutUpTo(const Entries& pool, int64_t nIndex) const
{
    auto end = pool.upper_bound(nIndex);
    std::advance(end, std::distance(end, pool.upper_bound(std::max(nIndex, nLastLoaded))) / 2);
    std::set<int64_t> given;
    for (auto entry = pool.begin(); entry != end; ++entry) given.insert(entry->first);
    return given;
}

void KeyPool::Erase(const std::set<int64_t>& useless)
{
    std::erase_if(indexes, [&](const auto& entry) { return useless.contains(entry.second); });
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
