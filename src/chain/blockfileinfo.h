#pragma once

#include "serialize/serialize.h"

#include <cstdint>
#include <string>

// A position in a block or undo file.
struct CDiskBlockPos {
    int nFile = -1;
    unsigned int nPos = 0;

    CDiskBlockPos() = default;
    CDiskBlockPos(int file, unsigned int pos) : nFile(file), nPos(pos) {}

    SERIALIZATION_OP { READ_WRITE(CVarInt(self.nFile), CVarInt(self.nPos)); }

    bool IsNull() const { return nFile == -1; }
    void SetNull() { *this = CDiskBlockPos(); }
    std::string ToString() const;

    friend bool operator==(const CDiskBlockPos&, const CDiskBlockPos&) = default;
};

// What one pair of block and undo files holds.
struct CBlockFileInfo {
    unsigned int nBlockCount = 0;
    unsigned int nDataSize = 0;
    unsigned int nUndoDataSize = 0;
    unsigned int nMinHeight = 0;
    unsigned int nMaxHeight = 0;
    uint64_t nMinTime = 0;
    uint64_t nMaxTime = 0;

    SERIALIZATION_OP
    {
        READ_WRITE(CVarInt(self.nBlockCount), CVarInt(self.nDataSize), CVarInt(self.nUndoDataSize),
                   CVarInt(self.nMinHeight), CVarInt(self.nMaxHeight), CVarInt(self.nMinTime),
                   CVarInt(self.nMaxTime));
    }

    void SetNull() { *this = CBlockFileInfo(); }
    // Widens the ranges by one block.
    void RecordBlock(unsigned int height, uint64_t time);
    std::string ToString() const;
};
