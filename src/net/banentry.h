// Bans as the ban list and its file hold them.
#pragma once

#include <cstdint>
#include <map>

#include "net/netaddress.h"
#include "serialize/serialize.h"

enum BanReason : uint8_t {
    BanReasonUnknown = 0,
    BanReasonNodeMisbehaving = 1,
    BanReasonManuallyAdded = 2,
};

class CBanEntry
{
public:
    static constexpr int32_t CURRENT_VERSION = 1;

    int32_t nVersion = CURRENT_VERSION;
    int64_t nCreateTime = 0;  // seconds
    int64_t nBanUntil = 0;
    uint8_t banReason = BanReasonUnknown;

    CBanEntry() = default;
    explicit CBanEntry(int64_t nCreateTime) : nCreateTime(nCreateTime) {}

    const char* ReasonText() const
    {
        if (banReason == BanReasonNodeMisbehaving) return "node misbehaving";
        return banReason == BanReasonManuallyAdded ? "manually added" : "unknown";
    }

    SERIALIZATION_OP
    {
        READ_WRITE(self.nVersion, self.nCreateTime, self.nBanUntil, self.banReason);
    }
};

using banmap_t = std::map<CSubNet, CBanEntry>;

// Peers decide how often they misbehave, and from where, but not how long the list gets: when there
// are too many bans, those of peers that end first are forgotten. The user's own stay as they are.
void BoundBans(banmap_t& bans);
