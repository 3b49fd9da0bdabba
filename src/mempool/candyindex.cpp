#include "consensus/chainrules.h"
#include "mempool/entry.h"
#include "mempool/indexmaps.h"
#include "payload/payload.h"
#include "storage/coins.h"
#include "storage/outputs.h"
#include "util/log.h"

int CTxMemPoolIndexes::get_PutCandy_count(const uint256& assetId) const
{
    std::vector<COutPoint> puts;
    get_AssetTx_Index(assetId, OnSelectedNetwork(g_strPutCandyAddress), ASSETTX_PUT_CANDY, puts);
    return puts.size();
}

// Every output that claims candy does so from every put that the transaction refers to.
void CTxMemPoolIndexes::add_GetCandy_Index(const CTxMemPoolEntry& entry,
                                           const CCoinsViewCache& view,
                                           const std::vector<CPoolPayload>& payloads)
{
    const CTransaction& tx = entry.GetTx();
    for (const CPoolPayload& payload : payloads) {
        const CGetCandyData* const claim = payload.Get<CGetCandyData>();
        if (!claim) continue;
        for (const CTxIn& in : tx.vin) {
            std::string spentAddress;
            if (!GetTxOutAddress(view.GetOutputFor(in), &spentAddress) ||
                spentAddress != OnSelectedNetwork(g_strPutCandyAddress)) {
                continue;
            }
            maps->mapGetCandy.Add(tx.GetHash(), {claim->assetId, in.prevout, payload.address},
                                  claim->amount);
            const CAmount total = maps->mapGetCandyCount.Add(
                tx.GetHash(), {claim->assetId, in.prevout}, claim->amount);
            LogPrintCategory(
                "asset",
                "check-getcandy:mempool_add_get_candy:%s,%s,currAmount:%d,totalAmount:%d\n",
                claim->assetId.ToString(), in.prevout.ToString(), claim->amount, total);
        }
    }
}

void CTxMemPoolIndexes::remove_GetCandy_Index(const uint256& txid)
{
    maps->mapGetCandy.Remove(txid);
    maps->mapGetCandyCount.Remove(txid, [](const auto& key, CAmount amount, CAmount total) {
        LogPrintCategory("asset",
                         "check-getcandy:mempool_remove_candy:%s,%s,currAmount:%d,totalAmount:%d\n",
                         key.assetId.ToString(), key.outpoint.ToString(), amount, total);
    });
}

bool CTxMemPoolIndexes::get_GetCandy_Index(const uint256& assetId, const COutPoint& out,
                                           const std::string& address, CAmount& amount) const
{
    LOCK(cs_pool);
    return maps->mapGetCandy.Get({assetId, out, address}, amount);
}

bool CTxMemPoolIndexes::get_GetCandyCount_Index(const uint256& assetId, const COutPoint& out,
                                                CGetCandyCount_IndexValue& value) const
{
    LOCK(cs_pool);
    const auto& totals = maps->mapGetCandyCount.GetTotals();
    const auto total = totals.find({assetId, out});
    if (total == totals.end()) return false;
    value.nAmount = total->second;
    return true;
}
