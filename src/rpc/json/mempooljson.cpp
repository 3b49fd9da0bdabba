/*
 * Lists the memory pool as JSON or sums it up. The verbose list copies the entries under the
 * pool's lock and builds the objects from that copy, so the parents of an entry are sought among
 * the same transactions that the answer shows. Both lists grow as text through JSONRows, row by
 * row.
 */
#include "rpc/json/mempooljson.h"

#include "chain/chain.h"
#include "mempool/txmempool.h"
#include "rpc/json/rows.h"
#include "rpc/util.h"

#include <algorithm>
#include <set>

// The pool must be sorted by id, since the search for parents is a binary one.
static UniValue EntryToJSON(const CTxMemPoolEntry& entry, int chainHeight,
                            const std::vector<CTxMemPoolEntry>& pool)
{
    // Two inputs can spend outputs of one parent; the set names it once.
    std::set<std::string> parents;
    for (const CTxIn& in : entry.GetTx().vin) {
        const uint256& parent = in.prevout.hash;
        if (std::ranges::binary_search(pool, parent, {}, &CTxMemPoolEntry::GetHash)) {
            parents.insert(parent.ToString());
        }
    }
    UniValue depends(UniValue::VARR);
    for (const std::string& parent : parents) depends.push_back(parent);

    UniValue info(UniValue::VOBJ);
    PushKey(info, "size", entry.GetTxSize());
    PushKey(info, "fee", ValueFromAmount(entry.GetFee()));
    PushKey(info, "modifiedfee", ValueFromAmount(entry.GetModifiedFee()));
    PushKey(info, "time", entry.GetTime());
    PushKey(info, "height", entry.GetHeight());
    PushKey(info, "startingpriority", entry.GetPriority(entry.GetHeight()));
    // The same reckoning as the line before, but at the height of the chain and not at that of
    // entry.
    PushKey(info, "currentpriority", entry.GetPriority(chainHeight));
    PushKey(info, "descendantcount", entry.GetCountWithDescendants());
    PushKey(info, "descendantsize", entry.GetSizeWithDescendants());
    // A bare integer, unlike the two fees above, which pass through ValueFromAmount.
    PushKey(info, "descendantfees", entry.GetModFeesWithDescendants());
    PushKey(info, "depends", depends);
    return info;
}

UniValue mempoolToJSON(bool verbose)
{
    if (!verbose) {
        std::vector<uint256> hashes;
        mempool.queryHashes(hashes);
        JSONRows ids(UniValue::VARR);
        for (const uint256& hash : hashes) ids.Add(hash.ToString());
        return ids.Finish();
    }

    // A copy, in the order of the ids: building the texts takes longer than the pool can wait.
    const int chainHeight = g_nChainHeight;
    std::vector<CTxMemPoolEntry> pool;
    {
        LOCK(mempool.cs_pool);
        pool.assign(mempool.mapTx.begin(), mempool.mapTx.end());
    }
    JSONRows entries(UniValue::VOBJ);
    for (const CTxMemPoolEntry& entry : pool) {
        entries.Add(entry.GetHash().ToString(), EntryToJSON(entry, chainHeight, pool));
    }
    return entries.Finish();
}

UniValue mempoolInfoToJSON()
{
    // Read once, so that the limit shown is the one from which the least fee is reckoned.
    const size_t limit = GetMaxMempoolBytes();
    UniValue info(UniValue::VOBJ);
    PushKey(info, "size", mempool.size());
    PushKey(info, "bytes", mempool.GetTotalTxSize());
    PushKey(info, "usage", mempool.DynamicMemoryUsage());
    PushKey(info, "maxmempool", limit);
    PushKey(info, "mempoolminfee", ValueFromAmount(mempool.GetMinFee(limit).GetFeePerK()));
    return info;
}
