// A block index entry as the block-tree database stores it.
#pragma once

#include <cstdint>
#include <vector>

#include "chain/blockindex.h"
#include "primitives/block.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

class CBlockTreeDB;

// Takes entries out of the database, all or none, and has reached the disk when it returns. What is
// left must not build on them. Throws dbwrapper_error.
void EraseEntries(CBlockTreeDB& db, const std::vector<CBlockIndex*>& entries);

struct CDiskBlockIndex {
    int32_t nHeight = 0;
    uint32_t nStatus = 0;
    uint32_t nTx = 0;
    int32_t nFile = 0;
    uint32_t nBlockFilePos = 0;
    uint32_t nUndoFilePos = 0;
    uint256 hashBlock;  // so that nobody computes it from the header again
    CBlockHeaderFields header;

    CDiskBlockIndex() = default;
    // With what the entry in memory lacks.
    CDiskBlockIndex(const CBlockIndex& index, const CBlockHeaderFields& header,
                    uint32_t nUndoFilePos)
        : nHeight(index.nHeight),
          nStatus(index.nStatus),
          nTx(index.nTx),
          nFile(index.nFile),
          nBlockFilePos(index.nBlockFilePos),
          nUndoFilePos(nUndoFilePos),
          hashBlock(index.GetBlockHash()),
          header(header)
    {
    }

    SERIALIZATION_OP
    {
        int nStreamVersion = nVersion;
        if (!(nType & SER_GETHASH)) READ_WRITE(CVarInt(nStreamVersion));
        READ_WRITE(CVarInt(self.nHeight), CVarInt(self.nStatus), CVarInt(self.nTx));
        if (self.nStatus & BLOCK_HAVE_MASK) READ_WRITE(CVarInt(self.nFile));
        if (self.nStatus & BLOCK_HAVE_DATA) READ_WRITE(CVarInt(self.nBlockFilePos));
        if (self.nStatus & BLOCK_HAVE_UNDO_DATA) READ_WRITE(CVarInt(self.nUndoFilePos));
        READ_WRITE(self.hashBlock, self.header);
    }
};
