#include "validation/chainrules.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "primitives/block.h"
#include "storage/coins.h"
#include "validation/globals.h"
#include "validation/lookups.h"
#include "validation/tip.h"

static constexpr uint32_t CRITICAL_BITS = 0x1e0ffff0;

static CBlock CreateCriticalBlock(const CBlockIndex* prev, bool masternodesUpgraded)
{
    if (!prev) return CBlock();
    return CreateCriticalBlock(
        prev, ComputeBlockVersion(prev, Params().GetConsensus(), masternodesUpgraded),
        prev->nTime + Params().GetConsensus().nJposBlockSpacing, CRITICAL_BITS);
}

CBlock CreateCriticalBlock(const CBlockIndex* prev)
{
    return CreateCriticalBlock(prev, false);
}

// The version depends on what the masternode list said when the block was made.
static bool IsCriticalBlock(const uint256& hash, const CBlockIndex* prev)
{
    return hash == CreateCriticalBlock(prev, false).GetHash() ||
           hash == CreateCriticalBlock(prev, true).GetHash();
}

bool CheckCriticalBlock(const CBlockHeader& header)
{
    const CBlockIndex* prev = LookupBlockIndex(header.hashPrevBlock);
    return prev && prev->nHeight + 1 == g_nCriticalHeight &&
           IsCriticalBlock(header.GetHash(), prev);
}

bool CheckCriticalBlock(const CBlockIndex& index)
{
    return index.nHeight == g_nCriticalHeight && index.pprev &&
           IsCriticalBlock(index.GetBlockHash(), index.pprev);
}

int GetTxHeight(const uint256& txid, uint256* blockHash)
{
    {
        LOCK(cs_main);
        // The coins answer without a look at the disk, but only while an output is unspent.
        const CCoins* coins = pcoinsTip->AccessCoins(txid);
        if (const CBlockIndex* index = coins ? chainActive[coins->nHeight] : nullptr) {
            if (blockHash) *blockHash = index->GetBlockHash();
            return index->nHeight;
        }
    }
    CTransaction tx;
    uint256 hash;
    if (!GetTransaction(txid, tx, Params().GetConsensus(), hash, true) || hash.IsNull()) {
        return g_nChainHeight + 1;
    }
    LOCK(cs_main);
    const CBlockIndex* index = LookupBlockIndex(hash);
    if (!index) return g_nChainHeight + 1;
    if (blockHash) *blockHash = hash;
    return index->nHeight;
}
