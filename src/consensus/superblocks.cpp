#include "consensus/superblocks.h"

#include "consensus/blockspacing.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/subsidy.h"
#include "util/arith_uint256.h"
#include "util/log.h"

#include <algorithm>

bool IsSuperblockHeight(int height)
{
    return height >= Params().GetConsensus().nSuperblockStartHeight &&
           height % ConvertSuperblockCycle(height) == 0;
}

int GetNextSuperblockHeight(int height)
{
    do ++height;
    while (!IsSuperblockHeight(height));
    return height;
}

int GetLastSuperblockHeight(int height)
{
    while (height > 0 && !IsSuperblockHeight(height)) --height;
    return std::max(height, 0);
}

CAmount GetSuperblockPaymentsLimit(int height)
{
    if (!IsSuperblockHeight(height)) return 0;
    const Consensus::Params& params = Params().GetConsensus();
    const int bits =
        params.fAllowMinDifficulty ? UintToArith256(params.hashPowLimit).GetCompact() : 1;
    const CAmount part = height < g_nStartJPOSHeight
                             ? GetBlockSubsidy(bits, height - 1, params, true)
                             : GetJPOSBlockSubsidy(height - 1, params, true);
    const CAmount limit =
        part * (params.nSuperblockCycleBlocks * ConvertBlockParameterByHeight(height, params));
    LogPrintCategory("gobject",
                     "CSuperblock::GetPaymentsLimit -- Valid superblock height %d, payments max "
                     "%lld\n",
                     height, limit);
    return limit;
}
