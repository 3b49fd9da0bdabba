// The set of unspent outputs on disk, below every cache: one record for each transaction that has
// some, and the hash of the block up to which the set is complete.
#pragma once

#include <cstdint>

#include "primitives/amount.h"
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

class CCoinsViewDB : public CCoinsView
{
public:
    // In the directory "chainstate" of the network's data directory.
    explicit CCoinsViewDB(size_t nCacheSize, bool fMemory = false, bool fWipe = false);

    bool GetCoins(const uint256& txid, CCoins& coins) const override;
    bool HaveCoins(const uint256& txid) const override;
    uint256 GetBestBlock() const override;
    // All changes and the best block reach the disk together, or the database throws and the map
    // keeps them. A null best block leaves the stored one.
    bool BatchWrite(CCoinsMap& mapCoins, const uint256& hashBlock) override;
    // Walks over the whole set, so the caller flushes the caches first. Takes cs_main for a moment.
    // False when a record does not decode or the program is about to end.
    bool GetStats(CCoinsStats& stats) const override;

private:
    CDBWrapper db;
};
