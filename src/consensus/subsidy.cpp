#include "consensus/subsidy.h"

#include "consensus/blockspacing.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"

#include <algorithm>

namespace
{
constexpr int LAST_HEIGHT_WITHOUT_EXPONENT = 4500;
// The reward loses this share at every reduction.
constexpr int REDUCTION_DIVISOR = 14;
constexpr int SUPERBLOCK_DIVISOR = 10;
// One block past six reductions of the mined chain: the first one that falls to produced blocks.
constexpr int FIRST_PRODUCED_REDUCTION = 1261441;

double DifficultyFromBits(int bits)
{
    double difficulty = 65535.0 / (bits & 0xFFFFFF);
    for (int exponent = bits >> 24 & 0xFF; exponent < 29; ++exponent) difficulty *= 256;
    for (int exponent = bits >> 24 & 0xFF; exponent > 29; --exponent) difficulty /= 256;
    return difficulty;
}

int64_t SquareRule(double numerator, double root, double least, double most)
{
    return std::clamp(numerator / (root * root), least, most);
}

int64_t BaseCoins(double difficulty, int prevHeight)
{
    if (prevHeight < 5465) return SquareRule(1111, difficulty + 1, 1, 500);
    if (prevHeight < 17000 || (difficulty <= 75 && prevHeight < 24000)) {
        return SquareRule(11111, (difficulty + 51) / 6, 25, 500);
    }
    if (prevHeight >= g_nCriticalHeight) return 5;
    return SquareRule(2222222, (difficulty + 2600) / 9, 5, 25);
}

CAmount SplitOffSuperblockPart(CAmount subsidy, int prevHeight, const Consensus::Params& params,
                               bool superblockPartOnly)
{
    const CAmount part =
        prevHeight > params.nBudgetPayStartHeight ? subsidy / SUPERBLOCK_DIVISOR : 0;
    return superblockPartOnly ? part : subsidy - part;
}
}  // namespace

CAmount GetBlockSubsidy(int prevBits, int prevHeight, const Consensus::Params& params,
                        bool superblockPartOnly)
{
    if (prevHeight + 1 == g_nCriticalHeight) return g_nCriticalReward;

    const bool plain =
        prevHeight <= LAST_HEIGHT_WITHOUT_EXPONENT && Params().NetworkName() == "main";
    const double difficulty =
        plain ? 65535.0 / (prevBits & 0xFFFFFF) : DifficultyFromBits(prevBits);
    CAmount subsidy = BaseCoins(difficulty, prevHeight) * COIN;
    for (int64_t height = params.nSubsidyReductionInterval; height <= prevHeight;
         height += params.nSubsidyReductionInterval) {
        subsidy -= subsidy / REDUCTION_DIVISOR;
    }
    return SplitOffSuperblockPart(subsidy, prevHeight, params, superblockPartOnly);
}

CAmount GetJPOSBlockSubsidy(int prevHeight, const Consensus::Params& params,
                            bool superblockPartOnly)
{
    const int ratio = ConvertBlockNum();
    CAmount incentive =
        prevHeight < g_nAdjustMiningRewardHeight ? nMiningIncentives : nJPOSAdjustMiningIncentives;
    for (int64_t height =
             g_nStartJPOSHeight + int64_t{FIRST_PRODUCED_REDUCTION - g_nStartJPOSHeight} * ratio;
         height <= prevHeight; height += int64_t{params.nSubsidyReductionInterval} * ratio) {
        incentive -= incentive / REDUCTION_DIVISOR;
    }
    return SplitOffSuperblockPart(incentive / ratio, prevHeight, params, superblockPartOnly);
}

CAmount GetMasternodePayment(int height, CAmount blockValue)
{
    const Consensus::Params& params = Params().GetConsensus();
    const int period =
        params.nMasternodePayIncreasePeriod * ConvertBlockParameterByHeight(height, params);
    const auto passed = [&](int periods) {
        return height > params.nMasternodePayIncreaseHeight + periods * period;
    };

    CAmount payment = blockValue / 5;
    for (const int periods : {0, 1, 2}) {
        if (passed(periods)) payment += blockValue / 20;
    }
    for (const int periods : {3, 4, 5, 6, 7, 9}) {
        if (passed(periods)) payment += blockValue / 40;
    }
    return payment;
}

int ConvertBlockParameterByHeight(int height, const Consensus::Params& params)
{
    return height < g_nStartJPOSHeight ? 1 : params.nPowBlockSpacing / params.nJposBlockSpacing;
}
