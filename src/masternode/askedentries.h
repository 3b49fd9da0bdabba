// Which peers were asked for which missing masternodes, and until when they are left alone.
//
// Strangers choose the outpoints, so the number of records is bounded. Under the list's lock.
#pragma once

#include "net/netaddress.h"
#include "primitives/transaction.h"
#include "serialize/serialize.h"

#include <cstdint>
#include <map>
#include <optional>

class AskedEntries
{
public:
    static constexpr size_t MAX_RECORDS = 50000;

    bool Has(const COutPoint& outpoint) const { return peersByEntry.contains(outpoint); }
    std::optional<int64_t> GetTime(const COutPoint& outpoint, const CNetAddr& peer) const;
    // When there is no room, the oldest records go.
    void SetTime(const COutPoint& outpoint, const CNetAddr& peer, int64_t nUntil);

    void Erase(const COutPoint& outpoint);
    void EraseBefore(int64_t nTime);
    // The number of outpoints.
    size_t size() const { return peersByEntry.size(); }

    SERIALIZATION_OP
    {
        READ_WRITE(self.peersByEntry);
        if constexpr (action.ForRead()) self.Recount();
    }

private:
    void Recount();
    void KeepNewest(size_t nKept);
    template <typename Condition>
    void EraseIf(Condition condition);

    std::map<COutPoint, std::map<CNetAddr, int64_t>> peersByEntry;
    size_t nRecords = 0;
};
