#pragma once

#include "chain/blockfileinfo.h"
#include "primitives/compressor.h"
#include "primitives/transaction.h"
#include "serialize/serialize.h"

#include <array>
#include <utility>
#include <vector>

class CCoinsViewCache;
class CDataStream;
class uint256;

// What disconnecting a block needs to bring its spent outputs back.

// The output that one input spent. Height and version are set only when the spend removed the last
// unspent output of its transaction, whose record must then be made anew.
class CTxInUndo
{
public:
    CTxOut txout;
    bool fFromCoinbase = false;
    unsigned int nHeight = 0;
    int nVersion = 0;

    CTxInUndo() = default;
    explicit CTxInUndo(CTxOut out) : txout(std::move(out)) {}

    SERIALIZATION_OP
    {
        unsigned int code = self.nHeight * 2 + (self.fFromCoinbase ? 1 : 0);
        READ_WRITE(CVarInt(code));
        if constexpr (action.ForRead()) {
            self.nHeight = code / 2;
            self.fFromCoinbase = code & 1;
        }
        if (self.nHeight > 0) READ_WRITE(CVarInt(self.nVersion));
        READ_WRITE(CTxOutCompressor(self.txout));
    }
};

// One entry for each input in order; none for an input that claims candy, which spends nothing.
class CTxUndo
{
public:
    std::vector<CTxInUndo> vprevout;

    SERIALIZATION_OP { READ_WRITE(self.vprevout); }
};

// One entry for each transaction but the coinbase.
class CBlockUndo
{
public:
    std::vector<CTxUndo> vtxundo;

    SERIALIZATION_OP { READ_WRITE(self.vtxundo); }
};

// Takes the data as SerializeForDisk gives it. The record is bound to the hash of the block's
// parent by its checksum. See WriteRecord for mayWait.
bool UndoWriteToDisk(const CDataStream& undo, CDiskBlockPos& pos, const uint256& parentHash,
                     const std::array<unsigned char, 4>& messageStart, bool mayWait = false);
bool UndoReadFromDisk(CBlockUndo& undo, const CDiskBlockPos& pos, const uint256& parentHash);

// False when the view did not agree with the record; the output is put back all the same.
bool ApplyTxInUndo(const CTxInUndo& undo, CCoinsViewCache& view, const COutPoint& out);
