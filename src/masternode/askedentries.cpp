#include "masternode/askedentries.h"

#include <algorithm>
#include <vector>

std::optional<int64_t> AskedEntries::GetTime(const COutPoint& outpoint, const CNetAddr& peer) const
{
    const auto entry = peersByEntry.find(outpoint);
    if (entry == peersByEntry.end()) return std::nullopt;
    const auto record = entry->second.find(peer);
    if (record == entry->second.end()) return std::nullopt;
    return record->second;
}

void AskedEntries::SetTime(const COutPoint& outpoint, const CNetAddr& peer, int64_t nUntil)
{
    // A tenth at a time, so that a flood does not pay for a walk with every message.
    if (nRecords >= MAX_RECORDS) KeepNewest(MAX_RECORDS - MAX_RECORDS / 10);
    nRecords += peersByEntry[outpoint].insert_or_assign(peer, nUntil).second;
}

void AskedEntries::Erase(const COutPoint& outpoint)
{
    if (const auto entry = peersByEntry.extract(outpoint)) nRecords -= entry.mapped().size();
}

template <typename Condition>
void AskedEntries::EraseIf(Condition condition)
{
    for (auto entry = peersByEntry.begin(); entry != peersByEntry.end();) {
        nRecords -= std::erase_if(entry->second,
                                  [&](const auto& record) { return condition(record.second); });
        entry = entry->second.empty() ? peersByEntry.erase(entry) : std::next(entry);
    }
}

void AskedEntries::EraseBefore(int64_t nTime)
{
    EraseIf([&](int64_t nUntil) { return nUntil < nTime; });
}

void AskedEntries::Recount()
{
    nRecords = 0;
    for (const auto& [outpoint, peers] : peersByEntry) nRecords += peers.size();
    if (nRecords > MAX_RECORDS) KeepNewest(MAX_RECORDS);
}

void AskedEntries::KeepNewest(size_t nKept)
{
    std::vector<int64_t> times;
    times.reserve(nRecords);
    for (const auto& [outpoint, peers] : peersByEntry) {
        for (const auto& [peer, nUntil] : peers) times.push_back(nUntil);
    }
    const auto oldestKept = times.end() - nKept;
    std::nth_element(times.begin(), oldestKept, times.end());
    const int64_t nLimit = *oldestKept;
    // Many records may share that second; only some of them go.
    auto nTies = std::count(times.begin(), oldestKept, nLimit);
    EraseIf([&](int64_t nUntil) { return nUntil < nLimit || (nUntil == nLimit && nTies-- > 0); });
}
