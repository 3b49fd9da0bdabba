#include "storage/coinsdb.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <utility>
#include <vector>

#include "chain/chain.h"
#include "crypto/hash.h"
#include "primitives/payload_class.h"
#include "util/log.h"
#include "util/paths.h"
#include "util/shutdown.h"

namespace
{
constexpr char DB_COINS = 'c';
constexpr char DB_BEST_BLOCK = 'B';

std::pair<char, uint256> CoinsKey(const uint256& txid)
{
    return {DB_COINS, txid};
}
}  // namespace

CCoinsViewDB::CCoinsViewDB(size_t nCacheSize, bool fMemory, bool fWipe)
    : db(GetDataDir() / "chainstate", nCacheSize, fMemory, fWipe, true)
{
}

bool CCoinsViewDB::GetCoins(const uint256& txid, CCoins& coins) const
{
    return db.Read(CoinsKey(txid), coins);
}

bool CCoinsViewDB::HaveCoins(const uint256& txid) const
{
    return db.Exists(CoinsKey(txid));
}

uint256 CCoinsViewDB::GetBestBlock() const
{
    uint256 hashBlock;
    return db.Read(DB_BEST_BLOCK, hashBlock) ? hashBlock : uint256();
}

bool CCoinsViewDB::BatchWrite(CCoinsMap& mapCoins, const uint256& hashBlock)
{
    // The engine takes sorted keys in about half the time.
    std::vector<const CCoinsMap::value_type*> changed;
    changed.reserve(mapCoins.size());
    for (const auto& record : mapCoins) {
        if (record.second.flags & CCoinsCacheEntry::DIRTY) changed.push_back(&record);
    }
    std::sort(changed.begin(), changed.end(),
              [](const auto* a, const auto* b) { return a->first < b->first; });

    CDBBatch batch(db.GetObfuscateKey());
    for (const auto* record : changed) {
        const auto& [txid, entry] = *record;
        if (entry.coins.IsFullySpent()) {
            batch.Erase(CoinsKey(txid));
        } else {
            batch.Write(CoinsKey(txid), entry.coins);
        }
    }
    if (!hashBlock.IsNull()) batch.Write(DB_BEST_BLOCK, hashBlock);
    LogPrintCategory("coindb",
                     "Committing %u changed transactions (out of %u) to coin database...\n",
                     changed.size(), mapCoins.size());
    // Written through: what relies on the new best block may reach the disk right after it.
    db.WriteBatch(batch, true);
    // The engine keeps a batch in memory, however large, until another write moves it to its files.
    batch.Clear();
    db.WriteBatch(batch);
    mapCoins.clear();
    return true;
}

bool CCoinsViewDB::GetStats(CCoinsStats& stats) const
{
    stats = CCoinsStats();
    // The best block is read from what the iterator sees, so that it belongs to the coins.
    const auto iterator = db.NewIterator();
    char tag;
    iterator->Seek(DB_BEST_BLOCK);
    if (iterator->Valid() && iterator->GetKey(tag) && tag == DB_BEST_BLOCK) {
        iterator->GetValue(stats.hashBlock);
    }
    CHashWriter writer(SER_GETHASH, PROTOCOL_VERSION);
    writer << stats.hashBlock;

    for (iterator->Seek(DB_COINS); iterator->Valid(); iterator->Next()) {
        // The walk takes minutes on a large set, and the caller may be a thread that nobody
        // interrupts.
        boost::this_thread::interruption_point();
        if (ShutdownRequested()) return false;
        std::pair<char, uint256> key;
        if (!iterator->GetKey(key) || key.first != DB_COINS) break;
        CCoins coins;
        if (!iterator->GetValue(coins)) {
            return LogPrintError("CCoinsViewDB::GetStats() : unable to read value");
        }
        ++stats.nTransactions;
        for (uint32_t i = 0; i < coins.vout.size(); ++i) {
            if (coins.vout[i].IsNull()) continue;
            ++stats.nTransactionOutputs;
            if (BringsCoins(coins.vout[i])) stats.nTotalAmount += coins.vout[i].nValue;
            const uint32_t nNumber = i + 1;
            writer << CVarInt(nNumber) << coins.vout[i];
        }
        const uint32_t nEnd = 0;
        writer << CVarInt(nEnd);
        stats.nSerializedSize += uint256::WIDTH + iterator->GetValueSize();
    }
    stats.nHeight = GetPrevBlockHeight(stats.hashBlock);
    stats.hashSerialized = writer.GetHash();
    return true;
}
