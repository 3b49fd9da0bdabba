// The files in which known addresses and bans outlive the process.
//
// Both hold the network's message start, the data and a checksum. A new file replaces the old one
// in one step and only when it is complete on the device. Failures are logged and give false.
#pragma once

#include <filesystem>

#include "net/banentry.h"

class CAddrMan;
class CDataStream;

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
