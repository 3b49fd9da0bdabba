#include "consensus/blockspacing.h"

#include <algorithm>

#include "consensus/chainparams.h"
#include "consensus/heights.h"

int ConvertBlockNum()
{
    const Consensus::Params& params = Params().GetConsensus();
    return params.nPowBlockSpacing / params.nJposBlockSpacing;
}

int ConvertBlockConfirmationsByHeight(const int& nHeight)
{
    return nHeight < g_nStartJPOSHeight ? 1 : ConvertBlockNum();
}

int ConvertMasternodeConfirmationsByHeight(const int& nHeight, const Consensus::Params& params)
{
    // A window that reaches past the start already counts the faster blocks.
    const bool converted = int64_t(nHeight) + params.nMasternodeConfirmations >= g_nStartJPOSHeight;
    return params.nMasternodeConfirmations * (converted ? ConvertBlockNum() : 1);
}

int ConvertSuperblockCycle(const int& nHeight)
{
    const int cycle = Params().GetConsensus().nSuperblockCycleBlocks;
    if (nHeight < g_nStartJPOSHeight) return cycle;
    // Where the first superblock after the start falls, now that blocks come faster.
    const int first =
        g_nStartJPOSHeight +
        std::max(0, nPOWAfterJPOSfirstSuperblock - g_nStartJPOSHeight) * ConvertBlockNum();
    return nHeight > first ? cycle * ConvertBlockNum() : first - nPOWBeforeJPOSLastSuperblock;
}
