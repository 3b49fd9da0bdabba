#include "mempool/entry.h"
#include "mempool/indexmaps.h"
#include "primitives/payload_class.h"
#include "storage/coins.h"
#include "storage/outputs.h"

void CTxMemPoolIndexes::addAddressIndex(const CTxMemPoolEntry& entry, const CCoinsViewCache& view)
{
    const CTransaction& tx = entry.GetTx();
    const auto add = [&](const CTxOut& out, uint32_t index, const COutPoint* prevout) {
        if (!BringsCoins(out)) return;
        uint160 hash;
        const AddressType type = GetAddressKey(out.scriptPubKey, hash);
        if (type == ADDRESS_NONE) return;
        CMempoolAddressDelta delta{entry.GetTime(), out.nValue, uint256(), 0};
        if (prevout) delta = {entry.GetTime(), -out.nValue, prevout->hash, prevout->n};
        maps->mapAddressDelta.Add(tx.GetHash(),
                                  {type, hash, tx.GetHash(), index, prevout != nullptr}, delta);
    };
    for (uint32_t j = 0; j < tx.vin.size(); ++j) {
        add(view.GetOutputFor(tx.vin[j]), j, &tx.vin[j].prevout);
    }
    for (uint32_t k = 0; k < tx.vout.size(); ++k) add(tx.vout[k], k, nullptr);
}

void CTxMemPoolIndexes::addSpentIndex(const CTxMemPoolEntry& entry, const CCoinsViewCache& view)
{
    const CTransaction& tx = entry.GetTx();
    for (uint32_t j = 0; j < tx.vin.size(); ++j) {
        const CTxIn& in = tx.vin[j];
        // The put stays unspent.
        if (IsCandyClaim(in, view)) continue;
        const CTxOut& out = view.GetOutputFor(in);
        uint160 hash;
        const AddressType type = GetAddressKey(out.scriptPubKey, hash);
        maps->mapSpentOutput.Add(tx.GetHash(), {in.prevout.hash, in.prevout.n},
                                 {tx.GetHash(), j, -1, out.nValue, type, hash});
    }
}

bool CTxMemPoolIndexes::getAddressIndex(
    const std::vector<std::pair<uint160, int>>& addresses,
    std::vector<std::pair<CMempoolAddressDeltaKey, CMempoolAddressDelta>>& results) const
{
    LOCK(cs_pool);
    for (const auto& [hash, type] : addresses) {
        maps->mapAddressDelta.Scan(
            {type, hash, uint256(), 0, 0},
            [&, type = type, &hash = hash](const auto& key, const auto& delta) {
                if (key.nAddressType != type || key.hashAddress != hash) return false;
                results.emplace_back(key, delta);
                return true;
            });
    }
    return true;
}

bool CTxMemPoolIndexes::getSpentIndex(const CSpentIndexKey& key, CSpentIndexValue& value) const
{
    LOCK(cs_pool);
    return maps->mapSpentOutput.Get(key, value);
}
