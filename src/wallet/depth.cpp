/*
 * Tells how deep a transaction lies in the active chain, keeps the set of frozen coins and
 * estimates since when each key has been in use. Freezing or unfreezing a single coin also marks
 * its transaction dirty and clears the tallies, so that sums made before the change are not used
 * again. The key times come from the wallet's transactions: a visitor turns their output scripts
 * into keys, and the earliest paying block is set against the recorded date.
 */
#include "wallet/wallet.h"

#include "chain/chain.h"
#include "script/standard.h"
#include "wallet/keys/affectedkeys.h"
#include "wallet/servicehooks.h"

#include <algorithm>

int CMerkleTx::GetDepthInMainChain(const CBlockIndex*& pindexRet, bool fQuicklock) const
{
    // Deeper transactions need no lock to be settled.
    static constexpr int LAST_DEPTH_WITH_LOCK = 5;

    int depth = 0;
    const CBlockIndex* index = HasBlock() ? LookupBlockIndex(hashBlock) : nullptr;
    if (index && chainActive.Contains(index)) {
        pindexRet = index;
        // The tip itself has depth 1: with the chain at height 100, a block at 98 gives 3.
        depth = chainActive.Height() - index->nHeight + 1;
        // An index of -1 marks a conflict with that block, so the depth turns negative, such as
        // -3, and no lock can raise it.
        if (nIndex == -1) return -depth;
    }
    if (!fQuicklock || depth > LAST_DEPTH_WITH_LOCK || IsAbandoned()) return depth;
    return depth + GetLockConfirmations(GetHash());
}

int CMerkleTx::GetDepthInMainChain(bool fQuicklock) const
{
    // The other overload sets the pointer only for a block in the active chain, so it has to start
    // as null.
    const CBlockIndex* index = nullptr;
    return GetDepthInMainChain(index, fQuicklock);
}

void CWallet::FreezeCoin(const COutPoint& output)
{
    setFrozenCoins.insert(output);
    const auto found = mapWallet.find(output.hash);
    // The coin's transaction need not be in the wallet; the coin is frozen all the same.
    if (found != mapWallet.end()) found->second.MarkDirty();
    ClearTallies();
}

void CWallet::UnfreezeCoin(const COutPoint& output)
{
    setFrozenCoins.erase(output);
    const auto found = mapWallet.find(output.hash);
    if (found != mapWallet.end()) found->second.MarkDirty();
    ClearTallies();
}

void CWallet::UnfreezeAllCoins()
{
    setFrozenCoins.clear();
    ClearTallies();
}

bool CWallet::IsFrozenCoin(const uint256& hash, unsigned int n) const
{
    return setFrozenCoins.count(COutPoint(hash, n)) > 0;
}

void CWallet::ListFrozenCoins(std::vector<COutPoint>& vOutpts) const
{
    vOutpts.insert(vOutpts.end(), setFrozenCoins.begin(), setFrozenCoins.end());
}

void CAffectedKeysVisitor::Process(const CScript& script)
{
    txnouttype type;
    std::vector<CTxDestination> dests;
    int nRequired;
    if (!ExtractDestinations(script, type, dests, nRequired)) return;
    for (const CTxDestination& dest : dests) {
        if (const auto* keyID = std::get_if<CKeyID>(&dest)) {
            if (keystore.HaveKey(*keyID)) vKeys.push_back(*keyID);
        } else if (const auto* scriptID = std::get_if<CScriptID>(&dest)) {
            // A script hash names no keys itself; they are in the redeem script, which is searched
            // the same way if the keystore has it.
            CScript redeemScript;
            if (keystore.GetCScript(*scriptID, redeemScript)) Process(redeemScript);
        }
    }
}

void CWallet::GetKeyBirthTimes(std::map<CKeyID, int64_t>& mapKeyBirth) const
{
    static constexpr int REORG_MARGIN = 144;      // blocks
    static constexpr int64_t TIME_MARGIN = 7200;  // block times can be off by that much

    // A key came into use no later than the first block that pays it, whatever its date says: the
    // clock may have been wrong when it was made.
    std::map<CKeyID, const CBlockIndex*> firstBlocks;
    for (const auto& [hash, wtx] : mapWallet) {
        const CBlockIndex* index = wtx.HasBlock() ? LookupBlockIndex(wtx.hashBlock) : nullptr;
        if (!index || !chainActive.Contains(index)) continue;
        std::vector<CKeyID> affected;
        for (const CTxOut& out : wtx.vout) {
            CAffectedKeysVisitor(*this, affected).Process(out.scriptPubKey);
        }
        for (const CKeyID& id : affected) {
            // A new entry starts as null, and the reference writes the lower block straight into
            // the map.
            const CBlockIndex*& first = firstBlocks[id];
            if (!first || index->nHeight < first->nHeight) first = index;
        }
    }

    mapKeyBirth.clear();
    // For keys that no block has paid. At height 1000 this is block 856; a chain shorter than the
    // margin gives the first block, an empty one null.
    const CBlockIndex* latest = chainActive[std::max(0, chainActive.Height() - REORG_MARGIN)];
    std::set<CKeyID> keys;
    GetKeys(keys);
    for (const CKeyID& id : keys) {
        const auto meta = mapKeyMetadata.find(id);
        const int64_t made = meta == mapKeyMetadata.end() ? 0 : meta->second.nCreateTime;
        const auto paid = firstBlocks.find(id);
        const CBlockIndex* block = paid == firstBlocks.end() ? latest : paid->second;
        const int64_t inUse = block ? block->GetBlockTime() - TIME_MARGIN : 1;
        // A recorded date of 0 means unknown. For a paid key the earlier time wins: with a block
        // time of 1000000, inUse is 992800, so a date of 995000 gives way to it while 990000
        // stays. An unpaid key keeps its known date.
        const bool known = made != 0 && (paid == firstBlocks.end() || made < inUse);
        mapKeyBirth[id] = known ? made : inUse;
    }
}
