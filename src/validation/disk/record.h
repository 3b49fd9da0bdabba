#pragma once

#include "chain/blockfileinfo.h"
#include "serialize/streams.h"
#include "util/uint256.h"
#include "util/version.h"

#include <array>

// How the files of blocks and undo data are written: a whole record at a time, because a file takes
// much longer over thousands of small pieces.

// The start bytes and the length in front of the data.
inline constexpr unsigned int RECORD_FRAME_BYTES = 8;

template <typename Data>
CDataStream FrameRecord(const Data& data, const std::array<unsigned char, 4>& messageStart)
{
    CDataStream record(SER_DISK, CLIENT_VERSION);
    const uint32_t size = record.GetSerializeSize(data);
    record.reserve(RECORD_FRAME_BYTES + size + uint256::WIDTH);  // a checksum may follow
    record.write(messageStart.data(), messageStart.size());
    record << size << data;
    return record;
}

// Takes the position of the record in a file of that kind ("blk" or "rev") and leaves that of the
// data. False when the disk refuses any of it.
//
// A record that may wait stays in memory until more have come, since each access to the disk takes
// longer than all else with a small one. Whoever opens the file or commits it finds it written.
bool WriteRecord(const char* prefix, CDiskBlockPos& pos, const CDataStream& record, bool mayWait);
// Before a file is opened. What the disk refuses goes on waiting.
bool WriteWaitingRecords(const char* prefix, int file);
