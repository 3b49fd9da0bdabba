#include "wallet/keys/birthtimes.h"

#include "chain/chain.h"
#include "script/standard.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <set>
#include <vector>

// The keys of the wallet that a script involves, those of its redeem script included.
static void AddKeysOf(const CWallet& wallet, const CScript& script, std::vector<CKeyID>& keys)
{
    txnouttype type;
    std::vector<CTxDestination> dests;
    int nRequired;
    if (!ExtractDestinations(script, type, dests, nRequired)) return;
    for (const CTxDestination& dest : dests) {
        if (const auto* keyID = std::get_if<CKeyID>(&dest)) {
            if (wallet.HaveKey(*keyID)) keys.push_back(*keyID);
        } else if (const auto* scriptID = std::get_if<CScriptID>(&dest)) {
            CScript redeemScript;
            if (wallet.GetCScript(*scriptID, redeemScript)) AddKeysOf(wallet, redeemScript, keys);
        }
    }
}

std::map<CKeyID, int64_t> GetKeyBirthTimes(const CWallet& wallet)
{
    static constexpr int REORG_MARGIN = 144;      // blocks
    static constexpr int64_t TIME_MARGIN = 7200;  // block times can be off by that much

    // A key came into use no later than the first block that pays it, whatever its date says: the
    // clock may have been wrong when it was made.
    std::map<CKeyID, const CBlockIndex*> firstBlocks;
    for (const auto& [hash, wtx] : wallet.mapWallet) {
        const CBlockIndex* index = wtx.HasBlock() ? LookupBlockIndex(wtx.hashBlock) : nullptr;
        if (!index || !chainActive.Contains(index)) continue;
        std::vector<CKeyID> affected;
        for (const CTxOut& out : wtx.vout) AddKeysOf(wallet, out.scriptPubKey, affected);
        for (const CKeyID& id : affected) {
            const CBlockIndex*& first = firstBlocks[id];
            if (!first || index->nHeight < first->nHeight) first = index;
        }
    }

    std::map<CKeyID, int64_t> births;
    const CBlockIndex* latest = chainActive[std::max(0, chainActive.Height() - REORG_MARGIN)];
    std::set<CKeyID> keys;
    wallet.GetKeys(keys);
    for (const CKeyID& id : keys) {
        const auto meta = wallet.mapKeyMetadata.find(id);
        const int64_t made = meta == wallet.mapKeyMetadata.end() ? 0 : meta->second.nCreateTime;
        const auto paid = firstBlocks.find(id);
        const CBlockIndex* block = paid == firstBlocks.end() ? latest : paid->second;
        const int64_t inUse = block ? block->GetBlockTime() - TIME_MARGIN : 1;
        const bool known =
            made != 0 && (paid == firstBlocks.end() || made <= block->GetBlockTime());
        births[id] = known ? made : inUse;
    }
    return births;
}
