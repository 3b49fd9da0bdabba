#include "messages/orphans.h"

#include "util/log.h"
#include "util/random.h"

std::map<uint256, COrphanTx> mapOrphanTransactions;
std::map<uint256, std::set<uint256>> mapOrphanTransactionsByPrev;

bool AddOrphanTx(const CTransaction& tx, NodeId peer)
{
    constexpr unsigned int MAX_ORPHAN_SIZE = 5000;  // bytes

    const uint256& hash = tx.GetHash();
    if (mapOrphanTransactions.contains(hash)) return false;
    const unsigned int nSize = tx.GetTotalSize();
    if (nSize > MAX_ORPHAN_SIZE) {
        LogPrintCategory("mempool", "ignoring large orphan tx (size: %u, hash: %s)\n", nSize,
                         hash.ToString());
        return false;
    }
    mapOrphanTransactions[hash] = {std::make_shared<const CTransaction>(tx), peer};
    for (const CTxIn& in : tx.vin) mapOrphanTransactionsByPrev[in.prevout.hash].insert(hash);
    LogPrintCategory("mempool", "stored orphan tx %s (mapsz %u prevsz %u)\n", hash.ToString(),
                     mapOrphanTransactions.size(), mapOrphanTransactionsByPrev.size());
    return true;
}

void EraseOrphanTx(const uint256& hash)
{
    const auto orphan = mapOrphanTransactions.find(hash);
    if (orphan == mapOrphanTransactions.end()) return;
    for (const CTxIn& in : orphan->second.tx->vin) {
        const auto spenders = mapOrphanTransactionsByPrev.find(in.prevout.hash);
        if (spenders == mapOrphanTransactionsByPrev.end()) continue;
        spenders->second.erase(orphan->first);
        if (spenders->second.empty()) mapOrphanTransactionsByPrev.erase(spenders);
    }
    mapOrphanTransactions.erase(orphan);
}

void EraseOrphansFor(NodeId peer)
{
    int nErased = 0;
    for (auto next = mapOrphanTransactions.begin(); next != mapOrphanTransactions.end();) {
        const auto orphan = next++;
        if (orphan->second.fromPeer != peer) continue;
        EraseOrphanTx(orphan->first);
        ++nErased;
    }
    if (nErased > 0) {
        LogPrintCategory("mempool", "Erased %d orphan tx from peer %d\n", nErased, peer);
    }
}

unsigned int LimitOrphanTxSize(unsigned int nMaxOrphans)
{
    unsigned int nEvicted = 0;
    for (; mapOrphanTransactions.size() > nMaxOrphans; ++nEvicted) {
        auto victim = mapOrphanTransactions.lower_bound(GetRandHash());
        if (victim == mapOrphanTransactions.end()) victim = mapOrphanTransactions.begin();
        EraseOrphanTx(victim->first);
    }
    return nEvicted;
}
