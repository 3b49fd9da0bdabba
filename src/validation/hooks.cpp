// Validation's answers to the rules and queries of applications.
#include "assets/chainhooks.h"
#include "chain/blockindex.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/subsidy.h"
#include "primitives/transaction.h"
#include "validation/criticalblock.h"
#include "validation/lookups.h"
#include "validation/pool/relayfee.h"
#include "validation/tip.h"

CFeeRate GetPayloadFeeRate()
{
    return GetDefaultRelayFee(VersionBitsTipState(Params().GetConsensus(),
                                                  Consensus::DEPLOY_VIP0001) == THRESHOLD_ACTIVE);
}

CAmount GetCreatedCoins(const CBlockIndex& index)
{
    const Consensus::Params& params = Params().GetConsensus();
    if (CheckCriticalBlock(index)) return g_nCriticalReward;
    const CBlockIndex& prev = *index.pprev;
    return prev.nHeight + 1 < g_nStartJPOSHeight ? GetBlockSubsidy(prev.nBits, prev.nHeight, params)
                                                 : GetJPOSBlockSubsidy(prev.nHeight, params);
}

bool FindTransaction(const uint256& txid, CTransaction& tx)
{
    if (FindInPoolOrIndex(txid, tx)) return true;
    uint256 blockHash;
    return GetTransaction(txid, tx, Params().GetConsensus(), blockHash, true);
}
