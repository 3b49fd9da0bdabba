// The consensus constants of one network. Heights that are the same everywhere are in heights.h.
#pragma once

#include <array>
#include <cstdint>

#include "util/uint256.h"

namespace Consensus
{
// Rule changes that block versions signal.
enum DeploymentPos : int {
    DEPLOY_TESTDUMMY,
    DEPLOY_CSV,
    DEPLOY_VIP0001,
    DEPLOY_COUNT,
};

struct DeploymentParams {
    int32_t nBit = 0;  // of the block version, 0 to 28
    // Median times past from which signalling counts and at which an unfinished deployment fails.
    int64_t nBeginTime = 0;
    int64_t nExpireTime = 0;
    // 0 stands for the network's nConfirmationWindow and nActivationThreshold.
    int64_t nWindowBlocks = 0;
    int64_t nThresholdBlocks = 0;
};

struct Params {
    uint256 hashGenesisBlock;
    int32_t nSubsidyReductionInterval = 0;  // the reward loses a fourteenth after so many blocks

    int32_t nMasternodePayStartHeight = 0;
    int32_t nMasternodePayIncreaseHeight = 0;
    int32_t nMasternodePayIncreasePeriod = 0;
    int32_t nQuicklockKeepBlocks = 0;  // a lock candidate is kept so long after it was mined

    int32_t nBudgetPayStartHeight = 0;
    int32_t nBudgetPayCycleBlocks = 0;
    int32_t nBudgetPayWindowBlocks = 0;  // the last blocks of a cycle, in which budgets are due
    int32_t nSuperblockStartHeight = 0;
    int32_t nSuperblockCycleBlocks = 0;  // while blocks are mined; see ConvertSuperblockCycle()
    int32_t nGovernanceQuorum = 0;
    int32_t nGovernanceFilterSize = 0;
    int32_t nMasternodeConfirmations = 0;  // see ConvertMasternodeConfirmationsByHeight()

    // Of the last nVersionWindowBlocks blocks, so many of a newer version make its rules binding
    // for such blocks, or older versions invalid.
    int32_t nVersionEnforceCount = 0;
    int32_t nVersionRejectCount = 0;
    int32_t nVersionWindowBlocks = 0;
    int32_t nHeightBIP34 = -1;  // the height stands in the coinbase from here; -1 for never
    uint256 hashBlockBIP34;

    uint32_t nActivationThreshold = 0;
    uint32_t nConfirmationWindow = 0;
    std::array<DeploymentParams, DEPLOY_COUNT> vDeploy;

    // The last block whose nBits may differ from the required ones.
    int32_t nLastTolerantHeight = -1;
    // The next block's height from which each rule of the difficulty holds; see pow.cpp.
    int32_t nGravityWellHeight = 0;
    int32_t nGravityWaveHeight = 0;
    uint256 hashPowLimit;  // the easiest target
    bool fAllowMinDifficulty = false;
    bool fNoRetarget = false;
    int64_t nPowBlockSpacing = 0;  // seconds, as the next two
    int64_t nPowTargetTimespan = 0;
    int64_t nJposBlockSpacing = 0;

    int32_t nSignedBlocksHeight = 0;  // produced blocks are signed whole from here
    int32_t nExactRulesHeight = 0;    // see HasExactRules()
    int32_t nOrderedTimesHeight = 0;  // see GetEarliestTime()

    uint256 nMinChainWork;    // with less the node is still downloading, below the JPOS start
    uint256 hashAssumeValid;  // scripts of this block's ancestors may be skipped

    int64_t RetargetInterval() const { return nPowTargetTimespan / nPowBlockSpacing; }
};
}  // namespace Consensus
