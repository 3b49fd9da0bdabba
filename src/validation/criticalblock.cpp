#include "validation/criticalblock.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "primitives/block.h"
#include "storage/coins.h"
#include "validation/lookups.h"
#include "validation/tip.h"

static constexpr uint32_t CRITICAL_BITS = 0x1e0ffff0;

static CBlock GetCriticalBlock(const CBlockIndex* prev, bool masternodesUpgraded)
{
    if (!prev) return CBlock();
    return CreateCriticalBlock(
        prev, ComputeBlockVersion(prev, Params().GetConsensus(), masternodesUpgraded),
        prev->nTime + Params().GetConsensus().nJposBlockSpacing, CRITICAL_BITS);
}

CBlock GetCriticalBlock(const CBlockIndex* prev)
{
    return GetCriticalBlock(prev, false);
}

// The version depends on what the masternode list said when the block was made.
static bool IsCriticalBlock(const uint256& hash, const CBlockIndex* prev)
{
    return hash == GetCriticalBlock(prev, false).GetHash() ||
           hash == GetCriticalBlock(prev, true).GetHash();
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
