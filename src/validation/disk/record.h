#pragma once

#include "chain/blockfileinfo.h"
#include "serialize/streams.h"
#include "util/version.h"

#include <array>
#include <string_view>

// How the files of blocks and undo data are written: a whole record at a time, because a file takes
// much longer over thousands of small pieces.

// The start bytes and the length in front of the data.
inline constexpr unsigned int RECORD_FRAME_BYTES = 8;

// The data of a record.
template <typename Data>
CDataStream SerializeForDisk(const Data& data)
{
    CDataStream bytes(SER_DISK, CLIENT_VERSION);
    bytes.reserve(bytes.GetSerializeSize(data));
    bytes << data;
    return bytes;
}

// Takes the position of the record in a file of that kind ("blk" or "rev") and leaves that of the
// data. A checksum may follow the data. False when the disk refuses any of it.
//
// A record that may wait stays in memory until more have come, since each access to the disk takes
// longer than all else with a small one. It is written before the file is opened or committed.
bool WriteRecord(const char* prefix, CDiskBlockPos& pos,
                 const std::array<unsigned char, 4>& messageStart, std::string_view data,
                 std::string_view checksum, bool mayWait);
// Before a file is opened. What the disk refuses goes on waiting.
bool WriteWaitingRecords(const char* prefix, int file);
