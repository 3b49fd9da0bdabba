// The files in which known addresses and bans outlive the process.
//
// Both hold the network's message start, the data and a checksum. A new file replaces the old one
// in one step and only when it is complete on the device. Failures are logged and give false.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>

#include "net/netaddress.h"
#include "serialize/serialize.h"

class CAddrMan;
class CDataStream;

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

    SERIALIZATION_OP
    {
        READ_WRITE(self.nVersion, self.nCreateTime, self.nBanUntil, self.banReason);
    }
};

using banmap_t = std::map<CSubNet, CBanEntry>;

// banlist.dat
class CBanDB
{
public:
    CBanDB();
    bool Write(const banmap_t& bans) const;
    // After a failure the map may hold a part of the file: do not use it.
    bool Read(banmap_t& bans) const;

private:
    std::filesystem::path path;
};

// peers.dat
class CAddrDB
{
public:
    CAddrDB();
    bool Write(const CAddrMan& addrman) const;
    // After a failure the manager is empty.
    bool Read(CAddrMan& addrman) const;
    // The same from the file's contents without the checksum.
    static bool Read(CAddrMan& addrman, CDataStream& contents);

private:
    std::filesystem::path path;
};
