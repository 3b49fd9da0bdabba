// The set of unspent outputs on disk, below every cache: one record for each transaction that has
// some, and the hash of the block up to which the set is complete.
#pragma once

#include <cstddef>
#include <cstdint>

#include "primitives/amount.h"
#include "storage/backgroundwriter.h"
#include "storage/coins.h"
#include "storage/dbwrapper.h"
#include "util/uint256.h"

struct CCoinsStats {
    int32_t nHeight = 0;
    uint256 hashBlock;
    uint64_t nTransactions = 0;
    uint64_t nTransactionOutputs = 0;
    uint64_t nSerializedSize = 0;
    uint256 hashSerialized;  // two sets with the same outputs at the same block have the same hash
    CAmount nTotalAmount = 0;  // of the coins; units of assets are no part of it
};

// Changes are written by a thread of its own, while the node goes on. What it writes is kept, so
// that no reader sees a difference, until the next part comes: it also saves the reading of records
// that are wanted again. Like every view it is used under cs_main, except for GetStats.
class CCoinsViewDB : public CCoinsView
{
public:
    // In the directory "chainstate" of the network's data directory.
    explicit CCoinsViewDB(size_t nCacheSize, bool fMemory = false, bool fWipe = false);

    bool GetCoins(const uint256& txid, CCoins& coins) const override;
    uint256 GetBestBlock() const override;
    // All changes and the best block reach the disk together. A null best block leaves the stored
    // one. Waits for the changes before, so that no more than one part is being written.
    //
    // When the writing fails, the node ends with a message to its user. From then on this is false,
    // nothing more is written, and what could not be written can still be read here.
    bool BatchWrite(CCoinsMap& mapCoins, const uint256& hashBlock) override;
    bool AwaitWriting() override;
    // Walks over the whole set on the disk, so the caller flushes the caches first. Takes cs_main
    // for a moment. False when a record does not decode or the program is about to end.
    bool GetStats(CCoinsStats& stats) const override;

private:
    bool WritePart();

    CDBWrapper db;
    CCoinsMap part;        // what was taken over last; the writer only reads it
    uint256 hashPart;      // its best block
    CCoinsMap formerPart;  // what was written before it; belongs to the writer, which clears it
    BackgroundWriter writer{"coins"};  // needs all of the above
};
